import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import type { GameplayGift } from '../../../common/live/sticker-board.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { refuse } from '../checks.ts';
import { type LedgerRules, normalizeRules } from '../ledger/rules.ts';
import type { StoredRoom, UnreadPart } from './config-file.ts';
import { whoHasLeft } from './settings/people.ts';
import { normalizeGameplay, savedGameplay, withGroupGifts } from './settings/sticker.ts';

/** What the gifts of a room mean: whose own they are, and which of them order a performance. */
export type GiftBindings = Pick<RoomLiveConfig, 'giftDancers' | 'gameplayGifts' | 'groupGifts'>;

export function readBindings(stored: StoredRoom): GiftBindings {
  // Rooms from before this choice had one switch for the whole grid.
  const inGrid = isRecord(stored.sticker) && stored.sticker.showPlays === true;
  const groupGifts: unknown[] = Array.isArray(stored.groupGifts) ? stored.groupGifts : [];
  const gameplay = savedGameplay(stored.gameplayGifts, inGrid ? 'both' : 'widget');
  return bindings(readOwnGifts(stored) ?? {}, withGroupGifts(gameplay, groupGifts.map(String)));
}

function readOwnGifts({ giftDancers }: StoredRoom): Record<string, string> | null {
  return quietly(() => normalizeRules({ giftDancers }).giftDancers);
}

export function unreadBindings(stored: StoredRoom): UnreadPart[] {
  return readOwnGifts(stored) ? [] : [{ key: 'giftDancers', page: 'Anchor & quà riêng' }];
}

/** A gift is a Dancer's own or orders a performance, never both: what the change names wins over what stood before. */
export function changeBindings(change: { [Key in keyof GiftBindings]?: unknown }, current: GiftBindings): GiftBindings {
  const gameplay = changeGameplay(change, current.gameplayGifts);
  const { giftDancers } = normalizeRules({ giftDancers: change.giftDancers ?? current.giftDancers });
  const isOwn = ({ giftId }: GameplayGift) => Object.hasOwn(giftDancers, giftId);
  if (!gameplay.some(isOwn)) return bindings(giftDancers, gameplay);

  const namesGameplay = change.gameplayGifts !== undefined || change.groupGifts !== undefined;
  if (!namesGameplay) {
    return bindings(
      giftDancers,
      gameplay.filter((gift) => !isOwn(gift)),
    );
  }
  if (change.giftDancers !== undefined) {
    refuse('Một quà không thể vừa là quà riêng của Dancer vừa là quà gameplay.');
  }
  const ordering = new Set(gameplay.map(({ giftId }) => giftId));
  const own = Object.entries(giftDancers).filter(([giftId]) => !ordering.has(giftId));
  return bindings(Object.fromEntries(own), gameplay);
}

function changeGameplay(change: { [Key in keyof GiftBindings]?: unknown }, current: GameplayGift[]): GameplayGift[] {
  if (change.gameplayGifts !== undefined) return normalizeGameplay(change.gameplayGifts, current);
  if (change.groupGifts === undefined) return current;
  return withGroupGifts(current, normalizeRules({ groupGifts: change.groupGifts }).groupGifts);
}

function bindings(giftDancers: Record<string, string>, gameplayGifts: GameplayGift[]): GiftBindings {
  return { giftDancers, gameplayGifts, groupGifts: credited(gameplayGifts, 'stage') };
}

function credited(gameplay: readonly GameplayGift[], credit: GameplayGift['credit']): string[] {
  return gameplay.filter((gift) => gift.credit === credit).map(({ giftId }) => giftId);
}

/** The ledger's rules for a room; without members, a session keeps those that it has. */
export function giftRules(config: RoomLiveConfig, members?: readonly string[]): Partial<LedgerRules> {
  const receivers = Object.entries(config.receivers).map(([memberId, { dancerId }]) => [memberId, dancerId]);
  const left = new Set(whoHasLeft(config));
  return {
    // In the settings they stay hers, should she come back. Until then her points would be on no board.
    giftDancers: Object.fromEntries(Object.entries(config.giftDancers).filter(([, dancerId]) => !left.has(dancerId))),
    groupGifts: config.groupGifts,
    heldGifts: credited(config.gameplayGifts, 'assign'),
    uncountedGifts: credited(config.gameplayGifts, 'none'),
    receivers: Object.fromEntries(receivers),
    ...(members && { members: [...members] }),
  };
}

/** The gifts that a room's settings name, each once. */
export function configuredGiftIds(config: RoomLiveConfig): string[] {
  const { giftDancers, gameplayGifts, extras } = config;
  const gameplay = gameplayGifts.map(({ giftId }) => giftId);
  return [...new Set([...Object.keys(giftDancers), ...gameplay, ...extras.giftCounter.giftIds])];
}
