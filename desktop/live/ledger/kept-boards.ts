import { setImmediate as otherWork } from 'node:timers/promises';
import type { ActiveAllocation, LedgerGift } from '../../../common/live/ledger-records.ts';
import { sessionGifts } from './ledger-gift.ts';
import type { LedgerStore } from './ledger-store.ts';
import { LiveBoards } from './live-boards.ts';
import type { SessionBoards } from './session-boards.ts';
import { StoredBoards } from './stored-boards.ts';

/** The boards of each session, kept from their first use on. Whoever commits a change of gifts tells it here. */
export class KeptBoards {
  readonly #store: LedgerStore;
  readonly #open = new Map<string, LiveBoards>();
  /** Profile cards ask for the same ones with every redraw. */
  readonly #ended = new Map<string, StoredBoards>();

  constructor(store: LedgerStore) {
    this.#store = store;
  }

  of(sessionId: string): SessionBoards {
    const known = this.#open.get(sessionId) ?? this.#ended.get(sessionId);
    if (known) return known;
    if (this.#store.one('SELECT 1 FROM sessions WHERE id = ? AND ended_at IS NULL', sessionId)) {
      const live = new LiveBoards(() => sessionGifts(this.#store, sessionId));
      this.#open.set(sessionId, live);
      return live;
    }
    const stored = new StoredBoards(this.#store, sessionId);
    this.#ended.set(sessionId, stored);
    return stored;
  }

  /** Brings the gifts of these open sessions into memory, bit by bit. */
  async read(sessionIds: readonly string[]): Promise<void> {
    for (const id of sessionIds) this.of(id);
    for (const boards of this.#open.values()) {
      while (this.#store.db.isOpen && !boards.read()) await otherWork();
    }
  }

  add(gift: LedgerGift): void {
    this.#open.get(gift.sessionId)?.add(gift);
  }

  reallocate(giftRef: number, allocation: ActiveAllocation | null): void {
    for (const boards of this.#open.values()) boards.reallocate(giftRef, allocation);
  }

  /** The session has ended: its gifts leave the memory. */
  forget(sessionId: string): void {
    this.#open.delete(sessionId);
  }

  /** The gifts of a session that has ended were credited anew. */
  forgetEnded(sessionId: string): void {
    this.#ended.delete(sessionId);
  }
}
