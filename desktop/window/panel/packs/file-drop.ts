import type { RefObject } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { carriesFiles, listenToDrops } from '../../kit/drops.ts';

/**
 * Lets the element that gets the answered ref take dropped files while it is `open`. It has the class `over` under a drag.
 * `onDrop` runs inside the drop's event.
 */
export function useFileDrop<Place extends HTMLElement>(
  onDrop: (drop: DataTransfer) => unknown,
  open = true,
): RefObject<Place | null> {
  const ref = useRef<Place>(null);
  const latest = useRef({ onDrop, open });
  latest.current = { onDrop, open };
  useLayoutEffect(() => {
    const place = ref.current;
    if (!place) return;
    listenToDrops(place, {
      placeOf: (event) => (latest.current.open && carriesFiles(event) ? place : null),
      onDrop: (_place, { dataTransfer }) => dataTransfer && latest.current.onDrop(dataTransfer),
    });
  }, []);
  return ref;
}
