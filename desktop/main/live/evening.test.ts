/*
 * Starts the real app on a temporary profile, plays every game through the bridge with simulated
 * gifts, and kills the app twice in mid-game. After a step, the expected state is read in two
 * places: the panel's snapshot, which must be right at once, and the event stream that widgets
 * listen to, which may lag. The games share one room and run one after another, so each is closed
 * before the next one starts. Scores are small on purpose of tracing: one simulated gift adds one
 * vote or point.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { get } from 'node:http';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { Studio } from '../../../common/bridge.ts';
import type { ProfileCardConfig } from '../../../common/live/extras-settings.ts';
import type { WidgetFormatViews } from '../../../common/live/format-views.ts';
import { STAGE_DEFAULTS } from '../../../common/live/game-settings.ts';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import { giftPayload } from '../../live/sources/gift-replay.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

type Shown = WidgetFormatViews & Pick<OverlayState, 'extras'>;

const DANCERS = ['an', 'binh', 'chi', 'dung', 'em'];

/** The app with one widget page listening. */
async function openApp(t: TestContext, profileDir: string) {
  const app = await launchApp(profileDir);
  t.after(() => app.process.kill('SIGKILL'));
  const roomId = await app.page.evaluate(async () => (await studio.getState()).rooms[0]?.id ?? '');
  // evaluate passes a single argument to the page, so name and arguments travel as one tuple. The
  // method is called there without its object, so it must not rely on this.
  const bridge = (name: string, args: unknown[]) =>
    app.page.evaluate(([name, args]) => Reflect.get(studio.live, name)(...args), [name, args] as const);
  const live = new Proxy(
    {},
    {
      // Any property name yields a function that forwards the call, so a misspelled method fails
      // only once the page tries to call it.
      get:
        (_, name: string) =>
        (...args: unknown[]) =>
          bridge(name, args),
    },
  ) as Studio['live'];

  let streamed: OverlayState | undefined;
  // Only data lines that hold an object are parsed, and the newest replaces the one before. The
  // empty error handlers are needed because killing the app cuts this connection, and an error
  // event without a listener would be thrown.
  const stream = get(`${(await live.snapshot(roomId)).overlayUrl}events`, (response) => {
    createInterface({ input: response })
      .on('line', (line) => {
        if (line.startsWith('data: {')) streamed = JSON.parse(line.slice('data: '.length));
      })
      .on('error', () => {});
  }).on('error', () => {});
  t.after(() => stream.destroy());

  /** The panel says so now, and the widgets soon. */
  async function shows(read: (shown: Shown) => unknown, expected: unknown, onWidgets = expected): Promise<void> {
    const snapshot = await live.snapshot(roomId);
    assert(snapshot.session);
    assert.deepEqual(read(snapshot), expected);
    // Polls up to 1000 times, 20 ms apart, so about 20 seconds at least before giving up. The
    // assertion after the loop repeats the comparison to show the difference when time runs out.
    for (let left = 1000; left > 0 && !(streamed && isDeepStrictEqual(read(streamed), onWidgets)); left--)
      await wait(20);
    assert.deepEqual(streamed && read(streamed), onWidgets);
  }
  // The proxy must stay wrapped in an object. Returned bare from an async function, it would
  // answer a lookup of then with a function and be treated as a promise.
  return { app, live, roomId, shows };
}

test('a whole evening is played through the bridge, and a crash in mid-match loses nothing', async (t) => {
  const profileDir = await makeFolder(t);
  let { app, live, roomId, shows } = await openApp(t, profileDir);
  const gifts = async (...owners: string[]) => {
    // A round counts the gifts of its first and its last millisecond too.
    await wait(2);
    for (const owner of owners) await live.simulate(roomId, `qua-${owner}`, DANCERS);
    await wait(2);
  };
  // The error log is read before the kill, while it still belongs to the old process. app, live
  // and shows are replaced because they are bound to that process; gifts reads live at each call
  // and so follows along. roomId is kept, since the same profile must bring back the same room.
  const crash = async () => {
    assert.equal(app.errors(), '');
    await app.kill();
    ({ app, live, shows } = await openApp(t, profileDir));
  };
  // The first profile card picks its face by itself from the match winners: chi after the second
  // bout, an after the revival, em after Multi-PK.
  const star = ({ extras }: Shown) => extras.profileBorder.cards[0]?.name;
  await live.setRoom(roomId, {
    roster: DANCERS.map((id) => ({ id, name: id, color: '' })),
    giftDancers: Object.fromEntries(DANCERS.map((id) => [`qua-${id}`, id])),
    duel: { order: ['an', 'binh', 'chi'], boutSec: 600, reviveStreak: 1, reviveSec: 600 },
    solo: { baseSec: 600, stages: [{ name: 'Sao', target: 2 }] },
    multipk: { order: DANCERS, slots: 5, roundSec: 0, fog: true },
    tudo: { targetOn: true, target: 2, onReach: 'stop' },
    giai: {
      stages: [
        { ...STAGE_DEFAULTS, id: 's1', name: 'Loại', n: 2 },
        { ...STAGE_DEFAULTS, id: 's2', name: 'Chung kết', start: 'carry', n: 1 },
      ],
    },
    extras: {
      profileBorder: { cards: [{ id: 'pkstar01', avatar: { source: 'auto', ref: 'pk' } } as ProfileCardConfig] },
    },
  });
  // This gift comes before any game. It must not leak into a later score: em ends Multi-PK with 2,
  // from the two gifts sent there.
  await gifts('em');

  // join turns a null or undefined winner into an empty string, and trim removes the space this
  // leaves, so a duel without a winner reads "ready an binh 0 0".
  const duel = ({ duel }: Shown) =>
    duel &&
    [duel.phase, duel.defender?.id, duel.challenger?.id, ...Object.values(duel.votes), duel.winner].join(' ').trim();
  await live.duel(roomId, 'ready');
  await shows(duel, 'ready an binh 0 0');
  await live.duel(roomId, 'start');
  await gifts('an', 'an', 'binh');
  await crash();
  await shows(duel, 'bout an binh 2 1');
  await live.endRound(roomId);
  await shows(duel, 'result an binh 2 1 defender');
  await live.duel(roomId, 'next');
  await live.duel(roomId, 'start');
  await gifts('chi');
  await live.endRound(roomId);
  await shows((shown) => [duel(shown), star(shown)], ['result an chi 0 1 challenger', 'chi']);
  await live.duel(roomId, 'revive', 2);
  await gifts('an', 'an');
  // The revival asks for 2 and an receives two gifts. The bout's own votes stay 0 to 1, but the
  // winner turns from challenger to defender, and an's points reach 4: two from the first bout and
  // two from here.
  await shows(({ duel }) => duel?.revive, { target: 2, votes: 2 });
  await assert.rejects(live.startRound(roomId, 0), /Đang chạy Duel/);
  await live.endRound(roomId);
  await live.duel(roomId, 'next');
  await shows(
    (shown) => [duel(shown), shown.duel?.points[0]?.points, star(shown)],
    ['done an chi 0 1 defender', 4, 'an'],
  );
  await live.duel(roomId, 'end');
  await shows(duel, null);

  const solo = ({ solo }: Shown) => solo && [solo.phase, solo.total, solo.stageName, solo.feverAvailable];
  await live.solo(roomId, 'start', 'dung');
  await gifts('an', 'chi');
  // dung performs, yet gifts owned by an and chi count: the total is 2, which reaches the target
  // of the stage Sao and makes fever available. Using fever takes that offer away.
  await shows(solo, ['base', 2, 'Sao', true]);
  await live.solo(roomId, 'fever');
  await gifts('dung');
  await shows(solo, ['fever', 3, 'Sao', false]);
  await live.solo(roomId, 'finish');
  await shows(solo, ['done', 3, 'Sao', false]);
  await live.solo(roomId, 'close');

  const pk = ({ multipk }: Shown) => [multipk?.slots.map(({ votes }) => votes), multipk?.winnerId];
  await live.multipk(roomId, 'start');
  await gifts('em', 'binh', 'em');
  await live.multipk(roomId, 'end');
  // With fog on, the panel sees the votes and the winner while the widgets get five nulls and no
  // winner. Lifting the fog after the end reveals the same result to both.
  await shows(pk, [[0, 1, 0, 0, 2], 'em'], [Array(5).fill(null), null]);
  await live.setRoom(roomId, { multipk: { fog: false } });
  await shows((shown) => [...pk(shown), star(shown)], [[0, 1, 0, 0, 2], 'em', 'em']);
  await live.multipk(roomId, 'close');

  const tudo = ({ tudo }: Shown) => [tudo?.turn?.result, tudo?.ranking.map(({ id, score }) => `${id} ${score}`)];
  await live.tudo(roomId, 'start', 'an');
  await gifts('em');
  await live.tudo(roomId, 'end');
  // em's gift goes to an, whose turn it is. One is short of the target 2, hence chua-dat.
  await shows(tudo, ['chua-dat', ['an 1']]);
  await live.tudo(roomId, 'start', 'binh');
  await gifts('em', 'em');
  await gifts('em');
  // Two gifts reach the target and stop the turn, so the third is not counted and binh stays at 2.
  await shows(tudo, ['dat', ['binh 2', 'an 1']]);
  await live.tudo(roomId, 'close');

  const giai = ({ giai }: Shown) => [
    giai?.phase,
    giai?.ranking.map(({ name, score }) => name + score).join(),
    giai?.ties,
  ];
  await live.giai(roomId, 'paste', { text: 'A\nB\nC' });
  await live.giai(roomId, 'start');
  // Three turns without a cid take A, B and C in order, giving 2, 1 and 1. Two may advance, so B
  // and C tie for the second place, and the publish below settles it by naming c3 and c1.
  for (const owners of [['an', 'an'], ['an'], ['an']]) {
    await live.giai(roomId, 'turn');
    await gifts(...owners);
    await live.giai(roomId, 'end');
  }
  await live.giai(roomId, 'review');
  await shows(giai, ['review', 'A2,B1,C1', ['c2', 'c3']]);
  await live.giai(roomId, 'publish', { ids: ['c3', 'c1'] });
  await live.giai(roomId, 'next');
  await live.giai(roomId, 'turn', { cid: 'c3' });
  await gifts('an');
  await live.giai(roomId, 'adjust', { cid: 'c3', points: 5 });
  await crash();
  // The second stage carries scores over: C has 1 from before, 1 gift and 5 added by hand, which
  // makes 7, and A keeps 2. The crash fell in the middle of C's turn.
  await shows(giai, ['turn', 'C7,A2', []]);
  for (const action of ['end', 'review', 'publish', 'next'] as const) await live.giai(roomId, action);
  await shows(({ giai }) => [giai?.phase, giai?.advanced?.map(({ name }) => name)], ['done', ['C']]);
  await live.giai(roomId, 'close');
  // constructor exists on every plain object, so a bare lookup of actions in a table would find
  // it. It has to be refused like any unknown action.
  await assert.rejects(live.giai(roomId, 'constructor' as 'end'), /Thao tác giải đấu không hợp lệ/);
  await assert.rejects(live.multipk('khong-co', 'close'), /Không tìm thấy phòng đã lưu/);

  await live.extras(roomId, 'voting', { op: 'start' });
  for (const [userId, comment] of Object.entries({ mot: '2', hai: '1', ba: '2' })) {
    await live.extras(roomId, 'simulate', { kind: 'comment', userId, comment });
  }
  await shows(({ extras }) => extras.voting.options.map(({ votes }) => votes), [1, 2]);
  await live.extras(roomId, 'lucky', { op: 'draw' });
  await shows(({ extras }) => extras.luckyDraw.last?.name, 'Khách thử');

  const file = `${roomId}-studio-20260102-203000.jsonl`;
  // Ten gifts of 3 diamonds, each with its own msgId, make the 30 that the solo shows after the
  // replay.
  const recorded = Array.from({ length: 10 }, (_, second) => {
    const payload = giftPayload({ userId: 'xua', giftId: 'qua-an', diamonds: 3, msgId: `m${second}` });
    return `${JSON.stringify({ receivedAt: 1000 * second, type: 'WebcastGiftMessage', payload })}\n`;
  });
  await writeFile(join(profileDir, 'live', 'events', file), recorded.join(''));
  await live.solo(roomId, 'start', 'em');
  await live.test('start', roomId, { kind: 'replay', file, speed: 'instant', members: DANCERS });
  while (await live.test('status')) await wait(20);
  await shows(solo, ['base', 30, 'Sao', true]);
  await app.quit();
  assert.equal(app.errors(), '');
});
