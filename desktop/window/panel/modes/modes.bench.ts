/*
 * Times the sticker page and the gift picker in a real panel under a heavy load: 24 Dancers, 1,000
 * gifts and a grid used to its last cell. The steps depend on their order: the room is filled
 * before the page opens, and the picker left open by the last round is the one that is searched.
 */
import { type CellReference, type GameplayGift, STICKER_CELLS } from '../../../../common/live/sticker-board.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { keysOf, panelTimes, reportTimes } from '../../../../scripts/testing/panel-times.ts';

/** Put into the page by `panelTimes`. */
declare function drawTime(start?: number): Promise<number>;

const panel = await openPanel({ dancers: 24, gifts: 1000, viewport: { width: 1920, height: 1080 } });
const { page, live, roomId, members } = panel;

/**
 * The cast is needed because only the id and `show` are filled in.
 */
const gameplayGifts = Array.from(
  { length: 12 },
  (_, at) => ({ giftId: String(10_100 + at), show: 'both' }) as GameplayGift,
);
const stickers = [
  ...members.map((id) => `d:${id}` as const),
  ...gameplayGifts.map(({ giftId }) => `g:${giftId}` as const),
];
// The blanks go in before the last sticker. With 24 members and 12 gifts there are 36 stickers, so
// 28 blanks push the last one into cell 63.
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
// The last cell is filled only once the whole layout has been drawn.
await page.waitForSelector('[data-cell="63"].filled');
const times = await panelTimes(panel);

/**
 * These ids are the keys of `giftDancers`, so every gift poured belongs to a member. The stream
 * ends before the keys are timed.
 */
const stopGifts = await panel.pour(members.map((_id, at) => String(10_010 + at)));
const snapshots = await times.snapshots();
await stopGifts();
reportTimes('Sticker page, a snapshot', snapshots, 16);
reportTimes(
  'Sticker page, a key in a label',
  await times.keys('[data-field="label"]', keysOf('Ngôi sao của buổi tối nay')),
  16,
);
reportTimes(
  "Sticker page, a key in a gift's name",
  await times.keys('[data-field="play-name"]', keysOf('Tiết mục đặc biệt')),
  16,
);
await panel.saveState();

const openings: number[] = [];
for (let round = 0; round < 5; round += 1) {
  // Closes the picker of the round before, so that each opening starts from a closed one.
  await page.keyboard.press('Escape');
  openings.push(
    await panel.action('play-pick').evaluate(async (button: HTMLElement) => {
      // The clock starts inside the page, which keeps the driver's round trip out of the time.
      const start = performance.now();
      button.click();
      while (!document.querySelector('.gift-picker [role="status"]')?.textContent?.includes('/1000')) {
        await new Promise(requestAnimationFrame);
      }
      return drawTime(start);
    }),
  );
}
reportTimes('picker of 1,000 gifts, opened', openings, 200);
/**
 * The entries run forwards, then backwards, and end with an empty one, so the search both narrows
 * and widens.
 */
const query = keysOf('qua tang so 12');
reportTimes('picker, a key', await times.keys('[data-field="gift-search"]', [...query, ...query.toReversed(), '']), 50);

await panel.close();
