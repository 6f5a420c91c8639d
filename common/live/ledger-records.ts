import type { AllocationRule } from './gift-music.ts';

// Records of the gift ledger that the live pages show as they are. Times are milliseconds since the epoch.

/** Stored for an adjustment that the MC gave no reason for. */
export const PLAIN_ADJUSTMENT = 'Điều chỉnh của MC';

/** A Dancer's part of a gift: her weight divided by the sum of all weights. */
export interface AllocationPart {
  readonly dancerId: string;
  readonly weight: number;
}

/** Whom a gift counts for; without parts for nobody. A gift that waits for the MC has no allocation at all. */
export interface Allocation {
  readonly rule: AllocationRule;
  readonly parts: readonly AllocationPart[];
}

/** An allocation as it stands in the ledger. */
export interface ActiveAllocation extends Allocation {
  readonly id: number;
  readonly actor: string;
  readonly reason: string | null;
  readonly createdAt: number;
}

/** One booked gift. */
export interface LedgerGift {
  readonly id: number;
  readonly sessionId: string;
  /** When its message was received. */
  readonly at: number;
  readonly userId: string;
  readonly uniqueId: string | null;
  readonly nickname: string | null;
  /** The guest who received it; null for the host. */
  readonly toUserId: string | null;
  readonly giftId: string;
  readonly giftName: string | null;
  readonly units: number;
  readonly diamondsEach: number;
  readonly pointsEach: number;
  /** Null while the gift waits for the MC. */
  readonly allocation: ActiveAllocation | null;
}

/** A Dancer's points, rounded to six decimals. */
export interface ScoreboardRow {
  dancerId: string;
  giftPoints: number;
  /** The MC's bonuses and penalties. */
  adjustPoints: number;
  total: number;
}

export interface ReceivedSummary {
  /** How many gifts were booked. */
  records: number;
  units: number;
  diamonds: number;
  points: number;
  /** Those that wait for the MC. */
  pendingRecords: number;
  pendingPoints: number;
}

export interface ViewerRankRow {
  userId: string;
  uniqueId: string | null;
  nickname: string | null;
  diamonds: number;
  units: number;
}

/** A guest of the live who received gifts. */
export interface ReceiverRow {
  memberId: string;
  nickname: string | null;
  /** How many gifts she received. */
  gifts: number;
  diamonds: number;
  lastAt: number;
}

export interface AdjustmentRecord {
  id: number;
  /** Null for an adjustment of the session alone. */
  roundId: number | null;
  dancerId: string;
  points: number;
  actor: string;
  reason: string;
  at: number;
}
