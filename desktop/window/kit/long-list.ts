import { drawList, type ListItem } from './draw-list.ts';

const BATCH = 100;

/**
 * Answers how to show items in an element that scrolls. Thousands cost no more than a hundred: so many are made at a
 * time, the next ones as the MC comes near them.
 */
export function createLongList<Item>(
  list: HTMLElement,
  itemOf: (item: Item) => ListItem,
): (items: readonly Item[]) => void {
  let items: readonly Item[] = [];
  let made = BATCH;
  const draw = () => drawList(list, items.slice(0, made).map(itemOf));

  list.addEventListener('scroll', () => {
    if (made >= items.length || list.scrollTop + 2 * list.clientHeight < list.scrollHeight) return;
    made += BATCH;
    draw();
  });
  return (next) => {
    items = next;
    if (list.scrollTop === 0) made = BATCH;
    draw();
  };
}
