import { EventEmitter } from 'node:events';
import type { DatabaseSync } from 'node:sqlite';
import { setAside } from '../set-aside.ts';
import { LedgerAudience } from './audience.ts';
import { LedgerBoards } from './boards.ts';
import { LedgerBooking } from './booking.ts';
import { LedgerError } from './checks.ts';
import { LedgerCorrections } from './corrections.ts';
import { KeptBoards } from './kept-boards.ts';
import { type LedgerEvents, LedgerStore } from './ledger-store.ts';
import { LedgerRecords } from './records.ts';
import { damagedLedger, isMarkedDamaged, openLedgerDatabase } from './schema.ts';
import { LedgerSessions } from './sessions.ts';

/**
 * The store of record of the live side: sessions, every gift with the Dancers it counts for, rounds and corrections, in
 * one SQLite file. Every operation is synchronous and every write is whole or not there at all.
 */
export class GiftLedger extends EventEmitter<LedgerEvents> {
  /** The open connection. SQL on its tables is written in this folder alone. */
  readonly db: DatabaseSync;
  readonly sessions: LedgerSessions;
  readonly booking: LedgerBooking;
  readonly boards: LedgerBoards;
  readonly corrections: LedgerCorrections;
  readonly audience: LedgerAudience;
  readonly records: LedgerRecords;

  /** Opens or creates a ledger file, or ":memory:". `now`: the time of every change that isn't told its own. */
  constructor(file: string, now: () => number = Date.now) {
    super();
    this.db = openLedgerDatabase(file);
    const store = new LedgerStore(this.db, this, now);
    const kept = new KeptBoards(store);
    this.sessions = new LedgerSessions(store, kept);
    this.booking = new LedgerBooking(store, kept, this.sessions);
    this.boards = new LedgerBoards(store, kept, this.sessions);
    this.corrections = new LedgerCorrections(store, kept, this.sessions, this.booking);
    this.audience = new LedgerAudience(store);
    this.records = new LedgerRecords(store, this.booking);
  }

  /** What the MC is told once damage was found in the open file, by whomever. */
  faults(): string[] {
    return isMarkedDamaged(this.db) ? [damagedLedger(this.db.location()).message] : [];
  }

  close(): void {
    this.db.close();
  }
}

/**
 * Opens the ledger that the app books in. A damaged one is set aside, so that tonight's live can be booked in a new one;
 * any other failure is raised.
 */
export function openLedger(file: string, now: () => number): { ledger: GiftLedger; setAside?: string } {
  let ledger: GiftLedger | undefined;
  try {
    ledger = new GiftLedger(file, now);
    // The start goes on with what is open: damage there must be found before it.
    ledger.sessions.latestTime();
    return { ledger };
  } catch (error) {
    ledger?.close();
    if (!(error instanceof LedgerError && error.code === 'GIFT_LEDGER_DAMAGED')) throw error;
    console.error(error);
    const aside = setAside(file);
    return { ledger: new GiftLedger(file, now), setAside: aside };
  }
}
