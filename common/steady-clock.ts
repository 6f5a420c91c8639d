/**
 * The time in whole milliseconds since the epoch. It starts with the machine's clock and never goes back when that one is
 * set back; it moves forward with it, so that a sleep counts.
 */
export class SteadyClock {
  readonly #wall: () => number;
  readonly #upMs: () => number;
  #startedAt: number;

  /** `wall`: the machine's clock. `upMs`: what nobody can set. */
  constructor(wall = () => Date.now(), upMs = () => performance.now()) {
    this.#wall = wall;
    this.#upMs = upMs;
    this.#startedAt = wall() - upMs();
  }

  readonly now = (): number => {
    this.#startedAt = Math.max(this.#startedAt, this.#wall() - this.#upMs());
    return Math.floor(this.#startedAt + this.#upMs());
  };

  /** How far it is ahead of the machine's clock, in tenths of a second: finer, it would be another one each time. */
  readonly aheadMs = (): number => Math.round((this.now() - this.#wall()) / 100) * 100;

  /** Puts it so far ahead of the machine's clock. */
  readonly setAhead = (aheadMs: number): void => {
    this.#startedAt = this.#wall() + aheadMs - this.#upMs();
  };

  readonly notBefore = (at: number): void => {
    if (at > this.now()) this.setAhead(at - this.#wall());
  };
}
