import { randomBytes } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Consent } from '../../../common/live/packs/actions.ts';
import { passOverMissing } from '../../../common/node/missing-file.ts';
import { renameOver, replaceFile } from '../../../common/node/replace-file.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { cut } from '../checks.ts';

// Who brought which pictures into a pack, and on what word.

/** Why a picture may not come in; null when it may. */
export function consentRefusal(picture: { reference: boolean }, consent: Consent): string | null {
  if (picture.reference) return null;
  if (!consent.rightsConfirmed) return 'Chưa xác nhận quyền dùng ảnh.';
  return uploaderOf(consent) ? null : 'Nhập tên người tải (1–60 ký tự).';
}

/** Adds an entry to a log in a pack's folder. Answers the way to take it back. */
export async function appendLog(
  folder: string,
  log: 'uploads' | 'changes',
  consent: Consent,
  files: readonly object[],
): Promise<() => Promise<void>> {
  const path = join(folder, `${log}.json`);
  const before = await readFile(path, 'utf8').catch(passOverMissing);
  const entries = before === null ? null : readEntries(before);
  // What can't be read may still be somebody's proof.
  if (before !== null && !entries) {
    await renameOver(path, join(folder, `${log}-hong-${randomBytes(4).toString('hex')}.json`));
  }
  const entry = {
    at: new Date().toISOString(),
    host: cut(hostname().trim(), 100),
    uploader: uploaderOf(consent),
    rightsConfirmed: consent.rightsConfirmed,
    files,
  };
  await replaceFile(path, pretty([...(entries ?? []), entry]));
  return () => (before && entries ? replaceFile(path, before) : rm(path, { force: true }));
}

/** What the pictures were called that the MC brought, by the names of their files in the pack. */
export async function uploadedNames(folder: string): Promise<Map<string, string>> {
  const text = await readFile(join(folder, 'uploads.json'), 'utf8').catch(() => '');
  const files = (readEntries(text) ?? []).flatMap((entry) => (isRecord(entry) && entry.files) || []);
  return new Map(
    files.flatMap((file) =>
      isRecord(file) && typeof file.file === 'string' && typeof file.original === 'string'
        ? [[file.file, file.original]]
        : [],
    ),
  );
}

function readEntries(text: string): unknown[] | null {
  const entries: unknown = quietly(() => JSON.parse(text.replace(/^\ufeff/, '')));
  return Array.isArray(entries) ? entries : null;
}

/** As every file of a pack is written. */
export function pretty(value: unknown): string {
  return JSON.stringify(value, null, 2);
}

function uploaderOf({ uploader }: Consent): string | null {
  const name = uploader.trim();
  return name && name.length <= 60 ? name : null;
}
