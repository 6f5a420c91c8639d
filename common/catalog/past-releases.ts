/*
 * Exports an empty list, so no texts come from here.
 */
import type { Entry } from './catalog.ts';

export const pastReleases: readonly Entry[] = [];
