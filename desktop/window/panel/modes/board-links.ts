/*
 * Lists the links to the session's boards, each with a query suffix that picks the view and a size
 * worked out from its rows: the roster's length, or a fixed number for likes.
 */
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { rankSize, scoresSize } from '../parts/source-sizes.ts';
import type { WidgetLink } from '../parts/widget-links.tsx';

/**
 * Used for both `top` and the size, so they agree.
 */
const LIKES_ROWS = 10;

/** The boards of the whole session. */
export function boardLinks({ roster }: RoomLiveConfig): WidgetLink[] {
  return [
    { label: tr('Bảng xếp hạng anchor'), suffix: '', size: scoresSize(roster.length) },
    { label: tr('Bảng rank tối giản'), suffix: '?view=rank', size: rankSize(roster.length) },
    likesLink(),
  ];
}

export function likesLink(): WidgetLink {
  return {
    label: tr('Bảng thả tim (Tapping rank)'),
    suffix: `?view=tap&top=${LIKES_ROWS}`,
    size: rankSize(LIKES_ROWS),
  };
}
