import { type AutoHideSettings, type AutoHideView, backgroundHidden } from '../../../common/live/auto-hide.ts';
import type { GameFormat } from '../../../common/live/game-settings.ts';

// When a room's background widgets make way. Times are milliseconds since the epoch.

/** What the room's music plays: a whole song, a big gift's sound. */
export interface Playing {
  readonly full: boolean;
  readonly big: boolean;
}

export interface HideState {
  readonly playing: Playing;
  /** What stopped last, and when. */
  readonly ended: (Playing & { readonly at: number }) | null;
  readonly mode: GameFormat | null;
  /** The format that ran before, and until when. */
  readonly lastMode: { readonly mode: GameFormat; readonly at: number } | null;
  /** The latest end of a special gift's countdown. */
  readonly specialUntil: number | null;
  /** The MC's own choice. It holds for the format under which it was made. */
  readonly manual: AutoHideView['manual'];
}

export const NOTHING_HIDES: HideState = {
  playing: { full: false, big: false },
  ended: null,
  mode: null,
  lastMode: null,
  specialUntil: null,
  manual: null,
};

/** Answers the same state when nothing changes. */
export function withPlaying(state: HideState, playing: Playing, now: number): HideState {
  const before = state.playing;
  if (before.full === playing.full && before.big === playing.big) return state;
  const stopped = { full: before.full && !playing.full, big: before.big && !playing.big, at: now };
  return { ...state, playing, ended: stopped.full || stopped.big ? stopped : state.ended };
}

export function withMode(state: HideState, mode: GameFormat | null, now: number): HideState {
  if (mode === state.mode) return state;
  return { ...state, mode, lastMode: state.mode ? { mode: state.mode, at: now } : state.lastMode, manual: null };
}

export function withCountdowns(state: HideState, ends: readonly (number | null)[]): HideState {
  const known = [state.specialUntil, ...ends].filter((end) => end !== null);
  return known.length > 0 ? { ...state, specialUntil: Math.max(...known) } : state;
}

/** The MC's button. Where it brings the background back to what the rules say, they take over again. */
export function toggled(state: HideState, settings: AutoHideSettings, now: number): HideState {
  const view = hideView(state, settings, now);
  const shallHide = !backgroundHidden(view);
  if (shallHide === backgroundHidden({ ...view, manual: null })) return { ...state, manual: null };
  return { ...state, manual: shallHide ? 'hide' : 'show' };
}

export function hideView(state: HideState, settings: AutoHideSettings, now: number): AutoHideView {
  const { playing, ended, lastMode, specialUntil, manual } = state;
  const { on, fadeMs, afterSec, when, modes, widgets } = settings;
  const stillCounts = (end: number) => now < end + afterSec * 1000;
  const sounds = (kind: keyof Playing) => when[kind] && (playing[kind] || (!!ended?.[kind] && stillCounts(ended.at)));
  const isSpecial = when.special && specialUntil !== null && stillCounts(specialUntil);
  const mode = state.mode ?? (lastMode && stillCounts(lastMode.at) ? lastMode.mode : null);
  return {
    on,
    fadeMs,
    perform: on && (sounds('full') || sounds('big') || isSpecial),
    mode: on && mode && modes[mode] ? mode : null,
    manual,
    widgets,
  };
}

/** The next moment at which what the widgets show changes by itself; null when there is none. */
export function nextChange({ ended, lastMode, specialUntil }: HideState, afterSec: number, now: number): number | null {
  const holds = [ended?.at, lastMode?.at, specialUntil].flatMap((end) =>
    typeof end === 'number' ? end + afterSec * 1000 : [],
  );
  const ahead = [specialUntil ?? now, ...holds].filter((moment) => moment > now);
  return ahead.length > 0 ? Math.min(...ahead) : null;
}
