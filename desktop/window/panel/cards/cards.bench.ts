/*
 * Measures the card page under load: a drop of 400 files, then 24 cards and 300 frames while gifts
 * pour in. The steps run in order and build on each other, since the cards wear frames imported
 * earlier and the later timings need the gift stream still running. Several results are reported
 * with a limit.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import sharp from 'sharp';
import { UPLOAD_PACK } from '../../../../common/live/packs/names.ts';
import { countBitmaps } from '../../../../scripts/testing/bitmaps.ts';
import { figure } from '../../../../scripts/testing/figures.ts';
import { dropFiles, showCardEditor, testCard, writeManyFrames } from '../../../../scripts/testing/frames.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { keysOf, panelTimes, reportTimes } from '../../../../scripts/testing/panel-times.ts';

/**
 * Called only inside the page, in the callback given to `evaluateAll`; declared here for the type
 * checker.
 */
declare function drawTime(start?: number): Promise<number>;

const panel = await openPanel({ dancers: 24, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;
const times = await panelTimes(panel);
await showCardEditor(panel);

const folder = await writeManyFrames(join(panel.profileDir, 'given'), 1024);
const bitmaps = await countBitmaps(page);
/**
 * Observed from before the drop, or its long tasks would be missed. The handle refers to the
 * page's own array, which goes on growing until it is read below.
 */
const tasks = await page.evaluateHandle(() => {
  const durations: number[] = [];
  const observer = new PerformanceObserver((list) =>
    durations.push(...list.getEntries().map(({ duration }) => duration)),
  );
  observer.observe({ entryTypes: ['longtask'] });
  return durations;
});
const start = performance.now();
await dropFiles(page.locator('.card-editor'), [folder]);
// `check` waits until the box can be used, so the time covers the work on the dropped files.
await panel.field('rights').check({ timeout: 120_000 });
figure('400 dropped files, frames of 1024 × 1024, looked at', (performance.now() - start) / 1000, 's');
figure('whole bitmaps held at a time', await bitmaps.mostWhole(), '', { atMost: 3 });
figure(
  'tasks over 50 ms meanwhile',
  await tasks.evaluate((all) => all.length),
  '',
  undefined,
  `longest ${await tasks.evaluate((all) => Math.max(0, ...all))} ms`,
);
await panel.field('uploader').fill('Lan');
await panel.action('send-pictures').click();
await page.getByText('300/300 khung').waitFor({ timeout: 120_000 });

// Noise: nearly as heavy as a Dancer's picture may be.
const face = async () => {
  // Noise hardly compresses: 110 × 110 × 3 is 36,300 bytes, and base64 makes at least 48,400
  // characters of them.
  const png = await sharp(randomBytes(110 * 110 * 3), { raw: { width: 110, height: 110, channels: 3 } })
    .png()
    .toBuffer();
  return `data:image/png;base64,${png.toString('base64')}`;
};
await panel.setDancers(
  roomId,
  await Promise.all(panel.dancers.map(async (dancer) => ({ ...dancer, avatar: await face() }))),
);
/**
 * `at` starts from 0 and the frames from 1, so the first card wears `k-khung-1`. Each card has a
 * Dancer of its own, which makes every later selection change the picture.
 */
const cards = members.map((ref, at) =>
  testCard(at, {
    text: 'MVP',
    name: 'Tên',
    frame: `${UPLOAD_PACK}/k-khung-${at + 1}`,
    avatar: { source: 'dancer', ref },
  }),
);
await live.setRoom(roomId, { extras: { profileBorder: { cards } }, giftDancers: { 5655: members[0]! } });
// The last of the 24 cards, numbered from 0.
await page
  .frameLocator('[data-card="card0023"] iframe')
  .getByText('MVP')
  .waitFor({ state: 'attached', timeout: 60_000 });
// Leaves the previews time to finish their first loads, which the counter below must not include.
await page.waitForTimeout(3000);
let loads = 0;
page.on('framenavigated', () => {
  loads += 1;
});

const stop = await panel.pour(['5655']);
reportTimes('24 cards and 300 frames at 50 gifts a second, a snapshot', await times.snapshots(), 16);
reportTimes(
  "a key in a card's name",
  await times.keys('.card-block [data-field="name"]', keysOf('Ngôi sao của tối nay')),
  16,
);
/**
 * The search is typed, taken back and left empty, so the selections below meet an unfiltered grid.
 */
const query = keysOf('khung-123');
reportTimes(
  'a key in the search',
  await times.keys('[data-field="frame-search"]', [...query, ...query.toReversed(), '']),
  50,
);
/**
 * Goes from the last card to the first, as `CardEdits` falls back on the first and ignores a click
 * on the card already selected by id. The clock starts before the click, so its handler is timed
 * too.
 */
const selections = await page.locator('.card-block').evaluateAll(async (blocks: HTMLElement[]) => {
  const all: number[] = [];
  for (const block of blocks.toReversed()) {
    await new Promise((done) => setTimeout(done, 200));
    const clickedAt = performance.now();
    block.click();
    all.push(await drawTime(clickedAt));
  }
  return all;
});
reportTimes("another card is selected, and its Dancer's picture put into every frame", selections, 50);
await stop();
// Neither gifts, typing nor selecting may reload a preview's iframe.
figure('previews loaded again', loads, '', { atMost: 0 });
await panel.close();
