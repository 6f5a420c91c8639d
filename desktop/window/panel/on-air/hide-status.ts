/*
 * Puts the hide state of the background widgets into words, for the status badge and for the
 * message after a toggle. The format names are also the labels of the switches on the on-air page.
 */
import type { AutoHideStatus } from '../../../../common/live/auto-hide.ts';
import type { GameFormat } from '../../../../common/live/game-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';

export const FORMAT_LABELS: Readonly<Record<GameFormat, string>> = {
  duel: 'Duel Dance (PK)',
  solo: 'Solo Stage',
  multipk: 'Multi-PK',
  tudo: 'Chế độ tự do',
  giai: 'Giải đấu',
};

/** What the background widgets do now, and why. */
export function hideStatusText({ manual, hidden, on, mode }: AutoHideStatus): string {
  // The order matters: a choice made by hand outranks the automatic state, so it is named first.
  // Without a mode, a hidden layer is put down to a performance.
  if (manual === 'hide') return tr('Lớp nền đang ẩn · MC bấm ẩn');
  if (manual === 'show') return tr('Lớp nền đang hiện · MC bấm hiện');
  if (!hidden) return on ? tr('Lớp nền đang hiện') : tr('Lớp nền đang hiện · tự ẩn đang tắt');
  return mode ? tr('Lớp nền đang ẩn · {0}', [tr(FORMAT_LABELS[mode])]) : tr('Lớp nền đang ẩn · đang biểu diễn');
}

/** What the MC is told after hiding or showing them by hand. */
export function toggledText({ hidden }: Pick<AutoHideStatus, 'hidden'>): string {
  return hidden ? tr('Đã ẩn lớp nền trên sóng.') : tr('Đã hiện lớp nền trên sóng.');
}
