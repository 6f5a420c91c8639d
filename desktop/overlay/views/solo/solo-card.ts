/*
 * Shows a Solo as a card built from plain elements, for when no picture pack can be drawn. The
 * elements are made once; each show updates them in place and then sets the list that the caller
 * puts on the page: header, card and countdown. Growth and News follow the total and the level
 * from one show to the next, so the same card has to serve the same performer throughout. The
 * countdown runs through ticking between shows.
 */
import { el, format, setColor, setOptionalText, setShown, setText } from '../../elements.ts';
import { fitted, fittedFigures } from '../../fitting.ts';
import { Growth, News } from '../../motion.ts';
import { SWELL } from '../../moves.ts';
import { setChildren, whenChanged } from '../../parts.ts';
import { ticking } from '../../ticking.ts';
import { Bar } from '../bar.ts';
import { giftFace } from '../faces.ts';
import { gameHeader } from '../round-header.ts';
import {
  countText,
  deadline,
  goalText,
  levelColor,
  progress,
  readyText,
  type Scene,
  statusText,
} from './solo-facts.ts';

/** A Solo without pictures of a pack: her level's colour, her score, and the way to the next target. */
export class SoloCard {
  readonly #name = el('span', 'name');
  readonly #level = el('span', 'level');
  readonly #levelLine = fitted(el('span', 'level-line', this.#level));
  readonly #face = el('span', 'who-face');
  readonly #who = el('div', 'who', this.#face, this.#name, this.#levelLine);
  readonly #total = el('span', 'total');
  readonly #score = el('div', 'solo-score', this.#total);
  readonly #bar = new Bar();
  readonly #goal = fittedFigures(el('div', 'solo-goal'));
  readonly #ready = el('div', 'solo-ready');
  readonly element = el('div', 'solo', this.#who, this.#score, this.#bar.element, this.#goal, this.#ready);
  /** With its header and the big count. */
  elements: HTMLElement[] = [];

  readonly #count = el('div', 'big-count');
  /**
   * Built on #who, and the line below on the element, so both must stay after the fields they use.
   */
  readonly #growth = new Growth(this.#who, { hasSum: true });
  readonly #levelUp = new News(this.element, 'rises', 1500);
  readonly #drawHeader = whenChanged(gameHeader);
  readonly #drawFace = whenChanged(giftFace);
  /** Each number is a new element, which lands once. */
  readonly #drawCount = whenChanged((text: string) => {
    this.#count.replaceChildren(el('span', '', text));
    setShown(this.#count, text !== '');
  });

  show({ solo, simulated }: Scene): void {
    const { performer, stageName, total } = solo;
    const isFever = solo.phase === 'fever';
    // Used twice: by the header and by the countdown, which therefore run to the same moment.
    const endsAt = deadline(solo);
    this.element.classList.toggle('fever', isFever);
    setColor(this.element, levelColor(solo));
    // Given just the icon and the name, so that other changes to the performer don't build a new
    // face.
    setChildren(this.#face, [this.#drawFace({ icon: performer.icon, name: performer.name })]);
    // The whole line is hidden, not just emptied, before the first level, when there is no stage
    // name.
    setShown(this.#levelLine, Boolean(stageName));
    setText(this.#name, performer.name);
    setText(this.#level, stageName ?? '');
    setText(this.#total, format(total));
    this.#bar.show(progress(solo));
    setText(this.#goal, goalText(solo));
    setOptionalText(this.#ready, readyText(solo));
    this.#growth.follow(total, [this.#total, SWELL]);
    this.#levelUp.follow(stageName);
    // Called again with every show, so that the callback holds the newest deadline. Once that has
    // passed, countText gives an empty text and the count is hidden.
    ticking(this.#count, (now) => this.#drawCount(countText(endsAt, now)));

    const title = isFever ? '🔥 FEVER TIME' : 'SOLO';
    // Set last, and read by the caller after show. The count stands beside the card, not inside
    // it.
    this.elements = [
      this.#drawHeader({ simulated, title, endsAt, status: statusText(solo) }),
      this.element,
      this.#count,
    ];
  }
}
