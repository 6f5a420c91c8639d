/*
 * Works out the MC's countdown from a stored state and the time that is passed in, without a clock
 * of its own. A running countdown is known by `endsAt`, a still one by `remainingMs`. Steps and
 * views both put the stored state through the same check first and fall back to an idle timer of
 * the set length.
 */
import { clamp } from '../../../../common/clamp.ts';
import type { ExtrasSettings } from '../../../../common/live/extras-settings.ts';
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { refuse } from '../../checks.ts';

/** The MC's countdown. Nothing ticks here: pages count down from `endsAt`. */
export type TimerState = {
  /** The full length that is shown. */
  readonly totalSec: number;
  /** What is left while it doesn't run. */
  readonly remainingMs: number;
} & (
  | { readonly status: 'running'; readonly endsAt: number }
  | { readonly status: 'idle' | 'paused'; readonly endsAt: null }
);

const MOST_ADDED_SEC = 3600;

export function timerStep(
  stored: TimerState | null,
  action: string,
  now: number,
  durationSec: number,
  seconds = 0,
): TimerState {
  const state = credible(stored, now) ?? idle(durationSec);
  switch (action) {
    case 'start':
      // Starts over at full length, also from a running or paused state. `remainingMs` goes stale
      // from here on, as `leftMs` reads `endsAt` while that is set.
      return { ...idle(durationSec), status: 'running', endsAt: now + durationSec * 1000 };
    case 'pause':
      if (state.status !== 'running') return state;
      return { ...state, status: 'paused', remainingMs: leftMs(state, now), endsAt: null };
    case 'resume':
      if (state.status !== 'paused' || state.remainingMs <= 0) return state;
      return { ...state, status: 'running', endsAt: now + state.remainingMs };
    case 'reset':
      return idle(durationSec);
    case 'add': {
      // `|| 0` turns NaN into no change, which `clamp` alone need not do.
      const added = clamp(Math.round(seconds) || 0, -MOST_ADDED_SEC, MOST_ADDED_SEC);
      // Length and time left move together, so the time left can't outgrow the length and fail
      // `credible`. Taking 30 s from a timer of 60 s with 20 s left gives a length of 30 s that
      // ends now.
      const totalSec = Math.max(1, state.totalSec + added);
      if (state.status === 'running') return { ...state, totalSec, endsAt: Math.max(now, state.endsAt + added * 1000) };
      return { ...state, totalSec, remainingMs: Math.max(0, state.remainingMs + added * 1000) };
    }
    default:
      refuse('Thao tác hẹn giờ không hợp lệ.');
  }
}

export function timerView(
  stored: TimerState | null,
  settings: ExtrasSettings['timer'],
  now: number,
): ExtrasView['timer'] {
  const state = credible(stored, now) ?? idle(settings.durationSec);
  const remainingMs = leftMs(state, now);
  // `ended` exists in the view alone. The state stays `running`, so adding time can set it going
  // again.
  return {
    status: state.status === 'running' && remainingMs === 0 ? 'ended' : state.status,
    label: settings.showLabel ? settings.label : '',
    totalSec: state.totalSec,
    remainingMs,
    endsAt: state.endsAt,
  };
}

/** Null for anything that the file doesn't hold whole. */
export function savedTimer(stored: unknown): TimerState | null {
  const { status, totalSec, remainingMs, endsAt } = isRecord(stored) ? stored : {};
  if (typeof totalSec !== 'number' || typeof remainingMs !== 'number') return null;
  if (status === 'running') return typeof endsAt === 'number' ? { status, totalSec, remainingMs, endsAt } : null;
  return status === 'idle' || status === 'paused' ? { status, totalSec, remainingMs, endsAt: null } : null;
}

function idle(totalSec: number): TimerState {
  return { status: 'idle', totalSec, remainingMs: totalSec * 1000, endsAt: null };
}

/** Null for a countdown of before the clock was set back: it would take longer than its whole length. */
function credible(state: TimerState | null, now: number): TimerState | null {
  // With a length of 60 s, an end that lies 360 s ahead is refused.
  return state && leftMs(state, now) > state.totalSec * 1000 ? null : state;
}

function leftMs({ endsAt, remainingMs }: TimerState, now: number): number {
  return endsAt === null ? remainingMs : Math.max(0, endsAt - now);
}
