/*
 * Checks the playback bar in a real window over a fake studio: that it follows the sound after a
 * drag, and that its buttons work on the right sound when effects and music come together. Actions
 * are sent as shortcuts or clicks, and the result is read from the play button's data-state, the
 * title, the line and the time. The order of presses matters, because each test builds up a state
 * in which the bar could pick the wrong sound.
 */
import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('the seek bar follows the sound again after a hand that let it go where it began', async () => {
  const { page: window, close } = await openTestWindow({ rooms: ['dance'] });
  after(close);
  await window.click('#dancer-board .tile .play');
  const bar = (await window.locator('#music-progress').boundingBox())!;
  const middle = bar.y + bar.height / 2;
  // The handle is at the very left.
  await window.mouse.move(bar.x + 7, middle);
  await window.mouse.down();
  await window.mouse.move(bar.x + 200, middle);
  // Back to where it was taken up: the value ends as it began, so the browser sends no change
  // event. The bar has to take up the sound again without one.
  await window.mouse.move(bar.x + 7, middle);
  await window.mouse.up();
  // The bar counts to 1000, so 40 is 4 percent of the track. It gets there only if the slider
  // moves again after the release.
  await window.waitForFunction(() => document.querySelector<HTMLInputElement>('#music-progress')!.valueAsNumber > 40);
});

test('when a pad has ended over the music, the bar works on the music', async () => {
  const { page: window, close } = await openTestWindow({ rooms: ['sample'] });
  after(close);
  const press = (id: string) => window.evaluate((action) => page.fake.emit('shortcut', action), id);
  const isInState = (state: string) => window.waitForSelector(`#music-play[data-state="${state}"]`);

  await window.evaluate(() => localStorage.setItem('device-settings', '{"effectsPlayback":"overlap"}'));
  // The settings are written straight to storage, so the page is loaded anew to start with them.
  // Presses wait for data-ready.
  await window.reload();
  await window.waitForSelector('body[data-ready]');
  await window.evaluate(() => {
    // Cuts the pad to one second, so it ends by itself while the song is still running.
    page.fake.data.rooms[0]!.pads[0]!.playback.trimEnd = 1;
    page.fake.push();
  });

  // A pause of nothing must not silence the next pad.
  await press('__effects_toggle');
  await press('__music_toggle');
  await isInState('playing');
  await press('pad-1');
  // The line names the kind of sound: first the pad's, then the music's once the pad is over.
  // Waiting for both in turn proves that the pad really played and ended.
  await window.waitForFunction(() => /Hiệu ứng/.test(document.querySelector('#now-line')?.textContent ?? ''));
  await window.waitForFunction(() => /Nhạc nền/.test(document.querySelector('#now-line')?.textContent ?? ''));
  await isInState('playing');
  // A pause and a new start of the music show that the button no longer works on the ended pad.
  await window.click('#music-play');
  await isInState('paused');
  await window.click('#music-play');
  await isInState('playing');

  // The song of a minute goes on where the bar was pressed, and at its right end it ends as by itself: it starts anew.
  const bar = (await window.locator('#music-progress').boundingBox())!;
  const isAt = (from: number, to: number) =>
    window.waitForFunction(
      ([least, most]) => {
        // The text reads like 0:30 / 1:00; the part before the space is the position, turned into
        // seconds.
        const [minutes, seconds] = document.querySelector('#music-time')!.textContent!.split(' ')[0]!.split(':');
        const at = Number(minutes) * 60 + Number(seconds);
        return at >= least! && at <= most!;
      },
      [from, to],
    );
  // The middle of a minute is 30 seconds. The range leaves room for a rough click and for the time
  // that passes until the text is read.
  await window.mouse.click(bar.x + bar.width / 2, bar.y + bar.height / 2);
  await isAt(28, 40);
  // The bar stops a seek 0.05 seconds before the end, so the song runs out by itself and its loop
  // brings it back to the start.
  await window.mouse.click(bar.x + bar.width - 1, bar.y + bar.height / 2);
  await isAt(0, 10);
  await isInState('playing');
});

test("the bar works on a Dancer's track that plays alone, and returns to it after a pad that was played over it", async () => {
  const { page: window, close } = await openTestWindow({ rooms: ['full'] });
  after(close);
  const press = (id: string) => window.evaluate((action) => page.fake.emit('shortcut', action), id);
  const says = (title: RegExp) =>
    window.waitForFunction((words) => words.test(document.querySelector('#now-title')!.textContent!), title);
  await window.evaluate(() => localStorage.setItem('device-settings', '{"effectsPlayback":"overlap"}'));
  await window.reload();
  await window.waitForSelector('body[data-ready]');
  await window.evaluate(() => {
    const pad = page.fake.data.rooms[0]!.pads[1]!;
    // Half a second is enough to see the pad's title come and go, and the new label can be told
    // from the Dancer's track.
    Object.assign(pad, { label: 'Trống', playback: { ...pad.playback, trimEnd: 0.5 } });
    page.fake.push();
  });

  await press('t0-s15-0');
  await window.click('#tab-music');
  // The selector waits until the button says playing. No music has been started, so this is her
  // track, and opening the music tab mustn't have taken the button away from it.
  await window.click('#music-play[data-state="playing"]');
  await window.waitForSelector('#music-play[data-state="paused"]');
  await window.click('#music-play');
  await press('pad-2');
  // A pad's title is its label alone, hence the anchors. When it has ended, the title has to go
  // back to her track, and the next button then moves on from there.
  await says(/^Trống$/);
  await says(/Đèn vàng/);
  await window.click('#music-next');
  await says(/Nhịp tim/);

  // Music that is merely paused doesn't come before her either.
  await press('__music_toggle');
  await window.waitForSelector('#music-play[data-state="playing"]');
  // Started and paused again, the music is now something the play button could resume by mistake.
  await press('__music_toggle');
  await window.waitForSelector('#music-play[data-state="paused"]');
  await press('t0-s15-0');
  await window.click('#tab-music');
  await window.click('#music-play[data-state="playing"]');
  // The display puts an effect before music, so the word for paused shows that the click reached
  // her track and didn't start the music.
  await window.waitForFunction(() => /tạm dừng/.test(document.querySelector('#now-line')!.textContent!));
});
