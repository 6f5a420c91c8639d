import type { LiveOperations } from '../operations.ts';

/** The live service with all that belongs to it, as far as the start and the end of the app are concerned. */
export interface LiveSide {
  readonly operations: Partial<LiveOperations>;
  close(): Promise<void>;
}

/** Stands in the live service's place until it is there. */
export async function startLiveSide(): Promise<LiveSide> {
  return { operations: {}, close: async () => {} };
}
