import { BETWEEN_WORDS } from '../../../common/texts/name-words.ts';
import { el, joined } from './elements.ts';

/**
 * A person's name. A Vietnamese name ends with the part that one is called by: what doesn't fit is left out at its
 * beginning, in whole words. The element's own text and width stay those of the whole name, so it is measured only when its
 * place changes. It takes one line, or as many as its style's `--lines`.
 */
export function personName(name: string, className = ''): HTMLElement {
  const element = el('span', joined('person', className), name);
  follow(element);
  return element;
}

/** `personName` for a view, with the whole name as its tooltip unless another is given. */
export function PersonName({
  name,
  title = name,
  class: className = '',
}: {
  name: string;
  title?: string;
  class?: string;
}) {
  // Another name may be just as wide: only a new element is sure to be measured.
  return (
    <span key={name} ref={follow} class={joined('person', className)} title={title}>
      {name}
    </span>
  );
}

/** It tells after the layout and before the paint, and doesn't keep an element alive that has left the page. */
const places = new ResizeObserver((changed) => {
  const rests = changed.map(({ target, contentRect }) => [target, restOf(target, contentRect.width)] as const);
  for (const [element, rest] of rests) {
    if (rest === undefined) element.removeAttribute('data-rest');
    else element.setAttribute('data-rest', rest);
  }
});

function follow(element: Element | null): void {
  if (element) places.observe(element);
}

const ruler = new OffscreenCanvas(0, 0).getContext('2d');
const letters = new Intl.Segmenter();

/** What is shown of a name that doesn't fit. Only a last word that is too long by itself loses letters. */
function restOf(element: Element, width: number): string | undefined {
  const style = getComputedStyle(element);
  const lines = Number(style.getPropertyValue('--lines')) || 1;
  const isTooHigh = lines > 1 && element.scrollHeight > element.clientHeight + Number.parseFloat(style.fontSize) / 2;
  if (!ruler || !(isTooHigh || element.scrollWidth > element.clientWidth)) return undefined;

  ruler.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
  const fits = (text: string) => linesOf(text, (line) => ruler.measureText(line).width <= width) <= lines;
  const words = (element.textContent ?? '').trim().split(BETWEEN_WORDS);
  const last = words.at(-1) ?? '';
  const inWords = words.slice(1).map((_word, dropped) => `…${words.slice(dropped + 1).join(' ')}`);
  return (
    [...inWords, last].find(fits) ??
    Array.from(letters.segment(last), ({ index }) => `…${last.slice(index)}`).find(fits) ??
    '…'
  );
}

function linesOf(text: string, fitsLine: (line: string) => boolean): number {
  if (fitsLine(text)) return 1;
  const lines: string[] = [];
  for (const word of text.split(' ')) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && fitsLine(longer)) lines[lines.length - 1] = longer;
    else if (fitsLine(word)) lines.push(word);
    else return Number.POSITIVE_INFINITY;
  }
  return lines.length;
}
