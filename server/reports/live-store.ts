import { join } from 'node:path';
import { Chain } from '../../common/chain.ts';
import { errorMessage } from '../../common/error-message.ts';
import { fail } from '../../common/http-error.ts';
import { unhurried } from '../../common/node/unhurried.ts';
import { replaceSession, type StoredSession } from './replace-session.ts';
import { ReportDatabase } from './report-database.ts';
import type { Period } from './report-days.ts';
import {
  type DancerSums,
  type DancerTotals,
  type GiftRow,
  MAX_LISTED,
  type PeriodRow,
  type RoundRow,
  type SessionReport,
  type SessionRow,
} from './report-records.ts';
import { validateUpload } from './upload-checks.ts';

const FOR_EVER = Number.MAX_SAFE_INTEGER;
const NO_SUMS: DancerSums = { units: 0, diamonds: 0, giftPoints: 0, adjustPoints: 0, total: 0 };

export function createLiveStore(dataDir: string): LiveStore {
  return new LiveStore(join(dataDir, 'live-reports.sqlite'));
}

/** The live sessions of all PCs, kept for good, and the reports made of them. */
export class LiveStore {
  /** Other work goes on during an upload. Reports have a connection of their own, and so never see half of one. */
  readonly #writer: ReportDatabase;
  readonly #reader: ReportDatabase;
  readonly #file: string;
  readonly #uploads = new Chain();

  constructor(file: string) {
    this.#file = file;
    this.#writer = new ReportDatabase(file);
    this.#reader = new ReportDatabase(file);
  }

  /** Replaces the session's copy, whole or not at all. Uploads are stored in the order in which they came. */
  putSession(upload: unknown, now = Date.now()): Promise<StoredSession> {
    const stored = this.#uploads.run(async () => replaceSession(this.#writer, await validateUpload(upload), now));
    return stored.catch((error) => fail(400, errorMessage(error)));
  }

  /** The newest sessions that overlap the period. One that is open lasts until its latest upload. */
  listSessions({ roomId = null, ...period }: Period & { roomId?: string | null } = {}): SessionRow[] {
    return this.#sessions(period, roomId, MAX_LISTED);
  }

  sessionReport(sessionId: string): SessionReport | null {
    const db = this.#reader;
    const session = this.session(sessionId);
    if (!session) return null;
    const rounds = db.all<RoundRow>(
      'SELECT id, number, mode, started_at, ended_at FROM rounds WHERE session_id = ? ORDER BY id',
      sessionId,
    );
    return {
      session,
      dancers: this.#dancerTotals(sessionId),
      rounds: rounds.map((round) => ({ ...round, dancers: this.#dancerTotals(sessionId, { round }) })),
      viewers: db.all(
        `SELECT user_id, max(unique_id) AS unique_id, max(nickname) AS nickname,
           sum(units * diamonds_each) AS diamonds, sum(units) AS units
         FROM gifts WHERE session_id = ? GROUP BY user_id ORDER BY diamonds DESC, user_id LIMIT 50`,
        sessionId,
      ),
      giftTypes: db.all(
        `SELECT gift_id, max(gift_name) AS gift_name, sum(units) AS units, sum(units * diamonds_each) AS diamonds
         FROM gifts WHERE session_id = ? GROUP BY gift_id ORDER BY diamonds DESC, gift_id`,
        sessionId,
      ),
      adjustments: db.all('SELECT * FROM adjustments WHERE session_id = ? ORDER BY at, id', sessionId),
    };
  }

  session(sessionId: string): SessionRow | null {
    return this.#reader.all<SessionRow>('SELECT * FROM sessions WHERE id = ?', sessionId)[0] ?? null;
  }

  /** Every gift of the session, by its time. The caller may take long: its own connection stays with one upload's rows. */
  *giftRows(sessionId: string): Generator<GiftRow, void> {
    const db = new ReportDatabase(this.#file);
    try {
      const rows = db.each<Omit<GiftRow, 'dancers'> & { dancers: string }>(
        `SELECT g.*, (
           SELECT json_group_array(coalesce(d.name, p.dancer_id) ORDER BY p.rowid)
           FROM gift_parts p LEFT JOIN dancers d USING (session_id, dancer_id)
           WHERE p.session_id = g.session_id AND p.gift_id = g.id
         ) AS dancers
         FROM gifts g WHERE g.session_id = ? ORDER BY g.at, g.id`,
        sessionId,
      );
      for (const row of rows) yield { ...row, dancers: JSON.parse(row.dancers) };
    } finally {
      db.close();
    }
  }

  /**
   * What each Dancer of each room got within the period: the owner pays by it, so a session over midnight must not count
   * whole on both days. Namesakes in one room share a row.
   */
  async periodSummary(period: Period = {}): Promise<PeriodRow[]> {
    const rows = new Map<string, PeriodRow>();
    for await (const session of unhurried(this.#sessions({ to: period.to }, null, FOR_EVER))) {
      const { room_id: roomId, ended_at: endedAt } = session;
      // Its latest upload leaves no open one out: gifts count by the PC's clock, which may be ahead of the server's.
      if (endedAt !== null && endedAt < (period.from ?? 0)) continue;
      const counted = new Set<PeriodRow>();
      for (const totals of this.#dancerTotals(session.id, period)) {
        const key = `${roomId} ${totals.name}`;
        const roomName = session.room_name || roomId;
        const row = rows.get(key) ?? { roomId, roomName, dancer: totals.name, sessions: 0, ...NO_SUMS };
        rows.set(key, row);
        counted.add(row);
        for (const sum of ['units', 'diamonds', 'giftPoints', 'adjustPoints', 'total'] as const) {
          row[sum] = sixDecimals(row[sum] + totals[sum]);
        }
      }
      for (const row of counted) row.sessions++;
    }
    return [...rows.values()].sort((a, b) => a.roomName.localeCompare(b.roomName, 'vi') || b.total - a.total);
  }

  close(): void {
    this.#reader.close();
    this.#writer.close();
  }

  #sessions({ from = 0, to = FOR_EVER }: Period, roomId: string | null, limit: number): SessionRow[] {
    return this.#reader.all(
      `SELECT * FROM sessions
       WHERE started_at < ? AND coalesce(ended_at, uploaded_at) >= ? AND room_id = coalesce(?, room_id)
       ORDER BY started_at DESC, id LIMIT ?`,
      ...[to, from, roomId, limit],
    );
  }

  /** Highest total first. A gift counts for a round by its time, both ends included; an adjustment by its round. */
  #dancerTotals(
    sessionId: string,
    { round, from = 0, to = FOR_EVER }: Period & { round?: RoundRow } = {},
  ): DancerTotals[] {
    const db = this.#reader;
    const gifted = db.all<{ dancerId: string; units: number; diamonds: number; points: number }>(
      `SELECT p.dancer_id AS dancerId, sum(g.units * p.share) AS units,
         sum(g.units * g.diamonds_each * p.share) AS diamonds, sum(g.units * g.points_each * p.share) AS points
       FROM gifts g CROSS JOIN gift_parts p INDEXED BY parts_gift ON p.session_id = g.session_id AND p.gift_id = g.id
       WHERE g.session_id = ? AND g.at BETWEEN ? AND ? GROUP BY p.dancer_id ORDER BY min(g.id), p.dancer_id`,
      ...[sessionId, round?.started_at ?? from, round?.ended_at ?? to - 1],
    );
    const adjusted = db.all<{ dancerId: string; points: number }>(
      `SELECT dancer_id AS dancerId, sum(points) AS points FROM adjustments
       WHERE session_id = ? AND round_id IS coalesce(?, round_id) AND at >= ? AND at < ?
       GROUP BY dancer_id ORDER BY min(id)`,
      ...[sessionId, round?.id ?? null, from, to],
    );
    const sums = new Map<string, DancerSums>();
    for (const { dancerId, units, diamonds, points } of gifted) {
      const giftPoints = sixDecimals(points);
      const ofGifts = { units: sixDecimals(units), diamonds: sixDecimals(diamonds), giftPoints, total: giftPoints };
      sums.set(dancerId, { ...NO_SUMS, ...ofGifts });
    }
    for (const { dancerId, points } of adjusted) {
      const ofGifts = sums.get(dancerId) ?? NO_SUMS;
      sums.set(dancerId, { ...ofGifts, adjustPoints: points, total: sixDecimals(ofGifts.giftPoints + points) });
    }
    const nameOf = (dancerId: string) => {
      const sql = 'SELECT name FROM dancers WHERE session_id = ? AND dancer_id = ?';
      return db.all<{ name: string }>(sql, sessionId, dancerId)[0]?.name ?? dancerId;
    };
    return [...sums]
      .map(([dancerId, own]) => ({ dancerId, name: nameOf(dancerId), ...own }))
      .sort((a, b) => b.total - a.total);
  }
}

function sixDecimals(value: number): number {
  return Number(value.toFixed(6));
}
