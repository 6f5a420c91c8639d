import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { GiftLedger } from './gift-ledger.ts';

const folder = mkdtempSync(join(tmpdir(), 'ledger-'));
const actor = 'bench';
const rules = { giftDancers: Object.fromEntries(Array.from({ length: 24 }, (_, n) => [`${n}`, `dancer-${n}`])) };

function message(index: number): object {
  const viewer = (index * 7919) % 20_000;
  return {
    common: { msgId: `70000000000${index}` },
    user: { userId: `70000000000${viewer}`, uniqueId: `viewer_${viewer}`, nickname: `Người xem số ${viewer}` },
    giftId: index % 100,
    giftDetails: { name: `Quà ${index % 100}`, diamondCount: index % 50 },
    repeatCount: 1 + (index % 3),
  };
}

function milliseconds(job: () => void): number {
  const start = performance.now();
  job();
  return performance.now() - start;
}

/** The rows of one booked gift and no more: what the disk asks for in any case. */
function insertPlainly(db: DatabaseSync, session: string, count: number): void {
  const event = db.prepare(`INSERT INTO raw_events VALUES (NULL, ?, ?, ?, ?, 'counted')`);
  const gift = db.prepare('INSERT INTO gifts VALUES (NULL, ?, ?, ?, ?, ?, ?, NULL, ?, ?, ?, ?, ?)');
  const allocation = db.prepare(`INSERT INTO allocations VALUES (NULL, ?, 'viewer', 'system', NULL, ?, NULL)`);
  const part = db.prepare('INSERT INTO allocation_parts VALUES (?, ?, 1)');
  for (let index = 0; index < count; index++) {
    db.exec('BEGIN IMMEDIATE');
    const eventId = event.run(session, `plain-${index}`, index, JSON.stringify(message(index))).lastInsertRowid;
    const viewer = `${index % 20_000}`;
    const giftId = gift.run(session, eventId, index, viewer, viewer, viewer, '1', 'Quà', 1, 5, 5).lastInsertRowid;
    part.run(allocation.run(giftId, index).lastInsertRowid, 'dancer-1');
    db.exec('COMMIT');
  }
}

try {
  const ledger = new GiftLedger(join(folder, 'ledger.sqlite'));
  const session = ledger.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor });
  let sent = 0;
  const book = (count: number) => {
    for (const end = sent + count; sent < end; sent++) ledger.ingest(session, message(sent), { receivedAt: sent });
  };

  const count = 10_000;
  const plain = ledger.openSession({ teamId: 'plain', tiktokAccount: 'studio', actor });
  // In turns, so that whatever else the machine does slows both.
  let [bookedMs, plainMs] = [0, 0];
  bookedMs = milliseconds(() => book(count));
  plainMs = milliseconds(() => insertPlainly(ledger.db, plain, count));
  const rate = plainMs / bookedMs;
  console.log(
    `booking ${count} gifts: ${((count / bookedMs) * 1000).toFixed(0)}/s, ${(rate * 100).toFixed(0)} % of plain inserts (aim: at least 50 %)`,
  );

  ledger.db.exec('PRAGMA synchronous = OFF');
  book(100_000 - count);
  ledger.db.exec('PRAGMA synchronous = FULL');
  const read = () => {
    ledger.scoreboard(session);
    ledger.received(session);
    ledger.viewerRanking(session);
  };
  console.log(`first boards at 100,000 gifts: ${milliseconds(read).toFixed(0)} ms`);
  const times = Array.from({ length: 200 }, () => {
    book(1);
    return milliseconds(read);
  }).sort((a, b) => a - b);
  console.log(`boards after a new gift: ${times[100]?.toFixed(2)} ms, worst ${times[199]?.toFixed(2)}`);
  const all = () => {
    read();
    ledger.uncounted(session);
    ledger.scoreboardOutside(session);
    ledger.timeline(session);
    ledger.receivedTimeline(session);
    ledger.giftCounts(session);
    ledger.recentGifts(session, 60);
    ledger.adjustments(session);
    ledger.receivers(session);
    ledger.participants(session);
  };
  all();
  const t2 = Array.from({ length: 50 }, () => {
    book(1);
    return milliseconds(all);
  }).sort((a, b) => a - b);
  console.log(`all boards after a new gift: ${t2[25]?.toFixed(2)} ms, worst ${t2[49]?.toFixed(2)}`);
  const t3 = Array.from({ length: 10 }, (_, i) => {
    ledger.assignGift(100 + i, ['x'], { actor, reason: 'x' });
    return milliseconds(read);
  }).sort((a, b) => a - b);
  console.log(`3 boards after a correction: ${t3[5]?.toFixed(2)} ms, worst ${t3[9]?.toFixed(2)}`);
  const t4 = Array.from({ length: 10 }, (_, i) => {
    ledger.assignGift(100 + i, ['x'], { actor, reason: 'x' });
    return milliseconds(all);
  }).sort((a, b) => a - b);
  console.log(`all boards after a correction: ${t4[5]?.toFixed(2)} ms, worst ${t4[9]?.toFixed(2)}`);
  console.log(process.memoryUsage());
  const likes = milliseconds(() => {
    for (let i = 0; i < 1000; i++) ledger.addLikes(session, { userId: `${(i * 7) % 900}`, count: 3 });
  });
  console.log(`like ${(likes / 1000).toFixed(3)} ms`);
  console.log(
    'export',
    milliseconds(() => ledger.exportGifts(session)),
  );
  console.log(
    'rawMentioning',
    milliseconds(() => ledger.rawMentioning('123456')),
  );
  console.log(
    'rawMentioning',
    milliseconds(() => ledger.rawMentioning('123456')),
  );
  ledger.close();
} finally {
  rmSync(folder, { recursive: true });
}
