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

/** Frames come in sets of one size, and a new canvas for each would cost half as much again. It ends with the thread. */
let sheet: OffscreenCanvasRenderingContext2D | undefined;

function pixelsOf(bitmap: ImageBitmap): Uint8ClampedArray {
  const { width, height } = bitmap;
  sheet ??= new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  if (sheet.canvas.width === width && sheet.canvas.height === height) sheet.clearRect(0, 0, width, height);
  else Object.assign(sheet.canvas, { width, height });
  sheet.drawImage(bitmap, 0, 0);
  return sheet.getImageData(0, 0, width, height).data;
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
