import { clamp } from '../../../../common/clamp.ts';
import type { Circle } from '../../../../common/live/packs/manifest.ts';

/** A pixel with at most this alpha is clear. */
const ALPHA_CLEAR = 24;
/** The smallest hole, as a share of the picture's shorter side. */
const MIN_HOLE = 0.1;
/** How far from the middle the hole may begin, as the same share. */
const SEED_REACH = 0.15;
/** The avatar reaches this far under the frame, so that no gap shows at the hole's soft edge. */
const OVERLAP = 3;

export interface AvatarHole {
  /** A closed hole was found. Without one the avatar sits in the middle. */
  hole: boolean;
  avatar: Circle;
}

/** Finds the clear region around a frame's middle, where the avatar goes. `rgba` has four bytes a pixel. */
export function findAvatarHole(rgba: Uint8ClampedArray, width: number, height: number): AvatarHole {
  const side = Math.min(width, height);
  const seed = side > 0 && rgba.length >= width * height * 4 ? findSeed(rgba, width, height) : null;
  const region = seed === null ? null : closedRegion(rgba, width, height, seed);
  if (!region || Math.max(region.w, region.h) < Math.max(2, Math.round(MIN_HOLE * side))) {
    return { hole: false, avatar: [Math.round(width / 2), Math.round(height / 2), Math.round(0.6 * side)] };
  }
  const d = Math.min(Math.max(region.w, region.h) + 2 * OVERLAP, side);
  const x = Math.round(clamp(region.x + region.w / 2, d / 2, width - d / 2));
  const y = Math.round(clamp(region.y + region.h / 2, d / 2, height - d / 2));
  return { hole: true, avatar: [x, y, Math.min(d, 2 * x, 2 * (width - x), 2 * y, 2 * (height - y))] };
}

/** The clear pixel nearest to the middle: an ornament may hang over the middle itself. */
function findSeed(rgba: Uint8ClampedArray, width: number, height: number): number | null {
  const cx = Math.floor(width / 2);
  const cy = Math.floor(height / 2);
  if (isClear(rgba, cy * width + cx)) return cy * width + cx;
  const reach = Math.floor(SEED_REACH * Math.min(width, height));
  let seed: number | null = null;
  let nearest = reach ** 2 + 1;
  for (let y = cy - reach; y <= cy + reach; y++) {
    for (let x = cx - reach; x <= cx + reach; x++) {
      const distance = (x - cx) ** 2 + (y - cy) ** 2;
      if (distance >= nearest || !isClear(rgba, y * width + x)) continue;
      seed = y * width + x;
      nearest = distance;
    }
  }
  return seed;
}

/** The box around the clear pixels that hang together with the seed; null when they reach the picture's edge. */
function closedRegion(rgba: Uint8ClampedArray, width: number, height: number, seed: number) {
  // A frame has up to four million pixels: they are taken a run of a row at a time, and nothing is allocated in the loop.
  const isSeen = new Uint8Array(width * height);
  const waiting = new Int32Array(width * height);
  let count = 0;
  let [left, right, top, bottom] = [width, 0, height, 0];

  /** Takes the runs that reach into `from` to `to`. False when one of them touches the edge. */
  function takeRuns(from: number, to: number): boolean {
    const y = Math.floor(from / width);
    const rowStart = y * width;
    const rowEnd = rowStart + width - 1;
    for (let pixel = from; pixel <= to; pixel++) {
      if (isSeen[pixel] || !isClear(rgba, pixel)) continue;
      let first = pixel;
      while (first > rowStart && isClear(rgba, first - 1)) first--;
      while (pixel < rowEnd && isClear(rgba, pixel + 1)) pixel++;
      if (first === rowStart || pixel === rowEnd || y === 0 || y === height - 1) return false;
      isSeen.fill(1, first, pixel + 1);
      waiting[count++] = first;
      waiting[count++] = pixel;
      left = Math.min(left, first - rowStart);
      right = Math.max(right, pixel - rowStart);
      top = Math.min(top, y);
      bottom = Math.max(bottom, y);
    }
    return true;
  }

  if (!takeRuns(seed, seed)) return null;
  while (count > 0) {
    const last = waiting[--count]!;
    const first = waiting[--count]!;
    if (!takeRuns(first - width, last - width) || !takeRuns(first + width, last + width)) return null;
  }
  return { x: left, y: top, w: right - left + 1, h: bottom - top + 1 };
}

function isClear(rgba: Uint8ClampedArray, pixel: number): boolean {
  return rgba[pixel * 4 + 3]! <= ALPHA_CLEAR;
}
