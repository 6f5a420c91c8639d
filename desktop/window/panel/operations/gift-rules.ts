import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import { foldName } from '../../../../common/live/packs/names.ts';
import type { GameplayGift } from '../../../../common/live/sticker-board.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import type { RoomFacts } from '../context.ts';

// What the gift log says of a gift, and which gifts it lists.

export type GiftFacts = Pick<RoomFacts, 'giftInfo' | 'dancerName'> & {
  snap(): { config: { gameplayGifts: readonly GameplayGift[] } };
};

export interface GiftFilter {
  kind: 'all' | 'pending' | 'group';
  /** Empty for every Dancer. */
  dancerId: string;
  text: string;
}

export const ALL_GIFTS: GiftFilter = { kind: 'all', dancerId: '', text: '' };

/** More of them are only counted. */
const NAMED_PERFORMERS = 3;

export function filterGifts(
  facts: GiftFacts,
  gifts: readonly LedgerGift[],
  { kind, dancerId, text }: GiftFilter,
): LedgerGift[] {
  const wanted = foldName(text);
  return gifts.filter(
    (gift) =>
      (kind !== 'pending' || !gift.allocation) &&
      (kind !== 'group' || hasPerformers(facts, gift)) &&
      (!dancerId || creditedTo(gift).includes(dancerId)) &&
      (!wanted || searchKey(facts, gift).includes(wanted)),
  );
}

function searchKey(facts: GiftFacts, { nickname, uniqueId, giftName, giftId }: LedgerGift): string {
  const info = facts.giftInfo(giftId);
  return foldName([nickname, uniqueId, giftName, info?.name, info?.nameEn, giftId].join(' '));
}

export function creditedTo({ allocation }: LedgerGift): string[] {
  return allocation?.parts.map(({ dancerId }) => dancerId) ?? [];
}

export function giftNameOf(facts: GiftFacts, { giftId, giftName }: LedgerGift): string | null {
  return facts.giftInfo(giftId)?.name || giftName || null;
}

/** What a special gift is called; undefined for any other. */
export function playNameOf(facts: GiftFacts, gift: LedgerGift): string | undefined {
  const play = facts.snap().config.gameplayGifts.find(({ giftId }) => giftId === gift.giftId);
  return play && (play.name || giftNameOf(facts, gift) || `#${gift.giftId}`);
}

/** It may count for several Dancers, so a list of one isn't enough for it. */
export function hasPerformers(facts: GiftFacts, gift: LedgerGift): boolean {
  return creditedTo(gift).length > 1 || playNameOf(facts, gift) !== undefined;
}

export function performersLabel(facts: GiftFacts, gift: LedgerGift): string {
  const ids = creditedTo(gift);
  const who = () => {
    if (!gift.allocation) return tr('Chọn người diễn…');
    if (ids.length === 0) return tr('Không cộng điểm');
    return ids.length > NAMED_PERFORMERS
      ? tr('Group · {0} Dancer', [ids.length])
      : ids.map(facts.dancerName).join(', ');
  };
  return [playNameOf(facts, gift), who()].filter(Boolean).join(' · ');
}

/** How a gift came to its Dancer. */
export function allocationHint({ allocation }: LedgerGift): string {
  switch (allocation?.rule) {
    case undefined:
      return tr('Chọn Dancer nhận quà này');
    case 'manual':
      return tr('MC đã gán');
    case 'receiver':
      return tr('Tự gán theo idol nhận quà');
    case 'split':
      return tr('Chia đều');
    default:
      return tr('Tự gán ({0})', [allocation?.rule]);
  }
}

/** A gift as it is once the MC has given it to these Dancers, for a row that no snapshot tells of any more. */
export function assigned(gift: LedgerGift, dancerIds: readonly string[]): LedgerGift {
  const parts = dancerIds.map((dancerId) => ({ dancerId, weight: 1 }));
  const allocation = { rule: 'manual', parts, id: 0, actor: 'mc', reason: null, createdAt: gift.at } as const;
  return { ...gift, allocation: parts.length > 0 ? allocation : null };
}
