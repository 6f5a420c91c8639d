/*
 * Opens the SQLite file of the reports, creates the tables it lacks, and runs SQL through
 * statements cached by their text. All calls on one instance share one connection, so whatever is
 * run while a transaction awaits its work becomes part of that transaction; LiveStore therefore
 * reads through a second instance. Damage found at opening is thrown as DamagedReports, other
 * errors unchanged.
 */
import { existsSync, rmSync } from 'node:fs';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { isDamage, isEmptied } from '../../common/node/sqlite-damage.ts';
import { DamagedFile } from '../damaged-file.ts';

/**
 * Runs at every opening, so a changed column here doesn't reach a table that already exists.
 * Inserts elsewhere name no columns and rely on this order. Parts have no key of their own: their
 * rowid keeps the order in which a gift's Dancers were written.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS sessions (
  id TEXT PRIMARY KEY, room_id TEXT NOT NULL, room_name TEXT, account TEXT NOT NULL, source TEXT NOT NULL, device TEXT,
  started_at INTEGER NOT NULL, ended_at INTEGER, uploaded_at INTEGER NOT NULL, gift_count INTEGER NOT NULL,
  units INTEGER NOT NULL, diamonds INTEGER NOT NULL, points REAL NOT NULL, pending_count INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS dancers (
  session_id TEXT NOT NULL, dancer_id TEXT NOT NULL, name TEXT NOT NULL,
  PRIMARY KEY (session_id, dancer_id)
);
CREATE TABLE IF NOT EXISTS gifts (
  session_id TEXT NOT NULL, id INTEGER NOT NULL, at INTEGER NOT NULL, user_id TEXT NOT NULL, unique_id TEXT,
  nickname TEXT, gift_id TEXT NOT NULL, gift_name TEXT, units INTEGER NOT NULL, diamonds_each INTEGER NOT NULL,
  points_each INTEGER NOT NULL, rule TEXT,
  PRIMARY KEY (session_id, id)
);
CREATE TABLE IF NOT EXISTS gift_parts (
  session_id TEXT NOT NULL, gift_id INTEGER NOT NULL, dancer_id TEXT NOT NULL, share REAL NOT NULL
);
CREATE TABLE IF NOT EXISTS rounds (
  session_id TEXT NOT NULL, id INTEGER NOT NULL, number INTEGER NOT NULL, mode TEXT NOT NULL,
  started_at INTEGER NOT NULL, ended_at INTEGER,
  PRIMARY KEY (session_id, id)
);
CREATE TABLE IF NOT EXISTS adjustments (
  session_id TEXT NOT NULL, id INTEGER NOT NULL, round_id INTEGER, dancer_id TEXT NOT NULL, points INTEGER NOT NULL,
  actor TEXT, reason TEXT, at INTEGER NOT NULL,
  PRIMARY KEY (session_id, id)
);
CREATE INDEX IF NOT EXISTS sessions_started ON sessions (started_at);
CREATE INDEX IF NOT EXISTS parts_session ON gift_parts (session_id, dancer_id);
-- With these two a round costs its own gifts, and not those of the whole session.
CREATE INDEX IF NOT EXISTS gifts_at ON gifts (session_id, at, id);
CREATE INDEX IF NOT EXISTS parts_gift ON gift_parts (session_id, gift_id);
`;

/** Told apart from the other files, because a PC can do without its own reports. */
export class DamagedReports extends DamagedFile {}

/** One connection to the reports' file. Each statement is prepared once. */
export class ReportDatabase {
  readonly #db: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();

  constructor(file: string) {
    // Checked before opening, because SQLite takes an empty file for a new database and would fill
    // it with empty tables.
    if (isEmptied(file)) throw new DamagedReports(file);
    // Has to be asked first: opening creates the file.
    const isNew = !existsSync(file);
    this.#db = new DatabaseSync(file);
    try {
      // The timeout comes first, so that the steps after it wait up to 5 seconds for another
      // connection's lock. WAL lets reports read the last committed state during an upload.
      this.#db.exec(`PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; ${SCHEMA}`);
    } catch (error) {
      this.#db.close();
      // A full disk leaves a new file empty, and the next start would call that one damaged.
      if (isNew && isEmptied(file)) rmSync(file);
      throw isDamage(error) ? new DamagedReports(file, error) : error;
    }
  }

  run(sql: string, ...values: SQLInputValue[]): void {
    this.#statement(sql).run(...values);
  }

  all<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    return this.#statement(sql).all(...values) as Row[];
  }

  /** Reads each row when it is asked for. */
  each<Row>(sql: string, ...values: SQLInputValue[]): Iterable<Row> {
    // The cached statement is shared, so the same SQL must not be started again on this instance
    // while its rows are still being read.
    return this.#statement(sql).iterate(...values) as Iterable<Row>;
  }

  /** The caller starts no other before this one has ended. */
  async transaction<Result>(work: () => Promise<Result>): Promise<Result> {
    // Takes the write lock at once, so a wait for another writer comes before the work and not
    // halfway through it.
    this.#db.exec('BEGIN IMMEDIATE');
    try {
      const result = await work();
      this.#db.exec('COMMIT');
      return result;
    } catch (error) {
      // SQLite may have rolled back by itself, or close() may have come during the work. A
      // ROLLBACK would then throw and hide the first error.
      if (this.#db.isOpen && this.#db.isTransaction) this.#db.exec('ROLLBACK');
      throw error;
    }
  }

  close(): void {
    this.#db.close();
  }

  #statement(sql: string): StatementSync {
    // Entries stay until the instance goes, so values belong in parameters: written into the SQL,
    // each would add a statement.
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#db.prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }
}
