import type { Dancer, DancerListKey } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';

/** A Dancer's private lists, in the order of their tabs. */
export const LISTS = [
  ['s30', '30s'],
  ['s60', '60s'],
  ['special', 'Đặc biệt'],
] as const;

export function listName({ listNames }: Dancer, key: DancerListKey): string {
  return listNames?.[key] ?? tr(LISTS.find(([list]) => list === key)?.[1] ?? key);
}
