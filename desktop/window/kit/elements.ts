import type { Dancer } from '../../../common/room/room.ts';
import { hexColor, padTextColor } from '../model/pad-colors.ts';

/** A new element. A text is written whenever it is given, so that 0 shows. */
export function el<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  text?: string | number,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (className) element.className = className;
  if (text !== undefined) element.textContent = String(text);
  return element;
}

/** A button that never sends a form. */
export function btn(text: string, className = '', onClick?: (event: MouseEvent) => void): HTMLButtonElement {
  const button = el('button', className, text);
  button.type = 'button';
  if (onClick) button.addEventListener('click', onClick);
  return button;
}

/** One of the page's icons, by the name of its symbol in the page ("play" for `#i-play`). */
export function icon(name: string): SVGSVGElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.classList.add('icon');
  svg.ariaHidden = 'true';
  svg.append(document.createElementNS('http://www.w3.org/2000/svg', 'use'));
  setIcon(svg, name);
  return svg;
}

/** Shows another icon in place of the one an element holds. */
export function setIcon(parent: Element, name: string): void {
  const use = parent.querySelector('use');
  const address = `#i-${name}`;
  if (use && use.getAttribute('href') !== address) use.setAttribute('href', address);
}

/** `on` is running or set, `warn` and `test` are amber, `info` and `busy` blue; no tone is neutral. */
export type BadgeTone = '' | 'on' | 'warn' | 'test' | 'error' | 'info' | 'busy';

export function badge(text: string, tone: BadgeTone = ''): HTMLElement {
  return el('span', joined('st-badge', tone), text);
}

/** What a list shows while it has nothing: say what to do next. */
export function empty(text: string, symbol: string | Element = '▦'): HTMLElement {
  const box = el('div', 'st-empty');
  const sign = el('span', 'st-empty-icon');
  sign.append(symbol);
  box.append(sign, el('p', '', text));
  return box;
}

/** A person's round picture, or her initial on her colour. */
export function avatar(
  { name, color, avatar: picture }: Partial<Pick<Dancer, 'name' | 'color' | 'avatar'>>,
  size: '' | 'sm' | 'lg' = '',
): HTMLElement {
  const round = el('span', joined('st-avatar', size));
  paint(round, color);
  if (picture) {
    const image = el('img');
    image.alt = '';
    image.src = picture;
    round.append(image);
  } else {
    round.textContent = name ? initial(name) : '?';
  }
  return round;
}

export function initial(name: string): string {
  return (Array.from(name.trim())[0] ?? '').toLocaleUpperCase('vi');
}

/** Gives an element a colour that a user chose, and the ink that reads on it. */
export function paint(element: HTMLElement, color: string | undefined): void {
  element.style.setProperty('--own', hexColor(color));
  element.style.setProperty('--own-ink', padTextColor(color));
}

export type Addresses = string | null | undefined | readonly Addresses[];

/** A gift's picture from the first address that works, at last a badge with the start of its name. */
export function giftIcon(addresses: Addresses, fallback = '', className = ''): HTMLElement {
  const remaining = flatAddresses(addresses);
  const first = remaining.shift();
  if (first === undefined) return giftBadge(fallback, className);
  const image = el('img', joined('st-gift-icon', className));
  image.alt = '';
  image.loading = 'lazy';
  image.referrerPolicy = 'no-referrer';
  image.addEventListener('error', () => {
    const next = remaining.shift();
    if (next === undefined) image.replaceWith(Object.assign(giftBadge(fallback, className), { title: image.title }));
    else image.src = next;
  });
  image.src = first;
  return image;
}

function giftBadge(name: string, className: string): HTMLElement {
  return el('span', joined('st-gift-icon fallback', className), giftSign(name));
}

/** What stands for a gift without a picture. */
export function giftSign(name: string): string {
  return isGiftName(name) ? Array.from(name.trim()).slice(0, 2).join('') : '🎁';
}

/** "Quà 5655" is what a gift is called that the gift list doesn't know: it tells nothing. */
export function isGiftName(name: string | null | undefined): name is string {
  return Boolean(name?.trim()) && !/^Quà \d+$/.test(name ?? '');
}

export function flatAddresses(addresses: Addresses): string[] {
  if (!addresses) return [];
  return typeof addresses === 'string' ? [addresses] : addresses.flatMap(flatAddresses);
}

export function joined(...classNames: string[]): string {
  return classNames.filter(Boolean).join(' ');
}

/** Names a control for the pointer and for assistive technology alike. */
export function setName(element: HTMLElement, name: string): void {
  if (element.title === name) return;
  element.title = name;
  element.ariaLabel = name;
}

/** Shows or hides an element only when it isn't so already: writing the same again costs a frame. */
export function setHidden(element: HTMLElement, hidden: boolean): void {
  if (element.hidden !== hidden) element.hidden = hidden;
}

/** Writes a text only when it is another: a text that stands still costs no layout. */
export function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
