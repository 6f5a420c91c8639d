/*
 * Runs the app once on a fresh profile so that it writes its files, cuts four of them in half, and
 * starts it again on the same profile. The second run must still deliver a sound and report a
 * fault for each cut file. The connection file has to stay where it is, while the other three must
 * have been put aside under a new name.
 */
import assert from 'node:assert/strict';
import { existsSync } from 'node:fs';
import { readFile, stat, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Studio } from '../../common/bridge.ts';
import { launchApp } from './testing/launch-app.ts';
import { makeFolder } from './testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

const halve = async (file: string) => truncate(file, Math.floor((await stat(file)).size / 2));

test('with its files cut in half the app plays sounds and says what is wrong', async (t) => {
  const profileDir = await makeFolder(t);
  const first = await launchApp(profileDir);
  t.after(() => first.process.kill('SIGKILL'));
  await first.page.evaluate(async () => {
    const [room] = (await studio.getState()).rooms;
    await studio.api('PATCH', `/api/rooms/${room?.id}`, { version: room?.version, name: 'Phòng mới' });
    await studio.live.simulate(room?.id ?? '', '5655', []);
  });
  await first.quit();
  // The order counts: the faults are matched to these files by index at the end.
  const damaged = ['live/ledger.sqlite', 'rooms/local/imports/imports.json', 'local-server/live-reports.sqlite'];
  const connection = join(profileDir, 'connection.json');
  for (const file of [connection, ...damaged.map((file) => join(profileDir, file))]) await halve(file);
  // Kept to prove later that the app neither repaired nor overwrote the connection file.
  const half = await readFile(connection);
  const halfWritten = join(profileDir, 'rooms/local/assets/a.audio.0123.tmp');
  await writeFile(halfWritten, 'half a sound');

  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  const { faults, bytes } = await app.page.evaluate(async () => {
    const { rooms, assets } = await studio.getState();
    const { faults } = await studio.live.snapshot(rooms[0]?.id ?? '');
    return { faults, bytes: (await studio.loadAsset(assets[0]?.id ?? '')).length };
  });
  // The disk of the tests may be nearly full.
  if (faults[0]?.startsWith('Ổ đĩa')) faults.shift();
  assert.ok(bytes > 0);
  assert.ok(!existsSync(halfWritten));
  // Taking this fault off the front leaves only those of `damaged`, so index 0 is then the ledger.
  assert.ok(faults.shift()?.includes(connection));
  assert.deepEqual(await readFile(connection), half, 'it may be the way to a company');
  assert.equal(faults.length, damaged.length);
  for (const [index, file] of damaged.entries()) {
    // Without a match the path becomes empty, and the next check fails and shows it.
    const aside = /cất ở (.+\.hong)\. /.exec(faults[index] ?? '')?.[1] ?? '';
    assert.ok(aside.startsWith(join(profileDir, file)), aside);
    assert.ok((await readFile(aside)).length > 0);
    assert.ok(faults[index]?.includes(join(profileDir, 'sao-luu')));
  }
  await app.quit();
});
