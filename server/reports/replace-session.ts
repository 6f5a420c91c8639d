import type { SessionExport, UploadedGift } from '../../common/live/session-export.ts';
import { unhurried } from '../../common/node/unhurried.ts';
import type { ReportDatabase } from './report-database.ts';
import { assertExact } from './upload-checks.ts';

export interface StoredSession {
  id: string;
  /** The number of gift records. */
  gifts: number;
  units: number;
  diamonds: number;
  /** Names this copy: a server that was put back to a backup has an older one. */
  uploadedAt: number;
}

/**
 * Brings the stored copy of a session up to date with the upload, in one transaction. On a PC that works alone this runs
 * in the process that takes the gifts, once a minute during a live: so it lets other work go on, and writes no gift twice.
 */
export function replaceSession(db: ReportDatabase, upload: SessionExport, now: number): Promise<StoredSession> {
  const { session } = upload;
  return db.transaction(async () => {
    await replaceGifts(db, session.id, upload.gifts);
    await replaceRounds(db, upload);
    replaceDancers(db, upload);
    const gifts = [...upload.gifts, ...db.all<CountedGift>(GIFTS_ASIDE, session.id)];
    const { units, diamonds, points, pending } = giftTotals(gifts);
    assertExact(units, diamonds, points);
    db.run(
      'INSERT OR REPLACE INTO sessions VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
      ...[session.id, session.roomId, session.roomName ?? null, session.tiktokAccount, session.source],
      ...[upload.device ?? null, session.startedAt, session.endedAt, now],
      ...[gifts.length, units, diamonds, points, pending],
    );
    return { id: session.id, gifts: gifts.length, units, diamonds, uploadedAt: now };
  });
}

interface CountedGift extends Pick<UploadedGift, 'units' | 'diamondsEach' | 'pointsEach'> {
  /** Null for a gift that counts for nobody yet. */
  allocation: unknown;
}

const GIFTS_ASIDE = `SELECT units, diamonds_each AS diamondsEach, points_each AS pointsEach, rule AS allocation
  FROM gifts WHERE session_id = ? AND id < 0`;

function giftTotals(gifts: readonly CountedGift[]) {
  const totals = { units: 0, diamonds: 0, points: 0, pending: 0 };
  for (const { units, diamondsEach, pointsEach, allocation } of gifts) {
    totals.units += units;
    totals.diamonds += units * diamondsEach;
    totals.points += units * pointsEach;
    if (allocation === null) totals.pending++;
  }
  return totals;
}

/**
 * A gift that the report once had stays in it: a PC that was put back to a backup has forgotten some, and gives their ids
 * to others. So these go on under ids below 0, which no PC gives out, until an upload has them again.
 */
async function replaceGifts(db: ReportDatabase, sessionId: string, gifts: readonly UploadedGift[]): Promise<void> {
  const stored = db.all<{ id: number }>('SELECT id FROM gifts WHERE session_id = ?', sessionId).map(({ id }) => id);
  const aside = stored.filter((id) => id < 0).sort((a, b) => b - a);
  const setAside = (id: number) => {
    const free = (aside.at(-1) ?? 0) - 1;
    db.run('UPDATE gifts SET id = ? WHERE session_id = ? AND id = ?', free, sessionId, id);
    db.run('UPDATE gift_parts SET gift_id = ? WHERE session_id = ? AND gift_id = ?', free, sessionId, id);
    aside.push(free);
  };
  // An id that comes a second time is no longer among these, and the table's key refuses it.
  const unmet = new Set(stored.filter((id) => id > 0));
  for await (const gift of unhurried(gifts)) {
    const row = giftColumns(sessionId, gift);
    const parts = shares(gift);
    if (unmet.delete(gift.id)) {
      if (db.all(SAME_GIFT, ...row).length > 0 && hasParts(db, sessionId, gift.id, parts)) continue;
      setAside(gift.id);
    }
    db.run('INSERT INTO gifts VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)', ...row);
    for (const { dancerId, share } of parts) {
      db.run('INSERT INTO gift_parts VALUES (?, ?, ?, ?)', sessionId, gift.id, dancerId, share);
    }
  }
  for await (const id of unhurried(unmet)) setAside(id);
  for await (const id of unhurried(aside)) {
    if (db.all(MET_AGAIN, sessionId, id).length === 0) continue;
    db.run('DELETE FROM gifts WHERE session_id = ? AND id = ?', sessionId, id);
    db.run('DELETE FROM gift_parts WHERE session_id = ? AND gift_id = ?', sessionId, id);
  }
}

/** Whether the upload has a gift that was set aside, too: of the same viewer at the same moment. */
const MET_AGAIN = `SELECT 1 FROM gifts AS aside JOIN gifts AS sent USING (session_id, at, user_id, gift_id)
  WHERE session_id = ? AND aside.id = ? AND sent.id > 0`;

const SAME_GIFT = `SELECT 1 FROM gifts WHERE session_id = ? AND id = ?
  AND (+at, user_id, unique_id, nickname, gift_id, gift_name, units, diamonds_each, points_each, rule)
  IS (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`;

function giftColumns(sessionId: string, gift: UploadedGift) {
  return [
    ...[sessionId, gift.id, gift.at, gift.userId, gift.uniqueId ?? null, gift.nickname ?? null],
    ...[gift.giftId, gift.giftName ?? null, gift.units, gift.diamondsEach, gift.pointsEach],
    gift.allocation?.rule ?? null,
  ];
}

interface Share {
  dancerId: string;
  share: number;
}

function shares({ allocation }: UploadedGift): Share[] {
  const parts = allocation?.parts ?? [];
  const weights = parts.reduce((sum, { weight }) => sum + weight, 0);
  return parts.map(({ dancerId, weight }) => ({ dancerId, share: weight / weights }));
}

function hasParts(db: ReportDatabase, sessionId: string, giftId: number, parts: readonly Share[]): boolean {
  const sql = 'SELECT dancer_id AS dancerId, share FROM gift_parts WHERE session_id = ? AND gift_id = ? ORDER BY rowid';
  return JSON.stringify(db.all<Share>(sql, sessionId, giftId)) === JSON.stringify(parts);
}

async function replaceRounds(db: ReportDatabase, { session, rounds, adjustments }: SessionExport): Promise<void> {
  db.run('DELETE FROM rounds WHERE session_id = ?', session.id);
  db.run('DELETE FROM adjustments WHERE session_id = ?', session.id);
  for await (const { id, number, mode, startedAt, endedAt } of unhurried(rounds)) {
    db.run('INSERT INTO rounds VALUES (?, ?, ?, ?, ?, ?)', session.id, id, number, mode, startedAt, endedAt);
  }
  for await (const { id, roundId, dancerId, points, actor = null, reason = null, at } of unhurried(adjustments)) {
    const sql = 'INSERT INTO adjustments VALUES (?, ?, ?, ?, ?, ?, ?, ?)';
    db.run(sql, session.id, id, roundId, dancerId, points, actor, reason, at);
  }
}

/** A Dancer who has left the roster keeps her name for as long as a gift or an adjustment is hers. */
function replaceDancers(db: ReportDatabase, { session, dancers }: SessionExport): void {
  db.run(
    `DELETE FROM dancers AS d WHERE session_id = ?
       AND NOT EXISTS (SELECT 1 FROM gift_parts WHERE session_id = d.session_id AND dancer_id = d.dancer_id)
       AND NOT EXISTS (SELECT 1 FROM adjustments WHERE session_id = d.session_id AND dancer_id = d.dancer_id)`,
    session.id,
  );
  for (const { id, name } of dancers) db.run('INSERT OR REPLACE INTO dancers VALUES (?, ?, ?)', session.id, id, name);
}
