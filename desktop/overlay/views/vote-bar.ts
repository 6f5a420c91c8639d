import type { DuelView } from '../../../common/live/format-views.ts';
import { el, format, setFigure } from '../elements.ts';
import { comeFrom, type Glide, Growth } from '../motion.ts';

const PUSH: Glide = { lengthMs: 750, easing: 'cubic-bezier(0.2, 1.45, 0.4, 1)' };
/** In pixels; less is a matter of rounding. */
const LEAST_PUSH = 1.5;

/** The votes of a bout as two fields that push against each other. */
export class VoteBar {
  readonly #left = new Field();
  readonly #right = new Field();
  readonly #spark = el('i', 'spark', el('i'));
  readonly element = el('div', 'votes', this.#left.element, this.#spark, this.#right.element);
  readonly #clash = new Growth(this.element, { name: 'clash' });
  /** Where the fields met in the last layout, as a share of the bar. */
  #metAt: number | null = null;
  #stops: (() => void)[] = [];

  show({ defender, challenger }: DuelView['votes']): void {
    const total = defender + challenger;
    this.#left.show(defender, total);
    this.#right.show(challenger, total);
    this.#clash.follow(total);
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
    for (const stop of this.#stops) stop();
    this.#stops = [
      comeFrom(this.#left.element, left, { ...PUSH, pseudoElement: '::before' }),
      comeFrom(this.#right.element, right, { ...PUSH, pseudoElement: '::before' }),
      comeFrom(this.#spark, `translateX(${way}px)`, PUSH),
    ];
  }
}

class Field {
  readonly #count = el('b');
  readonly element = el('span', '', this.#count);
  readonly #push = new Growth(this.element, { name: 'push' });

  show(votes: number, total: number): void {
    setFigure(this.#count, format(votes));
    this.element.style.flexGrow = String(total > 0 ? (100 * votes) / total : 1);
    this.#push.follow(votes);
  }

  /** How its colour looked when it was so much wider; its number doesn't stretch with it. */
  scaleFor(surplus: number): string {
    return `scaleX(${1 + surplus / this.element.offsetWidth})`;
  }
}
