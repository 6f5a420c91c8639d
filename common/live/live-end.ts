import type { LiveStatus } from './live.ts';

/** Where nothing has happened for so long, one live is over, and what comes next is another. */
export const BETWEEN_LIVES_MS = 3 * 60 * 60 * 1000;

/** The PC goes on looking for the live, but TikTok says that the account has none: not yet, or not any more. */
export function isAccountOffline({ code }: Pick<LiveStatus, 'code'>): boolean {
  return code === 4005 || code === 4404;
}
