import type { Entry } from './catalog.ts';

export const widgetsAndGifts: readonly Entry[] = [
  // Widget links
  // The gift picker
  // Counted gifts
  // The widget server
];
