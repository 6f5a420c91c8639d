/*
 * Checks the sticker grid's layout and the scores on the stickers. Grids are written as short
 * texts that `cells` turns into references; scores are read from one growing list of events, in
 * seconds.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CellReference } from '../../../common/live/sticker-board.ts';
import type { TimelineEntry } from '../ledger/session-boards.ts';
import { StickerScores, stickerCells } from './sticker-scores.ts';

/** "a1 . 2" stands for Dancer a1, an empty cell and gift 2. */
const cells = (text: string) =>
  text.split(/\s+/).map((cell): CellReference => (cell === '.' ? '' : /^\d/.test(cell) ? `g:${cell}` : `d:${cell}`));

test('the grid holds everyone, whether the MC arranged it or not', () => {
  // Worked through for six columns: two gifts get floor((6 - 2) / 2) = 2 empty cells before them
  // and 2 after; seven gifts need two rows, so 5 cells stay empty before the Dancers.
  const cases: [what: string, layout: string, gifts: string, hidden: string, grid: string | null][] = [
    ['only Dancers', '', '', '9', null],
    ['few gifts stand in the middle of their row', '', '1 2', '', '. . 1 2 . . a b c'],
    ['many gifts fill rows', '', '1 2 3 4 5 6 7', '', '1 2 3 4 5 6 7 . . . . . a b c'],
    ['a Dancer who has left leaves a gap, a new one comes last', 'a x . 1 b', '1', '', 'a . . 1 b c'],
    ['a row of gifts that have moved away closes', 'a b . . . . 8 9 . . . . c', '', '8 9', 'a b . . . . c'],
    ['a row with a Dancer stays', 'a 8 . . . . b 9 . . . . c', '', '8 9', 'a . . . . . b . . . . . c'],
  ];
  const ids = (text: string) => text.split(' ').filter(Boolean);
  for (const [what, layout, gifts, hidden, grid] of cases) {
    const arranged = stickerCells(
      { layout: layout ? cells(layout) : [], columns: 6 },
      { dancerIds: ['a', 'b', 'c'], giftIds: ids(gifts), hiddenGiftIds: ids(hidden) },
    );
    assert.deepEqual(arranged, grid && cells(grid), what);
  }
});

test('a sticker shows what its Dancer received lately, without the gifts that order a performance', () => {
  const second = 1000;
  const event = (at: number, points: number, more: Partial<TimelineEntry> = {}): TimelineEntry => ({
    at: at * second,
    dancerId: 'lan',
    rule: 'gift-map',
    each: 1,
    units: points,
    points,
    ...more,
  });
  // The 900 points came at 500 a piece, which reaches `bigMin`, so they stay out: 5 + 3 + 2 - 1 =
  // 9. As a count, only the own gifts remain: 5 + 2 = 7.
  const events = [
    event(0, 5),
    event(12, 3, { rule: 'group' }),
    event(14, 900, { each: 500 }),
    event(15, 2, { rule: 'receiver' }),
    event(16, -1, { rule: 'adjust', units: 0 }),
  ];
  const scores = new StickerScores();
  const score = (scoreDisplay: 'score' | 'count', decaySec: number, until: number) =>
    scores.read(events, { scoreDisplay, decaySec, bigMin: 500 }, until * second).get('lan');
  assert.deepEqual(score('score', 0, 100), { score: 9, lastAt: 16 * second });
  // The 12 seconds between the first two events exceed the decay of 10, leaving 3 + 2 - 1 = 4. At
  // 26, exactly 10 seconds after the last event, the score still stands; at 27 it is gone.
  assert.equal(score('score', 10, 26)?.score, 4, 'the first gift is forgotten');
  assert.equal(score('score', 10, 27)?.score, 0);
  assert.equal(score('count', 0, 100)?.score, 7, 'shared gifts are nobody’s own');
  events.push(event(17, 4));
  assert.equal(score('count', 0, 100)?.score, 11);
  // The insertion shifts the last event read from its place, which forces a full recount.
  events.splice(1, 0, event(1, 1));
  assert.equal(score('count', 0, 100)?.score, 12, 'a late event takes its place');
});
