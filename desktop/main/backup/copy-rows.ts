import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

export interface RowCopy {
  from: string;
  /** A file that isn't there yet. */
  to: string;
  /** Table → what is selected of it, where that isn't every column as it is. The database copied from is `source`. */
  columns: Readonly<Record<string, string>>;
}

/**
 * Copies a database as it stands at one moment, row by row, so that nothing deleted goes along. It takes seconds, and
 * runs in a thread of its own.
 */
export async function copyRows(copy: RowCopy): Promise<void> {
  // From its text, so that the desktop's bundle needs no second script.
  const thread = new Worker(`(${inThread})()`, { eval: true, workerData: copy });
  // It raises the thread's error.
  await once(thread, 'exit');
}

/** Uses nothing from outside itself. */
function inThread(): void {
  const { closeSync, fsyncSync, openSync } = process.getBuiltinModule('node:fs');
  const { DatabaseSync } = process.getBuiltinModule('node:sqlite');
  const { from, to, columns }: RowCopy = process.getBuiltinModule('node:worker_threads').workerData;
  const db = new DatabaseSync(to, { enableForeignKeyConstraints: false, timeout: 5000 });
  const file = openSync(to, 'r+');
  try {
    db.exec('PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF');
    db.prepare('ATTACH ? AS source').run(from);
    // One transaction: what others write meanwhile is not seen.
    db.exec('BEGIN');
    const made = db.prepare('SELECT type, name, sql FROM source.sqlite_schema WHERE sql IS NOT NULL').all();
    for (const { sql } of made) db.exec(String(sql));
    let flushedAt = performance.now();
    for (const { type, name } of made) {
      if (type !== 'table') continue;
      const end = db.prepare(
        `SELECT MAX(id) AS id FROM (SELECT rowid AS id FROM source."${name}" WHERE rowid > ? ORDER BY rowid LIMIT 200)`,
      );
      const copy = db.prepare(
        `INSERT INTO main."${name}" SELECT ${columns[String(name)] ?? '*'} FROM source."${name}"
         WHERE rowid > ? AND rowid <= ? ORDER BY rowid`,
      );
      for (let done = 0, next = end.get(done)?.id; typeof next === 'number'; next = end.get(done)?.id) {
        copy.run(done, next);
        done = next;
        // A gift that is booked waits for the disk, and there for what was written before it: never for much.
        if (performance.now() - flushedAt < 8) continue;
        fsyncSync(file);
        flushedAt = performance.now();
      }
    }
    db.exec('COMMIT');
    fsyncSync(file);
  } finally {
    db.close();
    closeSync(file);
  }
}
