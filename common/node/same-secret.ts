import { timingSafeEqual } from 'node:crypto';

/** Compares two texts in a time that tells nothing about where they differ. */
export function same(left: string, right: string): boolean {
  const [first, second] = [Buffer.from(left), Buffer.from(right)];
  return first.length === second.length && timingSafeEqual(first, second);
}
