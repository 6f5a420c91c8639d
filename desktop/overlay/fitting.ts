import { BETWEEN_WORDS } from '../../common/texts/name-words.ts';
import { el, setProperty } from './elements.ts';

/** Makes every text below an element fit its place: lines shrink, names lose their beginning, labels run. */
export function fitTexts(root: HTMLElement): void {
  fitLines(root);
  shortenNames(root);
  runLabels(root);
}

const LEAST_SIZE = 0.7;

/** A line that is set smaller when it is too long for its place, down to `least` of its size; then it loses its end. */
export function fitted<Kind extends HTMLElement>(line: Kind, least = LEAST_SIZE): Kind {
  line.classList.add('fitted');
  line.dataset.least = String(least);
  delete line.dataset.place;
  return line;
}

/** A line of figures, which is never cut. */
export function fittedFigures<Kind extends HTMLElement>(line: Kind): Kind {
  return fitted(line, 0.2);
}

export function fitLines(root: HTMLElement): void {
  const changed = [...root.querySelectorAll<HTMLElement>('.fitted')]
    // All digits are equally wide: a figure is measured anew only when it gets longer or shorter.
    .map((line) => ({ line, place: `${line.clientWidth} ${line.textContent?.replace(/\d/g, '0')}` }))
    .filter(({ line, place }) => line.dataset.place !== place);
  for (const { line, place } of changed) {
    line.dataset.place = place;
    line.classList.remove('clipped');
    // A name that was cut for its last place is measured whole.
    if (shortened.delete(line)) writeFrom(line, 0);
    line.classList.add('measured');
    setProperty(line, '--fit', '');
  }
  const tooLong = changed
    .map(({ line }) => ({ line, share: line.clientWidth / line.scrollWidth, least: Number(line.dataset.least) }))
    .filter(({ share }) => share > 0 && share < 1);
  for (const { line } of changed) line.classList.remove('measured');
  for (const { line, share, least } of tooLong) {
    setProperty(line, '--fit', Math.max(least, share * 0.98).toFixed(3));
    line.classList.toggle('clipped', share < least);
  }
}

/** What each name was last shortened for, and where the rest of it begins. */
const shortened = new WeakMap<Element, { text: string; width: number; start: number }>();

/**
 * A Vietnamese name ends with the part that one is called by: what doesn't fit is left out at its beginning, in whole
 * words. The element's own text stays the whole name.
 */
function shortenNames(root: HTMLElement): void {
  const cuts = [...root.querySelectorAll<HTMLElement>('.name')].flatMap((name) => {
    const [text, width, last] = [name.textContent ?? '', name.clientWidth, shortened.get(name)];
    if (last?.text === text && last.width === width) return [];
    const start = startOfRest(name, text, width);
    shortened.set(name, { text, width, start });
    return start === last?.start && (start === 0 || text === last.text) ? [] : [{ name, start }];
  });
  for (const { name, start } of cuts) writeFrom(name, start);
}

/** Shows a name from one of its letters on. */
function writeFrom(name: HTMLElement, start: number): void {
  const text = name.textContent ?? '';
  name.classList.toggle('short', start > 0);
  // What a style sheet lays over it.
  if (name.dataset.text) name.dataset.text = start > 0 ? `…${text.slice(start)}` : text;
  if (start > 0)
    name.replaceChildren(Object.assign(el('span', '', text.slice(0, start)), { hidden: true }), text.slice(start));
  else if (name.firstElementChild) name.textContent = text;
}

function withoutPadding(width: number, { paddingLeft, paddingRight }: CSSStyleDeclaration): number {
  return width - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
}

/** Measures texts without a layout, and whatever the page is fitted to. */
const ruler = el('canvas').getContext('2d');

/** Where the words begin that fit behind an ellipsis, the last word at the latest; 0 when all fit. */
function startOfRest(name: HTMLElement, text: string, width: number): number {
  // A line that is set smaller is cut only when that wasn't enough.
  const isWhole = name.classList.contains('fitted') && !name.classList.contains('clipped');
  if (!ruler || isWhole) return 0;
  const style = getComputedStyle(name);
  ruler.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
  // The width is rounded, and may be half a pixel less.
  const room = withoutPadding(width - 0.5, style);
  const fits = (rest: string) => ruler.measureText(rest).width <= room;
  if (fits(text)) return 0;
  const words = [...text.matchAll(BETWEEN_WORDS)].map(({ index, 0: space }) => index + space.length);
  return words.find((start) => fits(`…${text.slice(start)}`)) ?? words.at(-1) ?? 0;
}

/** A label whose text is too long for its place runs through it. Its own text stays the text, once. */
export function runningLabel(className: string, text: string): HTMLElement {
  const copy = el('i');
  copy.dataset.text = text;
  copy.ariaHidden = 'true';
  return el('span', `${className} mq`, el('span', 'mq-track', el('span', '', text), copy));
}

const PIXELS_A_SECOND = 38;
/** Of a lap, the text rests before it runs. */
const REST = 0.22;

/** How wide each label was when it was last measured, and its text if that runs. */
const runs = new WeakMap<Element, { width: number; run: number }>();

function runLabels(root: HTMLElement): void {
  const measured = [...root.querySelectorAll<HTMLElement>('.mq')].flatMap((label) => {
    const [width, last] = [label.clientWidth, runs.get(label)];
    const track = width !== last?.width && label.firstElementChild;
    if (!track) return [];
    const text = track.firstElementChild;
    const length = text instanceof HTMLElement ? text.offsetWidth : 0;
    const room = withoutPadding(width, getComputedStyle(label));
    const run = room > 0 && length > room + 1 ? length : 0;
    runs.set(label, { width, run });
    if (run === (last?.run ?? 0)) return [];
    return [{ label, distance: run && Math.round(run + Number.parseFloat(getComputedStyle(track).columnGap)) }];
  });
  for (const { label, distance } of measured) {
    label.classList.toggle('run', distance > 0);
    if (distance === 0) continue;
    const lapMs = Math.round(Math.max(4, distance / PIXELS_A_SECOND) * (1 + REST) * 1000);
    label.style.setProperty('--run', `${distance}px`);
    label.style.setProperty('--dur', `${lapMs}ms`);
    // Tied to the clock, a label that is made anew goes on where the last one was.
    label.style.setProperty('--delay', `${-(Date.now() % lapMs)}ms`);
  }
}
