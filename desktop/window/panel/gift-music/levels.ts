import { clamp } from '../../../../common/clamp.ts';
import { GIFT_MUSIC_DEFAULTS, GIFT_MUSIC_MAX, type GiftMusicSettings } from '../../../../common/live/gift-music.ts';
import { getLocale, tr } from '../../../../common/texts/i18n.ts';
import { wholeOf } from '../../kit/controls.ts';

/** The prices at which the levels of big gifts begin, lowest first. */
export const LEVELS = ['bigMin', 'mid', 'top'] as const;
type Level = (typeof LEVELS)[number];

export type Figure = Level | 'minDiamonds' | 'cutAfterSec';

/** The least and the most of each number field. */
export const FIGURE_RANGES: Readonly<Record<Figure, readonly [min: number, max: number]>> = {
  minDiamonds: [0, GIFT_MUSIC_MAX.bigMin],
  cutAfterSec: [0, GIFT_MUSIC_MAX.cutAfterSec],
  bigMin: [1, GIFT_MUSIC_MAX.level],
  mid: [1, GIFT_MUSIC_MAX.level],
  top: [1, GIFT_MUSIC_MAX.level],
};

/** What a typed text stands for. No level begins at 0: an emptied one goes back to its default. */
export function readFigure(figure: Figure, text: string): number {
  const [min, max] = FIGURE_RANGES[figure];
  const ifEmpty = min > 0 ? GIFT_MUSIC_DEFAULTS[figure] : 0;
  return clamp(wholeOf(text) || ifEmpty, min, max);
}

/** Levels that don't rise are left for the live side to refuse: only the MC knows which of them she meant. */
export function sentSettings(settings: GiftMusicSettings): GiftMusicSettings {
  return { ...settings, minDiamonds: Math.min(settings.minDiamonds, settings.bigMin) };
}

/** Where a level ends; nothing while the next one isn't above it. */
export function rangeText(settings: Pick<GiftMusicSettings, Level>, level: Level): string {
  const next = LEVELS[LEVELS.indexOf(level) + 1];
  if (!next) return tr('trở lên');
  return settings[next] > settings[level] ? tr('đến {0}', [(settings[next] - 1).toLocaleString(getLocale())]) : '';
}
