import { errorMessage } from '../../../../common/error-message.ts';
import type { WidgetSync } from '../../../../common/live/widget-server.ts';
import type { Timer, Timers } from '../../timers.ts';

/** Changes within this time go as one state. */
const PUSH_DELAY_MS = 300;
/** The pause after a failure. */
export const RETRY_MS = 30_000;

/** What a server takes; `waiting` while nobody has taken the push; null when nothing was pushed. */
export type PushOutcome = { pictures: boolean; skins: boolean } | 'waiting' | null;

/** When one room is pushed: soon after a change, one push at a time, and after a failure once more when a pause is over. */
export class PushTurns {
  readonly #timers: Timers;
  readonly #push: () => Promise<PushOutcome>;
  readonly #onEnd: () => void;
  #status: WidgetSync | null = null;
  /** Until the next push: the short delay or the pause. */
  #timer: Timer | undefined;
  #isPaused = false;
  #running: { again: boolean; isOutdated: boolean } | null = null;

  /** `onEnd`: a push has ended, and `status` tells how. */
  constructor(timers: Timers, push: () => Promise<PushOutcome>, onEnd: () => void) {
    this.#timers = timers;
    this.#push = push;
    this.#onEnd = onEnd;
  }

  get status(): WidgetSync | null {
    return this.#status;
  }

  schedule(): void {
    if (this.#isPaused && this.#status?.ok === false) this.#status = { ...this.#status, pending: true };
    this.#timer ??= this.#timers.setTimer(() => this.#run(), PUSH_DELAY_MS);
  }

  /** Ends every wait. Whatever becomes of a push that is on its way no longer counts. */
  reset(): void {
    this.#timers.clearTimer(this.#timer);
    this.#timer = undefined;
    this.#isPaused = false;
    this.#status = null;
    if (this.#running) Object.assign(this.#running, { again: false, isOutdated: true });
  }

  async #run(): Promise<void> {
    this.#timer = undefined;
    this.#isPaused = false;
    if (this.#running) {
      this.#running.again = true;
      return;
    }
    const running = { again: false, isOutdated: false };
    this.#running = running;
    try {
      const outcome = await this.#push();
      if (outcome && !running.isOutdated) {
        this.#status = outcome === 'waiting' ? null : { ok: true, at: this.#timers.now(), ...outcome };
      }
    } catch (error) {
      if (!running.isOutdated) this.#pause(errorMessage(error));
    }
    this.#running = null;
    this.#onEnd();
    if (running.again) this.schedule();
  }

  #pause(message: string): void {
    this.#status = { ok: false, failedAt: this.#timers.now(), message };
    this.#isPaused = true;
    this.#timers.clearTimer(this.#timer);
    this.#timer = this.#timers.setTimer(() => this.#run(), RETRY_MS);
  }
}
