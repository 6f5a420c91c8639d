import type { GiftInfo } from '../../../../common/live/live.ts';
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { GAMEPLAY_MAX, type GameplayGift } from '../../../../common/live/sticker-board.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { giftOwners } from '../../model/own-gifts.ts';
import type { LivePageContext, RoomFacts } from '../context.ts';
import type { LiveChange } from '../live-feed.ts';
import { openGiftPicker } from './gift-picker.tsx';
import { groupSize } from './source-sizes.ts';
import type { WidgetLink } from './widget-links.tsx';

/** From this price on a special gift starts out loud, on a widget of its own. */
const GRAND_DIAMONDS = 10_000;

/** What a gift is called, or else its code. */
export function giftName(ctx: Pick<RoomFacts, 'giftInfo'>, giftId: string): string {
  return ctx.giftInfo(giftId)?.name || `#${giftId}`;
}

/** What the room calls a special gift. */
export function specialGiftName(ctx: Pick<RoomFacts, 'giftInfo'>, { giftId, name }: GameplayGift): string {
  return name || giftName(ctx, giftId);
}

/**
 * Lets the MC choose the room's special gifts, and answers the change; null when there is none to make. A gift that was
 * special before keeps its settings.
 */
export async function pickSpecialGifts(ctx: LivePageContext, hint: string): Promise<LiveChange | null> {
  const { config } = ctx.snap();
  // The snapshot has no price for a gift that this PC has never received.
  let offered: readonly GiftInfo[] = ctx.snap().catalog;
  const giftIds = await openGiftPicker(ctx, {
    title: tr('Chọn quà đặc biệt'),
    selected: config.gameplayGifts.map(({ giftId }) => giftId),
    multiple: true,
    limit: { most: GAMEPLAY_MAX, refusal: 'Tối đa 12 quà đặc biệt.' },
    owners: giftOwners(config, null, ctx.dancerName),
    hint,
    onList: (gifts) => {
      offered = [...gifts, ...offered];
    },
  });
  if (!giftIds) return null;
  return ({ gameplayGifts }) => ({
    gameplayGifts: giftIds.map((id) => {
      const isIt = ({ giftId }: { giftId: string }) => giftId === id;
      return gameplayGifts.find(isIt) ?? newPlay(id, offered.find(isIt)?.diamonds ?? 0);
    }),
  });
}

export function removeSpecialGift(giftId: string): LiveChange {
  return ({ gameplayGifts }) => ({ gameplayGifts: gameplayGifts.filter((gift) => gift.giftId !== giftId) });
}

export function specialGiftsLink({ gameplayGifts, special }: RoomLiveConfig): WidgetLink {
  const onWidget = gameplayGifts.filter(({ show }) => show !== 'grid');
  return { label: tr('Widget Quà đặc biệt'), suffix: '?view=group', size: groupSize(onWidget.length, special) };
}

export function sendTestGift(ctx: LivePageContext, giftId: string, name: string): Promise<boolean> {
  return ctx.run((roomId) => ctx.live.simulate(roomId, giftId, ctx.members()), tr('Đã gửi quà thử {0}.', [name]));
}

function newPlay(giftId: string, diamonds: number): GameplayGift {
  const isGrand = diamonds >= GRAND_DIAMONDS;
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
