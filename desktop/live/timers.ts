import { SteadyClock } from '../../common/steady-clock.ts';

/** Clock and timers of everything on the live side that waits, so that it can be run at any pace. */
export interface Timers {
  /**
   * Milliseconds since the epoch. It doesn't go back with the PC's clock, for rounds count by it: only `followPc` takes it
   * back.
   */
  now(): number;
  /** How far `now` is ahead of the PC's clock. */
  aheadMs(): number;
  /** From now on `now` is at least this. */
  notBefore(at: number): void;
  /** From now on `now` is the PC's clock again. */
  followPc(): void;
  setTimer(run: () => void, delayMs: number): Timer;
  clearTimer(timer: Timer | undefined): void;
}

export type Timer = NodeJS.Timeout | number;

const { now, aheadMs, notBefore, setAhead } = new SteadyClock();

export const systemTimers: Timers = {
  now,
  aheadMs,
  notBefore,
  followPc: () => setAhead(0),
  setTimer: setTimeout,
  clearTimer: clearTimeout,
};

/** None of their waits keeps the process alive. */
export const quietTimers: Timers = { ...systemTimers, setTimer: (run, delayMs) => setTimeout(run, delayMs).unref() };

/** A timer that fires this late means that the PC slept: go on from now, and don't catch up in a burst. */
export const STALL_MS = 5000;
