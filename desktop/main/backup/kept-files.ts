import { join } from 'node:path';
import { KEPT_OF_MESSAGES } from '../../live/ledger/audience.ts';
import { isLeftover } from '../../live/skins/pack-folders.ts';
import { copyDatabase, copyDurably, filesIn, type Mirrored, mirror } from './copies.ts';

/** What a live room can't do without, beside the records of the rooms, by its place in the profile. */
const KEPT_FILES = [
  'live/live-config.json',
  'live/gift-list.json',
  'live/ledger.sqlite',
  'local-server/live-reports.sqlite',
  'local-server/state.json',
  'app-preferences.json',
  'connection.json',
];

/** Copies them to the same places in `folder`. What isn't there is left out. */
export async function copyKeptFiles(profile: string, folder: string): Promise<{ files: number; bytes: number }> {
  const copied = { files: 0, bytes: 0 };
  const count = (size: number) => {
    copied.files++;
    copied.bytes += size;
  };
  for (const path of KEPT_FILES) {
    const [from, to] = [join(profile, path), join(folder, path)];
    const size = path.endsWith('.sqlite')
      ? await copyDatabase(from, to, { raw_events: KEPT_OF_MESSAGES })
      : await copyDurably(from, to);
    if (size) count(size);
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
