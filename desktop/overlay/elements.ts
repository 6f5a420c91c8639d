import { isHexColor } from '../../common/record-checks.ts';

const number = new Intl.NumberFormat('vi', { maximumFractionDigits: 0 });
const boardNumber = new Intl.NumberFormat('en', { maximumFractionDigits: 0 });

/** A whole number as viewers read it: "12.480". */
export function format(value: number): string {
  return number.format(value);
}

/** The same as rank boards and special gifts write it: "12,480". */
export function formatWithCommas(value: number): string {
  return boardNumber.format(value);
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

/** The beginning of a text. An emoji counts as one letter, and is never split. */
export function firstLetters(text: string | null, count: number): string {
  return Array.from(text ?? '')
    .slice(0, count)
    .join('');
}

export function initial(name: string): string {
  return firstLetters(name, 1) || '?';
}

/** Writes a text only when it is another: one that stands still costs no layout. */
export function setText(element: Element, text: string): void {
  if (element.textContent === text) return;
  const { firstChild, lastChild } = element;
  // A new node would have the browser style the element, and build its boxes anew.
  if (text && firstChild instanceof Text && firstChild === lastChild) firstChild.data = text;
  else element.textContent = text;
}

/** Writes a figure, and tells the style sheet how long it is: one that would leave its place is set smaller. */
export function setFigure(element: HTMLElement, text: string): void {
  setText(element, text);
  setProperty(element, '--length', String(text.length));
}

/** Shows or hides an element, only when that changes anything. */
export function setShown(element: HTMLElement, isShown: boolean): void {
  if (element.hidden === isShown) element.hidden = !isShown;
}

/** Writes a text that takes no room while it is empty. */
export function setOptionalText(element: HTMLElement, text: string): void {
  setText(element, text);
  setShown(element, text !== '');
}

/** A length of so many pixels at scale 1. */
export function scaled(pixels: number): string {
  return `${pixels / 100}rem`;
}
