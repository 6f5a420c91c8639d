/*
 * Checks how raw gift messages become booked gifts, by sending them into ledgers in memory and
 * looking at the outcome, the units and the credits. A helper opens a ledger with one session and
 * fills in what a message leaves out, so each test spells out only the fields it is about. The
 * tests go from combos, within a session and across restarts, to duplicates, announcements, viewer
 * bindings and bookings that fail.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';
import type { NormalizedGift } from './normalised-gift.ts';

const actor = 'mc';

/** A ledger in memory with one open session, and a short way to send it gifts. */
function openLedger(rules: object = {}) {
  const ledger = new GiftLedger(':memory:');
  const session = ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor, at: 0 });
  let messages = 0;
  const send = (message: object, receivedAt = 1000) => {
    // The message is spread last, so it can replace any default, even the running id that
    // otherwise makes each message a new one.
    const raw = { userId: 'viewer', giftId: 'rose', diamondCount: 5, msgId: `m${++messages}`, ...message };
    return ledger.booking.ingest(session, raw, { receivedAt });
  };
  const book = (message: object, receivedAt?: number) => {
    const result = send(message, receivedAt);
    assert(result.outcome === 'counted', result.outcome);
    return result.gift;
  };
  return { ledger, session, send, book };
}

test('a combo counts only what it has grown by', () => {
  const step = (repeatCount: number, message: Partial<NormalizedGift> = {}) => ({
    giftType: 1,
    repeatCount,
    ...message,
  });
  const end = { repeatEnd: true };
  const group = { groupId: 'g1' };
  // A message carries the combo's running count; the second list has the units it adds. Counts of
  // 1, 2 and 3 add 1 each, and the end at 3 adds nothing. A group id of `0` behaves as no group.
  // Of the three ends 4, 5 and 2, the 5 exceeds the finished 4 and counts in full as a new combo,
  // while the 2 is taken for an old end.
  const cases: [steps: object[], units: number[]][] = [
    // Without a group a new start begins the combo again; its end sent twice doesn't.
    [
      [step(1), step(2), step(3), step(3, end), step(3, end), step(1)],
      [1, 1, 1, 0, 0, 1],
    ],
    [
      [step(2, { groupId: '0', ...end }), step(1, { groupId: '0' }), step(2, { groupId: '0' })],
      [2, 1, 1],
    ],
    // A finished group never starts again.
    [
      [step(1, group), step(3, group), step(3, { ...group, ...end }), step(1, group), step(9, group)],
      [1, 2, 0, 0, 0],
    ],
    // Messages that overtake each other.
    [
      [step(1), step(3), step(2), step(4)],
      [1, 2, 0, 1],
    ],
    [
      [step(4, end), step(5, end), step(2, end)],
      [4, 5, 0],
    ],
    // Two viewers' combos of one gift, and a gift that is no combo.
    [
      [step(2), step(2, { userId: 'other' }), { repeatCount: 5 }, { repeatCount: 5 }],
      [2, 2, 5, 5],
    ],
  ];
  for (const [steps, units] of cases) {
    const { ledger, session, send } = openLedger();
    const results = steps.map((message) => send(message));
    assert.deepEqual(
      results.map((result) => (result.outcome === 'counted' ? result.gift.units : 0)),
      units,
      JSON.stringify(steps),
    );
    assert(results.every(({ outcome }) => outcome === 'counted' || outcome === 'combo-repeat'));
    // Messages that add no units are stored too, so that one sent again is recognised by its id.
    assert.equal(
      ledger.db.prepare('SELECT COUNT(*) AS events FROM raw_events WHERE session_id = ?').get(session)?.events,
      steps.length,
    );
  }
});

test('a session that is ended and started anew on air goes on with the combos of the last ones', () => {
  const { ledger } = openLedger();
  let at = 1000;
  const booked = (team: string, messages: object[], simulated = false) => {
    // A clock that is set back between two sessions mustn't hide the one before.
    const session = ledger.sessions.openSession({ teamId: team, tiktokAccount: 'studio', simulated, actor, at: at-- });
    const results = messages.map((message) =>
      ledger.booking.ingest(session, { userId: 'viewer', giftId: 'rose', ...message }),
    );
    ledger.sessions.endSession(session, { actor });
    return results.map((result) => (result.outcome === 'counted' ? result.gift.units : 0));
  };
  const combo = (repeatCount: number, change: object = {}) => {
    return { msgId: `g${repeatCount}`, giftType: 1, groupId: 'g', repeatCount, ...change };
  };
  const single = { msgId: 'once', repeatCount: 2 };
  const ungrouped = combo(4, { msgId: 'u4', groupId: '0' });
  assert.deepEqual(booked('live', [combo(5), single, ungrouped]), [5, 2, 4]);
  assert.deepEqual(booked('live', []), []);
  // The session just before is empty, so the running count of 5 has to come from the one before
  // it, and 9 adds 4. The ids `once` and `g5` are known from there as well. The combo without a
  // group counts its full 4 again, since its key can't tell it from a new one.
  const goesOn = [
    single,
    combo(5),
    combo(9),
    combo(9, { msgId: 'end', repeatEnd: true }),
    { ...ungrouped, msgId: 'u' },
  ];
  assert.deepEqual(booked('live', goesOn), [0, 0, 4, 0, 4]);
  assert.deepEqual(booked('live', [combo(10)]), [0]);
  // Simulated sessions don't go on from each other: the same messages count in full both times.
  for (const _time of [1, 2]) assert.deepEqual(booked('live.thu', [combo(5), single], true), [5, 2]);
  assert.deepEqual(booked('other', [single]), [2]);
  // The earlier sessions were ended without a time being passed, so the gap is set from the real
  // clock: 50 minutes on is still the same live, 61 minutes no longer.
  at = Date.now() + 50 * 60_000;
  assert.deepEqual(booked('live', [combo(5), single]), [0, 0]);
  at = Date.now() + 61 * 60_000;
  assert.deepEqual(booked('live', [combo(5), single]), [5, 2], 'a live of its own');
});

test('a gift is booked once, announced after its commit, and reads back as announced', () => {
  const { ledger, session, send } = openLedger({ giftPoints: { rose: 0 } });
  const events: unknown[] = [];
  ledger.on('gift', ({ gift, simulated, allocation }) => {
    events.push(['gift', gift.id, simulated, allocation]);
    assert.deepEqual(ledger.booking.gift(gift.id), gift);
  });
  ledger.on('changed', ({ sessionId }) => events.push(['changed', sessionId]));

  // A message id sent twice, and a message without one that comes again after a reconnection.
  const emoji = { msgId: 'once', nickname: `${'a'.repeat(119)}🌹` };
  // The nickname has 121 UTF-16 units. A cut after 120 would halve the rose, and half a surrogate
  // pair doesn't survive storage as UTF-8, so the listener's comparison would fail.
  assert.deepEqual(
    [send(emoji), send(emoji)].map(({ outcome }) => outcome),
    ['counted', 'duplicate'],
  );
  // Plain objects inherit a `constructor`, so a lookup of this gift's points that ignores
  // ownership would find a function. The 5 points expected below are its diamonds.
  const nameless = { msgId: '', createTime: '1700000000000', repeatCount: 2, giftId: 'constructor' };
  assert.deepEqual(
    [send(nameless), send(nameless)].map(({ outcome }) => outcome),
    ['counted', 'duplicate'],
  );
  assert.equal(send({ giftId: '' }).outcome, 'invalid');

  assert.deepEqual(events, [
    ['gift', 1, false, null],
    ['changed', session],
    ['gift', 2, false, null],
    ['changed', session],
  ]);
  assert.deepEqual([ledger.booking.gift(1).pointsEach, ledger.booking.gift(2).pointsEach], [0, 5]);

  ledger.once('changed', () => {
    throw new Error('a listener failed');
  });
  // Listeners run after the commit: the error reaches the caller, but gift 3 is booked all the
  // same.
  assert.throws(() => send({}), /listener/);
  assert.equal(ledger.booking.gift(3).userId, 'viewer');
  assert.throws(() => ledger.booking.gift(4), { code: 'GIFT_LEDGER_STATE', message: 'Không tìm thấy bản ghi quà.' });
});

test("a Dancer's own gift binds its viewer to her from then on", () => {
  const { ledger, session, book } = openLedger({ giftDancers: { rose: 'lan', lily: 'mai' } });
  const credited = (message: object, at: number) => {
    const { allocation } = book(message, at);
    return allocation && [allocation.rule, ...allocation.parts.map((part) => part.dancerId)];
  };
  assert.equal(credited({ giftId: 'heart' }, 100), null);
  // This gift binds the viewer to `lan` from 200 on, that time included, so the heart at 220
  // follows her. The lily does the same for `mai` from 300.
  assert.deepEqual(credited({ giftId: 'rose' }, 200), ['gift-map', 'lan']);
  assert.deepEqual(credited({ giftId: 'rose' }, 210), ['gift-map', 'lan']);
  assert.deepEqual(credited({ giftId: 'heart' }, 220), ['viewer', 'lan']);
  assert.deepEqual(credited({ giftId: 'lily' }, 300), ['gift-map', 'mai']);
  assert.deepEqual(
    [199, 299, 300].map((at) => ledger.booking.boundDancer(session, 'viewer', at)),
    [null, 'lan', 'mai'],
  );

  ledger.sessions.updateRules(session, { autoBind: false }, { actor });
  // With `autoBind` off the rose still goes to `lan` but binds nobody, so the next heart keeps
  // following `mai`.
  assert.deepEqual(credited({ giftId: 'rose' }, 400), ['gift-map', 'lan']);
  assert.deepEqual(credited({ giftId: 'heart' }, 410), ['viewer', 'mai']);
});

test('a booking that fails leaves nothing, so that the same message can be booked later', () => {
  const members = Array.from({ length: 101 }, (_, index) => `dancer-${index}`);
  const { ledger, session, send } = openLedger({ groupGifts: ['rose'], members });
  ledger.on('changed', () => assert.fail('nothing changed'));
  const gift = { msgId: 'm', giftType: 1, repeatCount: 3, toMemberId: '77' };
  // The 101 parts are refused only after the message, the combo and the receiver were written in
  // the same transaction. If any of that stayed, the second try would be a duplicate or the
  // receiver's count would be 2.
  assert.throws(() => send(gift), { message: 'Danh sách Dancer nhận quà không hợp lệ.' });
  ledger.removeAllListeners();
  ledger.sessions.updateRules(session, { members: ['lan'] }, { actor });
  assert.equal(send(gift).outcome, 'counted');
  assert.equal(ledger.db.prepare('SELECT gifts FROM receivers').get()?.gifts, 1);

  ledger.sessions.endSession(session, { actor });
  // The session is looked up only for a usable message; one without a gift would return `invalid`
  // here instead of throwing.
  assert.throws(() => send({}), { code: 'GIFT_LEDGER_STATE', message: 'Phiên thu quà đã kết thúc.' });
});
