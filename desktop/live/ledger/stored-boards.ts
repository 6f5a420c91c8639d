/*
 * Computes a session's boards in SQL. The periods go in as one JSON list that `json_each` unfolds
 * into rows, and a gift counts when its time lies in one of them, both ends included; if two
 * periods overlapped, a gift in both would be summed twice. Boards by Dancer also join the
 * allocation that is not superseded and its parts, so gifts without these drop out there. Only the
 * shares are kept between calls.
 */
import type { LedgerGift, ViewerRankRow } from '../../../common/live/ledger-records.ts';
import { sessionGifts } from './ledger-gift.ts';
import type { LedgerStore } from './ledger-store.ts';
import { ALWAYS, type Period } from './period.ts';
import type { GiftCount, GiftTotals, ReceivedTimelineEntry, SessionBoards, TimelineEntry } from './session-boards.ts';

/** Sums are read as REAL (`TOTAL`): one absurd count from outside must not overflow a session's boards. */
const GIFTS = `json_each(?) AS time
  CROSS JOIN gifts AS g ON g.session_id = ? AND g.at BETWEEN time.value ->> 0 AND time.value ->> 1`;

/** `LIMIT` keeps the inner query apart: else a gift's weights would be added up again for each of its Dancers. */
const CREDITS = `(
    SELECT g.id, at, user_id, units, diamonds_each, points_each, a.id AS allocation, rule,
      (SELECT TOTAL(weight) FROM allocation_parts WHERE allocation_id = a.id) AS weights
    FROM ${GIFTS} JOIN allocations AS a ON a.gift_ref = g.id AND a.superseded_at IS NULL LIMIT -1
  ) AS g
  CROSS JOIN allocation_parts AS p ON p.allocation_id = g.allocation`;

/**
 * Pasted in after a product and without brackets, so the weight is multiplied in first and the
 * division comes last. With 30 points and weights 1 and 2, the parts get 30 * 1 / 3 = 10 and 30 *
 * 2 / 3 = 20. `weights` comes from `TOTAL` and is REAL, so no fraction is cut off.
 */
const SHARE = 'p.weight / g.weights';

/**
 * The boards of a session as the database computes them. What the Dancers made is remembered: it takes the longest and
 * is asked for most.
 */
export class StoredBoards implements SessionBoards {
  readonly #store: LedgerStore;
  readonly #sessionId: string;
  readonly #shares = new Map<string, ReadonlyMap<string, number>>();

  constructor(store: LedgerStore, sessionId: string) {
    this.#store = store;
    this.#sessionId = sessionId;
  }

  gifts(): LedgerGift[] {
    return [...sessionGifts(this.#store, this.#sessionId)].flat();
  }

  shares(times: readonly Period[]): ReadonlyMap<string, number> {
    // Periods [1, 5] and [8, 9] give the key `1,5 8,9`; the same periods in another order are
    // computed anew.
    const key = times.join(' ');
    const shares = this.#shares.get(key) ?? this.#perDancer(`TOTAL(g.units * g.points_each * ${SHARE})`, times);
    this.#shares.set(key, shares);
    return shares;
  }

  supporters(times: readonly Period[]): Map<string, number> {
    return this.#perDancer('COUNT(DISTINCT g.user_id)', times);
  }

  totals(times: readonly Period[]): GiftTotals {
    const pending = 'a.id IS NULL';
    const uncounted = 'a.id IS NOT NULL AND NOT EXISTS (SELECT 1 FROM allocation_parts WHERE allocation_id = a.id)';
    // An aggregate without `GROUP BY` yields one row even for no gifts: zeros, and null for
    // `first`. The `LEFT JOIN` keeps gifts without an allocation, which are the pending ones; an
    // allocation without parts makes a gift uncounted. Both kinds still count in the full totals.
    const [totals] = this.#rows<GiftTotals>(
      `SELECT COUNT(*) AS records, TOTAL(units) AS units, TOTAL(units * diamonds_each) AS diamonds,
         TOTAL(units * points_each) AS points,
         COUNT(*) FILTER (WHERE ${pending}) AS pendingRecords,
         TOTAL(units * points_each) FILTER (WHERE ${pending}) AS pendingPoints,
         COUNT(*) FILTER (WHERE ${uncounted}) AS uncountedRecords,
         TOTAL(units * points_each) FILTER (WHERE ${uncounted}) AS uncountedPoints,
         MIN(at) AS first
       FROM ${GIFTS} LEFT JOIN allocations AS a ON a.gift_ref = g.id AND a.superseded_at IS NULL`,
      times,
    );
    return totals as GiftTotals;
  }

  /**
   * `MAX` settles on one name for a viewer who used several: the greatest in text order, not the
   * latest.
   */
  viewers(times: readonly Period[], limit: number): ViewerRankRow[] {
    return this.#rows<ViewerRankRow>(
      `SELECT user_id AS userId, MAX(unique_id) AS uniqueId, MAX(nickname) AS nickname,
         TOTAL(units * diamonds_each) AS diamonds, TOTAL(units) AS units
       FROM ${GIFTS} GROUP BY user_id ORDER BY diamonds DESC, user_id LIMIT ?`,
      times,
      limit,
    );
  }

  gifters(leastDiamonds: number): number {
    const text = `SELECT user_id FROM ${GIFTS} GROUP BY user_id HAVING TOTAL(units * diamonds_each) >= ?`;
    return this.#rows(text, [ALWAYS], leastDiamonds).length;
  }

  /**
   * The inner query finds the lowest row id of each kind of gift, and the join takes the name from
   * that row; the map keeps the same order.
   */
  giftCounts(): Map<string, GiftCount> {
    const rows = this.#rows<GiftCount & { giftId: string }>(
      `SELECT gift_id AS giftId, gift_name AS name, sums.units, diamonds, lastAt
       FROM (SELECT MIN(g.id) AS id, TOTAL(units) AS units, TOTAL(units * diamonds_each) AS diamonds, MAX(at) AS lastAt
             FROM ${GIFTS} GROUP BY gift_id) AS sums
       JOIN gifts USING (id) ORDER BY id`,
      [ALWAYS],
    );
    return new Map(rows.map(({ giftId, ...count }) => [giftId, count]));
  }

  credits(times: readonly Period[]): TimelineEntry[] {
    return this.#rows<TimelineEntry>(
      `SELECT at, p.dancer_id AS dancerId, rule, diamonds_each AS each, units * ${SHARE} AS units,
         units * points_each * ${SHARE} AS points
       FROM ${CREDITS} ORDER BY at, g.id, p.rowid`,
      times,
    );
  }

  receipts(time: Period): ReceivedTimelineEntry[] {
    return this.#rows<ReceivedTimelineEntry>(
      `SELECT at, CAST(units * points_each AS REAL) AS points FROM ${GIFTS} ORDER BY at, g.id`,
      [time],
    );
  }

  #perDancer(value: string, times: readonly Period[]): Map<string, number> {
    const rows = this.#rows<{ dancerId: string; value: number }>(
      `SELECT p.dancer_id AS dancerId, ${value} AS value FROM ${CREDITS} GROUP BY p.dancer_id`,
      times,
    );
    return new Map(rows.map(({ dancerId, value }) => [dancerId, value]));
  }

  /**
   * Binds the periods, then the session, then `values`: a query must contain `GIFTS` exactly once,
   * ahead of its own placeholders.
   */
  #rows<Row extends object>(text: string, times: readonly Period[], ...values: number[]): Row[] {
    return this.#store.all<Row>(text, JSON.stringify(times), this.#sessionId, ...values);
  }
}
