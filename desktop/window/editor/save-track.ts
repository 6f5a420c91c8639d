/*
 * Turns a checked draft into the part of the room that changes: `dancers`, `playlist` with
 * `trackSettings`, or `pads`. The room passed in stays as it was. What depends on the room is
 * checked here, before anything is built, and a failed check raises the message to show.
 */
import type { Pad, PlaybackSettings, Room, TrackSettings } from '../../../common/room/room.ts';
import { findDancerTrack, replaceDancerTrack } from '../model/dancer-tracks.ts';
import { freeSlot } from '../model/pad-layout.ts';
import type { RoomChange } from '../state/room-saves.ts';
import type { TrackEditorTarget } from './target.ts';
import type { TrackDraft } from './track-draft.ts';

/** Writes a draft into the room as it is now; raises when what was edited is no longer there. */
export function saveTrack(room: Room, target: TrackEditorTarget, draft: TrackDraft): RoomChange {
  switch (target.kind) {
    case 'dancer':
      return saveDancerTrack(room, target, draft);
    case 'music':
      return saveMusic(room, target, draft);
    case 'pad':
      return savePad(room, target, draft);
  }
}

function saveDancerTrack(room: Room, { id = '' }: TrackEditorTarget, draft: TrackDraft): RoomChange {
  const found = findDancerTrack(room, id);
  if (!found) throw new Error('Bài đã được gỡ khỏi Dancer.');
  // The old colour is dropped first, so that a track that inherits has no `color` key at all.
  const { color: _, ...track } = found.track;
  const { assetId, label, shortcut, volume, color, inheritColor } = draft;
  const changed = { ...track, assetId, label, shortcut, volume, playback: playbackOf(draft) };
  return { dancers: replaceDancerTrack(room, found, inheritColor ? changed : { ...changed, color }) };
}

function saveMusic(room: Room, { assetId: edited = '' }: TrackEditorTarget, draft: TrackDraft): RoomChange {
  const { assetId, volume, label, color, shortcut } = draft;
  if (!room.playlist.includes(edited)) throw new Error('Bài không còn trong danh sách.');
  // Settings are kept by file id, so two entries with one file would share them.
  if (assetId !== edited && room.playlist.includes(assetId))
    throw new Error('Tệp thay thế đã có trong danh sách nhạc.');
  // The old file's settings go and the draft's are added under the new id. With the file
  // unchanged, both are the same key.
  const { [edited]: _, ...others } = room.trackSettings;
  const settings: TrackSettings = { ...playbackOf(draft), volume, label, color, shortcut };
  return {
    playlist: room.playlist.map((id) => (id === edited ? assetId : id)),
    trackSettings: { ...others, [assetId]: settings },
  };
}

function savePad(room: Room, target: TrackEditorTarget, draft: TrackDraft): RoomChange {
  const { assetId, label, color, shortcut, categoryId, volume } = draft;
  const category = room.categories.find(({ id }) => id === categoryId);
  if (!category) throw new Error('Không tìm thấy danh mục.');
  const stored = room.pads.find(({ id }) => id === target.id);
  // Compared by identity: for a new pad `stored` is undefined and all pads remain.
  const others = room.pads.filter((pad) => pad !== stored);
  // A pad that stays in its category keeps its slot, whatever the target says. A new or moved one
  // asks for the target's, and `freeSlot` has the last word.
  const wanted = stored?.categoryId === categoryId ? stored.slot : target.slot;
  const slot = freeSlot(category, others, wanted);
  if (slot === undefined) throw new Error('Danh mục đã đầy. Hãy thêm ô trống.');
  const id = target.id ?? crypto.randomUUID();
  const pad: Pad = { id, assetId, label, color, shortcut, categoryId, slot, volume, playback: playbackOf(draft) };
  return { pads: [...others, pad] };
}

function playbackOf({ playbackRate, trimStart, trimEnd, fadeInMs }: TrackDraft): PlaybackSettings {
  return { playbackRate, trimStart, trimEnd, fadeInMs };
}
