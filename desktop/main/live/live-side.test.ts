import assert from 'node:assert/strict';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { setImmediate as otherWork } from 'node:timers/promises';
import type { Studio } from '../../../common/bridge.ts';
import type { LiveEvent } from '../../../common/live.ts';
import { GiftLedger } from '../../live/ledger/gift-ledger.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder, startCompany, testSecrets } from '../testing/pc.ts';
import { startLiveSide } from './live-side.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('test gifts reach the window with their music; a round outlives a kill, to the last point', async (t) => {
  const profileDir = await makeFolder(t);
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  const before = await app.page.evaluate(async () => {
    const { live } = studio;
    const roomId = (await studio.getState()).rooms[0]?.id ?? '';
    await live.setRoom(roomId, { roster: [{ id: 'lan', name: 'Lan', color: '' }], giftDancers: { hoa: 'lan' } });
    await live.simulate(roomId, 'hoa', ['lan']);
    await live.startRound(roomId, 600);
    const events: LiveEvent[] = [];
    const heard = new Promise<void>((resolve) => {
      live.onEvent((event) => {
        events.push(event);
        if (events.filter(({ kind }) => kind === 'changed').length === 20) resolve();
      });
    });
    const outcomes = await Promise.all(Array.from({ length: 20 }, () => live.simulate(roomId, 'hoa', ['lan'])));
    await heard;
    const cues = events.filter((event) => event.kind === 'gift').map((cue) => [cue.dancerIds[0], cue.music.bigMin]);
    return { roomId, outcomes, cues, snapshot: await live.snapshot(roomId) };
  });
  assert.deepEqual(new Set(before.outcomes), new Set(['counted']));
  assert.deepEqual(before.cues, Array(20).fill(['lan', 500]));
  await app.kill();

  const later = await launchApp(profileDir);
  t.after(() => later.process.kill('SIGKILL'));
  const after = await later.page.evaluate((roomId) => studio.live.snapshot(roomId), before.roomId);
  assert(after.session && before.snapshot.session);
  assert.deepEqual(after.round, before.snapshot.round);
  assert.equal(after.round?.endedAt, null);
  assert.deepEqual(after.roundBoard, [{ dancerId: 'lan', giftPoints: 20, adjustPoints: 0, total: 20 }]);
  assert.equal(after.sticker.tiles[0]?.score, 20);
  await later.quit();
  assert.equal(later.errors(), '');
});

test('a live that was paused and never ended does not keep the daily backup away', async (t) => {
  const { connections } = await (await startCompany(t)).openPc();
  const profileDir = await makeFolder(t);
  mkdirSync(join(profileDir, 'live'));
  const ledger = new GiftLedger(join(profileDir, 'live', 'ledger.sqlite'));
  ledger.openSession({ teamId: 'phong', tiktokAccount: 'studio', actor: 'mc' });
  ledger.close();
  process.env.TIKTOK_WEBCAST_URL = 'http://127.0.0.1:9';
  t.after(() => delete process.env.TIKTOK_WEBCAST_URL);
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const live = await startLiveSide({
    profileDir,
    documentsDir: profileDir,
    shell: { secrets: testSecrets, showFolder: async () => '' },
    connections,
    language: 'vi',
    send: () => {},
    saveFile: async () => null,
  });
  t.after(() => live.close());
  t.mock.timers.tick(90_000);
  let status = await live.operations.backup?.('status');
  while (status?.running) {
    await otherWork();
    status = await live.operations.backup?.('status');
  }
  assert.deepEqual([status?.days, status?.error], [1, null]);
});
