/** The highest price of each band. */
const BANDS = [1, 9, 49, 99, 499, 999, 4999, Number.POSITIVE_INFINITY];

/** Up to `max` gifts that cost something, spread over the price bands, cheapest band first. */
export function popularGifts<Gift extends { giftId: string; diamonds: number | null }>(
  gifts: readonly Gift[],
  max = 20,
): Gift[] {
  const priced = gifts
    .flatMap((gift) => {
      const price = gift.diamonds ?? 0;
      return Number.isSafeInteger(price) && price >= 1 ? [{ gift, price }] : [];
    })
    .sort((a, b) => a.price - b.price || a.gift.giftId.localeCompare(b.gift.giftId, 'en'));
  const bands = BANDS.map((bound, band) =>
    priced.filter(({ price }) => price <= bound && price > (BANDS[band - 1] ?? 0)).map(({ gift }) => gift),
  );

  // One more from every band that has more, round after round.
  const quotas = bands.map(() => 0);
  for (let left = Math.min(max, priced.length); left > 0; ) {
    bands.forEach((band, index) => {
      const quota = quotas[index] ?? 0;
      if (left === 0 || quota === band.length) return;
      quotas[index] = quota + 1;
      left--;
    });
  }
  return bands.flatMap((band, index) => {
    const quota = quotas[index] ?? 0;
    // From the middle of each of `quota` equal parts.
    const places = Array.from({ length: quota }, (_, place) => Math.floor(((place + 0.5) * band.length) / quota));
    return band.filter((_, place) => places.includes(place));
  });
}
