import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../testing/open-live.ts';

const HOUR = 60 * 60 * 1000;

test('the reports list the sessions of the last days, with what each made so far', async (t) => {
  const { live, timers } = openLive(t);
  live.rooms.setRoomConfig('phong', { roomName: 'Phòng lớn' });
  const { ledger, reports } = live;
  const open = (teamId: string, simulated = false) =>
    ledger.sessions.openSession({ teamId, tiktokAccount: 'studio', simulated, actor: 'test', at: timers.now() });
  let sent = 0;
  const send = (session: string, userId: string) =>
    ledger.booking.ingest(session, { msgId: String(++sent), userId, giftId: '5', diamondCount: 10, repeatCount: 2 });
  const old = open('phong');
  send(old, 'an');
  ledger.sessions.endSession(old, { actor: 'test' });
  timers.pass(25 * HOUR);
  open('phong.thu', true);
  open('khac');
  const today = open('phong');
  ledger.sessions.startRound(today, { mode: 'free', actor: 'test' });

  const list = async (options?: object) => (await reports.sessionsSummary(options)).map(({ id }) => id);
  assert.deepEqual((await list({ roomId: 'phong' })).toSorted(), [today, old].toSorted());
  assert.deepEqual(await list({ roomId: 'phong', days: 1 }), [today]);
  assert.deepEqual([(await list()).length, (await list({ includeSimulated: true })).length], [3, 4]);

  for (const userId of ['an', 'binh', 'an']) send(today, userId);
  const [row] = await reports.sessionsSummary({ roomId: 'phong', days: 1 });
  const { roomName, modes, records, gifts, diamonds, gifters } = row ?? {};
  assert.deepEqual([roomName, modes, records, gifts, diamonds, gifters], ['Phòng lớn', ['free'], 3, 6, 60, 2]);
  assert.equal((await reports.sessionXlsx(today)).subarray(0, 2).toString(), 'PK');
});
