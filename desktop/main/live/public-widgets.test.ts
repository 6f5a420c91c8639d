import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { chromium } from 'playwright-core';
import type { Studio } from '../../../common/bridge.ts';
import type { WidgetRelaySetting } from '../../../common/live/widget-server.ts';
import { startCloud } from '../../live/testing/stand-in-cloud.ts';
import { until } from '../../live/testing/until.ts';
import { findChromium } from '../../shell/chromium/find-chromium.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder, startCompany, TOKEN } from '../testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('a room shows in nine sources through the company server, and through the cloud while that is chosen', async (t) => {
  const [company, cloud, profile] = [await startCompany(t), await startCloud(t), await makeFolder(t)];
  // Set before the launch, so that the app finds them when it starts. The key 'studio' is also the
  // account that the room gets below.
  process.env.CLOUD_WIDGET_URL = cloud.url;
  process.env.CLOUD_WIDGET_CREDENTIALS = JSON.stringify({ studio: { bearer: 'bi-mat', nonce: 'n', roomKey: 'r' } });
  const app = await launchApp(profile);
  t.after(() => app.process.kill('SIGKILL'));
  const roomId = await app.page.evaluate(
    async (server) => {
      const id = (await studio.connect(server)).rooms[0]?.id ?? '';
      const roster = [{ id: 'lan', name: 'Lan', color: '' }];
      await studio.live.setRoom(id, { account: 'studio', roster, giftDancers: { hoa: 'lan' } });
      return id;
    },
    { serverUrl: company.url, token: TOKEN },
  );
  const snapshot = () => app.page.evaluate((id) => studio.live.snapshot(id), roomId);
  const choose = (setting: WidgetRelaySetting) => app.page.evaluate((it) => studio.live.setWidgetRelay(it), setting);
  const rotate = () => app.page.evaluate((id) => studio.live.widgetCloud(id, 'rotate'), roomId);

  // There is no link until the company server is reached; undefined keeps the wait going.
  await until(async () => (await snapshot()).publicOverlayUrl?.startsWith(company.url));
  const link = (await snapshot()).publicOverlayUrl ?? '';
  const liveStudio = await chromium.launch({ executablePath: findChromium() });
  t.after(() => liveStudio.close());
  // One context, as in OBS: its pages share six connections.
  const context = await liveStudio.newContext();
  // Nine is more than six: with a lasting connection for each page, the last three would never
  // show their 0.
  for (let count = 0; count < 9; count++) {
    const source = await context.newPage();
    await source.goto(link);
    await source.locator('.points', { hasText: /^0$/ }).waitFor();
  }
  // The other pages must keep receiving points when the first one closes.
  await context.pages()[0]?.close();
  const abandoned = await context.newPage();
  // This page gets a shared worker that never answers, and must still show the points by some
  // other way.
  await abandoned.addInitScript('SharedWorker = class { port = new MessageChannel().port1 }');
  await abandoned.goto(link);
  await app.page.evaluate((id) => studio.live.simulate(id, 'hoa', ['lan']), roomId);
  // Eight of the first pages and the one without a working worker: nine again, and one gift brings
  // each from 0 to 1.
  for (const source of context.pages()) await source.locator('.points', { hasText: /^1$/ }).waitFor();

  // Refused while the company server carries the widgets; the same call succeeds once the cloud is
  // chosen.
  await assert.rejects(rotate(), /Chưa dùng widget đám mây/);
  await choose({ mode: 'cloud' });
  await until(async () => (await snapshot()).publicOverlayUrl === cloud.link);
  assert.equal(await rotate(), 'https://cloud.example/w/room/new/');
  // Even after the rotation the snapshot shows the link of the connected cloud, not the one that
  // was just answered.
  assert.partialDeepStrictEqual(await snapshot(), { publicOverlayUrl: cloud.link, widgetCloud: { connected: true } });

  await choose({ url: company.url, key: TOKEN });
  // Back on the company server no connection to the cloud may stay open, and the link is the one
  // that the sources already use.
  await until(async () => cloud.open() === 0 && (await snapshot()).publicOverlayUrl === link);
  await app.quit();
  assert.equal(app.errors(), '');
  // The cloud's credentials must not end up readable in the configuration file.
  assert.doesNotMatch(await readFile(join(profile, 'live', 'live-config.json'), 'utf8'), /bi-mat/);
});
