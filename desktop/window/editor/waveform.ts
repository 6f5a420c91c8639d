import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioInfo } from '../../audio/audio-engine.ts';
import { setHidden } from '../kit/elements.ts';
import type { Trim } from './track-draft.ts';

type Mark = keyof Trim;

const MARKS = ['start', 'end'] as const;

/** The outline of a file, with two marks that are moved by pointer or key. */
export class Waveform {
  readonly #box = byId('wave');
  readonly #time = this.#part('.wave-time');
  readonly #head = this.#part('.wave-head');
  readonly #handles = { start: this.#part('[data-mark="start"]'), end: this.#part('[data-mark="end"]') };
  readonly #onMove: (mark: Mark, sec: number) => void;
  #durationSec = 0;
  #at = { start: 0, end: 0 };
  #dragged: Mark | undefined;

  constructor({ onMove, onDrop }: { onMove: (mark: Mark, sec: number) => void; onDrop: () => void }) {
    this.#onMove = onMove;
    this.#box.addEventListener('pointerdown', (event) => this.#press(event));
    this.#box.addEventListener('pointermove', (event) => this.#drag(event));
    this.#box.addEventListener('pointerup', () => {
      if (this.#dragged) onDrop();
      this.#dragged = undefined;
    });
    this.#box.addEventListener('pointercancel', () => {
      this.#dragged = undefined;
    });
    for (const mark of MARKS) this.#handles[mark].addEventListener('keydown', (event) => this.#step(mark, event));
  }

  /** Draws a file, or nothing while it isn't known. */
  show(info: AudioInfo | undefined): void {
    this.#durationSec = info?.duration ?? 0;
    const path = info ? outline(info.peaks) : '';
    for (const element of this.#time.querySelectorAll('path')) element.setAttribute('d', path);
    this.#box.classList.toggle('blank', !info);
    for (const mark of MARKS) this.#handles[mark].ariaValueMax = String(this.#durationSec);
  }

  /** Puts the marks where a trim has them. */
  mark({ start, end }: Trim): void {
    this.#at = { start, end: end ?? this.#durationSec };
    for (const mark of MARKS) {
      const sec = this.#at[mark] || 0;
      this.#box.style.setProperty(`--${mark}`, `${this.#percent(sec)}%`);
      this.#handles[mark].ariaValueNow = String(sec);
      this.#handles[mark].ariaValueText = tr('{0} giây', [sec.toFixed(1)]);
    }
  }

  /** Shows which place of the file is heard; undefined for none. */
  playAt(sec: number | undefined): void {
    setHidden(this.#head, sec === undefined);
    if (sec !== undefined) this.#head.style.transform = `translateX(${this.#percent(sec)}%)`;
  }

  #press(event: PointerEvent): void {
    if (!this.#durationSec || event.button !== 0 || !(event.target instanceof Element)) return;
    const handle = MARKS.find((mark) => this.#handles[mark] === event.target);
    if (!handle && !event.target.closest('.wave')) return;
    const sec = this.#secAt(event);
    const { start, end } = this.#at;
    this.#dragged = handle ?? (Math.abs(sec - start) <= Math.abs(sec - end) ? 'start' : 'end');
    this.#handles[this.#dragged].focus();
    this.#box.setPointerCapture(event.pointerId);
    event.preventDefault();
    if (!handle) this.#drag(event);
  }

  #drag(event: PointerEvent): void {
    if (this.#dragged) this.#onMove(this.#dragged, this.#secAt(event));
  }

  #step(mark: Mark, event: KeyboardEvent): void {
    const by = event.shiftKey ? 1 : 0.1;
    const sec = this.#at[mark];
    const next = { ArrowLeft: sec - by, ArrowRight: sec + by, Home: 0, End: this.#durationSec }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    this.#onMove(mark, next);
  }

  #secAt({ clientX }: PointerEvent): number {
    const { left, width } = this.#time.getBoundingClientRect();
    const part = Math.max(0, Math.min(1, (clientX - left) / width));
    return Math.round(part * this.#durationSec * 100) / 100;
  }

  #percent(sec: number): number {
    return this.#durationSec ? Math.max(0, Math.min(1, sec / this.#durationSec)) * 100 : 0;
  }

  #part(selector: string): HTMLElement {
    const element = this.#box.querySelector<HTMLElement>(selector);
    if (!element) throw new Error(`The waveform has no ${selector}.`);
    return element;
  }
}

/** The peaks as one shape, bar by bar, about the middle of a box 1 wide and 2 high. */
function outline(peaks: readonly number[]): string {
  const places = peaks.map((peak, index) => ({ height: Math.max(peak, 0.01), left: index / peaks.length }));
  const above = places.map(({ height }, index) => bar(1 - height, (index + 1) / peaks.length));
  const below = places.map(({ height, left }) => bar(1 + height, left)).reverse();
  return `M0 1${above.join('')}${below.join('')}Z`;
}

function bar(y: number, x: number): string {
  return `V${y.toFixed(3)}H${x.toFixed(5)}`;
}
