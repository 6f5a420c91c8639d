import type { Platform } from './shell.ts';

/** The desktop platform of the program that runs this process. */
export const platform: Platform = process.versions.electron
  ? (await import('./electron/platform.ts')).platform
  : (await import('./chromium/platform.ts')).platform;
