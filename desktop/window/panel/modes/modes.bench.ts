import type { Studio } from '../../../../common/bridge.ts';
import { type CellReference, type GameplayGift, STICKER_CELLS } from '../../../../common/live/sticker-board.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

declare const studio: Studio;
/** The time from now until what this task has set going is drawn and laid out. */
declare function drawTime(start?: number): Promise<number>;

const panel = await openPanel({ dancers: 24, gifts: 1000, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;

function report(what: string, times: number[], aimMs: number): void {
  const sorted = times.toSorted((a, b) => a - b);
  const [median, slowest] = [sorted[sorted.length >> 1]!, sorted.at(-1)!];
  console.log(
    `${what}: ${median.toFixed(1)} ms, slowest of ${times.length} ${slowest.toFixed(1)} (aim: under ${aimMs} ms)`,
  );
}

/** Makes a field hold one text after the other, as keys do. */
function typeInto(selector: string, texts: string[]): Promise<number[]> {
  return page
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
    }, texts);
}
const keysOf = (text: string) => [...text].map((_letter, at) => text.slice(0, at + 1));

const gameplayGifts = Array.from(
  { length: 12 },
  (_, at) => ({ giftId: String(10_100 + at), show: 'both' }) as GameplayGift,
);
const stickers = [
  ...members.map((id) => `d:${id}` as const),
  ...gameplayGifts.map(({ giftId }) => `g:${giftId}` as const),
];
await live.setRoom(roomId, {
  gameplayGifts,
  giftDancers: Object.fromEntries(members.map((id, at) => [10_010 + at, id])),
  sticker: {
    columns: 8,
    layout: stickers.toSpliced(-1, 0, ...Array(STICKER_CELLS - stickers.length).fill('')) as CellReference[],
  },
  teams: { enabled: true },
});
await panel.show('mode:sticker');
await page.waitForSelector('[data-cell="63"].filled');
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

const snapshots = await page.evaluate(
  async ({ id, dancers }) => {
    const times: number[] = [];
    const { snapshot } = studio.live;
    Object.assign(studio.live, {
      snapshot: (room: string) => snapshot(room).finally(() => void drawTime().then((ms) => times.push(ms))),
    });
    for (let gift = 0; times.length < 24; gift += 1) {
      await studio.live.simulate(id, String(10_010 + (gift % 24)), dancers);
      await new Promise((done) => setTimeout(done, 20));
    }
    return times;
  },
  { id: roomId, dancers: members },
);
report('Sticker page, a snapshot', snapshots, 16);
report(
  'Sticker page, a key in a label',
  await typeInto('[data-field="label"]', keysOf('Ngôi sao của buổi tối nay')),
  16,
);
report(
  "Sticker page, a key in a gift's name",
  await typeInto('[data-field="play-name"]', keysOf('Tiết mục đặc biệt')),
  16,
);
await panel.saveState();

const openings: number[] = [];
for (let round = 0; round < 5; round += 1) {
  await page.keyboard.press('Escape');
  openings.push(
    await panel.action('play-pick').evaluate(async (button: HTMLElement) => {
      const start = performance.now();
      button.click();
      while (!document.querySelector('.gift-picker [role="status"]')?.textContent?.includes('/1000')) {
        await new Promise(requestAnimationFrame);
      }
      return drawTime(start);
    }),
  );
}
report('picker of 1,000 gifts, opened', openings, 200);
const query = keysOf('qua tang so 12');
report('picker, a key', await typeInto('[data-field="gift-search"]', [...query, ...query.toReversed(), '']), 50);

await panel.close();
