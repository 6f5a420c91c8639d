import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { show, startWidgets } from '../../scripts/testing/widgets.ts';
import { fullState, SOURCES, soloPack } from './testing/full-state.ts';

/*
 * What each view costs at its fullest, with ten states a second; whether it is still when nothing happens; and whether an
 * evening of states leaves anything behind.
 */

const STATES = 30;
const EVENING = 10_000;
/** The states of an evening repeat after so many. */
const CYCLE = 50;

const PACK = 'view=solo&pack';
const pack = soloPack('pack', 58);
const wanted = process.env.VIEW ?? '';
const sources = Object.entries({ ...SOURCES, [PACK]: [600, 300] as const }).filter(([query]) => query.includes(wanted));

const widgets = await startWidgets();
try {
  console.log('aims: under 4 ms a state, 60 frames a second, no work at rest, nothing left after 10,000 states');
  for (const [query, size] of sources) {
    const now = Date.now();
    const state = (gifts: number, at = now) => ({
      ...fullState(at, gifts, 9000),
      skins: { solo: query === PACK ? pack : null },
    });
    const texts = Array.from({ length: CYCLE }, (_, gifts) => JSON.stringify(state(gifts + 1)));
    const page = await widgets.open(query, state(0), { size });
    await wait(500);
    const { ms, framesPerSec } = await storm(page, texts.slice(0, STATES));
    // Every clock has run out.
    await show(page, { ...state(STATES, now - 200_000), round: null });
    await wait(2200);
    const rest = await restOf(page);
    const left = await leftOver(page, texts);
    console.log(
      `${query.padEnd(26)} ${ms.toFixed(1)} ms a state, ${framesPerSec} frames a second; at rest ${rest}; ${left}`,
    );
    await page.close();
  }
} finally {
  await widgets.close();
}

/** The middle time of drawing a state, from its text to the end of its layout. */
async function storm(page: Page, texts: string[]): Promise<{ ms: number; framesPerSec: number }> {
  const times: number[] = await page.evaluate(`(async (texts) => {
    const times = [];
    let frames = 0;
    const count = () => times.length < texts.length && requestAnimationFrame(count) && frames++;
    const start = performance.now();
    count();
    for (const text of texts) {
      const before = performance.now();
      receive(text);
      document.body.offsetWidth;
      times.push(performance.now() - before);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    return [(1000 * frames) / (performance.now() - start - 100), ...times];
  })(${JSON.stringify(texts)})`);
  const framesPerSec = Math.round(times.shift() ?? 0);
  return { ms: times.sort((a, b) => a - b)[STATES / 2] ?? 0, framesPerSec };
}

async function restOf(page: Page): Promise<string> {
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
async function leftOver(page: Page, texts: string[]): Promise<string> {
  return page.evaluate(`(async (texts) => {
    const { setTimeout: set, clearTimeout: clear } = window;
    const timers = new Set();
    window.setTimeout = (run, ms) => {
      const id = set(() => (timers.delete(id), run()), ms);
      return timers.add(id), id;
    };
    window.clearTimeout = (id) => (timers.delete(id), clear(id));
    const after = async (states) => {
      for (let sent = 0; sent < states; sent++) {
        receive(texts[sent % texts.length]);
        if (sent % 100 === 0) await new Promise((resolve) => set(resolve));
      }
      await new Promise((resolve) => set(resolve, 2200));
      return [document.querySelectorAll('*').length, timers.size];
    };
    const [early, late] = [await after(100), await after(${EVENING - 100})];
    return 'elements ' + early[0] + ' → ' + late[0] + ', timers ' + early[1] + ' → ' + late[1];
  })(${JSON.stringify(texts)})`);
}
