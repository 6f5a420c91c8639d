import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { Dancer, DancerTrack } from '../../../common/room/room.ts';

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

/**
 * Picks the next of a Dancer's 15-second tracks that have a sound. Where her shuffle stands is kept on this PC, the same
 * whether the MC or a gift starts the track.
 */
export function drawDancerTrack(
  storage: Pick<Storage, 'getItem' | 'setItem'>,
  roomId: string,
  { id, lists: { s15 } }: Pick<Dancer, 'id' | 'lists'>,
): DancerTrack | undefined {
  const key = `dancer-random:${roomId}:${id}`;
  const playable = s15.filter(({ assetId }) => assetId);
  const next = nextRandomTrack(
    playable.map((track) => track.id),
    readState(storage.getItem(key)),
  );
  quietly(() => storage.setItem(key, JSON.stringify(next.state)));
  return playable.find((track) => track.id === next.id);
}

function readState(text: string | null): Partial<RandomTrackState> {
  try {
    const state: unknown = JSON.parse(text ?? '{}');
    if (!isRecord(state)) return {};
    const { bag, last } = state;
    return { bag: Array.isArray(bag) ? bag.map(String) : [], last: typeof last === 'string' ? last : null };
  } catch {
    return {};
  }
}
