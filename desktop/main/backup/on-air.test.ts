/*
 * Follows one captured live from its start through connection and loss to its stop, and asks
 * isOnAir at chosen minutes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../../live/testing/open-live.ts';
import { isOnAir } from './on-air.ts';

test('a live holds the backup back while it is captured, a lost one for ten minutes, and an open session never', (t) => {
  const { live, timers, sources } = openLive(t);
  const start = timers.now();
  const after = (...minutes: number[]) => minutes.map((minute) => isOnAir(live, start + minute * 60_000));
  live.capture.setKey('k'.repeat(32));
  live.rooms.setRoomConfig('room', { account: 'mia' });
  live.capture.start('room');
  assert.deepEqual(after(0), [true], 'on its way');
  const [source] = sources;
  source?.report({ state: 'connected' });
  assert.deepEqual(after(600), [true]);
  source?.send('5655', { at: start + 180 * 60_000 });
  source?.report({ state: 'disconnected', reason: '', code: 4005, retryInMs: 30_000 });
  // The message of minute 180 counts as the last gift: minute 189 is 9 minutes after it, inside
  // the ten, and minute 191 is 11, outside.
  assert.deepEqual(after(189, 191), [true, false]);
  live.capture.stop();
  assert.deepEqual(after(180), [false]);
});
