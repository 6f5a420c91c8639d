import type { LiveCore } from '../../config/live-core.ts';
import type { MatchRound, Rounds } from '../../session/rounds.ts';
import { turnOf } from './turn-rules.ts';

/** Ends a turn that stops at its target, as of the gift that reached it. `key`: under whom her bonuses are booked. */
export function stopAtTarget(core: LiveCore, rounds: Rounds, { sessionId, round }: MatchRound, key: string): void {
  if (round.config.onReach !== 'stop') return;
  const { reachedAt } = turnOf(round, key, core.ledger.boards.receivedTimelines(sessionId)(round, key));
  if (reachedAt === null) return;
  rounds.closeRound(sessionId, round.id, { actor: 'muc-tieu', at: Math.min(reachedAt, core.timers.now()) });
}
