import type { Circle } from '../../../common/live/packs/manifest.ts';
import { isRecord, isWithin } from '../../../common/record-checks.ts';
import { cut } from '../checks.ts';
import { numbers } from './manifest-values.ts';

// What the window sends for one picture of an upload or a replacement.

export type Item = Record<string, unknown> & { path: string };

export function isItem(item: unknown): item is Item {
  return isRecord(item) && typeof item.path === 'string';
}

/** What to call an item that names no picture. */
export function labelOf(item: unknown): string {
  return (isRecord(item) && typeof item.name === 'string' && cut(item.name, 120)) || '?';
}

/** The avatar's circle in a picture's pixels; null when it doesn't lie there. */
export function avatarIn(
  { width, height }: { width: number; height: number },
  circle: unknown,
  round = (value: number) => value,
): Circle | null {
  const [x, y, diameter] = numbers(circle, 3, -Number.MAX_VALUE, Number.MAX_VALUE).map(round);
  const fits = isWithin(x, 0, width) && isWithin(y, 0, height) && isWithin(diameter, 8, Math.max(width, height));
  return fits ? [x, y, diameter] : null;
}
