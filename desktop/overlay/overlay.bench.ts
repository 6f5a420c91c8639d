import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { figure } from '../../scripts/testing/figures.ts';
import { show, startWidgets } from '../../scripts/testing/widgets.ts';
import { fullState, SOURCES, soloPack } from './testing/full-state.ts';

/*
 * What each view costs at its fullest, with ten states a second; whether it is still when nothing happens; and whether an
 * evening of states leaves anything behind. `VIEW=rank` runs the views whose query holds that text.
 */

declare global {
  var receive: (state: string) => void;
}

const WARM_UP = 5;
const STORM = 15;
const EVENING = 10_000;
const EVENINGS_AT_ONCE = 6;
/** Longer than any motion. */
const SETTLE_MS = 2400;

const PACK = 'view=solo&pack';
const sources = Object.entries({ ...SOURCES, [PACK]: [600, 300] as const }).filter(([query]) =>
  query.includes(process.env.VIEW ?? ''),
);

/** The texts of so many states, each one gift further. */
function statesOf(query: string, count: number, now = Date.now()): string[] {
  const skins = { solo: query === PACK ? soloPack('pack', 58) : null };
  return Array.from({ length: count }, (_, gifts) => JSON.stringify({ ...fullState(now, gifts, 9000), skins }));
}

const widgets = await startWidgets();
try {
  for (const [query, size] of sources) {
    const [first = '', ...states] = statesOf(query, 1 + WARM_UP + 2 * STORM);
    const page = await widgets.open(query, JSON.parse(first), { size });
    await storm(page, states.splice(0, WARM_UP));
    figure(`${query}, script, style and layout`, await workOf(page, states.slice(0, STORM)), 'ms a state', {
      under: 4,
    });
    // A count this short may be off by a frame or two.
    figure(`${query}, moving`, await framesOf(page, states.slice(STORM)), 'frames a second', { atLeast: 58 });
    await page.close();
  }

  const waiting = [...sources];
  const runEvenings = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [query, size] = next;
      const page = await widgets.open(query, {}, { size });
      // Every clock has run out.
      const states = statesOf(query, 50, Date.now() - 200_000);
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

/** In processor time: waiting for a core doesn't count. */
async function workOf(page: Page, states: string[]): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  await storm(page, states);
  const { metrics } = await session.send('Performance.getMetrics');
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
