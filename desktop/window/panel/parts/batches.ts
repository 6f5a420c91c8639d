import { useState } from 'preact/hooks';

/**
 * For a list too long to draw at once: `shown` are its first items, and `onScroll`, given to the element that scrolls,
 * adds the next `atOnce` when the MC comes near them. `atOnce` must be more than a screen holds.
 */
export function useBatches<Item>(items: readonly Item[], atOnce: number) {
  const [count, setCount] = useState(atOnce);
  return {
    shown: items.slice(0, count),
    onScroll({ currentTarget: box }: { currentTarget: HTMLElement }): void {
      if (count < items.length && box.scrollTop + 3 * box.clientHeight > box.scrollHeight) setCount(count + atOnce);
    },
    /** For a list that has become another one. */
    startOver: () => setCount(atOnce),
  };
}
