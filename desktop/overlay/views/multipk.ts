/*
 * Draws a header and a row of columns, one per slot, whose heights compare the votes. `columnsOf`
 * first turns the state into plain data for each column, since a share and the hiding of votes
 * depend on all slots together. `Column.show` then writes its data into kept elements and follows
 * votes and victory for the effects.
 */
import type { WidgetMultipkView } from '../../../common/live/format-views.ts';
import { el, format, setColor, setOptionalText, setProperty, setShown, setText } from '../elements.ts';
import { fittedFigures } from '../fitting.ts';
import { Growth, News } from '../motion.ts';
import { SWELL } from '../moves.ts';
import { elementsOf, Parts, setChildren, whenChanged } from '../parts.ts';
import type { ViewKind } from '../view.ts';
import { Bar } from './bar.ts';
import { giftFace } from './faces.ts';
import { gameHeader } from './round-header.ts';

/** Multi-PK: a column for each Dancer on stage, filled by her votes. */
export const multipk: ViewKind = {
  create() {
    const drawHeader = whenChanged(gameHeader);
    const row = el('div', 'columns');
    const columns = new Parts(() => new Column());
    return {
      draw({ multipk, simulated }) {
        // This runs before the early return, so that `columns` is told of an empty list too when
        // there is no match.
        const shown = columns.show(multipk ? columnsOf(multipk).map((column) => [column.id, column]) : []);
        if (!multipk) return [];
        const { phase, number, endsAt } = multipk;
        setChildren(row, elementsOf(shown));
        // The row's layout gets the number of columns from here.
        setProperty(row, '--cols', String(shown.size));
        const header = drawHeader({
          simulated: Boolean(simulated),
          title: `PK ${number}`,
          endsAt: phase === 'pk' ? endsAt : null,
          status: phase === 'done' ? 'KẾT THÚC' : '',
        });
        return [header, row];
      },
    };
  },
};

function columnsOf({ slots, showParticipants, leaderId, winnerId }: WidgetMultipkView) {
  // One hidden count hides them all: with 120 and null, both columns show `?` and stand at half
  // height, so the bars give nothing away.
  const isFoggy = slots.some(({ votes }) => votes === null);
  // The 1 keeps the division below from dividing by 0 when nobody has votes, and gives a usable
  // value for an empty list.
  const best = Math.max(1, ...slots.map(({ votes }) => votes ?? 0));
  // Shares are relative to the best column, not to the sum: 50 and 200 votes give 0.25 and 1.
  return slots.map((slot) => ({
    ...slot,
    votes: isFoggy ? null : slot.votes,
    share: isFoggy ? 0.5 : Math.round(((slot.votes ?? 0) / best) * 100) / 100,
    participants: showParticipants ? slot.participants : null,
    isAhead: slot.id === leaderId,
    hasWon: slot.id === winnerId,
  }));
}

class Column {
  readonly element = el('div', 'pk-card');
  readonly #meter = new Bar('pk-meter');
  readonly #name = el('span', 'name');
  readonly #votes = el('b');
  readonly #people = fittedFigures(el('span', 'pk-people'));
  readonly #label = el('b', 'won-label', 'THẮNG');
  readonly #words = [el('span', 'pk-name', this.#name), fittedFigures(el('span', 'pk-votes', this.#votes))];
  readonly #growth = new Growth(this.#votes);
  readonly #victory = new News(this.element, 'wins', 2000);
  readonly #drawFace = whenChanged(giftFace);

  show(column: ReturnType<typeof columnsOf>[number]): void {
    const { name, color, icon, votes, share, participants, isAhead, hasWon } = column;
    const face = this.#drawFace({ icon, name });
    // The children are set each time because a new icon or name can yield another face element.
    setChildren(this.element, [this.#meter.element, face, ...this.#words, this.#people, this.#label]);
    setColor(this.element, color);
    this.#meter.show(share);
    setText(this.#name, name);
    setText(this.#votes, votes === null ? '?' : format(votes));
    // Null means that the number of participants is not to be shown; 0 is still written out.
    setOptionalText(this.#people, participants === null ? '' : `👥 ${format(participants)}`);
    setShown(this.#label, hasWon);
    this.element.classList.toggle('lead', isAhead);
    this.element.classList.toggle('win', hasWon);
    // Hidden votes are not followed, as null is no number to compare a later count with.
    if (votes !== null) this.#growth.follow(votes, [this.#votes, SWELL]);
    this.#victory.follow(hasWon);
  }
}
