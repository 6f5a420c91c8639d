import type { GiftCueEvent } from '../../../common/live/gift-music.ts';
import type { LedgerGift } from '../../../common/live/ledger-records.ts';
import type { Dancer, DancerListKey, DancerTrack, Room } from '../../../common/room/room.ts';
import { listName } from './dancer-lists.ts';
import { type NewId, randomId } from './dancer-tracks.ts';

/** A big gift as it comes in. `dancerId`: the one Dancer it counts for; null when there is none to name. */
export interface PerformCue
  extends Pick<GiftCueEvent, 'at' | 'from' | 'giftId' | 'giftName' | 'diamondsEach' | 'units' | 'special' | 'giftRef'> {
  dancerId: string | null;
}

/** A big gift that waits for its song. `at` and `giftRef` are those of its first piece, and `units` counts all. */
export interface PerformRequest extends PerformCue {
  id: string;
  /** When the latest piece came. */
  lastAt: number;
  /** The Dancer whom it came for. Further pieces come for her, too, whomever the MC has given the first to. */
  cameFor: string | null;
}

/** Songs that belong together, as the MC picks from them. */
export interface SongGroup {
  /** The Dancer, or the shared board. */
  ownerId: string;
  owner: string;
  /** The name of the Dancer's list; empty for a board. */
  list: string;
  board: boolean;
  tracks: { id: string; label: string }[];
}

const grouped = new Intl.NumberFormat('vi');
const REQUEST_MAX = 50;
const MERGE_MS = 30_000;

/** A Dancer's lists of whole songs. */
const SONG_LISTS = ['s30', 's60', 'special'] as const;

/** A number of diamonds, a point after every three digits whatever the page's language. */
export function diamonds(count: number): string {
  return grouped.format(count);
}

/** Adds a gift to the list. A combo that comes in pieces stays one entry; of too many entries the oldest go. */
export function addRequest(
  list: readonly PerformRequest[],
  cue: PerformCue,
  makeId: NewId = randomId,
): PerformRequest[] {
  const { at, from, giftId, diamondsEach, dancerId, special, giftRef } = cue;
  const units = Math.max(1, Math.trunc(cue.units) || 1);
  const place = list.findLastIndex(
    (entry) =>
      entry.from === from &&
      entry.giftId === giftId &&
      entry.cameFor === dancerId &&
      entry.at <= at &&
      at - entry.lastAt <= MERGE_MS,
  );
  const present = list[place];
  if (present) return list.with(place, { ...present, units: present.units + units, lastAt: at });
  const giftName = cue.giftName || `#${giftId}`;
  const gift = { giftId, giftName, diamondsEach, units, special, giftRef };
  return [...list, { id: makeId(), at, lastAt: at, from, dancerId, cameFor: dancerId, ...gift }].slice(-REQUEST_MAX);
}

/** The list, with each gift for the Dancer whom it counts for now. One that `gifts` doesn't tell of stays as it was. */
export function followCredits(
  list: readonly PerformRequest[],
  gifts: readonly Pick<LedgerGift, 'id' | 'allocation'>[],
): PerformRequest[] {
  return list.map((request) => {
    const gift = gifts.find(({ id }) => id === request.giftRef);
    if (!gift) return request;
    const [first, ...others] = gift.allocation?.parts ?? [];
    const dancerId = first && others.length === 0 ? first.dancerId : null;
    return dancerId === request.dancerId ? request : { ...request, dancerId };
  });
}

/** Every whole song of the room: those of the Dancer `first`, the other Dancers', then the shared boards'. */
export function fullSongs(room: Room, first: string | null = null): SongGroup[] {
  const owners = room.dancers.filter(({ hidden }) => !hidden);
  const boards = owners.filter(isBoard);
  const dancers = owners.filter((owner) => !isBoard(owner));
  const inOrder = [...dancers.filter(({ id }) => id === first), ...dancers.filter(({ id }) => id !== first)];
  return [
    ...inOrder.flatMap((dancer) => SONG_LISTS.map((key) => songGroup(dancer, key, listName(dancer, key)))),
    ...boards.map((board) => songGroup(board, 's15', '')),
  ].filter(({ tracks }) => tracks.length > 0);
}

/** The files of the first song in each of a Dancer's lists. */
export function firstSongs(room: Room, dancerId: string | null): string[] {
  const dancer = room.dancers.find(({ id, hidden }) => id === dancerId && !hidden);
  return SONG_LISTS.flatMap((key) => dancer?.lists[key].find(hasSound)?.assetId ?? []);
}

/** The Dancers who have nothing to perform to. */
export function songless(room: Room): string[] {
  return room.dancers
    .filter((dancer) => !dancer.hidden && !isBoard(dancer))
    .filter(({ lists }) => SONG_LISTS.every((key) => !lists[key].some(hasSound)))
    .map(({ name }) => name);
}

function songGroup(owner: Dancer, key: DancerListKey, list: string): SongGroup {
  const tracks = owner.lists[key].filter(hasSound).map(({ id, label }) => ({ id, label }));
  return { ownerId: owner.id, owner: owner.name, list, board: isBoard(owner), tracks };
}

function hasSound({ assetId }: DancerTrack): boolean {
  return Boolean(assetId);
}

function isBoard({ kind }: Dancer): boolean {
  return kind === 'board';
}
