import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Language, Studio, StudioLive } from '../../common/bridge.ts';
import type { GiftInfo, TestReceiver } from '../../common/live/live.ts';
import type { RoomLivePatch } from '../../common/live/live-config.ts';
import type { Dancer } from '../../common/room/room.ts';
import { launchApp } from '../../desktop/main/testing/launch-app.ts';
import { fullRoom } from '../../desktop/window/testing/rooms.ts';

declare const studio: Studio;
/** What stands between the page and the live side. */
declare const watched: {
  calls: { name: string; args: unknown[] }[];
  notices: string[];
  delayMs: number;
  failures: Record<string, string>;
  direct: Record<string, (...args: unknown[]) => Promise<unknown>>;
};

type Operations = Omit<StudioLive, 'onEvent' | 'pathsOf'>;

const NAMED_GIFTS: [giftId: string, name: string, diamonds: number, nameEn?: string][] = [
  ['5655', 'Hoa hồng', 1, 'Rose'],
  ['5827', 'Kem ốc quế', 5, 'Ice Cream Cone'],
  ['5879', 'Bánh rán', 30, 'Doughnut'],
  ['6427', 'Vương miện', 99, 'Crown'],
  ['7168', 'Súng bắn tiền', 500, 'Money Gun'],
  ['6369', 'Sư tử', 29_999, 'Lion'],
];

export interface PanelOptions {
  /** How many Dancers the room has, up to 24: `dancer-0` "Ngọc Anh", `dancer-1` "Thảo My", and so on. */
  dancers?: number;
  /** How long TikTok's gift list is. It begins with the named gifts above. */
  gifts?: number;
  config?: RoomLivePatch;
  language?: Language;
  viewport?: { width: number; height: number };
  /** Runs in the page before its own scripts. */
  prepare?: () => void;
}

export type Panel = Awaited<ReturnType<typeof openPanel>>;

/** The real app on a new PC, for the tests, benchmarks and pictures of the live pages. Needs built pages. */
export async function openPanel({
  dancers = 4,
  gifts = 6,
  config,
  language,
  viewport = { width: 1440, height: 900 },
  prepare,
}: PanelOptions = {}) {
  const profileDir = await mkdtemp(join(tmpdir(), 'panel-'));
  await mkdir(join(profileDir, 'live'));
  const list = { gifts: giftList(gifts), account: '', roomId: null, locale: 'vi-VN', fetchedAt: Date.now() };
  await writeFile(join(profileDir, 'live', 'gift-list.json'), JSON.stringify(list));
  if (language) await writeFile(join(profileDir, 'app-preferences.json'), JSON.stringify({ language }));
  const app = await launchApp(profileDir, { program: 'desktop/main/main.ts' });
  const { page } = app;
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.setDefaultTimeout(20_000);
  await page.setViewportSize(viewport);
  await page.waitForFunction(() => document.body.dataset.ready);
  if (prepare) {
    await page.addInitScript(prepare);
    await page.reload();
    await page.waitForFunction(() => document.body.dataset.ready);
  }
  await page.evaluate(watch);

  const direct = (name: string, args: unknown[]) =>
    page.evaluate((call) => watched.direct[call.name]!(...call.args), { name, args });
  /** The live side as the page reaches it, but never slow, failing or counted. */
  const live = new Proxy(
    {},
    {
      get:
        (_live, name: string) =>
        (...args: unknown[]) =>
          direct(name, args),
    },
  ) as Operations;

  const setDancers = (roomId: string, all: readonly Dancer[]) =>
    page.evaluate(
      async ({ id, dancers }) => {
        const { version } = (await studio.getState()).rooms.find((room) => room.id === id)!;
        await studio.api('PATCH', `/api/rooms/${id}`, { version, dancers });
      },
      { id: roomId, dancers: all },
    );
  const roomId = await page.evaluate(async () => (await studio.getState()).rooms[0]!.id);
  const cast = fullRoom()
    .dancers.slice(0, dancers)
    .map((dancer) => ({ ...dancer, lists: { s15: [], s30: [], s60: [], special: [] } }));
  await setDancers(roomId, cast);
  if (config) await live.setRoom(roomId, config);
  const members = cast.map(({ id }) => id);

  return {
    app,
    page,
    profileDir,
    live,
    roomId,
    dancers: cast,
    members,
    setDancers,
    /** Brings up a live page, such as `mode:duel`. */
    async show(name: string) {
      await page.locator(`.st-tab[data-live-page="${name}"]`).dispatchEvent('click');
      await page.waitForSelector(`.live-page[data-live-page="${name}"]`);
    },
    /** A control by its `data-action` or `data-field`; in the topmost dialog while one is open. */
    action: (name: string) => page.locator(`[data-action="${name}"]:visible`).last(),
    field: (name: string) => page.locator(`[data-field="${name}"]:visible`).last(),
    /** Types over what a field holds, and leaves it. */
    async type(name: string, text: string) {
      await page.locator(`[data-field="${name}"]:visible`).last().fill(text);
      await page.keyboard.press('Tab');
    },
    /** Waits until a mode page's save box says this; by default, that auto-save has saved everything. */
    saveState: (text = 'Đã lưu') => page.locator('[data-role="save-state"]', { hasText: text }).waitFor(),
    /** Answers the open question with yes. */
    confirm: () => page.locator('dialog[data-question] footer button').last().click(),
    /** A test gift. The first one opens the room's test session. */
    gift: (giftId: string) => live.simulate(roomId, giftId, members),
    /** Lets test gifts pour in, 50 a second, until the answered function is called. They go to the `guests` in turn. */
    async pour(giftIds: readonly string[], guests: readonly TestReceiver[] = []) {
      const timer = await page.evaluate(
        ({ id, ids, present, to }) => {
          let sent = 0;
          const send = () =>
            watched.direct.simulate?.(id, ids[sent % ids.length], present, to[sent++ % to.length] ?? null);
          return window.setInterval(send, 20);
        },
        { id: roomId, ids: giftIds, present: members, to: guests },
      );
      return () => page.evaluate((pouring) => clearInterval(pouring), timer);
    },
    snapshot: (id = roomId) => live.snapshot(id),
    /** Waits for a notice that holds this text and wasn't waited for yet. */
    async notice(text: string) {
      const take = (wanted: string) => {
        const place = watched.notices.findIndex((notice) => notice.includes(wanted));
        return place >= 0 && watched.notices.splice(0, place + 1);
      };
      await page.waitForFunction(take, text).catch(async () => {
        assert.fail(`No notice "${text}" among ${JSON.stringify(await page.evaluate(() => watched.notices))}`);
      });
    },
    /** The arguments of the page's calls of one operation since the last asking. */
    calls: (name: keyof Operations) =>
      page.evaluate((wanted) => {
        const calls = watched.calls.filter((call) => call.name === wanted);
        watched.calls = watched.calls.filter((call) => call.name !== wanted);
        return calls.map(({ args }) => args);
      }, name),
    /** From now on every answer of the live side takes this long to reach the page. */
    slow: (delayMs: number) => page.evaluate((ms) => void Object.assign(watched, { delayMs: ms }), delayMs),
    /** From now on these operations are refused, each with its message. */
    refuse: (failures: Partial<Record<keyof Operations, string>>) =>
      page.evaluate((given) => void Object.assign(watched, { failures: given }), failures),
    /** Adds an empty room, and answers its id. */
    addRoom: (name: string) =>
      page.evaluate(
        async (given) => (await studio.api<{ id: string }>('POST', '/api/rooms', { name: given })).id,
        name,
      ),
    /** Opens another room as the MC does. The window then shows its sounds. */
    async openRoom(name: string) {
      await page.click('#rooms-trigger');
      await page.locator('#rooms button', { hasText: name }).first().click();
      await page.waitForFunction((wanted) => document.getElementById('room-name')?.textContent === wanted, name);
    },
    /** Raises when a script of the page has failed. */
    async close() {
      await app.quit();
      await rm(profileDir, { recursive: true, force: true, maxRetries: 5 });
      assert.deepEqual(errors, []);
    },
  };
}

function giftList(count: number): GiftInfo[] {
  return Array.from({ length: count }, (_, index) => {
    const [giftId, name, diamonds, nameEn] = NAMED_GIFTS[index] ?? [
      String(10_000 + index),
      `Quà tặng số ${index}`,
      index,
    ];
    return { giftId, name, nameEn, diamonds, imageUrl: `https://p16-webcast.tiktokcdn.com/${giftId}.png` };
  });
}

/** Runs in the page. */
function watch(): void {
  const direct = { ...studio.live } as unknown as typeof watched.direct;
  Object.assign(globalThis, { watched: { calls: [], notices: [], delayMs: 0, failures: {}, direct } });
  for (const [name, operation] of Object.entries(direct)) {
    if (name === 'onEvent') continue;
    const call = async (...args: unknown[]) => {
      watched.calls.push({ name, args });
      const { delayMs, failures } = watched;
      try {
        if (failures[name]) throw new Error(failures[name]);
        return await operation(...args);
      } finally {
        if (delayMs) await new Promise((done) => setTimeout(done, delayMs));
      }
    };
    Object.assign(studio.live, { [name]: call });
  }
  const line = document.getElementById('toast')!;
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes)
      watched.notices.push([...addedNodes].map((node) => node.textContent).join(''));
  }).observe(line, { childList: true });
}
