import { useEffect, useReducer, useRef } from 'preact/hooks';
import { quietly } from '../../../../common/quietly.ts';

/** A pointer that has rested so long aims at nothing. */
const AIMING_MS = 4000;
/** Nobody reads the same few gifts for longer, and a mouse that was left lying there must not keep a warning back. */
const READING_MS = 60_000;

/** Where the MC's hand is at work among the page's cards. Nothing may move there. */
export interface Hand {
  /** Her pointer aims into a card that this selector matches, or has opened one of its lists; by default in any. */
  isAt(card?: string): boolean;
  /** She goes from control to control by key. */
  isOnKeys(): boolean;
  letGo(): void;
  /** For the element around the cards. */
  watch: object;
}

export function useHand(): Hand {
  const [, redraw] = useReducer<number, void>((count) => count + 1, 0);
  const cards = useRef<HTMLDivElement>(null);
  const hand = useRef({
    card: null as Element | null,
    isAiming: false,
    isByPointer: false,
    /** Within the card, since her last press or choice there. */
    hasMoved: false,
    movedAt: 0,
    timer: 0,
  }).current;
  useEffect(() => () => clearTimeout(hand.timer), [hand]);

  const focusedList = () => {
    const { activeElement } = document;
    return activeElement instanceof HTMLSelectElement && cards.current?.contains(activeElement) ? activeElement : null;
  };
  const isBusyAbove = (list: HTMLSelectElement | null) =>
    Boolean(list && quietly(() => list.matches(':open')) !== false) || document.querySelector('dialog[open]') !== null;
  const letGoLater = () => {
    clearTimeout(hand.timer);
    hand.timer = window.setTimeout(rest, AIMING_MS);
  };
  const letGo = () => {
    clearTimeout(hand.timer);
    const list = hand.isByPointer ? focusedList() : null;
    // In an open list or a dialog the pointer has left the page, but she is still at work in the card it came from.
    if (isBusyAbove(list)) return letGoLater();
    // A list that was closed again without a choice keeps the focus, and would stop the log for good.
    list?.blur();
    hand.isAiming = false;
    redraw();
  };
  const rest = () => {
    // Who has scrolled down the log reads, however still her hand is.
    const isReading = hand.card?.matches(':hover') && hand.card.querySelector('.gift-rows')?.scrollTop;
    if (isReading && performance.now() - hand.movedAt < READING_MS) letGoLater();
    else letGo();
  };
  const aim = ({ target, type }: Event) => {
    const card = target instanceof Element ? target.closest('.st-card') : null;
    const hasMoved = type === 'pointermove';
    if (card !== hand.card) {
      // Out of a gift's long list, which lay over other cards, she is on her way back to the next gift.
      if (hasMoved && hand.isAiming && !hand.hasMoved && hand.card?.matches('.gift-log')) return;
      letGo();
    }
    hand.card = card;
    hand.isAiming = true;
    hand.hasMoved = hasMoved;
    hand.movedAt = performance.now();
    letGoLater();
  };

  return {
    isAt(card = '*') {
      if (hand.isByPointer && focusedList()?.closest(card)) return true;
      return hand.isAiming && (card === '*' || Boolean(hand.card?.matches(card)));
    },
    isOnKeys: () => !hand.isByPointer,
    letGo,
    watch: {
      ref: cards,
      onPointerMove: aim,
      onWheel: aim,
      // In an open list her pointer moved outside of the page.
      onChange: aim,
      onPointerLeave: ({ pointerType, clientX, clientY }: PointerEvent) => {
        // A finger leaves with every touch.
        if (pointerType === 'touch') return;
        // After a choice Chromium may say so of a pointer that is still there, or that comes back as above.
        const isThere = cards.current?.contains(document.elementFromPoint(clientX, clientY));
        if (isThere || !hand.hasMoved) letGoLater();
        else letGo();
      },
      onPointerDown: (event: PointerEvent) => {
        hand.isByPointer = true;
        aim(event);
      },
      onKeyUp: ({ key }: KeyboardEvent) => {
        if (key === 'Tab') hand.isByPointer = false;
      },
      // The focus is nowhere on its way from one list to the next.
      onFocusOut: () => void setTimeout(redraw),
    },
  };
}

/** Gives a box the height that it has now, for as long as it is kept; what doesn't fit waits. */
export function useKeptHeight<Box extends HTMLElement>(isKept: boolean) {
  const ref = useRef<Box>(null);
  const height = useRef<number | undefined>(undefined);
  height.current = isKept ? (height.current ?? ref.current?.offsetHeight) : undefined;
  const style = height.current !== undefined && {
    height: `${height.current}px`,
    alignContent: 'start',
    overflow: 'clip',
  };
  return { ref, style: style || undefined };
}
