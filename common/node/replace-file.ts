import { randomUUID } from 'node:crypto';
import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, rename, rm, writeFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { pause } from './pause.ts';

/** What Windows answers while a virus scanner or an indexer still holds the file. */
const HELD = new Set(['EPERM', 'EACCES', 'EBUSY']);

/** How long to wait before each further attempt: two seconds in all. */
const WAITS_MS = [10, 20, 40, 80, 160, 320, 640, 730];

function isHeld(error: unknown): boolean {
  return process.platform === 'win32' && HELD.has((error as NodeJS.ErrnoException).code ?? '');
}

/** Does something with a file; on Windows again for up to two seconds while another program holds it. */
export async function patiently<Result>(action: () => Promise<Result>): Promise<Result> {
  for (const waitMs of WAITS_MS) {
    try {
      return await action();
    } catch (error) {
      if (!isHeld(error)) throw error;
      await wait(waitMs);
    }
  }
  return action();
}

/** The same in one step: the whole process waits. */
export function patientlySync<Result>(action: () => Result): Result {
  for (const waitMs of WAITS_MS) {
    try {
      return action();
    } catch (error) {
      if (!isHeld(error)) throw error;
      pause(waitMs);
    }
  }
  return action();
}

export function renameOver(from: string, to: string): Promise<void> {
  return patiently(() => rename(from, to));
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

/**
 * The same in one step, for a small file that nothing may overtake. Two of them never write one file at a time. On Windows
 * the whole process waits for up to two seconds while another program holds the file, unless it isn't `patient`.
 */
export function replaceFileSync(path: string, data: string, patient = true): void {
  const temporary = `${path}.tmp`;
  try {
    writeFileSync(temporary, data, { flush: true });
    if (patient) renameOverSync(temporary, path);
    else renameSync(temporary, path);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

export function renameOverSync(from: string, to: string): void {
  patientlySync(() => renameSync(from, to));
}
