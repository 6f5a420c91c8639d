import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { FrameManifest, SkinFrame } from '../../../common/live/packs/manifest.ts';
import { foldName, UPLOAD_NAME, UPLOAD_OWNER, UPLOAD_PACK } from '../../../common/live/packs/names.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { PACK_INFO } from './installed-packs.ts';
import { MANIFEST, validateManifest } from './manifest.ts';
import { pretty } from './pack-log.ts';

// The files of the pack that the app itself keeps.

const UPLOAD_FILE = /^k-[a-z0-9-]+\.(png|gif|webp)$/;

export type UploadContent = Pick<FrameManifest, 'version' | 'sha256' | 'frames'>;

/** The text of the pack's next manifest, checked like any other. */
export function nextManifest({ version, sha256, frames }: UploadContent): string {
  const manifest = {
    id: UPLOAD_PACK,
    kind: 'frame',
    name: UPLOAD_NAME,
    version: version + 1,
    owner: UPLOAD_OWNER,
    sha256,
    frames: frames.map(rawFrame),
  };
  validateManifest(manifest);
  return pretty(manifest);
}

/** The moment at which a change of the pack counts. */
export async function writeManifest(folder: string, text: string): Promise<void> {
  await replaceFile(join(folder, MANIFEST), text);
  // The size noted there would be stale.
  await deleteFiles(folder, [PACK_INFO]);
}

/** Deletes what an upload that was cut short, or a file that couldn't be deleted, has left. */
export async function sweepUploads(folder: string, { sha256 }: UploadContent): Promise<void> {
  const isStray = (name: string) => !Object.hasOwn(sha256, name) && (UPLOAD_FILE.test(name) || name.endsWith('.tmp'));
  await deleteFiles(folder, (await readdir(folder).catch(() => [])).filter(isStray));
}

/** A file that is being sent to a widget may stay: the next upload sweeps it. */
export async function deleteFiles(folder: string, names: readonly string[]): Promise<void> {
  for (const name of names) await rm(join(folder, name), { force: true }).catch(() => {});
}

/** The first id made of a picture's name that is free: `k-thu`, `k-thu-2` and so on. */
export function freeFrameId(name: string, isFree: (id: string) => boolean): string {
  const within = (text: string, length: number) => text.slice(0, length).replace(/-$/, '');
  const words = foldName(name.replace(/\.(a?png|gif|webp)$/i, '')).match(/[a-z0-9]+/g);
  const slug = within(words?.join('-') ?? 'khung', 36);
  for (let count = 1; ; count++) {
    const suffix = count === 1 ? '' : `-${count}`;
    const id = `k-${within(slug, 38 - suffix.length)}${suffix}`;
    if (isFree(id)) return id;
  }
}

/** Without what the checks fill in. */
function rawFrame({ id, file, size, avatar, color, nameBox: { bg, border }, plate, ...frame }: SkinFrame) {
  return {
    id,
    file,
    size,
    avatar,
    ...(color && { color }),
    ...((bg || border) && { nameBox: { ...(bg && { bg }), ...(border && { border }) } }),
    ...(plate && { plate }),
    ...(frame.default && { default: true }),
    tags: frame.tags,
  };
}
