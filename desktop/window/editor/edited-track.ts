/*
 * Brings a playlist entry, a pad or a Dancer's track into one shape for the editor. Stored values
 * are laid over `PLAIN_PLAYBACK`, so `playback` is complete even when nothing was stored.
 */
import { DEFAULT_DANCER_PLAYBACK } from '../../../common/room/dancers.ts';
import type { Dancer, PlaybackSettings, Room, TrackSettings } from '../../../common/room/room.ts';
import { findDancerTrack } from '../model/dancer-tracks.ts';
import type { TrackEditorTarget } from './target.ts';

export const PLAIN_PLAYBACK: PlaybackSettings & { volume: number } = { ...DEFAULT_DANCER_PLAYBACK, volume: 1 };

/** What the room holds of the thing that is edited; nearly nothing of a new pad. */
export interface StoredTrack extends Partial<Omit<TrackSettings, keyof PlaybackSettings | 'volume'>> {
  assetId?: string | null;
  categoryId?: string;
  playback: PlaybackSettings & { volume: number };
  /** The Dancer, or shared board, whose track it is. */
  owner?: Dancer;
}

export function readTrack(room: Room, { kind, id = '', assetId = '' }: TrackEditorTarget): StoredTrack {
  if (kind === 'music') {
    // A song without settings of its own spreads undefined, which leaves the plain values.
    const settings = { ...PLAIN_PLAYBACK, ...room.trackSettings[assetId] };
    return { ...settings, assetId, playback: settings };
  }
  const found = findDancerTrack(room, id);
  const track = kind === 'dancer' ? found?.track : room.pads.find((pad) => pad.id === id);
  if (!track) return { playback: PLAIN_PLAYBACK };
  // Pads and Dancer tracks keep their volume beside `playback`, so it is put in last.
  const playback = { ...PLAIN_PLAYBACK, ...track.playback, volume: track.volume };
  // The lookup above runs for pads too, hence the second check of the kind.
  return { ...track, playback, ...(kind === 'dancer' && found && { owner: found.dancer }) };
}
