/** The clock and timers that everything counting here runs on. */
export interface Timers {
  /** In milliseconds, from any start. */
  now(): number;
  setTimer(run: () => void, delayMs: number): number;
  clearTimer(timer: number | undefined): void;
}

export const pageTimers: Timers = {
  now: () => performance.now(),
  setTimer: (run, delayMs) => window.setTimeout(run, delayMs),
  clearTimer: (timer) => window.clearTimeout(timer),
};

export interface Countdown {
  readonly running: boolean;
  /** Runs a job after this time, in place of the one that waits. */
  start(delayMs: number, run: () => void): void;
  cancel(): void;
}

/**
 * Time as it is heard: while the effects are paused it stands still, and with it every countdown, so that none of them
 * ends the MC's pause.
 */
export class HeardTime {
  readonly #timers: Timers;
  /** Winds up or halts each countdown. */
  readonly #winders: (() => void)[] = [];
  #pausedAt: number | undefined;
  #pausedMs = 0;

  constructor(timers: Timers) {
    this.#timers = timers;
  }

  /** In milliseconds, from any start. */
  get now(): number {
    return (this.#pausedAt ?? this.#timers.now()) - this.#pausedMs;
  }

  /** Takes whether the effects are paused now. */
  follow(paused: boolean): void {
    if (paused === (this.#pausedAt !== undefined)) return;
    const { now } = this;
    this.#pausedAt = paused ? this.#timers.now() : undefined;
    this.#pausedMs = this.#timers.now() - now;
    for (const wind of this.#winders) wind();
  }

  countdown(): Countdown {
    const timers = this.#timers;
    let next: { at: number; run: () => void } | undefined;
    let timer: number | undefined;
    const wind = () => {
      timers.clearTimer(timer);
      if (!next || this.#pausedAt !== undefined) return;
      const { at, run } = next;
      timer = timers.setTimer(() => {
        next = undefined;
        run();
      }, at - this.now);
    };
    this.#winders.push(wind);
    return {
      get running() {
        return next !== undefined;
      },
      start: (delayMs, run) => {
        next = { at: this.now + delayMs, run };
        wind();
      },
      cancel: () => {
        next = undefined;
        wind();
      },
    };
  }
}
