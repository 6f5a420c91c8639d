/** How many elements of a list, ascending by `read`, have at most this value: where one of that value would follow. */
export function countUpTo<Item>(list: readonly Item[], value: number, read: (element: Item) => number): number {
  let from = 0;
  let to = list.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if (read(list[middle] as Item) <= value) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Adds an element to a list in time order, after those of the same time: nearly always at its end. */
export function insertByTime<Item extends { readonly at: number }>(list: Item[], element: Item): void {
  const last = list.at(-1);
  if (!last || last.at <= element.at) list.push(element);
  else list.splice(countUpTo(list, element.at, readTime), 0, element);
}

function readTime({ at }: { readonly at: number }): number {
  return at;
}
