/*
 * Tests the timer, counter, goals, draw and vote through the live services, with a test clock and
 * restarts in between. `openRoom` sets the extras, opens a test session with one simulated gift
 * and gives helpers that send gifts and comments. That first gift is worth one diamond, which the
 * session totals below include. After a restart the tests go through `opened.live`.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { openLive } from '../../testing/open-live.ts';
import { matchVote } from './vote.ts';

/** A room with a test session, and gifts of any viewer. */
function openRoom(t: TestContext, extras: object = {}) {
  const opened = openLive(t);
  opened.live.rooms.setRoomConfig('phong', { extras });
  opened.live.gifts.simulate('phong', { giftId: 'hoa' });
  let messages = 0;
  const send = (userId: string, giftId: string, diamondCount: number, repeatCount = 1) => {
    // A new `msgId` per call, so two equal gifts are still two messages.
    const message = { msgId: `${++messages}`, userId, giftId, giftName: giftId, diamondCount, repeatCount };
    // Looked up at each call, since a test may end the session and open another.
    const sessionId = opened.live.snapshot('phong').session?.id ?? '';
    opened.live.ledger.booking.ingest(sessionId, message, { receivedAt: opened.timers.now() });
  };
  const comment = (userId: string, comment: string) =>
    opened.live.interactions.simulateInteraction('phong', { kind: 'comment', userId, comment });
  // `opened` is handed out beside its own fields because `restart` puts a new `live` into it; a
  // `live` taken out earlier stays the old one.
  return { opened, ...opened, send, comment, view: () => opened.live.widgets.overlayState('phong').extras };
}

test('the timer keeps its time through pauses, additions and a restart', (t) => {
  const { opened, timers, view } = openRoom(t);
  // `start` goes back to the set 300 seconds and drops the added minute. Pausing after 100 leaves
  // 200, and the next 50 seconds cost nothing. 59.6 is rounded to 60, and 9999 is cut to 3600: 260
  // - 60 + 3600 = 3800. Once over, the timer can't be revived by adding or resuming. The total
  // never falls below 1.
  const steps: [waitSec: number, action: string, seconds: number, expected: string][] = [
    [0, 'pause', 0, 'idle 300/300'],
    [0, 'add', 60, 'idle 360/360'],
    [0, 'start', 0, 'running 300/300'],
    [100, 'pause', 0, 'paused 200/300'],
    [50, 'add', 59.6, 'paused 260/360'],
    [0, 'resume', 0, 'running 260/360'],
    [60, 'add', 9999, 'running 3800/3960'],
    [4100, 'add', 60, 'ended 0/4020'],
    [0, 'pause', 0, 'paused 0/4020'],
    [0, 'resume', 0, 'paused 0/4020'],
    [0, 'reset', 0, 'idle 300/300'],
    [0, 'add', -400, 'idle 0/1'],
  ];
  for (const [waitSec, action, seconds, expected] of steps) {
    timers.pass(waitSec * 1000);
    const answer = opened.live.extras.timerAction('phong', action, seconds);
    assert.equal(`${answer.status} ${answer.remainingMs / 1000}/${answer.totalSec}`, expected, action);
    // Restarting after each step proves that the step was saved. The clock stands still meanwhile,
    // so the view must equal the answer.
    opened.restart();
    assert.deepEqual(view().timer, answer);
  }
  assert.throws(() => opened.live.extras.timerAction('phong', 'stop'), /Thao tác hẹn giờ không hợp lệ/);
});

test('counter and goals add up the whole session, whatever round runs', (t) => {
  const { live, timers, send, view } = openRoom(t, {
    giftCounter: { giftIds: ['tim', 'sao'], target: 6 },
    goal: { diamondsTarget: 300, likesTarget: 10_000 },
  });
  send('an', 'tim', 50);
  timers.pass(1000);
  live.rounds.startRound('phong');
  send('an', 'sao', 2, 3);
  live.interactions.simulateInteraction('phong', { kind: 'like', count: 99_999 });
  const { giftCounter, goal } = view();
  // One `tim` and three `sao` make 4 of 6, or 66.7 percent. The `tim` came before the round and
  // still counts.
  assert.deepEqual([giftCounter.value, giftCounter.percent, giftCounter.reached], [4, 66.7, false]);
  // Sorted by count and not by diamonds, so `sao` with 6 diamonds stands before `tim` with 50.
  assert.deepEqual(giftCounter.gifts, [
    { giftId: 'sao', name: 'sao', count: 3, diamonds: 6 },
    { giftId: 'tim', name: 'tim', count: 1, diamonds: 50 },
  ]);
  // 50 + 6 + 1 from the opening gift is 57, which is 19 percent of 300.
  assert.deepEqual(
    goal.items.map(({ key, value, percent, reached }) => [key, value, percent, reached]),
    [
      ['diamonds', 57, 19, false],
      ['likes', 10_000, 100, true],
    ],
  );
  live.rooms.setRoomConfig('phong', { extras: { giftCounter: { giftIds: [], unit: 'diamonds' } } });
  // No chosen ids means that all gifts count. 57 diamonds are far above the target of 6, and the
  // percentage stops at 100.
  assert.deepEqual([view().giftCounter.value, view().giftCounter.percent], [57, 100]);
});

test('a draw takes each gifter of its window once, and the next session starts anew', (t) => {
  const { opened, live, timers, send, view } = openRoom(t, { luckyDraw: { minDiamonds: 10, scope: 'round' } });
  const draw = () => opened.live.extras.luckyDraw('phong').userId;
  send('an', 'tim', 10);
  // No round has started yet, so the scope `round` takes the whole session.
  assert.equal(draw(), 'an');
  send('binh', 'tim', 500);
  timers.pass(1000);
  live.rounds.startRound('phong');
  // Twice 5 diamonds just reach the minimum of 10.
  for (const userId of ['an', 'chi', 'dung']) send(userId, 'tim', 5, 2);
  opened.restart();
  opened.live.rooms.setRoomConfig('phong', { extras: { luckyDraw: { title: 'Son môi' } } });
  // `an` has won already and `binh` gave before the round, which leaves two. Their order is
  // random, hence the sort.
  assert.deepEqual([draw(), draw()].sort(), ['chi', 'dung']);
  opened.live.rooms.setRoomConfig('phong', { extras: { luckyDraw: { title: 'iPhone' } } });
  // A new prize title doesn't bring earlier winners back into the draw.
  assert.throws(draw, /Không có người xem nào đủ điều kiện/);
  opened.restart();
  // The candidates shown are counted over the whole session, so `binh` is among the four. The
  // opening gift is below the minimum.
  assert.deepEqual([view().luckyDraw.winners.length, view().luckyDraw.candidates], [3, 4]);
  assert.deepEqual([view().luckyDraw.title, view().luckyDraw.last], ['iPhone', null], 'the next prize is not won yet');
  opened.live.rooms.setRoomConfig('phong', { extras: { luckyDraw: { title: 'Son môi' } } });
  assert.deepEqual(view().luckyDraw.last, view().luckyDraw.winners[2]);

  opened.live.capture.endSession('phong');
  assert.throws(draw, /Chưa có phiên thu quà để rút thăm/);
  opened.live.gifts.simulate('phong', { giftId: 'hoa' });
  send('an', 'tim', 10);
  // The earlier draw belongs to the ended session, so its winners are gone and `an` can win again.
  assert.deepEqual([view().luckyDraw.last, view().luckyDraw.winners], [null, []]);
  assert.equal(draw(), 'an');
});

test('a comment votes by its beginning, or by a longer keyword anywhere in it', () => {
  const options = ['1', 'ab', '2'].map((keyword) => ({ id: keyword, label: '', keyword }));
  // `2 ab` goes to 2 because the beginning outranks a keyword further on. `10` is not 1, and a
  // keyword of one character counts only at the start. Case and outer spaces don't matter.
  const cases = {
    ' 1 ': '1',
    '1: hay': '1',
    '2 ab': '2',
    'chọn AB nha': 'ab',
    '10': undefined,
    'số 1': undefined,
    '': undefined,
  };
  for (const [comment, id] of Object.entries(cases)) assert.equal(matchVote(options, comment)?.id, id, comment);
});

test('a vote counts a viewer again only after her wait, also across restarts', (t) => {
  const { opened, live, timers, comment, view } = openRoom(t);
  const votes = () => view().voting.options.map(({ votes, percent, leading }) => `${votes} ${percent} ${leading}`);
  assert.throws(() => live.extras.votingAction('phong', 'end'), /Chưa có bình chọn nào/);
  comment('an', '1');
  assert.deepEqual(votes(), ['0 0 false', '0 0 false']);
  live.extras.votingAction('phong', 'start');
  // An id that is also a special property name of objects must be counted and saved like any
  // other.
  comment('__proto__', '1');
  comment('', '1');
  // Before the once-a-second save.
  opened.restart(() => timers.pass(1000));
  comment('an', '2 nha');
  timers.pass(1000);
  opened.restart();
  // Two seconds after her first vote this is still too early, although the program was restarted
  // twice. Three seconds later her vote counts again.
  comment('__proto__', '1');
  assert.deepEqual(votes(), ['1 50 true', '1 50 true']);
  timers.pass(3000);
  comment('__proto__', '2');
  opened.live.extras.votingAction('phong', 'end');
  comment('binh', '1');
  const { voting } = view();
  // The comment after the end is ignored, so the total is 3: one vote is 33.3 percent, two are
  // 66.7.
  assert.deepEqual([votes(), voting.active], [['1 33.3 false', '2 66.7 true'], false]);

  const options = ['Chi', 'Dung', 'Hoa'].map((label) => ({ label, keyword: label }));
  opened.live.rooms.setRoomConfig('phong', { extras: { voting: { title: 'Vòng sau', options } } });
  opened.restart();
  // An ended vote keeps its own title and options until the next `start`, even when the settings
  // have changed.
  assert.deepEqual(view().voting, voting, 'the next names have no votes yet');
  opened.live.extras.votingAction('phong', 'start');
  assert.deepEqual([view().voting.title, votes()], ['Vòng sau', Array(3).fill('0 0 false')]);
});

test('test interactions go into a test session alone', (t) => {
  const { live } = openRoom(t);
  assert.throws(() => live.interactions.simulateInteraction('phong', { kind: 'join' }), /Loại tương tác thử/);
  live.ledger.sessions.openSession({ teamId: 'that', tiktokAccount: 'studio', actor: 'mc' });
  // `that` has a real session and `trong` has none; both must refuse the test like.
  for (const roomId of ['that', 'trong']) {
    assert.throws(() => live.interactions.simulateInteraction(roomId, { kind: 'like' }), /Gửi một quà thử trước/);
  }
});
