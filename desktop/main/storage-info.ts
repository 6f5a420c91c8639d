import { lstat, opendir } from 'node:fs/promises';
import { join } from 'node:path';
import type { StorageInfo } from '../../common/bridge.ts';
import { passOverMissing } from '../../common/node/missing-file.ts';

const MAX_ENTRIES = 30_000;

/** What a folder takes, links left out. A very large one is counted in part, so that the answer comes in time. */
export async function measureFolder(
  directory: string,
): Promise<Pick<StorageInfo, 'bytes' | 'fileCount' | 'truncated'>> {
  const total = { bytes: 0, fileCount: 0, truncated: false };
  const folders = [directory];
  let entries = 0;
  for (let folder = folders.pop(); folder !== undefined; folder = folders.pop()) {
    const listing = await opendir(folder).catch(passOverMissing);
    if (!listing) continue;
    for await (const entry of listing) {
      if (++entries > MAX_ENTRIES) return { ...total, truncated: true };
      const path = join(folder, entry.name);
      if (entry.isDirectory()) folders.push(path);
      if (!entry.isFile()) continue;
      const status = await lstat(path).catch(passOverMissing);
      if (!status?.isFile()) continue;
      total.bytes += status.size;
      total.fileCount++;
    }
  }
  return total;
}
