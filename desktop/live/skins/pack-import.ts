/*
 * Copies a pack from a folder the user chose into the installed ones. The manifest is checked and
 * the files are measured before anything is written; then the pack is built in a temporary folder,
 * each picture is compared with its listed hash, and the whole is swapped in. A refusal at any
 * point before the swap leaves the installed pack as it was.
 */
import { lstat, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { UPLOAD_PACK } from '../../../common/live/packs/names.ts';
import type { SkinPackSummary } from '../../../common/live/packs/views.ts';
import { refuse } from '../checks.ts';
import { type InstalledPacks, PACK_INFO } from './installed-packs.ts';
import { checkManifestSize, MANIFEST, parseManifest, validateManifest } from './manifest.ts';
import { pretty } from './pack-log.ts';
import { referenceCount } from './pack-views.ts';
import { hashingCopier, megabytes } from './picture-files.ts';

/** Installs the pack that lies in `source`, in the place of one with its id. */
export async function importPack(packs: InstalledPacks, source: string, maxBytes: number): Promise<SkinPackSummary> {
  if (!source.trim()) refuse('Chọn thư mục bộ hình.');
  // `stat` follows a link, so the chosen folder may be one; the files inside may not, as they are
  // measured with `lstat`.
  if (!(await stat(source).catch(() => null))?.isDirectory()) refuse('Không mở được thư mục bộ hình.');
  checkManifestSize((await plainFileSize(join(source, MANIFEST))) ?? refuse('Thư mục này không có manifest.json.'));
  // These same bytes are validated and later written, so a change to the source in between can't
  // slip in.
  const written = await readFile(join(source, MANIFEST));
  const manifest = validateManifest(parseManifest(written));
  // Validation accepts this id, so it has to be turned away here.
  if (manifest.id === UPLOAD_PACK) {
    refuse('Mã bộ hình "khung-tai-len" dành cho khung tải lên trên PC này, hãy đặt mã khác.');
  }

  // Counts the manifest and the files it lists; other files in the folder are neither counted nor
  // copied.
  let expected = written.length;
  for (const name of Object.keys(manifest.sha256)) {
    expected += (await plainFileSize(join(source, name))) ?? refuse(`Thiếu tệp ${name} trong thư mục bộ hình.`);
  }
  checkPackSize(expected, maxBytes);

  await packs.folders.build(manifest.id, async (folder) => {
    await writeFile(join(folder, MANIFEST), written);
    const copyHashed = hashingCopier();
    let bytes = written.length;
    for (const [name, listed] of Object.entries(manifest.sha256)) {
      const { sha, size } = await copyHashed(join(source, name), join(folder, name));
      // Throwing here leaves `build` before its swap, and the half-made folder is deleted.
      if (sha !== listed) refuse(`Tệp ${name} không khớp mã băm trong manifest.`);
      // A file may have grown since it was measured.
      bytes += size;
      checkPackSize(bytes, maxBytes);
    }
    const reference = referenceCount(manifest, packs.referenceHashes);
    // Listing takes `bytes` from here later instead of measuring each file. This note itself isn't
    // counted.
    await writeFile(join(folder, PACK_INFO), pretty({ importedAt: Date.now(), bytes, reference }));
    return true;
  });
  // The swap has dropped the cached entry, so this reads the pack as it now lies on the disk.
  return packs.summary(manifest.id);
}

export function checkPackSize(bytes: number, maxBytes: number): void {
  if (bytes > maxBytes) refuse(`Bộ hình nặng ${megabytes(bytes)} MB, vượt giới hạn ${megabytes(maxBytes)} MB.`);
}

/** Null for a link, a pipe, a device, a folder or nothing. */
export async function plainFileSize(path: string): Promise<number | null> {
  const file = await lstat(path).catch(() => null);
  return file?.isFile() ? file.size : null;
}
