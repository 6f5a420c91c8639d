/** A Vietnamese source text with its English and its Chinese. */
export type Entry = readonly [source: string, en: string, zh: string];

/** A message or name that the code holds in English; its English is given where it should read otherwise. */
export type SystemEntry = readonly [source: string, vi: string, zh: string, en?: string];

/** A message with the numbers of those of its values that are texts of ours, and so are translated with it. */
export type ComposedEntry = readonly [source: string, en: string, zh: string, ownValues: readonly number[]];
