/*
 * Draws the turns of the free mode from the room's state. The part that the link picks is fixed
 * when the view is created; it decides which class serves the turns and which pieces `draw`
 * collects. Cards, the line for the next performer and the board outlive a drawing and are only
 * filled again, in the order in which they stand on screen.
 */
import { el, firstLetters, setText } from '../../elements.ts';
import { fitted } from '../../fitting.ts';
import { elementsOf, Parts, setChildren } from '../../parts.ts';
import { createSourceFit } from '../../source-fit.ts';
import type { ViewKind } from '../../view.ts';
import { Chase } from './chase-box.ts';
import { rowCount, turnBoard } from './turn-board.ts';
import { type CardTexts, type Performance, TurnCard } from './turn-card.ts';

/** The free mode: the card of whoever is on stage, over the board of the turns; or one piece alone. */
export const tudo: ViewKind = {
  create(options) {
    const { part } = options;
    const title = firstLetters(options.title, 24);
    const box = el('div', `td is-${part}`);
    // `part` can't change later, so one view never mixes the two classes. Both take the same data;
    // `Chase` leaves the card's texts unread.
    const cards = new Parts<Performance & CardTexts, Chase | TurnCard>(() =>
      part === 'chase' ? new Chase() : new TurnCard('td-card'),
    );
    const nextUp = fitted(el('div', 'next'));
    const board = turnBoard(options, 'td-rank');
    board.showHead((part === 'rank' && title) || 'BẢNG XẾP HẠNG', false);

    return {
      draw({ tudo, dancers, simulated }) {
        // Emptying the cards matters: if the mode comes back with the same turn number, it mustn't
        // meet the old card.
        if (!tudo) {
          cards.show([]);
          return [];
        }
        const { phase, turn, next, ranking, rows, showScores } = tudo;
        // Turns and rows carry no picture of their own here, so it is looked up by the dancer's
        // id; without `dancers` the lookups give undefined.
        const avatars = new Map(dancers?.map(({ id, avatar }) => [id, avatar]));
        const isLive = phase === 'turn';
        const card = turn && {
          turn,
          isLive,
          performer: { ...turn.performer, avatar: avatars.get(turn.performer.id) },
          simulated: Boolean(simulated),
          title: title || 'TỰ DO',
          sequel: `LƯỢT ${turn.number}`,
        };
        const shown = elementsOf(cards.show(card && part !== 'rank' ? [[String(card.turn.number), card]] : []));
        if (part === 'all' && turn && !isLive && next) {
          setText(nextUp, `Tiếp theo: ${next.name}`);
          shown.push(nextUp);
        }
        if (part === 'all' || part === 'rank') {
          // An unset count of 0 means 10 rows, and a setting of 2 is raised to 3; a shorter
          // ranking gives fewer.
          const best = ranking.slice(0, rowCount(rows, 10));
          board.showRows(
            best.map((row) => ({ ...row, avatar: avatars.get(row.id), score: showScores ? row.score : null })),
          );
          shown.push(board.element);
        }
        setChildren(box, shown);
        return shown.length > 0 ? [box] : [];
      },
      fit: createSourceFit(options),
    };
  },
};
