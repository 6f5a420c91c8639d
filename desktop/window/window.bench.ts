import { figure } from '../../scripts/testing/figures.ts';
import { openTestWindow } from '../../scripts/testing/pages.ts';

declare const page: typeof import('./testing/fake-studio.page.ts');

const { page: window, close } = await openTestWindow({ rooms: ['full'] }, { viewport: { width: 1920, height: 1080 } });

await window.evaluate(() =>
  localStorage.setItem('device-settings', JSON.stringify({ shortcuts: true, shortcutMode: 'local' })),
);
await window.reload();
await window.waitForFunction(() => document.body.dataset.ready);
await window.waitForTimeout(1000); // the browser still works on the start for a while

// The engine marks the pad's tile inside `playEffect`, so all of it happens before the event returns.
const keyMs = await window.evaluate(() => {
  const times = Array.from({ length: 24 }, (_, index) => {
    const key = `F${(index % 12) + 1}`;
    const start = performance.now();
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, code: key, bubbles: true }));
    const time = performance.now() - start;
    const tile = document.querySelector(`#pad-board [data-id="pad-${(index % 12) + 1}"]`);
    if (!tile?.matches('.loading, .playing')) throw new Error(`${key} played nothing`);
    return time;
  });
  return Math.max(...times);
});
figure('key to playEffect, slowest of 24', keyMs, 'ms', { under: 10 });

const switchMs = await window.evaluate(async () => {
  const frame = () => new Promise(requestAnimationFrame);
  const times: number[] = [];
  const tabs = ['#legacy-mode', '#dancer-mode', '.dancer-tab:nth-child(4)', '.dancer-tab', '#tab-music', '#tab-pads'];
  for (const tab of tabs) {
    await frame();
    const start = performance.now();
    document.querySelector<HTMLElement>(tab)?.click();
    await frame();
    await frame();
    times.push(performance.now() - start);
  }
  return Math.max(...times);
});
figure('switch of board or Dancer, drawn', switchMs, 'ms', { under: 100 });

// What plays moves by itself: the page has to draw only what the engine reports, ten times a second.
const session = await window.context().newCDPSession(window);
await session.send('Performance.enable');
const drawn = async () => {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'RecalcStyleCount')?.value ?? 0;
};
await window.click('#dancer-board .tile .play');
const before = await drawn();
await window.waitForTimeout(2000);
figure('draws a second while a track plays', ((await drawn()) - before) / 2, '', { under: 15 });

// One pad changes, then the main process tells the whole library again: the work of every edit and every poll.
const pushMs = await window.evaluate(async () => {
  const tasks: number[] = [];
  new PerformanceObserver((list) => tasks.push(...list.getEntries().map(({ duration }) => duration))).observe({
    entryTypes: ['longtask'],
  });
  for (let round = 0; round < 10; round += 1) {
    const room = page.fake.data.rooms[0]!;
    room.pads = room.pads.map((pad, index) => (index === 0 ? { ...pad, label: `Ô ${round}` } : pad));
    page.fake.push();
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  return Math.max(0, ...tasks);
});
figure('longest task while music plays and the library changes, 0 for none over 50 ms', pushMs, 'ms', { atMost: 50 });
await close();
