/*
 * Works out the new Dancers of a room when tracks are added, pasted, deleted or moved, or when a
 * Dancer's details change. Each exported function checks its input first and throws an error with
 * a Vietnamese message if the change is not allowed. Otherwise it returns a list of Dancers for
 * the caller to store, and the room is not written to here. Work on the slots of a shared board is
 * handed to the board model. Chords such as B+7 join a Dancer's letter to a number and are kept in
 * step with that letter.
 */
import { DANCER_LIMITS, DANCER_LIST_KEYS, isChord } from '../../../common/room/dancers.ts';
import type { Dancer, DancerListKey, DancerTrack, Room } from '../../../common/room/room.ts';
import {
  dancerTracks,
  findDancerTrack,
  type NewId,
  randomId,
  replaceDancerTrack,
  trackFromAsset,
  withDancerList,
} from './dancer-tracks.ts';
import type { NamedAsset } from './pad-layout.ts';
import { deleteBoardTrack, fillBoardSlots } from './room-board-model.ts';

/**
 * Past this number `chord` returns an empty shortcut, so tracks can still be added but have no
 * key.
 */
const MAX_CHORD_NUMBER = 999;

/** What the Dancer editor hands back. */
export interface DancerDraft {
  /**
   * Decides between the two uses: an id found in the room changes that Dancer, any other adds one.
   */
  id: string;
  name: string;
  color: string;
  prefix: string;
  /**
   * If left out, the picture becomes empty, whereas a missing `hidden` or `kind` keeps the stored
   * value.
   */
  avatar?: string;
  hidden?: boolean;
  kind?: Dancer['kind'];
  /** Taken only for a new Dancer. */
  listNames?: Dancer['listNames'];
}

/** Adds imported files to the end of a list; the 15-second list of a Dancer with a letter gives them chords. */
export function appendDancerTracks(
  room: Room,
  dancerId: string,
  key: DancerListKey,
  assets: readonly NamedAsset[],
  newId: NewId = randomId,
): Dancer[] {
  if (!DANCER_LIST_KEYS.includes(key)) throw new Error('Danh sách không hợp lệ.');
  const dancer = room.dancers.find(({ id }) => id === dancerId);
  if (!dancer) throw new Error('Dancer đã được gỡ khỏi phòng.');
  // Only the 15-second list of a board has slots to fill; its other lists are appended to like
  // those of any Dancer.
  if (dancer.kind === 'board' && key === 's15') return fillBoardSlots(room, dancerId, assets, {}, newId);
  // Both limits are tested against the whole batch before anything is built, so an import is taken
  // completely or not at all: 498 tracks and 3 files are refused.
  if (dancer.lists[key].length + assets.length > DANCER_LIMITS.tracksPerList) {
    throw new Error('Mỗi danh sách chứa tối đa 500 bài. Các tệp đã nhập vẫn ở Thư viện.');
  }
  if (dancerTracks(room).length + assets.length > DANCER_LIMITS.tracksPerRoom) {
    throw new Error('Mỗi phòng chứa tối đa 2.000 bài Dancer.');
  }
  // Looks through all Dancers, because a track elsewhere in the room may hold a chord with this
  // letter.
  const shortcuts = dancerTracks(room).map(({ track }) => track.shortcut);
  const nextChord = key === 's15' ? chordsAfter(dancer.prefix, shortcuts) : noChords;
  // `nextChord` counts up on each call, so the chords follow the order of the files.
  const tracks = assets.map((asset) => trackFromAsset(asset, newId(), nextChord()));
  return withDancerList(room, dancerId, key, [...dancer.lists[key], ...tracks]);
}

/** Adds a copy of a track to the end of a column, whose colour and next chord it takes. */
export function appendCopiedTrack(
  room: Room,
  dancerId: string,
  key: DancerListKey,
  copied: DancerTrack,
  newId: NewId = randomId,
): Dancer[] {
  const dancer = room.dancers.find(({ id }) => id === dancerId);
  if (!dancer || dancer.hidden || !DANCER_LIST_KEYS.includes(key)) {
    throw new Error('Cột nhạc đã thay đổi hoặc đang ẩn.');
  }
  // An empty slot of a shared board has no asset and cannot be copied.
  if (!copied.assetId) throw new Error('Hãy sao chép một bài có âm thanh trước.');
  const tracks = dancerTracks(room);
  // Exactly one track is added, so a list or room that is just full must already be refused.
  if (dancer.lists[key].length >= DANCER_LIMITS.tracksPerList || tracks.length >= DANCER_LIMITS.tracksPerRoom) {
    throw new Error('Danh sách đã đủ 500 ô hoặc phòng đã đủ 2.000 ô nhạc.');
  }
  // Keys of the pads count too, so the new chord also lies above any that a pad uses.
  const shortcuts = [...tracks.map(({ track }) => track.shortcut), ...room.pads.map((pad) => pad.shortcut)];
  const nextChord = key === 's15' && dancer.kind !== 'board' ? chordsAfter(dancer.prefix, shortcuts) : noChords;
  const { color: _, ...track } = copied;
  // Playback is copied as an object of its own, so the pasted track does not share it with the
  // source.
  const pasted = { ...track, id: newId(), shortcut: nextChord(), playback: { ...copied.playback } };
  return withDancerList(room, dancerId, key, [...dancer.lists[key], pasted]);
}

/** Takes a track out of its list; on a shared board its slot stays. */
export function deleteDancerTrack(room: Room, trackId: string, newId: NewId = randomId): Dancer[] {
  const found = findDancerTrack(room, trackId);
  if (!found) throw new Error('Ô đã được gỡ.');
  const { dancer } = found;
  return dancer.kind === 'board' ? deleteBoardTrack(room, dancer.id, trackId, newId) : replaceDancerTrack(room, found);
}

/** Moves a track inside its own list, right before or after another, or to the end. */
export function moveDancerTrack(
  room: Room & { locked?: boolean },
  {
    dancerId,
    listKey,
    trackId,
    targetId,
    placement = 'before',
  }: {
    dancerId: string;
    listKey: DancerListKey;
    trackId: string;
    targetId?: string;
    placement?: 'before' | 'after';
  },
): Dancer[] {
  const dancer = room.dancers.find(({ id }) => id === dancerId);
  const list = dancer?.lists[listKey];
  const track = list?.find(({ id }) => id === trackId);
  // No target means the end of the list, which is a valid place; a target that has since been
  // removed is not.
  const isKnownTarget = targetId === undefined || list?.some(({ id }) => id === targetId);
  const isKnownPlacement = placement === 'before' || placement === 'after';
  if (
    room.locked ||
    !dancer ||
    dancer.hidden ||
    dancer.kind === 'board' ||
    !track ||
    !isKnownTarget ||
    !isKnownPlacement
  ) {
    throw new Error('Không thể di chuyển bài trong danh sách này.');
  }
  // Must come before the track is lifted out. Otherwise the target would not be found, and the
  // index of -1 would insert the track before the last one.
  if (trackId === targetId) return room.dancers;
  // Places are counted without the moved track, so no shift has to be corrected. Moving 1 behind 2
  // in 1, 2, 3 leaves 2, 3, finds the target at 0 and inserts at 1, giving 2, 1, 3.
  const others = dancer.lists[listKey].filter(({ id }) => id !== trackId);
  const target = targetId === undefined ? others.length : others.findIndex(({ id }) => id === targetId);
  const place = targetId !== undefined && placement === 'after' ? target + 1 : target;
  return withDancerList(room, dancerId, listKey, others.toSpliced(place, 0, track));
}

/** Adds a Dancer, or changes one; her chords follow her letter. */
export function updateDancerDetails(room: Room, draft: DancerDraft): Dancer[] {
  const stored = room.dancers.find(({ id }) => id === draft.id);
  if (!stored && room.dancers.length >= DANCER_LIMITS.dancers) throw new Error('Mỗi phòng hỗ trợ tối đa 24 Dancer.');
  const prefix = draft.prefix.trim().toUpperCase();
  // No letter at all is valid too, and any number of Dancers may go without one. A letter belongs
  // to one Dancer only, hidden ones included.
  if (!/^[A-Z]?$/.test(prefix)) throw new Error('Chọn một chữ A–Z làm phím Dancer.');
  if (prefix && room.dancers.some((other) => other.id !== draft.id && other.prefix === prefix)) {
    throw new Error(`Chữ ${prefix} đã được dùng cho Dancer khác.`);
  }

  const start: Dancer = stored ?? {
    id: draft.id,
    name: '',
    color: '',
    avatar: '',
    prefix: '',
    hidden: false,
    pinned: false,
    icon: 'letter',
    lists: { s15: [], s30: [], s60: [], special: [] },
    ...(draft.listNames && { listNames: { ...draft.listNames } }),
  };
  // Spreading `start` first keeps what the draft does not carry, such as the pin, the icon and the
  // list names. `start` still has the old letter, which decides whether chords are renamed or
  // given out for the first time.
  const dancer: Dancer = {
    ...start,
    name: draft.name.trim(),
    color: draft.color,
    avatar: draft.avatar ?? '',
    prefix,
    hidden: draft.hidden ?? start.hidden,
    lists: start.prefix ? reletter(start, prefix) : withFirstChords(room, start, prefix),
    ...(draft.kind && { kind: draft.kind }),
  };
  return stored ? room.dancers.map((other) => (other === stored ? dancer : other)) : [...room.dancers, dancer];
}

/** Chords of the old letter keep their numbers under the new one, or go with it. */
function reletter(dancer: Dancer, prefix: string): Dancer['lists'] {
  const change = (track: DancerTrack): DancerTrack => {
    // Leaves keys such as Ctrl+1 and chords of other letters as they are.
    if (!isChord(track.shortcut) || track.shortcut[0] !== dancer.prefix) return track;
    // Cutting off the first character keeps the plus sign and number, so A+5 becomes C+5; without
    // a new letter the shortcut becomes empty.
    return { ...track, shortcut: prefix && prefix + track.shortcut.slice(1) };
  };
  const { s15, s30, s60, special } = dancer.lists;
  return { s15: s15.map(change), s30: s30.map(change), s60: s60.map(change), special: special.map(change) };
}

/** A Dancer's first letter numbers the 15-second tracks that have no key yet. */
function withFirstChords(room: Room, dancer: Dancer, prefix: string): Dancer['lists'] {
  if (!prefix) return dancer.lists;
  // Taken from the whole room, since a track may already hold a chord with this letter before any
  // Dancer has it.
  const used = new Set(dancerTracks(room).map(({ track }) => track.shortcut));
  let number = 1;
  const s15 = dancer.lists.s15.map((track) => {
    if (track.shortcut) return track;
    // Fills gaps instead of starting after the highest number: if only A+2 is taken, the first two
    // tracks without a key get A+1 and A+3.
    while (used.has(`${prefix}+${number}`)) number += 1;
    const shortcut = chord(prefix, number);
    // Steps past the number just given, because `used` is not updated inside the loop.
    number += 1;
    return { ...track, shortcut };
  });
  return { ...dancer.lists, s15 };
}

/** Gives the chords that follow the highest one of a letter, then none. */
function chordsAfter(prefix: string, shortcuts: readonly string[]): () => string {
  if (!prefix) return noChords;
  // The number starts after the letter and the plus sign, so B+7 gives 7. With no chords yet the
  // highest counts as 0 and the first one given is 1.
  const numbers = shortcuts.filter((text) => isChord(text) && text[0] === prefix).map((text) => Number(text.slice(2)));
  let number = Math.max(0, ...numbers);
  return () => {
    number += 1;
    return chord(prefix, number);
  };
}

const noChords = () => '';

function chord(prefix: string, number: number): string {
  return number <= MAX_CHORD_NUMBER ? `${prefix}+${number}` : '';
}
