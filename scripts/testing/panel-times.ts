import type { Studio } from '../../common/bridge.ts';
import { figure, median, round } from './figures.ts';
import type { Panel } from './panel.ts';

declare const studio: Studio;
/** In the page: the time from `start` until what this task has set going is drawn and laid out. */
declare function drawTime(start?: number): Promise<number>;

/** Measures how long the live page in view takes to follow what happens. All times are milliseconds. */
export async function panelTimes({ page }: Panel) {
  await page.evaluate(() =>
    Object.assign(globalThis, {
      async drawTime(start = performance.now()) {
        // Views are drawn in microtasks, some of which plan others.
        for (let turn = 0; turn < 50; turn += 1) await undefined;
        document.body.getBoundingClientRect();
        return performance.now() - start;
      },
    }),
  );
  return {
    /** The next 24 snapshots, from their arrival on. Gifts must keep them coming. */
    snapshots: () =>
      page.evaluate(async () => {
        const times: number[] = [];
        const { snapshot } = studio.live;
        Object.assign(studio.live, {
          snapshot: (room: string) => snapshot(room).finally(() => void drawTime().then((ms) => times.push(ms))),
        });
        while (times.length < 24) await new Promise((done) => setTimeout(done, 100));
        Object.assign(studio.live, { snapshot });
        return times;
      }),
    /** Makes a field hold one text after the other, as keys do. */
    keys: (selector: string, texts: readonly string[]) =>
      page
        .locator(selector)
        .first()
        .evaluate(async (input: HTMLInputElement, all) => {
          const times: number[] = [];
          input.focus();
          for (const text of all) {
            await new Promise((done) => setTimeout(done, 100));
            const start = performance.now();
            input.value = text;
            input.dispatchEvent(new Event('input', { bubbles: true }));
            times.push(await drawTime(start));
          }
          input.blur();
          return times;
        }, texts),
  };
}

/** What a field holds after each key of a text. */
export function keysOf(text: string): string[] {
  return [...text].map((_letter, at) => text.slice(0, at + 1));
}

export function reportTimes(what: string, times: readonly number[], aimMs: number): void {
  figure(what, median(times), 'ms', { under: aimMs }, `slowest of ${times.length} ${round(Math.max(...times))}`);
}
