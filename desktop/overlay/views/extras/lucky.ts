/*
 * Shows the latest winner in large type, or a waiting note, above a list of recent winners.
 * `LuckyPanel.show` puts the panel together anew from kept elements on each update, and follows
 * the newest entry to set off the effect.
 */
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, setFigure } from '../../elements.ts';
import { fitted } from '../../fitting.ts';
import { News } from '../../motion.ts';
import { setChildren, whenChanged } from '../../parts.ts';
import { panelView, Title } from './panel.ts';

const LISTED_WINNERS = 5;

/** Whom the lucky draw has drawn. */
export const lucky = panelView(
  (extras) => extras.luckyDraw,
  () => new LuckyPanel(),
);

class LuckyPanel {
  readonly element = el('div', 'x-panel x-lucky');
  readonly #title = new Title();
  readonly #waiting = el('div', 'x-note', 'Chờ rút thăm…');
  readonly #name = el('div', 'x-winner-name');
  readonly #winner = el('div', 'x-winner', el('div', 'x-winner-label', '🎉 CHÚC MỪNG'), this.#name);
  readonly #draw = new News(this.element, 'wins', 2000);
  readonly #drawList = whenChanged((names: string[]) =>
    el('ol', 'x-list', ...names.map((name) => el('li', '', fitted(el('span', '', name))))),
  );

  show({ title, winners, last }: ExtrasView['luckyDraw']): void {
    this.#title.show(title);
    setFigure(this.#name, last?.name ?? '');
    // The newest winners stand at the end: of seven, the third to the seventh are kept, and the
    // reversal below puts the seventh on top.
    const names = winners.slice(-LISTED_WINNERS).map(({ name }) => name);
    // With `last` in large type, a list of one name is left out; it takes two. Without `last`, one
    // is enough.
    const list = names.length > (last ? 1 : 0) ? [this.#drawList(names.reverse())] : [];
    setChildren(this.element, [this.#title.element, last ? this.#winner : this.#waiting, ...list]);
    // One viewer may win twice in a row, and a winner who comes back with her prize's title is no news.
    const newest = winners.at(-1);
    this.#draw.follow(newest ? `${newest.at} ${newest.name}` : null);
  }
}
