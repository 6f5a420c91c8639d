import type { Entry } from './catalog.ts';

export const appearance: readonly Entry[] = [
  // The Dancer board: hints
  // Effect of the playing tile
  // Themes
];
