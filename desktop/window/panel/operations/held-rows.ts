import { useEffect, useReducer, useRef } from 'preact/hooks';
import type { LedgerGift } from '../../../../common/live/ledger-records.ts';
import { quietly } from '../../../../common/quietly.ts';

/** A pointer that has rested so long aims at nothing. */
const AIMING_MS = 4000;

/**
 * Holds the log still under the MC's hand: while she aims into it, or one of its lists has the focus, the same gifts stay
 * in the same places, also those that have left the snapshot. Chromium closes a list that is pushed out of the window.
 * `listed` is what the log would show now, `recent` all that is known now; a new `source` lets go.
 */
export function useHeldRows(listed: readonly LedgerGift[], recent: readonly LedgerGift[], source: string) {
  const [, redraw] = useReducer<number, void>((count) => count + 1, 0);
  const log = useRef<HTMLDivElement>(null);
  const hold = useRef({ rows: listed, source, isAiming: false, isByPointer: false, timer: 0 }).current;
  useEffect(() => () => clearTimeout(hold.timer), [hold]);

  const focusedList = () => {
    const { activeElement } = document;
    return activeElement instanceof HTMLSelectElement && log.current?.contains(activeElement) ? activeElement : null;
  };
  const isHeld = hold.source === source && hold.rows.length > 0 && (hold.isAiming || focusedList() !== null);
  hold.rows = isHeld ? hold.rows.map((row) => recent.find(({ id }) => id === row.id) ?? row) : listed;
  hold.source = source;

  const letGo = () => {
    clearTimeout(hold.timer);
    hold.isAiming = false;
    const list = hold.isByPointer ? focusedList() : null;
    // A list that was opened and closed again without a choice keeps the focus, and would stop the log for good.
    if (list && quietly(() => list.matches(':open')) === false) list.blur();
    else if (list) hold.timer = window.setTimeout(letGo, AIMING_MS);
    redraw();
  };
  const aim = () => {
    clearTimeout(hold.timer);
    hold.isAiming = true;
    hold.timer = window.setTimeout(letGo, AIMING_MS);
  };

  return {
    rows: hold.rows,
    /** Newer gifts wait to be shown. */
    isBehind: (listed[0]?.id ?? 0) > (hold.rows[0]?.id ?? 0),
    showNewest() {
      focusedList()?.blur();
      letGo();
      log.current?.scrollTo(0, 0);
    },
    /** Takes the news of a gift that the snapshot doesn't hold any more. */
    amend(gift: LedgerGift) {
      hold.rows = hold.rows.map((row) => (row.id === gift.id ? gift : row));
      redraw();
    },
    /** For the element around the rows. */
    watch: {
      ref: log,
      onPointerMove: aim,
      onWheel: aim,
      onPointerLeave: letGo,
      onPointerDown: () => {
        hold.isByPointer = true;
        aim();
      },
      onKeyUp: ({ key }: KeyboardEvent) => {
        if (key === 'Tab') hold.isByPointer = false;
      },
      // The focus is nowhere on its way from one list to the next.
      onFocusOut: () => void setTimeout(redraw),
    },
  };
}
