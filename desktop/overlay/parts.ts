/*
 * A state comes with every gift, and most of what it says is on the page already. What stays the same stays untouched:
 * it costs nothing, and its motion goes on.
 */

/**
 * Makes these the only children of an element. Those that are there already stay as they are: one that is taken out and
 * put back would begin its motion anew.
 */
export function setChildren(parent: Element, children: readonly Element[]): void {
  for (const child of [...parent.children]) if (!children.includes(child)) child.remove();
  children.forEach((child, index) => {
    const present = parent.children[index];
    if (present !== child) parent.insertBefore(child, present ?? null);
  });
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
