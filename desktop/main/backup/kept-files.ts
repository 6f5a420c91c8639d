import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isDamage } from '../../../common/node/sqlite-damage.ts';
import { DamagedFile } from '../../../server/damaged-file.ts';
import { KEPT_OF_MESSAGES } from '../../live/ledger/audience.ts';
import { reportDamage } from '../../live/ledger/schema.ts';
import { isLeftover } from '../../live/skins/pack-folders.ts';
import { copyDatabase, copyDurably, filesIn, type Mirrored, mirror } from './copies.ts';

/** What a live room can't do without, beside the records of the rooms, by its place in the profile. */
const KEPT_FILES = [
  'live/live-config.json',
  'live/gift-list.json',
  'local-server/state.json',
  'app-preferences.json',
  'connection.json',
];

const DATABASES: { path: string; damaged: (file: string, cause: unknown) => Error }[] = [
  { path: 'live/ledger.sqlite', damaged: reportDamage },
  { path: 'local-server/live-reports.sqlite', damaged: (file, cause) => new DamagedFile(file, cause) },
];

export interface KeptCopies {
  files: number;
  bytes: number;
  /** Of databases that couldn't be copied. The others are worth keeping all the same. */
  damages: Error[];
}

/**
 * Copies them to the same places in `folder`. What isn't there is left out; in place of a damaged database goes its copy in
 * `earlier`, if there is one.
 */
export async function copyKeptFiles(profile: string, folder: string, earlier: string): Promise<KeptCopies> {
  const copied: KeptCopies = { files: 0, bytes: 0, damages: [] };
  const count = (size: number) => {
    copied.files++;
    copied.bytes += size;
  };
  for (const path of KEPT_FILES) {
    const size = await copyDurably(join(profile, path), join(folder, path));
    if (size) count(size);
  }
  for (const { path, damaged } of DATABASES) {
    const [from, to] = [join(profile, path), join(folder, path)];
    try {
      const size = await copyDatabase(from, to, { raw_events: KEPT_OF_MESSAGES });
      if (size) count(size);
    } catch (error) {
      if (!isDamage(error)) throw error;
      copied.damages.push(damaged(from, error));
      await rm(to, { force: true, maxRetries: 5 });
      for (const file of [path, `${path}-wal`]) await copyDurably(join(earlier, file), join(folder, file));
    }
  }
  for await (const path of filesIn(join(profile, 'rooms'))) {
    if (!path.endsWith('.json')) continue;
    const size = await copyDurably(join(profile, 'rooms', path), join(folder, 'rooms', path));
    if (size !== null) count(size);
  }
  return copied;
}

/** Brings the picture packs and avatars in `folder` up to date. A pack on its way in or out would stay for good. */
export async function mirrorPictures(profile: string, folder: string): Promise<Mirrored> {
  const pictures = { files: 0, copied: 0, bytes: 0 };
  for (const kind of ['skins', 'avatars']) {
    const { files, copied, bytes } = await mirror(join(profile, 'live', kind), join(folder, kind), isLeftover);
    pictures.files += files;
    pictures.copied += copied;
    pictures.bytes += bytes;
  }
  return pictures;
}
