/*
 * Checks that a timer gets its turn while `unhurried` hands out items in order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { unhurried } from './unhurried.ts';

test('other work goes on while a long list is gone through', async (t) => {
  let others = 0;
  const timer = setInterval(() => others++, 1);
  t.after(() => clearInterval(timer));
  const seen: number[] = [];
  for await (const item of unhurried([1, 2, 3, 4])) {
    seen.push(item);
    // Ten busy milliseconds outlast the slice of eight, so other work gets a turn after each item.
    const end = performance.now() + 10;
    while (performance.now() < end);
  }
  assert.deepEqual(seen, [1, 2, 3, 4]);
  assert.ok(others > 0);
});
