/*
 * Checks when rounds end, how they are continued and where their gifts go, on a live whose clock
 * moves only when a test moves it. `pass` lets due timers run on the way, while `sleep` moves the
 * clock without them, as when a timer comes late. Most tests start from `openRoom`, whose first
 * gift opens the session and is left waiting; later counts of waiting gifts and gift ids build on
 * that one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive, type TestLive } from '../testing/open-live.ts';
import { TestTimers } from '../testing/timers.ts';

const SECOND = 1000;

/**
 * Only `hoa` has a Dancer, so `gift()` is scored for `lan` at once, while `gift('keo')` waits to
 * be split.
 */
function openRoom(t: Parameters<typeof openLive>[0]): TestLive & { session: string; gift(giftId?: string): void } {
  const test = openLive(t);
  test.live.rooms.setRoomConfig('phong', { giftDancers: { hoa: 'lan' } });
  const gift = (giftId = 'hoa') => test.live.gifts.simulate('phong', { giftId });
  gift('keo');
  test.timers.pass(SECOND);
  return Object.assign(test, { session: test.live.ledger.sessions.openSessions()[0]?.id ?? '', gift });
}

test('a timed round ends exactly at its deadline, late or early, and after a restart', (t) => {
  const test = openRoom(t);
  const { timers, session } = test;
  // Reads `test.live` anew at each call, so that it also answers for the live that stands after
  // the restart.
  const last = () => test.live.ledger.sessions.lastRound(session);
  const start = timers.now();
  test.live.rounds.startRound('phong', { durationSec: 60 });
  assert.throws(() => test.live.rounds.startRound('phong'), /Vòng trước chưa kết thúc/);
  timers.pass(60 * SECOND);
  assert.equal(last()?.endedAt, start + 60 * SECOND);

  test.live.rounds.startRound('phong', { durationSec: 60 });
  // The timer hasn't run, so the MC's call finds the round still open 30 s past its deadline;
  // `stopRound` takes the earlier of the two times.
  timers.sleep(90 * SECOND);
  test.live.rounds.endRound('phong');
  assert.equal(last()?.endedAt, start + 120 * SECOND, 'the MC was faster than a late timer');
  timers.pass(0);

  const third = timers.now();
  test.live.rounds.startRound('phong', { durationSec: 60 });
  // The callback runs while the service is closed. The hour that passes there must not show in the
  // round: taken up again, it ends 60 s after its start.
  test.restart(() => {
    assert.deepEqual(timers.waits, [], 'a closed service leaves no timer behind');
    timers.sleep(3600 * SECOND);
  });
  assert.equal(last()?.endedAt, third + 60 * SECOND);
});

test('a round ends at its deadline even when nothing could be stored at that time', (t) => {
  const { live, timers, session } = openRoom(t);
  t.mock.method(console, 'error', () => {});
  const start = timers.now();
  live.rounds.startRound('phong', { durationSec: 60 });
  // Refuses every change to a round, so neither the MC nor the timer can end it until the trigger
  // is dropped.
  live.ledger.db.exec(`CREATE TEMP TRIGGER full BEFORE UPDATE ON rounds BEGIN SELECT RAISE(FAIL, 'disk full'); END`);
  assert.throws(() => live.capture.endSession('phong'), /disk full/);
  // The end fails at 60, 65 and 70 s, since each look arms the next before it tries. The one at 75
  // s succeeds and still books the deadline.
  timers.pass(70 * SECOND);
  live.ledger.db.exec('DROP TRIGGER full');
  timers.pass(10 * SECOND);
  assert.equal(live.ledger.sessions.lastRound(session)?.endedAt, start + 60 * SECOND);
  assert.deepEqual(timers.waits, []);
});

test('a round keeps to the clock by which gifts are timed, also when that is set anew', (t) => {
  const real = new TestTimers();
  let ahead = 0;
  const { live } = openLive(t, { timers: { ...real, now: () => real.now() + ahead } });
  live.gifts.simulate('phong', { giftId: 'hoa' });
  const [session] = live.ledger.sessions.openSessions();
  const isRunning = () => live.ledger.sessions.currentRound(session?.id ?? '') !== null;
  live.rounds.startRound('phong', { durationSec: 60 });
  // The clock falls back 30 s, so after 60 real seconds it shows only 30 s of the round.
  ahead = -30 * SECOND;
  real.pass(60 * SECOND);
  assert(isRunning(), 'it has 30 s left');
  real.pass(30 * SECOND);
  assert(!isRunning());
  live.rounds.startRound('phong', { durationSec: 600 });
  // The clock leaps from 30 s behind to 600 s ahead, past the deadline. A single timer for the
  // whole round would still be waiting; the look after 5 s finds it out.
  ahead = 600 * SECOND;
  real.pass(5 * SECOND);
  assert(!isRunning());
});

test('a round goes on with the time it had left, else with the time given', (t) => {
  const { live, timers, gift, session } = openRoom(t);
  assert.throws(() => live.rounds.continueRound('phong'), /Chưa có vòng nào để tiếp tục/);
  const { rounds, ledger } = live;
  const left = () => {
    const { endsAt } = ledger.sessions.currentRound(session)?.config ?? {};
    return typeof endsAt === 'number' ? endsAt - timers.now() : null;
  };
  // Of 60 s, a run of 15 leaves 45, which win over the 10 given. A run of 59.5 leaves less than a
  // second, so the given time counts, and 0 means no deadline.
  const cases: [runMs: number, durationSec: number, leftMs: number | null][] = [
    [15 * SECOND, 10, 45 * SECOND],
    [59.5 * SECOND, 10, 10 * SECOND],
    [59.5 * SECOND, 0, null],
  ];
  for (const [runMs, durationSec, leftMs] of cases) {
    rounds.startRound('phong', { durationSec: 60 });
    timers.pass(runMs);
    rounds.endRound('phong');
    timers.pass(5 * SECOND);
    gift();
    // The gift came 5 s after the end. Continuing the round takes it in, so it's no longer outside
    // and scores 1 there.
    assert.deepEqual(rounds.outsideRound(session)?.records, 1);
    rounds.continueRound('phong', { durationSec });
    assert.equal(left(), leftMs);
    assert.equal(rounds.outsideRound(session), null);
    assert.equal(
      ledger.boards.scoreboard(session, { roundId: ledger.sessions.currentRound(session)?.id })[0]?.total,
      1,
    );
    assert.throws(() => rounds.continueRound('phong'), /Đang có vòng chạy/);
    rounds.endRound('phong');
    timers.pass(SECOND);
  }
  assert.throws(() => rounds.endRound('phong'), /Không có vòng nào đang chạy/);
  // One second over six hours, a negative, a fraction and a string: only whole numbers within the
  // range pass.
  for (const durationSec of [21601, -1, 1.5, '60']) {
    assert.throws(() => rounds.startRound('phong', { durationSec }), /Thời lượng vòng không hợp lệ/);
  }
  assert.throws(() => rounds.startRound('khac'), /Bắt đầu thu quà hoặc gửi quà thử/);
});

test('gifts that wait are split over the Dancers on stage, by the MC or at the end of a round', (t) => {
  const { live, timers, gift, session } = openRoom(t);
  const pending = () => live.ledger.boards.received(session).pendingRecords;
  // Nobody is on stage yet and no one is named, so the gift goes on waiting.
  assert.deepEqual(live.rounds.splitPending('phong', []), { split: 0, roundId: null });
  assert.deepEqual(live.rounds.splitPending('phong', ['lan', 'mai']), { split: 1, roundId: null });
  gift('keo');
  timers.pass(SECOND);
  live.rooms.setRoomConfig('phong', { splitOnEnd: true });
  live.rounds.startRound('phong', { durationSec: 10 });
  gift('keo');
  // From here the session's own members are on stage. The split at the end of a round names nobody
  // else, so without them it would do nothing.
  live.ledger.sessions.updateRules(session, { members: ['mai'] }, { actor: 'mc' });
  timers.pass(10 * SECOND);
  assert.equal(pending(), 1, 'the one from before the round');
  // Gift 1 came from `openRoom` and gift 2 before the round, so 3 is the one that came during it.
  assert.deepEqual(live.ledger.booking.gift(3).allocation?.parts, [{ dancerId: 'mai', weight: 1 }]);

  const start = timers.now() + SECOND;
  timers.pass(SECOND);
  live.rounds.startRound('phong', { durationSec: 60 });
  gift('keo');
  live.rooms.setRoomConfig('phong', { roster: [{ id: 'mai', name: 'Mai' }] });
  // No timer has run, so `endSession` has to close the round itself: at 60 s, not 90, and with its
  // gift split. The one still waiting is gift 2.
  timers.sleep(90 * SECOND);
  live.capture.endSession('phong');
  assert.deepEqual([pending(), live.ledger.sessions.lastRound(session)?.endedAt], [1, start + 60 * SECOND]);
});
