import type { Studio } from '../../../../common/bridge.ts';
import { figure, median } from '../../../../scripts/testing/figures.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

declare const studio: Studio;
/** What the page has measured of itself. */
declare const measured: { draws: number[]; tasks: number[]; changes: number };

const POUR_SEC = 60;

const panel = await openPanel({ dancers: 24, gifts: 1000, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;
const giftIds = members.map((_id, index) => String(10_100 + index));
await live.setRoom(roomId, {
  giftDancers: Object.fromEntries(giftIds.map((giftId, index) => [giftId, members[index]!])),
});
await panel.show('operations');
for (let gift = 0; gift < 72; gift++) await panel.gift(giftIds[gift % giftIds.length]!);
await live.startRound(roomId, 600);
await page.waitForTimeout(3500);

await page.evaluate(() => {
  Object.assign(globalThis, { measured: { draws: [], tasks: [], changes: 0 } });
  const { snapshot } = studio.live;
  let arrivedAt = 0;
  studio.live.snapshot = async (id) => {
    const answer = await snapshot(id);
    arrivedAt = performance.now();
    return answer;
  };
  // Told right after the drawing, in the same task.
  new MutationObserver(() => {
    measured.changes += 1;
    if (!arrivedAt) return;
    document.body.getBoundingClientRect();
    measured.draws.push(performance.now() - arrivedAt);
    arrivedAt = 0;
  }).observe(document.getElementById('live-panel')!, { childList: true, characterData: true, subtree: true });
  new PerformanceObserver((list) => measured.tasks.push(...list.getEntries().map(({ duration }) => duration))).observe({
    entryTypes: ['longtask'],
  });
});
const elements = () => page.locator('#live-panel *').count();
const before = await elements();

// Between two snapshots 12 of the 60 gifts are new.
let stop = await panel.pour(giftIds);
await page.waitForTimeout(POUR_SEC * 1000);
await stop();
await page.waitForTimeout(2000);
const { draws, tasks } = await page.evaluate(() => measured);
figure(
  'a snapshot of 24 Dancers and 60 gifts drawn and laid out',
  median(draws),
  'ms',
  { under: 16 },
  `median of ${draws.length}`,
);
figure(
  'tasks over 50 ms in a minute at 50 gifts a second',
  tasks.length,
  '',
  { atMost: 0 },
  `longest ${Math.max(0, ...tasks)} ms`,
);
figure('elements left over by it', (await elements()) - before, '', { atMost: 0 });

await page.click('[data-section="settings"]');
await page.evaluate(() => Object.assign(measured, { changes: 0 }));
stop = await panel.pour(giftIds);
await page.waitForTimeout(5000);
await stop();
figure('changes of the hidden page in 5 s of gifts', await page.evaluate(() => measured.changes), '', { atMost: 0 });
await panel.close();
