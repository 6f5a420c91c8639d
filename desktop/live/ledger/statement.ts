/*
 * Runs a `node:sqlite` statement prepared beforehand and sends whatever it throws through one
 * handler. The methods hand their values on and return the driver's result as it is; `raise` never
 * returns, so a failed call ends in a throw, not in an empty result.
 */
import type { SQLInputValue, SQLOutputValue, StatementResultingChanges, StatementSync } from 'node:sqlite';

/** A prepared statement of the ledger. Whatever it fails with, `raise` decides what the caller hears. */
export class Statement {
  readonly #prepared: StatementSync;
  readonly #raise: (error: unknown) => never;

  constructor(prepared: StatementSync, raise: (error: unknown) => never) {
    this.#prepared = prepared;
    this.#raise = raise;
  }

  run(...values: SQLInputValue[]): StatementResultingChanges {
    try {
      return this.#prepared.run(...values);
    } catch (error) {
      return this.#raise(error);
    }
  }

  runNamed(values: Record<string, SQLInputValue>): StatementResultingChanges {
    try {
      // A single object binds by parameter name, so its keys must match the names in the SQL text.
      return this.#prepared.run(values);
    } catch (error) {
      return this.#raise(error);
    }
  }

  get(...values: SQLInputValue[]): Record<string, SQLOutputValue> | undefined {
    try {
      return this.#prepared.get(...values);
    } catch (error) {
      return this.#raise(error);
    }
  }

  all(...values: SQLInputValue[]): Record<string, SQLOutputValue>[] {
    try {
      return this.#prepared.all(...values);
    } catch (error) {
      return this.#raise(error);
    }
  }
}
