import type { StickerState, TeamScore } from '../../../common/live/overlay-state.ts';
import { el, format, setColor, setProperty, setText } from '../elements.ts';
import { elementsOf, type Part, Parts, setChildren } from '../parts.ts';
import { fillGrid } from './sticker-grid.ts';

type Teams = NonNullable<StickerState['teams']>;

/** Answers how to draw the stickers of each team in a block of their own, with the gifts above and the teams' shares. */
export function createTeams(): (
  teams: Teams,
  dancerCells: ReadonlyMap<string, { element: HTMLElement }>,
  giftCells: readonly HTMLElement[],
) => HTMLElement[] {
  const playRow = el('div', 'play-row');
  const bar = el('div', 'pk-bar');
  const shares = new Parts(() => new Share());
  const blocks = new Parts(() => new TeamBlock());
  const row = el('div', 'teams');
  return ({ list, pkBar, columns }, dancerCells, giftCells) => {
    setChildren(playRow, giftCells);
    const shown = blocks.show(
      list.map((team) => {
        // Alone at the top; a tie marks nobody.
        const isAhead = team.score > 0 && list.every((other) => other === team || other.score < team.score);
        const cells = team.members.flatMap((id) => dancerCells.get(`d:${id}`)?.element ?? []);
        return [team.id, { team, isAhead, cells, columns }];
      }),
    );
    setChildren(row, elementsOf(shown));
    const total = list.reduce((sum, { score }) => sum + Math.max(0, score), 0);
    setChildren(bar, elementsOf(shares.show(list.map((team) => [team.id, { team, total }]))));
    return [...(giftCells.length > 0 ? [playRow] : []), ...(pkBar ? [bar] : []), row];
  };
}

/** A team's part of the bar, by its share of all points; without points, all are alike. */
class Share {
  readonly element = el('i');

  show({ team, total }: { team: TeamScore; total: number }): void {
    setColor(this.element, team.color);
    // In thousandths: less moves no pixel, and would have all teams laid out again.
    setProperty(this.element, 'flex-grow', total > 0 ? ((100 * Math.max(0, team.score)) / total).toFixed(1) : '1');
  }
}

interface Block {
  team: TeamScore;
  isAhead: boolean;
  cells: HTMLElement[];
  columns: number;
}

class TeamBlock implements Part<Block> {
  readonly #name = el('span', 'team-name');
  readonly #score = el('b');
  readonly #grid = el('div', 'grid');
  readonly element = el('div', 'team', el('div', 'team-head', this.#name, this.#score), this.#grid);

  show({ team, isAhead, cells, columns }: Block): void {
    setText(this.#name, team.name);
    setText(this.#score, format(team.score));
    setColor(this.element, team.color);
    this.element.classList.toggle('lead', isAhead);
    fillGrid(this.#grid, cells, columns);
  }
}
