/*
 * Picks a lucky viewer at random and keeps the record of who has won. The winner comes back
 * without `at`, which has to be added before she can join the list that makes the next state.
 * Saved data is checked and then put through the same function as live data, so the limit and
 * `last` are worked out afresh and not read from the file.
 */
import type { ExtrasSettings } from '../../../../common/live/extras-settings.ts';
import type { ViewerRankRow } from '../../../../common/live/ledger-records.ts';
import type { LuckyWinner } from '../../../../common/live/overlay-state.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { refuse } from '../../checks.ts';
import { aText, orAbsent } from '../formats/shapes.ts';

const KEPT_WINNERS = 50;

/** The draws of one session. */
export interface LuckyDrawState {
  readonly sessionId: string;
  /** The first one first. */
  readonly winners: LuckyWinner[];
  readonly last: LuckyWinner | null;
  /** What the last one has won: the settings may name the next prize. */
  readonly title?: string;
}

/** Everybody who may win has the same chance, whatever she sent. `random`: from 0 to below 1. */
export function luckyDraw(
  { minDiamonds, excludeWinners }: ExtrasSettings['luckyDraw'],
  candidates: readonly ViewerRankRow[],
  earlier: readonly LuckyWinner[],
  random: () => number,
): Omit<LuckyWinner, 'at'> {
  const excluded = new Set(excludeWinners ? earlier.map(({ userId }) => userId) : []);
  const pool = candidates.filter(({ userId, diamonds }) => diamonds >= minDiamonds && !excluded.has(userId));
  // With 3 in the pool, a `random()` of 0.7 gives index 2. An empty pool gives index 0, which
  // holds nothing, and so ends in the refusal.
  const { userId, uniqueId, nickname, diamonds } =
    pool[Math.floor(random() * pool.length)] ?? refuse('Không có người xem nào đủ điều kiện để rút thăm.');
  return { userId, name: nickname || uniqueId || userId, diamonds };
}

export function drawState(sessionId: string, winners: readonly LuckyWinner[], title?: string): LuckyDrawState {
  return { sessionId, winners: winners.slice(-KEPT_WINNERS), last: winners.at(-1) ?? null, title };
}

export function savedDraw(stored: unknown): LuckyDrawState | null {
  const { sessionId, winners, title } = isRecord(stored) ? stored : {};
  // A broken winner is dropped alone, while a bad session id, list or title discards the whole
  // draw.
  return typeof sessionId === 'string' && Array.isArray(winners) && orAbsent(aText)(title)
    ? drawState(sessionId, winners.filter(isWinner), title)
    : null;
}

function isWinner(stored: unknown): stored is LuckyWinner {
  const { userId, name, diamonds, at } = isRecord(stored) ? stored : {};
  return (
    typeof userId === 'string' && typeof name === 'string' && typeof diamonds === 'number' && typeof at === 'number'
  );
}
