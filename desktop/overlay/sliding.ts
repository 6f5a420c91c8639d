import { Moves } from './motion.ts';
import { comeFrom, type Glide } from './moves.ts';

const SLIDE: Glide = { lengthMs: 450, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' };

interface Place {
  x: number;
  y: number;
}

/** Lets the rows of a board slide to their new places. */
export class Sliding {
  readonly #slides = new WeakMap<HTMLElement, Moves>();
  #rows: readonly HTMLElement[] = [];
  /** As they were last laid out. */
  #places: ReadonlyMap<HTMLElement, Place> = new Map();

  /** Takes the rows of a drawing, and answers them. */
  follow(rows: HTMLElement[]): HTMLElement[] {
    this.#rows = rows;
    return rows;
  }

  /** Runs once the rows are laid out. */
  drawn(): void {
    const before = this.#places;
    this.#places = placesOf(this.#rows);
    // Rows that keep their order were moved by the size of the source, and don't slide.
    if ([...before.keys()].every((row, index) => row === this.#rows[index])) return;
    const ways = [...this.#places].flatMap(([row, { x, y }]) => {
      const from = before.get(row);
      if (!from || (from.x === x && from.y === y)) return [];
      // A row that is still on its way goes on from where it is seen.
      const { e, f } = new DOMMatrix(getComputedStyle(row).transform);
      return [{ row, transform: `translate(${from.x + e - x}px, ${from.y + f - y}px)` }];
    });
    for (const { row, transform } of ways) {
      const slide = this.#slides.get(row) ?? new Moves();
      this.#slides.set(row, slide);
      slide.play([[row, comeFrom(transform, SLIDE)]]);
    }
  }
}

/** Counted from the first row, and whatever the page is fitted to. */
function placesOf(rows: readonly HTMLElement[]): Map<HTMLElement, Place> {
  const { offsetLeft = 0, offsetTop = 0 } = rows[0] ?? {};
  return new Map(rows.map((row) => [row, { x: row.offsetLeft - offsetLeft, y: row.offsetTop - offsetTop }]));
}
