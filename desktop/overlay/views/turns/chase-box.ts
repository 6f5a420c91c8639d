/*
 * The elements are made once, as fields, and `show` writes the newest state of a turn into them.
 * What stands under the name is the exception: `standing` makes a new element for it, and
 * `whenChanged` decides when that is due. The figures and the bar share the same two rounded
 * numbers, so they agree with each other.
 */
import type { TurnView } from '../../../../common/live/turn-view.ts';
import { el, setColor, setFigure, setShown, setText } from '../../elements.ts';
import { Growth } from '../../motion.ts';
import { SWELL } from '../../moves.ts';
import { setChildren, whenChanged } from '../../parts.ts';
import { countdown } from '../../ticking.ts';
import { Bar } from '../bar.ts';
import { Face } from '../faces.ts';
import { testBadge } from '../round-header.ts';
import type { Performance } from './turn-card.ts';

/** Of the box's width, the fill keeps so much for the figure that stands on it. */
const LEAST_FILL = 68 / 280;

/** A small box: who is on stage, her time, and how near she is to the score that she chases. */
export class Chase {
  readonly #face = new Face();
  readonly #name = el('span', 'name');
  readonly #text = el('div', 'chase-text');
  readonly #badge = testBadge();
  readonly #bar = new Bar('chase-bar');
  readonly #value = el('b', 'chase-value');
  readonly #goal = el('b', 'chase-goal');
  readonly element = el('div', 'chase', this.#face.element, this.#text, this.#bar.element, this.#badge);
  readonly #growth = new Growth(this.#value);
  readonly #drawStanding = whenChanged(standing);

  constructor() {
    this.#bar.element.append(this.#value, this.#goal);
  }

  show({ turn: { endsAt, chase }, isLive, performer, simulated }: Performance): void {
    // A missing goal becomes 0, which from here on means that there is none: the bar is full and
    // the goal's figure stays empty.
    const [value, goal] = [Math.round(chase.value), Math.round(chase.goal ?? 0)];
    setColor(this.element, performer.color);
    this.#face.show(performer);
    setText(this.#name, performer.name);
    // While a clock runs, the place isn't shown, so it is passed as null; otherwise a mere change
    // of place would alter the input and restart the clock's element.
    const below = this.#drawStanding({
      isLive,
      endsAt,
      place: endsAt === null ? chase.place : null,
      result: chase.result,
    });
    setChildren(this.#text, [this.#name, below]);
    setShown(this.#badge, simulated);
    this.element.classList.toggle('tested', simulated);
    // 30 of 300 would fill 0.1 and is raised to 68/280, about 0.24; 150 of 300 fills 0.5. Past the
    // goal the share exceeds 1 and is handed on as it is.
    this.#bar.show(goal > 0 ? Math.max(LEAST_FILL, value / goal) : 1);
    setFigure(this.#value, String(value));
    setFigure(this.#goal, goal === 0 ? '' : String(goal));
    this.#growth.follow(value, [this.#value, SWELL]);
  }
}

interface Standing extends Pick<TurnView, 'endsAt'>, Pick<TurnView['chase'], 'place' | 'result'> {
  isLive: boolean;
}

/**
 * The order of the cases matters: a running clock goes before the place, and a result counts once
 * the turn is no longer live.
 */
function standing({ isLive, endsAt, place, result }: Standing): HTMLElement {
  if (isLive && endsAt !== null) return countdown(el('b', 'turn-clock'), endsAt, 2);
  if (isLive) return el('b', 'chase-word', place ? `HẠNG ${place}` : '');
  if (result === 'ok') return el('b', 'chase-word good', 'THÀNH CÔNG');
  return result === 'fail' ? el('b', 'chase-word bad', 'THẤT BẠI') : el('b', 'chase-word', 'KẾT THÚC');
}
