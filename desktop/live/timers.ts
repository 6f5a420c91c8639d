/** Clock and timers of everything on the live side that waits, so that it can be run at any pace. */
export interface Timers {
  /** Milliseconds since the epoch. */
  now(): number;
  setTimer(run: () => void, delayMs: number): Timer;
  clearTimer(timer: Timer | undefined): void;
}

export type Timer = NodeJS.Timeout | number;

export const systemTimers: Timers = { now: Date.now, setTimer: setTimeout, clearTimer: clearTimeout };

/** None of their waits keeps the process alive. */
export const quietTimers: Timers = { ...systemTimers, setTimer: (run, delayMs) => setTimeout(run, delayMs).unref() };

/** A timer that fires this late means that the PC slept: go on from now, and don't catch up in a burst. */
export const STALL_MS = 5000;
