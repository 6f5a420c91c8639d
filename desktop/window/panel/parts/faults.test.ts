/*
 * Opens the panel in English, makes its snapshots report a fault, and checks that the strip shows
 * it translated and keeps its height once the fault is gone. A flag on the page's body switches
 * the fault off; each `refresh` sets the room again so that the panel takes a new snapshot.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Studio } from '../../../../common/bridge.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

declare const studio: Studio;

test('what was lost stands below every live page, and moves nothing when it is mended', async (t) => {
  const panel = await openPanel({ language: 'en' });
  t.after(() => panel.close());
  const { page } = panel;
  const fault = 'Không đọc được cài đặt của trang “Giải đấu”: đang dùng mặc định.';
  const kept = 'Bản đã lưu được giữ lại cho tới khi đổi cài đặt đó.';
  await page.evaluate((told) => {
    // Taken out before it is replaced, since the replacement calls it.
    const { snapshot } = studio.live;
    Object.assign(studio.live, {
      snapshot: async (id: string) => ({ ...(await snapshot(id)), faults: document.body.dataset.mended ? [] : [told] }),
    });
  }, `${fault} ${kept}`);
  const refresh = () => panel.live.setRoom(panel.roomId, { splitOnEnd: false });
  const strip = page.locator('.live-page .faults p');
  const height = () => page.evaluate(() => document.querySelector('.page-frame')?.clientHeight);

  for (const name of ['operations', 'mode:duel']) {
    await panel.show(name);
    await refresh();
    await strip.filter({ hasText: 'the page “Tournament”' }).waitFor();
  }
  // Without this check two missing frames would compare as equal.
  const before = await height();
  assert.ok(before);
  await page.evaluate(() => Object.assign(document.body.dataset, { mended: 'yes' }));
  await refresh();
  await strip.waitFor({ state: 'hidden' });
  assert.equal(await height(), before);
  // Reports is first opened after the mending.
  await panel.show('reports');
  assert.equal(await strip.count(), 0);
});
