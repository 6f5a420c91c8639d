/*
 * Drives the soundboard in a test window with real clicks and keys, on data held by a fake studio
 * inside the page. `openWindow` sets up the files that the next pick returns, and `choose` goes
 * through a tile's menu. The tests then check the outcome on what the page shows.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

/**
 * Gives types alone and has no value in Node. It may be used just inside functions passed to
 * `evaluate`, which run in the browser.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

/** The window, in which the MC picks these files the next time. */
async function openWindow(...names: string[]): Promise<Page> {
  const { page: window, close } = await openTestWindow();
  after(close);
  await window.evaluate((picked) => {
    const [asset] = page.fake.data.assets;
    // The id is the first letter of the name, so files picked together need different first
    // letters: `Một`, `Hai` and `Ba` become M, H and B.
    page.fake.picked = { assets: picked.map((name) => ({ ...asset!, id: name.slice(0, 1), name })), errors: [] };
  }, names);
  return window;
}

const choose = async (window: Page, tile: string, action: string) => {
  await window.click(tile, { button: 'right' });
  await window.click(`.menu [data-action="${action}"]`);
};

test('a picked file replaces what stands there by then, and only when the MC agrees', async () => {
  const window = await openWindow('Mới.mp3');
  await window.click('#legacy-mode');
  // Holds the pick open until a `picked` event, which gives the test time to change the room in
  // between.
  await window.evaluate(() => {
    const picking = Promise.withResolvers<void>();
    page.fake.held.set('pickFiles', picking.promise);
    document.addEventListener('picked', () => picking.resolve());
  });
  await choose(window, '#pad-board [data-slot="0"]', 'import');
  await window.evaluate(() => {
    const room = page.fake.data.rooms[0]!;
    // Mirrors the slots, 0 with 3 and 1 with 2, and renames the pads. Slot 0 now holds the pad
    // that stood in slot 3.
    room.pads = room.pads.map((pad) => ({ ...pad, label: `${pad.label} 2`, slot: 3 - pad.slot }));
    page.fake.push();
    document.dispatchEvent(new Event('picked'));
  });
  // The question names the pad that moved in, with its new label, so the room was read after the
  // pick and not before it.
  assert.equal(await window.textContent('dialog[data-question] p'), 'Thay âm “Kết thúc · mẫu 2” ở ô này?');
  await window.keyboard.press('Enter');
  const tile = window.locator('#pad-board [data-slot="0"]', { hasText: 'Mới' });
  // The pad keeps its id and shortcut: only its sound and name come from the new file.
  assert.equal(await tile.getAttribute('data-id'), 'pad-4');
  assert.equal(await tile.locator('kbd').textContent(), 'Ctrl + Alt + 4');
});

test('the gifts dock takes files where it is free, and closes up behind a deleted slot', async () => {
  const window = await openWindow('Một.mp3', 'Hai.mp3', 'Ba.mp3');
  const labels = () => window.locator('.dock .name').allTextContents();
  await window.click('.dock .wide');
  // The third file's tile shows that the whole batch has been placed.
  await window.waitForSelector('.dock [data-slot="2"][data-id]');
  assert.deepEqual(await labels(), ['Một', 'Hai', 'Ba']);
  await choose(window, '.dock [data-slot="0"]', 'delete-gift');
  // Escape must leave the slot alone. Had it deleted too, the last check would find one label
  // instead of two.
  await window.keyboard.press('Escape');
  await choose(window, '.dock [data-slot="0"]', 'delete-gift');
  await window.click('dialog[data-question] .danger');
  // Slot 11 is the last of twelve. It disappears because later slots move up by one when slot 0 is
  // deleted.
  await window.waitForSelector('.dock [data-slot="11"]', { state: 'detached' });
  assert.deepEqual(await labels(), ['Hai', 'Ba']);
});
