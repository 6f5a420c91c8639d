/*
 * Drives the library tab of a test window against fake data. One local asset with an accented name
 * is pushed in, searched for, shared and added as a pad. The steps share one window and must run
 * in this order, because the two buttons clicked later belong to the single row that the last
 * search leaves.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('a file is found however its letters are written, also without accents, and becomes a pad in the first free slot', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  await window.evaluate(() => {
    // NFD splits every accented letter into a base letter and combining marks, so a plain
    // comparison with composed search text would miss this name.
    const asset = { ...page.fake.data.assets[0]!, id: 'mac', name: 'LÁ ĐỎ (bản Mac).wav'.normalize('NFD') };
    page.fake.data.assets.push({ ...asset, local: true });
    page.fake.push();
  });
  await window.click('#tab-library');
  await window.selectOption('#library-source', 'local');
  for (const [search, found] of [
    ['lá đỏ', 1],
    ['lá đò', 0],
    ['La do', 1],
  ] as const) {
    await window.fill('#library-search', search);
    // The middle search must empty the list, so the last one cannot pass on a row left from the
    // first.
    await window.waitForFunction((rows) => document.querySelectorAll('#library-list .row').length === rows, found);
  }

  await window.click('#library-list [data-action="share"]');
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.startsWith('Đã đưa tệp'));
  assert.deepEqual(await window.evaluate(() => page.fake.callsOf('shareAsset')), [['mac']]);

  await window.click('#library-list [data-action="add-pad"]');
  await window.click('#track-save');
  await window.waitForSelector('#track-editor', { state: 'hidden' });
  const pad = await window.evaluate(() => page.fake.data.rooms[0]?.pads.at(-1));
  assert.deepEqual([pad?.assetId, pad?.slot, pad?.categoryId], ['mac', 4, 'default']);
});
