/*
 * Plays turns of the free mode on a clock moved by hand, and checks the board, the chase box and
 * who is next. The `turn` helper runs one complete turn and answers its chase box, while `board()`
 * shortens the ranking to an id and a score per row. The first test is about targets and where a
 * board begins, the second about ranks and ties.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { openGameRoom, ROOM } from '../../../testing/game-room.ts';

function openTudo(t: TestContext, settings: object = {}) {
  const room = openGameRoom(t, { tudo: settings });
  const { tudo } = room.formats();
  const view = () => room.view().tudo ?? assert.fail('no board');
  // The gift is addressed to 'dung' whoever performs, so these scores also show that the performer
  // gets it. The clock moves on first, which sets the turns apart in time.
  const turn = (performer: string, points: number) => {
    room.timers.pass(10);
    tudo.tudoStart(ROOM, performer);
    room.gift('dung', points);
    tudo.tudoEnd(ROOM);
    return view().turn?.chase;
  };
  return { room, tudo, view, turn, board: () => view().ranking.map(({ id, score }) => `${id} ${score}`) };
}

test('a turn keeps its target, and ends at the gift or bonus that reaches it where it says so', (t) => {
  const { room, tudo, view, turn, board } = openTudo(t, { order: ['binh', 'la', 'an'], targetOn: true, target: 3 });
  tudo.tudoStart(ROOM, 'binh');
  // Comes too late for the running turn, which started without the stop: it reaches 3, goes on to
  // 4 and ends by its time.
  room.set({ tudo: { onReach: 'stop' } });
  room.gift('an', 3);
  const reachedAt = room.timers.now() - 10;
  room.gift('nobody');
  assert.deepEqual([view().turn?.reachedAt, view().turn?.result, view().ranking[0]?.now], [reachedAt, null, true]);
  room.timers.pass(180_000);
  assert.deepEqual([view().phase, view().turn?.result, view().next?.id], ['after', 'dat', 'an']);
  // Only 'binh' is on the board without this turn, so 'an' starts from place 2. 'la' isn't in the
  // roster, which is why 'an' came next after 'binh'.
  assert.deepEqual(turn('an', 2), { kind: 'target', value: 2, goal: 3, place: 2, startPlace: 2, result: 'fail' });
  assert.deepEqual([view().turn?.result, view().next?.id], ['chua-dat', 'binh']);

  room.timers.pass(10);
  tudo.tudoStart(ROOM, 'chi');
  room.gift('an', 5);
  assert.deepEqual([view().phase, view().turn?.endedAt], ['after', room.timers.now() - 10]);
  // Arrives when the turn has stopped at its target, so 'chi' stays at 5.
  room.gift('an');
  tudo.tudoStart(ROOM, 'dung');
  room.live.gifts.adjust(ROOM, { dancerId: 'dung', points: 3 });
  assert.deepEqual([view().phase, board()], ['after', ['chi 5', 'binh 4', 'dung 3', 'an 2']]);
  assert.throws(() => tudo.tudoEnd(ROOM), /Không có lượt Chế độ tự do đang chạy/);
  tudo.tudoClose(ROOM);
  // A closed board takes its turns with it: the earlier 2 points of 'an' don't return, though the
  // session is the same.
  turn('an', 1);
  assert.deepEqual([view().turns, board()], [1, ['an 1']]);

  // The version before knows the board by the time of its first turn alone.
  const { firstRoundId: _, ...before } = Object(room.live.config.state(ROOM, 'tudoState'));
  room.live.config.setStates(ROOM, { tudoState: before });
  room.restart();
  assert.deepEqual([view().turns, board()], [1, ['an 1']]);
});

test('without a target she chases the one above her; of equal scores the earlier one is ahead', (t) => {
  const { room, view, turn, board } = openTudo(t);
  // In the fourth turn 'an' has 1 + 5 = 6, passes the 5 of 'chi' and now chases 7. In the last one
  // 'chi' also gets to 6, but later, so she stays third and fails.
  const turns: [string, number, kind: string, value: number, goal: number | null, number, number, string][] = [
    ['chi', 5, 'lead', 5, null, 1, 1, 'ok'],
    ['binh', 7, 'lead', 7, 5, 1, 2, 'ok'],
    ['an', 1, 'rank', 1, 5, 3, 3, 'fail'],
    ['an', 5, 'rank', 6, 7, 2, 3, 'ok'],
    ['chi', 1, 'rank', 6, 6, 3, 3, 'fail'],
  ];
  for (const [performer, points, kind, value, goal, place, startPlace, result] of turns) {
    assert.deepEqual(turn(performer, points), { kind, value, goal, place, startPlace, result });
  }
  assert.deepEqual([board(), view().turn?.number, view().next?.id], [['binh 7', 'an 6', 'chi 6'], 5, 'dung']);
  room.set({ tudo: { rank: 'best' } });
  // 'chi' and 'an' both have a best turn of 5. 'chi' made hers in the first turn, 'an' in the
  // fourth.
  assert.deepEqual(board(), ['binh 7', 'chi 5', 'an 5']);

  room.set({ roster: ['an', 'binh', 'dung'].map((id) => ({ id, name: id })) });
  assert.equal(view().next?.id, 'binh', 'who has just performed is on a break: on from the one before her');
});
