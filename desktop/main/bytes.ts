import { createHash } from 'node:crypto';
import { unhurried } from '../../common/node/unhurried.ts';

export type Bytes = Uint8Array<ArrayBuffer>;

const PART_BYTES = 1024 * 1024;

/** The bytes in parts: whatever is done with a long track in one go holds up the process. */
export function* partsOf(bytes: Uint8Array): Generator<Uint8Array, void> {
  for (let start = 0; start < bytes.length; start += PART_BYTES) yield bytes.subarray(start, start + PART_BYTES);
}

export async function sha256Of(bytes: Uint8Array): Promise<string> {
  const hash = createHash('sha256');
  for await (const part of unhurried(partsOf(bytes))) hash.update(part);
  return hash.digest('hex');
}
