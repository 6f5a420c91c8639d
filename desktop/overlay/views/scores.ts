import type { ViewKind } from '../view.ts';
import { createRoundHeader } from './round-header.ts';
import { ScoreBoard } from './score-board.ts';

/** The Dancers' points in the round, the highest on top. */
export const scores: ViewKind = {
  hidesAs: 'scores',
  create(options) {
    const drawHeader = createRoundHeader(options);
    const board = new ScoreBoard();
    return {
      draw(state) {
        const dancers = [...(state.dancers ?? [])];
        if (options.sort === 'score') dancers.sort((a, b) => b.total - a.total);
        const hasWon = Boolean(state.round?.endedAt) && dancers.some(({ total }) => total > 0);
        return [...drawHeader(state), ...board.draw(dancers, options.top, hasWon)];
      },
      drawn: () => board.drawn(),
    };
  },
};
