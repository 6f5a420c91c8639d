import { existsSync } from 'node:fs';
import { renameOverSync } from '../../common/node/replace-file.ts';
import { localStamp } from './local-stamp.ts';

/** Moves a file that can't be read out of the way, for someone to look at. Answers where it lies now. */
export function setAside(path: string): string {
  const aside = `${path}.${localStamp(Date.now())}.hong`;
  // A database has written its latest rows into its log, which a new one in its place would delete.
  for (const log of ['-wal', '-shm']) if (existsSync(path + log)) renameOverSync(path + log, aside + log);
  renameOverSync(path, aside);
  return aside;
}
