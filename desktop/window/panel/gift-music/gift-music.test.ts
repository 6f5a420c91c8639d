/*
 * Checks the gift music page in a real panel, from typed text to stored settings, and readFigure
 * on its own. The two tests of the page share one panel and one room, and compare what is shown
 * with what a fresh snapshot holds.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Studio } from '../../../../common/bridge.ts';
import { GIFT_MUSIC_DEFAULTS } from '../../../../common/live/gift-music.ts';
import { GIFT_CATEGORY_ID } from '../../../../common/room/room-rules.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { readFigure } from './levels.ts';

/**
 * This global exists in the page, not in the test's process, so it may be used only inside
 * page.evaluate.
 */
declare const studio: Studio;

/**
 * The applause points to a pad that isn't on the dock, which the last test needs for the entry of
 * a deleted sound.
 */
const panel = await openPanel({ dancers: 0, config: { giftMusic: { clapPadId: 'gone' } } });
after(panel.close);
const { page, roomId, field, action, type } = panel;
const saved = async () => (await panel.snapshot()).config.giftMusic;
const ranges = () => page.locator('[data-role="range"]').allTextContents();
const entries = (name: string) => field(name).locator('option').allTextContents();

test('a typed figure is brought into its range', () => {
  // An empty text or a 0 gives a level its default, so bigMin goes to 500, while a negative number
  // is clamped: -7 becomes 1.
  for (const [figure, text, value] of [
    ['minDiamonds', '', 0],
    ['cutAfterSec', '20', 15],
    ['cutAfterSec', '-2', 0],
    ['cutAfterSec', '2.6', 3],
    ['mid', '12.500', 12_500],
    // What the browser leaves of 1.000.000.
    ['top', '1.000000', 1_000_000],
    ['bigMin', '0', 500],
    ['mid', '', 5000],
    ['mid', '-7', 1],
    ['top', '9999999', 1_000_001],
  ] as const) {
    assert.equal(readFigure(figure, text), value, `${figure} "${text}"`);
  }
});

test('levels that do not rise stay on the page, unsaved, until they do', async () => {
  await panel.show('gift-music');
  assert.deepEqual(await ranges(), ['đến 4.999', 'đến 10.000', 'trở lên']);
  // 400 is below bigMin at 500, so the first level has no range to show. The second still ends at
  // 10.000, one below top.
  await field('mid').fill('400');
  assert.deepEqual(await ranges(), ['', 'đến 10.000', 'trở lên']);
  await page.keyboard.press('Tab');
  await panel.notice('Ba mức quà lớn phải tăng dần.');
  // The new figure is fine in itself, but it is sent together with the level that was refused
  // before.
  await type('minDiamonds', '350');
  await panel.notice('Ba mức quà lớn phải tăng dần.');
  assert.deepEqual([await field('mid').inputValue(), (await saved()).mid], ['400', 5000]);

  // Now 200, 400 and 10.001 rise, so everything is saved at once, and minDiamonds comes down from
  // 350 to 200.
  await type('bigMin', '200');
  await panel.notice('Đã lưu nhạc theo quà.');
  assert.deepEqual(await saved(), {
    ...GIFT_MUSIC_DEFAULTS,
    clapPadId: 'gone',
    minDiamonds: 200,
    bigMin: 200,
    mid: 400,
  });
  // The field must also take over the lowered figure, not keep the 350 that was typed.
  await page.waitForFunction(
    (input) => (input as HTMLInputElement).value === '200',
    await field('minDiamonds').elementHandle(),
  );
});

test('the lists follow the dock, and a sound is heard before it is saved', async () => {
  await panel.show('gift-music');
  await page.getByText('chưa có âm nào').waitFor();
  assert.deepEqual(await entries('clapPadId'), ['Không vỗ tay', '(ô hiệu ứng đã bị xóa)']);
  await action('listen-clapPadId').click();
  await panel.notice('Chọn một âm trước.');

  // The function runs in the page and can't see the test's variables, so the ids are passed in.
  // Slots are given in reverse, the first pad 1 and the second 0, which shows that the lists
  // follow the slots and not the order of the pads.
  const [later, first] = await page.evaluate(
    async ({ id, dock }) => {
      const room = (await studio.getState()).rooms.find((shown) => shown.id === id)!;
      const pads = room.pads.slice(0, 2).map((pad, at) => ({ ...pad, categoryId: dock, slot: 1 - at }));
      const categories = [...room.categories, { id: dock, name: 'Quà', slots: 12 }];
      await studio.api('PATCH', `/api/rooms/${id}`, { version: room.version, categories, pads });
      return pads;
    },
    { id: roomId, dock: GIFT_CATEGORY_ID },
  );
  await page.getByText('chưa có âm nào').waitFor({ state: 'detached' });
  assert.deepEqual(await entries('bigPad-2'), ['Không có tiếng', first!.label, later!.label]);
  await field('bigPad-2').selectOption(later!.id);
  await action('listen-bigPad-2').click();
  await page.locator('footer', { hasText: later!.label }).waitFor();
  await panel.notice('Đã lưu nhạc theo quà.');
  assert.deepEqual((await saved()).bigPads, ['', later!.id, '']);
});
