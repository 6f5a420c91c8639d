/*
 * A state comes with every gift, and most of what it says is on the page already. What stays the same stays untouched:
 * it costs nothing, and its motion goes on.
 */

/**
 * Makes these the only children of an element, and moves as few as can be: one that is taken out and put back is styled
 * anew, and begins its motion anew.
 */
export function setChildren(parent: Element, children: readonly Element[]): void {
  const present = [...parent.children];
  if (present.length === children.length && present.every((child, index) => child === children[index])) return;
  for (const child of present) if (!children.includes(child)) child.remove();
  const staying = longestInOrder(children.map((child) => present.indexOf(child)));
  children.reduceRight<Element | null>(
    (next, child, index) => (staying.has(index) ? child : parent.insertBefore(child, next)),
    null,
  );
}

/** The indexes of the most places that rise from one to the next; -1 is no place. */
function longestInOrder(places: readonly number[]): Set<number> {
  /** For each length, the run that ends lowest. */
  const runs: { end: number; indexes: number[] }[] = [];
  for (const [index, place] of places.entries()) {
    if (place < 0) continue;
    const length = runs.filter(({ end }) => end < place).length;
    runs[length] = { end: place, indexes: [...(runs[length - 1]?.indexes ?? []), index] };
  }
  return new Set(runs.at(-1)?.indexes);
}

/** Lets a part be drawn again only when it is given other data than last time. */
export function whenChanged<Data, Drawing>(draw: (data: Data) => Drawing): (data: Data) => Drawing {
  let last: { key: string; drawing: Drawing } | undefined;
  return (data) => {
    const key = JSON.stringify(data);
    if (last?.key !== key) last = { key, drawing: draw(data) };
    return last.drawing;
  };
}

/** An entry of a list, as the page shows it. */
export interface Part<Data> {
  readonly element: HTMLElement;
  show(data: Data): void;
}

/** The parts of a list, each kept for as long as every drawing holds its key. */
export class Parts<Data, Kind extends Part<Data>> {
  readonly #make: (isInFirstDrawing: boolean) => Kind;
  #parts: ReadonlyMap<string, Kind> = new Map();

  /** The first drawing is any after an empty one: a server that has just started knows no Dancer yet. */
  constructor(make: (isInFirstDrawing: boolean) => Kind) {
    this.#make = make;
  }

  /** Shows these entries, and answers their parts in the same order. */
  show(entries: readonly (readonly [key: string, data: Data])[]): ReadonlyMap<string, Kind> {
    const last = this.#parts;
    this.#parts = new Map(entries.map(([key]) => [key, last.get(key) ?? this.#make(last.size === 0)]));
    for (const [key, data] of entries) this.#parts.get(key)?.show(data);
    return this.#parts;
  }
}

export function elementsOf(parts: ReadonlyMap<string, { element: HTMLElement }>): HTMLElement[] {
  return [...parts.values()].map(({ element }) => element);
}
