import { readFile, stat } from 'node:fs/promises';

const MAX_PICTURE_BYTES = 10 * 1024 * 1024;
const MAX_AVATAR_LENGTH = 50 * 1024;

/** A picture file that the user chose. */
export async function readPicture(path: string): Promise<Buffer> {
  if ((await stat(path)).size > MAX_PICTURE_BYTES) throw new Error('Chọn ảnh tối đa 10 MB.');
  return readFile(path);
}

/** A Dancer's picture as the room keeps it: a small square PNG as a data address. The picture is stretched, not cut. */
export async function makeAvatar(picture: Uint8Array): Promise<string> {
  for (const side of [128, 96]) {
    const png = await toSquare(picture, side);
    const address = `data:image/png;base64,${png.toString('base64')}`;
    if (address.length <= MAX_AVATAR_LENGTH) return address;
  }
  throw new Error('Ảnh sau thu nhỏ vẫn quá lớn.');
}

/** Turned upright as the camera noted it. */
async function toSquare(picture: Uint8Array, side: number): Promise<Buffer> {
  // Loaded when it is needed: it would keep every start of the app waiting for some 80 ms.
  const { default: sharp } = await import('sharp');
  try {
    return await sharp(picture).rotate().resize(side, side, { fit: 'fill' }).png().toBuffer();
  } catch {
    throw new Error('Không đọc được ảnh này.');
  }
}
