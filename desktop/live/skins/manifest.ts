/*
 * Turns the bytes of a manifest into a typed one, or refuses with a message for the user. Size
 * comes first, then UTF-8 and JSON, then the fields. The fields common to both kinds are gathered
 * into a head, which is passed on to the solo or frame check, as those look up their pictures in
 * its hash table. A pack already in its folder must also carry that folder's name as its id.
 */
import { MIB } from '../../../common/live/packs/limits.ts';
import type { ManifestHead, SkinManifest } from '../../../common/live/packs/manifest.ts';
import { isReservedPackId, validPackId, validSkinFile } from '../../../common/live/packs/names.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { oneOf, refuse, text, whole } from '../checks.ts';
import { checkFrames } from './frame-manifest.ts';
import { mapValues, shown } from './manifest-values.ts';
import { checkSolo } from './solo-manifest.ts';

export const MANIFEST = 'manifest.json';

/** Asked before a manifest is read, too: the file may be huge. */
export function checkManifestSize(bytes: number): void {
  if (bytes > MIB) refuse('manifest.json quá lớn (tối đa 1 MB).');
}

export function parseManifest(bytes: Uint8Array): Record<string, unknown> {
  checkManifestSize(bytes.length);
  let value: unknown;
  try {
    // The two failures are told apart by class: `JSON.parse` throws a `SyntaxError`, the fatal
    // decoder a `TypeError`.
    value = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
  } catch (error) {
    refuse(error instanceof SyntaxError ? 'manifest.json không phải JSON hợp lệ.' : 'manifest.json phải là chữ UTF-8.');
  }
  return isRecord(value) ? value : refuse('manifest.json phải là một đối tượng JSON.');
}

/** Checks all that the widget page will read, and refuses at the first fault. Unknown keys are left out. */
export function validateManifest(given: Record<string, unknown>): SkinManifest {
  const { id } = given;
  // Comes before the general rule so that a reserved id such as `custom` or `nul` gets its own
  // message.
  if (typeof id === 'string' && isReservedPackId(id)) refuse(`Mã bộ hình "${id}" được giữ riêng, hãy đặt mã khác.`);
  if (!validPackId(id)) {
    refuse('Mã bộ hình (id) chỉ gồm chữ thường a-z, số và dấu gạch ngang, bắt đầu bằng chữ hoặc số, tối đa 40 ký tự.');
  }
  const kind = oneOf(given.kind, ['solo', 'frame'], 'Loại bộ hình (kind) phải là "solo" hoặc "frame".');
  // The length counts after trimming, so a name of blanks is refused as empty.
  const name = typeof given.name === 'string' ? given.name.trim() : '';
  if (!name || name.length > 80) refuse('Tên bộ hình (name) từ 1 đến 80 ký tự.');
  // Missing, null and blank all end as null. The limit applies before trimming: 201 blanks are
  // refused, not turned into null.
  const credit = (field: string) =>
    text(given[field] ?? '', 200, `${field} trong manifest là chữ, tối đa 200 ký tự.`).trim() || null;
  // The fields are checked in the order written here, which decides the fault that is reported
  // first.
  const head: ManifestHead = {
    id,
    name,
    version: whole(given.version, 1, Number.MAX_SAFE_INTEGER, 'Phiên bản bộ hình (version) phải là số nguyên từ 1.'),
    sha256: checkHashes(given.sha256),
    owner: credit('owner'),
    license: credit('license'),
    author: credit('author'),
  };
  return kind === 'solo'
    ? { ...head, kind, ...checkSolo(given, head) }
    : { ...head, kind, frames: checkFrames(given.frames, head) };
}

/** The same for the manifest in the folder of the pack `id`. */
export function validateInstalled(given: Record<string, unknown>, id: string): SkinManifest {
  const manifest = validateManifest(given);
  return manifest.id === id ? manifest : refuse(`Mã bộ hình trong manifest (${manifest.id}) khác tên thư mục (${id}).`);
}

/**
 * The keys are later joined to folder paths, so each must pass as a plain picture name. Hashes
 * must be lowercase, since the import compares them as text.
 */
function checkHashes(table: unknown): Record<string, string> {
  if (!isRecord(table)) refuse('manifest.json thiếu bảng mã băm sha256.');
  return mapValues(table, (hash, name) => {
    if (!validSkinFile(name)) {
      refuse(`Tên tệp không hợp lệ: ${shown(name)} (chữ thường, số, dấu . _ -, đuôi png, webp hoặc gif).`);
    }
    const isHash = typeof hash === 'string' && /^[0-9a-f]{64}$/.test(hash);
    return isHash ? hash : refuse(`Mã băm của ${name} phải là 64 ký tự hex thường.`);
  });
}
