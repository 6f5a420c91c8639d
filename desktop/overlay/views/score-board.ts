import { el, format, setColor, setFigure, setText } from '../elements.ts';
import { Growth, News } from '../motion.ts';
import { flash, SWELL } from '../moves.ts';
import { elementsOf, Parts } from '../parts.ts';
import { Sliding } from '../sliding.ts';

const RING = flash(1400);
/** Of its height, a row may lose so much to the edge of its source. */
const MOST_CUT = 0.15;

/** Who stands on a board, and with what. */
export interface BoardEntry {
  id: string;
  name: string;
  color: string;
  total: number;
  /** The taller row with the gold. */
  isFirst?: boolean;
  isWinner?: boolean;
}

interface BoardOptions {
  /** How many rows are shown. */
  top: number;
  /** Stands behind each figure. */
  unit?: string;
  /** Shows what came as "+N": only where all who can score are entries, from their first point. */
  hasSums?: boolean;
}

/** Rows with a place, a name and a figure, which slide when their order changes. */
export class ScoreBoard {
  readonly #top: number;
  readonly #rows: Parts<BoardEntry & { place: number }, ScoreRow>;
  readonly #sliding = new Sliding();
  #shown: HTMLElement[] = [];

  constructor({ top, unit = '', hasSums = true }: BoardOptions) {
    this.#top = top;
    this.#rows = new Parts((isInFirstDrawing) => new ScoreRow(unit, hasSums, isInFirstDrawing));
  }

  /** `entries` stand in the order of their places. */
  draw(entries: readonly BoardEntry[]): HTMLElement[] {
    const rows = this.#rows.show(entries.map((entry, index) => [entry.id, { ...entry, place: index + 1 }]));
    this.#shown = elementsOf(rows).slice(0, this.#top);
    return this.#sliding.follow(this.#shown);
  }

  /** No row stands half in its source. One that lacks a few pixels is still read. */
  fit(): void {
    const rows = this.#shown.map(
      (row) => [row, row.offsetTop + row.offsetHeight * (1 - MOST_CUT) > innerHeight] as const,
    );
    for (const [index, [row, isBeyond]] of rows.entries()) row.classList.toggle('beyond', isBeyond && index > 0);
  }

  /** Runs once the rows are laid out. */
  drawn(): void {
    this.#sliding.drawn();
  }
}

class ScoreRow {
  readonly #rank = el('span', 'rank');
  readonly #name = el('span', 'name');
  readonly #points = el('span', 'points');
  readonly #ring = el('i', 'ring');
  readonly element = el('div', 'row', this.#rank, this.#name, this.#points, this.#ring);
  readonly #lead = new News(this.element, 'leads', 1500);
  readonly #victory = new News(this.element, 'wins', 800);
  readonly #growth: Growth;
  readonly #unit: string;

  constructor(unit: string, hasSum: boolean, isInFirstDrawing: boolean) {
    this.#unit = unit;
    this.element.classList.toggle('sums', hasSum);
    this.#growth = new Growth(this.element, { hasSum, from: isInFirstDrawing ? undefined : 0 });
  }

  show({ name, color, total, place, isFirst = false, isWinner = false }: BoardEntry & { place: number }): void {
    setText(this.#rank, String(place));
    setText(this.#name, name);
    setFigure(this.#points, format(total) + this.#unit);
    setColor(this.element, color);
    this.element.classList.toggle('first', isFirst);
    this.element.classList.toggle('winner', isWinner);
    this.#lead.follow(isFirst && total > 0);
    this.#victory.follow(isWinner);
    this.#growth.follow(total, [this.#points, SWELL], [this.#ring, RING]);
  }
}
