import { LedgerRecords } from './records.ts';

/**
 * The store of record of the live side: sessions, every gift with the Dancers it counts for, rounds and corrections, in
 * one SQLite file. Every operation is synchronous and every write is whole or not there at all.
 *
 * One class to its callers, written in layers, each on top of the one before: store, sessions, booking, boards,
 * corrections, audience, records.
 */
export class GiftLedger extends LedgerRecords {}
