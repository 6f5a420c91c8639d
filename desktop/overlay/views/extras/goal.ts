/*
 * Lists several goals under one title, each with its figures, a bar and a celebration once it is
 * reached. The panel is gone when there are no items. `GoalPanel` keeps one `Goal` per item key,
 * and that in turn writes into a `Gauge`.
 */
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, format } from '../../elements.ts';
import { News } from '../../motion.ts';
import { elementsOf, Parts, setChildren } from '../../parts.ts';
import { Gauge, panelView, Title } from './panel.ts';

type Goals = ExtrasView['goal'];

const ICONS = { diamonds: '💎', likes: '❤\ufe0f', follows: '➕', shares: '↗\ufe0f' };

/** Diamonds, likes, follows and shares, each on its way to a target. */
export const goal = panelView(
  (extras) => (extras.goal?.items.length ? extras.goal : null),
  () => new GoalPanel(),
);

class GoalPanel {
  readonly element = el('div', 'x-panel');
  readonly #title = new Title();
  readonly #goals = new Parts(() => new Goal());

  show({ title, items }: Goals): void {
    this.#title.show(title);
    const goals = this.#goals.show(items.map((item) => [item.key, item]));
    setChildren(this.element, [this.#title.element, ...elementsOf(goals)]);
  }
}

class Goal {
  readonly #gauge = new Gauge('x-goal');
  /**
   * The gauge's own element serves as the goal's, so the `reached` class and the effect act on the
   * whole gauge.
   */
  readonly element = this.#gauge.element;
  readonly #success = new News(this.element, 'wins', 1000);

  show({ key, label, value, target, percent, reached }: Goals['items'][number]): void {
    this.#gauge.show(`${ICONS[key]} ${label}`, `${format(value)} / ${format(target)}`, percent);
    this.element.classList.toggle('reached', reached);
    this.#success.follow(reached);
  }
}
