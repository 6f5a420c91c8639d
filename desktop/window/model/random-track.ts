/** A shuffled list that is played to its end before it is shuffled again. */
export interface RandomTrackState {
  /** What is still to be played, in order. */
  bag: string[];
  last: string | null;
}

/** Picks the next track: each plays once before any plays twice, and none twice in a row. `random` is in [0, 1). */
export function nextRandomTrack(
  ids: readonly string[],
  previous: Partial<RandomTrackState> = {},
  random: () => number = Math.random,
): { id: string | null; state: RandomTrackState } {
  const kept = (previous.bag ?? []).filter((id) => ids.includes(id));
  const [first, second, ...others] = kept.length > 0 ? kept : shuffle(ids, random);
  if (first === undefined) return { id: null, state: { bag: [], last: null } };
  if (second === undefined) return { id: first, state: { bag: [], last: first } };
  return first === previous.last
    ? { id: second, state: { bag: [first, ...others], last: second } }
    : { id: first, state: { bag: [second, ...others], last: first } };
}

function shuffle(ids: readonly string[], random: () => number): string[] {
  const shuffled = [...ids];
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1));
    [shuffled[last], shuffled[other]] = [shuffled[other]!, shuffled[last]!];
  }
  return shuffled;
}
