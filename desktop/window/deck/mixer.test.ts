/*
 * Drives the mixer in a real window over a fake studio. One test moves faders and checks which
 * saves reach the fake API, with which values, and that a failing save doesn't block closing. The
 * other starts the window with a stored output that isn't there, and checks the fallback. Both act
 * through the page and wait for what shows in it or in the fake's call lists.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

/**
 * Chromium switches: the first supplies made-up media devices, the second answers the permission
 * prompt by itself, so no test waits for a person.
 */
const FAKE_DEVICES = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];

async function openWindow(): Promise<Page> {
  const { page: window, close } = await openTestWindow({}, { args: FAKE_DEVICES });
  after(close);
  return window;
}

/** Moves a fader as a hand does, from value to value. */
const move = (window: Page, id: string, values: number[]) =>
  window.locator(`#${id}`).evaluate((fader, positions) => {
    if (!(fader instanceof HTMLInputElement)) return;
    // Each position sends its own input event, so three values run the mixer's handler three
    // times, as a drag would.
    for (const position of positions) {
      fader.value = String(position);
      fader.dispatchEvent(new Event('input', { bubbles: true }));
    }
  }, values);

test('a fader on the move is saved once, and leaves alone what the mixer has no choice for', async () => {
  const window = await openWindow();
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.settings.releaseMs = 900;
    page.fake.push();
  });
  // The pushed room has to be drawn first: the mixer builds each save from its controls, and would
  // otherwise send the old release time.
  await window.waitForFunction(() => document.querySelector<HTMLSelectElement>('#release-ms')?.value === '900');
  await move(window, 'music-volume', [90, 70, 40]);
  await window.waitForFunction(() => page.fake.callsOf('api').length > 0);
  const [, , patch] = (await window.evaluate(() => page.fake.callsOf('api')))[0] ?? [];
  // The whole settings go out, not just the moved fader. 0.4 is the last of 90, 70 and 40 divided
  // by 100, and 900 comes back untouched.
  assert.deepEqual(patch, {
    version: 1,
    baseVersion: null,
    settings: { effectsVolume: 1, musicVolume: 0.4, duckLevel: 0.2, threshold: 0.04, releaseMs: 900, attackMs: 100 },
  });

  // One step up from 40 gives 50, stored as 0.5, through the same path as a dragged fader. It
  // makes the second call.
  await window.evaluate(() => page.fake.emit('shortcut', '__music_up'));
  await window.waitForFunction(() => page.fake.data.rooms[0]?.settings.musicVolume === 0.5);
  assert.equal(await window.evaluate(() => page.fake.callsOf('api').length), 2);

  // What can't be saved any more doesn't keep the window open.
  await window.evaluate(() => page.fake.failures.set('api', 'Hỏng.'));
  await move(window, 'music-volume', [10]);
  await window.click('#window-close');
  await window.waitForFunction(() => page.fake.callsOf('windowControl').length > 0);
  // The third call is the attempt that failed; the window was closed all the same.
  assert.equal(await window.evaluate(() => page.fake.callsOf('api').length), 3);
});

test('a chosen output that is gone gives way to the default one, and the MC is told', async () => {
  const window = await openWindow();
  await window.evaluate(() => localStorage.setItem('device-settings', '{"outputDevice":"unplugged"}'));
  await window.reload();
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.startsWith('Không thấy đầu ra'));
  assert.equal(await window.inputValue('#output-device'), '');
  // Only the list falls back to the default. The stored choice stays, so the output can be taken
  // again when it returns.
  assert.match((await window.evaluate(() => localStorage.getItem('device-settings'))) ?? '', /unplugged/);
});
