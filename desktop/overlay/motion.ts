import { el, format, setFigure } from './elements.ts';

/** What is left to do of each motion, and when. Every frame styles all that moves, so none of it has a timer of its own. */
const endings = new Map<object, { at: number; run: () => void }>();

export function endMotions(): void {
  const now = performance.now();
  for (const [motion, { at, run }] of endings) {
    if (at > now) continue;
    endings.delete(motion);
    run();
  }
}

const restarting = new Set<Motion>();

/** Marks an element with a class for as long as the motion lasts that the class starts. */
export class Motion {
  readonly #element: HTMLElement;
  readonly #name: string;
  readonly #lengthMs: number;

  constructor(element: HTMLElement, name: string, lengthMs: number) {
    this.#element = element;
    this.#name = name;
    this.#lengthMs = lengthMs;
  }

  /** An animation that still runs begins anew only once the browser has seen the element without it. */
  start(): void {
    if (this.#element.classList.contains(this.#name)) {
      this.#element.classList.remove(this.#name);
      restarting.add(this);
    } else this.#begin();
  }

  /** Runs once the page is styled. */
  static restartAll(): void {
    for (const motion of restarting) motion.#begin();
    restarting.clear();
  }

  #begin(): void {
    const { classList } = this.#element;
    classList.add(this.#name);
    endings.set(this, { at: performance.now() + this.#lengthMs, run: () => classList.remove(this.#name) });
  }
}

/** Sets an element in motion when there is news: a winner, a level, a target that is reached. */
export class News {
  readonly #motion: Motion;
  #last: string | boolean | null | undefined;

  constructor(element: HTMLElement, name: string, lengthMs: number) {
    this.#motion = new Motion(element, name, lengthMs);
  }

  /** What a page finds when it opens is no news, and neither is null or false. */
  follow(fact: string | boolean | null): void {
    if (fact && this.#last !== undefined && fact !== this.#last) this.#motion.start();
    this.#last = fact;
  }
}

/** How long a figure swells: gifts that follow at once don't make it tremble. */
const SWELL_MS = 600;
/** How long a "+N" stands after the last gift that it counts, and then fades. */
const SUM_MS = 1150;
const SUM_FADE_MS = 650;

interface GrowthOptions {
  /** The class that marks its element. */
  name?: string;
  /** For how long. */
  lengthMs?: number;
  /** Lets a "+N" rise from the element. */
  hasSum?: boolean;
  /** How that is written. */
  write?: (gain: number) => string;
  /** What the figure has grown from when it is seen first; without it, that was no growth. */
  from?: number | undefined;
}

/** Follows a figure, and marks its element whenever it has grown. */
export class Growth {
  readonly #motion: Motion;
  readonly #sum: Sum | null;
  #value: number | undefined;
  #swollenAt = Number.NEGATIVE_INFINITY;

  constructor(
    element: HTMLElement,
    { name = 'gained', lengthMs = 1400, hasSum = false, write = format, from }: GrowthOptions = {},
  ) {
    this.#motion = new Motion(element, name, lengthMs);
    this.#sum = hasSum ? new Sum(element, write) : null;
    this.#value = from;
  }

  follow(exact: number): void {
    const value = Math.round(exact);
    const gain = value - (this.#value ?? value);
    this.#value = value;
    if (gain <= 0) return;
    this.#sum?.add(gain);
    const now = performance.now();
    if (now - this.#swollenAt < SWELL_MS) return;
    this.#swollenAt = now;
    this.#motion.start();
  }
}

/** A "+N". Gifts that follow each other count up in one: one that began anew with each of them would never be seen. */
class Sum {
  readonly #parent: HTMLElement;
  readonly #write: (gain: number) => string;
  readonly #element = el('b', 'bump');
  #total = 0;

  constructor(parent: HTMLElement, write: (gain: number) => string) {
    this.#parent = parent;
    this.#write = write;
  }

  add(gain: number): void {
    this.#total += gain;
    const text = `+${this.#write(this.#total)}`;
    setFigure(this.#element, text);
    // A style sheet may draw it twice, to lay it over its own outline.
    this.#element.dataset.text = text;
    this.#element.classList.toggle('fades', false);
    if (this.#element.parentElement !== this.#parent) this.#parent.append(this.#element);
    const at = performance.now() + SUM_MS;
    endings.set(this, { at, run: () => this.#fadeUntil(at + SUM_FADE_MS) });
  }

  #fadeUntil(at: number): void {
    this.#element.classList.add('fades');
    const run = () => {
      this.#element.remove();
      this.#total = 0;
    };
    endings.set(this, { at, run });
  }
}

const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

export interface Glide {
  lengthMs: number;
  easing: string;
  pseudoElement?: string;
}

/**
 * Lets an element, or a part of it, come to its place from elsewhere. Answers how to stop it there. Like the motions of
 * the style sheet, it rests there until the page ends it.
 */
export function comeFrom(element: HTMLElement, transform: string, { lengthMs, easing, ...part }: Glide): () => void {
  if (reducedMotion.matches) return () => {};
  const frames = [{ transform, easing }, { transform: 'none', offset: 1 / 3 }, { transform: 'none' }];
  const motion = element.animate(frames, { ...part, duration: 3 * lengthMs });
  const stop = () => motion.cancel();
  // It begins with the next frame.
  endings.set(motion, { at: performance.now() + lengthMs + 30, run: stop });
  return stop;
}
