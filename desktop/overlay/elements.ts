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

/** Writes a figure, and tells the style sheet how long it is: one that would leave its place is set smaller. */
export function setFigure(element: HTMLElement, text: string): void {
  setText(element, text);
  setProperty(element, '--length', String(text.length));
}

/** A picture at an address beside the page. */
export function picture(className: string, address: string): HTMLImageElement {
  const image = el('img', className);
  image.alt = '';
  image.src = address;
  return image;
}
