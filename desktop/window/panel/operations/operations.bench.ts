/*
 * Measures how the page bears a steady flow of gifts with 24 Dancers: the cost of a snapshot, long
 * tasks within a minute, elements left behind, and changes made while another section is shown.
 * All steps share one panel and depend on their order. The gift list is filled first, the
 * observers come after the snapshot timing, and the hidden page is measured last because that step
 * leaves the page.
 */
import { figure } from '../../../../scripts/testing/figures.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { panelTimes, reportTimes } from '../../../../scripts/testing/panel-times.ts';

/** What the page has noted of itself. */
declare const noted: { tasks: number[]; changes: number };

const POUR_MS = 60_000;

const panel = await openPanel({ dancers: 24, gifts: 200, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;
const giftDancers = Object.fromEntries(members.map((id, index) => [String(10_100 + index), id]));
const giftIds = Object.keys(giftDancers);
await live.setRoom(roomId, { giftDancers });
await panel.gift(giftIds[0]!);
await live.startRound(roomId, 600);
await panel.show('operations');
/**
 * Gifts flow only while the work runs. The two seconds after the stop let late drawing finish, so
 * that it doesn't count towards the next figure.
 */
const pourFor = async <Result>(work: () => Promise<Result>) => {
  const stop = await panel.pour(giftIds);
  const result = await work();
  await stop();
  await page.waitForTimeout(2000);
  return result;
};
// nth counts from zero, so this waits for the sixtieth row; the later count of elements then
// starts from a filled list.
await pourFor(() => page.locator('.gift-rows tbody tr').nth(59).waitFor());

// At 50 gifts a second, 12 of the 60 are new in every snapshot.
const times = await panelTimes(panel);
reportTimes('a snapshot of 24 Dancers and 60 gifts, drawn and laid out', await pourFor(times.snapshots), 16);

await page.evaluate(() => {
  Object.assign(globalThis, { noted: { tasks: [], changes: 0 } });
  new MutationObserver(() => {
    noted.changes += 1;
  }).observe(document.getElementById('live-panel')!, { childList: true, characterData: true, subtree: true });
  new PerformanceObserver((list) => noted.tasks.push(...list.getEntries().map(({ duration }) => duration))).observe({
    entryTypes: ['longtask'],
  });
});
const elements = () => page.locator('#live-panel *').count();
const before = await elements();
await pourFor(() => page.waitForTimeout(POUR_MS));
const tasks = await page.evaluate(() => noted.tasks);
figure(
  'tasks over 50 ms in a minute at 50 gifts a second',
  tasks.length,
  '',
  { atMost: 0 },
  `longest ${Math.max(0, ...tasks)} ms`,
);
figure('elements left over by it', (await elements()) - before, '', { atMost: 0 });

await page.click('[data-section="settings"]');
// The observer has been counting since before the minute of gifts, so the count restarts once the
// section has been left.
await page.evaluate(() => Object.assign(noted, { changes: 0 }));
await pourFor(() => page.waitForTimeout(3000));
figure('changes of the hidden page while gifts come', await page.evaluate(() => noted.changes), '', { atMost: 0 });
await panel.close();
