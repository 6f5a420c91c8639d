import { createHash } from 'node:crypto';
import { open, stat } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { imageInfo } from '../../../common/live/image-info.ts';
import type { PictureInfo } from '../../../common/live/packs/actions.ts';
import { MIB } from '../../../common/live/packs/limits.ts';
import type { Size } from '../../../common/live/packs/manifest.ts';
import { isMissing } from '../../../common/node/missing-file.ts';
import { isWithin } from '../../../common/record-checks.ts';

const HEADER_BYTES = 4096;

/** Hashing one piece keeps the process for a few milliseconds at most. */
const PIECE_BYTES = MIB;

export interface ReadLimits {
  /** Bytes. */
  most: number;
  minSide: number;
  maxSide: number;
}

/** A picture that passed its checks. `data` is exactly what was tested and hashed. */
export interface Picture extends PictureInfo {
  type: NonNullable<PictureInfo['type']>;
  width: number;
  height: number;
  sha256: string;
  error: null;
}

export type ReadPicture =
  { info: Picture; data: Uint8Array<ArrayBuffer> } | { info: PictureInfo & { error: string }; data: null };

/** Reads a picture that the MC brings. It never fails: `error` says why the file can't be used. */
export async function readImage(
  path: string,
  { most, minSide, maxSide }: ReadLimits,
  referenceHashes: ReadonlySet<string>,
): Promise<ReadPicture> {
  const info = unreadPicture(path);
  const unusable = (error: string) => ({ info: { ...info, error }, data: null });
  if (!isAbsolute(path)) return unusable('Đường dẫn tệp không hợp lệ.');

  let start: FileStart;
  try {
    // Asked first: opening a pipe or a device may never come back.
    const file = await stat(path);
    if (file.isDirectory()) return unusable('Đây là thư mục, không phải tệp ảnh.');
    if (!file.isFile()) return unusable('Không phải tệp ảnh.');
    start = await readStart(path, file.size > most ? HEADER_BYTES : file.size);
    info.bytes = file.size > most ? file.size : start.data.length;
  } catch (error) {
    return unusable(isMissing(error) ? 'Không tìm thấy tệp.' : `Không đọc được tệp (${errorCode(error) ?? 'lỗi'}).`);
  }
  const { data, sha256 } = start;
  if (info.bytes <= most) Object.assign(info, { sha256, reference: referenceHashes.has(sha256) });

  const image = imageInfo(data);
  if (!image) return unusable('Không phải ảnh PNG, APNG, GIF hoặc WebP.');
  Object.assign(info, image);
  if (image.error !== undefined) return unusable(image.error);
  if (info.bytes > most) return unusable(`Ảnh nặng ${megabytes(info.bytes)} MB, vượt giới hạn ${most / MIB} MB.`);
  const { width, height } = image;
  if (!isWithin(width, minSide, maxSide) || !isWithin(height, minSide, maxSide)) {
    return unusable(`Ảnh ${width} × ${height} px; mỗi cạnh cần từ ${minSide} đến ${maxSide} px.`);
  }
  return { info: { ...info, ...image, sha256, error: null }, data };
}

function unreadPicture(path: string): PictureInfo {
  return {
    path,
    name: basename(path),
    bytes: 0,
    type: null,
    width: null,
    height: null,
    animated: false,
    sha256: null,
    reference: false,
    duplicateOf: null,
    error: null,
  };
}

/** The size in an installed picture's header; null when it has none. */
export async function pixelsOf(path: string): Promise<Size | null> {
  try {
    const image = (await stat(path)).isFile() ? imageInfo((await readStart(path, HEADER_BYTES)).data) : null;
    return image?.width && image.height ? [image.width, image.height] : null;
  } catch {
    return null;
  }
}

/** Copies files piece by piece into new ones, and hashes exactly what it writes. One copy at a time. */
export function hashingCopier(): (from: string, to: string) => Promise<{ sha: string; size: number }> {
  // One buffer for a whole pack: a new one for each piece would pile up faster than it is collected.
  const buffer = new Uint8Array(PIECE_BYTES);
  return async (from, to) => {
    const source = await open(from);
    try {
      const copy = await open(to, 'wx');
      try {
        const hash = createHash('sha256');
        for (let size = 0; ; ) {
          const { bytesRead } = await source.read(buffer);
          if (bytesRead === 0) return { sha: hash.digest('hex'), size };
          const piece = buffer.subarray(0, bytesRead);
          const written = copy.writeFile(piece);
          hash.update(piece);
          await written;
          size += bytesRead;
        }
      } finally {
        await copy.close();
      }
    } finally {
      await source.close();
    }
  };
}

/** As refusals give a size: "2,5". */
export function megabytes(bytes: number): string {
  return (bytes / MIB).toFixed(1).replace('.', ',');
}

/** The file system's name for a failure, such as ENOSPC. */
export function errorCode(error: unknown): string | null {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : null;
}

interface FileStart {
  data: Uint8Array<ArrayBuffer>;
  sha256: string;
}

async function readStart(path: string, length: number): Promise<FileStart> {
  const file = await open(path);
  try {
    const data = new Uint8Array(length);
    const hash = createHash('sha256');
    let filled = 0;
    while (filled < length) {
      const { bytesRead } = await file.read(data, filled, Math.min(PIECE_BYTES, length - filled));
      if (bytesRead === 0) break;
      hash.update(data.subarray(filled, filled + bytesRead));
      filled += bytesRead;
    }
    return { data: data.subarray(0, filled), sha256: hash.digest('hex') };
  } finally {
    await file.close();
  }
}
