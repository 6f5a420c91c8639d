import { useLayoutEffect, useReducer, useRef } from 'preact/hooks';
import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import type { Hand } from './hand.ts';

/**
 * Holds the log still under the MC's hand: while she is at work in it the same gifts stay in the same places, also those
 * that have left the snapshot. Chromium closes a list that is pushed out of the window. Let go, it shows its newest.
 * `listed` is what the log would show now, `recent` all that is known now; a new `source` lets go. `splitAt` is when the end
 * of a round last split the gifts that waited.
 */
export function useHeldRows(
  hand: Hand,
  {
    listed,
    recent,
    source,
    splitAt,
  }: {
    listed: readonly LedgerGift[];
    recent: readonly LedgerGift[];
    source: string;
    splitAt: number | null;
  },
) {
  const [, redraw] = useReducer<number, void>((count) => count + 1, 0);
  const log = useRef<HTMLDivElement>(null);
  const hold = useRef({ rows: listed, source, splitAt, amended: new Map<number, LedgerGift>() }).current;
  const latest = (row: LedgerGift) => recent.find(({ id }) => id === row.id) ?? hold.amended.get(row.id) ?? row;

  // No snapshot tells what became of those that have left it. They would go on asking, and who gave one away would take the
  // others' shares.
  const isOutdated =
    splitAt !== null &&
    splitAt !== hold.splitAt &&
    hold.rows.map(latest).some((row) => !row.allocation && !recent.includes(row));
  hold.splitAt = splitAt;
  const isHeld =
    !isOutdated &&
    hold.source === source &&
    hold.rows.length > 0 &&
    (hand.isAt('.gift-log') || (hand.isOnKeys() && Boolean(log.current?.contains(document.activeElement))));
  hold.rows = isHeld ? hold.rows.map(latest) : listed;
  if (!isHeld) hold.amended.clear();
  hold.source = source;
  useLayoutEffect(() => {
    if (!isHeld && log.current?.scrollTop) log.current.scrollTop = 0;
  });

  return {
    log,
    isHeld,
    rows: hold.rows,
    /** Newer gifts wait to be shown. */
    isBehind: (listed[0]?.id ?? 0) > (hold.rows[0]?.id ?? 0),
    showNewest() {
      const { activeElement } = document;
      if (activeElement instanceof HTMLElement && log.current?.contains(activeElement)) activeElement.blur();
      log.current?.scrollTo(0, 0);
      hand.letGo();
    },
    /** Takes the news of a gift that the snapshot doesn't hold any more, or the next one won't. */
    amend(gift: LedgerGift) {
      hold.amended.set(gift.id, gift);
      redraw();
    },
  };
}
