import { useEffect, useReducer } from 'preact/hooks';
import { liveNow } from '../../../../common/page/live-clock.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { mmss } from '../../kit/format.ts';

const URGENT_MS = 10_000;

/** Draws a view again after this many milliseconds; null for never. */
export function useRedrawIn(delayMs: number | null): void {
  const [, redraw] = useReducer<number, void>((count) => count + 1, 0);
  const at = delayMs === null ? null : Date.now() + delayMs;
  useEffect(() => {
    if (at === null) return;
    const timer = setTimeout(redraw, at - Date.now());
    return () => clearTimeout(timer);
  });
}

/** The live side's time now, for a view that shows whole seconds to or from `origin`: it is drawn again when one is full. */
export function useNow(origin: number | null | undefined): number {
  const now = liveNow();
  useRedrawIn(typeof origin === 'number' ? ((((origin - now) % 1000) + 1000) % 1000) + 5 : null);
  return now;
}

/** The time left; nothing without an end. */
export function Countdown({ endsAt }: { endsAt: number | null | undefined }) {
  const now = useNow(endsAt);
  if (!endsAt) return null;
  const leftMs = endsAt - now;
  return <TimeLeft leftMs={leftMs} text={leftMs > 0 ? undefined : tr('Hết giờ')} />;
}

/** A countdown's figures, marked in their last seconds. */
export function TimeLeft({ leftMs, text = mmss(leftMs) }: { leftMs: number; text?: string }) {
  return <time class={leftMs > 0 && leftMs <= URGENT_MS ? 'countdown urgent' : 'countdown'}>{text}</time>;
}
