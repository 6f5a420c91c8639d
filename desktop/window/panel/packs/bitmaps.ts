import type { Size } from '../../../../common/live/packs/manifest.ts';
import { type AvatarHole, findAvatarHole } from './avatar-hole.ts';

/** The box of a preview, in CSS pixels. */
export const THUMB_SIZE: Size = [96, 80];
/** Previews are sharp on screens up to this pixel ratio. */
export const THUMB_RATIO = 2;

export interface Analysis extends AvatarHole {
  /** Of the decoded picture. */
  size: Size;
  /** The caller closes it. */
  thumb: ImageBitmap | null;
}

/** Finds a frame's hole; that of its first image when it is animated. */
export function analyse(picture: Blob, withThumb: boolean): Promise<Analysis> {
  return withBitmap(picture, async (bitmap) => {
    const { width, height } = bitmap;
    const found = findAvatarHole(pixelsOf(bitmap), width, height);
    return { ...found, size: [width, height], thumb: withThumb ? await shrink(bitmap) : null };
  });
}

/** A preview, which the caller closes. */
export function smallBitmap(picture: Blob): Promise<ImageBitmap> {
  return withBitmap(picture, shrink);
}

/** A decoded frame weighs up to 16 MB, of which the garbage collector knows nothing. */
async function withBitmap<Result>(picture: Blob, use: (bitmap: ImageBitmap) => Promise<Result>): Promise<Result> {
  const bitmap = await createImageBitmap(picture);
  try {
    return await use(bitmap);
  } finally {
    bitmap.close();
  }
}

function pixelsOf(bitmap: ImageBitmap): Uint8ClampedArray {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.drawImage(bitmap, 0, 0);
  const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height);
  // Gives its memory back now.
  canvas.width = 0;
  return data;
}

function shrink(bitmap: ImageBitmap): Promise<ImageBitmap> {
  const scale = Math.min(1, (THUMB_RATIO * THUMB_SIZE[0]) / Math.max(bitmap.width, bitmap.height));
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return createImageBitmap(bitmap, {
    resizeWidth: scaled(bitmap.width),
    resizeHeight: scaled(bitmap.height),
    resizeQuality: 'medium',
  });
}
