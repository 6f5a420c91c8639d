import type { SQLInputValue } from 'node:sqlite';
import type { LedgerGift } from '../../../common/live/ledger-records.ts';
import type { LedgerStore } from './ledger-store.ts';

/** Read in some milliseconds. */
const GIFTS_AT_ONCE = 500;

/**
 * The database writes the records as JSON: a long live has 100,000 gifts, and taking them over column by column costs
 * half as much again.
 */
const GIFTS = `SELECT json_group_array(json_object(
    'id', g.id, 'sessionId', g.session_id, 'at', g.at, 'userId', g.user_id, 'uniqueId', g.unique_id,
    'nickname', g.nickname, 'toUserId', g.to_user_id, 'giftId', g.gift_id, 'giftName', g.gift_name, 'units', g.units,
    'diamondsEach', g.diamonds_each, 'pointsEach', g.points_each,
    'allocation', iif(a.id IS NULL, NULL, json_object(
      'id', a.id, 'rule', a.rule, 'actor', a.actor, 'reason', a.reason, 'createdAt', a.created_at,
      'parts', (SELECT json_group_array(json_object('dancerId', dancer_id, 'weight', weight) ORDER BY rowid)
                FROM allocation_parts WHERE allocation_id = a.id)))) ORDER BY g.id) AS gifts
  FROM gifts AS g LEFT JOIN allocations AS a ON a.gift_ref = g.id AND a.superseded_at IS NULL`;

export function readGift(store: LedgerStore, giftRef: number): LedgerGift | undefined {
  return readGifts(store, 'g.id = ?', giftRef)[0];
}

/** The gifts of a session in booking order, some at a time, up to the last one booked meanwhile. */
export function* sessionGifts(store: LedgerStore, sessionId: string): Generator<LedgerGift[], void> {
  for (let read = 0; ; ) {
    const next = store.one<{ first: number | null; last: number }>(
      'SELECT MIN(id) AS first, MAX(id) AS last FROM gifts WHERE session_id = ? AND id > ?',
      sessionId,
      read,
    );
    if (!next || next.first === null) return;
    for (let from = next.first; from <= next.last; from = read + 1) {
      read = Math.min(from + GIFTS_AT_ONCE - 1, next.last);
      // The plus keeps the database from going through the whole session for each part of it.
      yield readGifts(store, '+g.session_id = ? AND g.id BETWEEN ? AND ?', sessionId, from, read);
    }
  }
}

function readGifts(store: LedgerStore, condition: string, ...values: SQLInputValue[]): LedgerGift[] {
  const row = store.one<{ gifts: string }>(`${GIFTS} WHERE ${condition}`, ...values);
  return JSON.parse(row?.gifts ?? '[]') as LedgerGift[];
}
