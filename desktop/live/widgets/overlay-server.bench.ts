/*
 * Fills a ledger in a temporary folder, serves it through OverlayServer to nine pages of a real
 * browser, and reports the delay from booking a gift to a page's next frame, then this process's
 * processor time under a steady load. The pages open only after the ledger is full, so neither
 * figure contains the filling.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { figure, median } from '../../../scripts/testing/figures.ts';
import { findChromium } from '../../shell/chromium/find-chromium.ts';
import { LiveService } from '../live-service.ts';
import { OverlayServer } from './overlay-server.ts';

/*
 * The way of a gift from the ledger to the picture of a browser source, and what nine sources cost this process in an
 * evening of 20,000 gifts, while 50 more come each second.
 */

const GIFTS = 20_000;
const SOURCES = ['', 'layout=row', 'view=sticker', 'top=3', 'view=duel', '', 'view=sticker', 'sort=fixed', 'top=5'];
const STORM_SEC = 10;

/** Set in a page before a gift is sent: when the next drawing was shown, in milliseconds since the epoch. */
declare global {
  var shownAt: Promise<number>;
}

const dir = mkdtempSync(join(tmpdir(), 'widgets-'));
const protect = { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => '' };
const live = new LiveService({ dir, protect, fetchImage: async () => Response.error() });
const server = new OverlayServer({ live, token: live.widgets.overlayToken() });
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const ids = Array.from({ length: 24 }, (_, index) => `dancer-${index}`);
  live.rooms.setRoomConfig('phong', {
    roster: ids.map((id) => ({ id, name: `Dancer ${id}` })),
    giftDancers: Object.fromEntries(ids.map((id, index) => [index + 100, id])),
    gameplayGifts: Array.from({ length: 12 }, (_, index) => ({ giftId: index, show: 'both', durationSec: 60 })),
  });
  live.gifts.simulate('phong', { giftId: '100', members: ids });
  const sessionId = live.ledger.sessions.openSessions()[0]?.id ?? '';
  let sent = 0;
  // The default is worked out before sent goes up: gifts 100 to 123 belong to the 24 dancers, 124
  // to 129 to nobody. 7919 shares no factor with 5000, so the senders run through all 5000 viewers
  // before one repeats, and 20,000 gifts give each viewer four.
  const send = (giftId = String(100 + (sent % 30))) => {
    const userId = `viewer-${(++sent * 7919) % 5000}`;
    live.ledger.booking.ingest(sessionId, {
      msgId: String(sent),
      userId,
      nickname: userId,
      giftId,
      diamondCount: sent % 99,
    });
  };
  // SQLite doesn't wait for the disk while the ledger fills. FULL is set again before anything is
  // measured, so the timed gifts bear the cost of real commits.
  live.ledger.db.exec('PRAGMA synchronous = OFF');
  while (sent < GIFTS) send();
  live.ledger.db.exec('PRAGMA synchronous = FULL');

  await server.listen(0);
  const pages = await Promise.all(
    SOURCES.map(async (query) => {
      const page = await browser.newPage({ viewport: { width: 1080, height: 700 } });
      await page.goto(`${server.urlFor('phong')}?${query}`);
      return page;
    }),
  );
  // A page can finish loading before its event stream is open, and a gift sent then could miss it.
  while (server.sources('phong') < SOURCES.length) await wait(20);

  const ways: number[] = [];
  for (const page of pages.slice(0, 3)) {
    for (let gift = 0; gift < 10; gift++) ways.push(await timeGift(page));
  }
  figure("a gift's way to the picture", median(ways), 'ms', { under: 300 }, `at worst ${Math.max(...ways)} ms`);

  const [startedAt, used] = [performance.now(), process.cpuUsage()];
  for (let gift = 0; gift < STORM_SEC * 50; gift++) {
    send();
    // Each wait aims at a time counted from the start, so a slow send doesn't push back the later
    // ones: gift 0 ends at 20 ms, gift 499 at 10,000 ms.
    await wait(Math.max(0, startedAt + 20 * (gift + 1) - performance.now()));
  }
  const { user, system } = process.cpuUsage(used);
  // cpuUsage counts microseconds: 1,500,000 of them are 1500 ms, which over 10,000 ms makes 0.15,
  // shown as 15 %.
  const share = (user + system) / 1000 / (performance.now() - startedAt);
  figure('nine sources, 50 gifts a second, share of a core', 100 * share, '%', { under: 25 });

  // The observer must be in place before the gift is sent, or a quick change would go unseen. Both
  // times come from the clock of the same machine, so they can be subtracted.
  async function timeGift(page: Page): Promise<number> {
    await page.evaluate(() => {
      globalThis.shownAt = new Promise((resolve) => {
        const observer = new MutationObserver(() => requestAnimationFrame(() => resolve(Date.now())));
        observer.observe(document.body, { childList: true, subtree: true });
      });
    });
    const sentAt = Date.now();
    send();
    return (await page.evaluate(() => shownAt)) - sentAt;
  }
} finally {
  await browser.close();
  await server.close();
  live.close();
  rmSync(dir, { recursive: true });
}
