import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import { tr } from '../../../common/texts/i18n.ts';

// A gift is the own gift of one Dancer at most, or else one of the room's special gifts.

type OwnGifts = Pick<RoomLiveConfig, 'giftDancers'>;

/** The change after which these gifts, and no others, are hers. Whoever had one of them loses it. */
export function giveGifts({ giftDancers }: OwnGifts, dancerId: string, giftIds: readonly string[]): OwnGifts {
  const others = Object.entries(giftDancers).filter(([giftId, id]) => id !== dancerId && !giftIds.includes(giftId));
  return { giftDancers: Object.fromEntries([...others, ...giftIds.map((giftId) => [giftId, dancerId])]) };
}

/** For the gift picker: gift id → who else has it. `chooser` is a Dancer's id, or null for the special gifts. */
export function giftOwners(
  { giftDancers, gameplayGifts }: Pick<RoomLiveConfig, 'giftDancers' | 'gameplayGifts'>,
  chooser: string | null,
  nameOf: (dancerId: string) => string,
): Map<string, string> {
  const owners = new Map<string, string>();
  for (const [giftId, dancerId] of Object.entries(giftDancers)) {
    if (dancerId !== chooser) owners.set(giftId, nameOf(dancerId));
  }
  if (chooser !== null) for (const { giftId } of gameplayGifts) owners.set(giftId, tr('Quà đặc biệt'));
  return owners;
}
