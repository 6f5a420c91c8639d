import { setText } from './elements.ts';

const ticks = new WeakMap<Element, (now: number) => void>();

/** Lets an element follow the time, in milliseconds since the epoch, for as long as it is on the page. */
export function ticking<Kind extends Element>(element: Kind, tick: (now: number) => void): Kind {
  ticks.set(element, tick);
  element.toggleAttribute('data-ticks', true);
  return element;
}

export function tickAll(): void {
  const now = Date.now();
  for (const element of document.querySelectorAll('[data-ticks]')) ticks.get(element)?.(now);
}

/** The time left as "1:05"; the last second shows until it is over. */
export function clockText(leftMs: number): string {
  const seconds = Math.max(0, Math.ceil(leftMs / 1000));
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

/** Makes an element count down to a moment, and hurry in its last ten seconds. */
export function countdown<Kind extends Element>(element: Kind, endsAt: number): Kind {
  return ticking(element, (now) => {
    setText(element, clockText(endsAt - now));
    element.classList.toggle('urgent', endsAt - now <= 10_000);
  });
}
