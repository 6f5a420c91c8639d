import { setImmediate as otherWork } from 'node:timers/promises';

/** How long one piece of work may keep the process to itself: keys, gifts and widgets must not wait for it. */
const SLICE_MS = 8;

/** Goes through a long list, and lets other work of the process go on every few milliseconds. */
export async function* unhurried<Item>(items: Iterable<Item>): AsyncGenerator<Item, void> {
  let sliceEnd = performance.now() + SLICE_MS;
  for (const item of items) {
    yield item;
    if (performance.now() < sliceEnd) continue;
    await otherWork();
    sliceEnd = performance.now() + SLICE_MS;
  }
}
