/*
 * Shows a running count against its target, with a bar and a short list of the gifts behind it.
 * `panelView` picks the counter's data and hands them to `CounterPanel.show`, which updates
 * elements built once. Each listed gift is a `CountedGift`, kept under its gift id.
 */
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, firstLetters, format, setShown, setText } from '../../elements.ts';
import { fittedFigures } from '../../fitting.ts';
import { Growth, News } from '../../motion.ts';
import { SWELL } from '../../moves.ts';
import { elementsOf, Parts, setChildren, whenChanged } from '../../parts.ts';
import { giftPicture } from '../../pictures.ts';
import { Bar } from '../bar.ts';
import { panelView, Title } from './panel.ts';

type Counter = ExtrasView['giftCounter'];

const SHOWN_GIFTS = 6;

/** Gifts or diamonds, counted towards a target. */
export const counter = panelView(
  (extras) => extras.giftCounter,
  () => new CounterPanel(),
);

class CounterPanel {
  readonly #title = new Title();
  readonly #value = el('span', 'x-value');
  readonly #target = el('span', 'x-target');
  readonly #bar = new Bar();
  readonly #list = el('div', 'x-gifts');
  readonly #note = el('div', 'x-note', 'ĐẠT MỤC TIÊU 🎉');
  /**
   * Field initialisers run from top to bottom, so the parts used here must be declared above, and
   * the effects that take `this.element` below.
   */
  readonly element = el(
    'div',
    'x-panel x-counter',
    this.#title.element,
    fittedFigures(el('div', 'x-big', this.#value, this.#target)),
    this.#bar.element,
    this.#list,
    this.#note,
  );
  readonly #gifts = new Parts(() => new CountedGift());
  readonly #growth = new Growth(this.#value);
  readonly #success = new News(this.element, 'wins', 2000);

  show({ title, unit, value, target, percent, reached, gifts }: Counter): void {
    this.#title.show(title);
    setText(this.#value, format(value));
    setText(this.#target, `/ ${format(target)}${unit === 'diamonds' ? ' 💎' : ''}`);
    // `percent` counts to 100 and `Bar` to 1: 45 becomes 0.45, and anything over 100 stays at
    // full.
    this.#bar.show(percent / 100);
    // The first six gifts are taken in the order in which they come; nothing is sorted here.
    const shown = this.#gifts.show(gifts.slice(0, SHOWN_GIFTS).map((gift) => [gift.giftId, gift]));
    setChildren(this.#list, elementsOf(shown));
    setShown(this.#list, shown.size > 0);
    setShown(this.#note, reached);
    this.element.classList.toggle('reached', reached);
    this.#growth.follow(value, [this.#value, SWELL]);
    this.#success.follow(reached);
  }
}

class CountedGift {
  readonly element = el('span', 'x-gift');
  readonly #count = el('span');
  /**
   * The picture depends on the id and the letters alone, so a rising count changes just the text.
   * `#count` is put back because `replaceChildren` empties the element.
   */
  readonly #drawPicture = whenChanged(([giftId, letters]: [string, string]) => {
    this.element.replaceChildren(giftPicture('x-icon', `icon/${giftId}`, letters), this.#count);
  });

  show({ giftId, name, count }: Counter['gifts'][number]): void {
    this.#drawPicture([giftId, firstLetters(name, 2) || '?']);
    setText(this.#count, `×${format(count)}`);
  }
}
