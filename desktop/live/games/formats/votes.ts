import type { GiftLedger } from '../../ledger/gift-ledger.ts';

/** What each Dancer has collected in a round, with the MC's bonuses and penalties. */
export function votesIn(ledger: GiftLedger, sessionId: string, roundId: number): (dancerId: string) => number {
  const board = ledger.boards.scoreboard(sessionId, { roundId });
  return (id) => board.find(({ dancerId }) => dancerId === id)?.total ?? 0;
}
