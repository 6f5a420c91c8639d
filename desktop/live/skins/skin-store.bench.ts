/*
 * Times the pack store at the sizes it must bear and reports every result through `figure`, some
 * with a limit. One `LiveService` in a temporary folder serves the whole run, so the steps build
 * on each other: a 299 MiB pack is imported, served, altered and removed, then frames, a pack of
 * 1,000 pictures and 18 frame packs fill the store for the last two timings. `measure` wraps the
 * asynchronous jobs and also watches memory and the event loop.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createReadStream, createWriteStream, mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { finished, pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { MIB } from '../../../common/live/packs/limits.ts';
import { figure } from '../../../scripts/testing/figures.ts';
import { LiveService } from '../live-service.ts';
import { testProtect } from '../testing/open-live.ts';
import { CONSENT, picture, writeBytes, writeFramePack, writeSoloPack } from '../testing/packs.ts';
import { OverlayServer } from '../widgets/overlay-server.ts';

const dir = mkdtempSync(join(tmpdir(), 'packs-'));
const live = new LiveService({ dir: join(dir, 'live'), protect: testProtect });
const server = new OverlayServer({ live, token: 'bench' });
const { skins } = live;
try {
  await server.listen(0);
  const source = await writeSoloPack(join(dir, 'large'), {}, { 'large.png': randomBytes(299 * MIB) });
  const png = await picture(200, 200);
  // The random tail makes each file's bytes differ, so none counts as a copy of another. The first
  // 8 are about 7 MiB, the rest about 50 kB.
  const pictures = Array.from({ length: 1000 }, (_, index) =>
    writeBytes(join(dir, 'pictures', `a${index}.png`), Buffer.concat([png, randomBytes(index < 8 ? 7 * MIB : 50_000)])),
  );
  const star = writeBytes(join(dir, 'sao.png'), png);

  // The yardstick for the import: the same bytes read, hashed and flushed to the same disk. If the
  // copy takes 1,000 ms, the import may take 1,500.
  const copyMs = await measure('hashing and copying 300 MiB to the disk', async () => {
    mkdirSync(join(dir, 'copy'));
    for (const name of readdirSync(source)) {
      const hash = createHash('sha256');
      const file = createReadStream(join(source, name), { highWaterMark: MIB }).on('data', (data) => hash.update(data));
      await pipeline(file, createWriteStream(join(dir, 'copy', name), { flush: true }));
    }
  });
  const importMs = await measure('importing them', () => skins.importFolder(source));
  figure('importing against the copy', importMs / copyMs, 'times', { atMost: 1.5 });
  await measure('serving them', async () => {
    const address = `${server.urlFor('phong')}skin/san-khau/large.png`;
    // `resume` lets the body flow away unread; without it the response would stall and `finished`
    // would not settle.
    await new Promise((resolve) => get(address, (response) => resolve(finished(response.resume()))));
  });
  await measure('replacing a picture', () => skins.replaceFiles('san-khau', [{ path: star }], CONSENT));
  await measure('removing the pack', async () => {
    // `remove` returns before the disk is cleared, so the time runs until the folder is empty.
    // That works only while this is the sole pack.
    skins.remove('san-khau');
    while (readdirSync(join(dir, 'live', 'skins')).length > 0) await wait(10);
  });

  await measure('inspecting 400 frames', () => skins.inspectFiles(pictures.slice(0, 400)));
  const items = pictures.slice(0, 300).map((path) => ({ path }));
  await measure('uploading 300 frames', () => skins.addUploadedFrames(items, CONSENT));
  const files = Object.fromEntries(pictures.map((_, index) => [`a${index}.png`, png]));
  await skins.importFolder(await writeSoloPack(join(dir, 'many'), {}, files));
  await measure('planning 1,000 pictures', () => skins.inspectReplacement('san-khau', pictures));

  for (let pack = 0; pack < 18; pack++) {
    await skins.importFolder(await writeFramePack(join(dir, 'frames'), { id: `bo-${pack}` }));
  }
  // The cards point at uploaded frames from `k-a299` down to `k-a276`. With the uploads' pack and
  // `san-khau`, the 18 frame packs make 20.
  const cards = Array.from({ length: 24 }, (_, index) => ({
    id: String(index).padStart(8, '0'),
    frame: `khung-tai-len/k-a${299 - index}`,
  }));
  live.rooms.setRoomConfig('phong', { solo: { skin: 'san-khau' }, extras: { profileBorder: { cards } } });
  for (const [what, aimMs, job] of [
    ['widget state', 15, () => live.widgets.overlayState('phong')],
    ['snapshot', 50, () => live.snapshot('phong')],
  ] as const) {
    const start = performance.now();
    for (let run = 0; run < 100; run++) job();
    figure(`${what} with 20 packs, 300 frames and 24 cards`, (performance.now() - start) / 100, 'ms', { under: aimMs });
  }
} finally {
  // The server answers out of `live`, and `live` keeps its files in `dir`, so they end in this
  // order.
  await server.close();
  live.close();
  rmSync(dir, { recursive: true });
}

async function measure(what: string, job: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  // Against the lowest so far: memory that is given back meanwhile must not hide what is taken.
  let [lowest, added] = [process.memoryUsage.rss(), 0];
  // With readings of 200, 150 and 230 MiB, `added` is 80, where a comparison with the start would
  // show 30.
  const watch = setInterval(() => {
    const now = process.memoryUsage.rss();
    lowest = Math.min(lowest, now);
    added = Math.max(added, now - lowest);
  }, 5);
  delay.enable();
  await wait(5);
  const start = performance.now();
  await job();
  const ms = performance.now() - start;
  // A hold-up at the very end of the job is recorded only when the monitor's timer gets its next
  // turn.
  await wait(5);
  delay.disable();
  clearInterval(watch);
  figure(what, ms, 'ms');
  figure('  memory added', added / MIB, 'MiB', { under: 100 });
  figure('  longest hold-up', delay.max / 1e6, 'ms', { atMost: 50 });
  return ms;
}
