/*
 * Checks how big gifts become requests and which songs are offered for them. The first test feeds
 * cues through `addRequest` one after another, so each cue meets the list that the one before it
 * left. The second builds a room of five owners and reads it through `fullSongs` and `songless`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Dancer, DancerListKey } from '../../../common/room/room.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { testAsset } from '../testing/rooms.ts';
import { trackFromAsset } from './dancer-tracks.ts';
import { addRequest, fullSongs, type PerformCue, type PerformRequest, songless } from './perform-requests.ts';

const CUE: PerformCue = {
  at: 100_000,
  from: 'Khách',
  giftId: '1',
  giftName: 'Sư tử',
  diamondsEach: 500,
  units: 1,
  dancerId: 'an',
  special: null,
  giftRef: 1,
};

function requestsOf(...cues: Partial<PerformCue>[]): PerformRequest[] {
  return cues.reduce<PerformRequest[]>((list, cue) => addRequest(list, { ...CUE, ...cue }), []);
}

test('a combo that comes in pieces is one request, and of too many the oldest go', () => {
  // Units of 1, 2.7 and 0 count as 1, 2 and 1, which makes 4. The last cue comes 31 seconds after
  // the piece before it, past the 30 allowed, so it opens a new request.
  const combo = requestsOf({}, { at: 110_000, units: 2.7 }, { at: 120_000, units: 0 }, { at: 151_000 });
  assert.deepEqual(
    combo.map(({ at, lastAt, units }) => [at, lastAt, units]),
    [
      [100_000, 120_000, 4],
      [151_000, 151_000, 1],
    ],
  );
  // Another sender, gift or Dancer, or a time before the first piece, keeps a cue apart.
  const others = [{ from: 'Ai khác' }, { giftId: '2' }, { dancerId: null }, { at: 99_999 }];
  for (const other of others) assert.equal(requestsOf({}, other).length, 2, JSON.stringify(other));
  // Gifts 0 to 50 make 51 entries: gift 0 falls out, and the nameless gift 1 is called `#1`.
  const many = requestsOf(...Array.from({ length: 51 }, (_, index) => ({ giftId: `${index}`, giftName: '' })));
  assert.deepEqual([many.length, many[0]?.giftName], [50, '#1']);
});

test('every whole song is offered, those of the Dancer who got the gift first', () => {
  const dancer = (id: string, lists: Partial<Record<DancerListKey, string[]>>, more: Partial<Dancer> = {}): Dancer => {
    // An empty name gives a track without a sound.
    const tracks = (key: DancerListKey) =>
      (lists[key] ?? []).map((name) => ({ ...trackFromAsset(testAsset(name, name), name), assetId: name || null }));
    const all = { s15: tracks('s15'), s30: tracks('s30'), s60: tracks('s60'), special: tracks('special') };
    const look = { color: '', avatar: '', prefix: '', icon: 'letter' as const, hidden: false, pinned: false };
    return { id, name: id.toUpperCase(), ...look, lists: all, ...more };
  };
  const room = {
    ...makeRoom('Phòng'),
    dancers: [
      dancer('board', { s15: ['chung', ''] }, { kind: 'board' }),
      dancer('an', { s15: ['ngắn'], s60: ['a60'], s30: ['a30'] }, { listNames: { s30: 'Mở màn' } }),
      dancer('binh', { s15: ['ngắn'], s30: [''] }),
      dancer('chi', { special: ['c'] }),
      dancer('ha', { s30: ['h'] }, { hidden: true }),
    ],
  };
  const groups = (first?: string) =>
    fullSongs(room, first).map(({ owner, list, tracks }) => [owner, list, ...tracks.map(({ id }) => id)].join(' '));
  // Hidden `ha` and the short `ngắn` are left out; a board's empty list name leaves two spaces.
  assert.deepEqual(groups('chi'), ['CHI Đặc biệt c', 'AN Mở màn a30', 'AN 60s a60', 'BOARD  chung']);
  // `binh` has no whole song, so naming her first leaves the others in room order.
  assert.deepEqual(groups('binh'), ['AN Mở màn a30', 'AN 60s a60', 'CHI Đặc biệt c', 'BOARD  chung']);
  assert.deepEqual(songless(room), ['BINH']);
});
