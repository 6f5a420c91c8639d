import { statSync } from 'node:fs';

/** SQLITE_CORRUPT and SQLITE_NOTADB. The higher bits of a code tell more of it. */
const DAMAGE = [11, 26];

/** Whether SQLite calls a file corrupt or no database. Any other failure may be over by the next attempt. */
export function isDamage(error: unknown): boolean {
  return error instanceof Error && 'errcode' in error && DAMAGE.includes(Number(error.errcode) & 0xff);
}

/** Whether a database has lost its whole content: for SQLite it is a new one. */
export function isEmptied(file: string): boolean {
  return statSync(file, { throwIfNoEntry: false })?.size === 0;
}
