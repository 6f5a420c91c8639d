import { DANCER_LIST_KEYS, DEFAULT_DANCER_PLAYBACK } from '../../../common/room/dancers.ts';
import type { Dancer, DancerListKey, DancerTrack, Room } from '../../../common/room/room.ts';
import { assetLabel, type NamedAsset } from './pad-layout.ts';

/** Gives new tracks their ids. */
export type NewId = () => string;
export const randomId: NewId = () => crypto.randomUUID();

export interface DancerTrackEntry {
  dancer: Dancer;
  key: DancerListKey;
  track: DancerTrack;
}

/** Every track of the room, Dancer by Dancer and list by list. */
export function dancerTracks(room: Room | undefined): DancerTrackEntry[] {
  return (room?.dancers ?? []).flatMap((dancer) =>
    DANCER_LIST_KEYS.flatMap((key) => (dancer.lists[key] ?? []).map((track) => ({ dancer, key, track }))),
  );
}

export function findDancerTrack(room: Room | undefined, trackId: string): DancerTrackEntry | undefined {
  for (const dancer of room?.dancers ?? []) {
    for (const key of DANCER_LIST_KEYS) {
      const track = dancer.lists[key]?.find(({ id }) => id === trackId);
      if (track) return { dancer, key, track };
    }
  }
  return undefined;
}

/** The Dancers with a track of theirs replaced by another, or taken out of its list. */
export function replaceDancerTrack(room: Room, { dancer, key, track }: DancerTrackEntry, next?: DancerTrack): Dancer[] {
  const tracks = dancer.lists[key].flatMap((other) => (other.id === track.id ? (next ?? []) : other));
  return withDancerList(room, dancer.id, key, tracks);
}

export function withDancerList(room: Room, dancerId: string, key: DancerListKey, tracks: DancerTrack[]): Dancer[] {
  return room.dancers.map((dancer) =>
    dancer.id === dancerId ? { ...dancer, lists: { ...dancer.lists, [key]: tracks } } : dancer,
  );
}

export function trackFromAsset(asset: NamedAsset, id: string, shortcut = ''): DancerTrack {
  return {
    id,
    label: assetLabel(asset),
    assetId: asset.id,
    shortcut,
    volume: 1,
    playback: { ...DEFAULT_DANCER_PLAYBACK },
  };
}

export function tracksOf({ lists }: Dancer): DancerTrack[] {
  return Object.values(lists).flat();
}

/** How many tracks a record has in all its lists. A shared board's empty slots are none. */
export function trackCount(dancer: Dancer): number {
  return tracksOf(dancer).filter(({ assetId }) => assetId || dancer.kind !== 'board').length;
}
