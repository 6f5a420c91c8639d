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

const ELLIPSIS_EM = 0.85;

/**
 * A Vietnamese name ends with the part that one is called by: what doesn't fit is left out at its beginning, in whole
 * words. The element's own text stays the whole name.
 */
function shortenNames(root: HTMLElement): void {
  const changed = [...root.querySelectorAll<HTMLElement>('.name')]
    .map((name) => ({ name, text: name.textContent ?? '', place: `${name.clientWidth} ${name.textContent}` }))
    .filter(({ name, place }) => name.dataset.place !== place);
  for (const { name, text, place } of changed) {
    name.dataset.place = place;
    name.classList.remove('short');
    name.textContent = text;
  }
  const cuts = changed
    .filter(({ name }) => name.scrollWidth > name.clientWidth)
    .map(({ name, text }) => ({ name, text, start: startOfRest(name) }));
  for (const { name, text, start } of cuts) {
    const dropped = el('span', '', text.slice(0, start));
    dropped.hidden = true;
    name.replaceChildren(dropped, text.slice(start));
    name.classList.add('short');
  }
}

/** Where the words begin that fit behind an ellipsis; the last word at the latest. */
function startOfRest(name: HTMLElement): number {
  const text = name.firstChild;
  if (!text) return 0;
  const words = [...(name.textContent ?? '').matchAll(/\s+/g)].map(({ index, 0: space }) => index + space.length);
  const { fontSize, paddingLeft, paddingRight } = getComputedStyle(name);
  const taken =
    ELLIPSIS_EM * Number.parseFloat(fontSize) + Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight);
  // A range is measured as it is seen, in a page that may be fitted to its source.
  const zoom = name.getBoundingClientRect().width / name.offsetWidth;
  const room = (name.offsetWidth - taken) * zoom;
  const range = document.createRange();
  range.selectNodeContents(name);
  const fits = (start: number) => {
    range.setStart(text, start);
    return range.getBoundingClientRect().width <= room;
  };
  return words.find(fits) ?? words.at(-1) ?? 0;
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

function runLabels(root: HTMLElement): void {
  const measured = [...root.querySelectorAll<HTMLElement>('.mq')].map((label) => {
    const track = label.firstElementChild;
    const text = track?.firstElementChild;
    const width = text instanceof HTMLElement ? text.offsetWidth : 0;
    const room = track?.clientWidth ?? 0;
    const gap = track && room > 0 && width > room + 1 ? Number.parseFloat(getComputedStyle(track).columnGap) : null;
    return { label, distance: gap === null ? 0 : Math.round(width + gap) };
  });
  for (const { label, distance } of measured) {
    label.classList.toggle('run', distance > 0);
    if (distance === 0 || label.dataset.distance === String(distance)) continue;
    label.dataset.distance = String(distance);
    const lapMs = Math.round(Math.max(4, distance / PIXELS_A_SECOND) * (1 + REST) * 1000);
    label.style.setProperty('--run', `${distance}px`);
    label.style.setProperty('--dur', `${lapMs}ms`);
    // Tied to the clock, a label that is made anew goes on where the last one was.
    label.style.setProperty('--delay', `${-(Date.now() % lapMs)}ms`);
  }
}
