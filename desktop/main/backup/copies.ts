import { copyFile, mkdir, open, readdir, rm, stat, truncate, utimes, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { passOverMissing } from '../../../common/node/missing-file.ts';
import { renameOver } from '../../../common/node/replace-file.ts';
import { copyRows, type RowCopy } from './copy-rows.ts';

/** File systems round times, some to whole seconds. */
const SAME_TIME_MS = 2000;

const FREED_AT_ONCE = 4 * 1024 * 1024;

/** Copies a file so that the copy outlives a power cut. Answers its size, null when there is no such file. */
export async function copyDurably(from: string, to: string): Promise<number | null> {
  if (!(await exists(from))) return null;
  await mkdir(dirname(to), { recursive: true });
  await copyFile(from, to);
  const copy = await open(to, 'r+');
  try {
    await copy.sync();
    return (await copy.stat()).size;
  } finally {
    await copy.close();
  }
}

/**
 * Copies a database as it stands at one moment, while others go on writing to it. Answers the size of the copy, null
 * when there is no such file. `columns`: what is copied of some tables.
 */
export async function copyDatabase(from: string, to: string, columns: RowCopy['columns']): Promise<number | null> {
  if (!(await exists(from))) return null;
  await mkdir(dirname(to), { recursive: true });
  await copyRows({ from, to, columns });
  // Copied back after a crash, it takes the place of a newer log, which would be played into the older database.
  await writeFile(`${to}-wal`, '');
  return (await stat(to)).size;
}

export interface Mirrored {
  /** Found in the source. */
  files: number;
  copied: number;
  /** What was copied. */
  bytes: number;
}

/** Copies the files that are new or changed. What is gone from the source stays in the mirror. */
export async function mirror(from: string, to: string, isLeftOut: (path: string) => boolean): Promise<Mirrored> {
  const mirrored = { files: 0, copied: 0, bytes: 0 };
  for await (const path of filesIn(from)) {
    if (isLeftOut(path)) continue;
    const source = await stat(join(from, path)).catch(passOverMissing);
    if (!source) continue;
    mirrored.files++;
    const target = join(to, path);
    const held = await stat(target).catch(passOverMissing);
    if (held?.size === source.size && Math.abs(held.mtimeMs - source.mtimeMs) < SAME_TIME_MS) continue;
    await mkdir(dirname(target), { recursive: true });
    await copyFile(join(from, path), target);
    await utimes(target, source.atime, source.mtime);
    mirrored.copied++;
    mirrored.bytes += source.size;
  }
  return mirrored;
}

/** The paths of all regular files below a folder, relative to it. Folders that can't be read are passed over. */
export async function* filesIn(root: string, folder = ''): AsyncGenerator<string> {
  for (const entry of await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* filesIn(root, path);
    else if (entry.isFile()) yield path;
  }
}

/** Puts a new folder in the place of the old one, if there is one; that stays when it fails. */
export async function replaceFolder(folder: string, by: string): Promise<void> {
  const replaced = `${folder}.old`;
  const isReplacing = await exists(folder);
  if (isReplacing) await renameOver(folder, replaced);
  try {
    await renameOver(by, folder);
  } catch (error) {
    if (isReplacing) await renameOver(replaced, folder);
    throw error;
  }
  await removeFolder(replaced);
}

/** Waits a little while another program still looks into it. */
export async function removeFolder(path: string): Promise<void> {
  for await (const file of filesIn(path)) await shrink(join(path, file)).catch(() => {});
  await rm(path, { recursive: true, force: true, maxRetries: 5 });
}

/** A gift that is booked meanwhile waits for the disk, which would let go of a whole ledger at once. */
async function shrink(file: string): Promise<void> {
  const { size } = await stat(file);
  for (let left = size - FREED_AT_ONCE; left > 0; left -= FREED_AT_ONCE) await truncate(file, left);
}

async function exists(path: string): Promise<boolean> {
  return (await stat(path).catch(passOverMissing)) !== null;
}
