/*
 * Holds the gift summary in three languages; each keeps the three placeholders.
 */
import type { Entry } from './catalog.ts';

export const giftIntake: readonly Entry[] = [
  [
    '{0} quà · {1} kim cương · chờ gán {2}',
    '{0} gifts · {1} diamonds · {2} unassigned',
    '{0} 个礼物 · {1} 钻石 · 待分配 {2}',
  ],
  // The OBS widget
];
