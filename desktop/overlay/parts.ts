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
  const places = new Map(present.map((child, index) => [child, index]));
  const wanted = new Set(children);
  for (const child of present) if (!wanted.has(child)) child.remove();
  const staying = longestInOrder(children.map((child) => places.get(child) ?? -1));
  children.reduceRight<Element | null>(
    (next, child, index) => (staying.has(index) ? child : parent.insertBefore(child, next)),
    null,
  );
}

interface Run {
  index: number;
  place: number;
  before: Run | undefined;
}

/** The indexes of the most places that rise from one to the next; -1 is no place. */
function longestInOrder(places: readonly number[]): Set<number> {
  /** For each length, the run that ends lowest. */
  const runs: Run[] = [];
  places.forEach((place, index) => {
    if (place < 0) return;
    let length = runs.length;
    while ((runs[length - 1]?.place ?? -1) > place) length--;
    runs[length] = { index, place, before: runs[length - 1] };
  });
  const indexes = new Set<number>();
  for (let run = runs.at(-1); run; run = run.before) indexes.add(run.index);
  return indexes;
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

/** The parts of a list, each kept for as long as every drawing holds its key, and left alone while its data stays. */
export class Parts<Data extends object, Kind extends Part<Data>> {
  readonly #make: (isInFirstDrawing: boolean) => Kind;
  readonly #shown = new WeakMap<Kind, Data>();
  #parts: ReadonlyMap<string, Kind> = new Map();

  /** The first drawing is any after an empty one: a server that has just started knows no Dancer yet. */
  constructor(make: (isInFirstDrawing: boolean) => Kind) {
    this.#make = make;
  }

  /** Shows these entries, and answers their parts in the same order. */
  show(entries: readonly (readonly [key: string, data: Data])[]): ReadonlyMap<string, Kind> {
    const last = this.#parts;
    const parts = new Map<string, Kind>();
    this.#parts = parts;
    for (const [key, data] of entries) {
      const part = parts.get(key) ?? last.get(key) ?? this.#make(last.size === 0);
      parts.set(key, part);
      const shown = this.#shown.get(part);
      if (!shown || !hasSameFields(shown, data)) part.show(data);
      this.#shown.set(part, data);
    }
    return parts;
  }
}

/** A field that holds a list or a record of a new state never counts as the same. */
function hasSameFields<Data extends object>(one: Data, other: Data): boolean {
  const fields = Object.keys(one) as (keyof Data)[];
  return fields.length === Object.keys(other).length && fields.every((field) => one[field] === other[field]);
}

export function elementsOf(parts: ReadonlyMap<string, { element: HTMLElement }>): HTMLElement[] {
  return [...parts.values()].map(({ element }) => element);
}
