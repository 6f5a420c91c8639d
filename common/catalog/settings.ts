import type { Entry } from './catalog.ts';

export const settings: readonly Entry[] = [
  // General
  // Shortcuts
  // Output
  // Ducking
  // Microphone
];
