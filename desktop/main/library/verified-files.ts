import { lstat } from 'node:fs';
import { mkdir, open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { promisify } from 'node:util';
import { Chain } from '../../../common/chain.ts';
import { passOverMissing } from '../../../common/node/missing-file.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { type Bytes, sha256Of } from '../bytes.ts';

/** Takes a third of the time of the one in fs/promises, which counts for hundreds of files. */
const look = promisify(lstat);

/** One poll and one change of a room ask for the same files several times. */
const FRESH_MS = 1000;

/** A file's content as of one moment; `stamp` moves with every write to it. */
interface Verified {
  size: number;
  stamp: string;
  sha256: string;
  /** When the stamp was last looked at. */
  seenAt: number;
}

/**
 * Audio files known by their SHA-256. A file is read to be hashed only when its size, times or file number moved since
 * the last time, so asking whether hundreds of files are intact costs one look at each.
 */
export class VerifiedFiles {
  readonly #verified = new Map<string, Verified>();
  readonly #hashing = new Map<string, Promise<string | null>>();
  readonly #reads = new Chain();

  /**
   * The SHA-256 of a regular file of exactly `size` bytes; null when there is none. Ask for many at once: those that must
   * be read are read one after the other.
   */
  async digest(path: string, size: number): Promise<string | null> {
    const known = this.#verified.get(path);
    if (known?.size === size && performance.now() - known.seenAt < FRESH_MS) return known.sha256;
    const verified = await this.#look(path, size);
    if (verified) return verified.sha256;

    const hash = async () => (await this.read(path, size))?.sha256 ?? null;
    const hashing = this.#hashing.get(path) ?? this.#reads.run(hash);
    this.#hashing.set(path, hashing);
    try {
      return await hashing;
    } finally {
      this.#hashing.delete(path);
    }
  }

  async read(path: string, size: number): Promise<{ bytes: Bytes; sha256: string } | null> {
    const verified = await this.#look(path, size);
    const stamp = verified?.stamp ?? (await this.#stamp(path, size));
    if (stamp === null) return null;
    const bytes = await readBytes(path, size);
    if (!bytes) return null;
    if (verified) return { bytes, sha256: verified.sha256 };

    const sha256 = await sha256Of(bytes);
    if ((await this.#stamp(path, size)) !== stamp) return null;
    this.#verified.set(path, { size, stamp, sha256, seenAt: performance.now() });
    return { bytes, sha256 };
  }

  async write(path: string, bytes: Uint8Array, sha256: string): Promise<void> {
    await mkdir(dirname(path), { recursive: true });
    await replaceFile(path, bytes, 0o600);
    const size = bytes.length;
    const stamp = await this.#stamp(path, size);
    if (stamp !== null) this.#verified.set(path, { size, stamp, sha256, seenAt: performance.now() });
  }

  /** What is known of a file that is still the same. */
  async #look(path: string, size: number): Promise<Verified | undefined> {
    const known = this.#verified.get(path);
    if (!known) return undefined;
    if ((await this.#stamp(path, size)) === known.stamp) {
      known.seenAt = performance.now();
      return known;
    }
    this.#verified.delete(path);
    return undefined;
  }

  async #stamp(path: string, size: number): Promise<string | null> {
    const found = await look(path, { bigint: true }).catch(passOverMissing);
    if (!found?.isFile() || found.size !== BigInt(size)) return null;
    return `${found.dev}:${found.ino}:${found.mtimeNs}:${found.ctimeNs}`;
  }
}

/** The first `size` bytes of a file; null when it has fewer. */
async function readBytes(path: string, size: number): Promise<Bytes | null> {
  const file = await open(path, 'r');
  try {
    const bytes = new Uint8Array(size);
    for (let filled = 0; filled < size; ) {
      const { bytesRead } = await file.read(bytes, filled, size - filled, filled);
      if (bytesRead === 0) return null;
      filled += bytesRead;
    }
    return bytes;
  } finally {
    await file.close();
  }
}
