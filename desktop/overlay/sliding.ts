import { comeFrom } from './motion.ts';

const SLIDE: KeyframeAnimationOptions = { duration: 450, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' };

interface Place {
  x: number;
  y: number;
}

/** Lets the rows of a board slide to their new places. */
export class Sliding {
  readonly #stops = new WeakMap<HTMLElement, () => void>();
  #rows: readonly HTMLElement[] = [];
  #order = '';
  /** Where the rows stood before the drawing, when it changes their order. */
  #before: ReadonlyMap<HTMLElement, Place> | null = null;

  /** Runs before a drawing touches a row. `draw` answers the rows of these ids. */
  around(ids: readonly string[], draw: () => HTMLElement[]): HTMLElement[] {
    const order = JSON.stringify(ids);
    this.#before = order === this.#order ? null : placesOf(this.#rows);
    this.#order = order;
    const rows = draw();
    this.#rows = rows;
    return rows;
  }

  /** Runs once the rows are on the page. */
  drawn(): void {
    const before = this.#before;
    if (!before) return;
    const ways = [...placesOf(this.#rows)].flatMap(([row, { x, y }]) => {
      const from = before.get(row);
      if (!from || (from.x === x && from.y === y)) return [];
      // A row that is still on its way goes on from where it is seen.
      const { e, f } = new DOMMatrix(getComputedStyle(row).transform);
      return [{ row, transform: `translate(${from.x + e - x}px, ${from.y + f - y}px)` }];
    });
    for (const { row, transform } of ways) {
      this.#stops.get(row)?.();
      this.#stops.set(row, comeFrom(row, transform, SLIDE));
    }
  }
}

/** Counted from the first row, and whatever the page is fitted to. */
function placesOf(rows: readonly HTMLElement[]): Map<HTMLElement, Place> {
  const { offsetLeft = 0, offsetTop = 0 } = rows[0] ?? {};
  return new Map(rows.map((row) => [row, { x: row.offsetLeft - offsetLeft, y: row.offsetTop - offsetTop }]));
}
