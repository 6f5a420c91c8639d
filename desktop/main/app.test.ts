/*
 * Starts the real desktop app on throwaway profiles and drives it through the bridge objects of
 * its pages. Functions given to evaluate run inside the page, so they see studio or
 * floatingControls but no variable of the test, and what they need is passed as an argument.
 * Whatever a test must not miss, such as a new state or a new window, is listened for before the
 * step that causes it. The outcome is then read from the page, the exit of the process, or the
 * files left in the profile.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { setImmediate } from 'node:timers/promises';
import type { FloatingControls, StateSnapshot, Studio } from '../../common/bridge.ts';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { makeTone } from './sample-library.ts';
import { launchApp } from './testing/launch-app.ts';
import { makeFolder } from './testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;
/** In the floating window's. */
declare const floatingControls: FloatingControls;

test('a fresh profile starts into a room with sample sounds, and ends in order', async (t) => {
  const profileDir = await makeFolder(t);
  const app = await launchApp(profileDir);
  // Ends the process also when an assertion fails before the quit below.
  t.after(() => app.process.kill('SIGKILL'));

  const state = await app.page.evaluate(() => studio.getState());
  const [room] = state.rooms;
  assert.deepEqual(
    room?.pads.map(({ shortcut }) => shortcut),
    [1, 2, 3, 4].map((key) => `CommandOrControl+Alt+${key}`),
  );
  assert.equal(room?.playlist.length, 1);
  const { total } = state.localLibrary;
  assert.equal(await app.page.evaluate((id) => studio.cacheRoom(id), room?.id ?? ''), total);
  const bytes = await app.page.evaluate(
    async (id) => (await studio.loadAsset(id)).length,
    room?.pads[2]?.assetId ?? '',
  );
  assert.equal(bytes, 26_504);

  // Listening and renaming share one call, with the listener first, so the state that the rename
  // sends out can't slip by in between.
  const told = await app.page.evaluate(async (route) => {
    const state = new Promise<StateSnapshot>((resolve) => studio.onState(resolve));
    await studio.api('PATCH', route, { version: 2, name: 'Phòng mới' });
    return state;
  }, `/api/rooms/${room?.id}`);
  assert.deepEqual([told.rooms[0]?.name, told.rooms[0]?.pads.length, told.rooms[0]?.localOnly], ['Phòng mới', 4, true]);

  await app.quit();
  assert.equal(app.errors(), '');
  // An orderly end takes its lock file along, while a killed server could not.
  assert.ok(!(await readdir(join(profileDir, 'local-server'))).includes('.server-lock.json'));
  const settings = JSON.parse(await readFile(join(profileDir, 'connection.json'), 'utf8'));
  assert.equal(settings.mode, 'local');
});

test('what was accepted outlives a kill at any moment', async (t) => {
  const profileDir = await makeFolder(t);
  const sound = join(await makeFolder(t), 'tiếng.wav');
  await writeFile(sound, makeTone([440], 0.1));
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  // A file input in the page is the way to get real File objects there, since importFiles takes
  // those and not paths.
  const input = await app.page.evaluateHandle(() => {
    const element = document.createElement('input');
    element.type = 'file';
    return element;
  });
  await input.setInputFiles(sound);
  const { imported, route } = await app.page.evaluate(async (element) => {
    const { rooms } = await studio.getState();
    const route = `/api/rooms/${rooms[0]?.id}`;
    const { assets } = await studio.importFiles([...(element.files ?? [])], 'music');
    const playlist = assets.map(({ id }) => id);
    await studio.api('PATCH', route, { version: 2, playlist });
    return { imported: playlist, route };
  }, input);
  assert.equal(imported.length, 1);
  // Follows directly on the answer to the PATCH: from that answer on, the playlist must survive
  // without any orderly end.
  await app.kill();

  const later = await launchApp(profileDir);
  t.after(() => later.process.kill('SIGKILL'));
  const playlist = await later.page.evaluate(async (address) => {
    const { rooms } = await studio.getState();
    // The route ends in the room's id, which finds the same room again in the second process.
    return rooms.find(({ id }) => address.endsWith(id))?.playlist;
  }, route);
  assert.deepEqual(playlist, imported);
  await later.quit();
});

test('the floating window follows its preference, and its buttons reach the main window only', async (t) => {
  const app = await launchApp(await makeFolder(t));
  t.after(() => app.process.kill('SIGKILL'));
  // Not awaited yet, because the window opens only through the preference set next.
  const opened = app.browser.contexts()[0]?.waitForEvent('page');
  await app.page.evaluate(() => studio.setPreferences({ floatingEnabled: true }));
  const floating = await opened;
  assert.ok(floating);
  await app.page.evaluate(() => {
    studio.onAppAction((action) => {
      document.title = action;
    });
  });
  // The page can be reported before its bridge is there.
  await floating.waitForFunction(() => 'floatingControls' in window);
  assert.equal(await floating.evaluate(() => floatingControls.language()), 'vi');
  assert.equal(await floating.evaluate(() => floatingControls.action('show-main')), true);
  await floating.evaluate(() => floatingControls.action('toggle-duck'));
  await app.page.waitForFunction(() => document.title === 'toggle-duck');

  // Closing can take the page away before it answers, so a rejected call is expected here; the end
  // of the process is what counts.
  await app.page.evaluate(() => studio.windowControl('close')).catch(() => {});
  await app.ended;
  assert.equal(app.errors(), '');
});

test('a second launch ends by itself and brings the first one forward', async (t) => {
  const profileDir = await makeFolder(t);
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  const session = await app.page.context().newCDPSession(app.page);
  const windowState = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  await app.page.evaluate(() => studio.windowControl('min'));
  // Yields to the event loop between questions, so the answers can come in.
  while ((await windowState()) !== 'minimized') await setImmediate();

  const second = spawn(process.execPath, [shippedFile('desktop/main/testing/blank-app.ts')], {
    env: { ...process.env, KESTRUNE_PROFILE: profileDir, CHROMIUM_HEADLESS: '1' },
    stdio: 'inherit',
  });
  // Code 0 and no signal: the second process left by its own decision and was not killed.
  assert.deepEqual(await once(second, 'exit'), [0, null]);
  // The window was minimized, so a return to normal can only come from the second launch.
  while ((await windowState()) !== 'normal') await setImmediate();
  await app.quit();
});
