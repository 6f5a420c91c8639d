/*
 * Checks the order and the title of the queue on queues spelled as strings, one case a row.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { queueTitle, upNext } from './run-rules.ts';

/** A capital letter has had her turn, or is in it. */
const queueOf = (letters: string) => [...letters].map((id) => ({ id, done: id === id.toUpperCase() }));

test('she who is called up comes before all who wait, and the others keep their order', () => {
  for (const [queue, called, order] of [
    ['Abcd', 'd', 'Adbc'],
    ['abc', 'c', 'cab'],
    ['AbCd', 'd', 'AdbC'],
    ['AbC', 'b', 'ACb'],
  ] as const) {
    assert.equal(upNext(queueOf(queue), called).join(''), order);
  }
});

test('the title of the queue counts who has finished and how long the rest will take', () => {
  // In the first case B is on stage, so only A has finished, and three turns of 120 seconds make 6
  // minutes. In the second, 61 seconds round up to 2 minutes.
  for (const [queue, onStage, turnSec, title] of [
    ['ABcde', 'B', 120, '1/5 đã thi · còn 3 lượt, khoảng 6 phút'],
    ['Ab', undefined, 61, '1/2 đã thi · còn 1 lượt, khoảng 2 phút'],
    ['abc', undefined, 0, '0/3 đã thi · còn 3 lượt'],
    ['AB', 'B', 120, '1/2 đã thi'],
  ] as const) {
    assert.equal(queueTitle(queueOf(queue), onStage, turnSec), `Thứ tự lên sân · ${title}`);
  }
});
