/*
 * Keeps the gifts dock, which is one category of the room with a fixed id, and the pads in it.
 * Functions that change the dock first make sure it exists and that the room's layout is
 * normalized, then return a changed room. Filling and moving are left to the general pad layout
 * functions; what is added here is how the dock grows and how it closes up after a deletion.
 */
import type { Category, Pad, PlaybackSettings, Room } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { type FillResult, fillSlots, MAX_SLOTS, movePad, type NamedAsset, normalizeRoomLayout } from './pad-layout.ts';

/** What a room has before it is given a dock of its own. */
const FIRST_SLOTS = 12;
const MAX_CATEGORIES = 20;

export function isGiftPad(pad: Pick<Pad, 'categoryId'>): boolean {
  return pad.categoryId === GIFT_CATEGORY_ID;
}

export function giftSlotCount(room: Room): number {
  // A dock stored with 0 slots stays at 0; the first size applies only when there is no dock.
  return room.categories.find(({ id }) => id === GIFT_CATEGORY_ID)?.slots ?? FIRST_SLOTS;
}

/** A dock pad always replaces every other effect, whatever this PC's setting says. */
export function giftPlaybackOptions(pad: Pad): PlaybackSettings & { volume: number; exclusive: true } {
  return { ...pad.playback, volume: pad.volume ?? 1, exclusive: true };
}

/** The room with a dock of at least `count` slots. */
export function withGiftCategory<R extends Room>(room: R, count = giftSlotCount(room)): R {
  if (!Number.isInteger(count) || count < 0 || count > MAX_SLOTS) throw new Error('Bảng quà tặng cần từ 0 đến 96 ô.');
  const layout = normalizeRoomLayout(room);
  const present = layout.categories.find(({ id }) => id === GIFT_CATEGORY_ID);
  // A dock never shrinks here: asking for fewer slots than it has changes nothing. Deleting a slot
  // therefore has to set the count directly.
  if (present) return withSlots(layout, Math.max(present.slots, count));
  if (layout.categories.length >= MAX_CATEGORIES) {
    throw new Error('Phòng đã đủ 20 danh mục. Hãy gộp một danh mục trước khi thêm bảng quà tặng.');
  }
  const dock: Category = { id: GIFT_CATEGORY_ID, name: 'Hiệu ứng quà tặng', slots: count };
  return { ...layout, categories: [...layout.categories, dock] };
}

/** Puts audio files into the dock, which grows by whole columns to hold them, up to its limit. */
export function fillGiftSlots<R extends Room>(
  room: R,
  assets: readonly NamedAsset[],
  { startSlot = 0, replace = false }: { startSlot?: number; replace?: boolean } = {},
): FillResult<R> {
  if (!Number.isInteger(startSlot) || startSlot < 0 || startSlot >= MAX_SLOTS) {
    throw new Error('Vị trí hiệu ứng không hợp lệ.');
  }
  // Pads without a sound are left out, because files can go into them.
  const filled = room.pads.filter((pad) => isGiftPad(pad) && pad.assetId).length;
  // The largest of three needs wins: the present size, room for the start slot, and room for all
  // sounds. Ten sounds and five files need 15 slots, which becomes 16. When replacing, one file
  // takes over an existing pad and needs no slot.
  const needed = Math.max(
    giftSlotCount(room),
    wholeColumns(startSlot + 1),
    wholeColumns(filled + assets.length - (replace ? 1 : 0)),
  );
  // The size is capped at the limit; files that find no slot come back in the result's
  // `remaining`.
  const layout = withGiftCategory(room, Math.min(MAX_SLOTS, needed));
  return fillSlots(layout, GIFT_CATEGORY_ID, assets, { startSlot, replace });
}

export function addGiftColumn<R extends Room>(room: R): R {
  const count = giftSlotCount(room);
  if (count >= MAX_SLOTS) throw new Error('Bảng đã đủ 96 ô hiệu ứng.');
  // A column is two slots. From an odd count such as 95 the cap allows just one more.
  return withGiftCategory(room, Math.min(MAX_SLOTS, count + 2));
}

export function moveGiftSlot<R extends Room>(room: R, padId: string, slot: number): R {
  // The dock is added first, so that there is a category to move the pad into.
  return movePad(withGiftCategory(room), padId, GIFT_CATEGORY_ID, slot);
}

/** Takes a slot and its pad away; the slots behind it close up. */
export function deleteGiftSlot<R extends Room>(room: R, slot: number): R {
  const layout = withGiftCategory(room);
  const count = giftSlotCount(layout);
  if (!Number.isInteger(slot) || slot < 0 || slot >= count) throw new Error('Vị trí hiệu ứng không hợp lệ.');
  // Deleting slot 2 removes its pad, if there is one, and moves the pads of slots 3 and up down by
  // one; pads of other categories are untouched.
  const pads = layout.pads
    .filter((pad) => !isGiftPad(pad) || pad.slot !== slot)
    .map((pad) => (isGiftPad(pad) && pad.slot > slot ? { ...pad, slot: pad.slot - 1 } : pad));
  return withSlots({ ...layout, pads }, count - 1);
}

function withSlots<R extends Room>(room: R, slots: number): R {
  const categories = room.categories.map((category) =>
    category.id === GIFT_CATEGORY_ID ? { ...category, slots } : category,
  );
  return { ...room, categories };
}

function wholeColumns(slots: number): number {
  // Rounds up to an even number: 15 gives 16, and 16 stays.
  return Math.ceil(slots / 2) * 2;
}
