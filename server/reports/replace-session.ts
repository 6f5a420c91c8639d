import type { SessionExport, UploadedGift } from '../../common/live/session-export.ts';
import { unhurried } from '../../common/node/unhurried.ts';
import type { ReportDatabase } from './report-database.ts';

interface GiftTotals {
  /** The number of gift records. */
  gifts: number;
  units: number;
  diamonds: number;
}

export interface StoredSession extends GiftTotals {
  id: string;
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
    const [{ points, pending, ...totals } = NO_GIFTS] = db.all<typeof NO_GIFTS>(TOTALS, session.id);
    db.run(
      'INSERT OR REPLACE INTO sessions VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
      ...[session.id, session.roomId, session.roomName ?? null, session.tiktokAccount, session.source],
      ...[upload.device ?? null, session.startedAt, session.endedAt, now],
      ...[totals.gifts, totals.units, totals.diamonds, points, pending],
    );
    return { id: session.id, ...totals, uploadedAt: now };
  });
}

const NO_GIFTS = { gifts: 0, units: 0, diamonds: 0, points: 0, pending: 0 };

const TOTALS = `SELECT count(*) AS gifts, sum(units) AS units, sum(units * diamonds_each) AS diamonds,
  sum(units * points_each) AS points, count(*) - count(rule) AS pending FROM gifts WHERE session_id = ? GROUP BY session_id`;

/**
 * A gift that the report once had stays in it: a PC that was put back to a backup has forgotten some, and gives their ids
 * to others. So these go on under ids below 0, which no PC gives out, until an upload has them again.
 */
async function replaceGifts(db: ReportDatabase, sessionId: string, gifts: readonly UploadedGift[]): Promise<void> {
  const stored = db.all<{ id: number }>('SELECT id FROM gifts WHERE session_id = ? ORDER BY id', sessionId);
  // An id that comes a second time is no longer among these, and the table's key refuses it.
  const unmet = new Set(stored.map(({ id }) => id));
  let lowest = Math.min(0, stored[0]?.id ?? 0);
  const setAside = (id: number) => {
    lowest--;
    db.run('UPDATE gifts SET id = ? WHERE session_id = ? AND id = ?', lowest, sessionId, id);
    db.run('UPDATE gift_parts SET gift_id = ? WHERE session_id = ? AND gift_id = ?', lowest, sessionId, id);
  };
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
  for await (const id of unhurried(unmet)) if (id > 0) setAside(id);
  for await (const { id } of unhurried(db.all<{ id: number }>(MET_AGAIN, sessionId))) {
    db.run('DELETE FROM gifts WHERE session_id = ? AND id = ?', sessionId, id);
    db.run('DELETE FROM gift_parts WHERE session_id = ? AND gift_id = ?', sessionId, id);
  }
}

/** The gifts set aside that the upload has, too: of the same viewer at the same moment. */
const MET_AGAIN = `SELECT id FROM gifts AS aside WHERE session_id = ? AND id < 0 AND EXISTS (
  SELECT 1 FROM gifts WHERE session_id = aside.session_id AND at = aside.at AND id > 0
    AND user_id = aside.user_id AND gift_id = aside.gift_id)`;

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
