import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { show, startWidgets } from '../../scripts/testing/widgets.ts';
import { fullState, SOURCES, soloPack } from './testing/full-state.ts';

/*
 * What each view costs at its fullest, with ten states a second; whether it is still when nothing happens; and whether an
 * evening of states leaves anything behind. `VIEW=rank` runs the views whose query holds that text.
 */

declare global {
  var receive: (state: string) => void;
}

const STORM = 20;
const EVENING = 10_000;
const EVENINGS_AT_ONCE = 4;
/** Longer than any motion. */
const SETTLE_MS = 3000;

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
  console.log('script, style and layout (aim: under 4 ms a state), and frames (aim: 60 a second):');
  for (const [query, size] of sources) {
    const [first = '', ...states] = statesOf(query, 1 + 2 * STORM);
    const page = await widgets.open(query, JSON.parse(first), { size });
    await wait(500);
    const ms = await workOf(page, states.slice(0, STORM));
    console.log(`  ${query.padEnd(26)} ${ms.toFixed(1)} ms, ${await framesOf(page, states.slice(STORM))} frames`);
    await page.close();
  }

  console.log('a second at rest (aim: no change; loops only for a glow or a long name), and 100 → 10,000 states:');
  const waiting = [...sources];
  const runEvenings = async () => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [query, size] = next;
      const page = await widgets.open(query, {}, { size });
      // Every clock has run out.
      const states = statesOf(query, 50, Date.now() - 200_000);
      await show(page, JSON.parse(states[0] ?? ''));
      await wait(SETTLE_MS);
      console.log(`  ${query.padEnd(26)} ${await restOf(page)}; ${await leftOver(page, states)}`);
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

function restOf(page: Page): Promise<string> {
  return page.evaluate(async () => {
    let changes = 0;
    const observer = new MutationObserver((records) => {
      changes += records.length;
    });
    observer.observe(document.body, { subtree: true, attributes: true, childList: true, characterData: true });
    await new Promise((resolve) => setTimeout(resolve, 1000));
    observer.disconnect();
    return `${changes} changes, ${document.getAnimations().length} loops`;
  });
}

/** Elements and timers after 100 states and after all, each time once the last motion is over. */
function leftOver(page: Page, states: string[]): Promise<string> {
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
        clearTimeout: (id: number) => timers.delete(id) && clear(id),
      });
      const after = async (count: number) => {
        for (let sent = 0; sent < count; sent++) {
          receive(states[sent % states.length] ?? '');
          if (sent % 100 === 0) await new Promise((resolve) => set(resolve));
        }
        await new Promise((resolve) => set(resolve, settleMs));
        return [document.querySelectorAll('*').length, timers.size];
      };
      const [early, late] = [await after(100), await after(evening - 100)];
      return `elements ${early[0]} → ${late[0]}, timers ${early[1]} → ${late[1]}`;
    },
    [states, EVENING, SETTLE_MS] as const,
  );
}
