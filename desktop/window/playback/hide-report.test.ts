/*
 * Feeds a report one state after another and compares the messages that reach a fake live side,
 * which can be made to refuse.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createHideReport } from './hide-report.ts';

test('a room hears once what plays, again after a refusal, and of silence when it is left', async () => {
  const told: unknown[] = [];
  let refuses = false;
  const report = createHideReport({
    hide: async (...args) => {
      told.push(args);
      if (refuses) throw new Error('Phòng đang khóa.');
    },
  });
  const tell = async (roomId: string | undefined, full: boolean) => {
    report({ roomId, full, big: false });
    // Lets the report's catch run first; until then it still counts a refused message as told. The
    // splice then empties the list for the next call.
    await new Promise(setImmediate);
    return told.splice(0);
  };
  const message = (roomId: string, full: boolean) => [roomId, 'perform', { full, big: false }];
  assert.deepEqual(await tell('a', true), [message('a', true)]);
  assert.deepEqual(await tell('a', true), []);
  refuses = true;
  assert.deepEqual(await tell('a', false), [message('a', false)]);
  refuses = false;
  assert.deepEqual(await tell('a', false), [message('a', false)]);
  // Room a must be playing when it is left, as a silent room gets no farewell.
  await tell('a', true);
  assert.deepEqual(await tell('b', false), [message('a', false), message('b', false)]);
  await tell('b', true);
  assert.deepEqual(await tell(undefined, true), [message('b', false)]);
});
