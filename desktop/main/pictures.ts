import { readFile, stat } from 'node:fs/promises';
import { tr } from '../../common/texts/i18n.ts';
import type { ShellWindow } from '../shell/shell.ts';

const MAX_PICTURE_BYTES = 10 * 1024 * 1024;
const MAX_AVATAR_LENGTH = 50 * 1024;

/** Lets the user choose a picture file; null when she cancels. */
export async function pickPicture(pickFiles: ShellWindow['pickFiles'], title: string): Promise<Buffer | null> {
  const filters = [{ name: tr('Ảnh'), extensions: ['png', 'jpg', 'jpeg', 'webp'] }];
  const [path] = await pickFiles({ title, filters, many: false });
  if (path === undefined) return null;
  if ((await stat(path)).size > MAX_PICTURE_BYTES) throw new Error('Chọn ảnh tối đa 10 MB.');
  return readFile(path);
}

/** A Dancer's picture as the room keeps it: a small square PNG as a data address. The picture is stretched, not cut. */
export async function makeAvatar(picture: Uint8Array): Promise<string> {
  for (const side of [128, 96]) {
    const png = await toSquare(picture, side, 'fill');
    const address = `data:image/png;base64,${png.toString('base64')}`;
    if (address.length <= MAX_AVATAR_LENGTH) return address;
  }
  throw new Error('Ảnh sau thu nhỏ vẫn quá lớn.');
}

/** The largest square in the middle of a picture, as a PNG of that many pixels a side. */
export function centredSquare(picture: Uint8Array, side: number): Promise<Buffer> {
  return toSquare(picture, side, 'cover');
}

/** Turned upright as the camera noted it. */
async function toSquare(picture: Uint8Array, side: number, fit: 'fill' | 'cover'): Promise<Buffer> {
  // Loaded when it is needed: it would keep every start of the app waiting for some 80 ms.
  const { default: sharp } = await import('sharp');
  try {
    return await sharp(picture).rotate().resize(side, side, { fit }).png().toBuffer();
  } catch {
    throw new Error('Không đọc được ảnh này.');
  }
}
