import type { Box, PlateSide, Size } from './manifest.ts';

export const MIB = 1024 * 1024;

/** What the dialogs offer; a picture is judged by its bytes all the same. */
export const PICTURE_EXTENSIONS = ['png', 'apng', 'gif', 'webp'];

/** For the frames uploaded on this PC. Sides are pixels. */
export const UPLOAD_LIMITS = {
  frameBytes: 8 * MIB,
  plateBytes: 2 * MIB,
  minSide: 64,
  maxSide: 2048,
  /** In the upload pack. */
  frames: 300,
  /** Files in one request. */
  batch: 400,
};

/** For pictures that take the place of a pack's files. */
export const REPLACE_LIMITS = {
  frameBytes: 8 * MIB,
  plateBytes: 2 * MIB,
  layerBytes: 12 * MIB,
  minSide: 16,
  maxSide: 4096,
  /** The largest side of any file of a frame pack. */
  frameSide: 2048,
  batch: 1000,
};

export type UploadLimits = typeof UPLOAD_LIMITS;
export type ReplaceLimits = typeof REPLACE_LIMITS;

/** The text area of an uploaded plate, in percent of its size. */
const PLATE_TEXT = { h: [5, 14, 76, 72], v: [15, 6, 70, 88] } as const;

export function plateTextBox(side: PlateSide, [width, height]: Size): Box {
  const [x, y, w, h] = PLATE_TEXT[side];
  const share = (percent: number, length: number) => Math.round((percent * length) / 100);
  return [share(x, width), share(y, height), share(w, width), share(h, height)];
}
