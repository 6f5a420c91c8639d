import { join } from 'node:path';

/** Where a profile keeps its daily backups. */
export function backupFolder(profileDir: string): string {
  return join(profileDir, 'sao-luu');
}
