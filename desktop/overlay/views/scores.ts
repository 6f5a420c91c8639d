import type { DancerScore } from '../../../common/live/overlay-state.ts';
import type { Options } from '../options.ts';
import type { View, ViewKind, WidgetState } from '../view.ts';
import { createRoundHeader } from './round-header.ts';
import { type BoardEntry, ScoreBoard } from './score-board.ts';

/** The Dancers' points in the round, the highest on top. */
export const scores: ViewKind = {
  hidesAs: 'scores',
  create: (options) =>
    underRoundHeader(options, new ScoreBoard(options), (state) => {
      const dancers = dancersInOrder(state, options);
      const best = Math.max(...dancers.map(({ total }) => total));
      // A game judges its rounds by its own rules, and shows the result on its own widget.
      const hasWinners = state.round?.mode === 'free' && state.round.endedAt !== null && best > 0;
      return dancers.map((dancer, index) => ({
        ...dancer,
        isFirst: index === 0,
        isWinner: hasWinners && dancer.total === best,
      }));
    }),
};

/** The teams of the Sticker grid, by their scores. */
export const teamRanking: ViewKind = {
  hidesAs: 'scores',
  create: (options) =>
    underRoundHeader(options, new ScoreBoard(options), ({ sticker }) =>
      [...(sticker?.teams?.list ?? [])]
        .sort((a, b) => b.score - a.score)
        .map((team, index) => ({ ...team, total: team.score, isFirst: index === 0 && team.score > 0 })),
    ),
};

/** Who has sent the most diamonds. */
export const viewers: ViewKind = {
  hidesAs: 'viewers',
  create: (options) =>
    underRoundHeader(options, new ScoreBoard({ ...options, unit: ' 💎', hasSums: false }), (state) =>
      (state.viewers ?? []).map(({ name, diamonds }, index, all) => {
        // Viewers come without an id, and two may have one name.
        const namesakes = all.slice(0, index).filter((other) => other.name === name).length;
        return { id: `${namesakes} ${name}`, name, color: '', total: diamonds };
      }),
    ),
};

/** Equal totals keep the order of the roster. */
export function dancersInOrder({ dancers }: WidgetState, { sort }: Options): DancerScore[] {
  return [...(dancers ?? [])].sort((a, b) => (sort === 'fixed' ? 0 : b.total - a.total));
}

function underRoundHeader(options: Options, board: ScoreBoard, entriesOf: (state: WidgetState) => BoardEntry[]): View {
  const drawHeader = createRoundHeader(options);
  return {
    draw: (state) => [...drawHeader(state), ...board.draw(entriesOf(state))],
    fit: () => board.fit(),
    drawn: () => board.drawn(),
  };
}
