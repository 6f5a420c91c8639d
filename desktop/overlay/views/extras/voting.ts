/*
 * Shows a vote with its state, its answers and the total of votes. `VotingPanel` keeps one
 * `Answer` per option id and passes `active` down to each, because an answer counts as the winner
 * only once the vote is closed.
 */
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { el, format, setProperty, setText } from '../../elements.ts';
import { fittedFigures } from '../../fitting.ts';
import { News } from '../../motion.ts';
import { elementsOf, Parts, setChildren } from '../../parts.ts';
import { Gauge, panelView, Title } from './panel.ts';

type Vote = ExtrasView['voting'];

/** The vote by keywords in the comments. */
export const voting = panelView(
  (extras) => extras.voting,
  () => new VotingPanel(),
);

class VotingPanel {
  readonly element = el('div', 'x-panel x-voting');
  readonly #tag = el('span', 'x-tag');
  readonly #title = new Title(this.#tag);
  readonly #note = fittedFigures(el('div', 'x-note small'));
  readonly #answers = new Parts(() => new Answer());

  show({ title, active, endedAt, total, options }: Vote): void {
    // `endedAt` tells a vote that is over from one that hasn't been opened, as both are inactive.
    setText(this.#tag, active ? 'ĐANG BÌNH CHỌN' : endedAt ? 'KẾT THÚC' : 'CHƯA MỞ');
    this.#title.show(title);
    setText(this.#note, `Bình luận từ khóa để bình chọn · Tổng ${format(total)}`);
    this.element.classList.toggle('active', active);
    // The style sheet gets the number of answers as a custom property.
    setProperty(this.element, '--answers', String(options.length));
    // `active` belongs to the vote and not to the option, so it is copied into the data of each
    // answer.
    const answers = this.#answers.show(options.map((option) => [option.id, { ...option, active }]));
    setChildren(this.element, [this.#title.element, ...elementsOf(answers), this.#note]);
  }
}

class Answer {
  readonly #gauge = new Gauge('x-vote');
  readonly element = this.#gauge.element;
  readonly #victory = new News(this.element, 'wins', 1000);

  show({ keyword, label, votes, percent, leading, active }: Vote['options'][number] & Pick<Vote, 'active'>): void {
    // An answer without a keyword is shown by its label alone, without empty brackets.
    this.#gauge.show(keyword ? `[${keyword}] ${label}` : label, `${format(votes)} · ${percent}%`, percent);
    this.element.classList.toggle('win', leading && !active);
    // The effect follows the same condition as the class, so a change of lead during the vote sets
    // off nothing.
    this.#victory.follow(leading && !active);
  }
}
