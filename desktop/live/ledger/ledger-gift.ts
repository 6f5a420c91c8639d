import type { Allocation, AllocationPart, LedgerGift } from '../../../common/ledger-records.ts';
import type { LedgerStore } from './ledger-store.ts';

/** A row for each part of a gift's active allocation, one for a gift without parts. */
interface GiftRow extends Omit<LedgerGift, 'allocation'> {
  allocationId: number | null;
  rule: Allocation['rule'];
  actor: string;
  reason: string | null;
  createdAt: number;
  dancerId: string | null;
  weight: number;
}

const GIFTS = `SELECT g.id, g.session_id AS sessionId, g.at, g.user_id AS userId, g.unique_id AS uniqueId, g.nickname,
    g.to_user_id AS toUserId, g.gift_id AS giftId, g.gift_name AS giftName, g.units, g.diamonds_each AS diamondsEach,
    g.points_each AS pointsEach, a.id AS allocationId, a.rule, a.actor, a.reason, a.created_at AS createdAt,
    p.dancer_id AS dancerId, p.weight
  FROM gifts g
  LEFT JOIN allocations a ON a.gift_ref = g.id AND a.superseded_at IS NULL
  LEFT JOIN allocation_parts p ON p.allocation_id = a.id`;

/** The gifts that a condition on `g` picks, in booking order. */
export function readGifts(store: LedgerStore, condition: string, value: string | number): LedgerGift[] {
  const rows = store.sql(`${GIFTS} WHERE ${condition} ORDER BY g.id, p.rowid`).iterate(value) as Iterable<GiftRow>;
  const gifts: LedgerGift[] = [];
  let parts: AllocationPart[] = [];
  for (const row of rows) {
    if (gifts.at(-1)?.id !== row.id) {
      parts = [];
      gifts.push(toGift(row, parts));
    }
    if (row.dancerId !== null) parts.push({ dancerId: row.dancerId, weight: row.weight });
  }
  return gifts;
}

/** Field by field: copying the rest of a database row takes twice as long, and a long live has 100,000 gifts. */
function toGift(row: GiftRow, parts: AllocationPart[]): LedgerGift {
  return {
    id: row.id,
    sessionId: row.sessionId,
    at: row.at,
    userId: row.userId,
    uniqueId: row.uniqueId,
    nickname: row.nickname,
    toUserId: row.toUserId,
    giftId: row.giftId,
    giftName: row.giftName,
    units: row.units,
    diamondsEach: row.diamondsEach,
    pointsEach: row.pointsEach,
    allocation:
      row.allocationId === null
        ? null
        : {
            id: row.allocationId,
            rule: row.rule,
            actor: row.actor,
            reason: row.reason,
            createdAt: row.createdAt,
            parts,
          },
  };
}
