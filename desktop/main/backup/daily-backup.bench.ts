/*
 * Measures how long a gift waits to be booked while a backup runs, against the same wait without
 * one. It fills a ledger in a temporary folder with a year of lives and a large open one, then
 * opens it afresh. During each job longestWait keeps booking gifts and remembers the worst delay;
 * the figures are the first backup and the medians of five later turns.
 */
import { closeSync, fsyncSync, mkdirSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { figure, median, round } from '../../../scripts/testing/figures.ts';
import { GiftLedger } from '../../live/ledger/gift-ledger.ts';
import { giftPayload } from '../../live/sources/gift-replay.ts';
import { DailyBackup } from './daily-backup.ts';

const GIFTS_A_LIVE = 2000;
const TONIGHT = 100_000;

const profile = mkdtempSync(join(tmpdir(), 'backup-'));
try {
  mkdirSync(join(profile, 'live'));
  const file = join(profile, 'live/ledger.sqlite');
  // fillLedger closes the ledger it is given, so the measurement starts with a new connection.
  fillLedger(new GiftLedger(file));
  // Else the first gift would wait until the disk has all of it.
  const filled = openSync(file, 'r+');
  fsyncSync(filled);
  closeSync(filled);

  // As after a start of the app: tonight's gifts are read into memory during the first backup.
  const ledger = new GiftLedger(file);
  const prepared = ledger.boards.prepareBoards();
  // The model live was ended before it was copied, so its copies are ended too and tonight's is
  // the one still open.
  const tonight = ledger.sessions.openSessions()[0]?.id ?? '';
  const backup = new DailyBackup({ profile, busy: () => false });
  const run = () => backup.run({ force: true });
  const first = await longestWait(ledger, tonight, run);
  await prepared;
  const later: number[] = [];
  const alone: number[] = [];
  // In turns, so that whatever else the machine does slows both.
  for (let turn = 0; turn < 5; turn++) {
    // Five seconds of plain waiting give the baseline, booked in the same way as during a backup.
    alone.push(await longestWait(ledger, tonight, () => wait(5000)));
    later.push(await longestWait(ledger, tonight, run));
  }
  const note = `without a backup ${round(median(alone))} ms`;
  console.log(
    `the longest that one of 50 gifts a second waits until it is booked, with a year of lives in the ledger:`,
  );
  figure('during the first backup after a start', first, 'ms', { under: 50 }, note);
  figure('during a later one', median(later), 'ms', { under: 50 }, `at worst ${round(Math.max(...later))} ms, ${note}`);
  ledger.close();
} finally {
  rmSync(profile, { recursive: true });
}

/** A year of lives, one like the other, and tonight's. */
function fillLedger(ledger: GiftLedger): void {
  const { sessions, db } = ledger;
  const rules = { giftDancers: Object.fromEntries(Array.from({ length: 24 }, (_, id) => [id, `dancer-${id}`])) };
  const open = () => sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', rules, actor: 'bench' });
  // Filling needs no safety against a power cut. The setting ends with this connection.
  db.exec('PRAGMA synchronous = OFF');
  const model = open();
  for (let sent = 0; sent < GIFTS_A_LIVE; sent++) book(ledger, model, sent);
  sessions.endSession(model, { actor: 'bench' });
  // Multiplies the one model live by shifting its ids: with 2000 gifts a live, row 5 becomes 2005
  // on day 1 and 6005 on day 3. References move by the same amount, so gifts, allocations and
  // parts still belong together.
  db.exec(`BEGIN;
    CREATE TEMP TABLE days AS WITH RECURSIVE days (day) AS (SELECT 1 UNION ALL SELECT day + 1 FROM days WHERE day < 365)
      SELECT day, day * ${GIFTS_A_LIVE} AS later FROM days;
    INSERT INTO sessions SELECT day, team_id, tiktok_account, source, simulated, rules, started_at, ended_at
      FROM days, sessions;
    INSERT INTO raw_events SELECT id + later, day, msg_id, received_at, payload, outcome FROM days, raw_events;
    INSERT INTO gifts SELECT id + later, day, raw_event_id + later, at, user_id, unique_id, nickname, to_user_id, gift_id,
      gift_name, units, diamonds_each, points_each FROM days, gifts;
    INSERT INTO allocations SELECT id + later, gift_ref + later, rule, actor, reason, created_at, superseded_at
      FROM days, allocations;
    INSERT INTO allocation_parts SELECT allocation_id + later, dancer_id, weight FROM days, allocation_parts;
    COMMIT`);
  const tonight = open();
  for (let sent = 0; sent < TONIGHT; sent++) book(ledger, tonight, sent);
  ledger.close();
}

function book(ledger: GiftLedger, session: string, sent: number): void {
  // 7919 shares no factor with 20,000, so all 20,000 viewers come up before one repeats: 0, 7919,
  // 15838, 3757 and so on.
  const viewer = `70000000000${(sent * 7919) % 20_000}`;
  ledger.booking.ingest(
    session,
    giftPayload({ msgId: String(sent), userId: viewer, giftId: String(sent % 100), diamonds: sent % 50 }),
  );
}

/** From the moment at which a gift was due. */
async function longestWait(ledger: GiftLedger, session: string, job: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let isDone = false;
  const done = job().finally(() => {
    isDone = true;
  });
  while (!isDone) {
    const due = performance.now() + 20;
    await wait(20);
    // The due time in microseconds makes a new message id for each gift, above those booked while
    // filling: due at 1500 ms gives 1,600,000.
    book(ledger, session, TONIGHT + Math.round(due * 1000));
    // Counts from the due time, so a timer that fires late because the thread was held up adds to
    // the wait.
    longest = Math.max(longest, performance.now() - due);
  }
  await done;
  return longest;
}
