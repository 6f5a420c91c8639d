import type { Box, Size } from '../../../common/live/packs/manifest.ts';
import { validSkinFile } from '../../../common/live/packs/names.ts';
import { isWithin } from '../../../common/record-checks.ts';
import { cut, refuse } from '../checks.ts';

// The values that both kinds of manifest are made of. An optional one that is null counts as absent.

const COLOR = /^(#([0-9a-fA-F]{3}|[0-9a-fA-F]{6}|[0-9a-fA-F]{8})|rgba?\([\d.,% ]{1,60}\)|[a-z]{3,20})$/;

export function isColor(value: unknown): value is string {
  return typeof value === 'string' && COLOR.test(value);
}

export function isAbsent(value: unknown): value is null | undefined {
  return value === undefined || value === null;
}

/** A value that hasn't passed its rule, as a refusal quotes it. */
export function shown(value: unknown): string {
  // `String` would call an object's own `toString`, which may be anything.
  return cut(typeof value === 'object' ? JSON.stringify(value) : String(value), 60);
}

/** Exactly `count` numbers within the bounds; none for anything else. */
export function numbers(value: unknown, count: number, least: number, most: number, isIn = isWithin): number[] {
  return Array.isArray(value) && value.length === count && value.every((n) => isIn(n, least, most)) ? value : [];
}

export function pair(value: unknown, least: number, most: number, isIn = isWithin): Size | null {
  const [first, second] = numbers(value, 2, least, most, isIn);
  return first === undefined || second === undefined ? null : [first, second];
}

export function boxInside(value: unknown, [width, height]: Size): Box | null {
  const [x = 0, y = 0, w = 0, h = 0] = numbers(value, 4, 0, Number.MAX_VALUE);
  return w > 0 && h > 0 && x + w <= width && y + h <= height ? [x, y, w, h] : null;
}

export function listedFile(name: unknown, sha256: Record<string, string>): string {
  if (!validSkinFile(name)) refuse(`Tên tệp không hợp lệ: ${shown(name)}.`);
  return Object.hasOwn(sha256, name) ? name : refuse(`Tệp ${name} chưa có mã băm trong sha256.`);
}

export function hundredths(value: number): number {
  return Math.round(value * 100) / 100;
}

/** The same keys in the same order, each with what is made of its value. */
export function mapValues<From, To>(
  record: Record<string, From>,
  make: (value: From, key: string) => To,
): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, make(value, key)]));
}
