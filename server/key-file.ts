import { randomBytes } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord } from '../common/record-checks.ts';
import { parseDataFile } from './damaged-file.ts';

/** The key that every PC connects with; made on the first start in a data folder and kept from then on. */
export async function connectionToken(dataDir: string): Promise<string> {
  const file = join(dataDir, 'connection.json');
  const stored = await readOrCreate(file, () => {
    const token = randomBytes(32).toString('hex');
    return `${JSON.stringify({ token, createdAt: new Date().toISOString() }, null, 2)}\n`;
  });
  if (!isRecord(stored) || typeof stored.token !== 'string') throw new Error('connection.json khong co token.');
  return stored.token;
}

/** The key of the owner's pages, kept in the same way. */
export async function ownerKey(dataDir: string): Promise<string> {
  const file = join(dataDir, 'owner-key.json');
  const stored = await readOrCreate(file, () => {
    const key = randomBytes(32).toString('base64url');
    return JSON.stringify({ key, createdAt: new Date().toISOString() }, null, 2);
  });
  if (!isRecord(stored) || !isOwnerKey(stored.key)) throw new Error('Khóa chủ quản trị không hợp lệ.');
  return stored.key;
}

/** Refuses a server whose owner key is weak or is the key that every PC has. No owner key: no owner pages. */
export function validateOwnerKey(key: string | undefined, clientToken: string): void {
  if (key === undefined || (isOwnerKey(key) && key !== clientToken)) return;
  throw new Error('Khóa chủ quản trị phải khác khóa kết nối và có ít nhất 32 ký tự.');
}

function isOwnerKey(value: unknown): value is string {
  return typeof value === 'string' && /^\S{32,256}$/.test(value);
}

/** Of several starts at once one makes the file and the others read it. Only its owner may read it. */
async function readOrCreate(path: string, makeText: () => string): Promise<unknown> {
  for (let tries = 1; ; tries += 1) {
    try {
      await writeFile(path, makeText(), { flag: 'wx', mode: 0o600, flush: true });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
    const text = await readFile(path, 'utf8');
    if (text) return parseDataFile(text, path);
    // Another start is still writing it. One that takes so long was killed, or found the disk full.
    await wait(50);
    if (tries === 20) await rm(path, { force: true });
  }
}
