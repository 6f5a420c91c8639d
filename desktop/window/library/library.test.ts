import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('a file is found however its letters are written, and becomes a pad in the first free slot', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  await window.evaluate(() => {
    const asset = { ...page.fake.data.assets[0]!, id: 'mac', name: 'LÁ RƠI (bản Mac).wav'.normalize('NFD') };
    page.fake.data.assets.push({ ...asset, local: true });
    page.fake.push();
  });
  await window.click('#tab-library');
  await window.selectOption('#library-source', 'local');
  await window.fill('#library-search', 'lá rơi');
  await window.waitForFunction(() => document.querySelectorAll('#library-list .row').length === 1);

  await window.click('#library-list [data-action="share"]');
  await window.waitForFunction(() => document.getElementById('toast')?.textContent?.startsWith('Đã đưa tệp'));
  assert.deepEqual(await window.evaluate(() => page.fake.callsOf('shareAsset')), [['mac']]);

  await window.click('#library-list [data-action="add-pad"]');
  await window.click('#track-save');
  await window.waitForSelector('#track-editor', { state: 'hidden' });
  const pad = await window.evaluate(() => page.fake.data.rooms[0]?.pads.at(-1));
  assert.deepEqual([pad?.assetId, pad?.slot, pad?.categoryId], ['mac', 4, 'default']);
});
