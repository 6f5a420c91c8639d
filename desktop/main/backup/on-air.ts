import type { LiveService } from '../../live/live-service.ts';

/** A paused or lost live may go on for so long. One that was never ended must not keep the PC without backups. */
const PAUSE_MS = 6 * 3_600_000;

/** Whether a real live is being captured, or was not long ago. After its end a capture goes on looking for it. */
export function isOnAir({ capture, ledger }: Pick<LiveService, 'capture' | 'ledger'>, now: number): boolean {
  if (capture.status().state === 'connected') return true;
  return ledger.sessions
    .openSessions()
    .filter(({ simulated }) => !simulated)
    .some(({ id, startedAt }) => Math.abs(now - (ledger.records.lastGiftAt(id) ?? startedAt)) < PAUSE_MS);
}
