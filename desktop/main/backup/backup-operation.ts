/*
 * Turns what is asked into calls on the daily backup, and answers with its status as it is
 * afterwards.
 */
import { mkdir } from 'node:fs/promises';
import type { Shell } from '../../shell/shell.ts';
import type { LiveOperations } from '../operations.ts';
import type { DailyBackup } from './daily-backup.ts';

/** What the MC can ask of the backup. */
export function backupOperation(
  backup: DailyBackup,
  { showFolder }: Pick<Shell, 'showFolder'>,
): LiveOperations['backup'] {
  return async (action) => {
    if (action === 'run') await backup.run({ force: true });
    if (action === 'open') {
      // Before the first backup there may be no folder that could be shown.
      await mkdir(backup.dir, { recursive: true });
      const failure = await showFolder(backup.dir);
      if (failure) throw new Error(failure);
    }
    return backup.status();
  };
}
