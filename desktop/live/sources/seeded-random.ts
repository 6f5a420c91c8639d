/** The mulberry32 generator: the same seed gives the same numbers from 0 up to 1 everywhere. */
export function seeded(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Chooses places of a list by weight, with one number from 0 up to 1 each. */
export function weighted<Item>(items: readonly Item[], weight: (item: Item, index: number) => number) {
  let total = 0;
  const sums = items.map((item, index) => {
    total += weight(item, index);
    return total;
  });
  return (random: number): Item => {
    const place = sums.findIndex((sum) => sum > random * total);
    return items.at(place)!;
  };
}
