import { randomUUID } from 'node:crypto';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** What Windows answers while a virus scanner or an indexer still holds the file. */
const HELD = new Set(['EPERM', 'EACCES', 'EBUSY']);

/** Renames `from` over `to`; on Windows again for up to two seconds while another program holds one of them. */
export async function renameOver(from: string, to: string): Promise<void> {
  for (let delayMs = 10; ; delayMs *= 2) {
    try {
      return await rename(from, to);
    } catch (error) {
      const held = process.platform === 'win32' && HELD.has((error as NodeJS.ErrnoException).code ?? '');
      if (!held || delayMs > 1280) throw error;
      await wait(delayMs);
    }
  }
}

/**
 * Replaces a file so that a crash at any moment leaves either the old content or the new one: a new file beside it,
 * flushed, then renamed over it. `mode` is that of the new file (0o600: the owner's only). Large content can come in
 * pieces, which are written one after the other.
 */
export async function replaceFile(
  path: string,
  data: string | Uint8Array | Iterable<Uint8Array>,
  mode = 0o666,
): Promise<void> {
  const temporary = `${path}.${randomUUID()}.tmp`;
  const file = await open(temporary, 'wx', mode);
  try {
    try {
      await writeFile(file, data);
      await file.sync();
    } finally {
      await file.close();
    }
    await renameOver(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}
