import type { DuelView } from '../../../common/overlay-state.ts';
import { el, format } from '../elements.ts';
import { Gains } from '../motion.ts';

/** The votes of a bout as two fields that push against each other. */
export class VoteBar {
  #bout = '';
  #gains = new Gains();
  #bar: Bar | null = null;

  /** `show` puts the new bar on the page, in place of the last one. */
  replace({ bout, defender, challenger, votes }: DuelView, show: (bar: HTMLElement) => void): void {
    const key = [bout, defender?.id, challenger?.id].join(':');
    const last = key === this.#bout ? this.#bar : null;
    if (!last) this.#gains = new Gains();
    const bar = drawBar(votes);
    this.#gains.note([...Object.entries(votes), ['all', votes.defender + votes.challenger]]);
    this.#gains.mark(bar.left, 'defender', { name: 'push' });
    this.#gains.mark(bar.right, 'challenger', { name: 'push' });
    this.#gains.mark(bar.element, 'all', { name: 'clash' });

    const from = last && meetingPoint(last);
    show(bar.element);
    if (from !== null) slideFrom(from, bar);
    this.#bout = key;
    this.#bar = bar;
  }
}

interface Bar {
  element: HTMLElement;
  left: HTMLElement;
  spark: HTMLElement;
  right: HTMLElement;
}

function drawBar(votes: DuelView['votes']): Bar {
  const total = votes.defender + votes.challenger;
  const field = (count: number) => {
    const element = el('span', '', el('b', '', format(count)));
    element.style.flexGrow = String(total > 0 ? (100 * count) / total : 1);
    return element;
  };
  const [left, spark, right] = [field(votes.defender), el('i', 'spark'), field(votes.challenger)];
  return {
    element: el('div', 'votes', left, spark, right),
    left,
    spark,
    right,
  };
}

/** Where the fields are seen to meet now, also on their way, from the left end of the bar. */
function meetingPoint({ element, spark }: Bar): number {
  return spark.getBoundingClientRect().x - element.getBoundingClientRect().x;
}

/** Lets the fields move from where they met before. */
function slideFrom(from: number, bar: Bar): void {
  const distance = from - meetingPoint(bar);
  if (Math.abs(distance) < 1) return;
  bar.element.classList.add('slides');
  bar.spark.style.setProperty('--from', `${distance}px`);
  bar.left.style.setProperty('--was', String(1 + distance / bar.left.offsetWidth));
  bar.right.style.setProperty('--was', String(1 - distance / bar.right.offsetWidth));
}
