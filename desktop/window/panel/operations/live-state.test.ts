/*
 * Checks how a snapshot is put into words and decisions for the panel: status lines, missing
 * entries, readiness checks, whether a live or a rehearsal is over, and which mode stays in view.
 * Each test opens its own live service through openRoom, drives it by captures, rounds and
 * tournaments, and takes a new snapshot after each step. The service's clock moves by timers.pass,
 * so the order of gifts, likes and pauses decides the results.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { LiveStatus } from '../../../../common/live/live.ts';
import type { PresetMode } from '../../../../common/live/presets.ts';
import { openLive } from '../../../live/testing/open-live.ts';
import { danceRoom } from '../../testing/rooms.ts';
import type { Snapshot } from '../live-feed.ts';
import { blocker } from '../test-run/test-choices.ts';
import {
  captureStatus,
  goesOn,
  isLiveOver,
  isTestOver,
  liveState,
  missingEntry,
  modeInView,
  readiness,
  strandedModes,
} from './live-state.ts';

/**
 * The tests rely on these two having the ids an and my, which the duel order, the capture's
 * members and the gift settings below name directly.
 */
const present = danceRoom().dancers.slice(0, 2);
/**
 * Every room is known and the clock stands at 0; tests in which time counts replace now by
 * timers.now().
 */
const page = { hasRoom: () => true, now: 0 };

/**
 * Leaves account and key unset on purpose: capture() supplies them, so a test can look at the room
 * both before and after they exist.
 */
function openRoom(t: TestContext) {
  const { live, sources, timers } = openLive(t);
  const roster = present.map(({ id, name, color }) => ({ id, name, color }));
  live.rooms.setRoomConfig('room', { roster, duel: { order: ['an', 'my'] } });
  // The panel's snapshot has these fields beyond what live.snapshot gives. The defaults mean no
  // open widget source and no relay.
  const links = {
    widgetSources: 0,
    widgetRelay: null,
    widgetSync: null,
    widgetCloud: null,
    libraryMode: 'local',
  } as const;
  // Reads the service anew at each call. The spread is shallow, so an override replaces a whole
  // field; whoever wants to change part of the status must merge it first, as told() does below.
  const snapshot = (more: Partial<Snapshot> = {}) => ({ ...live.snapshot('room'), ...links, ...more }) as Snapshot;
  // May be called repeatedly in a test. Each start opens a further source, and the last one is
  // returned for the test to report states and send gifts through.
  const capture = () => {
    live.rooms.setRoomConfig('room', { account: 'lan' });
    live.capture.setKey('khoa-cua-phong');
    live.capture.start('room', { members: ['an', 'my'] });
    return sources.at(-1)!;
  };
  return { live, timers, snapshot, capture };
}

test('the page follows a real capture from its start to its pause', (t) => {
  const { live, snapshot, capture } = openRoom(t);
  // A given status is only laid over the snapshot; the service itself stays in the state it was
  // in.
  const told = (roomId = 'room', status?: Partial<LiveStatus>) => {
    const shown = snapshot(status && { status: { ...snapshot().status, ...status } });
    const { tone, text } = liveState(shown, roomId, page);
    return [tone, text, captureStatus(shown.status, roomId, 0).text];
  };
  const detail = (roomId: string, more: Partial<typeof page>) =>
    liveState(snapshot(), roomId, { ...page, ...more }).detail;
  assert.deepEqual(told(), ['off', 'Chưa thu quà', 'Chưa thu quà']);
  assert.equal(blocker(snapshot(), 'room'), null);
  capture();
  assert.deepEqual(told(), ['wait', 'Đang kết nối tới TikTok…', 'Đang kết nối…']);
  assert.deepEqual(told('other'), ['busy', 'PC đang thu quà cho phòng khác', 'PC đang thu quà cho phòng khác']);
  // Where the collecting room can be opened the advice is to go there; where it is unknown, the
  // next check expects the advice to end the session from here.
  assert.match(detail('other', {}) ?? '', /^Đang thu quà @lan\. Mở phòng đó/);
  assert.match(detail('other', { hasRoom: () => false }) ?? '', /Bấm Kết thúc phiên/);
  // With the clock at 0, a retry at 4600 ms is 4.6 seconds away and is told as 5.
  assert.deepEqual(told('room', { state: 'retrying', retryAt: 4600 }), [
    'error',
    'Mất kết nối · đang thử lại',
    'Mất kết nối. Thử lại sau 5 giây.',
  ]);
  assert.deepEqual(told('room', { state: 'connected' }), [
    'idle',
    'Đang thu quà · chưa có vòng nào chạy',
    'Đang thu quà @lan',
  ]);
  assert.match(blocker(snapshot(), 'room') ?? '', /^PC đang thu quà thật/);
  live.rounds.startRound('room', { durationSec: 0 });
  assert.deepEqual(told('room', { state: 'connected' }).slice(0, 2), ['run', 'Vòng 1 đang chạy']);
  live.capture.stop();
  // The two texts part here: the session is still open, so the page speaks of a pause, while the
  // capture by itself is simply not running.
  assert.deepEqual(told(), ['off', 'Đã tạm dừng thu quà', 'Chưa thu quà']);
  // The session was collected for lan. LAN is the same account whatever its case, mai is another,
  // so only the first goes on with it.
  for (const [account, isSame] of [
    ['LAN', true],
    ['mai', false],
  ] as const) {
    live.rooms.setRoomConfig('room', { account });
    assert.equal(goesOn(snapshot()), isSame);
  }
  // The capture has stopped by now, but its open session alone still blocks a test.
  assert.match(blocker(snapshot(), 'room') ?? '', /^Phòng đang có phiên thu quà thật/);
});

test('three hours without a gift or a like part two lives: the session of the first is to end before the next', (t) => {
  const { live, timers, snapshot, capture } = openRoom(t);
  const pass = (minutes: number) => timers.pass(minutes * 60_000);
  /** Whether the large button ends the session, and what stands beside it. */
  const told = (more?: Partial<Snapshot>) => {
    // Both functions must judge the same moment. The detail is cut to 11 characters, enough to
    // tell the sentences apart without the time that varies.
    const [shown, now] = [snapshot(more), timers.now()];
    return [isLiveOver(shown, 'room', now), liveState(shown, 'room', { ...page, now }).detail?.slice(0, 11)];
  };
  const evening = capture();
  const send = () => evening.send('hoa', { at: timers.now() });
  const offline = (code: number) =>
    evening.report({ state: 'disconnected', code, reason: 'Tài khoản chưa live.', retryInMs: 30_000 });
  offline(4404);
  // Far more than three hours pass, but no gift has come yet, so there is no live that could be
  // over.
  pass(400);
  assert.deepEqual(told(), [false, 'Tài khoản c'], 'collecting has begun long before the live');
  evening.report({ state: 'connected' });
  // Thirteen gifts an hour apart never leave a gap of three hours. The last is already 60 minutes
  // old when the loop ends.
  for (let hour = 0; hour < 13; hour++) {
    send();
    pass(60);
  }
  live.capture.stop();
  // 60 + 12 makes 72 minutes since the last gift, still a pause; the 108 below bring it to exactly
  // 180, which is enough.
  pass(12);
  assert.deepEqual(told(), [false, 'Điểm của ph'], 'a marathon pauses');
  pass(108);
  assert.deepEqual(told(), [true, 'Phiên mở từ']);

  const next = capture();
  next.report({ state: 'connected' });
  // A fresh gift starts the three hours anew, so the same session counts as going on.
  next.send('hoa', { at: timers.now() });
  assert.deepEqual(told(), [false, 'Phiên mở từ'], 'the next live goes on with the last one’s session');
  next.report({ state: 'disconnected', code: 1006, reason: 'Mất kết nối mạng.', retryInMs: 1000 });
  assert.deepEqual(told(), [false, 'Mất kết nối']);
  next.report({ state: 'disconnected', code: 4005, reason: 'Phiên live đã kết thúc.', retryInMs: 30_000 });
  assert.deepEqual(told(), [false, 'Phiên mở từ'], 'TikTok may have dropped it in the middle of a game');
  pass(180);
  assert.deepEqual(told(), [true, 'Phiên mở từ']);
  // A new attempt to connect doesn't bring the session back to life by itself.
  next.report({ state: 'connecting', attempt: 1 });
  assert.deepEqual(told(), [true, 'Phiên mở từ']);
});

test('a quiet live isn’t over: viewers who like keep its session, and a tournament waits for its next evening', (t) => {
  const { live, timers, snapshot, capture } = openRoom(t);
  const told = () => {
    const [shown, now] = [snapshot(), timers.now()];
    return [isLiveOver(shown, 'room', now), liveState(shown, 'room', { ...page, now }).detail?.slice(0, 11)];
  };
  const source = capture();
  source.report({ state: 'connected' });
  source.send('hoa', { at: timers.now() });
  // The only gift is five hours old in the end, so the hourly likes alone must keep the session.
  for (let hour = 0; hour < 5; hour++) {
    timers.pass(3_600_000);
    const like = { user: { userId: 'an' }, likeCount: 1 };
    source.emit('message', { type: 'WebcastLikeMessage', data: like }, timers.now());
  }
  // Kept for the last check: the session has to end at its last sign of life, not when endSession
  // is called more than twenty hours later.
  const lastLikeAt = timers.now();
  live.capture.stop();
  timers.pass(60_000);
  assert.deepEqual(told(), [false, 'Điểm của ph']);
  const { giai, giaiSetups } = live.formats;
  giaiSetups.giaiPaste('room', 'Lan\nMai', true);
  giaiSetups.giaiUseTemplate('room', 'mau-mot-vong');
  giai.giaiStart('room');
  // Well past the three hours, yet the started tournament holds the session; closing it below
  // makes the session over at once, with no further time passing.
  timers.pass(20 * 3_600_000);
  assert.deepEqual(told(), [false, 'Phiên mở từ']);
  giai.giaiClose('room');
  assert.deepEqual(told(), [true, 'Phiên mở từ']);
  live.capture.endSession('room');
  assert.equal(live.ledger.sessions.lastSessionOf('room')?.endedAt, lastLikeAt);
});

test('a tournament that two evenings have passed over no longer keeps its session', (t) => {
  const { live, timers, snapshot, capture } = openRoom(t);
  const hours = (count: number) => timers.pass(count * 3_600_000);
  // A whole live in one instant: one gift, then the pause.
  const evening = () => {
    capture().send('hoa', { at: timers.now() });
    live.capture.stop();
  };
  const isOver = () => isLiveOver(snapshot(), 'room', timers.now());
  const { giai, giaiSetups } = live.formats;
  evening();
  giaiSetups.giaiPaste('room', 'Lan\nMai', true);
  giaiSetups.giaiUseTemplate('room', 'mau-mot-vong');
  giai.giaiStart('room');
  // No live comes between, so even a week doesn't count against the tournament.
  hours(7 * 24);
  assert(!isOver(), 'it goes on in a week');
  // The last turn that is played. Of the two evenings after it, the first is forgiven and the
  // second, 20 hours old, ends the wait.
  giai.giaiTurnStart('room', null);
  giai.giaiTurnEnd('room');
  hours(24);
  evening();
  hours(24);
  assert(!isOver(), 'another live came between');
  evening();
  hours(20);
  assert(isOver());
});

test('a capture that the service has refused is told with its reason, and what to mend', (t) => {
  const { snapshot, capture } = openRoom(t);
  // The entry that each refusal points to, or null where the code names nothing to mend.
  const cases: [code: number, missing: 'account' | 'key' | null][] = [
    [4400, 'account'],
    [4401, 'key'],
    [4403, 'key'],
    [4999, null],
  ];
  for (const [code, missing] of cases) {
    capture().report({ state: 'stopped', code, reason: 'Khóa Euler Stream không hợp lệ.', terminal: true });
    const { tone, text } = liveState(snapshot(), 'room', page);
    assert.deepEqual([tone, text], ['error', 'Đã dừng: Khóa Euler Stream không hợp lệ.']);
    assert.deepEqual([missingEntry(snapshot(), 'room'), missingEntry(snapshot(), 'other')], [missing, null]);
    // capture() has filled in account and key, so if one of them fails here, the refusal is the
    // cause. For the code without an entry the first failure is the Dancers', who have no gifts of
    // their own.
    const wrong = readiness(snapshot(), 'room', present).find(({ passes }) => !passes);
    assert.equal(wrong?.id, missing ?? 'dancers');
  }
  assert.equal(liveState(snapshot(), 'other', page).tone, 'off');
});

test('a tournament that is rehearsed leads on to its next turn, not into the live', (t) => {
  const { live, snapshot } = openRoom(t);
  const { giai, giaiSetups } = live.formats;
  const isOver = (mode: PresetMode = 'giai') => isTestOver(snapshot(), 'room', mode);
  // A simulated gift opens a rehearsal without any capture.
  live.gifts.simulate('room', { giftId: '1' });
  assert(isOver());
  giaiSetups.giaiPaste('room', 'Lan\nMai', true);
  giaiSetups.giaiUseTemplate('room', 'mau-mot-vong');
  giai.giaiStart('room');
  giai.giaiTurnStart('room', null);
  assert(!isOver('free'));
  giai.giaiTurnEnd('room');
  // Between two turns the answer depends on the mode asked for: the tournament still has a way to
  // go, free play has nothing left running.
  assert.deepEqual([isOver(), isOver('free')], [false, true]);
  giai.giaiClose('room');
  assert(isOver());
});

test('before a live every check is listed, during it only what is wrong', (t) => {
  const { live, snapshot, capture } = openRoom(t);
  const listed = (more?: Partial<Snapshot>) => readiness(snapshot(more), 'room', present).map(({ label }) => label);
  // Gift 1 belongs to an alone, which gives the 1/2 and leaves the other Dancer missing.
  live.rooms.setRoomConfig('room', { giftDancers: { 1: 'an' } });
  assert.deepEqual(listed(), [
    'Chưa đặt tài khoản TikTok',
    'Chưa có khóa kết nối',
    '1/2 Dancer có quà riêng · thiếu: Thảo My',
    'Chưa có nguồn widget nào mở (OBS)',
    'Máy chủ widget (LIVE Studio): chưa cài',
  ]);
  capture();
  // Pairing a guest with my counts as much as a gift of her own, so both Dancers are now
  // reachable. The relay is still unset, but during a live that is no longer listed.
  live.rooms.setRoomConfig('room', { receivers: { 77: { dancerId: 'my', nickname: '' } } });
  assert.deepEqual(listed({ widgetSources: 1 }), []);
  const failed = {
    widgetRelay: { url: 'https://a.example', hasKey: true },
    widgetSync: { ok: false, failedAt: 0, message: 'Hết giờ.' },
  } as const;
  // Null and 0 differ: null says that the widgets on the PC don't run, 0 above that they run with
  // no source open.
  assert.deepEqual(listed({ widgetSources: null, ...failed }), [
    'Widget trên PC chưa chạy',
    'Máy chủ widget chưa nhận: Hết giờ.',
  ]);
  const joined = { widgetSources: 1, libraryMode: 'company', widgetSync: failed.widgetSync } as const;
  assert.deepEqual(listed(joined), ['Máy chủ widget chưa nhận: Hết giờ.'], "the company's server needs no setting up");
  // The relay stays set up throughout and only its last result varies: none yet, taken in full, or
  // taken with pictures refused.
  const standing = (widgetSync: Snapshot['widgetSync']) => listed({ widgetSources: 1, ...failed, widgetSync });
  const taken = { ok: true, at: 0, pictures: true, skins: true } as const;
  assert.deepEqual(standing(null), ['Máy chủ widget chưa nhận: Đang chờ gửi lần đầu']);
  assert.deepEqual(standing(taken), []);
  assert.deepEqual(standing({ ...taken, refused: 'Hết chỗ.' }), ['LIVE Studio còn thiếu ảnh: Hết chỗ.']);
});

test('a match stays within reach when its last phần chơi is deleted', (t) => {
  const { live, snapshot, capture } = openRoom(t);
  const having = (...modes: PresetMode[]) => {
    // Filters the list of this snapshot only, as if the other modes' presets had been deleted; the
    // service keeps them.
    const { list, locked } = snapshot().presets;
    return snapshot({ presets: { list: list.filter(({ mode }) => modes.includes(mode)), locked } });
  };
  assert.equal(modeInView(having('solo', 'free'), 'duel'), 'solo');
  capture();
  // The running round is in free mode, so free wins over solo, which was the answer while nothing
  // ran.
  live.rounds.startRound('room', { durationSec: 0 });
  assert.deepEqual(
    [modeInView(having('solo', 'free'), 'sticker'), strandedModes(having('solo', 'free'))],
    ['free', []],
  );
  live.rounds.endRound('room');
  // With a duel made ready and its presets gone, the duel must stay in view and be reported as
  // stranded, or the MC couldn't get back to it.
  live.formats.duel.duelReady('room');
  assert.deepEqual([modeInView(having('solo'), 'duel'), strandedModes(having('solo'))], ['duel', ['duel']]);
});
