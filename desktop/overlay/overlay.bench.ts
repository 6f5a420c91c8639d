import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { figure } from '../../scripts/testing/figures.ts';
import { show, startWidgets } from '../../scripts/testing/widgets.ts';
import { fullState, LIVE_STORM, SOURCES, type Storm, soloPack, WORST_STORM } from './testing/full-state.ts';

/*
 * What each view costs at its fullest, with ten states a second: in a storm of gifts as lives have them, and in a far
 * harsher one. Then whether it is still when nothing happens, and whether an evening of states leaves anything
 * behind. `VIEW=rank` runs the views whose query holds that text.
 */

declare global {
  var receive: (state: string) => void;
}

/** A source is open for hours: its first minute, in which the browser still compiles and shapes, isn't measured. */
const FIRST_MINUTE = 600;
/** States until as many motions end as begin. */
const RUN_UP = 20;
const STORM = 30;
const EVENING = 10_000;
const EVENINGS_AT_ONCE = 6;
/** Longer than any motion. */
const SETTLE_MS = 2400;

const PACK = 'view=solo&pack';
const sources = Object.entries({ ...SOURCES, [PACK]: [600, 300] as const }).filter(([query]) =>
  query.includes(process.env.VIEW ?? ''),
);

/** The texts of so many states, each one gift further. */
function statesOf(query: string, count: number, kind: Storm, now = Date.now()): string[] {
  const skins = { solo: query === PACK ? soloPack('pack', 58) : null };
  return Array.from({ length: count }, (_, gifts) => JSON.stringify({ ...fullState(now, gifts, 9000, kind), skins }));
}

const widgets = await startWidgets();
try {
  for (const [query, size] of sources) {
    // One storm alone differs from the next by a tenth.
    const live = statesOf(query, RUN_UP + 3 * STORM, LIVE_STORM);
    const worst = statesOf(query, RUN_UP + 2 * STORM, WORST_STORM);
    const page = await widgets.open(query, {}, { size });
    await rush(page, worst, FIRST_MINUTE);
    figure(`${query}, script, style and layout`, await workOf(page, live), 'ms a state', { under: 4 });
    figure(`${query}, in the worst storm`, await workOf(page, worst.slice(0, -STORM)), 'ms a state');
    // A count this short may be off by a frame or two.
    const frames = await framesOf(page, worst.slice(-STORM));
    figure(`${query}, moving in the worst storm`, frames, 'frames a second', { atLeast: 58 });
    await page.close();
  }

  const waiting = [...sources];
  const runEvenings = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [query, size] = next;
      const page = await widgets.open(query, {}, { size });
      // Every clock has run out.
      const states = statesOf(query, 50, WORST_STORM, Date.now() - 200_000);
      await show(page, JSON.parse(states[0] ?? ''));
      await wait(1000);
      const { changes, loops } = await restOf(page);
      figure(`${query}, a second at rest`, changes, 'changes', { atMost: 0 }, `${loops} glows and running names`);
      const more = await leftOver(page, states);
      figure(`${query}, 10,000 states against 100`, more, 'more elements and timers', { atMost: 0 });
      await page.close();
    }
  };
  await Promise.all(Array.from({ length: EVENINGS_AT_ONCE }, runEvenings));
} finally {
  await widgets.close();
}

function storm(page: Page, states: string[]): Promise<void> {
  return page.evaluate(
    (states) =>
      new Promise<void>((resolve) => {
        const timer = setInterval(() => {
          const state = states.shift();
          if (state) return receive(state);
          clearInterval(timer);
          resolve();
        }, 100);
      }),
    states,
  );
}

/** Has so many states drawn, round and round, as fast as it goes. */
function rush(page: Page, states: string[], count: number): Promise<void> {
  return page.evaluate(
    async ([states, count]) => {
      for (let sent = 0; sent < count; sent++) {
        receive(states[sent % states.length] ?? '');
        if (sent % 5 === 0) await new Promise(requestAnimationFrame);
      }
    },
    [states, count] as const,
  );
}

/** Of the states after the run-up. In processor time: waiting for a core doesn't count. */
async function workOf(page: Page, all: string[]): Promise<number> {
  await storm(page, all.slice(0, RUN_UP));
  const states = all.slice(RUN_UP);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  await storm(page, states);
  const { metrics } = await session.send('Performance.getMetrics');
  await session.detach();
  const work = metrics.filter(({ name }) => /^(Script|RecalcStyle|Layout)Duration$/.test(name));
  return (1000 * work.reduce((sum, { value }) => sum + value, 0)) / states.length;
}

async function framesOf(page: Page, states: string[]): Promise<number> {
  const counted = page.evaluate(async (lengthMs) => {
    const start = performance.now();
    let frames = 0;
    for (; performance.now() - start < lengthMs; frames++) await new Promise(requestAnimationFrame);
    return Math.round((1000 * frames) / (performance.now() - start));
  }, 100 * states.length);
  await storm(page, states);
  return counted;
}

function restOf(page: Page): Promise<{ changes: number; loops: number }> {
  return page.evaluate(async () => {
    let changes = 0;
    const observer = new MutationObserver((records) => {
      changes += records.length;
    });
    observer.observe(document.body, { subtree: true, attributes: true, childList: true, characterData: true });
    await new Promise((resolve) => setTimeout(resolve, 1000));
    observer.disconnect();
    return { changes, loops: document.getAnimations().length };
  });
}

/** How many more elements and timers there are after all states than after 100, each time once the last motion is over. */
function leftOver(page: Page, states: string[]): Promise<number> {
  return page.evaluate(
    async ([states, evening, settleMs]) => {
      const [set, clear] = [window.setTimeout.bind(window), window.clearTimeout.bind(window)];
      const timers = new Set<number>();
      Object.assign(window, {
        setTimeout(run: () => void, ms: number) {
          const id = set(() => timers.delete(id) && run(), ms);
          timers.add(id);
          return id;
        },
        clearTimeout: (id: number) => {
          timers.delete(id);
          clear(id);
        },
      });
      const after = async (count: number) => {
        for (let sent = 0; sent < count; sent++) {
          receive(states[sent % states.length] ?? '');
          if (sent % 100 === 0) await new Promise(requestAnimationFrame);
        }
        await new Promise((resolve) => set(resolve, settleMs));
        return { elements: document.querySelectorAll('*').length, timers: timers.size };
      };
      const [early, late] = [await after(100), await after(evening - 100)];
      return Math.max(0, late.elements - early.elements) + Math.max(0, late.timers - early.timers);
    },
    [states, EVENING, SETTLE_MS] as const,
  );
}
