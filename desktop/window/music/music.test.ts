/*
 * Drives the music page of a test window through its own controls, against a fake studio whose
 * data the tests rewrite and push. Each test opens its own window with a fresh playlist, clicks or
 * pushes a changed list, then waits for a class, a text or a state, because songs really run and
 * end while the test goes on. The length given to a song decides how much time a test has to act
 * before the next one begins. What the window shows is compared with what the fake has stored or
 * with the calls that it was sent.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

/**
 * A type only: the callbacks given to evaluate and waitForFunction run inside the window, where
 * this name has to exist as a global.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

/** The window on its music page, with tracks that last a fifth of a second, or as many seconds as given. */
async function openPlaylist(names = ['A', 'B', 'C'], lengths: Record<string, number> = {}): Promise<Page> {
  // Renamed to window, or it would hide the declared `page` that the callbacks below refer to.
  const { page: window, close } = await openTestWindow();
  // Registered before anything else is done, so the window is closed even if a later step throws.
  after(close);
  // The callback is sent to the window as text and can't see names or lengths, so both are passed
  // as its argument.
  await window.evaluate(
    ([playlist, seconds]) => {
      const { fake } = page;
      const room = fake.data.rooms[0]!;
      room.playlist = playlist;
      for (const id of room.playlist) {
        // With trimStart at 0 and a rate of 1, trimEnd is the playing time: { A: 30 } gives A
        // thirty seconds and leaves the others at 0.2.
        const trimEnd = seconds[id] ?? 0.2;
        // Copied from the last asset, which must exist, so that only the id and the name need to
        // be given.
        fake.data.assets.push({ ...fake.data.assets.at(-1)!, id, name: `${id}.mp3` });
        room.trackSettings[id] = { playbackRate: 1, trimStart: 0, trimEnd, fadeInMs: 0, volume: 1, label: id };
      }
      // Pushed once the list, the assets and the settings all agree, so the window doesn't see a
      // song without its asset.
      fake.push();
    },
    [names, lengths] as const,
  );
  await window.click('#tab-music');
  return window;
}

/**
 * The id goes into the selector as it stands, so a test's ids can't contain quotes.
 */
const row = (name: string) => `#music-list [data-id="${name}"]`;
const order = (window: Page) => window.locator('#music-list .name').allTextContents();
const playing = (window: Page, name: string) => window.waitForSelector(`${row(name)}.playing`);
/**
 * What the fake keeps, where order reads what the list shows; a move has to change both.
 */
const stored = (window: Page) => window.evaluate(() => page.fake.data.rooms[0]?.playlist);

test('next and previous go round, and without a loop each track leads to the next until the last', async () => {
  const window = await openPlaylist();
  // Nothing plays yet and A stands first, so one step back goes round to C, and one step on from C
  // goes round to A.
  await window.click('#music-prev');
  await playing(window, 'C');
  await window.click('#music-next');
  await playing(window, 'A');
  assert.equal(await window.inputValue('#playlist'), 'A');

  // At 0.2 seconds each, the rest of A, then B and C play out within a second, and the music stops
  // instead of going round.
  await window.uncheck('#music-loop');
  await window.waitForFunction(() => document.getElementById('music-play')?.dataset.state === 'stopped');
  assert.equal(await window.textContent('#current-track'), 'C');

  await window.check('#music-loop');
  await window.selectOption('#playlist', 'B');
  // Choosing in the list while nothing plays only sets where the play button will begin.
  assert.equal(await window.locator('.track.playing').count(), 0);
  await window.click('#music-play');
  await playing(window, 'B');
});

test('a file that can’t be played is told, and the next track plays all the same', async () => {
  const window = await openPlaylist(['A', 'broken', 'C']);
  await window.uncheck('#music-loop');
  await window.click(`${row('A')} [data-action="play"]`);
  await window.waitForSelector('#toast.error:popover-open');
  await window.waitForFunction(() => document.getElementById('current-track')?.textContent === 'C');
});

test('the next song is ready before the present one ends, and one that another PC took off the list stays off', async () => {
  // A is long enough to be still playing when the song after it has been loaded.
  const window = await openPlaylist(['A', 'broken', 'C', 'D'], { A: 30, D: 30 });
  await window.uncheck('#music-loop');
  await window.click(`${row('A')} [data-action="play"]`);
  const loaded = () => window.evaluate(() => page.fake.callsOf('loadAsset').map(([id]) => id));
  await window.waitForFunction(() => page.fake.callsOf('loadAsset').some(([id]) => id === 'C'));
  await playing(window, 'A');
  // The search goes past the broken song and ends at C, the first that can play, so D isn't loaded
  // yet.
  assert.deepEqual(await loaded(), ['A', 'broken', 'C']);

  await window.click('#stop-all');
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.playlist = ['D'];
    page.fake.push();
  });
  // Once A's row has gone, the window has taken in the new list; a click before that could still
  // start an old song.
  await window.waitForSelector(row('A'), { state: 'detached' });
  // C was made ready earlier but is no longer on the list, so D has to be the one that starts.
  await window.click('#music-play');
  await playing(window, 'D');
});

test('the next song that can play begins with the end of the present one, however late the list changes', async () => {
  const window = await openPlaylist(['A', 'broken', 'C', 'D'], { A: 5, C: 20, D: 30 });
  await window.uncheck('#music-loop');
  // Has to be in place before the first click, or the start of A would go unrecorded. The lengths
  // 5, 20 and 30 differ, so each of them identifies its song.
  await window.evaluate(() => {
    // When each source begins, by the seconds that it plays.
    const starts: Record<number, number> = {};
    const { start } = AudioBufferSourceNode.prototype;
    AudioBufferSourceNode.prototype.start = function (this: AudioBufferSourceNode, when = 0, offset = 0, length = 0) {
      start.call(this, when, offset, length);
      starts[length] = when;
    };
    Object.assign(globalThis, { starts });
  });
  // waitForFunction waits for a truthy value, so a song that hasn't been started yet keeps it
  // waiting.
  const startOf = async (seconds: number) =>
    (
      await window.waitForFunction((length) => (globalThis as unknown as { starts: number[] }).starts[length], seconds)
    ).jsonValue();
  await window.click(`${row('A')} [data-action="play"]`);
  // The times are those of the audio clock. If A starts at 0.1, it ends at 5.1, and C has to be
  // set to start within a millisecond of that.
  const end = (await startOf(5))! + 5;
  assert.ok(Math.abs((await startOf(20))! - end) < 0.001);
  // C is already set to start when it leaves the list, so D has to take over the very same moment.
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.playlist = ['A', 'broken', 'D'];
    page.fake.push();
  });
  assert.ok(Math.abs((await startOf(30))! - end) < 0.001);
  await playing(window, 'D');
  assert.match((await window.textContent('#toast.error')) ?? '', /^Không phát được nhạc “broken\.mp3”: /);
});

test('the music goes on after a song that another PC takes off the list while it plays', async () => {
  // B's three seconds leave time to take it off the list while it plays.
  const window = await openPlaylist(['A', 'B', 'C', 'D'], { B: 3, D: 30 });
  await window.uncheck('#music-loop');
  await window.click(`${row('B')} [data-action="play"]`);
  await window.waitForFunction(() => document.getElementById('music-play')?.dataset.state === 'playing');
  await window.evaluate(() => {
    // C goes too, so the song that follows B's former place is D; going back to the top would play
    // A.
    page.fake.data.rooms[0]!.playlist = ['A', 'D'];
    page.fake.push();
  });
  await playing(window, 'D');
});

test('the music goes on after a share, which gives imported songs other ids', async () => {
  const window = await openPlaylist(['A', 'B', 'C'], { B: 3, C: 30 });
  await window.uncheck('#music-loop');
  await window.click(`${row('B')} [data-action="play"]`);
  await playing(window, 'B');
  // The three copies share one name, so the name can't show which of them B has become. The
  // playlist is replaced only after the loop, which still walks the old ids.
  await window.evaluate(() => {
    const { data } = page.fake;
    const room = data.rooms[0]!;
    for (const id of room.playlist) {
      // The server has cut a long name.
      data.assets.push({ ...data.assets.find((asset) => asset.id === id)!, id: `shared-${id}`, name: 'bài hát.mp3' });
      room.trackSettings[`shared-${id}`] = room.trackSettings[id]!;
    }
    room.playlist = room.playlist.map((id) => `shared-${id}`);
    page.fake.push();
  });
  // The row under the new id is marked while the sound that began under the old one goes on, and
  // the next song is then found from there.
  await playing(window, 'shared-B');
  await playing(window, 'shared-C');
});

test('tracks are put in order and taken off; one that plays falls silent', async () => {
  const window = await openPlaylist();
  // Up turns A, B, C into B, A, C; dropping C on B then gives C, B, A. Each wait lets the rows
  // settle, since a drag aims at where they stand.
  await window.click(`${row('B')} [data-action="up"]`);
  await window.waitForFunction(() => document.querySelector('#music-list .name')?.textContent === 'B');
  await window.dragAndDrop(row('C'), row('B'));
  await window.waitForFunction(() => document.querySelector('#music-list .name')?.textContent === 'C');
  assert.deepEqual(await order(window), ['C', 'B', 'A']);
  assert.deepEqual(await stored(window), ['C', 'B', 'A']);

  await window.click(`${row('B')} [data-action="play"]`);
  await playing(window, 'B');
  await window.click(`${row('B')} [data-action="remove"]`);
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');
  assert.deepEqual(await order(window), ['C', 'A']);
});

test('imported files join the end of the playlist, and those that failed are named', async () => {
  const window = await openPlaylist();
  // Set before the click, since this is what the fake will answer when the page asks for files.
  await window.evaluate(() => {
    const asset = page.fake.data.assets.at(-1)!;
    page.fake.picked = {
      assets: ['x', 'y'].map((id) => ({ ...asset, id, name: `${id}.mp3` })),
      errors: [{ name: 'ảnh.jpg', error: 'Tệp âm thanh rỗng.' }],
    };
  });
  await window.click('#add-music-folder');
  await window.waitForSelector(row('y'));
  assert.deepEqual(await stored(window), ['A', 'B', 'C', 'x', 'y']);
  assert.deepEqual(await window.evaluate(() => page.fake.callsOf('pickFiles')), [['music', true]]);
  // One toast tells both results: two songs were added, and the failed file is named, which makes
  // it an error.
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.includes('Đã thêm 2 bài'));
  assert.match((await window.textContent('#toast.error')) ?? '', /ảnh\.jpg/);
});
