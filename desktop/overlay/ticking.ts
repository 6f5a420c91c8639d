import { liveNow } from '../../common/page/live-clock.ts';
import { setText } from './elements.ts';

const ticks = new WeakMap<Element, (now: number) => void>();

/**
 * Lets an element follow the live side's time, in milliseconds since the epoch, for as long as it is on the page. One that time
 * can't change (`isStill`) is drawn once.
 */
export function ticking<Kind extends Element>(element: Kind, tick: (now: number) => void, isStill = false): Kind {
  ticks.set(element, tick);
  element.toggleAttribute('data-ticks', !isStill);
  if (isStill) tick(liveNow());
  return element;
}

export function tickAll(): void {
  const now = liveNow();
  for (const element of document.querySelectorAll('[data-ticks]')) ticks.get(element)?.(now);
}

/** The last second counts until it is over. */
export function secondsOf(leftMs: number): number {
  return Math.max(0, Math.ceil(leftMs / 1000));
}

/** The time left as "1:05", or "01:05". */
export function clockText(leftMs: number, minuteDigits = 1): string {
  const seconds = secondsOf(leftMs);
  return `${String(Math.floor(seconds / 60)).padStart(minuteDigits, '0')}:${String(seconds % 60).padStart(2, '0')}`;
}

/** Clocks hurry in their last ten seconds. */
export function isUrgent(leftMs: number): boolean {
  return leftMs <= 10_000;
}

/** Makes an element count down to a moment. */
export function countdown<Kind extends Element>(element: Kind, endsAt: number, minuteDigits = 1): Kind {
  return ticking(element, (now) => {
    setText(element, clockText(endsAt - now, minuteDigits));
    element.classList.toggle('urgent', isUrgent(endsAt - now));
  });
}
