/*
 * Starts the whole app and opens a room's overlay link in a separate browser, as a streaming
 * program would. It follows the score there through two gifts and then quits the app while that
 * page is still open.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chromium } from 'playwright-core';
import type { Studio } from '../../../common/bridge.ts';
import { findChromium } from '../../shell/chromium/find-chromium.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('a gift moves the score in a browser source, which does not keep the app from quitting', async (t) => {
  const app = await launchApp(await makeFolder(t));
  t.after(() => app.process.kill('SIGKILL'));
  // Runs in the app's page, sends one gift worth a point to the same dancer and returns the room's
  // snapshot, so each call raises the score by one.
  const sendGift = () =>
    app.page.evaluate(async () => {
      const { live } = studio;
      const roomId = (await studio.getState()).rooms[0]?.id ?? '';
      await live.setRoom(roomId, { roster: [{ id: 'lan', name: 'Lan', color: '' }], giftDancers: { hoa: 'lan' } });
      await live.simulate(roomId, 'hoa', ['lan']);
      return live.snapshot(roomId);
    });

  const { overlayUrl, widgetSources } = await sendGift();
  assert.equal(widgetSources, 0);
  const obs = await chromium.launch({ executablePath: findChromium() });
  t.after(() => obs.close());
  const source = await obs.newPage();
  await source.goto(overlayUrl ?? '');
  // This gift came before the page was opened, so the page must get the present state on loading;
  // the second one tests the update while it is open.
  await source.locator('.points', { hasText: /^1$/ }).waitFor();
  assert.equal((await sendGift()).widgetSources, 1);
  await source.locator('.points', { hasText: /^2$/ }).waitFor();

  await app.quit();
  assert.equal(app.errors(), '');
});
