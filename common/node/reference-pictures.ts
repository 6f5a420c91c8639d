import { readFileSync } from 'node:fs';
import { isRecord } from '../record-checks.ts';
import { shippedFile } from './shipped-files.ts';

/**
 * The hashes of pictures that the company holds no licence to publish. Empty when the list can't be read: then nobody
 * knows which pictures may leave this PC.
 */
export function readReferenceHashes(file = shippedFile('desktop/live/skins-reference.json')): ReadonlySet<string> {
  try {
    const list: unknown = JSON.parse(readFileSync(file, 'utf8'));
    const hashes: unknown[] = isRecord(list) && Array.isArray(list.sha256) ? list.sha256 : [];
    return new Set(hashes.flatMap((hash) => (typeof hash === 'string' ? hash.toLowerCase() : [])));
  } catch {
    return new Set();
  }
}
