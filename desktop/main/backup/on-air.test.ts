import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../../live/testing/open-live.ts';
import { isOnAir } from './on-air.ts';

test('a live holds the backup back while it is captured, and paused or lost for six hours after its start or last gift', (t) => {
  const { live, timers, sources } = openLive(t);
  const start = timers.now();
  const after = (...hours: number[]) => hours.map((hour) => isOnAir(live, start + hour * 3_600_000));
  live.ledger.sessions.openSession({ teamId: 'a.thu', tiktokAccount: 'mia', simulated: true, actor: 'mc', at: start });
  assert.deepEqual(after(0), [false]);

  live.capture.setKey('k'.repeat(32));
  live.rooms.setRoomConfig('room', { account: 'mia' });
  live.capture.start('room');
  sources.at(-1)?.report({ state: 'connected' });
  assert.deepEqual(after(30), [true]);
  sources.at(-1)?.report({ state: 'disconnected', reason: '', code: 4404, retryInMs: 30_000 });
  assert.deepEqual(after(5.9, 6.1), [true, false]);
  live.capture.stop();
  assert.deepEqual(after(5.9, 6.1), [true, false]);

  live.capture.start('room');
  sources.at(-1)?.send('5655', { at: start + 3 * 3_600_000 });
  live.capture.stop();
  assert.deepEqual(after(8.9, 9.1), [true, false]);
});
