import { isRoomId } from '../../../common/live/ids.ts';
import { refuse } from '../checks.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import type { LedgerSession } from '../ledger/sessions.ts';
import type { LiveCore } from './live-core.ts';

/** Test sessions are kept apart from real ones, under a team of their own. */
const TEST = '.thu';

export function validRoom(id: unknown): string {
  return isRoomId(id) ? id : refuse('Mã phòng không hợp lệ.');
}

export function testTeam(roomId: string): string {
  return roomId + TEST;
}

export function roomOfTeam(teamId: string): string {
  return teamId.endsWith(TEST) ? teamId.slice(0, -TEST.length) : teamId;
}

/** The session that everything of a room works on: its open real one, else its open test session. */
export function currentSession(ledger: GiftLedger, roomId: string): LedgerSession | null {
  return ledger.sessions.openSessionOf(validRoom(roomId)) ?? ledger.sessions.openSessionOf(testTeam(roomId));
}

/**
 * When a new session begins. One that began under a wrong clock may have taken the live side's far ahead of the PC's; with
 * nothing real open that counts by it, that ends here. By less than a minute nobody is misled.
 */
export function sessionStart({ ledger, timers }: Pick<LiveCore, 'ledger' | 'timers'>): number {
  const open = ledger.sessions.openSessions();
  if (timers.aheadMs() >= 60_000 && open.every(({ simulated }) => simulated)) {
    // Tests that were left open in other rooms would hold on to the wrong clock for good.
    for (const { id } of open) ledger.sessions.endSession(id, { actor: 'mc' });
    timers.followPc();
  }
  return timers.now();
}

/** Null for a session that the ledger doesn't know. */
export function roomOfSession(ledger: GiftLedger, sessionId: string): string | null {
  const teamId = ledger.sessions.teamOf(sessionId);
  return teamId === null ? null : roomOfTeam(teamId);
}
