import type { AllocationRule } from '../../../common/live/gift-music.ts';
import type { LedgerGift, ReceivedSummary, ViewerRankRow } from '../../../common/live/ledger-records.ts';
import type { Period } from './period.ts';

/**
 * What the gifts of one session amount to within given times, which never overlap. The ledger reads an open session's
 * boards from memory and an ended one's from the database; both give the same answers.
 */
export interface SessionBoards {
  /** In booking order. */
  gifts(): readonly LedgerGift[];
  /** Dancer id → her points, not rounded. */
  shares(times: readonly Period[]): ReadonlyMap<string, number>;
  /** Dancer id → how many viewers sent her gifts. */
  supporters(times: readonly Period[]): ReadonlyMap<string, number>;
  totals(times: readonly Period[]): GiftTotals;
  /** Most diamonds first, then by id in byte order. */
  viewers(times: readonly Period[], limit: number): ViewerRankRow[];
  /** How many viewers sent at least that many diamonds. */
  gifters(leastDiamonds: number): number;
  /** By gift id, in the order in which each was first booked. */
  giftCounts(): ReadonlyMap<string, GiftCount>;
  /** Every Dancer's part of every gift, in time order. No copy: it may grow with the next gift. */
  credits(times: readonly Period[]): readonly TimelineEntry[];
  /** Every gift, whoever it was credited to, in time order. */
  receipts(time: Period): ReceivedTimelineEntry[];
}

export interface GiftTotals extends ReceivedSummary {
  /** Those that count for nobody. */
  uncountedRecords: number;
  uncountedPoints: number;
  /** When the first of them came; null without any. */
  first: number | null;
}

export interface GiftCount {
  /** As the first of them was called. */
  name: string | null;
  units: number;
  diamonds: number;
  lastAt: number;
}

export interface TimelineEntry {
  readonly at: number;
  readonly dancerId: string;
  readonly rule: AllocationRule | 'adjust';
  /** Price of one unit in diamonds; adjustments have none. */
  readonly each?: number;
  /** Her share of the units, not rounded; 0 for an adjustment. */
  readonly units: number;
  /** Her share of the points, not rounded. */
  readonly points: number;
}

export interface ReceivedTimelineEntry {
  readonly at: number;
  readonly points: number;
}
