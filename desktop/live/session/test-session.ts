import type { LiveCore } from '../config/live-core.ts';
import { sessionStart, testTeam } from '../config/room-sessions.ts';
import type { LedgerRules } from '../ledger/rules.ts';

/** The id of a room's open test session, now with these rules; one is opened when it has none. */
export function testSession(
  core: LiveCore,
  { roomId, account, rules }: { roomId: string; account: string; rules: Partial<LedgerRules> },
): string {
  const { ledger } = core;
  const open = ledger.sessions.openSessionOf(testTeam(roomId));
  if (open) {
    ledger.sessions.updateRules(open.id, rules, { actor: 'mc' });
    return open.id;
  }
  return ledger.sessions.openSession({
    teamId: testTeam(roomId),
    tiktokAccount: account || 'thu',
    source: 'simulator',
    simulated: true,
    rules,
    actor: 'mc',
    at: sessionStart(core),
  });
}
