import { Change, Gains } from '../motion.ts';
import type { ViewKind } from '../view.ts';
import { roundHeader } from './round-header.ts';
import { Slides, scoreRow } from './score-rows.ts';

/** The Dancers' points in the round, the highest on top. */
export const scores: ViewKind = {
  hidesAs: 'scores',
  create({ options, show }) {
    const gains = new Gains();
    const slides = new Slides();
    const lead = new Change('leads', 1500);
    const victory = new Change('wins', 800);
    return {
      draw(state) {
        const dancers = [...(state.dancers ?? [])];
        gains.note(dancers.map(({ id, total }) => [id, total]));
        if (options.sort === 'score') dancers.sort((a, b) => b.total - a.total);
        const rows = new Map(
          dancers.slice(0, options.top).map(({ id, name, color, total }, index) => {
            const row = scoreRow(index + 1, name, color, total);
            gains.mark(row, id, { hasSum: true });
            return [id, row];
          }),
        );

        const hasScores = dancers.some(({ total }) => total > 0);
        const hasWinner = hasScores && Boolean(state.round?.endedAt);
        const [first] = rows.values();
        first?.classList.toggle('winner', hasWinner);
        lead.mark(first, hasScores ? (dancers[0]?.id ?? '') : '');
        victory.mark(first, hasWinner ? 'won' : '');
        slides.replace(rows, () => show(...roundHeader(state, options), ...rows.values()));
      },
    };
  },
};
