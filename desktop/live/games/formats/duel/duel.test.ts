/*
 * Plays whole Duel matches through the game room, with its test timers in place of waiting.
 * `openDuel` opens a match and hands out helpers that play a bout and read pair and board back
 * from the view, so the tests check what is shown and not the stored state. Several tests restart
 * the room or change settings halfway, to prove that a result rests on what was saved with it.
 */
import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { DANCERS, openGameRoom, ROOM } from '../../../testing/game-room.ts';

/**
 * The line-up is an, binh, chi, dung and `__proto__`, so a match opens with an against binh. The
 * last id shows that points are read as own keys: a plain lookup on an empty object would find its
 * prototype.
 */
function openDuel(t: TestContext, settings: object = {}) {
  const room = openGameRoom(t, { duel: { order: DANCERS, ...settings } });
  const { duel } = room.formats();
  const view = () => room.view().duel ?? assert.fail('no Duel');
  const pair = () => [view().defender?.id, view().challenger?.id];
  // Plays one bout to its end. A side with 0 votes gets no gift at all, and the 61 seconds have to
  // outlast the round.
  const bout = (...votes: [defender: number, challenger: number]) => {
    duel.duelStart(ROOM);
    for (const [side, id = ''] of pair().entries()) if (votes[side]) room.gift(id, votes[side]);
    room.timers.pass(61_000);
  };
  const board = () => view().points.map(({ id, points }) => `${id} ${points}`);
  duel.duelReady(ROOM);
  return { room, duel, view, pair, bout, board };
}

test('the winner holds the stage, a draw lines up again, and the match ends with the line', (t) => {
  const { room, duel, view, pair, bout, board } = openDuel(t, { tiePolicy: 'draw' });
  // Each row gives the votes and winner of a bout, then the pair, streak and star after
  // `duelNext`. The draw leaves the streak at 1 and sends chi behind `__proto__`, which is why she
  // returns in the last row.
  const bouts: [votes: [number, number], winner: string, next: string[], streak: number, star: string][] = [
    [[2, 1], 'defender', ['an', 'chi'], 1, 'an'],
    [[1, 1], 'draw', ['an', 'dung'], 1, 'an'],
    [[0, 4], 'challenger', ['dung', '__proto__'], 1, 'dung'],
    [[1, 5], 'challenger', ['__proto__', 'chi'], 1, '__proto__'],
  ];
  for (const [votes, winner, next, streak, star] of bouts) {
    assert.throws(() => duel.duelNext(ROOM), /Chưa có kết quả lượt này/);
    bout(...votes);
    assert.deepEqual([view().winner, Object.values(view().votes), view().reviveAvailable], [winner, votes, false]);
    duel.duelNext(ROOM);
    assert.deepEqual([pair(), view().streak, room.star()], [next, streak, star]);
  }
  bout(1, 0);
  duel.duelNext(ROOM);
  room.restart();
  // The fifth bout empties the line, so the match is done. The streak is 2: one for taking the
  // stage, one for holding it.
  assert.deepEqual([view().phase, view().bout, view().streak, pair()], ['done', 5, 2, ['__proto__', 'chi']]);
  assert.deepEqual(board(), ['__proto__ 6', 'dung 5', 'an 3', 'binh 1', 'chi 1']);
});

test('votes go to the match board by the point mode, also those of a revive', (t) => {
  // The bouts are 3:1 and 1:2, and the revive needs 5. With `split`, an gets 2 + 1.5 + 5 = 8.5.
  // With `defender` she has 4 + 3 = 7, and the votes of a revive are added only if it succeeds: 5
  // make 12, while 4 add nothing.
  const cases: [pointMode: string, reviveVotes: number, winner: string, board: string[]][] = [
    ['own', 4, 'challenger', ['an 8', 'chi 2', 'binh 1']],
    ['split', 5, 'defender', ['an 8.5', 'binh 2', 'chi 1.5']],
    ['defender', 4, 'challenger', ['an 7', 'binh 0', 'chi 0']],
    ['defender', 5, 'defender', ['an 12', 'binh 0', 'chi 0']],
  ];
  for (const [pointMode, votes, winner, expected] of cases) {
    const { room, duel, view, pair, bout, board } = openDuel(t, { pointMode, reviveStreak: 1 });
    bout(3, 1);
    // A revive needs a bout that the challenger has won, and the defender has just won this one.
    assert.throws(() => duel.duelRevive(ROOM, 5), /Lượt này không được hồi sinh/);
    duel.duelNext(ROOM);
    bout(1, 2);
    assert.throws(() => duel.duelRevive(ROOM, 0), /Nhập số phiếu cần để hồi sinh/);
    duel.duelRevive(ROOM, 5);
    room.gift('an', votes);
    assert.deepEqual(
      [view().revive, view().votes],
      [
        { target: 5, votes },
        { defender: 1, challenger: 2 },
      ],
    );
    room.timers.pass(30_000);
    assert.deepEqual([view().winner, view().reviveAvailable, board()], [winner, false, expected], pointMode);
    duel.duelNext(ROOM);
    // A successful revive counts as a win for the defender and takes her streak from 1 to 2.
    // Otherwise chi takes the stage with a streak of 1.
    const holds = winner === 'defender' ? ['an', 'an', 2] : ['chi', 'chi', 1];
    assert.deepEqual([pair()[0], room.star(), view().streak], holds);
  }
});

test('a gift that is assigned after the bout turns its result, until the MC goes on', (t) => {
  const { room, duel, view, pair, bout, board } = openDuel(t, { tiePolicy: 'draw', reviveStreak: 1 });
  const assign = (gift: number | undefined, ...to: string[]) => room.live.gifts.assign(ROOM, gift, to);
  const shown = () => [Object.values(view().votes), view().winner, room.star(), board()];
  bout(3, 1);
  duel.duelNext(ROOM);
  duel.duelStart(ROOM);
  room.gift('an', 5);
  // This gift belongs to no Dancer yet, so it counts for neither side until it is assigned.
  room.gift('nobody', 9);
  const waiting = room.view().recent[0]?.id;
  room.live.rounds.endRound(ROOM);
  const asJudged = [[5, 0], 'defender', 'an', ['an 8', 'binh 1', 'chi 0']];
  assert.deepEqual(shown(), asJudged);

  // Nor does a rule turn it that is another one by now.
  room.set({ duel: { tiePolicy: 'challenger', pointMode: 'defender', reviveStreak: 99 } });
  assign(waiting, 'chi');
  // The rules kept with the bout still apply: `own` gives chi her 9 points, and a streak of 1 is
  // enough for a revive, though the settings now say 99.
  assert.deepEqual(shown(), [[5, 9], 'challenger', 'chi', ['chi 9', 'an 8', 'binh 1']]);
  assert.equal(view().reviveAvailable, true);
  room.restart();
  // Assigned to nobody, the gift leaves the bout again, and the first result returns in full after
  // the restart.
  assign(waiting);
  assert.deepEqual([shown(), view().reviveAvailable], [asJudged, false]);
  room.live.gifts.adjust(ROOM, { dancerId: 'chi', points: 5 });
  assert.deepEqual(shown(), [[5, 5], 'draw', 'an', ['an 8', 'chi 5', 'binh 1']], 'the star of the bout before');

  // The power fails after the gift is booked and before the match is saved.
  const file = join(room.dir, 'live-config.json');
  const before = readFileSync(file);
  assign(waiting, 'chi');
  // Puts the older match file back before the room opens again. The result has to be made anew
  // from the booked gifts: 5 adjusted points and the 9 of the gift make 14.
  room.restart(() => writeFileSync(file, before));
  assert.deepEqual(shown(), [[5, 14], 'challenger', 'chi', ['chi 14', 'an 8', 'binh 1']]);

  // The restart calls for a fresh `duel`; the one from the start of the test belongs to the room
  // before it.
  room.formats().duel.duelNext(ROOM);
  const gone = [pair(), view().streak, board(), room.star()];
  assign(waiting, 'an');
  room.live.gifts.adjust(ROOM, { dancerId: 'an', points: 50 });
  assert.deepEqual(gone, [['chi', 'dung'], 1, ['chi 14', 'an 8', 'binh 1'], 'chi']);
  // Once the MC has gone on, later gifts and adjustments leave pair, streak, points and star as
  // they were.
  assert.deepEqual([pair(), view().streak, board(), room.star()], gone);
});

test('the result of a revive follows the gifts of its bout and its own', (t) => {
  const { room, duel, view, bout, board } = openDuel(t, { pointMode: 'defender', reviveStreak: 1 });
  bout(1, 0);
  duel.duelNext(ROOM);
  duel.duelStart(ROOM);
  room.gift('chi', 2);
  room.gift('nobody', 7);
  const ofBout = room.view().recent[0]?.id;
  room.live.rounds.endRound(ROOM);
  duel.duelRevive(ROOM, 5);
  room.gift('an', 4);
  room.gift('nobody', 3);
  const ofRevive = room.view().recent[0]?.id;
  room.timers.pass(30_000);
  const shown = () => [view().winner, view().revive?.votes, view().revive?.success, room.star(), board()];
  // an has 1 point from the first bout and 2 from the second. Her 4 revive votes miss the 5 and
  // add nothing under `defender`.
  const failed = ['challenger', 4, false, 'chi', ['an 3', 'binh 0', 'chi 0']];
  assert.deepEqual(shown(), failed);
  room.set({ duel: { pointMode: 'own' } });
  room.live.gifts.assign(ROOM, ofRevive, ['an']);
  // 4 + 3 = 7 votes reach the target, so 3 + 7 = 10 points. The switch to `own` has no effect on
  // this result.
  assert.deepEqual(shown(), ['defender', 7, true, 'an', ['an 10', 'binh 0', 'chi 0']]);
  room.live.gifts.assign(ROOM, ofRevive, []);
  assert.deepEqual(shown(), failed);
  room.live.gifts.assign(ROOM, ofBout, ['an']);
  // The bout itself now stands at 7:2, so an wins it although the revive failed: 1 + 9 = 10
  // points.
  assert.deepEqual(shown(), ['defender', 4, false, 'an', ['an 10', 'binh 0', 'chi 0']]);
});

test('who is on break keeps her place in the line and is passed over until she is back', (t) => {
  const { room, duel, pair, view, bout } = openDuel(t);
  const away = (...ids: string[]) =>
    room.set({ roster: DANCERS.filter((id) => !ids.includes(id)).map((id) => ({ id, name: id })), onBreak: ids });
  away('chi');
  bout(1, 0);
  duel.duelNext(ROOM);
  assert.deepEqual(pair(), ['an', 'dung']);
  away('chi', 'dung');
  assert.deepEqual(pair(), ['an', '__proto__'], 'called up already');
  bout(1, 0);
  duel.duelNext(ROOM);
  // Those on break still count as waiting, so the match stays open without a challenger.
  assert.deepEqual([view().phase, pair(), view().queue], ['ready', ['an', undefined], 2], 'they will come back');
  assert.throws(() => duel.duelStart(ROOM), /đang nghỉ/);
  away('dung');
  assert.deepEqual(pair(), ['an', 'chi']);
  away();
  bout(1, 0);
  duel.duelNext(ROOM);
  away('an');
  // Only a challenger is replaced during a break. The defender keeps the stage, and the start is
  // refused until she is back.
  assert.deepEqual(pair(), ['an', 'dung']);
  assert.throws(() => duel.duelStart(ROOM), /đang nghỉ/);
  away();
  bout(1, 0);
  duel.duelNext(ROOM);
  assert.equal(view().phase, 'done');

  duel.duelReady(ROOM);
  bout(1, 0);
  duel.duelNext(ROOM);
  const stay = (...ids: string[]) => room.set({ roster: ids.map((id) => ({ id, name: id })), onBreak: [] });
  stay('an', 'binh');
  assert.equal(view().queue, 0);
  stay(...DANCERS);
  // Removal alone doesn't end a match. Only `duelNext` does, so chi gets her place back.
  assert.deepEqual([view().phase, pair()], ['ready', ['an', 'chi']], 'removed by mistake, and put back');
  bout(1, 0);
  stay('an', 'binh', 'chi');
  duel.duelNext(ROOM);
  assert.equal(view().phase, 'done', 'nobody waits for who has left the room');
});

test('the MC picks a pair between bouts, and ends a bout without a result', (t) => {
  const { room, duel, view, pair, bout } = openDuel(t);
  const pick = (defender: string, challenger: string) => duel.duelPick(ROOM, { defender, challenger });
  assert.throws(() => pick('an', 'an'), /Chọn hai Dancer khác nhau/);
  assert.throws(() => pick('an', 'la'), /không còn trong phòng/);
  pick('dung', 'binh');
  bout(0, 0);
  assert.throws(() => pick('an', 'chi'), /Bấm Lượt tiếp trước/);
  duel.duelNext(ROOM);
  // Without votes the tie went to the defender, so binh is out. an, who had made way for the
  // picked pair, stands first in line.
  assert.deepEqual([pair(), view().queue], [['dung', 'an'], 2], 'who made way is next');
  pick('dung', 'chi');
  assert.equal(view().streak, 1);
  pick('chi', 'dung');
  assert.equal(view().streak, 0);

  room.set({ splitOnEnd: true });
  duel.duelStart(ROOM);
  assert.throws(() => pick('an', 'chi'), /Lượt đang đấu/);
  room.gift('chi');
  room.gift('nobody');
  duel.duelEnd(ROOM);
  const { duel: gone, round, received } = room.view();
  // Ending early drops the match and leaves the unassigned gift pending despite `splitOnEnd`. The
  // star stays with dung, though chi had the only votes.
  assert.deepEqual([gone, round?.endedAt, received.pendingRecords, room.star()], [null, room.timers.now(), 1, 'dung']);
  room.set({ duel: { order: ['an', 'la'] } });
  assert.throws(() => duel.duelReady(ROOM), /ít nhất 2 Dancer/);
  // A picked pair can open a match where the line-up alone can't, and an, the one other Dancer
  // present, waits.
  pick('chi', 'dung');
  assert.deepEqual([pair(), view().queue], [['chi', 'dung'], 1]);
});
