import type { AdjustmentRecord, AllocationPart } from '../../../common/live/ledger-records.ts';
import type { LedgerBooking } from './booking.ts';
import type { LedgerStore } from './ledger-store.ts';

export interface AllocationHistoryEntry {
  id: number;
  rule: string;
  actor: string;
  reason: string | null;
  createdAt: number;
  /** Null for the active one. */
  supersededAt: number | null;
  parts: AllocationPart[];
}

export interface SourceLogEntry {
  at: number;
  status: string;
  detail: string | null;
}

export interface AuditEntry {
  id: number;
  at: number;
  actor: string;
  action: string;
  target: string | null;
  /** JSON texts. */
  before: string | null;
  after: string | null;
}

/** What was done to the ledger, by whom and when. */
export class LedgerRecords {
  readonly #store: LedgerStore;
  readonly #booking: LedgerBooking;

  constructor(store: LedgerStore, booking: LedgerBooking) {
    this.#store = store;
    this.#booking = booking;
  }

  /** The session's bonuses and penalties, newest first. */
  adjustments(sessionId: string, { limit = 20 }: { limit?: number } = {}): AdjustmentRecord[] {
    return this.#store.all<AdjustmentRecord>(
      `SELECT id, round_id AS roundId, dancer_id AS dancerId, points, actor, reason, at
       FROM adjustments WHERE session_id = ? ORDER BY id DESC LIMIT ?`,
      sessionId,
      limit,
    );
  }

  /** Every allocation that a gift ever had, oldest first. */
  giftHistory(giftRef: number): AllocationHistoryEntry[] {
    return this.#store
      .all<Omit<AllocationHistoryEntry, 'parts'>>(
        `SELECT id, rule, actor, reason, created_at AS createdAt, superseded_at AS supersededAt
       FROM allocations WHERE gift_ref = ? ORDER BY id`,
        giftRef,
      )
      .map((allocation) => ({ ...allocation, parts: this.#booking.parts(allocation.id) }));
  }

  /** When the session's latest gift came; null before the first. */
  lastGiftAt(sessionId: string): number | null {
    const sql = 'SELECT max(at) AS at FROM gifts WHERE session_id = ?';
    return this.#store.one<{ at: number | null }>(sql, sessionId)?.at ?? null;
  }

  /** When it last had a gift or a like; null before its first gift. */
  lastSignAt(sessionId: string): number | null {
    const giftAt = this.lastGiftAt(sessionId);
    const sql = 'SELECT max(last_at) AS at FROM likes WHERE session_id = ?';
    return giftAt && Math.max(giftAt, this.#store.one<{ at: number | null }>(sql, sessionId)?.at ?? 0);
  }

  /** The states of the gift source's connection, as they were noted. */
  sourceLog(sessionId: string): SourceLogEntry[] {
    return this.#store.all<SourceLogEntry>(
      'SELECT at, status, detail FROM source_status WHERE session_id = ? ORDER BY id',
      sessionId,
    );
  }

  /** The newest lines of the audit trail, newest first. */
  auditLog(limit = 200): AuditEntry[] {
    return this.#store.all<AuditEntry>(
      'SELECT id, at, actor, action, target, before, after FROM audit ORDER BY id DESC LIMIT ?',
      limit,
    );
  }
}
