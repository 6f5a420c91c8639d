import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { figure, median } from '../../scripts/testing/figures.ts';
import { findChromium } from './chromium/find-chromium.ts';
import { launchApp, removeProfile } from './testing/launch.ts';

/*
 * The bridge between a page and the main process. Nearly all of the time goes into the browser's own start and into
 * fresh memory, for which one machine needs five times as long as another: the aims follow what this one needs for that.
 */

async function startBareBrowser(): Promise<number> {
  const before = performance.now();
  const browser = await chromium.launch({ executablePath: findChromium() });
  const page = await browser.newPage();
  await page.goto('data:text/html,<p>');
  const time = performance.now() - before;
  await browser.close();
  return time;
}

const profile = await mkdtemp(join(tmpdir(), 'shell-'));
await startBareBrowser(); // the first one reads the program from the disk
const bareMs = await startBareBrowser();
const startMs = performance.now();
const app = await launchApp(profile);
await app.run(({ open }) => open({ path: 'main.html' }).then(() => {}));
figure('start to loaded page', performance.now() - startMs, 'ms', { under: bareMs + 500 });

const calls = await app.inPage('main.html', async () => {
  const times: number[] = [];
  for (let round = 0; round < 2000; round++) {
    const before = performance.now();
    await port.call('echo', [round]);
    times.push(performance.now() - before);
  }
  return times.sort((left, right) => left - right);
});
figure('a call', median(calls), 'ms', { under: 1.5 }, `99 of 100 under ${calls[1980]?.toFixed(1)} ms`);

for (const mib of [1, 50, 100]) {
  const { time, copy } = await app.inPage(
    'main.html',
    async (size: number) => {
      const bytes = new Uint8Array(size * 1024 * 1024).fill(1);
      const before = performance.now();
      bytes.slice();
      const copied = performance.now();
      await port.call('echo', [bytes]);
      return { time: performance.now() - copied, copy: copied - before };
    },
    mib,
  );
  figure(`${mib} MiB there and back`, time, 'ms', { under: 50 + 12 * copy }, `a copy ${copy.toFixed(1)} ms`);
}
await removeProfile(profile);
