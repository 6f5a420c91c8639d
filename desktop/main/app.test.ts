import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type { StateSnapshot, Studio } from '../../common/bridge.ts';
import { launchApp } from './testing/launch-app.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('a fresh profile starts into a room with sample sounds, and ends in order', async (t) => {
  const profileDir = await mkdtemp(join(tmpdir(), 'profile-'));
  t.after(() => rm(profileDir, { recursive: true, force: true, maxRetries: 5 }));
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));

  const state = await app.page.evaluate(() => studio.getState());
  const [room] = state.rooms;
  assert.deepEqual(
    room?.pads.map(({ shortcut }) => shortcut),
    [1, 2, 3, 4].map((key) => `CommandOrControl+Alt+${key}`),
  );
  assert.equal(room?.playlist.length, 1);
  assert.equal(state.localLibrary.complete, true);
  const bytes = await app.page.evaluate(
    async (id) => (await studio.loadAsset(id)).length,
    room?.pads[2]?.assetId ?? '',
  );
  assert.equal(bytes, 26_504);

  const told = await app.page.evaluate(async (route) => {
    const state = new Promise<StateSnapshot>((resolve) => studio.onState(resolve));
    await studio.api('PATCH', route, { version: 2, name: 'Phòng mới' });
    return state;
  }, `/api/rooms/${room?.id}`);
  assert.deepEqual([told.rooms[0]?.name, told.rooms[0]?.pads.length, told.rooms[0]?.localOnly], ['Phòng mới', 4, true]);

  await app.quit();
  assert.equal(app.errors(), '');
  assert.ok(!(await readdir(join(profileDir, 'local-server'))).includes('.server-lock.json'));
  const settings = JSON.parse(await readFile(join(profileDir, 'connection.json'), 'utf8'));
  assert.equal(settings.mode, 'local');
});
