/*
 * Drives the track editor in a real browser page against a fake studio, from opening a track to
 * saving or cancelling it. The tests act as a user would and wait for words on the page, since
 * sound, saving and messages come after the click. What was saved is read from the fake's data,
 * not from the fields. Each test opens its own window, so none depends on another.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

/**
 * Exists only inside the browser. Code given to `evaluate` runs there, so it can use this but none
 * of the test's own variables unless they are passed in.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

async function openWindow(): Promise<Page> {
  const { page: window, close } = await openTestWindow({ rooms: ['full'] });
  after(close);
  return window;
}

async function editMusic(window: Page): Promise<void> {
  await window.click('#tab-music');
  await window.click('#music-list [data-action="edit"]');
  // The trim can be changed only once the file's length is known, and the positions below count on
  // 60 seconds.
  await window.waitForFunction(() => document.getElementById('file-duration')?.textContent === '60.0 giây');
}

const settings = (window: Page) => window.evaluate(() => page.fake.data.rooms[0]?.trackSettings.music);
const isClosed = (window: Page) => window.waitForSelector('#track-editor', { state: 'hidden' });

test('a track is trimmed by ear, and saved as it was heard', async () => {
  const window = await openWindow();
  await editMusic(window);
  await window.click('#editor-tabs [data-page="trim"]');
  const { x, y, width } = (await window.locator('.wave-time').boundingBox())!;
  // Pressed at a tenth and let go at a quarter of the width: a quarter of 60 is 15 seconds. The
  // margin of 0.2 allows for whole pixels.
  await window.mouse.move(x + width * 0.1, y + 40);
  await window.mouse.down();
  await window.mouse.move(x + width / 4, y + 40);
  await window.mouse.up();
  // Nobody has pressed the preview button: letting go of the mark starts the sound.
  await window.waitForFunction(() => document.getElementById('preview-state')?.textContent === 'Đang nghe thử');
  assert.ok(Math.abs(Number(await window.inputValue('#trim-start')) - 15) < 0.2);

  await window.focus('[data-mark="end"]');
  // The end was still open and so stood at 60; this key takes a whole second off.
  await window.keyboard.press('Shift+ArrowLeft');
  assert.equal(await window.inputValue('#trim-end'), '59');
  await window.click('#preview-pause');
  await window.waitForFunction(() => document.getElementById('preview-pause-text')?.textContent === 'Tiếp tục');

  // Beyond the file as well, but the order of the marks is checked first, so that message appears.
  await window.fill('#trim-start', '99');
  await window.click('#track-save');
  await window.waitForSelector('#toast.error:popover-open');
  assert.match((await window.textContent('#toast')) ?? '', /Mốc kết thúc phải lớn hơn/);
  await window.fill('#trim-start', '12.5');
  await window.click('#editor-tabs [data-page="basic"]');
  await window.check('#fade-in');
  // An empty field is read as NaN, not 0, and NaN is within no range. The box has to be ticked, or
  // the fade would count as 0 whatever the field says.
  await window.fill('#fade-ms', '');
  await window.click('#track-save');
  // Waits for the words, as the toast of the earlier error may still be open.
  await window.locator('#toast', { hasText: 'Thời gian tăng âm phải từ' }).waitFor();
  // The point groups thousands: 1000 ms are saved.
  await window.fill('#fade-ms', '1.000');
  await window.click('#track-save');
  await isClosed(window);
  const saved = await settings(window);
  assert.deepEqual([saved?.trimStart, saved?.trimEnd, saved?.volume, saved?.fadeInMs], [12.5, 59, 1, 1000]);
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');
});

test('a cancelled draft changes nothing, and the bar follows the pad as before, until that is removed', async () => {
  const window = await openWindow();
  const pad = (id: string) => `#pad-board [data-id="${id}"]`;
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.pads[3]!.color = 'violet';
    page.fake.push();
  });
  await window.click('#legacy-mode');
  await window.click(`${pad('pad-3')} .play`);
  await window.waitForSelector(`${pad('pad-3')}.playing`);
  await window.hover(pad('pad-4'));
  await window.click(`${pad('pad-4')} .more`);
  // Rooms of older versions may hold a colour's name.
  assert.equal(await window.inputValue('#track-color'), '#2989ed');
  await window.fill('#track-label', 'Tên khác');
  await window.click('#editor-tabs [data-page="trim"]');
  await window.click('#preview');
  await window.waitForFunction(() => document.getElementById('preview-state')?.textContent === 'Đang nghe thử');
  // The preview has taken the place of the pad's sound, so no tile may look as if it played.
  assert.equal(await window.locator('.tile.playing').count(), 0);

  await window.keyboard.press('Escape');
  await isClosed(window);
  // Cancelling must send nothing to the studio.
  assert.deepEqual(await window.evaluate(() => page.fake.callsOf('api')), []);
  // The preview didn't replace what the bar remembers, so play starts `pad-3` again and not the
  // draft of `pad-4`.
  await window.click('#music-play');
  await window.waitForSelector(`${pad('pad-3')}.playing`);

  await window.hover(pad('pad-3'));
  await window.click(`${pad('pad-3')} .more`);
  await window.click('#track-remove');
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');
});

test('the editor ends its own sound alone, not the track of a gift that came since', async () => {
  const window = await openWindow();
  await window.click('#dancer-mode');
  const tile = '#dancer-board [data-id="t0-s15-1"]';
  await window.hover(tile);
  await window.click(`${tile} .more`);
  await window.click('#editor-tabs [data-page="trim"]');
  await window.waitForSelector('#preview:enabled');
  await window.click('#preview');
  const says = (id: string, text: string) =>
    window.waitForFunction(([place, words]) => document.getElementById(place)?.textContent === words, [
      id,
      text,
    ] as const);
  await says('preview-state', 'Đang nghe thử');
  await window.click('#preview-pause');
  await says('preview-state', 'Tạm dừng');
  // The gift arrives while the preview is paused, and its track takes the preview's place.
  await window.evaluate(() => {
    const gift = { giftId: '1', giftName: 'Hoa hồng', units: 3, diamondsEach: 10, from: '', special: null, giftRef: 1 };
    const cue = {
      ...gift,
      roomId: 'full',
      simulated: false,
      rule: 'gift-map',
      music: page.fake.giftMusic,
      at: 0,
    } as const;
    page.fake.emit('live', { kind: 'gift', ...cue, dancerIds: ['dancer-2'] });
  });
  await says('preview-state', 'Đã dừng');
  // Saving closes the editor, which stops only a preview that is still its own. The gift's track
  // has to play on.
  await window.click('#track-save');
  await isClosed(window);
  // Three units were given: one plays and two wait.
  assert.equal(await window.textContent('#gift-queue'), 'Hàng chờ: Bảo Trân còn 2 bài');
  assert.match((await window.textContent('#now-title')) ?? '', /^Bảo Trân · /);
});

test('keys are taken as they are pressed, and one in use is refused', async () => {
  const window = await openWindow();
  const field = '#track-shortcut';
  await editMusic(window);
  await window.click('#editor-tabs [data-page="keys"]');
  await window.focus(field);
  await window.keyboard.press('a');
  // A song takes no chords, so a letter alone is a shortcut at once.
  assert.equal(await window.inputValue(field), 'A');
  await window.keyboard.press('F5');
  await window.click('#track-save');
  await window.waitForSelector('#toast.error:popover-open');
  assert.match((await window.textContent('#toast')) ?? '', /Phím này đã được gán/);
  await window.click('#editor-cancel');

  await window.click('#tab-pads');
  await window.click('#dancer-mode');
  const tile = '#dancer-board [data-id="t0-s15-1"]';
  await window.hover(tile);
  await window.click(`${tile} .more`);
  await window.click('#editor-tabs [data-page="keys"]');
  await window.focus(field);
  await window.keyboard.press('Delete');
  await window.keyboard.press('x');
  // For a Dancer's track a lone letter may be the start of a chord, so the field stays empty.
  assert.equal(await window.inputValue(field), '');
  await window.keyboard.down('s');
  await window.keyboard.press('3');
  // Letting go of the first key completes the chord; until then the field isn't written.
  await window.keyboard.up('s');
  assert.equal(await window.inputValue(field), 'S+3');
});
