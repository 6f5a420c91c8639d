import { el, format, setFigure } from './elements.ts';
import { LEAVE, type Move, RISE } from './moves.ts';

/** What is next for each motion, and when. Every frame styles all that moves, so none of it has a timer of its own. */
const steps = new Map<object, { at: number; run: () => void }>();

/**
 * To begin or end moves costs further frames, however many they are. In a storm of gifts they do so together, at most
 * this often; the figures don't wait.
 */
export const BEAT_MS = 180;
let lastBeat = Number.NEGATIVE_INFINITY;

/** Takes the steps that are due. False: one has to wait for the beat. */
export function stepMotions(): boolean {
  const now = performance.now();
  const isHeld = now - lastBeat < BEAT_MS;
  for (const [motion, { at, run }] of steps) {
    if (at > now) continue;
    if (isHeld) return false;
    steps.delete(motion);
    run();
  }
  return true;
}

/** For what a gift begins: with this drawing, unless another gift has just had the beat. */
function onBeat(motion: object, begin: () => void): void {
  const run = () => {
    lastBeat = performance.now();
    begin();
  };
  steps.set(motion, { at: 0, run });
}

const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');

/**
 * How long a move that is over waits for the page's next tick to end it. One that ends by itself has the browser style
 * all that moves for the three frames before its end: in a storm of gifts, for every frame.
 */
const REST_MS = 600;

/** Making an animation costs several times as much as playing it again. */
const made = new WeakMap<Move, WeakMap<Element, Animation>>();

function animationOf(element: Element, move: Move): Animation {
  const ofMove = made.get(move) ?? new WeakMap();
  const animation = ofMove.get(element) ?? new Animation(effectOf(element, move));
  made.set(move, ofMove.set(element, animation));
  return animation;
}

function effectOf(element: Element, { frames, lengthMs, easing = 'ease', ...part }: Move): KeyframeEffect {
  const duration = lengthMs + REST_MS;
  const timed = frames.map((frame, index) => {
    const offset = frame.offset ?? index / (frames.length - 1);
    return { ...frame, easing, offset: (offset * lengthMs) / duration };
  });
  return new KeyframeEffect(element, [...timed, { ...frames.at(-1) }], { ...part, duration });
}

function stop(animation: Animation): void {
  if (steps.delete(animation)) animation.cancel();
}

/** An element, and how it is to move. */
export type Moving = readonly [element: Element, move: Move];

/** Moves that belong together. Those still under way give way to the next. */
export class Moves {
  #playing: Animation[] = [];

  play(moving: readonly Moving[]): void {
    this.#playing.forEach(stop);
    if (reducedMotion.matches) return;
    // For an element off the page, the browser would draw a frame of its own sixty times a second.
    const seen = moving.filter(([element]) => element.isConnected);
    this.#playing = seen.map(([element, move]) => {
      const animation = animationOf(element, move);
      // Left to find its own start, it would cost one more frame.
      animation.startTime = document.timeline.currentTime;
      steps.set(animation, { at: performance.now() + move.lengthMs, run: () => animation.cancel() });
      return animation;
    });
  }
}

function mark(owner: object, { classList }: HTMLElement, name: string, lengthMs: number): void {
  classList.toggle(name, true);
  steps.set(owner, { at: performance.now() + lengthMs, run: () => classList.remove(name) });
}

const restarting = new Set<() => void>();

/** Runs once the page is styled: an animation that still runs begins anew only when the browser has seen it gone. */
export function restartNews(): void {
  for (const begin of restarting) begin();
  restarting.clear();
}

/** Marks an element with a class, which starts a motion of the style sheet: a winner, a level, a target that is reached. */
export class News {
  readonly #element: HTMLElement;
  readonly #name: string;
  readonly #begin: () => void;
  #last: string | boolean | null | undefined;

  constructor(element: HTMLElement, name: string, lengthMs: number) {
    this.#element = element;
    this.#name = name;
    this.#begin = () => mark(this, element, name, lengthMs);
  }

  /** What a page finds when it opens is no news, and neither is null or false. */
  follow(fact: string | boolean | null): void {
    const isNews = fact && this.#last !== undefined && fact !== this.#last;
    this.#last = fact;
    if (!isNews) return;
    const { classList } = this.#element;
    if (classList.contains(this.#name)) {
      classList.remove(this.#name);
      restarting.add(this.#begin);
    } else this.#begin();
  }
}

/** How long a figure swells: gifts that follow at once don't make it tremble. */
const SWELL_MS = 600;
/** How long a "+N" stands after the last gift that it counts, and when it is gone. */
const SUM_MS = { stands: 1150, gone: 1800 };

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
  readonly #mark: () => void;
  readonly #moves = new Moves();
  readonly #sum: Sum | null;
  #value: number | undefined;
  #swollenAt = Number.NEGATIVE_INFINITY;

  constructor(
    element: HTMLElement,
    { name = 'gained', lengthMs = 1400, hasSum = false, write = format, from }: GrowthOptions = {},
  ) {
    this.#mark = () => mark(this, element, name, lengthMs);
    this.#sum = hasSum ? new Sum(element, write) : null;
    this.#value = from;
  }

  /** `moving`: what a growth sets going. */
  follow(exact: number, ...moving: Moving[]): void {
    const value = Math.round(exact);
    const gain = value - (this.#value ?? value);
    this.#value = value;
    if (gain <= 0) return;
    this.#sum?.add(gain);
    const now = performance.now();
    if (now - this.#swollenAt < SWELL_MS) return;
    this.#swollenAt = now;
    this.#mark();
    onBeat(this.#moves, () => this.#moves.play(moving));
  }
}

/** A "+N". Gifts that follow each other count up in one: one that began anew with each of them would never be seen. */
class Sum {
  readonly #parent: HTMLElement;
  readonly #write: (gain: number) => string;
  readonly #element = el('b', 'bump');
  readonly #moves = new Moves();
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
    if (this.#element.parentElement !== this.#parent) this.#parent.append(this.#element);
    const now = performance.now();
    if (!this.#element.classList.contains('stands')) onBeat(this.#moves, () => this.#rise());
    steps.set(this, { at: now + SUM_MS.stands, run: () => this.#leaveUntil(now + SUM_MS.gone) });
  }

  #rise(): void {
    this.#element.classList.add('stands');
    this.#moves.play([[this.#element, RISE]]);
  }

  #leaveUntil(at: number): void {
    this.#element.classList.remove('stands');
    this.#moves.play([[this.#element, LEAVE]]);
    const run = () => {
      this.#moves.play([]);
      this.#element.remove();
      this.#total = 0;
    };
    steps.set(this, { at, run });
  }
}
