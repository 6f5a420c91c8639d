import { el, format, inColor } from '../elements.ts';

/** A place on a board: whose it is, and what she has. */
export function scoreRow(place: number, name: string, color: string | undefined, points: number): HTMLElement {
  return inColor(
    el(
      'div',
      place === 1 ? 'row first' : 'row',
      el('span', 'rank', String(place)),
      el('span', 'name', name),
      el('span', 'points', format(points)),
    ),
    color,
  );
}

/** Lets the rows of a board slide to their new places when their order changes. */
export class Slides {
  #rows: ReadonlyMap<string, HTMLElement> = new Map();

  /** `show` puts the new rows on the page, in place of the last ones. */
  replace(rows: ReadonlyMap<string, HTMLElement>, show: () => void): void {
    const from = places(this.#rows);
    show();
    const to = places(rows);
    for (const [id, row] of rows) {
      const [start, end] = [from.get(id), to.get(id)];
      if (!start || !end) continue;
      const [x, y] = [start.x - end.x, start.y - end.y];
      if (Math.abs(x) + Math.abs(y) < 1) continue;
      row.classList.add('moved');
      row.style.setProperty('--from', `${x}px, ${y}px`);
    }
    this.#rows = rows;
  }
}

/** Where the rows are seen now, also on their way, counted from the place of the first one. */
function places(rows: ReadonlyMap<string, HTMLElement>): Map<string, { x: number; y: number }> {
  const [first] = rows.values();
  const [left, top] = [first?.offsetLeft ?? 0, first?.offsetTop ?? 0];
  return new Map(
    [...rows].map(([id, row]) => {
      const { x, y } = row.getBoundingClientRect();
      return [id, { x: x - left, y: y - top }];
    }),
  );
}
