import type { DuelView } from '../../../common/live/format-views.ts';
import { el, format, setFigure } from '../elements.ts';
import { Growth, Moves } from '../motion.ts';
import { comeFrom, flash, type Glide, type Move, swell } from '../moves.ts';

const PUSH: Glide = { lengthMs: 750, easing: 'cubic-bezier(0.2, 1.45, 0.4, 1)' };
const SWELL = swell(1.12, 650);
const SHINE = flash(650);
const SLANT = 'skewX(-15deg)';
const BURST: Move = {
  frames: [{ transform: SLANT }, { transform: `${SLANT} scale(2.2, 1.5)`, offset: 0.3 }, { transform: SLANT }],
  lengthMs: 700,
};
/** In pixels; less is a matter of rounding. */
const LEAST_PUSH = 1.5;

/** The votes of a bout as two fields that push against each other. */
export class VoteBar {
  readonly #left = new Field();
  readonly #right = new Field();
  readonly #flame = el('i');
  readonly #spark = el('i', 'spark', this.#flame);
  readonly element = el('div', 'votes', this.#left.element, this.#spark, this.#right.element);
  readonly #clash = new Growth(this.element, { name: 'clash' });
  /** Where the fields met in the last layout, as a share of the bar. */
  #metAt: number | null = null;
  readonly #push = new Moves();

  show({ defender, challenger }: DuelView['votes']): void {
    const total = defender + challenger;
    this.#left.show(defender, total);
    this.#right.show(challenger, total);
    this.#clash.follow(total, [this.#flame, BURST]);
  }

  /** Runs once the bar is laid out. */
  drawn(): void {
    const width = this.element.offsetWidth;
    const meetsAt = this.#spark.offsetLeft / width;
    const moved = ((this.#metAt ?? meetsAt) - meetsAt) * width;
    this.#metAt = meetsAt;
    if (Math.abs(moved) < LEAST_PUSH) return;
    // A push that is still under way goes on from where it is seen.
    const way = moved + new DOMMatrix(getComputedStyle(this.#spark).transform).e;
    const [left, right] = [this.#left.scaleFor(way), this.#right.scaleFor(-way)];
    this.#push.play([
      [this.#left.element, comeFrom(left, { ...PUSH, pseudoElement: '::before' })],
      [this.#right.element, comeFrom(right, { ...PUSH, pseudoElement: '::before' })],
      [this.#spark, comeFrom(`translateX(${way}px)`, PUSH)],
    ]);
  }
}

class Field {
  readonly #count = el('b');
  readonly #shine = el('i', 'shine');
  readonly element = el('span', '', this.#count, this.#shine);
  readonly #push = new Growth(this.element, { name: 'push' });

  show(votes: number, total: number): void {
    setFigure(this.#count, format(votes));
    this.element.style.flexGrow = String(total > 0 ? (100 * votes) / total : 1);
    this.#push.follow(votes, [this.#count, SWELL], [this.#shine, SHINE]);
  }

  /** How its colour looked when it was so much wider; its number doesn't stretch with it. */
  scaleFor(surplus: number): string {
    return `scaleX(${1 + surplus / this.element.offsetWidth})`;
  }
}
