import { clamp } from '../../../../common/clamp.ts';
import type { SoloView } from '../../../../common/live/format-views.ts';
import { format } from '../../elements.ts';
import { isUrgent, secondsOf } from '../../ticking.ts';

// What the card and a picture pack both tell of a Solo.

export interface Scene {
  solo: SoloView;
  simulated: boolean;
}

/** From the time before the first level; the last serves all higher ones. */
const LEVEL_COLORS = ['#7d8ca3', '#2fb36b', '#2989ed', '#a259ff', '#ff7a1a', '#ff2d55', '#ffcf33'];

export function levelColor({ stageIndex }: SoloView): string {
  return LEVEL_COLORS[clamp(stageIndex + 1, 0, LEVEL_COLORS.length - 1)] ?? '';
}

/** How far she is from the last target to the next, from 0 to 1. */
export function progress({ total, stages, stageIndex, nextTarget }: SoloView): number {
  const from = stages[stageIndex]?.target ?? 0;
  return nextTarget === null ? 1 : clamp((total - from) / (nextTarget - from) || 0, 0, 1);
}

/** Null while no clock runs. */
export function deadline({ phase, base, fever }: SoloView): number | null {
  return phase === 'base' ? base.endsAt : phase === 'fever' ? (fever?.endsAt ?? null) : null;
}

/** What stands in the clock's place when the time is over. */
export function statusText({ phase, feverAvailable }: SoloView): string {
  if (phase === 'after') return feverAvailable ? 'CHỜ FEVER' : 'HẾT GIỜ';
  return phase === 'done' ? 'KẾT THÚC' : '';
}

export function goalText({ total, nextTarget, finalReached }: SoloView): string {
  if (nextTarget !== null) return `${format(total)} / ${format(nextTarget)}`;
  return finalReached ? 'ĐẠT MỤC TIÊU CUỐI' : '';
}

export function readyText({ phase, feverAvailable }: SoloView): string {
  return feverAvailable && phase !== 'fever' ? '🔥 Sẵn sàng Fever Time' : '';
}

/** The big 10 to 1 of the last seconds. */
export function countText(endsAt: number | null, now: number): string {
  return endsAt !== null && endsAt > now && isUrgent(endsAt - now) ? String(secondsOf(endsAt - now)) : '';
}
