import { isDeepStrictEqual } from 'node:util';
import type { CellReference, StickerSettings } from '../../../common/live/sticker-board.ts';
import { tidy } from '../ledger/boards.ts';
import type { TimelineEntry } from '../ledger/session-boards.ts';

/** Who and what may stand in the grid. */
interface Grid {
  dancerIds: readonly string[];
  /** The gifts that are shown in the grid, and those that were moved out of it. */
  giftIds: readonly string[];
  hiddenGiftIds: readonly string[];
}

/** The cells of the grid, row by row; null: the Dancers as they come. */
export function stickerCells(
  { layout, columns }: Pick<StickerSettings, 'layout' | 'columns'>,
  { dancerIds, giftIds, hiddenGiftIds }: Grid,
): CellReference[] | null {
  const dancers = dancerIds.map((id): CellReference => `d:${id}`);
  const gifts = giftIds.map((id): CellReference => `g:${id}`);
  if (layout.length > 0) {
    const hidden = new Set<CellReference>(hiddenGiftIds.map((id): CellReference => `g:${id}`));
    return arrange(layout, columns, [...dancers, ...gifts], hidden);
  }
  if (gifts.length === 0) return null;
  const before = gifts.length < columns ? Math.floor((columns - gifts.length) / 2) : 0;
  const giftRows = Math.ceil(gifts.length / columns);
  const after = giftRows * columns - before - gifts.length;
  return withoutEnd([...empty(before), ...gifts, ...empty(after), ...dancers]);
}

/** The grid as the MC arranged it. Nobody drops off it: whoever has no place yet follows at its end. */
function arrange(
  layout: readonly CellReference[],
  columns: number,
  known: readonly CellReference[],
  hidden: ReadonlySet<CellReference>,
): CellReference[] {
  const waiting = new Set(known);
  const cells: CellReference[] = [];
  for (let from = 0; from < layout.length; from += columns) {
    const row = layout.slice(from, from + columns);
    const shown = row.map((cell) => (waiting.delete(cell) ? cell : ''));
    // A row that held only gifts which have moved away would leave a hole.
    const isHole = !shown.some(Boolean) && row.some((cell) => hidden.has(cell));
    if (!isHole) cells.push(...shown);
  }
  return [...withoutEnd(cells), ...waiting];
}

function empty(count: number): CellReference[] {
  return Array.from({ length: count }, () => '');
}

function withoutEnd(cells: readonly CellReference[]): CellReference[] {
  return cells.slice(0, cells.findLastIndex(Boolean) + 1);
}

interface StickerScore {
  score: number;
  /** When she last received something. */
  lastAt: number;
}

interface ScoreRules extends Pick<StickerSettings, 'scoreDisplay' | 'decaySec'> {
  /** Gifts from so many diamonds a piece stay out: they order a performance, whoever they count for. */
  bigMin: number;
}

/** The scores on the stickers of one board. A long live has tens of thousands of events: each call reads the new ones. */
export class StickerScores {
  #rules: ScoreRules | null = null;
  #counted = 0;
  #last: TimelineEntry | undefined;
  #dancers = new Map<string, StickerScore>();

  /** Dancer id → her score at a moment, from all the board's events in time order. */
  read(events: readonly TimelineEntry[], rules: ScoreRules, until: number): Map<string, StickerScore> {
    // Whatever came in between, or was credited anew, has moved or replaced the last event.
    if (!isDeepStrictEqual(rules, this.#rules) || events[this.#counted - 1] !== this.#last) {
      this.#rules = rules;
      this.#counted = 0;
      this.#last = undefined;
      this.#dancers = new Map();
    }
    const { decaySec } = rules;
    const decayMs = decaySec > 0 ? decaySec * 1000 : Number.POSITIVE_INFINITY;
    for (; this.#counted < events.length; this.#counted++) {
      this.#last = events[this.#counted];
      if (this.#last) this.#count(this.#last, rules, decayMs);
    }
    return new Map(
      [...this.#dancers].map(([dancerId, { score, lastAt }]) => [
        dancerId,
        { score: until - lastAt > decayMs ? 0 : tidy(score), lastAt },
      ]),
    );
  }

  #count(event: TimelineEntry, { scoreDisplay, bigMin }: ScoreRules, decayMs: number): void {
    const { at, dancerId, rule, each = 0, units, points } = event;
    if (rule !== 'adjust' && each >= bigMin) return;
    const isOwnGift = rule === 'gift-map' || rule === 'receiver';
    const gained = scoreDisplay === 'score' ? points : isOwnGift ? units : 0;
    const dancer = this.#dancers.get(dancerId) ?? { score: 0, lastAt: at };
    const kept = at - dancer.lastAt > decayMs ? 0 : dancer.score;
    this.#dancers.set(dancerId, { score: kept + gained, lastAt: at });
  }
}
