/*
 * Plays whole Solos in a test room whose clock is moved by hand, and checks the view that results:
 * levels, totals, phases and Fever Time. `openSolo` starts one for 'an' on a ladder of two levels.
 * Its `view()` reads the room anew at each call, so an assertion sees the effect of the gifts,
 * settings and clock moves before it.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { openGameRoom, ROOM } from '../../../testing/game-room.ts';

/**
 * A test's settings are spread after the ladder, so they may replace it.
 */
function openSolo(t: TestContext, settings: object = {}) {
  const stages = [
    { name: 'Lv1', target: 2 },
    { name: 'Lv2', target: 4 },
  ];
  const room = openGameRoom(t, { solo: { stages, ...settings } });
  const { solo } = room.formats();
  solo.soloStart(ROOM, 'an');
  return { room, solo, view: () => room.view().solo ?? assert.fail('no Solo') };
}

test('every gift lifts the performer, and the last level opens a Fever Time with the time that is left', (t) => {
  const { room, solo, view } = openSolo(t);
  const level = () => [view().total, view().stageName, view().nextTarget, view().feverAvailable];
  assert.deepEqual(level(), [0, null, 2, false]);
  // Two points for 'binh' and one for 'nobody' make 3 for 'an', who is on stage. The bonus of 50
  // booked for 'binh' stays out; her own bonus of 1 then makes 4, the final target.
  room.gift('binh', 2);
  room.gift('nobody');
  room.live.gifts.adjust(ROOM, { dancerId: 'binh', points: 50 });
  assert.deepEqual(level(), [3, 'Lv1', 4, false]);
  assert.throws(() => solo.soloFever(ROOM), /Chưa mở được Fever Time/);
  room.live.gifts.adjust(ROOM, { dancerId: 'an', points: 1 });
  assert.deepEqual(level(), [4, 'Lv2', null, true]);
  room.timers.pass(50_160);
  solo.soloFever(ROOM);
  room.gift('chi');
  // The 100 seconds are 30 of Fever Time and the rest of the base round, rounded up to 70.
  assert.deepEqual([view().phase, view().base.score, view().fever?.durationSec], ['fever', 4, 100]);
  assert.deepEqual(level(), [5, 'Lv2', null, false]);
  room.timers.pass(100_000);
  assert.equal(view().phase, 'done');
  solo.soloClose(ROOM);
  assert.throws(() => solo.soloFinish(ROOM), /Chưa có Solo/);
  assert.throws(() => solo.soloStart(ROOM, 'la'), /Chọn Dancer biểu diễn Solo/);
});

test('a gift in the millisecond in which Fever Time begins counts once', (t) => {
  const { room, solo, view } = openSolo(t);
  room.live.gifts.simulate(ROOM, { giftId: 'hoa', units: 4 });
  // The clock stands still since the gift, so the base ends and Fever Time begins in its
  // millisecond. Read in both rounds, it would make 8.
  solo.soloFever(ROOM);
  assert.deepEqual([view().base.score, view().fever?.score, view().total], [4, 0, 4]);
});

test('Fever Time is earned within the base time, and can be started after it', (t) => {
  const { room, solo, view } = openSolo(t);
  room.gift('an', 3);
  room.timers.pass(121_000);
  // Comes after the base has ended, so the total stays at 3, one short of the final target.
  room.gift('an');
  assert.deepEqual([view().phase, view().total, view().feverAvailable], ['after', 3, false]);

  solo.soloStart(ROOM, 'binh');
  const deadline = view().base.endsAt;
  room.gift('an', 4);
  // Her 4 points top the ladder in both cases. Free mode has no final target to reach; with Fever
  // Time off the target is reached but unlocks nothing.
  for (const [settings, finalReached] of [
    [{ submode: 'free' }, false],
    [{ submode: 'stage', feverEnabled: false }, true],
  ] as const) {
    room.set({ solo: settings });
    assert.deepEqual([view().stageName, view().finalReached, view().feverAvailable], ['Lv2', finalReached, false]);
  }
  room.set({ solo: { feverEnabled: true } });
  // The deadline passes before a timer has ended the round, so `soloFever` ends it: as of the
  // deadline, and with no seconds left to add.
  room.timers.sleep(125_000);
  solo.soloFever(ROOM);
  assert.deepEqual([view().base.endedAt, view().fever?.durationSec], [deadline, 30], 'faster than a late timer');
  solo.soloFinish(ROOM);
  assert.deepEqual([view().phase, view().fever?.endedAt], ['done', room.timers.now()]);
});

test('once her time is over she keeps her levels, whatever is set for the next Solo', (t) => {
  const { room, view } = openSolo(t);
  const level = () => [view().stageName, view().finalReached, view().nextTarget];
  room.gift('an', 3);
  room.set({ solo: { stages: [{ name: 'Top', target: 3 }] } });
  assert.deepEqual(level(), ['Top', true, null], 'a running one follows the settings');
  room.timers.pass(121_000);
  // The ladder was saved when the base ended, so neither these settings nor the restart may change
  // her levels.
  room.set({ solo: { submode: 'free', stages: [{ name: 'Next', target: 100 }] } });
  room.restart();
  assert.deepEqual([...level(), view().feverAvailable], ['Top', true, null, true]);
  room.formats().solo.soloFever(ROOM);
  room.formats().solo.soloFinish(ROOM);
  assert.deepEqual(level(), ['Top', true, null]);
  room.formats().solo.soloStart(ROOM, 'binh');
  assert.deepEqual(level(), [null, false, 100]);
  room.formats().solo.soloFinish(ROOM);
  // Here `soloFinish` ended the round early, which must save the ladder just as a timer does.
  room.set({ solo: { stages: [{ name: 'Lv1', target: 1 }] } });
  assert.equal(view().nextTarget, 100, 'ended by the MC');
});
