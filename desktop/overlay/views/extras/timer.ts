/*
 * Shows a countdown as digits, a note and a shrinking bar. `show` sets what is fixed for a state,
 * then gives `ticking` a function that works out the rest from the current time.
 */
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, setOptionalText, setText } from '../../elements.ts';
import { clockText, isUrgent, ticking } from '../../ticking.ts';
import { Bar } from '../bar.ts';
import { panelView, Title } from './panel.ts';

/** The MC's own countdown. */
export const timer = panelView(
  (extras) => extras.timer,
  () => new TimerPanel(),
);

const STATUSES = ['idle', 'running', 'paused', 'ended'];

class TimerPanel {
  readonly #title = new Title();
  readonly #digits = el('div', 'x-digits');
  readonly #note = el('div', 'x-note');
  readonly #bar = new Bar('x-bar x-timer-bar');
  readonly element = el('div', 'x-timer', this.#title.element, this.#digits, this.#note, this.#bar.element);

  show({ status, label, remainingMs, endsAt, totalSec }: ExtrasView['timer']): void {
    for (const name of STATUSES) this.element.classList.toggle(name, name === status);
    this.#title.show(label);
    ticking(this.element, (now) => {
      // Without an end time the clock stands at `remainingMs`. With one, the time left is worked
      // out afresh and stops at 0.
      const left = endsAt === null ? remainingMs : Math.max(0, endsAt - now);
      // The time can run out here before the status turns to `ended`.
      const isOver = status === 'ended' || (endsAt !== null && left === 0);
      setText(this.#digits, clockText(left));
      setOptionalText(this.#note, isOver ? 'HẾT GIỜ' : status === 'paused' ? 'TẠM DỪNG' : '');
      // 30 seconds left of 120 give 30000 / 120000, a quarter. A total of 0 is kept out of the
      // division.
      this.#bar.show(totalSec > 0 ? left / (totalSec * 1000) : 0);
      this.element.classList.toggle('urgent', endsAt !== null && !isOver && isUrgent(left));
    });
  }
}
