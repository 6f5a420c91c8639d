import type { LiveStatus } from './live.ts';

/** Where nothing has happened for so long, one live is over, and what comes next is another. */
export const BETWEEN_LIVES_MS = 3 * 60 * 60 * 1000;

/** TikTok has ended the live, and nothing has come of another since. */
export function hasLiveEnded({ code }: Pick<LiveStatus, 'code'>): boolean {
  return code === 4005;
}

/** The PC goes on looking for the live, but TikTok says that the account has none: not yet, or not any more. */
export function isAccountOffline(status: Pick<LiveStatus, 'code'>): boolean {
  return hasLiveEnded(status) || status.code === 4404;
}
