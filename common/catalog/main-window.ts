import type { Entry } from './catalog.ts';

export const mainWindow: readonly Entry[] = [
  // Tracks, rooms and categories
  // The track editor
  ['2×', '2×', '2×'],
  // Rooms, connection and passwords
  // Names and hints of controls
  // Renaming a tab
];
