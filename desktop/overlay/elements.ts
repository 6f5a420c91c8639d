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
export function inColor<Kind extends HTMLElement>(element: Kind, color: string | undefined): Kind {
  element.style.setProperty('--color', isHexColor(color) ? color : 'var(--colorless)');
  return element;
}

/** A picture at an address beside the page. */
export function picture(className: string, address: string): HTMLImageElement {
  const image = el('img', className);
  image.alt = '';
  // It was shown before the redraw, and must not vanish until it is decoded again.
  image.decoding = 'sync';
  image.src = address;
  return image;
}
