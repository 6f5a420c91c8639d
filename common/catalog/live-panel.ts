import type { Entry } from './catalog.ts';

export const livePanel: readonly Entry[] = [
  // Summaries
  // Operations
  ['Duel Dance (PK)', 'Duel Dance (PK)', 'Duel Dance（PK）'],
  // Configuration of the games
  ['Fever Time', 'Fever Time', 'Fever Time'],
  // Anchors
  // Extras
  // Statistics
];
