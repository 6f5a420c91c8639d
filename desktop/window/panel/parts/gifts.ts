import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import type { GameplayGift } from '../../../../common/live/sticker-board.ts';
import type { RoomFacts } from '../context.ts';

/** From this price on a special gift starts out loud, on a widget of its own. */
const GRAND_DIAMONDS = 10_000;

/** A Dancer's own gifts. The first is the one that her sticker shows. */
export function ownGifts({ giftDancers }: Pick<RoomLiveConfig, 'giftDancers'>, dancerId: string): string[] {
  return Object.keys(giftDancers).filter((giftId) => giftDancers[giftId] === dancerId);
}

/** A special gift as it is when it has just been picked. */
export function newPlay(ctx: Pick<RoomFacts, 'giftInfo'>, giftId: string): GameplayGift {
  const isGrand = (ctx.giftInfo(giftId)?.diamonds ?? 0) >= GRAND_DIAMONDS;
  return {
    giftId,
    name: '',
    credit: 'stage',
    durationSec: 0,
    effect: 'vang',
    glow: isGrand ? 'manh' : 'nhe',
    show: isGrand ? 'widget' : 'grid',
    look: 'bong',
  };
}
