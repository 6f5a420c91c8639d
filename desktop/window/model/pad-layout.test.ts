/*
 * Checks how pads are laid out in slots: repairing stored rooms, filling slots with files,
 * replacing and swapping sounds, and growing or shrinking the gifts dock. Labels and ink colours
 * are checked at the end. Rooms are built from loose records, so that missing or repeated fields
 * can be tested, and asset ids starting with "f" mark files added by a test as opposed to sounds
 * already there.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Category, Pad, Room } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID, makeRoom } from '../../../common/room/room-rules.ts';
import { deleteGiftSlot, fillGiftSlots, withGiftCategory } from './gift-board-model.ts';
import { padTextColor } from './pad-colors.ts';
import { assetLabel, fillSlots, movePad, normalizeRoomLayout } from './pad-layout.ts';

/** A room from records of any age, as an older program may have stored them. */
function roomOf(categories: unknown, pads: readonly object[]): Room {
  // `Object.assign` lets values of unknown shape into the room, which a typed literal would not
  // accept.
  return Object.assign(makeRoom('Phòng'), { categories, pads });
}

const category = (slots: number, id = 'default'): Category => ({ id, name: id, slots });
/**
 * Ids derive from the slot, so two calls with the same number give pads that clash in both id and
 * slot.
 */
const sound = (slot: number, more: object = {}) => ({
  id: `p${slot}`,
  categoryId: 'default',
  slot,
  assetId: `a${slot}`,
  ...more,
});
const placeholder = (slot: number) => sound(slot, { assetId: null });
const files = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `f${index}`, name: `f${index}.mp3` }));
/**
 * Pads without a sound drop out, since the optional call gives undefined; without a prefix every
 * pad that has a sound is listed.
 */
const slotsOf = (room: Room, assetPrefix = '') =>
  room.pads.filter(({ assetId }) => assetId?.startsWith(assetPrefix)).map(({ slot }) => slot);

test('every stored pad gets a slot of its own, and named positions win', () => {
  const categoriesOf = (stored: unknown) => normalizeRoomLayout(roomOf(stored, [])).categories;
  assert.deepEqual(categoriesOf(undefined), [{ id: 'default', name: 'Hiệu ứng', slots: 40 }]);
  assert.deepEqual(categoriesOf(['Cười', 'Vỗ tay']), [
    { id: 'category_1', name: 'Cười', slots: 40 },
    { id: 'category_2', name: 'Vỗ tay', slots: 40 },
  ]);
  // 97 is over the limit and 12.5 is not whole, so both fall back to 40. The dock may keep 0, and
  // the second category with id "a" is dropped.
  const counts = categoriesOf([
    category(97, 'a'),
    category(12.5, 'b'),
    category(0, GIFT_CATEGORY_ID),
    category(5, 'a'),
  ]);
  assert.deepEqual(
    counts.map(({ slots }) => slots),
    [40, 40, 0],
  );

  // Slot 0 goes to the first pad that names it, although an older record stands before it. The
  // rest take free slots in order: 1, 2, and 3 for the pad whose named slot was taken.
  const older = roomOf(undefined, [{ id: 'x' }, sound(0), { id: 'x' }, sound(0)]);
  const { pads } = normalizeRoomLayout(older);
  assert.deepEqual(
    pads.map(({ slot }) => slot),
    [1, 0, 2, 3],
  );
  assert.equal(new Set(pads.map(({ id }) => id)).size, 4);
  // The stored record is unchanged, so the repair worked on copies.
  assert.deepEqual(older.pads[0], { id: 'x' });

  // The 41st pad finds all 40 slots taken, so the category grows to 80 and the pad gets slot 40.
  const full = roomOf([category(40)], [...Array.from({ length: 40 }, (_, slot) => sound(slot)), { id: 'late' }]);
  const grown = normalizeRoomLayout(full);
  assert.equal(grown.pads.at(-1)?.slot, 40);
  assert.equal(grown.categories[0]?.slots, 80);

  const tooMany = Array.from({ length: 97 }, (_, slot) => sound(slot));
  assert.throws(() => normalizeRoomLayout(roomOf([], tooMany)), { message: 'Danh mục hoặc số nút vượt giới hạn.' });
});

test('files fill free slots and placeholders, wrap once and never replace a sound', () => {
  // From slot 38 the search skips the sound in 39, wraps to the start, skips the sound in 0 and
  // goes on with 1, 2 and 3.
  const wrapped = fillSlots(roomOf([category(40)], [sound(0), sound(39)]), 'default', files(4), { startSlot: 38 });
  assert.deepEqual(slotsOf(wrapped.room, 'f'), [38, 1, 2, 3]);

  // One sound, two placeholders and 93 others make 96 pads. The category still has free slots, but
  // only the placeholders can take files, and the third file is handed back.
  const others = Array.from({ length: 93 }, (_, slot) => sound(slot, { id: `o${slot}`, categoryId: 'other' }));
  const fullRoom = roomOf([category(40), category(96, 'other')], [sound(0), placeholder(1), placeholder(5), ...others]);
  const result = fillSlots(fullRoom, 'default', files(3));
  assert.deepEqual(slotsOf(result.room, 'f'), [1, 5]);
  assert.deepEqual(result.remaining, [{ id: 'f2', name: 'f2.mp3' }]);
});

test('a replaced sound keeps the pad’s key, colour and volume and starts with plain playback', () => {
  const playback = { playbackRate: 2, trimStart: 1, trimEnd: null, fadeInMs: 0 };
  const pad = sound(3, { shortcut: 'F5', color: '#ff0000', volume: 0.5, playback });
  const replaceWith = (id: string) =>
    fillSlots(roomOf([category(40)], [pad]), 'default', [{ id, name: 'Mới.wav' }], { startSlot: 3, replace: true });
  assert.deepEqual(replaceWith('new').room.pads, [
    { ...pad, assetId: 'new', label: 'Mới', playback: { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 } },
  ]);
  // Putting in the sound that is already there keeps its playback settings, even as the same
  // object.
  assert.equal(replaceWith('a3').room.pads[0]?.playback, playback);
});

test('a pad moved onto another swaps places with it, also between categories', () => {
  const room = roomOf([category(40), category(4, 'b')], [sound(0), sound(2, { id: 'other', categoryId: 'b' })]);
  const places = ({ pads }: Room) => pads.map((pad: Pad) => `${pad.categoryId} ${pad.slot}`);
  // The pad that stood in the target slot goes to the place the moved one came from, here in
  // another category.
  assert.deepEqual(places(movePad(room, 'p0', 'b', 2)), ['b 2', 'default 0']);
  assert.deepEqual(places(movePad(room, 'p0', 'default', 0)), places(room));
  // Slots count from 0, so a category of four ends at slot 3.
  assert.throws(() => movePad(room, 'p0', 'b', 4), { message: 'Vị trí nằm ngoài số ô của danh mục.' });
});

test('the gifts dock grows by whole columns and closes up behind a deleted slot', () => {
  const dockPad = (slot: number) => sound(slot, { categoryId: GIFT_CATEGORY_ID });
  const dock = roomOf([category(40), category(12, GIFT_CATEGORY_ID)], [0, 1, 2, 3, 4, 5, 6, 7, 8, 9].map(dockPad));
  // Ten sounds and five files need 15 slots; whole columns of two make it 16.
  const { room } = fillGiftSlots(dock, files(5));
  assert.deepEqual(slotsOf(room, 'f'), [10, 11, 12, 13, 14]);
  assert.equal(room.categories[1]?.slots, 16);

  const shorter = deleteGiftSlot(dock, 2);
  assert.deepEqual(slotsOf(shorter), [0, 1, 2, 3, 4, 5, 6, 7, 8]);
  assert.equal(shorter.categories[1]?.slots, 11);

  // The dock would be the 21st category.
  const categories = Array.from({ length: 20 }, (_, index) => category(1, `c${index}`));
  assert.throws(() => withGiftCategory(roomOf(categories, [])), /đủ 20 danh mục/);
});

test('a label is the file’s name, never cut inside a character', () => {
  // The gift sign takes two UTF-16 units, the 80th and 81st of the name. A cut after 80 units
  // would split it, so the label ends before it.
  const labels = [
    ['Song.final.mp3', 'Song.final'],
    ['.mp3', '.mp3'],
    ['', 'Âm thanh'],
    [`${'a'.repeat(79)}🎁.mp3`, 'a'.repeat(79)],
  ];
  for (const [name = '', label] of labels) assert.equal(assetLabel({ id: 'x', name }), label);
});

test('ink is black or white, whichever reads better', () => {
  // The two greys are neighbours on either side of the change from white to black ink. The last
  // two entries are not hex colours, so they are judged by the default blue, on which black reads
  // better.
  const inks = { '#757575': '#ffffff', '#767676': '#000000', '#0000ff': '#ffffff', violet: '#000000', '': '#000000' };
  for (const [color, ink] of Object.entries(inks)) assert.equal(padTextColor(color), ink, color);
});
