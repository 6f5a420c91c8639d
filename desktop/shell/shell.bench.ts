import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { figure, median } from '../../scripts/testing/figures.ts';
import { launchApp, removeProfile } from './testing/launch.ts';

/** The bridge between a page and the main process. */
const profile = await mkdtemp(join(tmpdir(), 'shell-'));
const startMs = performance.now();
const app = await launchApp(profile);
await app.run(({ open }) => open({ path: 'main.html' }).then(() => {}));
figure('start to loaded page', performance.now() - startMs, 'ms', { under: 1000 });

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

for (const [mib, aimMs] of [
  [1, 50],
  [50, 700],
  [100, 1300],
] as const) {
  const time = await app.inPage(
    'main.html',
    async (size: number) => {
      const bytes = new Uint8Array(size * 1024 * 1024);
      const before = performance.now();
      await port.call('echo', [bytes]);
      return performance.now() - before;
    },
    mib,
  );
  figure(`${mib} MiB there and back`, time, 'ms', { under: aimMs });
}
await removeProfile(profile);
