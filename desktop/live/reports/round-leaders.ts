import type { ScoreboardRow } from '../../../common/live/ledger-records.ts';
import { cut } from '../checks.ts';
import { contestantName, pointsIdOf } from '../games/formats/giai/stage-chain.ts';
import { performerOf, turnScore } from '../games/formats/turn-rules.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import type { LedgerRound } from '../ledger/sessions.ts';
import { playedIn } from '../session/rounds.ts';

/** `name`: as she was called in the round, where the room's Dancers don't tell. */
export type RoundLeader = Pick<ScoreboardRow, 'dancerId' | 'total'> & { name?: string | undefined };

/** Who led a round by the count of its game, in which gifts to others play no part; null at a tie. */
export function roundLeaders(ledger: GiftLedger, sessionId: string): (round: LedgerRound) => RoundLeader | null {
  const received = ledger.boards.receivedTimelines(sessionId);
  const performed = (round: LedgerRound, id: string) => turnScore(received(round, id), null).total;
  return (round) => {
    const { defender, challenger, stage = [defender, challenger], performer } = round.config;
    const board = () => ledger.boards.scoreboard(sessionId, { roundId: round.id });
    switch (playedIn(round)) {
      case 'solo':
      case 'tudo':
        return { dancerId: performerOf(round), total: performed(round, performerOf(round)) };
      case 'giai': {
        const key = pointsIdOf(round);
        const dancerId = typeof performer === 'string' ? performer : key;
        return { dancerId, name: contestantName(round), total: performed(round, key) };
      }
      case 'duel':
      case 'multipk':
        return soleLeader(board().filter(({ dancerId }) => Array.isArray(stage) && stage.includes(dancerId)));
      // Null: a mode of another version.
      case 'free':
      case null:
        return soleLeader(board());
    }
  };
}

function soleLeader([first, second]: readonly ScoreboardRow[]): ScoreboardRow | null {
  return first && first.total !== second?.total ? first : null;
}

/** What the MC's points for contestants, which stand apart from the Dancers' own, are called among these rows. */
export function contestantsAmong(
  rows: readonly { dancerId: string }[],
  rounds: readonly LedgerRound[],
): { id: string; name: string }[] {
  const ids = new Set(rows.map(({ dancerId }) => dancerId));
  const turns = rounds.filter((round) => contestantName(round) !== undefined && ids.has(pointsIdOf(round)));
  return [...Map.groupBy(turns, pointsIdOf)].map(([id, own]) => {
    // Before the turns told it, two tournaments could share an id.
    const named = own.at(-1)?.config.pointsId === undefined ? own : own.slice(-1);
    const names = [...new Set(named.map(contestantName))].join(' / ');
    return { id, name: `${cut(names, 60)} · điểm giải` };
  });
}
