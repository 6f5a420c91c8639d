import { isHexColor } from '../../common/record-checks.ts';

const number = new Intl.NumberFormat('vi', { maximumFractionDigits: 0 });

/** A whole number as viewers read it: "12.480". */
export function format(value: number): string {
  return number.format(value);
}

export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  ...content: (Node | string)[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...content);
  return element;
}

/** Gives an element the colour of the person or team that it stands for. */
export function setColor(element: HTMLElement, color: string): void {
  setProperty(element, '--color', isHexColor(color) ? color : 'var(--colorless)');
}

/** Sets a property of an element's style, only when it is another: the browser would style all that is in it anew. */
export function setProperty(element: HTMLElement, name: string, value: string): void {
  if (element.style.getPropertyValue(name) !== value) element.style.setProperty(name, value);
}

export function firstLetters(name: string): string {
  return Array.from(name).slice(0, 2).join('');
}

/** Writes a text only when it is another: one that stands still costs no layout. */
export function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

/** A picture at an address beside the page. */
export function picture(className: string, address: string): HTMLImageElement {
  const image = el('img', className);
  image.alt = '';
  image.src = address;
  return image;
}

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
  #parts: ReadonlyMap<string, Kind> | null = null;

  constructor(make: (isInFirstDrawing: boolean) => Kind) {
    this.#make = make;
  }

  /** Shows these entries, and answers their parts in the same order. */
  show(entries: readonly (readonly [key: string, data: Data])[]): ReadonlyMap<string, Kind> {
    const last = this.#parts;
    this.#parts = new Map(entries.map(([key]) => [key, last?.get(key) ?? this.#make(last === null)]));
    for (const [key, data] of entries) this.#parts.get(key)?.show(data);
    return this.#parts;
  }
}
