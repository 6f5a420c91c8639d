/*
 * Builds the extras of a room before its tools have any progress: titles, targets and options come
 * from the settings, while counts start at zero and lists of people or gifts start empty.
 */
import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import type { ExtrasView, GameplayGiftView, Interactions } from '../../../common/live/overlay-state.ts';

/** Nobody counts them yet. */
export const NO_INTERACTIONS: Readonly<Interactions> = { likes: 0, follows: 0, shares: 0, comments: 0 };

/** The extras of a room that has not used them yet, and its special gifts. */
export function extrasView({ extras, special }: RoomLiveConfig, gameplay: readonly GameplayGiftView[]): ExtrasView {
  const { timer, giftCounter, goal, luckyDraw, voting } = extras;
  // The timer is idle and full: 300 seconds give 300,000 ms remaining. `endsAt` is null because no
  // end is set while it doesn't run.
  const totalSec = timer.durationSec;
  // Gifts whose `show` is `grid` are left out of `groupGifts`; any other value lets them in.
  return {
    timer: {
      status: 'idle',
      label: timer.showLabel ? timer.label : '',
      totalSec,
      remainingMs: totalSec * 1000,
      endsAt: null,
    },
    giftCounter: {
      title: giftCounter.title,
      unit: giftCounter.unit,
      target: giftCounter.target,
      value: 0,
      percent: 0,
      reached: false,
      gifts: [],
    },
    goal: { title: goal.title, items: [] },
    luckyDraw: { title: luckyDraw.title, winners: [], last: null, candidates: 0 },
    voting: {
      title: voting.title,
      active: false,
      startedAt: null,
      endedAt: null,
      total: 0,
      options: voting.options.map((option) => ({ ...option, votes: 0, percent: 0, leading: false })),
    },
    interactions: NO_INTERACTIONS,
    likers: [],
    profileBorder: { cards: [] },
    groupGifts: gameplay.filter(({ show }) => show !== 'grid'),
    special,
  };
}
