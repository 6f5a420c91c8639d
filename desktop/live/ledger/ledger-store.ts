import type { EventEmitter } from 'node:events';
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import type { Allocation, LedgerGift } from '../../../common/live/ledger-records.ts';
import { isDamage } from '../../../common/node/sqlite-damage.ts';
import { damagedLedger, markDamaged } from './schema.ts';
import { Statement } from './statement.ts';

/** Both events follow the commit. Whatever a listener throws reaches the caller of the operation; the change stays. */
export type LedgerEvents = {
  /** A gift was booked. Corrections never announce it again. */
  gift: [{ sessionId: string; simulated: boolean; gift: LedgerGift; allocation: Allocation | null }];
  /** Gifts, allocations, rounds, adjustments or the end of a session changed. */
  changed: [{ sessionId: string }];
};

/** What the parts of the ledger share of its database: statements, transactions and the audit trail. */
export class LedgerStore {
  readonly db: DatabaseSync;
  /** Milliseconds since the epoch. */
  readonly now: () => number;
  readonly #events: EventEmitter<LedgerEvents>;
  readonly #statements = new Map<string, Statement>();
  #effects: (() => void)[] = [];
  #isDamaged = false;

  constructor(db: DatabaseSync, events: EventEmitter<LedgerEvents>, now: () => number = Date.now) {
    this.db = db;
    this.now = now;
    this.#events = events;
  }

  /** The prepared statement of a text, made once. */
  sql(text: string): Statement {
    let statement = this.#statements.get(text);
    if (!statement) {
      statement = new Statement(this.db.prepare(text), (error) => this.#raise(error));
      this.#statements.set(text, statement);
    }
    return statement;
  }

  /** Runs a job in one transaction, which takes the write lock at once. Transactions don't nest. */
  tx<Result>(job: () => Result): Result {
    this.sql('BEGIN IMMEDIATE').run();
    this.#effects = [];
    let result: Result;
    try {
      result = job();
      this.sql('COMMIT').run();
    } catch (error) {
      // Some failures, such as a full disk, have already ended the transaction.
      if (this.db.isTransaction) this.sql('ROLLBACK').run();
      if (this.#isDamaged) markDamaged(this.db);
      throw error;
    }
    const effects = this.#effects;
    for (const effect of effects) effect();
    return result;
  }

  /** Within `tx`: what follows the commit, in this order, and never happens when the transaction fails. */
  afterCommit(effect: () => void): void {
    this.#effects.push(effect);
  }

  announceGift(booked: LedgerEvents['gift'][0]): void {
    this.afterCommit(() => this.#events.emit('gift', booked));
  }

  announceChange(sessionId: string): void {
    this.afterCommit(() => this.#events.emit('changed', { sessionId }));
  }

  /** Adds a line to the audit trail. A value that is null is kept as such, an absent one leaves its column empty. */
  audit(
    actor: string,
    action: string,
    target: string | number | null,
    before?: unknown,
    after?: unknown,
    at: number = this.now(),
  ): void {
    this.sql('INSERT INTO audit (at, actor, action, target, before, after) VALUES (?, ?, ?, ?, ?, ?)').run(
      at,
      actor,
      action,
      target === null ? null : String(target),
      JSON.stringify(before) ?? null,
      JSON.stringify(after) ?? null,
    );
  }

  /** The rows of a query as plain objects. The caller names their type, which the text of the query settles. */
  all<Row extends object>(text: string, ...values: SQLInputValue[]): Row[] {
    return this.sql(text)
      .all(...values)
      .map((row) => ({ ...row }) as Row);
  }

  one<Row extends object>(text: string, ...values: SQLInputValue[]): Row | undefined {
    const row = this.sql(text).get(...values);
    return row && ({ ...row } as Row);
  }

  /** Damage says what to do about it, and lets the next start know. */
  #raise(error: unknown): never {
    if (!isDamage(error)) throw error;
    this.#isDamaged = true;
    if (!this.db.isTransaction) markDamaged(this.db);
    throw damagedLedger(this.db.location(), error);
  }
}
