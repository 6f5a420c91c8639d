import type { RefObject } from 'preact';
import { useCallback, useLayoutEffect, useReducer, useRef } from 'preact/hooks';
import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import type { Hand } from './hand.ts';

/** So many of the gifts that have waited longest stop at the log's edge instead of leaving with the stream. */
const KEPT_IN_SIGHT = 3;

/** Gifts by their ids. */
interface Edge {
  /** Those that stop there; null when they are to be chosen anew. */
  kept: readonly number[] | null;
  /** Those that the MC has given to somebody since her hand came into the log, the last one first. */
  given: readonly number[];
}

/** Where a row stands among those at the edge. */
export interface EdgePlace {
  /** The style of a row that stops there. */
  edge: string | undefined;
  /** The MC has just given it to somebody. */
  isGiven: boolean;
}

/**
 * Says which rows of the log stop at its edge. Under the MC's hand they change only as she gives a gift to somebody, while
 * none of her presses is on its way: the next one comes to hand at once, and this one stays beside it, for she may have
 * slipped.
 */
export function useEdgeRows(
  hand: Hand,
  { log, isHeld, rows }: { log: RefObject<HTMLElement | null>; isHeld: boolean; rows: readonly LedgerGift[] },
) {
  const [, redraw] = useReducer<number, void>((count) => count + 1, 0);
  const last = useRef<Edge>({ kept: null, given: [] });
  const isHere = isHeld || Boolean(log.current?.matches(':hover'));
  const given = isHere ? last.current.given : [];
  const kept = (isHeld && last.current.kept) || chosen(rows, given);
  useLayoutEffect(() => {
    last.current = { kept, given };
  });
  const uncoverFocus = () => {
    if (log.current && hand.isOnKeys()) uncover(log.current);
  };
  // The next one may come to lie on the row that she is at.
  useLayoutEffect(uncoverFocus, [kept.join()]);

  const atEdge = rows.filter(({ id }) => kept.includes(id));
  // The place of the last one stays when it has left the log while her pointer rests on the next.
  const gap = given.length > 0 && !rows.some(({ id }) => id === given[0]) ? 1 : 0;
  return {
    placeOf(gift: LedgerGift): EdgePlace {
      const place = atEdge.indexOf(gift);
      return {
        edge: place < 0 ? undefined : `--above:${place};--below:${atEdge.length - 1 - place + gap}`,
        isGiven: gift.id === given[0],
      };
    },
    /** The MC gives a gift to somebody. */
    give: useCallback(({ id }: LedgerGift) => {
      last.current = { kept: null, given: [id, ...last.current.given] };
      redraw();
    }, []),
    onFocusIn: uncoverFocus,
  };
}

/**
 * Scrolls the control that the MC has reached by key out from under the rows that stick to the log's edges. Chromium only
 * brings it into the log, and the next key would work on a gift that she doesn't see.
 */
function uncover(log: HTMLElement): void {
  const row = log.querySelector('tr:focus-within');
  if (!row || getComputedStyle(row).position === 'sticky') return;
  row.scrollIntoView({ block: 'nearest' });
  for (const other of log.querySelectorAll('thead, .kept:not(:focus-within)')) {
    const [place, edge] = [row.getBoundingClientRect(), other.getBoundingClientRect()];
    const isAbove = other.compareDocumentPosition(row) & Node.DOCUMENT_POSITION_FOLLOWING;
    log.scrollTop += isAbove ? Math.min(place.top - edge.bottom, 0) : Math.max(place.bottom - edge.top, 0);
  }
}

function chosen(rows: readonly LedgerGift[], given: readonly number[]): number[] {
  const waiting = rows.filter(({ id, allocation }) => !allocation && !given.includes(id));
  return [...waiting.slice(-KEPT_IN_SIGHT).map(({ id }) => id), ...given.slice(0, 1)];
}
