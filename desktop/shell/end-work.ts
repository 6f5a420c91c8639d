import { setTimeout as wait } from 'node:timers/promises';
import type { StartOptions } from './shell.ts';

const LIMIT_MS = 3000;

/** Lets the app end its work before it quits, but not for ever. */
export async function endWork(onQuit: StartOptions['onQuit']): Promise<void> {
  await Promise.race([onQuit().catch((error) => console.error(error)), wait(LIMIT_MS)]);
}
