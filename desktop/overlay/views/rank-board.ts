import { el, formatWithCommas, setColor, setFigure, setShown, setText } from '../elements.ts';
import { fitted, runningLabel } from '../fitting.ts';
import { Growth } from '../motion.ts';
import { swell } from '../moves.ts';
import { elementsOf, Parts, setChildren, whenChanged } from '../parts.ts';
import { Face } from './faces.ts';
import { testBadge } from './round-header.ts';

export interface RankEntry {
  id: string;
  place: number;
  name: string;
  color: string;
  avatar?: string | undefined;
  /** Null: kept from the viewers. */
  score: number | null;
  /** She is on stage. */
  now?: boolean;
  /** A number in place of a crown: nobody has earned one yet. */
  isUncrowned?: boolean;
  /** Marked as one who goes on to the next stage. */
  goesOn?: boolean;
  /** She stands under the board, though her place is further down. */
  isPinned?: boolean;
}

interface BoardOptions {
  hasHeader: boolean;
  className?: string;
  /** Stands before each score. */
  sign?: string;
  /** A name that is too long runs through its place; else it is cut. */
  runsNames?: boolean;
  /** Said while there is no row. */
  emptyText?: string;
}

/** The narrow board of the ranks, the free mode and the tournament: a crown or a place, a face, a name and a score. */
export class RankBoard {
  readonly element: HTMLElement;
  readonly #title = fitted(el('span', 'rk-title'));
  readonly #badge = testBadge();
  readonly #list = el('div', 'rk-list');
  readonly #withoutRows: HTMLElement[];
  readonly #rows: Parts<RankEntry, RankRow>;

  constructor({ hasHeader, className = '', sign = '', runsNames = false, emptyText }: BoardOptions) {
    const head = hasHeader ? [el('div', 'rk-head', this.#title, this.#badge)] : [];
    this.element = el('div', `rk ${className}`, ...head, this.#list);
    this.#withoutRows = emptyText ? [el('div', 'rk-empty', emptyText)] : [];
    this.#rows = new Parts(() => new RankRow(sign, runsNames));
  }

  showHead(title: string, simulated: boolean): void {
    setText(this.#title, title);
    setShown(this.#badge, simulated);
  }

  /** Answers the rows. `line` is drawn between them, after so many. */
  showRows(entries: readonly RankEntry[], line?: { element: HTMLElement; after: number }): HTMLElement[] {
    const rows = elementsOf(this.#rows.show(entries.map((entry) => [entry.id, entry])));
    const lined = line ? [...rows.slice(0, line.after), line.element, ...rows.slice(line.after)] : rows;
    setChildren(this.#list, rows.length > 0 ? lined : this.#withoutRows);
    return rows;
  }
}

const POP = swell(1.22, 900);
const CROWNS = ['r1', 'r2', 'r3'];

class RankRow {
  readonly #place = el('span', 'place');
  readonly #face = new Face();
  readonly #who = el('span', 'rk-who');
  readonly #score = el('b', 'rk-score');
  readonly element = el('div', 'rk-row', this.#place, this.#face.element, this.#who, this.#score);
  readonly #growth = new Growth(this.#score, { lengthMs: POP.lengthMs });
  readonly #sign: string;
  readonly #drawName: (who: { name: string; isPinned: boolean }) => void;

  constructor(sign: string, runsNames: boolean) {
    this.#sign = sign;
    this.#drawName = whenChanged(({ name, isPinned }) => {
      const label = runsNames ? runningLabel('rk-name', name) : el('span', 'name', name);
      this.#who.replaceChildren(label, ...(isPinned ? [el('span', 'on-stage', 'ĐANG THI')] : []));
    });
  }

  show(entry: RankEntry): void {
    const { place, name, color, avatar, score, now = false, isPinned = false } = entry;
    const { classList } = this.element;
    const crown = entry.isUncrowned ? undefined : CROWNS[place - 1];
    for (const other of CROWNS) classList.toggle(other, other === crown);
    classList.toggle('now', now);
    classList.toggle('pinned', isPinned);
    classList.toggle('goes-on', entry.goesOn ?? false);
    setText(this.#place, crown ? '' : String(place));
    setColor(this.element, color);
    this.#face.show({ name, avatar });
    this.#drawName({ name, isPinned });
    setFigure(this.#score, score === null ? '' : this.#sign + formatWithCommas(score));
    if (score !== null) this.#growth.follow(score, [this.#score, POP]);
  }
}
