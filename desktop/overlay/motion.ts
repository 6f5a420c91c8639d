import { el, format } from './elements.ts';

/*
 * The page is drawn anew with every gift, many times while one figure still swells. So a motion is remembered with the
 * moment when it began, and the new elements take it up from there: an element with the class "gained" finds in --gained
 * the delay for its animations, which lies in the past.
 */

function mark(element: HTMLElement, name: string, ageMs: number): void {
  element.classList.add(name);
  element.style.setProperty(`--${name}`, `${-Math.round(ageMs)}ms`);
}

/** Marks an element for a while after a value has changed. What the page shows first is nothing new. */
export class Change {
  readonly #name: string;
  readonly #lengthMs: number;
  #value: string | null = null;
  #changedAt = Number.NEGATIVE_INFINITY;

  /** `name` is the class of the mark; `lengthMs` how long its motion takes. */
  constructor(name: string, lengthMs: number) {
    this.#name = name;
    this.#lengthMs = lengthMs;
  }

  /** Takes the value of a new drawing; an empty one marks nothing. */
  mark(element: HTMLElement | undefined, value: string): void {
    const now = performance.now();
    if (this.#value !== null && this.#value !== value) this.#changedAt = now;
    this.#value = value;
    const age = now - this.#changedAt;
    if (element && value && age < this.#lengthMs) mark(element, this.#name, age);
  }
}

/** A figure swells this long; the next gain lets it swell again. */
const SWELL_MS = 600;
/** How long a "+N" rises and fades; in between it stands still. */
const SUM_MS = 1800;
const SUM_STEADY_MS = 500;

interface Figure {
  value: number;
  swollenAt: number;
  /** What its "+N" says; 0 without one. */
  sum: number;
  summedAt: number;
}

/** Remembers the figures of a view, and marks those that have just grown. */
export class Gains {
  #figures: ReadonlyMap<string, Figure> | null = null;

  /** Takes all figures of a new drawing. What the page shows first has not grown. */
  note(values: Iterable<readonly [id: string, value: number]>): void {
    const now = performance.now();
    const known = this.#figures;
    const figures = new Map<string, Figure>();
    for (const [id, exact] of values) {
      const value = Math.round(exact);
      const last = known?.get(id) ?? {
        value: known ? 0 : value,
        swollenAt: 0,
        sum: 0,
        summedAt: 0,
      };
      figures.set(id, value === last.value ? last : changed(last, value, now));
    }
    this.#figures = figures;
  }

  /** Marks the element of a figure that has just grown, with a "+N" if wanted. */
  mark(element: HTMLElement, id: string, { name = 'gained', hasSum = false } = {}): void {
    const figure = this.#figures?.get(id);
    const now = performance.now();
    if (!figure?.sum || now - figure.summedAt >= SUM_MS) return;
    mark(element, name, now - figure.swollenAt);
    if (!hasSum) return;
    const sum = el('b', '', `+${format(figure.sum)}`);
    mark(sum, 'bump', now - figure.summedAt);
    element.append(sum);
  }
}

/** Gifts that follow each other count up in one "+N": one that began anew with each of them would never be seen. */
function changed(last: Figure, value: number, now: number): Figure {
  if (value < last.value) return { ...last, value, sum: 0 };
  const age = now - last.summedAt;
  const goesOn = last.sum > 0 && age < SUM_MS;
  return {
    value,
    swollenAt: goesOn && now - last.swollenAt < SWELL_MS ? last.swollenAt : now,
    sum: value - last.value + (goesOn ? last.sum : 0),
    summedAt: goesOn ? now - Math.min(age, SUM_STEADY_MS) : now,
  };
}
