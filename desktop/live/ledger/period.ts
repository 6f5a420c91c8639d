/** A time from and a time to, both included. */
export type Period = readonly [from: number, to: number];

export const ALWAYS: Period = [Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER];
