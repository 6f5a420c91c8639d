/*
 * Turns the widget state into entries for a RankBoard, from the dancers' points or from the
 * viewers' likes. Both kinds share `rankView`, which cuts the list to `options.top`, numbers the
 * places and hands the rows to the board. Its `drawn` goes on to the same Sliding that `draw` has
 * fed.
 */
import { firstLetters } from '../elements.ts';
import type { Options } from '../options.ts';
import { Sliding } from '../sliding.ts';
import { createSourceFit } from '../source-fit.ts';
import type { View, ViewKind, WidgetState } from '../view.ts';
import { RankBoard } from './rank-board.ts';
import type { BoardEntry } from './score-board.ts';
import { dancersInOrder } from './scores.ts';

/** The Dancers by their points, on a narrow board. */
export const rank: ViewKind = {
  hidesAs: 'rank',
  create(options) {
    const board = new RankBoard({ ...options, runsNames: true });
    return rankView(options, board, 'RANK', (state) => {
      const dancers = dancersInOrder(state, options);
      return dancers.length > 0 ? dancers : null;
    });
  },
};

/** The viewers who have tapped the most likes. */
export const tap: ViewKind = {
  hidesAs: 'tap',
  create(options) {
    const board = new RankBoard({ ...options, runsNames: true, className: 'tap', sign: '❤ ' });
    return rankView(options, board, 'TAPPING RANK', ({ extras }) =>
      extras?.likers?.map(({ userId, name, likes }) => ({
        id: userId,
        name: name || 'Khách',
        color: likerColor(userId),
        total: likes,
      })),
    );
  },
};

/** `entriesOf` answers nothing where there is to be no board. */
function rankView(
  options: Options,
  board: RankBoard,
  ownTitle: string,
  entriesOf: (state: WidgetState) => BoardEntry[] | null | undefined,
): View {
  const title = firstLetters(options.title, 24) || ownTitle;
  const sliding = new Sliding();
  return {
    draw(state) {
      const entries = entriesOf(state);
      // Places follow the order received, as nothing is sorted here; equal totals still get
      // different places.
      const rows = (entries ?? [])
        .slice(0, options.top)
        .map((entry, index) => ({ ...entry, place: index + 1, score: entry.total }));
      sliding.follow(board.showRows(rows));
      board.showHead(title, Boolean(state.simulated));
      // An empty list is truthy and keeps the board on the page; only null or undefined takes it
      // off.
      return entries ? [board.element] : [];
    },
    drawn: () => sliding.drawn(),
    fit: createSourceFit(options),
  };
}

const LIKER_COLORS = ['#ff4d8d', '#ff7a45', '#f5b700', '#36c275', '#2db7f5', '#7c5cff', '#e056fd', '#00b8a9'];

/** The same on every page and in every live. */
function likerColor(userId: string): string {
  // `>>> 0` keeps the sum an unsigned 32-bit number, so the index is never negative. For "a": 7 *
  // 31 + 97 = 314, and 314 % 8 = 2, the third color.
  const hash = [...userId].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 7);
  return LIKER_COLORS[hash % LIKER_COLORS.length] ?? '';
}
