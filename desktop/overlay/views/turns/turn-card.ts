/*
 * Shows one turn as a card: a line on top with its title and time, the performer with her total,
 * and a bar towards the target. `TurnCard.show` can be called with each new state of the turn; it
 * rewrites the same elements and tells `Growth` and `News` the new values, from which they see
 * what has changed. `CardHead` stands apart, as it needs just texts and the elements for its end.
 * `Performance` is the data that the smaller chase box takes as well.
 */
import type { TurnView } from '../../../../common/live/turn-view.ts';
import { el, format, setColor, setFigure, setOptionalText, setShown, setText } from '../../elements.ts';
import { fitted, fittedFigures } from '../../fitting.ts';
import { Growth, News } from '../../motion.ts';
import { SWELL } from '../../moves.ts';
import { setChildren, whenChanged } from '../../parts.ts';
import { countdown } from '../../ticking.ts';
import { Bar } from '../bar.ts';
import { Face } from '../faces.ts';
import { testBadge } from '../round-header.ts';

/** A turn, and who performs it. */
export interface Performance {
  turn: TurnView;
  isLive: boolean;
  performer: { name: string; color: string; avatar?: string | undefined };
  simulated: boolean;
}

/** The line on top of a card. A long title is set smaller, and then wraps. */
export class CardHead {
  readonly element = el('div', 'card-head');
  readonly #badge = testBadge();
  readonly #line = el('span', 'card-line');

  show(simulated: boolean, title: string, sequel: string, atItsEnd: readonly HTMLElement[] = []): void {
    // Empty texts drop out before the joining, so no dot is left hanging: without a sequel the
    // line is the title alone.
    setFigure(this.#line, [title, sequel].filter(Boolean).join(' · '));
    setChildren(this.element, [...(simulated ? [this.#badge] : []), this.#line, ...atItsEnd]);
  }
}

export interface CardTexts {
  title: string;
  /** Which turn it is. */
  sequel: string;
  /** Under her name. */
  detail?: string;
}

/** Who is on stage, her score, her time and her target. A card serves one turn. */
export class TurnCard {
  readonly element: HTMLElement;
  readonly #head = new CardHead();
  readonly #face = new Face();
  readonly #name = el('span', 'name');
  readonly #detail = fitted(el('span', 'detail'));
  readonly #total = el('span', 'total');
  readonly #who = el('div', 'who', this.#face.element, this.#name, el('span', 'standing', this.#detail, this.#total));
  readonly #bar = new Bar();
  readonly #goal = fittedFigures(el('div', 'goal'));
  readonly #target = el('div', 'target', this.#bar.element, this.#goal);
  readonly #growth = new Growth(this.#who, { hasSum: true });
  readonly #success = new News(this.#target, 'wins', 1000);
  readonly #drawTime = whenChanged(time);

  constructor(className: string) {
    this.element = el('div', className, this.#head.element, this.#who, this.#target);
  }

  show({ turn, isLive, performer, simulated, title, sequel, detail = '' }: Performance & CardTexts): void {
    const { endsAt, result, total, target, reachedAt } = turn;
    this.element.classList.toggle('live', isLive);
    this.element.classList.toggle('over', !isLive);
    setColor(this.element, performer.color);
    // The time comes as a list, so that a live turn without an end adds nothing to the head.
    this.#head.show(simulated, title, sequel, this.#drawTime({ isLive, endsAt, result }));
    this.#face.show(performer);
    setText(this.#name, performer.name);
    setOptionalText(this.#detail, detail);
    setFigure(this.#total, format(total));
    this.#growth.follow(total, [this.#total, SWELL]);

    // `reachedAt` decides, not a comparison of total and target. Once it is set, the card speaks
    // of success even if the total shown is lower.
    const isReached = reachedAt !== null;
    setShown(this.#target, Boolean(target));
    this.#target.classList.toggle('reached', isReached);
    // Stands before the return below, so that the news is also followed while there is no target.
    this.#success.follow(isReached);
    // Null and 0 both mean no target. The block is hidden by now, and a division by 0 is avoided.
    if (!target) return;
    this.#bar.show(total / target);
    setText(this.#goal, isReached ? `ĐẠT MỤC TIÊU ${format(target)}` : `${format(total)} / ${format(target)}`);
  }
}

/**
 * A result isn't looked at while the turn is live. Afterwards, whatever is neither of the two
 * known results reads as simply ended.
 */
function time({ isLive, endsAt, result }: Pick<TurnView, 'endsAt' | 'result'> & { isLive: boolean }): HTMLElement[] {
  if (isLive) return endsAt === null ? [] : [countdown(el('span', 'turn-clock'), endsAt)];
  if (result === 'dat') return [el('span', 'outcome good', 'ĐẠT')];
  return [el('span', 'outcome', result === 'chua-dat' ? 'CHƯA ĐẠT' : 'KẾT THÚC')];
}
