/*
 * Measures the relay with two processes made from the same module. Started without an argument, it
 * measures, and forks itself with a folder as the argument to become the server. The two talk by
 * messages: first the server's address, then its processor time whenever asked. The delay of
 * single gifts is timed first, before the load of many rooms begins.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { get } from 'node:http';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import type { WidgetPushPayload, WidgetPushReply } from '../../../common/live/widget-push.ts';
import { figure, median } from '../../../scripts/testing/figures.ts';
import { startServer } from '../../../server/start-server.ts';
import { newFolder, TOKEN } from '../../../server/testing/serve.ts';
import { LiveService } from '../../live/live-service.ts';
import { testProtect } from '../../live/testing/open-live.ts';
import { until } from '../../live/testing/until.ts';
import { findChromium } from '../../shell/chromium/find-chromium.ts';
import { ServerClient } from '../connection/server-client.ts';

/*
 * The way of a gift to a page behind the company's relay, and what the rooms of a large company cost that server. It runs
 * in a process of its own, so that the work of its PCs and pages doesn't count.
 */

const [ROOMS, STREAMS, PUSHES_PER_SEC, LOAD_SEC] = [50, 9, 3, 10];

const [serverDir] = process.argv.slice(2);
if (serverDir) {
  const { url } = await startServer({ dataDir: serverDir, token: TOKEN });
  // Whatever the message says, the answer is the processor time used since the process started, in
  // microseconds.
  process.on('message', () => process.send?.(process.cpuUsage()));
  // Sent once the server is up, so the parent can take the first message as both the address and
  // the sign to begin.
  process.send?.(url);
} else {
  await measure();
}

async function measure(): Promise<void> {
  const dir = await newFolder();
  const server = fork(import.meta.filename, [join(dir, 'server')]);
  const [serverUrl] = await once(server, 'message');
  const client = new ServerClient({ serverUrl, token: TOKEN });
  const push = (roomId: string, payload: WidgetPushPayload) =>
    client.request<WidgetPushReply>('PUT', `/api/live/widget/${roomId}`, payload);
  // Takes the next message as its answer, so two of these calls must not overlap. Microseconds
  // divided by 1000 give milliseconds.
  const serverCpuMs = async () => {
    server.send('cpu');
    const [{ user, system }] = await once(server, 'message');
    return (user + system) / 1000;
  };

  const live = new LiveService({ dir: join(dir, 'live'), protect: testProtect });
  try {
    const ids = Array.from({ length: 24 }, (_, index) => `dancer-${index}`);
    // Gifts 100 to 123 belong to the 24 dancers in order, so gift 100 goes to dancer-0. The
    // gameplay gifts use 0 to 11 and don't collide with them.
    live.rooms.setRoomConfig('phong', {
      roster: ids.map((id) => ({ id, name: `Dancer ${id}` })),
      giftDancers: Object.fromEntries(ids.map((id, index) => [index + 100, id])),
      gameplayGifts: Array.from({ length: 12 }, (_, index) => ({ giftId: index, show: 'both', durationSec: 60 })),
    });
    live.push.startWidgetUplink({ hasServer: () => true, pushWidget: push, pushPicture: async () => null });
    await timeGifts(live, () => live.gifts.simulate('phong', { giftId: '100', members: ids }));

    // An address that isn't TikTok's is looked at with every push, and never asked.
    const gifts = Array.from({ length: 300 }, (_, id) => [id, `https://pictures.example/${'x'.repeat(120)}`]);
    // Every room sends this same payload. Its 300 addresses of 145 characters alone make up about
    // 42 KiB.
    const payload = {
      state: live.widgets.overlayState('phong'),
      iconUrls: Object.fromEntries(gifts),
      pc: '',
      hasSession: false,
    };
    const rooms = Array.from({ length: ROOMS }, (_, index) => `room-${index}`);
    for (const roomId of rooms) {
      // The first push comes before the streams, because its reply holds the address that they
      // connect to.
      const { widgetUrl } = await push(roomId, payload);
      for (let count = 0; count < STREAMS; count++)
        get(`${widgetUrl}events`, (page) => page.resume()).on('error', () => {});
    }
    await wait(500);
    // Read after the streams had time to open, so that setting them up isn't counted as load.
    const [startedAt, usedMs] = [performance.now(), await serverCpuMs()];
    const keepPushing = async (roomId: string, index: number) => {
      for (let turn = 0; turn < LOAD_SEC * PUSHES_PER_SEC; turn++) {
        // Waits for a fixed point in time, so a slow push doesn't delay the later ones, and
        // spreads the rooms over each interval. Room 25 at turn 3 is due after (3 + 0.5) * 1000 /
        // 3, about 1167 ms. If that has passed, it pushes at once.
        await wait(Math.max(0, startedAt + ((turn + index / ROOMS) * 1000) / PUSHES_PER_SEC - performance.now()));
        await push(roomId, payload);
      }
    };
    await Promise.all(rooms.map(keepPushing));
    // Processor time over elapsed time: 2000 ms used within 10,000 ms would be 0.2, a fifth of one
    // core.
    const share = ((await serverCpuMs()) - usedMs) / (performance.now() - startedAt);
    const size = Math.round(JSON.stringify(payload).length / 1024);
    figure(`${ROOMS} rooms push ${size} KiB to nine streams each, share of a core`, 100 * share, '%', { under: 50 });
  } finally {
    live.close();
    server.kill();
    // The folder is removed only after the server has ended, as its data lies in there.
    await once(server, 'exit');
    await rm(dir, { recursive: true });
  }
}

async function timeGifts(live: LiveService, sendGift: () => void): Promise<void> {
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const link = () => live.push.choice.widgetUrl('phong') ?? '';
    // The link isn't known until the first push has been answered.
    await until(link);
    const page = await browser.newPage();
    await page.goto(link());
    await wait(1000);
    const ways: number[] = [];
    for (let total = 1; total <= 21; total++) {
      // Gives false until the score is exactly the expected one, and then the page's own time,
      // which as a number above zero ends the wait. Browser and bench share the PC's clock, so the
      // two times can be subtracted.
      const isShown = (text: string) => document.querySelector('.points')?.textContent === text && Date.now();
      const shownAt = page.waitForFunction(isShown, String(total));
      // Lets the page begin watching before the gift is sent, so that the start of the watch isn't
      // measured.
      await wait(100);
      const sentAt = Date.now();
      sendGift();
      ways.push(Number(await (await shownAt).jsonValue()) - sentAt);
    }
    figure("a gift's way through the relay", median(ways), 'ms', { under: 400 }, `at worst ${Math.max(...ways)} ms`);
  } finally {
    await browser.close();
  }
}
