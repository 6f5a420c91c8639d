import { el, format, setColor, setFigure, setText } from '../elements.ts';
import { comeFrom, Growth, Motion } from '../motion.ts';
import { Parts } from '../parts.ts';

/** Who stands on a board, and with what. */
export interface Entry {
  id: string;
  name: string;
  color: string;
  total: number;
}

/** Rows with a place, a name and a figure, which slide when their order changes. */
export class ScoreBoard {
  readonly #rows = new Parts((isInFirstDrawing) => new ScoreRow(isInFirstDrawing));
  #shown: ScoreRow[] = [];
  #order: string[] = [];
  /** Where the rows were seen before the drawing, when it changes their order. */
  #places: ReadonlyMap<ScoreRow, Place> = new Map();
  /** What the first row was last marked for; null before the first drawing. */
  #first: { leader: string; hasWon: boolean } | null = null;

  /** `entries` stand in the order of their places, and the first `top` are shown. `hasWon`: the first one is crowned. */
  draw(entries: readonly Entry[], top: number, hasWon: boolean): HTMLElement[] {
    const isSameOrder = entries.every(({ id }, index) => id === this.#order[index]);
    this.#places = isSameOrder ? new Map() : this.#findPlaces();
    this.#order = entries.map(({ id }) => id);
    const rows = this.#rows.show(entries.map((entry, index) => [entry.id, { ...entry, place: index + 1 }]));
    this.#shown = [...rows.values()].slice(0, top);

    const [row] = this.#shown;
    const leader = entries[0] && entries[0].total > 0 ? entries[0].id : '';
    row?.element.classList.toggle('winner', hasWon);
    if (leader && this.#first && this.#first.leader !== leader) row?.lead.start();
    if (hasWon && this.#first?.hasWon === false) row?.victory.start();
    this.#first = { leader, hasWon };
    return this.#shown.map(({ element }) => element);
  }

  /** Runs once the rows are on the page. */
  drawn(): void {
    if (this.#places.size === 0) return;
    for (const row of this.#shown) row.stopSliding();
    for (const [row, { x, y }] of this.#findPlaces()) {
      const from = this.#places.get(row);
      if (from && Math.abs(from.x - x) + Math.abs(from.y - y) >= 1) row.slideFrom(from.x - x, from.y - y);
    }
  }

  /** Where the rows are seen, also on their way, counted from the place of the first one. */
  #findPlaces(): Map<ScoreRow, Place> {
    const { offsetLeft = 0, offsetTop = 0 } = this.#shown[0]?.element ?? {};
    return new Map(
      this.#shown.map((row) => {
        const { x, y } = row.element.getBoundingClientRect();
        return [row, { x: x - offsetLeft, y: y - offsetTop }];
      }),
    );
  }
}

interface Place {
  x: number;
  y: number;
}

class ScoreRow {
  readonly #rank = el('span', 'rank');
  readonly #name = el('span', 'name');
  readonly #points = el('span', 'points');
  readonly element = el('div', 'row', this.#rank, this.#name, this.#points);
  readonly lead = new Motion(this.element, 'leads', 1500);
  readonly victory = new Motion(this.element, 'wins', 800);
  readonly #growth: Growth;
  stopSliding = (): void => {};

  constructor(isInFirstDrawing: boolean) {
    this.#growth = new Growth(this.element, { hasSum: true, from: isInFirstDrawing ? undefined : 0 });
  }

  show({ name, color, total, place }: Entry & { place: number }): void {
    setText(this.#rank, String(place));
    setText(this.#name, name);
    setFigure(this.#points, format(total));
    setColor(this.element, color);
    this.element.classList.toggle('first', place === 1);
    this.#growth.follow(total);
  }

  slideFrom(x: number, y: number): void {
    const timing = { duration: 450, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' };
    this.stopSliding = comeFrom(this.element, `translate(${x}px, ${y}px)`, timing);
  }
}
