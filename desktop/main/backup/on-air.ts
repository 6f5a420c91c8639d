import type { LiveService } from '../../live/live-service.ts';

/** A live that was lost may come back for so long. After its end a capture goes on looking for it. */
const LOST_MS = 10 * 60_000;

/** Whether this PC collects a real live, which a backup could disturb. A paused session, or a forgotten one, it can't. */
export function isOnAir({ capture, ledger }: Pick<LiveService, 'capture' | 'ledger'>, now: number): boolean {
  const { state, roomId } = capture.status();
  if (state === 'connected') return true;
  const session = roomId === null ? null : ledger.sessions.openSessionOf(roomId);
  return session !== null && Math.abs(now - (ledger.records.lastGiftAt(session.id) ?? session.startedAt)) < LOST_MS;
}
