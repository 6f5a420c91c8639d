/*
 * Runs the real app on a fresh profile and sends it test gifts, checking what the playback bar
 * says at each step. `openShow` prepares the gift list, sounds, Dancers and pads, then installs an
 * observer that collects the bar's texts in `told`. The test alternates `send` with `hears`, which
 * waits for texts and then forgets them, so each step starts from an empty set.
 */
import assert from 'node:assert/strict';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import type { Studio } from '../../../common/bridge.ts';
import type { Dancer, DancerListKey, Pad } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { makeTone } from '../../main/sample-library.ts';
import { launchApp } from '../../main/testing/launch-app.ts';
import { makeFolder } from '../../main/testing/pc.ts';
import { trackFromAsset } from '../model/dancer-tracks.ts';
import { testAsset, testPad } from '../testing/rooms.ts';

/**
 * `studio` and `told` are globals of the app's page. They can be used only in callbacks that run
 * there, not in the test's own process.
 */
declare const studio: Studio;
/** What the playback bar has said of what plays and of the gifts. */
declare const told: Set<string>;

/** Seconds. */
const SOUNDS = { an: 5, binh: 2, song: 5, cut: 0.5, big: 1, clap: 0.5 };
type Sound = keyof typeof SOUNDS;

/** The app on a new PC, with two Dancers whose gifts have a price and sounds. */
async function openShow(t: TestContext) {
  const profileDir = await makeFolder(t);
  // The prices tell the two kinds of gift apart: at 10 diamonds a gift plays its Dancer's short
  // track, at 500 it waits for the MC to choose a song.
  const gifts = Object.entries({ rose: 10, heart: 10, lion: 500 }).map(([giftId, diamonds]) => {
    return { giftId, name: giftId, diamonds, imageUrl: 'https://p16-webcast.tiktokcdn.com/gift.png' };
  });
  // The list is put in place before the app starts, so the gifts and their prices are on disk from
  // the outset.
  await mkdir(join(profileDir, 'live'));
  const list = { gifts, account: '', roomId: null, locale: 'vi-VN', fetchedAt: Date.now() };
  await writeFile(join(profileDir, 'live', 'gift-list.json'), JSON.stringify(list));
  const paths = await Promise.all(
    Object.entries(SOUNDS).map(async ([name, seconds]) => {
      const path = join(profileDir, `${name}.wav`);
      await writeFile(path, makeTone([440], seconds));
      return path;
    }),
  );

  const app = await launchApp(profileDir, { program: 'desktop/main/main.ts' });
  // Ends the app also when a step fails before the `quit` at the end of the test.
  t.after(() => app.process.kill('SIGKILL'));
  const { page } = app;
  await page.waitForFunction(() => document.body.dataset.ready);
  // An input that is never attached to the page: it only turns paths on disk into the `File`
  // objects that `importFiles` takes.
  const files = await page.evaluateHandle(() => {
    return Object.assign(document.createElement('input'), { type: 'file', multiple: true });
  });
  await files.setInputFiles(paths);
  const assets = await page.evaluate(async (input) => {
    return (await studio.importFiles([...(input.files ?? [])], 'effect')).assets;
  }, files);
  // Matched by the start of the name, so no key of `SOUNDS` may be the beginning of another.
  const assetId = (sound: Sound) => assets.find(({ name }) => name.startsWith(sound))?.id ?? '';

  const dancer = (id: string, name: string, lists: Partial<Record<DancerListKey, Sound>>): Dancer => {
    const tracks = (key: DancerListKey) => {
      const sound = lists[key];
      return sound ? [trackFromAsset(testAsset(assetId(sound), sound), `${id}-${key}`)] : [];
    };
    // All four lists have to be there; those without a sound stay empty.
    const all = { s15: tracks('s15'), s30: tracks('s30'), s60: [], special: [] };
    return {
      id,
      name,
      color: '#e5679b',
      avatar: '',
      prefix: '',
      icon: 'letter',
      hidden: false,
      pinned: false,
      lists: all,
    };
  };
  // The pad goes by the name of its sound, which is how `giftMusic` below refers to it: `cutPadId:
  // 'cut'`.
  const pad = (sound: Sound, slot: number): Pad =>
    testPad(sound, sound, slot, { assetId: assetId(sound), categoryId: GIFT_CATEGORY_ID });
  const content = {
    dancers: [dancer('an', 'An', { s15: 'an', s30: 'song' }), dancer('binh', 'Bình', { s15: 'binh' })],
    pads: [pad('cut', 0), pad('big', 1), pad('clap', 2)],
  };
  // The callback runs in the page and can't see this module's values, so the content and the
  // category's id are handed over as an argument.
  const roomId = await page.evaluate(
    async ({ dancers, pads, dock }) => {
      const { rooms } = await studio.getState();
      const { id, version, categories } = rooms[0]!;
      const gifts = { id: dock, name: 'Hiệu ứng quà tặng', slots: 12 };
      // The room's own categories are sent along with the new one, so that the gifts' category is
      // added to them and doesn't take their place.
      await studio.api('PATCH', `/api/rooms/${id}`, { version, dancers, pads, categories: [...categories, gifts] });
      await studio.live.setRoom(id, {
        giftDancers: { rose: 'an', heart: 'binh', lion: 'an' },
        giftMusic: { cutPadId: 'cut', bigPads: ['big', '', ''], clapPadId: 'clap', cutAfterSec: 1 },
      });
      return id;
    },
    { ...content, dock: GIFT_CATEGORY_ID },
  );

  await page.evaluate(() => {
    const places = document.querySelectorAll('#now-title, #gift-queue');
    const told = new Set<string>();
    // Some texts stand for only a moment, and polling the page could miss them. The observer notes
    // each change as it happens; a text already there at the start isn't noted until it comes
    // again.
    const listen = new MutationObserver(() => {
      for (const place of places) told.add(place.textContent ?? '');
    });
    for (const place of places) listen.observe(place, { childList: true });
    Object.assign(globalThis, { told });
  });
  return {
    app,
    page,
    roomId,
    /** Sends a test gift, as the live pages do. */
    send: (giftId: string) =>
      page.evaluate(([room, gift]) => studio.live.simulate(room, gift, ['an', 'binh']), [roomId, giftId] as const),
    /** Waits until the playback bar has said all this, however shortly, and forgets it. */
    hears: async (...texts: string[]) => {
      await page.waitForFunction((all) => all.every((text) => told.has(text)), texts);
      // Forgets everything told so far, also texts nobody asked for. Those that may come close
      // together therefore belong in one call.
      await page.evaluate(() => told.clear());
    },
  };
}

test('gifts of a live play in the main window, from the first rose to the applause', async (t) => {
  const { app, page, roomId, send, hears } = await openShow(t);
  await send('rose');
  await hears('An · an');
  // One more rose has to wait behind An's 5-second track. The heart is for Bình, so after the
  // cutting sound the turn passes to him, while An keeps one track in the queue.
  await send('rose');
  await send('heart');
  await hears('Hàng chờ: An còn 1 bài', 'cut', 'Tiếng ngắt → Bình', 'Bình · binh');

  // The big gift's sound repeats until a song is chosen, so the test can take its time over the
  // clicks.
  await send('lion');
  await hears('big', 'Tiếng quà lớn (lặp) · chờ MC chọn bài');
  await page.click('#perform-queue');
  await page.click('.perform .choose');
  await page.click('.perform .songs button');
  await hears('An · song', 'Đang biểu diễn: An · khóa');
  await page.waitForSelector('#perform-queue', { state: 'hidden' });
  // Pausing holds the 5-second song, so the next gift surely arrives during the performance. It is
  // counted and not played, and the applause comes once the song has been resumed and has ended.
  await page.click('#music-play');
  await page.waitForSelector('#music-play[data-state="paused"]');
  assert.equal(await send('heart'), 'counted');
  await page.click('#music-play');
  await hears('clap', 'Vỗ tay', 'Chưa phát');

  await send('rose');
  await hears('An · an');
  // Locking the room in the middle of a track silences it, and a gift sent afterwards is refused.
  await page.evaluate(async (id) => {
    await studio.setRoomPassword(id, { password: 'mat-khau-cua-phong', version: 1 });
    await studio.lockRoom(id);
  }, roomId);
  await hears('Chưa phát');
  await assert.rejects(send('rose'), /khóa/);
  await app.quit();
  assert.equal(app.errors(), '');
});
