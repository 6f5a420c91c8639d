/*
 * Launches the whole app on a temporary profile folder and drives it through the bridge of the
 * main window's page. The first test compares the snapshot before a hard kill with the one that a
 * second launch on the same profile gives, then lets a generated live run on top of it. The second
 * puts a broken configuration in place before the launch and counts the warnings about it.
 * Functions given to evaluate run in the page, so values reach them only as arguments and come
 * back only as results.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Studio } from '../../../common/bridge.ts';
import type { LiveEvent } from '../../../common/live/live.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';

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
    // Comes before the round starts: it counts for the session but not among the round's 20
    // points.
    await live.simulate(roomId, 'hoa', ['lan']);
    // Ten minutes, so that the round is still open after the kill and the second launch.
    await live.startRound(roomId, 600);
    const events: LiveEvent[] = [];
    // Listening starts before the twenty gifts are sent, so that no cue is missed.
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
  // As a set, twenty equal outcomes shrink to one; a single different outcome would add a second
  // member.
  assert.deepEqual(new Set(before.outcomes), new Set(['counted']));
  assert.deepEqual(before.cues, Array(20).fill(['lan', 500]));
  // Nothing is closed in order here, so whatever the second launch finds was already on disk.
  await app.kill();

  const later = await launchApp(profileDir);
  t.after(() => later.process.kill('SIGKILL'));
  const after = await later.page.evaluate((roomId) => studio.live.snapshot(roomId), before.roomId);
  assert(after.session && before.snapshot.session);
  assert.deepEqual(after.round, before.snapshot.round);
  assert.equal(after.round?.endedAt, null);
  assert.deepEqual(after.roundBoard, [{ dancerId: 'lan', giftPoints: 20, adjustPoints: 0, total: 20 }]);
  assert.equal(after.sticker.tiles[0]?.score, 20);

  const tried = await later.page.evaluate(async (roomId) => {
    const { live } = studio;
    // Listens before the test starts, since it lasts only a second and its end could otherwise
    // pass unheard.
    const ended = new Promise<LiveEvent>((resolve) => {
      live.onEvent((event) => event.kind === 'test' && !event.status?.running && resolve(event));
    });
    await live.test('start', roomId, { kind: 'sim', giftsPerMin: 600, durationSec: 1, members: ['lan'] });
    await ended;
    return { hide: await live.hide(roomId, 'toggle'), snapshot: await live.snapshot(roomId) };
  }, before.roomId);
  // One gift before the round and twenty in it make 21; a new session would have started counting
  // again.
  assert.ok(tried.snapshot.extras.giftCounter.value > 21, 'a generated live goes on in the same session');
  assert.deepEqual([tried.hide.hidden, tried.snapshot.autoHide.manual], [true, 'hide']);
  await later.quit();
  assert.equal(later.errors(), '');
});

test('the MC is told where a damaged live configuration was put', async (t) => {
  const profileDir = await makeFolder(t);
  const folder = join(profileDir, 'live');
  await mkdir(folder);
  // JSON that breaks off after the first key, so it can't be parsed.
  await writeFile(join(folder, 'live-config.json'), '{"rooms": ');
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  const warnings = await app.page.evaluate(async () => {
    const heard: string[] = [];
    studio.live.onEvent((event) => event.kind === 'warning' && heard.push(event.message));
    const roomId = (await studio.getState()).rooms[0]?.id ?? '';
    // Each snapshot finds the same fault, but it is emitted only at the first, which is why the
    // listener is attached before the loop.
    for (let asked = 0; asked < 3; asked++) await studio.live.snapshot(roomId);
    return heard;
  });
  await app.quit();
  // Without a file set aside, 'none' makes a path that no warning names, and the count below is 0
  // instead of 1.
  const aside = (await readdir(folder)).find((name) => name.endsWith('.hong')) ?? 'none';
  assert.equal(warnings.filter((message) => message.includes(join(folder, aside))).length, 1);
});
