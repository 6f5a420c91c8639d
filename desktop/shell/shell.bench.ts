import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { launchApp, removeProfile } from './testing/launch.ts';

/** The bridge between a page and the main process. */
const profile = await mkdtemp(join(tmpdir(), 'shell-'));
const startMs = performance.now();
const app = await launchApp(profile);
await app.run(({ open }) => open({ path: 'main.html' }).then(() => {}));
console.log(`start to loaded page: ${Math.round(performance.now() - startMs)} ms (aim: under 1000 ms)`);

const calls = await app.inPage('main.html', async () => {
  const times: number[] = [];
  for (let round = 0; round < 2000; round++) {
    const before = performance.now();
    await port.call('echo', [round]);
    times.push(performance.now() - before);
  }
  return times.sort((left, right) => left - right);
});
console.log(
  `call, median: ${calls[1000]?.toFixed(2)} ms (aim: about 1 ms); 99 of 100 under ${calls[1980]?.toFixed(1)} ms`,
);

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
  console.log(`${mib} MiB there and back: ${Math.round(time)} ms (aim: under ${aimMs} ms)`);
}
await removeProfile(profile);
