import type { Timer, Timers } from '../timers.ts';

/** A clock for tests that stands still until it is moved on; timers run in order, each at its own whole millisecond. */
export class TestTimers implements Timers {
  #now: number;
  #aheadMs = 0;
  #nextTimer = 1;
  readonly #pending = new Map<number, { at: number; run: () => void }>();

  constructor(start = 1_000_000) {
    this.#now = start;
  }

  readonly now = (): number => this.#now;
  readonly aheadMs = (): number => this.#aheadMs;

  readonly notBefore = (at: number): void => {
    this.#now = Math.max(this.#now, at);
  };

  readonly followPc = (): void => {
    for (const timer of this.#pending.values()) timer.at -= this.#aheadMs;
    this.#now -= this.#aheadMs;
    this.#aheadMs = 0;
  };

  readonly setTimer = (run: () => void, delayMs: number): number => {
    this.#pending.set(this.#nextTimer, { at: this.#now + Math.ceil(delayMs), run });
    return this.#nextTimer++;
  };

  readonly clearTimer = (timer: Timer | undefined): void => {
    this.#pending.delete(Number(timer));
  };

  /** The waits of the pending timers from now, shortest first. */
  get waits(): number[] {
    return [...this.#pending.values()].map(({ at }) => at - this.#now).sort((a, b) => a - b);
  }

  /** Moves the clock on and runs what falls due on the way. */
  pass(ms: number): void {
    const end = this.#now + ms;
    for (;;) {
      const [timer, due] = [...this.#pending].sort(([, a], [, b]) => a.at - b.at)[0] ?? [];
      if (timer === undefined || due === undefined || due.at > end) break;
      this.#pending.delete(timer);
      this.#now = Math.max(this.#now, due.at);
      due.run();
    }
    this.#now = end;
  }

  /** The PC's clock is set back, and this one goes on. */
  setPcBack(ms: number): void {
    this.#aheadMs += ms;
  }

  /** The PC sleeps: the clock moves on and no timer runs until it is moved again. */
  sleep(ms: number): void {
    this.#now += ms;
  }
}
