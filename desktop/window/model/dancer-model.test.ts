/*
 * Checks the rules for Dancer lists, shared boards and shuffled playback on small rooms built in
 * memory. The helpers make tracks whose id, asset id and label are the same short text, so an
 * expected order can be written as a few letters. Most checks pass a room to a model function and
 * compare the Dancers it returns; the room itself is reused between calls, which works only while
 * those functions leave it unchanged. The shuffle checks instead carry state from one draw to the
 * next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dancer, DancerTrack, Room } from '../../../common/room/room.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { appendCopiedTrack, appendDancerTracks, moveDancerTrack, updateDancerDetails } from './dancer-model.ts';
import { trackCount, trackFromAsset } from './dancer-tracks.ts';
import { drawDancerTrack, nextRandomTrack, peekDancerTrack } from './random-track.ts';
import { addBoardSlot, boardSlotCount, deleteBoardTrack, fillBoardSlots, moveBoardSlot } from './room-board-model.ts';

const file = (id: string) => ({ id, name: `${id}.mp3` });
const files = (count: number) => Array.from({ length: count }, (_, index) => file(`f${index}`));
const track = (id: string, shortcut = ''): DancerTrack => trackFromAsset(file(id), id, shortcut);

/**
 * Only the 15-second list is given by position, since nearly all rules tested here concern it;
 * `more` comes last and can override any other field.
 */
function dancer(id: string, prefix: string, s15: DancerTrack[], more: Partial<Dancer> = {}): Dancer {
  const lists = { s15, s30: [], s60: [], special: [] };
  const look = { color: '#2989ed', avatar: '', icon: 'letter', hidden: false, pinned: false } as const;
  return { id, name: id, prefix, lists, ...look, ...more };
}
const roomOf = (...dancers: Dancer[]): Room => ({ ...makeRoom('Phòng'), dancers });
const keys = (dancers: Dancer[], index = 0) => dancers[index]?.lists.s15.map(({ shortcut }) => shortcut);
const ids = (dancers: Dancer[], index = 0) => dancers[index]?.lists.s15.map(({ id }) => id);

test('new 15-second tracks get the chords after the highest one', () => {
  const room = roomOf(dancer('Bình', 'B', [track('old', 'B+7')]));
  assert.deepEqual(keys(appendDancerTracks(room, 'Bình', 's15', files(3))), ['B+7', 'B+8', 'B+9', 'B+10']);
  // The 30-second list gets no chord even though this Dancer has a letter.
  assert.deepEqual(appendDancerTracks(room, 'Bình', 's30', files(1))[0]?.lists.s30[0]?.shortcut, '');

  // Numbers stop at 999: the first file gets B+999 and the second is still added, but without a
  // key.
  const nearTheEnd = roomOf(dancer('Bình', 'B', [track('old', 'B+998')]));
  assert.deepEqual(keys(appendDancerTracks(nearTheEnd, 'Bình', 's15', files(2))), ['B+998', 'B+999', '']);

  // 498 tracks and 3 files make 501, one over the limit, so the whole import is refused instead of
  // two files being taken.
  const full = roomOf(
    dancer(
      'Bình',
      'B',
      Array.from({ length: 498 }, (_, index) => track(`t${index}`)),
    ),
  );
  assert.throws(() => appendDancerTracks(full, 'Bình', 's15', files(3)), /tối đa 500 bài/);
});

test('a copied track takes the colour and the next chord of its new column', () => {
  const room = roomOf(dancer('Bình', 'B', [track('old', 'B+2')]), dancer('An', 'A', [], { hidden: true }));
  const copied = { ...track('source', 'A+1'), color: '#ff0000', volume: 0.5 };
  const pasted = appendCopiedTrack(room, 'Bình', 's15', copied, () => 'new')[0]?.lists.s15[1];
  // A+1 belongs to another letter and does not count, so B+3 follows B+2. The red colour is gone,
  // while the volume of 0.5 came along.
  assert.deepEqual(pasted, { ...track('source', 'B+3'), id: 'new', volume: 0.5 });
  assert.throws(() => appendCopiedTrack(room, 'An', 's15', copied), /đang ẩn/);
  assert.throws(() => appendCopiedTrack(room, 'Bình', 's15', { ...copied, assetId: null }), /có âm thanh/);
});

test('a Dancer’s chords follow her letter', () => {
  const room = roomOf(
    dancer('An', 'A', [track('1', 'A+5'), track('2', 'Ctrl+1'), track('3')]),
    dancer('Bình', 'B', []),
  );
  // The spaces around the name and the small letter in the first check stand for raw form input,
  // which the function trims and turns into a capital.
  const change = (prefix: string, inRoom = room) =>
    updateDancerDetails(inRoom, { id: 'An', name: ' An ', color: '#123456', prefix });
  assert.deepEqual(keys(change('c')), ['C+5', 'Ctrl+1', '']);
  // Taking the letter away drops A+5 but keeps Ctrl+1, which was never a chord of hers.
  const without = change('');
  assert.deepEqual(keys(without), ['', 'Ctrl+1', '']);
  // The old number 5 is not remembered. The two tracks without a key are numbered from 1 again,
  // and the one with Ctrl+1 is passed over.
  assert.deepEqual(keys(change('A', { ...room, dancers: without })), ['A+1', 'Ctrl+1', 'A+2']);
  assert.throws(() => change('B'), { message: 'Chữ B đã được dùng cho Dancer khác.' });
  assert.throws(() => change('AB'), /một chữ A–Z/);

  // With 24 Dancers the room is full: a new id is refused, yet an existing Dancer can still be
  // edited.
  const full = roomOf(...Array.from({ length: 24 }, (_, index) => dancer(`${index}`, '', [])));
  assert.throws(() => updateDancerDetails(full, { id: 'new', name: 'x', color: '#123456', prefix: '' }), /24 Dancer/);
  assert.equal(updateDancerDetails(full, { id: '3', name: 'Ba', color: '#123456', prefix: '' })[3]?.name, 'Ba');
});

test('a track moves right before or after another, or to the end', () => {
  const room = roomOf(dancer('An', 'A', [track('1'), track('2'), track('3')]));
  const move = (trackId: string, targetId?: string, placement?: 'before' | 'after') =>
    ids(moveDancerTrack(room, { dancerId: 'An', listKey: 's15', trackId, targetId, placement }))?.join('');
  assert.equal(move('3', '1'), '312');
  // The target is found after the moved track is lifted out: 2 stands first in "23", so 1 goes in
  // behind it and gives "213".
  assert.equal(move('1', '2', 'after'), '213');
  assert.equal(move('1'), '231');
  // A track dropped on itself changes nothing.
  assert.equal(move('2', '2'), '123');
  assert.throws(() => move('1', 'gone'), /Không thể di chuyển/);
});

test('a shared board fills free slots, swaps, and keeps the slot of a removed track', () => {
  // On a board the place in the list is the slot, and the list may be shorter than the board: two
  // entries here, though the board counts 40 slots.
  const room = roomOf(dancer('Chung', '', [track('0'), track('1', 'F5')], { kind: 'board' }));
  const slotted = (dancers: Dancer[]) => dancers[0]?.lists.s15.map(({ assetId }) => assetId);
  assert.deepEqual(slotted(fillBoardSlots(room, 'Chung', files(2))), ['0', '1', 'f0', 'f1']);
  assert.deepEqual(slotted(appendDancerTracks(room, 'Chung', 's15', files(1))), ['0', '1', 'f0']);
  // Slot 1 keeps its track id and its F5 key; only the sound and its label change.
  const replaced = fillBoardSlots(room, 'Chung', files(1), { startSlot: 1, replaceFirst: true });
  assert.deepEqual(replaced[0]?.lists.s15[1], { ...track('f0', 'F5'), id: '1' });

  // The stored list of two is stretched to the full 40 slots before one is added, hence 41.
  assert.equal(addBoardSlot(room, 'Chung')[0]?.lists.s15.length, 41);
  // Slot 3 lies beyond the stored list, so the gap at slot 2 is filled with an empty entry, as is
  // the slot left behind.
  assert.deepEqual(slotted(moveBoardSlot(room, 'Chung', '0', 3)), [null, '1', null, '0']);
  // The slot remains under a fresh id, so the track behind it does not move up.
  assert.deepEqual(ids(deleteBoardTrack(room, 'Chung', '0', () => 'new')), ['new', '1']);
  assert.throws(() => fillBoardSlots(room, 'Chung', files(2), { startSlot: 499 }), /Vị trí ô/);
  assert.equal(boardSlotCount(room.dancers[0]), 40);
});

test('a shuffled list plays everything once and never the same track twice in a row', () => {
  const list = ['a', 'b', 'c'];
  let state = {};
  let last: string | null = null;
  for (let round = 0; round < 50; round += 1) {
    const picks = list.map(() => {
      const pick = nextRandomTrack(list, state);
      // `last` lives outside the rounds, so this also covers the seam where one bag ends and the
      // next is shuffled.
      assert.notEqual(pick.id, last);
      ({ state, id: last } = pick);
      return pick.id;
    });
    assert.deepEqual(picks.toSorted(), list);
  }
  // With a single track a repeat cannot be avoided, so it is allowed.
  assert.equal(nextRandomTrack(['a'], { bag: [], last: 'a' }).id, 'a');
  assert.deepEqual(nextRandomTrack([]), { id: null, state: { bag: [], last: null } });
});

test('a Dancer’s next track is known beforehand, and a bag shuffled ahead takes in the tracks added since', () => {
  const kept = new Map<string, string>();
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
  const tracks = files(12).map(({ id }) => track(id));
  const an = dancer('An', 'A', tracks);
  // Stores a bag made from only the first five tracks. The first round below must nevertheless
  // draw all twelve without a repeat.
  peekDancerTrack(storage, 'room', dancer('An', 'A', tracks.slice(0, 5)));
  for (let round = 0; round < 3; round++) {
    const drawn = tracks.map(() => {
      const next = peekDancerTrack(storage, 'room', an);
      // Looking ahead uses nothing up: a second look gives the same track, and so does the draw
      // that follows.
      assert.equal(peekDancerTrack(storage, 'room', an), next);
      assert.equal(drawDancerTrack(storage, 'room', an), next);
      return next;
    });
    assert.equal(new Set(drawn).size, tracks.length);
  }
});

test('a shared board’s empty slots count as no tracks', () => {
  // The same two entries count as 2 for an ordinary Dancer and as 1 for a board, where the entry
  // without a sound is just an empty slot.
  const slots = [track('a'), { ...track('b'), assetId: null }];
  assert.deepEqual([dancer('An', '', slots), dancer('Chung', '', slots, { kind: 'board' })].map(trackCount), [2, 1]);
});
