import { DANCER_LIMITS, DEFAULT_DANCER_PLAYBACK } from '../../../common/room/dancers.ts';
import type { Dancer, DancerTrack, Room } from '../../../common/room/room.ts';
import { dancerTracks, type NewId, randomId, trackFromAsset } from './dancer-tracks.ts';
import type { NamedAsset } from './pad-layout.ts';

/** A shared board shows at least so many slots, though it stores only those up to the last one used. */
const FIRST_SLOTS = 40;
const MAX_SLOTS = DANCER_LIMITS.tracksPerList;

/** The number of slots that a shared board shows. */
export function boardSlotCount(board: Dancer | undefined): number {
  return Math.max(FIRST_SLOTS, board?.lists.s15.length ?? 0);
}

/**
 * Puts audio files into the free slots from `startSlot` on. `replaceFirst` lets the first file take that very slot,
 * whose track keeps its key and colour.
 */
export function fillBoardSlots(
  room: Room,
  boardId: string,
  assets: readonly NamedAsset[],
  { startSlot = 0, replaceFirst = false }: { startSlot?: number; replaceFirst?: boolean } = {},
  newId: NewId = randomId,
): Dancer[] {
  checkSlot(startSlot);
  return changeSlots(room, boardId, (slots) => {
    let slot = startSlot;
    for (const [order, asset] of assets.entries()) {
      while (slots[slot]?.assetId && !(replaceFirst && order === 0)) slot += 1;
      checkSlot(slot);
      lengthen(slots, slot + 1, newId);
      const { id, shortcut, color } = slots[slot]!;
      slots[slot] = { ...trackFromAsset(asset, id, shortcut), ...(color && { color }) };
      slot += 1;
    }
  });
}

export function addBoardSlot(room: Room, boardId: string, newId: NewId = randomId): Dancer[] {
  return changeSlots(room, boardId, (slots, board) => {
    const count = boardSlotCount(board) + 1;
    if (count > MAX_SLOTS) throw new Error('Bảng đã đủ 500 ô.');
    lengthen(slots, count, newId);
  });
}

/** Swaps a track with whatever stands in the target slot. */
export function moveBoardSlot(
  room: Room,
  boardId: string,
  trackId: string,
  target: number,
  newId: NewId = randomId,
): Dancer[] {
  checkSlot(target);
  return changeSlots(room, boardId, (slots) => {
    const source = slots.findIndex(({ id, assetId }) => id === trackId && assetId);
    if (source < 0) throw new Error('Bài đã được gỡ hoặc chuyển.');
    lengthen(slots, target + 1, newId);
    [slots[source], slots[target]] = [slots[target]!, slots[source]!];
  });
}

/** Empties a track's slot; the slot stays. */
export function deleteBoardTrack(room: Room, boardId: string, trackId: string, newId: NewId = randomId): Dancer[] {
  return changeSlots(room, boardId, (slots) => {
    const slot = slots.findIndex(({ id }) => id === trackId);
    if (slot < 0) throw new Error('Ô đã được gỡ.');
    slots[slot] = emptySlot(newId());
  });
}

function changeSlots(room: Room, boardId: string, change: (slots: DancerTrack[], board: Dancer) => void): Dancer[] {
  const board = room.dancers.find(({ id, kind }) => id === boardId && kind === 'board');
  if (!board) throw new Error('Không tìm thấy bảng nhạc chung.');
  const slots = [...board.lists.s15];
  change(slots, board);
  const others = dancerTracks(room).length - board.lists.s15.length;
  if (slots.length > MAX_SLOTS || others + slots.length > DANCER_LIMITS.tracksPerRoom) {
    throw new Error('Bảng tối đa 500 ô; cả phòng tối đa 2.000 ô nhạc.');
  }
  return room.dancers.map((dancer) =>
    dancer === board ? { ...board, lists: { ...board.lists, s15: slots } } : dancer,
  );
}

function lengthen(slots: DancerTrack[], count: number, newId: NewId): void {
  while (slots.length < count) slots.push(emptySlot(newId()));
}

function emptySlot(id: string): DancerTrack {
  return {
    id,
    label: 'Ô trống',
    assetId: null,
    shortcut: '',
    volume: 1,
    playback: { ...DEFAULT_DANCER_PLAYBACK },
  };
}

function checkSlot(slot: number): void {
  if (!Number.isInteger(slot) || slot < 0 || slot >= MAX_SLOTS) throw new Error('Vị trí ô không hợp lệ.');
}
