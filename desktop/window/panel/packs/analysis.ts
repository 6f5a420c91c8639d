import type { Size } from '../../../../common/live/packs/manifest.ts';
import { type AvatarHole, findAvatarHole } from './avatar-hole.ts';

/** The box of a preview, in CSS pixels. */
export const THUMB_SIZE: Size = [96, 80];
/** Previews are sharp on screens up to this pixel ratio. */
export const THUMB_RATIO = 2;

export interface Wanted {
  hole: boolean;
  thumb: boolean;
}

export interface Analysis {
  /** Of the decoded picture. */
  size: Size;
  /** Null when it wasn't wanted. */
  found: AvatarHole | null;
  /** The same. The caller closes it. */
  thumb: ImageBitmap | null;
}

/** Decodes a picture; an animated one to its first image. */
export async function analyse(picture: Blob, wanted: Wanted): Promise<Analysis> {
  const bitmap = await createImageBitmap(picture);
  try {
    const { width, height } = bitmap;
    return {
      size: [width, height],
      found: wanted.hole ? findAvatarHole(pixelsOf(bitmap), width, height) : null,
      thumb: wanted.thumb ? await smallBitmap(bitmap) : null,
    };
  } finally {
    // A decoded frame weighs up to 16 MB, of which the garbage collector knows nothing.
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

function smallBitmap(bitmap: ImageBitmap): Promise<ImageBitmap> {
  const scale = Math.min(1, (THUMB_RATIO * THUMB_SIZE[0]) / Math.max(bitmap.width, bitmap.height));
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return createImageBitmap(bitmap, {
    resizeWidth: scaled(bitmap.width),
    resizeHeight: scaled(bitmap.height),
    resizeQuality: 'medium',
  });
}
