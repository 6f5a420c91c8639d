/*
 * Plays Multi-PKs in a simulated room and compares what the MC sees, what the widgets get and who
 * is the PK STAR. Gifts and passing time drive the rounds, and settings are changed between the
 * steps to show what a running or finished PK still takes from them. The steps of a test build on
 * each other: gifts, PK numbers and the star carry over from one to the next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DANCERS, openGameRoom, ROOM } from '../../testing/game-room.ts';

test('the fog hides a PK from the widgets and not from the MC', (t) => {
  // 'la' is not in the roster, so she is passed over and takes no slot.
  const room = openGameRoom(t, { multipk: { order: ['la', ...DANCERS], fog: true } });
  const { multipk } = room.formats();
  const onWidget = () => room.live.widgets.overlayState(ROOM).multipk;
  const told = (view: ReturnType<typeof onWidget>) => [
    ...(view?.slots.map(({ id, votes, participants }) => `${id} ${votes} ${participants}`) ?? []),
    view?.leaderId,
    view?.winnerId,
  ];
  multipk.multipkStart(ROOM);
  // Nobody leads while all have 0 votes.
  assert.equal(room.view().multipk?.leaderId, null);
  room.gift('an');
  room.gift('binh', 2);
  // dung is not on stage: her 9 count for no slot, and binh leads with 2.
  room.gift('dung', 9);
  assert.deepEqual(told(room.view().multipk), ['an 1 1', 'binh 2 1', 'chi 0 0', 'binh', null]);
  multipk.multipkEnd(ROOM);
  assert.deepEqual(told(onWidget()), ['an null null', 'binh null null', 'chi null null', null, null]);
  room.set({ multipk: { showParticipants: true } });
  assert.deepEqual(told(onWidget()), ['an null 1', 'binh null 1', 'chi null 0', null, null]);
  room.set({ multipk: { fog: false } });
  assert.deepEqual(told(onWidget()), ['an 1 1', 'binh 2 1', 'chi 0 0', 'binh', 'binh']);
  assert.throws(() => multipk.multipkEnd(ROOM), /Không có lượt PK nào đang chạy/);
  // Without 'la' two Dancers remain, one too few.
  room.set({ multipk: { order: ['la', 'an', 'chi'] } });
  assert.throws(() => multipk.multipkStart(ROOM), /ít nhất 3 Dancer/);
});

test('gifts that wait go to those who were in the PK, whatever the order is by then', (t) => {
  const room = openGameRoom(t, { multipk: { order: DANCERS }, splitOnEnd: true });
  room.formats().multipk.multipkStart(ROOM);
  room.gift('nobody', 6);
  room.set({ multipk: { order: DANCERS.toReversed() } });
  // The round runs out, and the 6 waiting points are split among the three on stage. With 2 each
  // it is a tie, so nobody wins.
  room.timers.pass(60_000);
  const { slots, winnerId, phase } = room.view().multipk ?? assert.fail();
  assert.deepEqual([slots.map(({ votes }) => votes), phase, winnerId], [[2, 2, 2], 'done', null]);
});

test('the PK STAR is whoever won last, in a PK or in a Duel', (t) => {
  const room = openGameRoom(t, { multipk: { order: DANCERS }, duel: { order: ['dung', 'an'] } });
  const { duel, multipk } = room.formats();
  const play = (...owners: string[]) => {
    multipk.multipkStart(ROOM);
    for (const owner of owners) room.gift(owner);
    multipk.multipkEnd(ROOM);
    room.timers.pass(10);
    return [room.view().multipk?.number, room.star()];
  };
  duel.duelReady(ROOM);
  duel.duelStart(ROOM);
  room.timers.pass(61_000);
  duel.duelNext(ROOM);
  assert.equal(room.star(), 'dung');
  assert.deepEqual(play('binh'), [1, 'binh']);
  // One gift each is a tie, which leaves the star with the winner before. The PK still counts as
  // number 2.
  assert.deepEqual(play('an', 'chi'), [2, 'binh']);
  multipk.multipkClose(ROOM);
  // Closing dropped the saved match, so the numbers start at 1 again.
  assert.deepEqual(play('an'), [1, 'an']);
  multipk.multipkClose(ROOM);
  assert.deepEqual(play('chi'), [1, 'chi']);
  duel.duelPick(ROOM, { defender: 'dung', challenger: 'an' });
  assert.equal(room.star(), 'chi');
});

test('the star of a PK follows its gifts, waits for the fog to lift, and never takes the place of a later one', (t) => {
  const room = openGameRoom(t, { multipk: { order: DANCERS }, duel: { order: ['dung', 'an'] } });
  const { duel, multipk } = room.formats();
  // Reads the waiting gift at the time of the call, so a PK must have been played first.
  const assign = (to: string[]) => room.live.gifts.assign(ROOM, waiting, to);
  const play = (owner: string) => {
    multipk.multipkStart(ROOM);
    room.gift(owner, 5);
    room.gift('nobody', 9);
    multipk.multipkEnd(ROOM);
    return room.view().recent[0]?.id;
  };
  let waiting = play('an');
  assign(['binh']);
  assert.equal(room.star(), 'binh');
  // an now has 5 + 4 = 9, level with the 9 assigned to binh. The star goes back to the one before,
  // and there was none.
  room.live.gifts.adjust(ROOM, { dancerId: 'an', points: 4 });
  assert.equal(room.star(), undefined, 'a tie, and nobody had won before');
  assign([]);
  assert.equal(room.star(), 'an');

  room.set({ multipk: { fog: true } });
  waiting = play('chi');
  // binh wins by 9 to 5, but under the fog the star stays with an.
  assign(['binh']);
  assert.equal(room.star(), 'an');
  room.set({ multipk: { fog: false } });
  assert.equal(room.star(), 'binh');

  duel.duelReady(ROOM);
  duel.duelStart(ROOM);
  room.live.rounds.endRound(ROOM);
  // chi now wins the PK with 5 + 9 = 14, but the Duel's round is later, so its star stays.
  assign(['chi']);
  assert.deepEqual([room.view().multipk?.winnerId, room.star()], ['chi', 'dung']);
});
