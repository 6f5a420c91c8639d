import type { Call } from './http.ts';

/** The central reports of all live sessions. */
export interface LiveStore {
  close(): void;
}

export async function createLiveStore(_dataDir: string): Promise<LiveStore> {
  return { close() {} };
}

/** Answers a request of the report routes. False: the request is not for them, and its answer is untouched. */
export async function handleLive(
  _call: Call,
  _reports: LiveStore,
  _keys: { token: string; ownerKey: string | undefined },
): Promise<boolean> {
  return false;
}
