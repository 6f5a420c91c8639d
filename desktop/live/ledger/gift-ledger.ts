import { LedgerBooking } from './booking.ts';

/**
 * The store of record of the live side: sessions, every gift with the Dancers it counts for, rounds and corrections, in
 * one SQLite file. Every operation is synchronous.
 */
export class GiftLedger extends LedgerBooking {}
