/*
 * Checks the score boards on ledgers in memory, filled through the ledger's own booking, session
 * and correction calls. The first test runs a chain of writes and after each compares the boards
 * kept in memory with a fresh reading of the database. The later ones book small gifts, credit
 * them by hand and compare with sums worked out beforehand. Nearly all times are small numbers
 * handed in, so the edges of rounds and periods are exact. Two tests disturb the loading of a
 * session, one with new writes and one with an error.
 */
import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { test } from 'node:test';
import { LedgerBooking } from './booking.ts';
import { LedgerCorrections } from './corrections.ts';
import { GiftLedger } from './gift-ledger.ts';
import { KeptBoards } from './kept-boards.ts';
import { LedgerStore } from './ledger-store.ts';
import { LiveBoards } from './live-boards.ts';
import { ALWAYS, type Period } from './period.ts';
import { openLedgerDatabase } from './schema.ts';
import type { SessionBoards } from './session-boards.ts';
import { LedgerSessions } from './sessions.ts';
import { StoredBoards } from './stored-boards.ts';

const actor = 'mc';
const reason = 'test';

/** The parts of a ledger, with what they share in reach. */
function openParts() {
  // One store and one set of kept boards serve all the parts, so a write through any of them has
  // to reach the boards that the test reads from `kept`.
  const store = new LedgerStore(openLedgerDatabase(':memory:'), new EventEmitter());
  const kept = new KeptBoards(store);
  const sessions = new LedgerSessions(store, kept);
  const booking = new LedgerBooking(store, kept, sessions);
  return { store, kept, sessions, booking, corrections: new LedgerCorrections(store, kept, sessions, booking) };
}

test('the boards in memory stay those of the database through every kind of write', () => {
  const ledger = openParts();
  const rules = {
    giftDancers: { rose: 'lan' },
    groupGifts: ['cake'],
    members: ['lan', 'Mai', 'thu'],
    heldGifts: ['crown'],
    uncountedGifts: ['tap'],
  };
  const session = ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor, at: 0 });
  let messages = 0;
  const send = (giftId: string, at: number, message: object = {}) => {
    // The running number is both message id and unit count, so no message is taken for a
    // duplicate. It also spreads the gifts over four viewers whose nicknames keep changing: gifts
    // 1 and 5 both come from `viewer 1`, under different names.
    const count = ++messages;
    // The database sorts the rose, which is beyond U+FFFF, after the other sign; JavaScript's own order doesn't.
    const nickname = `${['🌹', '\uffee', ''][count % 3]}${count}`;
    const raw = { userId: `viewer ${count % 4}`, nickname, giftId, diamondCount: 7, repeatCount: count, msgId: count };
    assert.equal(ledger.booking.ingest(session, { ...raw, ...message }, { receivedAt: at }).outcome, 'counted');
  };
  // Six gifts at successive times. Begun at 148 they land on 148 to 153, so the round's deadline
  // of 150 falls in the middle of them.
  const storm = (at: number) => {
    for (const [index, giftId] of ['rose', 'cake', 'crown', 'tap', 'kiss', 'rose'].entries()) send(giftId, at + index);
  };
  const round = () => ledger.sessions.lastRound(session)?.id ?? assert.fail();
  const weighted = [
    { dancerId: 'thu', weight: 2 },
    { dancerId: 'lan', weight: 1 },
  ];
  const absurd = { repeatCount: Number.MAX_SAFE_INTEGER, diamondCount: Number.MAX_SAFE_INTEGER };

  // These run in the order listed, and later ones lean on earlier ones: the adjustment needs the
  // round, and the corrections of gifts 1 and 2 need the first storm.
  const writes: Record<string, () => unknown> = {
    'first gifts': () => storm(100),
    'a round': () => ledger.sessions.startRound(session, { config: { endsAt: 150 }, actor, at: 102 }),
    'gifts across its deadline': () => storm(148),
    'a gift older than the newest': () => send('cake', 90),
    'an assignment': () => ledger.corrections.assignGift(1, weighted, { actor, reason }),
    'a gift back to pending': () => ledger.corrections.assignGift(2, [], { actor, reason }),
    'an adjustment': () =>
      ledger.corrections.adjust(session, { dancerId: 'hoa', points: -5, roundId: round(), actor, reason }),
    'the end of the round': () => ledger.sessions.endRound(round(), { actor, at: 152 }),
    'a binding': () => ledger.corrections.bindViewer(session, 'viewer 1', 'hoa', { scope: 'session', actor, at: 155 }),
    'gifts outside the round': () => storm(152),
    'the round again': () => ledger.sessions.reopenRound(round(), { endsAt: null, actor, at: 170 }),
    'a gift to a guest': () => send('kiss', 171, { toMemberId: '77' }),
    'the guest made a Dancer': () => {
      ledger.sessions.updateRules(session, { receivers: { 77: 'thu' } }, { actor });
      assert.equal(ledger.corrections.applyReceivers(session, { actor }), 1);
    },
    'a split': () => ledger.corrections.splitPending(session, { dancerIds: ['lan', 'Mai', 'thu'], actor, reason }),
    'a write that fails half-way': () => {
      // `writeAllocation` tells the kept boards only through `afterCommit`. This transaction
      // throws before its commit, so gift 1 must keep its credits; boards told too early would
      // differ from the database in the comparison below.
      const write = () => {
        ledger.booking.writeAllocation(1, null, actor, reason, 180);
        throw new Error('the disk is full');
      };
      assert.throws(() => ledger.store.tx(write), /full/);
    },
    'more gifts': () => storm(180),
    'an absurd gift': () => send('kiss', 190, absurd),
  };
  for (const [name, write] of Object.entries(writes)) {
    write();
    const memory = ledger.kept.of(session);
    const stored = new StoredBoards(ledger.store, session);
    // If the kept boards were a `StoredBoards` too, the database would be compared with itself and
    // the test would prove nothing.
    assert.notEqual(memory.constructor, StoredBoards);
    // Two separate periods in one question, as the board outside the rounds asks it. They cut
    // through the storms: of the gifts at 100 to 105 only the first two count.
    const gaps: Period[] = [
      [0, 101],
      [151, 153],
    ];
    for (const times of [[ALWAYS], [ledger.sessions.window(session, ledger.sessions.lastRound(session)?.id)], gaps]) {
      // Strict deep equality ignores the order of a Map's entries. The gift counts are spread into
      // an array so that their order of first arrival is compared too.
      const reads: ((boards: SessionBoards) => unknown)[] = [
        (boards) => boards.gifts(),
        (boards) => boards.shares(times),
        (boards) => boards.supporters(times),
        (boards) => boards.totals(times),
        (boards) => boards.viewers(times, 3),
        (boards) => [...boards.giftCounts()],
        (boards) => [0, 300, 3000].map((least) => boards.gifters(least)),
        (boards) => boards.credits(times),
        (boards) => times.map((time) => boards.receipts(time)),
      ];
      for (const read of reads) assert.deepEqual(read(memory), read(stored), `${read} after ${name}`);
    }
  }
});

/** A ledger with one open session, and gifts of 1 diamond a unit that are credited as given. */
function openScores() {
  const ledger = new GiftLedger(':memory:');
  const open = (teamId: string, at = 0) => ledger.sessions.openSession({ teamId, tiktokAccount: 'studio', actor, at });
  let messages = 0;
  // Without `parts` a gift stays pending, as these sessions are given no rules. Message ids run on
  // across sessions, because sessions of the same live refuse an id that one of them has booked.
  const give = (session: string, at: number, units: number, parts: unknown[] = [], userId = 'an') => {
    const raw = { msgId: ++messages, userId, giftId: 'rose', diamondCount: 1, repeatCount: units };
    const result = ledger.booking.ingest(session, raw, { receivedAt: at });
    assert(result.outcome === 'counted');
    if (parts.length > 0) ledger.corrections.assignGift(result.gift.id, parts, { actor, reason });
  };
  return { ledger, open, give };
}

test('a scoreboard sums shares, adds adjustments and breaks ties by name', () => {
  const { ledger, open, give } = openScores();
  const session = open('room');
  // Three equal shares of 10 are 3.333333 each after rounding, and 15 at weights 2 and 1 gives 10
  // and 5. The 99 belong to nobody and show on no scoreboard.
  give(session, 10, 10, ['a', 'A', 'b']);
  give(session, 20, 15, [
    { dancerId: 'c', weight: 2 },
    { dancerId: 'd', weight: 1 },
  ]);
  give(session, 30, 99);
  const round = ledger.sessions.startRound(session, { actor, at: 20 });
  // Dated 5, this lies before the round's start at 20 and still counts on its board, because the
  // round id decides and not the time. The one for `e` names no round, so only the session's board
  // has it.
  ledger.corrections.adjust(session, { dancerId: 'd', points: 5, roundId: round, actor, reason, at: 5 });
  ledger.corrections.adjust(session, { dancerId: 'e', points: -5, actor, reason, at: 25 });

  const board = (roundId: number | null) =>
    ledger.boards
      .scoreboard(session, { roundId })
      .map((row) => [row.dancerId, row.giftPoints, row.adjustPoints, row.total]);
  // Equal totals are ordered by name. The English collation puts `a` before `A` and both before
  // `b`, where plain code order would begin with `A`.
  assert.deepEqual(board(null), [
    ['c', 10, 0, 10],
    ['d', 5, 5, 10],
    ['a', 3.333333, 0, 3.333333],
    ['A', 3.333333, 0, 3.333333],
    ['b', 3.333333, 0, 3.333333],
    ['e', 0, -5, -5],
  ]);
  assert.deepEqual(board(round), [
    ['c', 10, 0, 10],
    ['d', 5, 5, 10],
  ]);
  assert.deepEqual(ledger.boards.timeline(session, { roundId: round }), [
    { at: 5, dancerId: 'd', rule: 'adjust', units: 0, points: 5 },
    { at: 20, dancerId: 'c', rule: 'manual', each: 1, units: 10, points: 10 },
    { at: 20, dancerId: 'd', rule: 'manual', each: 1, units: 5, points: 5 },
  ]);
  const performed = ledger.sessions.round(session, round) ?? assert.fail();
  // A performance takes whole gifts, whoever they went to: all 15 instead of d's 5, and the
  // pending 99. Only the adjustments are limited to `d`.
  assert.deepEqual(ledger.boards.receivedTimelines(session)(performed, 'd'), [
    { at: 5, points: 5 },
    { at: 20, points: 15 },
    { at: 30, points: 99 },
  ]);
  assert.throws(() => ledger.boards.scoreboard(session, { roundId: 99 }), {
    message: 'Vòng chơi không thuộc phiên này.',
  });
});

test('a gift on the edge of rounds counts in each of them, one in no round on the outside board', () => {
  const { ledger, open, give } = openScores();
  const session = open('room');
  // The rounds cover 100 to 200 and 200 to 300, both ends included. They are set up before any
  // gift is booked, so only a gift's time can place it.
  const first = ledger.sessions.startRound(session, { actor, at: 100 });
  ledger.sessions.endRound(first, { actor, at: 200 });
  const second = ledger.sessions.startRound(session, { config: { endsAt: 300 }, actor, at: 200 });
  // Each gift is worth a digit of its own.
  const times = [99, 100, 200, 300, 301];
  for (const [digit, at] of times.entries()) give(session, at, 10 ** digit, ['lan']);
  const total = (board: { total: number }[]) => board[0]?.total;
  // 110 is made of the gifts at 100 and 200, 1100 of those at 200 and 300, and 10001 of those at
  // 99 and 301.
  assert.equal(total(ledger.boards.scoreboard(session, { roundId: first })), 110);
  assert.equal(total(ledger.boards.scoreboard(session, { roundId: second })), 1100);
  assert.equal(total(ledger.boards.scoreboardOutside(session)), 10001);
  // The time asked for is itself excluded: after 200 come 1000 at 300 and 10000 at 301.
  assert.deepEqual(ledger.boards.receivedSince(session, 200), { records: 2, points: 11000, first: 300 });
  assert.deepEqual(ledger.boards.receivedSince(session, 301), { records: 0, points: 0, first: null });
});

test("a team's totals span its sessions, and follow a split in one that has ended", () => {
  const { ledger, open, give } = openScores();
  const old = open('room');
  // The totals are asked for 100 to 300, both included. So the 1 at 99 drops out, the 10 at 100
  // counts, and the 100 at 101 has no Dancer until the split below.
  give(old, 99, 1, ['lan']);
  give(old, 100, 10, ['lan']);
  give(old, 101, 100);
  ledger.corrections.adjust(old, { dancerId: 'mai', points: 7, actor, reason, at: 100 });
  ledger.sessions.endSession(old, { actor });
  const session = open('room', 200);
  give(session, 200, 1000, ['mai']);
  give(open('room.thu'), 200, 5, ['thu']);
  const totals = () => ledger.boards.teamTotals('room', [100, 300]).map(({ dancerId, total }) => [dancerId, total]);
  assert.deepEqual(totals(), [
    ['mai', 1007],
    ['lan', 10],
  ]);
  give(session, 201, 5, ['mai']);
  // The 100 still pending go to `lan` and make 110, although that session is over. A total
  // remembered from the first call would miss them.
  ledger.corrections.splitPending(old, { dancerIds: ['lan'], actor, reason });
  assert.deepEqual(totals(), [
    ['mai', 1012],
    ['lan', 110],
  ]);
});

test('what happens while a long live is read into memory shows on its boards', async () => {
  const { ledger, open, give } = openScores();
  const session = open('room');
  for (let gift = 1; gift <= 1100; gift++) give(session, gift, gift);
  // Not awaited yet, so the next writes can come while gifts are still being read. Gift 1 is at
  // the start of that reading, gift 1000 near its end, and gift 1101 is booked only after it was
  // asked for.
  const prepared = ledger.boards.prepareBoards();
  for (const giftRef of [1, 1000]) ledger.corrections.assignGift(giftRef, ['lan'], { actor, reason });
  give(session, 1101, 1);
  await prepared;
  ledger.corrections.assignGift(1101, ['lan'], { actor, reason });
  give(session, 1102, 1);
  assert.equal(ledger.boards.scoreboard(session)[0]?.total, 1002);
  const units = ledger.boards.recentGifts(session, 2000).map((gift) => gift.units);
  // `reverse` changes the array in place, so `units` is in booking order from here on, as the
  // comparison with the export needs.
  assert.deepEqual(units.reverse(), [...Array.from({ length: 1100 }, (_, index) => index + 1), 1, 1]);
  assert.deepEqual(
    Array.from(ledger.boards.exportGifts(session), (gift) => gift.units),
    units,
  );
});

test('a failure while a live is read into memory leaves no gift out', () => {
  const { ledger, open, give } = openScores();
  const session = open('room');
  for (let gift = 1; gift <= 2; gift++) give(session, gift, gift);
  const gifts = ledger.boards.recentGifts(session).reverse();
  // The count lives outside the generator, so only the first reading breaks off, with one gift
  // already handed over. The second must begin anew: keeping the half-read state could lose gift 2
  // or hold gift 1 twice.
  let failures = 1;
  const boards = new LiveBoards(function* () {
    yield gifts.slice(0, 1);
    if (failures-- > 0) throw new Error('the disk does not answer');
    yield gifts.slice(1);
  });
  assert.throws(() => boards.gifts(), /disk/);
  assert.deepEqual(boards.gifts(), gifts);
});

test('viewers rank by diamonds, whoever got their gifts', () => {
  const { ledger, open, give } = openScores();
  const session = open('room');
  // Viewers 4, 9, 14 and so on give 5 diamonds. Viewer 40 gives 1 here and 4 in the next line,
  // which makes 5 as well, though only the second gift is credited.
  for (let viewer = 0; viewer < 50; viewer++) give(session, 1, 1 + (viewer % 5), [], `${viewer}`);
  give(session, 2, 4, ['lan'], '40');
  const ranking = ledger.boards.viewerRanking(session, { limit: 4 }).map(({ userId, diamonds }) => [userId, diamonds]);
  // Eleven viewers tie at 5. Their ids are ordered as text, so `14` leads and `4` comes only after
  // `39`.
  assert.deepEqual(ranking, [
    ['14', 5],
    ['19', 5],
    ['24', 5],
    ['29', 5],
  ]);
  assert.equal(ledger.boards.viewerRanking(session, { limit: 100_000 }).length, 50);
  assert.deepEqual(
    ledger.boards.recentGifts(session, 2).map(({ id, userId }) => [id, userId]),
    [
      [51, '40'],
      [50, '49'],
    ],
  );
  assert.deepEqual(ledger.boards.recentGifts('none'), []);
});
