import assert from 'node:assert/strict';
import { test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';
import type { SessionBoards } from './session-boards.ts';
import { ALWAYS, type Period } from './sessions.ts';
import { StoredBoards } from './stored-boards.ts';

const actor = 'mc';
const reason = 'test';

class OpenLedger extends GiftLedger {
  inMemory(sessionId: string): SessionBoards {
    return this.boardsOf(sessionId);
  }
}

test('the boards in memory stay those of the database through every kind of write', () => {
  const ledger = new OpenLedger(':memory:');
  const rules = {
    giftDancers: { rose: 'lan' },
    groupGifts: ['cake'],
    members: ['lan', 'Mai', 'thu'],
    heldGifts: ['crown'],
    uncountedGifts: ['tap'],
  };
  const session = ledger.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor, at: 0 });
  let messages = 0;
  const send = (giftId: string, at: number, message: object = {}) => {
    const count = ++messages;
    // The database sorts the rose, which is beyond U+FFFF, after the other sign; JavaScript's own order doesn't.
    const nickname = `${['🌹', '\uffee', ''][count % 3]}${count}`;
    const raw = { userId: `viewer ${count % 4}`, nickname, giftId, diamondCount: 7, repeatCount: count, msgId: count };
    assert.equal(ledger.ingest(session, { ...raw, ...message }, { receivedAt: at }).outcome, 'counted');
  };
  const storm = (at: number) => {
    for (const [index, giftId] of ['rose', 'cake', 'crown', 'tap', 'kiss', 'rose'].entries()) send(giftId, at + index);
  };
  const round = () => ledger.lastRound(session)?.id ?? assert.fail();
  const weighted = [
    { dancerId: 'thu', weight: 2 },
    { dancerId: 'lan', weight: 1 },
  ];
  const absurd = { repeatCount: Number.MAX_SAFE_INTEGER, diamondCount: Number.MAX_SAFE_INTEGER };

  const writes: Record<string, () => unknown> = {
    'first gifts': () => storm(100),
    'a round': () => ledger.startRound(session, { config: { endsAt: 150 }, actor, at: 102 }),
    'gifts across its deadline': () => storm(148),
    'a gift older than the newest': () => send('cake', 90),
    'an assignment': () => ledger.assignGift(1, weighted, { actor, reason }),
    'a gift back to pending': () => ledger.assignGift(2, [], { actor, reason }),
    'an adjustment': () => ledger.adjust(session, { dancerId: 'hoa', points: -5, roundId: round(), actor, reason }),
    'the end of the round': () => ledger.endRound(round(), { actor, at: 152 }),
    'a binding': () => ledger.bindViewer(session, 'viewer 1', 'hoa', { scope: 'session', actor, at: 155 }),
    'gifts outside the round': () => storm(152),
    'the round again': () => ledger.reopenRound(round(), { endsAt: null, actor, at: 170 }),
    'a gift to a guest': () => send('kiss', 171, { toMemberId: '77' }),
    'the guest made a Dancer': () => {
      ledger.updateRules(session, { receivers: { 77: 'thu' } }, { actor });
      assert.equal(ledger.applyReceivers(session, { actor }), 1);
    },
    'a split': () => ledger.splitPending(session, { dancerIds: ['lan', 'Mai', 'thu'], actor, reason }),
    'a write that fails half-way': () => {
      const write = () => {
        ledger.writeAllocation(1, null, actor, reason, 180);
        throw new Error('the disk is full');
      };
      assert.throws(() => ledger.tx(write), /full/);
    },
    'more gifts': () => storm(180),
    'an absurd gift': () => send('kiss', 190, absurd),
  };
  for (const [name, write] of Object.entries(writes)) {
    write();
    const memory = ledger.inMemory(session);
    const stored = new StoredBoards(ledger, session);
    assert.notEqual(memory.constructor, StoredBoards);
    const gaps: Period[] = [
      [0, 101],
      [151, 153],
    ];
    for (const times of [[ALWAYS], [ledger.window(session, ledger.lastRound(session)?.id)], gaps]) {
      const reads: ((boards: SessionBoards) => unknown)[] = [
        (boards) => boards.gifts(),
        (boards) => boards.shares(times),
        (boards) => boards.supporters(times),
        (boards) => boards.totals(times),
        (boards) => boards.viewers(times, 3),
        (boards) => boards.giftCounts(),
        (boards) => boards.credits(times),
        (boards) => boards.receipts(times),
      ];
      for (const read of reads) assert.deepEqual(read(memory), read(stored), `${read} after ${name}`);
    }
  }
});
