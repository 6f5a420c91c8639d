/*
 * Checks by identity which old objects `keepUnchanged` reuses, and by content that the result
 * still says what the new value said.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { keepUnchanged } from './keep-unchanged.ts';

test('what says the same stays the same object, also when it has moved', () => {
  const before = {
    name: 'Phòng',
    pads: [
      { id: 'a', playback: { rate: 1 } },
      { id: 'b', playback: { rate: 1 } },
      { id: 'c', playback: { rate: 1 } },
    ],
    playlist: ['x', 'y'],
  };
  assert.equal(keepUnchanged(before, structuredClone(before)), before);

  const next = structuredClone(before);
  // Leaves b and c, each one place earlier: b must be found by its id, and c then differs in its
  // rate.
  next.pads.splice(0, 1);
  next.pads[1]!.playback.rate = 2;
  // Copied beforehand, because the merge puts old objects into `next` itself.
  const expected = structuredClone(next);
  const merged = keepUnchanged(before, next);
  assert.deepEqual(merged, expected);
  assert.notEqual(merged.pads, before.pads);
  assert.equal(merged.pads[0], before.pads[1]);
  assert.notEqual(merged.pads[1], before.pads[2]);
  assert.equal(merged.playlist, before.playlist);

  const shorter = { ...structuredClone(before), playlist: ['x'] };
  assert.deepEqual(keepUnchanged(before, shorter).playlist, ['x']);
});
