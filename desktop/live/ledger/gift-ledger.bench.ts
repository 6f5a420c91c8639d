/*
 * Times gift booking and board reading on a throwaway ledger file. Turns of 1,000 gifts go through
 * `ingest` and through bare SQL inserts, and the two sums of time give a ratio. The booked session
 * then grows to 100,000 gifts, and its boards are timed at their first reading, after one more
 * gift and after a correction. The first reading has to come before the repeated ones, which find
 * tallies already in memory.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import type { DatabaseSync } from 'node:sqlite';
import { figure, median } from '../../../scripts/testing/figures.ts';
import { GiftLedger } from './gift-ledger.ts';

const actor = 'bench';
const folder = mkdtempSync(join(tmpdir(), 'ledger-'));
try {
  const ledger = new GiftLedger(join(folder, 'ledger.sqlite'));
  // Messages carry gift ids 0 to 99, so 24 of every 100 have an entry here.
  const giftDancers = Object.fromEntries(Array.from({ length: 24 }, (_, index) => [index, `dancer-${index}`]));
  const session = ledger.sessions.openSession({
    teamId: 'room',
    tiktokAccount: 'studio',
    rules: { giftDancers },
    actor,
  });
  const plain = ledger.sessions.openSession({ teamId: 'plain', tiktokAccount: 'studio', actor });

  let sent = 0;
  // `sent` runs on across calls, so no message id comes twice and `receivedAt` keeps rising.
  const book = (count: number) => {
    for (const end = sent + count; sent < end; sent++)
      ledger.booking.ingest(session, message(sent), { receivedAt: sent });
  };
  let bookedMs = 0;
  let plainMs = 0;
  // In turns, so that whatever else the machine does slows both.
  for (let turn = 0; turn < 10; turn++) {
    bookedMs += milliseconds(() => book(1000));
    plainMs += milliseconds(() => insertPlainly(ledger.db, plain, turn * 1000, 1000));
  }
  const rate = `${Math.round(10_000_000 / bookedMs)} gifts/s`;
  // With 400 ms for the plain inserts and 500 ms for booking, this gives 80 % and 20,000 gifts/s.
  figure('booking 10,000 gifts, against plain inserts', (100 * plainMs) / bookedMs, '%', { atLeast: 50 }, rate);

  // The 90,000 gifts that fill the session up are not timed, so they needn't wait for the disk.
  ledger.db.exec('PRAGMA synchronous = OFF');
  book(100_000 - sent);
  ledger.db.exec('PRAGMA synchronous = FULL');
  const readBoards = () => {
    ledger.boards.scoreboard(session);
    ledger.boards.received(session);
    ledger.boards.viewerRanking(session);
  };
  const holdUps = monitorEventLoopDelay({ resolution: 1 });
  holdUps.enable();
  await ledger.boards.prepareBoards();
  holdUps.disable();
  const firstMs = milliseconds(readBoards);
  const afterGift = medianMs(() => book(1), readBoards);
  // `turn` runs from 1 to 31 and serves as the gift's row id: these rows come from the first 1,000
  // bookings, made before any plain insert.
  const afterCorrection = medianMs(
    (turn) => ledger.corrections.assignGift(turn, ['dancer-1'], { actor, reason: actor }),
    readBoards,
  );
  console.log(`scoreboard, totals and viewer ranking at 100,000 gifts, together:`);
  figure('after a new gift', afterGift, 'ms', { under: 5 });
  figure('after a correction', afterCorrection, 'ms');
  figure('first time after a restart', firstMs, 'ms');
  // The histogram counts in nanoseconds.
  figure('longest hold-up of other work while those gifts are read into memory', holdUps.max / 1e6, 'ms');
  ledger.close();
} finally {
  rmSync(folder, { recursive: true });
}

function message(index: number): object {
  // 7919 shares no factor with 20,000, so 20,000 successive messages come from as many viewers, in
  // scattered order: indexes 1, 2 and 3 give 7919, 15838 and 3757.
  const viewer = (index * 7919) % 20_000;
  return {
    common: { msgId: `700000000000${index}` },
    user: { userId: `700000000000${viewer}`, uniqueId: `viewer_${viewer}`, nickname: `Người xem số ${viewer}` },
    giftId: index % 100,
    giftDetails: { name: `Quà ${index % 100}`, diamondCount: index % 50 },
    repeatCount: 1 + (index % 3),
  };
}

/** The rows that a booked gift needs in any case, without anything that the ledger does for them. */
function insertPlainly(db: DatabaseSync, session: string, from: number, count: number): void {
  const event = db.prepare(`INSERT INTO raw_events VALUES (NULL, ?, ?, ?, ?, 'counted')`);
  const gift = db.prepare('INSERT INTO gifts VALUES (NULL, ?, ?, ?, ?, ?, ?, NULL, ?, ?, ?, ?, ?)');
  const allocation = db.prepare(`INSERT INTO allocations VALUES (NULL, ?, 'viewer', 'system', NULL, ?, NULL)`);
  const part = db.prepare('INSERT INTO allocation_parts VALUES (?, ?, 1)');
  for (let index = from; index < from + count; index++) {
    const viewer = `viewer-${index % 20_000}`;
    // A transaction for each gift, so that each pays for its own commit.
    db.exec('BEGIN IMMEDIATE');
    const eventId = event.run(session, `plain-${index}`, index, JSON.stringify(message(index))).lastInsertRowid;
    const giftId = gift.run(session, eventId, index, viewer, viewer, viewer, '1', 'Quà', 1, 5, 5).lastInsertRowid;
    // The inner insert runs first and yields the allocation id that the part refers to.
    part.run(allocation.run(giftId, index).lastInsertRowid, 'dancer-1');
    db.exec('COMMIT');
  }
}

function milliseconds(job: () => void): number {
  const start = performance.now();
  job();
  return performance.now() - start;
}

/** The median time of a job, with something else done before each run. */
function medianMs(before: (turn: number) => void, job: () => void): number {
  const times = Array.from({ length: 31 }, (_, turn) => {
    before(turn + 1);
    return milliseconds(job);
  });
  return median(times);
}
