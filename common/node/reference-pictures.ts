import { readFileSync } from 'node:fs';
import { errorMessage } from '../error-message.ts';
import { isRecord } from '../record-checks.ts';
import { shippedFile } from './shipped-files.ts';

export const REFERENCE_LIST = 'desktop/live/skins-reference.json';

/**
 * The hashes of pictures that the company holds no licence to publish. Empty when the list can't be read: then nobody
 * knows which pictures may leave this PC.
 */
export function readReferenceHashes(
  file = shippedFile(REFERENCE_LIST),
  onFailure?: (file: string, reason: string) => void,
): ReadonlySet<string> {
  try {
    const list: unknown = JSON.parse(readFileSync(file, 'utf8'));
    if (!isRecord(list) || !Array.isArray(list.sha256)) throw new Error('thiếu danh sách sha256');
    const isHash = (hash: unknown): hash is string => typeof hash === 'string' && /^[0-9a-f]{64}$/i.test(hash);
    return new Set(list.sha256.filter(isHash).map((hash) => hash.toLowerCase()));
  } catch (error) {
    onFailure?.(file, errorMessage(error));
    return new Set();
  }
}
