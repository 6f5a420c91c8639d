import { clamp } from '../../../../common/clamp.ts';
import type { SpecialSettings } from '../../../../common/live/sticker-board.ts';
import { tr } from '../../../../common/texts/i18n.ts';

// The sizes to give a widget's source in OBS or LIVE Studio, in pixels.

export function rankSize(rows: number): string {
  return `340 × ${50 + 48 * clamp(rows, 1, 24)}`;
}

/** The ranking of the Dancers, of whom it shows 24. Twelve have their place in the least height. */
export function scoresSize(dancers: number): string {
  return `500 × ${700 + 52 * (clamp(dancers, 12, 24) - 12)}`;
}

export function groupSize(gifts: number, { style, title }: Pick<SpecialSettings, 'style' | 'title'>): string {
  if (gifts === 0) return tr('Tuỳ số quà');
  const head = title ? 40 : 0;
  const span = (count: number, size: number, gap: number) => 20 + size * count + gap * (count - 1);
  switch (style) {
    case 'row':
      return `${span(gifts, 250, 16)} × ${90 + head}`;
    case 'orbs':
      return `${span(Math.min(gifts, 5), 116, 10)} × ${span(Math.ceil(gifts / 5), 147, 10) + head}`;
    case 'list':
      return `320 × ${span(gifts, 70, 6) + head}`;
  }
}

/** The tournament's ranking of so many rows. */
export function boardHigh(rows: number): number {
  return 70 + 44 * rows;
}
