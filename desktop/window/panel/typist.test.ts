/*
 * Types into the settings pages of two rooms faster than the answers come back, and checks that
 * everything typed is saved in the right room. Gifts keep pouring in meanwhile, rounds start in
 * the middle of a number, and rooms are left with a field still focused. One panel is shared by
 * both tests, and the password set beforehand makes one of the rooms ask for it on entry. What a
 * room should hold is computed from its n, so a value saved in the wrong room shows up as a
 * difference.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator } from 'playwright-core';
import type { Studio } from '../../../common/bridge.ts';
import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import { type GameplayGift, SPECIAL_DEFAULTS } from '../../../common/live/sticker-board.ts';
import { openPanel } from '../../../scripts/testing/panel.ts';

declare const studio: Studio;

const PASSWORD = 'mat-khau-dung';
/**
 * With 25 ms between keys, about 20 more keys are typed before an answer arrives, so answers land
 * in the middle of the typing.
 */
const ANSWER_MS = 500;

const panel = await openPanel({ dancers: 4, viewport: { width: 1600, height: 1600 } });
after(panel.close);
const { page, live, members, field, action, saveState } = panel;

interface Visit {
  id: string;
  name: string;
  /** Makes this room's settings differ from the other's. */
  n: 1 | 2;
}
/**
 * The room the panel starts with; its name is read from the page because enter finds rooms by
 * name.
 */
const open: Visit = { id: panel.roomId, name: (await page.textContent('#room-name'))!, n: 1 };
const guarded: Visit = { id: await panel.addRoom('Phòng kín'), name: 'Phòng kín', n: 2 };

/** Key by key, and on to the next control without waiting for anything. */
async function type(control: string | Locator, text: string | number): Promise<void> {
  // Selecting the text first makes the typing replace the old value. The check at the end catches
  // a redraw that swaps the input or takes its focus, after which the remaining keys would be
  // lost.
  const input = typeof control === 'string' ? field(control) : control;
  await input.selectText();
  await page.keyboard.type(String(text), { delay: 25 });
  assert.ok(await input.evaluate((node) => node === document.activeElement), `the focus left ${control}`);
}
const choose = (name: string, value: string | number) => field(name).selectOption(String(value));
const flip = (name: string) => field(name).click();
const press = (name: string, value: string) => field(name).locator(`[data-value="${value}"]`).click();
/**
 * Puts all Dancers in line, then moves one of them up by one place.
 */
const lineUp = async (n: number) => {
  await action('add-all').click();
  await page.click(`[data-dancer="dancer-${n}"] [data-action="up"]`);
};
/**
 * The order that lineUp must lead to, as a swap of neighbours: n = 1 gives 1, 0, 2, 3 and n = 2
 * gives 0, 2, 1, 3.
 */
const orderOf = (n: number) => members.with(n, members[n - 1]!).with(n - 1, members[n]!);

/** For each mode: every setting of its page, what must then be saved, and its round. */
const MODES: {
  mode: 'sticker' | 'duel' | 'solo' | 'multipk' | 'tudo';
  countdown: string;
  fill(n: number): Promise<unknown>;
  saved(n: number): Partial<Record<keyof RoomLiveConfig, object>>;
  start(roomId: string): Promise<unknown>;
  end(roomId: string): Promise<unknown>;
}[] = [
  {
    mode: 'sticker',
    countdown: 'decaySec',
    // The label ends in a space that saved doesn't have, so trimming must happen on the way
    // without disturbing the typing. The count of three teams is set before the fields of team 3
    // are used.
    async fill(n) {
      await choose('columns', 2 + n);
      await type(page.locator('[data-sticker="d:dancer-1"] input'), `Ngôi sao ${n} `);
      await press('scoreDisplay', 'count');
      await flip('decayOn');
      await flip('teamsOn');
      await choose('team-count', 3);
      await choose('teamColumns', n);
      await flip('pkBar');
      await type('team-3-name', `Lửa ${n}`);
      await field('team-3-color').fill(`#00000${n}`);
      await choose('team', `t${n}`);
    },
    // Each part listed is compared whole, so it also names what fill leaves alone, such as the
    // empty layout and the first two teams.
    saved: (n) => ({
      sticker: { columns: 2 + n, scoreDisplay: 'count', labels: { 'dancer-1': `Ngôi sao ${n}` }, layout: [] },
      teams: {
        enabled: true,
        columns: n,
        pkBar: false,
        assign: { 'dancer-3': `t${n}` },
        list: [
          { id: 't1', name: 'Đội 1', color: '#e53950' },
          { id: 't2', name: 'Đội 2', color: '#2989ed' },
          { id: 't3', name: `Lửa ${n}`, color: `#00000${n}` },
        ],
      },
    }),
    start: (roomId) => live.startRound(roomId, 0),
    end: (roomId) => live.endRound(roomId),
  },
  {
    mode: 'duel',
    countdown: 'boutSec',
    // The switch reviveOn is flipped before the streak is typed. It has no key of its own in
    // saved, where just the streak appears.
    async fill(n) {
      await lineUp(n);
      await choose('tiePolicy', 'draw');
      await type('reviveSec', 100 + n);
      await choose('pointMode', 'split');
      await flip('reviveOn');
      await type('reviveStreak', 10 + n);
    },
    saved: (n) => ({
      duel: { order: orderOf(n), tiePolicy: 'draw', pointMode: 'split', reviveStreak: 10 + n, reviveSec: 100 + n },
    }),
    // A duel takes two calls, and the second waits for the first.
    start: (roomId) => live.duel(roomId, 'ready').then(() => live.duel(roomId, 'start')),
    end: (roomId) => live.duel(roomId, 'end'),
  },
  {
    mode: 'solo',
    countdown: 'baseSec',
    // One surviving stage is renamed and one added stage gets a target. The saved list therefore
    // mixes typed values with untouched ones: the target 3000 and the name Lv2.
    async fill(n) {
      await press('submode', 'free');
      await type('feverSec', 100 + n);
      await flip('feverEnabled');
      await flip('feverOverflow');
      await page.locator('[data-action="stage-remove"]').first().click();
      await action('stage-remove').click();
      await type('stage-name', `Đồng ${n}`);
      await action('stage-add').click();
      await type('stage-target', 7000 + n);
    },
    saved: (n) => ({
      solo: {
        submode: 'free',
        feverSec: 100 + n,
        feverEnabled: false,
        feverOverflow: false,
        skin: null,
        stages: [
          { name: `Đồng ${n}`, target: 3000 },
          { name: 'Lv2', target: 7000 + n },
        ],
      },
    }),
    start: (roomId) => live.solo(roomId, 'start', 'dancer-0'),
    end: (roomId) => live.solo(roomId, 'close'),
  },
  {
    mode: 'multipk',
    countdown: 'roundSec',
    async fill(n) {
      await lineUp(n);
      await choose('slots', 3 + n);
      await flip('showParticipants');
      await flip('fog');
    },
    saved: (n) => ({ multipk: { order: orderOf(n), slots: 3 + n, showParticipants: true, fog: true } }),
    start: (roomId) => live.multipk(roomId, 'start'),
    end: (roomId) => live.multipk(roomId, 'close'),
  },
  {
    mode: 'tudo',
    countdown: 'turnSec',
    // The target is switched on before its number is typed, and the long number gives slow answers
    // more time to interfere.
    async fill(n) {
      await lineUp(n);
      await flip('targetOn');
      await type('target', 90_000 + n);
      await choose('onReach', 'stop');
      await choose('rank', 'best');
      await type('rows', 20 + n);
      await flip('showScores');
    },
    saved: (n) => ({
      tudo: {
        order: orderOf(n),
        targetOn: true,
        target: 90_000 + n,
        onReach: 'stop',
        rank: 'best',
        rows: 20 + n,
        showScores: false,
      },
    }),
    start: (roomId) => live.tudo(roomId, 'start', 'dancer-0'),
    end: (roomId) => live.tudo(roomId, 'close'),
  },
];

const LION: GameplayGift = {
  giftId: '6369',
  name: '',
  credit: 'stage',
  durationSec: 0,
  effect: 'vang',
  glow: 'manh',
  show: 'widget',
  look: 'bong',
};
/**
 * Differs from LION in every setting but the id, so a field that was not saved can't go unnoticed.
 */
const lionOf = (n: number) =>
  ({
    ...LION,
    name: `Solo ${n}`,
    durationSec: 40 + n,
    credit: 'none',
    effect: 'lua',
    glow: 'nhe',
    show: 'both',
    look: 'vong',
  }) as const;
const lookOf = (n: number) => ({
  style: 'orbs',
  title: `Tiết mục ${n}`,
  color: `#0000f${n}`,
  panel: false,
  price: false,
  count: false,
});

/** What no round holds. */
async function fillSpecialGifts(n: number): Promise<void> {
  // These fields are filled while a sticker round runs and must be saved without waiting for its
  // end.
  const lion = lionOf(n);
  await type('play-name', lion.name);
  for (const key of ['credit', 'effect', 'glow', 'show', 'look'] as const) await choose(`play-${key}`, lion[key]);
  await type('play-durationSec', lion.durationSec);
  await press('style', 'orbs');
  await type('title', lookOf(n).title);
  await field('color').fill(lookOf(n).color);
  for (const name of ['panel', 'price', 'count']) await flip(name);
}

/**
 * The guarded room asks for its password at every entry, not just the first. Waiting for the
 * dialog to be gone keeps the next keys from landing in it.
 */
async function enter(room: Visit): Promise<void> {
  await panel.openRoom(room.name);
  if (room !== guarded) return;
  await page.fill('dialog[open] [type=password]', PASSWORD);
  await page.keyboard.press('Enter');
  await page.waitForSelector('dialog[open]', { state: 'detached' });
}

/**
 * Sends a gift about every 60 ms for as long as the work goes on, so the page keeps being redrawn
 * under the typist.
 */
async function withGifts(roomId: string, work: () => Promise<void>): Promise<void> {
  let isPouring = true;
  const pouring = (async () => {
    for (; isPouring; await sleep(60)) await live.simulate(roomId, '5655', members);
  })();
  // Runs after a failure too. Returning the loop's promise waits for its last gift, so none
  // arrives once the caller goes on to the next room.
  await work().finally(() => {
    isPouring = false;
    return pouring;
  });
}

/**
 * Compares whole calls as text: the same settings sent twice for a room would make the list longer
 * than its set.
 */
async function nothingWasSentTwice(): Promise<void> {
  const sent = (await panel.calls('setRoom')).map((call) => JSON.stringify(call));
  assert.deepEqual(sent, [...new Set(sent)]);
}

/**
 * Each room is once the one being typed in and once the one entered next, so the change is tested
 * both into and out of the guarded room.
 */
const IN_TURN = [
  [open, guarded],
  [guarded, open],
] as const;

before(async () => {
  // Opened directly and not through enter, because the room has no password yet and no dialog
  // would appear.
  await panel.openRoom(guarded.name);
  await panel.setDancers(guarded.id, panel.dancers);
  // The studio object exists in the page, so this runs there. The version is read right before,
  // since the password call has to name the current one.
  await page.evaluate(
    async ({ id, password }) => {
      const { access } = (await studio.getState()).rooms.find((room) => room.id === id)!;
      await studio.setRoomPassword(id, { password, version: access.version });
    },
    { id: guarded.id, password: PASSWORD },
  );
});

test('a fast typist loses nothing to rounds, gifts, slow answers or a change of room', async () => {
  // Each room gets a preset before anything is typed. Applying it at the end must bring back the
  // duel settings of that moment, which shows that the typing did not leak into the preset.
  const spares = new Map<string, string>();
  for (const { id } of [open, guarded]) {
    await live.setRoom(id, { gameplayGifts: [LION], special: SPECIAL_DEFAULTS });
    spares.set(id, await live.presets(id, 'add', { name: 'Dự phòng', mode: 'duel' }));
  }
  const untouched = (await panel.snapshot()).config.duel;
  await enter(open);
  await panel.slow(ANSWER_MS);
  await panel.calls('setRoom');

  for (const [room, next] of IN_TURN) {
    await withGifts(room.id, async () => {
      // The first pass doesn't wait for any save before it turns to the next page, so saves are
      // still on their way when their page is gone.
      for (const { mode, fill } of MODES) {
        await panel.show(`mode:${mode}`);
        await fill(room.n);
      }
      // The second pass waits for the saves, then types a number and starts the round before that
      // number can have been sent.
      for (const { mode, countdown, start, end } of MODES) {
        await panel.show(`mode:${mode}`);
        await saveState();
        // The round begins in the middle of a number.
        await type(countdown, 300 + room.n);
        await start(room.id);
        // Waits for the notice that the changes are held back until the round is over; the
        // assertion below confirms that the new number is not in the config yet.
        await saveState('Thay đổi của phần chơi chờ hết vòng');
        if (mode === 'sticker') await fillSpecialGifts(room.n);
        assert.notEqual(Reflect.get((await panel.snapshot(room.id)).config[mode], countdown), 300 + room.n);
        await end(room.id);
      }
      // Between rounds, and out of the room before the field is left.
      await page.waitForSelector('[data-field="turnSec"]:enabled');
      await type('turnSec', 400 + room.n);
    });
    await enter(next);
  }

  await nothingWasSentTwice();
  await enter(guarded);
  // Both rooms are read after all the moving about, so a late save that went to the wrong room
  // would be seen as well.
  for (const { id, n } of [open, guarded]) {
    const { config } = await panel.snapshot(id);
    for (const { mode, countdown, saved } of MODES) {
      const expected = saved(n);
      // Tudo expects the number typed last, 401 or 402; the other modes expect 301 or 302. Writing
      // into expected is harmless, as saved builds a new object at each call.
      Object.assign(expected[mode]!, { [countdown]: (mode === 'tudo' ? 400 : 300) + n });
      // Spreading config first means that keys outside expected are compared with themselves,
      // while each expected key must match completely.
      assert.deepEqual(config, { ...config, ...expected });
    }
    assert.deepEqual([config.gameplayGifts, config.special], [[lionOf(n)], lookOf(n)]);
    await live.presets(id, 'apply', { id: spares.get(id)! });
    assert.deepEqual((await panel.snapshot(id)).config.duel, untouched);
  }
});

test('nor does she on the pages of the anchors and of the gift music', async () => {
  // Names such as label occur once per Dancer, so the row has to be part of the selector.
  const own = (dancer: number, name: string) => page.locator(`[data-dancer="dancer-${dancer}"] [data-field="${name}"]`);
  const figuresOf = (n: number) => ({
    top: 90_000 + n,
    mid: 20_000 + n,
    bigMin: 6000 + n,
    minDiamonds: 600 + n,
    cutAfterSec: 10 + n,
  });
  const pages = {
    // Ends with a label on purpose: when this is the last page, that is the field still being
    // typed in as the room is left.
    async anchors(n: number) {
      await type(own(0, 'label'), `Mây ${n}`);
      await type(own(1, 'label'), `Gió ${n} `);
      await own(n, 'idol').focus();
      await own(n, 'idol').selectOption('77');
      await own(0, 'widget-picture').selectOption('dancer');
      await own(n, 'widget-picture').selectOption('tiktok');
      await choose('idol-picture', 'off');
      await choose('idol-name', 'tiktok');
      await flip('idol-auto');
      await type(own(3, 'label'), `Sao ${n}`);
    },
    // The choice 'play' is saved as catchUp: true, and both switches end up false. The last
    // figure, cutAfterSec, is the one left unfinished.
    async 'gift-music'(n: number) {
      await flip('bigLoop');
      await choose('catchUp', 'play');
      await flip('lock');
      for (const [name, value] of Object.entries(figuresOf(n))) await type(name, value);
    },
  };
  await enter(open);
  await panel.slow(ANSWER_MS);
  await panel.calls('setRoom');

  for (const [room, next] of IN_TURN) {
    // Brings in the guest 77, whom the idol select needs as an option before he can be chosen.
    await live.simulate(room.id, '5655', members, { id: '77', nickname: 'Khách' });
    // No call ends this round, so the changes expected below must be saved without waiting for an
    // end.
    await live.startRound(room.id, 0);
    // Each page is the last one once: its room is left with a field still being typed in.
    const names = ['anchors', 'gift-music'] as const;
    await withGifts(room.id, async () => {
      // The open room is left from the gift music, the guarded one from the anchors.
      for (const name of room === open ? names : names.toReversed()) {
        await panel.show(name);
        if (name === 'anchors') await page.waitForSelector('[data-field="idol"]:enabled');
        await pages[name](room.n);
      }
    });
    await enter(next);
  }

  await nothingWasSentTwice();
  await enter(guarded);
  for (const { id, n } of [open, guarded]) {
    const { config } = await panel.snapshot(id);
    // The labels are listed in full, so the one that the first test gave to dancer-1 must have
    // been replaced and no other may remain.
    assert.deepEqual(config, {
      ...config,
      sticker: {
        ...config.sticker,
        labels: { 'dancer-0': `Mây ${n}`, 'dancer-1': `Gió ${n}`, 'dancer-3': `Sao ${n}` },
      },
      receivers: { 77: { dancerId: `dancer-${n}`, nickname: 'Khách' } },
      widgetPictures: { 'dancer-0': { source: 'dancer' }, [`dancer-${n}`]: { source: 'tiktok' } },
      idolLook: { picture: 'off', name: 'tiktok' },
      idolAuto: false,
      giftMusic: { ...config.giftMusic, ...figuresOf(n), bigLoop: false, catchUp: true, lock: false },
    });
  }
});
