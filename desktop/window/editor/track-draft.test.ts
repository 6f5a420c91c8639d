/*
 * Checks the rules between the editor's fields and the room, without a page. `readDraft` refuses
 * bad entries, `placeMark` keeps the trim marks apart, and `saveTrack` is run for each of its
 * three kinds. Each case changes one good set of entries or the draft made from it, so a failure
 * points to that change.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Room } from '../../../common/room/room.ts';
import { fullRoom, testPad } from '../testing/rooms.ts';
import { saveTrack } from './save-track.ts';
import { type DraftEntries, placeMark, readDraft, type TrackDraft } from './track-draft.ts';

const ENTRIES: DraftEntries = {
  inheritColor: false,
  assetId: 'a1',
  label: 'Bài mới',
  color: '#112233',
  categoryId: 'default',
  shortcut: '',
  volume: 1.5,
  playbackRate: 1,
  fadeInMs: 0,
  trim: { start: 0, end: null },
};
const DRAFT: TrackDraft = readDraft(ENTRIES, { start: 0, end: null }, 10);

test('the first bad entry is named', () => {
  // Each change spoils one entry and leaves the rest good. A start of 10 fails because nothing of
  // a 10 second file would remain, and an end of 10.1 lies beyond what the tolerance allows.
  const cases: [Partial<DraftEntries>, RegExp][] = [
    [{ volume: 2.01 }, /^Âm lượng/],
    [{ playbackRate: Number.NaN }, /^Tốc độ/],
    [{ trim: { start: 5, end: 5 } }, /^Mốc kết thúc/],
    [{ trim: { start: 10, end: null } }, /^Đoạn cắt/],
    [{ trim: { start: 0, end: 10.1 } }, /^Đoạn cắt/],
    [{ fadeInMs: 10_001 }, /^Thời gian/],
    [{ shortcut: 'Ctrl+' }, /^Tên phím/],
  ];
  for (const [change, message] of cases) {
    assert.throws(() => readDraft({ ...ENTRIES, ...change }, { start: 0, end: null }, 10), { message });
  }
  const trimmed = { ...ENTRIES, trim: { start: 2, end: 4 } };
  // A bare pattern is matched against the error as a string, hence the `Error: ` in front.
  assert.throws(() => readDraft(trimmed, { start: 0, end: null }, undefined), /^Error: Chờ đọc xong/);
  assert.equal(readDraft(trimmed, { start: 2, end: 4 }, undefined).trimEnd, 4);
});

test('a mark never passes the other one', () => {
  // The gap is 0.01 s here, so a start wanted at 9 stops at 4 - 0.01.
  assert.deepEqual(placeMark('start', 9, { start: 1, end: 4 }, 10), { start: 3.99, end: 4 });
  assert.deepEqual(placeMark('end', 0, { start: 1, end: null }, 10), { start: 1, end: 1.01 });
  assert.deepEqual(placeMark('end', 12, { start: 0, end: 4 }, 10), { start: 0, end: 10 });
  // In a file of 0.05 s the gap shrinks to a tenth, 0.005, and the open end counts as 0.05.
  assert.deepEqual(placeMark('start', 1, { start: 0, end: null }, 0.05), { start: 0.045, end: null });
});

test('a pad keeps its slot in its category and takes a free one elsewhere', () => {
  const small = { id: 'small', name: 'Nhỏ', slots: 3 };
  const room: Room = {
    ...fullRoom(),
    categories: [{ id: 'default', name: 'Hiệu ứng', slots: 40 }, small],
    pads: [testPad('a', 'A', 5), testPad('b', 'B', 1, { categoryId: 'small' })],
  };
  // `savePad` puts the saved pad last. The room itself isn't changed, so every call starts from
  // the same pads.
  const slotOf = (target: object, draft: object = {}) =>
    saveTrack(room, { kind: 'pad', roomId: room.id, ...target }, { ...DRAFT, ...draft }).pads?.at(-1)?.slot;
  assert.equal(slotOf({ id: 'a', slot: 9 }), 5);
  // Slot 2 of the small category is free; slot 1 in the next case is taken by `b`, which leaves 0.
  assert.equal(slotOf({ id: 'a', slot: 2 }, { categoryId: 'small' }), 2);
  assert.equal(slotOf({ id: 'a', slot: 1 }, { categoryId: 'small' }), 0);
  assert.equal(slotOf({}), 0);
  // Now `b`, `c` and `d` fill all three slots.
  room.pads.push(testPad('c', 'C', 0, { categoryId: 'small' }), testPad('d', 'D', 2, { categoryId: 'small' }));
  assert.throws(() => slotOf({ id: 'a' }, { categoryId: 'small' }), /Danh mục đã đầy/);
  assert.throws(() => slotOf({ id: 'a' }, { categoryId: 'gone' }), /Không tìm thấy danh mục/);
});

test('a track of the playlist takes another file in its place, with its settings', () => {
  const settings = { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0, volume: 1 };
  const room = { ...fullRoom(), playlist: ['x', 'y', 'z'], trackSettings: { x: settings, y: settings } };
  const target = { kind: 'music', assetId: 'y', roomId: room.id } as const;
  const { playlist, trackSettings } = saveTrack(room, target, { ...DRAFT, assetId: 'new' });
  assert.deepEqual(playlist, ['x', 'new', 'z']);
  // The settings of `y` must go with its file, not stay behind.
  assert.deepEqual(Object.keys(trackSettings ?? {}), ['x', 'new']);
  assert.equal(trackSettings?.new?.label, 'Bài mới');
  assert.throws(() => saveTrack(room, target, { ...DRAFT, assetId: 'z' }), /đã có trong danh sách/);
  assert.throws(() => saveTrack(room, { ...target, assetId: 'gone' }, DRAFT), /không còn trong danh sách/);
});

test("a Dancer's track changes in its place, and may take her colour", () => {
  const room = fullRoom();
  const target = { kind: 'dancer', id: 't1-s30-2', roomId: room.id } as const;
  const trackOf = (draft: TrackDraft) => saveTrack(room, target, draft).dancers?.[1]?.lists.s30[2];
  assert.equal(trackOf(DRAFT)?.color, '#112233');
  assert.equal(trackOf(DRAFT)?.volume, 1.5);
  // The key has to be absent, not just undefined.
  assert.equal('color' in (trackOf({ ...DRAFT, inheritColor: true }) ?? {}), false);
  assert.throws(() => saveTrack(room, { ...target, id: 'gone' }, DRAFT), /đã được gỡ/);
});
