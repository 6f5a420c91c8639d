import type { CellReference, StickerSettings } from '../../../common/sticker-board.ts';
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

export interface StickerScore {
  score: number;
  /** When she last received something. */
  lastAt: number;
}

/**
 * The score on each Dancer's sticker at a moment, from the events of the round in time order. Gifts from `bigMin` diamonds
 * a piece stay out of it: they order a performance, whoever they count for.
 */
export function stickerScores(
  events: readonly TimelineEntry[],
  { scoreDisplay, decaySec }: Pick<StickerSettings, 'scoreDisplay' | 'decaySec'>,
  until: number,
  bigMin: number,
): Map<string, StickerScore> {
  const decayMs = decaySec > 0 ? decaySec * 1000 : Number.POSITIVE_INFINITY;
  const scores = new Map<string, StickerScore>();
  for (const { at, dancerId, rule, each = 0, units, points } of events) {
    if (rule !== 'adjust' && each >= bigMin) continue;
    const isOwnGift = rule === 'gift-map' || rule === 'receiver';
    const gained = scoreDisplay === 'score' ? points : isOwnGift ? units : 0;
    const dancer = scores.get(dancerId);
    if (!dancer) scores.set(dancerId, { score: gained, lastAt: at });
    else {
      dancer.score = at - dancer.lastAt > decayMs ? gained : dancer.score + gained;
      dancer.lastAt = at;
    }
  }
  for (const dancer of scores.values()) {
    dancer.score = until - dancer.lastAt > decayMs ? 0 : tidy(dancer.score);
  }
  return scores;
}
