/*
 * Shows the outcome of a stage as a card: a headline, the numbered list of people and, if there is
 * one, the next stage. Until the result is published the same card says that it is awaited. The
 * people are kept by id between shows, and one who is added after the first show fades in.
 */
import type { GiaiPerson } from '../../../../common/live/giai.ts';
import { el, setColor, setOptionalText, setProperty, setShown, setText } from '../../elements.ts';
import { fitted } from '../../fitting.ts';
import { elementsOf, Parts, setChildren } from '../../parts.ts';
import { Face } from '../faces.ts';
import { CardHead } from './turn-card.ts';

interface Result {
  simulated: boolean;
  title: string;
  /** Of the last stage. */
  isFinal: boolean;
  /** No further turn comes. */
  isOver: boolean;
  /** Null until the MC has published it. */
  advanced: GiaiPerson[] | null;
  /**
   * Shown once the result is published, and not before.
   */
  nextStage: string | undefined;
}

const MOST_IN_ONE_COLUMN = 8;

/** Who goes on to the next stage, or who has won the tournament. */
export class Announcement {
  readonly #head = new CardHead();
  readonly #headline = fitted(el('div', 'headline'));
  readonly #list = el('ol', 'advanced');
  readonly #next = fitted(el('div', 'next-stage'));
  readonly element = el('div', 'gd-card', this.#head.element, this.#headline, this.#list, this.#next);
  /**
   * The function reads #opensThePage when a person is made, not when this field is set, so the
   * flag may be declared below and may change later.
   */
  readonly #people = new Parts(() => new Advanced(!this.#opensThePage));
  /** Those whom a page finds when it opens don't fade in. */
  #opensThePage: boolean;

  constructor(opensThePage: boolean) {
    this.#opensThePage = opensThePage;
  }

  show({ simulated, title, isFinal, isOver, advanced, nextStage }: Result): void {
    // Null and an empty list differ: null shows the waiting text, while an empty list counts as
    // published and gives a headline with 0.
    const people = advanced ?? [];
    const headline = isFinal ? `TOP ${people.length}` : `${people.length} NGƯỜI ĐI TIẾP`;
    this.#head.show(simulated, title, isFinal ? 'CHUNG CUỘC' : isOver ? 'KẾT THÚC' : '');
    setText(this.#headline, advanced ? headline : 'Đang chờ công bố');
    this.#headline.classList.toggle('waiting', !advanced);

    // The place is the position in the list, counted from 1, so the order of advanced decides it.
    const shown = this.#people.show(people.map((person, index) => [person.id, { ...person, place: index + 1 }]));
    // Must follow the line above, which makes the people: cleared earlier, the flag would let the
    // first ones fade in. It is cleared even if nothing was published yet, so a result that comes
    // later does fade in.
    this.#opensThePage = false;
    const isWide = people.length > MOST_IN_ONE_COLUMN;
    setChildren(this.#list, elementsOf(shown));
    setShown(this.#list, people.length > 0);
    this.#list.classList.toggle('two', isWide);
    // Eight people stand in one column of 8 rows; eleven take two columns of 6, the odd one
    // rounding the rows up.
    setProperty(this.#list, '--rows', String(Math.ceil(people.length / (isWide ? 2 : 1))));
    setOptionalText(this.#next, advanced && nextStage ? `Tiếp theo: ${nextStage}` : '');
  }
}

class Advanced {
  readonly #place = el('span', 'place');
  readonly #face = new Face();
  readonly #name = el('span', 'name');
  readonly element = el('li', '', this.#place, this.#face.element, this.#name);

  constructor(fadesIn: boolean) {
    // Decided once, when the person is made; later shows leave the class alone.
    this.element.classList.toggle('enters', fadesIn);
  }

  show(person: GiaiPerson & { place: number }): void {
    setColor(this.element, person.color);
    setProperty(this.element, '--place', String(person.place));
    setText(this.#place, String(person.place));
    this.#face.show(person);
    setText(this.#name, person.name);
  }
}
