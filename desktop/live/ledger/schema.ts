/*
 * Lays out the SQLite file of the gift ledger, opens it and decides whether it may be used.
 * Opening goes from checks that only read, through the journal settings, to one transaction that
 * creates what is missing. Damage is remembered in the file itself: a connection that meets it
 * sets a mark, and the next opening finds the mark and refuses the file. Refusals for damage are
 * built in one place, so that they carry the same code and message wherever they arise.
 */
import { DatabaseSync } from 'node:sqlite';
import { isDamage, isEmptied } from '../../../common/node/sqlite-damage.ts';
import { quietly } from '../../../common/quietly.ts';
import { LedgerError } from './checks.ts';

/**
 * Kept as text in the meta table. An existing row is never overwritten on opening, so a new number
 * here makes ledgers with the old one be refused; nothing in the opening converts them.
 */
const SCHEMA_VERSION = 1;

/** The `user_version` of a ledger in which damage was found. It is in the file: a backup copied over that has none. */
const DAMAGED = 1;

/**
 * Runs at every opening. IF NOT EXISTS adds missing tables and indexes but leaves an existing
 * table as it is, so a changed column doesn't reach old files. Sessions are inserted by position,
 * without column names, so the order of their columns matters too. A corrected allocation stays in
 * its table with superseded_at set; the partial unique index covers only rows without it, which
 * allows many old allocations of a gift beside one active.
 */
const SCHEMA = `
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS sessions (
  id TEXT PRIMARY KEY,
  team_id TEXT NOT NULL,
  tiktok_account TEXT NOT NULL,
  source TEXT NOT NULL,
  simulated INTEGER NOT NULL,
  rules TEXT NOT NULL,
  started_at INTEGER NOT NULL,
  ended_at INTEGER
);
CREATE TABLE IF NOT EXISTS raw_events (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  msg_id TEXT NOT NULL,
  received_at INTEGER NOT NULL,
  payload TEXT NOT NULL,
  outcome TEXT NOT NULL,
  UNIQUE (session_id, msg_id)
);
CREATE TABLE IF NOT EXISTS combos (
  session_id TEXT NOT NULL,
  combo_key TEXT NOT NULL,
  counted INTEGER NOT NULL,
  ended INTEGER NOT NULL,
  PRIMARY KEY (session_id, combo_key)
);
CREATE TABLE IF NOT EXISTS gifts (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  raw_event_id INTEGER NOT NULL REFERENCES raw_events (id),
  at INTEGER NOT NULL,
  user_id TEXT NOT NULL,
  unique_id TEXT,
  nickname TEXT,
  to_user_id TEXT,
  gift_id TEXT NOT NULL,
  gift_name TEXT,
  units INTEGER NOT NULL CHECK (units > 0),
  diamonds_each INTEGER NOT NULL,
  points_each INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS allocations (
  id INTEGER PRIMARY KEY,
  gift_ref INTEGER NOT NULL REFERENCES gifts (id),
  rule TEXT NOT NULL,
  actor TEXT NOT NULL,
  reason TEXT,
  created_at INTEGER NOT NULL,
  superseded_at INTEGER
);
CREATE TABLE IF NOT EXISTS allocation_parts (
  allocation_id INTEGER NOT NULL REFERENCES allocations (id),
  dancer_id TEXT NOT NULL,
  weight INTEGER NOT NULL CHECK (weight > 0),
  PRIMARY KEY (allocation_id, dancer_id)
);
CREATE TABLE IF NOT EXISTS viewer_bindings (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  user_id TEXT NOT NULL,
  dancer_id TEXT,
  from_at INTEGER NOT NULL,
  actor TEXT NOT NULL,
  created_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS rounds (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  mode TEXT NOT NULL,
  config TEXT NOT NULL,
  started_at INTEGER NOT NULL,
  ended_at INTEGER
);
CREATE TABLE IF NOT EXISTS adjustments (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  round_id INTEGER REFERENCES rounds (id),
  dancer_id TEXT NOT NULL,
  points INTEGER NOT NULL CHECK (points <> 0),
  actor TEXT NOT NULL,
  reason TEXT NOT NULL,
  at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS source_status (
  id INTEGER PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES sessions (id),
  at INTEGER NOT NULL,
  status TEXT NOT NULL,
  detail TEXT
);
CREATE TABLE IF NOT EXISTS audit (
  id INTEGER PRIMARY KEY,
  at INTEGER NOT NULL,
  actor TEXT NOT NULL,
  action TEXT NOT NULL,
  target TEXT,
  before TEXT,
  after TEXT
);
CREATE TABLE IF NOT EXISTS gift_catalog (
  gift_id TEXT PRIMARY KEY,
  name TEXT,
  diamonds INTEGER,
  image_url TEXT,
  seen_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS idols (
  member_id TEXT PRIMARY KEY,
  unique_id TEXT,
  nickname TEXT,
  picture_url TEXT,
  seen_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS receivers (
  session_id TEXT NOT NULL REFERENCES sessions (id),
  member_id TEXT NOT NULL,
  nickname TEXT,
  gifts INTEGER NOT NULL,
  diamonds INTEGER NOT NULL,
  last_at INTEGER NOT NULL,
  PRIMARY KEY (session_id, member_id)
);
CREATE TABLE IF NOT EXISTS likes (
  session_id TEXT NOT NULL REFERENCES sessions (id),
  user_id TEXT NOT NULL,
  unique_id TEXT,
  nickname TEXT,
  likes INTEGER NOT NULL,
  last_at INTEGER NOT NULL,
  PRIMARY KEY (session_id, user_id)
);

-- A gift has at most one active allocation.
CREATE UNIQUE INDEX IF NOT EXISTS allocations_active ON allocations (gift_ref) WHERE superseded_at IS NULL;
CREATE INDEX IF NOT EXISTS gifts_session ON gifts (session_id, at);
CREATE INDEX IF NOT EXISTS gifts_user ON gifts (session_id, user_id);
CREATE INDEX IF NOT EXISTS bindings_user ON viewer_bindings (session_id, user_id);
-- These are asked for with every redraw of panel and widgets, after years of lives too.
CREATE INDEX IF NOT EXISTS sessions_team ON sessions (team_id, started_at);
CREATE INDEX IF NOT EXISTS rounds_session ON rounds (session_id);
CREATE INDEX IF NOT EXISTS adjustments_session ON adjustments (session_id, at);
CREATE INDEX IF NOT EXISTS likes_ranking ON likes (session_id, likes DESC, last_at, user_id);
`;

/**
 * Opens or creates a ledger file; ":memory:" lives only as long as its connection. A file of another schema version and a
 * damaged one are refused before anything is written to them.
 */
export function openLedgerDatabase(file: string): DatabaseSync {
  // Has to come before the connection: SQLite creates a missing file and takes an empty one for a
  // new database, so afterwards the loss would look like a fresh ledger.
  if (isEmptied(file)) throw damagedLedger(file);
  // SQLite enforces the REFERENCES clauses per connection, not per file. The timeout lets a
  // statement wait up to five seconds for another connection's lock before it fails.
  const db = new DatabaseSync(file, { enableForeignKeyConstraints: true, timeout: 5000 });
  try {
    // Before the journal mode is set, since the switch to WAL already changes the file's header.
    checkVersion(db);
    // Outside the transaction below, because SQLite can't switch to WAL within one. WAL stays with
    // the file, while synchronous holds for this connection only; FULL syncs the log at each
    // commit, so that a booked gift survives a power cut. A database in memory has no use for
    // either.
    if (file !== ':memory:') db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL');
    // IMMEDIATE takes the write lock at the start, so two openings of the same new file create the
    // schema one after the other. Together with the version row it is all or nothing.
    db.exec(`BEGIN IMMEDIATE; ${SCHEMA} INSERT OR IGNORE INTO meta VALUES ('schema', '${SCHEMA_VERSION}'); COMMIT`);
    return db;
  } catch (error) {
    // The caller never gets this connection, so nobody else could close it. Closing also rolls
    // back a transaction that failed halfway.
    db.close();
    // Errors that are not damage, such as the refusal of another version, go on unchanged.
    throw isDamage(error) ? damagedLedger(file, error) : error;
  }
}

/** What a damaged ledger answers, whatever it is asked. */
export function damagedLedger(file: string | null, cause?: unknown): LedgerError {
  const message = `Sổ quà ${file} bị hỏng. Hãy mở lại ứng dụng để ghi quà vào sổ mới. Bản sao lưu nằm trong thư mục sao-luu.`;
  return new LedgerError('GIFT_LEDGER_DAMAGED', message, { cause });
}

/** Not within a transaction, whose end would take it back. */
export function markDamaged(db: DatabaseSync): void {
  quietly(() => db.exec(`PRAGMA user_version = ${DAMAGED}`));
}

/** For whoever meets damage on a connection of its own. Answers what the MC is told. */
export function reportDamage(file: string, cause: unknown): LedgerError {
  // A plain connection, not openLedgerDatabase: that would refuse a file already marked, and would
  // run the schema on one that is damaged. The error is returned, not thrown, so throwing it is up
  // to the caller.
  const db = new DatabaseSync(file, { timeout: 5000 });
  markDamaged(db);
  db.close();
  return damagedLedger(file, cause);
}

export function isMarkedDamaged(db: DatabaseSync): boolean {
  // SQLite starts user_version at 0, so a new file counts as unmarked.
  return db.prepare('PRAGMA user_version').get()?.user_version === DAMAGED;
}

/**
 * Only reads, so a refused file stays as it was. A file without the meta table, or without a
 * version row in it, passes as new and gets both from the schema step.
 */
function checkVersion(db: DatabaseSync): void {
  // Asked first: the mark is in the file's header and can be read without touching any table.
  if (isMarkedDamaged(db)) throw damagedLedger(db.location());
  // Looks the table up by name first, since preparing a query on a missing table throws. Without
  // it, the version below stays undefined and is not compared.
  const isLedger = db.prepare(`SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = 'meta'`).get();
  const version = isLedger && db.prepare(`SELECT value FROM meta WHERE key = 'schema'`).get();
  // The column holds text, so "1" must become a number before the strict comparison; "2" is
  // refused.
  if (version && Number(version.value) !== SCHEMA_VERSION) {
    throw new LedgerError('GIFT_LEDGER_SCHEMA', 'Sổ quà được tạo bởi phiên bản khác của Tolvrin.');
  }
}
