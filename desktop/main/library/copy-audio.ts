import { createHash, randomUUID } from 'node:crypto';
import { type FileHandle, lstat, mkdir, open, rm } from 'node:fs/promises';
import { basename, extname, isAbsolute, join } from 'node:path';
import { errorMessage } from '../../../common/error-message.ts';
import { isMissing } from '../../../common/node/missing-file.ts';
import { renameOver } from '../../../common/node/replace-file.ts';
import { HEADER_BYTES, hasAudioMagic, MAX_AUDIO, MIME } from '../../../common/room/audio-header.ts';
import type { AssetCategory } from '../../../common/room/library.ts';
import { checkLabel, type ImportedAudio } from './import-index.ts';

const CHUNK_BYTES = 64 * 1024;

/** Copies an audio file byte for byte into `folder` under an id of its own. The source is never changed. */
export async function copyAudio(path: unknown, category: AssetCategory, folder: string): Promise<ImportedAudio> {
  if (typeof path !== 'string' || !isAbsolute(path) || path.includes('\0')) {
    throw new Error('Cần đường dẫn tệp đầy đủ.');
  }
  const name = basename(path);
  const extension = extname(path).toLowerCase();
  const mime = MIME.get(extension);
  if (!mime) throw new Error('Chỉ hỗ trợ WAV, MP3, OGG, FLAC, M4A và MP4.');
  checkLabel(name, 'Tên tệp', 255);
  const expected = await lstat(path);
  if (!expected.isFile()) throw new Error('Đường dẫn phải là tệp âm thanh thông thường.');
  if (expected.size < 8 || expected.size > MAX_AUDIO) throw new Error('Tệp phải từ 8 byte đến 100 MiB.');

  const id = `local_${randomUUID()}`;
  const target = join(folder, `${id}.audio`);
  const temporary = `${target}.${randomUUID()}.tmp`;
  await mkdir(folder, { recursive: true });
  const source = await open(path, 'r');
  try {
    const opened = await source.stat();
    // Without the volume: Windows has a short and a long number for it, and not every call tells the same one.
    const isSame = opened.isFile() && opened.ino === expected.ino && opened.size === expected.size;
    if (!isSame) throw new Error('Tệp đã thay đổi trong lúc nhập. Vui lòng thử lại.');

    const copy = await open(temporary, 'wx', 0o600);
    let sha256: string;
    try {
      sha256 = await copyBytes(source, copy, opened.size, extension);
      const after = await source.stat();
      const isChanged =
        after.size !== opened.size || after.mtimeMs !== opened.mtimeMs || after.ctimeMs !== opened.ctimeMs;
      if (isChanged) throw new Error('Kích thước hoặc nội dung tệp đã thay đổi trong lúc nhập.');
      await copy.sync();
    } finally {
      await copy.close();
    }
    await renameOver(temporary, target);
    const { size } = opened;
    return { asset: { id, name, mime, size, category, createdAt: new Date().toISOString(), local: true }, sha256 };
  } finally {
    await source.close();
    await rm(temporary, { force: true });
  }
}

/** Why a file or folder to import couldn't be read, in words also when its stick was pulled out. */
export async function sourceFailure(path: string, error: unknown): Promise<string> {
  // Its code doesn't tell: what is pulled out in the middle has many, and the app's own folders fail with the same ones.
  const isGone = error instanceof Error && 'code' in error && (await lstat(path).then(() => false, isOutOfSight));
  return isGone ? 'Không còn thấy tệp. Cắm lại USB hoặc ổ đĩa rồi nhập lại.' : errorMessage(error);
}

/** Windows says UNKNOWN of a drive that has just gone, or of a card reader without its card. */
function isOutOfSight(error: NodeJS.ErrnoException): boolean {
  return isMissing(error) || error.code === 'UNKNOWN';
}

/** Answers the SHA-256 of the bytes copied. */
async function copyBytes(source: FileHandle, copy: FileHandle, size: number, extension: string): Promise<string> {
  const hash = createHash('sha256');
  const buffer = new Uint8Array(CHUNK_BYTES);
  for (let offset = 0; offset < size; ) {
    const { bytesRead } = await source.read(buffer, 0, Math.min(CHUNK_BYTES, size - offset), offset);
    if (bytesRead === 0) throw new Error('Kích thước tệp đã thay đổi trong lúc nhập.');
    const chunk = buffer.subarray(0, bytesRead);
    if (offset === 0 && !hasAudioMagic(chunk.subarray(0, HEADER_BYTES), extension, size)) {
      throw new Error('Nội dung tệp không khớp định dạng âm thanh.');
    }
    hash.update(chunk);
    await copy.writeFile(chunk);
    offset += bytesRead;
  }
  const { bytesRead: beyond } = await source.read(buffer, 0, 1, size);
  if (beyond > 0) throw new Error('Kích thước hoặc nội dung tệp đã thay đổi trong lúc nhập.');
  return hash.digest('hex');
}
