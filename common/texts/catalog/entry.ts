/** A Vietnamese source text with its English and its Chinese. */
export type Entry = readonly [source: string, en: string, zh: string];

/** A message or name that the code holds in English; its English is given where it should read otherwise. */
export type SystemEntry = readonly [source: string, vi: string, zh: string, en?: string];
