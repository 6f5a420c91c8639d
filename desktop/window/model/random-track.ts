import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { Dancer, DancerTrack } from '../../../common/room/room.ts';

/** A shuffled list that is played to its end before it is shuffled again. */
export interface RandomTrackState {
  /** What is still to be played, in order. */
  bag: string[];
  last: string | null;
  /** The next bag, shuffled while this one is empty. It counts only while it holds the very tracks of the list. */
  ahead?: string[];
}

/** Picks the next track: each plays once before any plays twice, and none twice in a row. `random` is in [0, 1). */
export function nextRandomTrack(
  ids: readonly string[],
  previous: Partial<RandomTrackState> = {},
  random: () => number = Math.random,
): { id: string | null; state: RandomTrackState } {
  const { bag, ahead } = shuffledAhead(ids, previous, random);
  const [first, second, ...others] = ahead ?? bag.filter((id) => ids.includes(id));
  if (first === undefined) return { id: null, state: { bag: [], last: null } };
  if (second === undefined) return { id: first, state: { bag: [], last: first } };
  return first === previous.last
    ? { id: second, state: { bag: [first, ...others], last: second } }
    : { id: first, state: { bag: [second, ...others], last: first } };
}

/** The same state, with nothing left to chance in the next pick. */
function shuffledAhead(
  ids: readonly string[],
  { bag = [], last = null, ahead }: Partial<RandomTrackState>,
  random: () => number = Math.random,
): RandomTrackState {
  if (bag.some((id) => ids.includes(id))) return { bag, last };
  const isCurrent = ahead?.length === ids.length && ids.every((id) => ahead.includes(id));
  return { bag, last, ahead: isCurrent ? ahead : shuffle(ids, random) };
}

function shuffle(ids: readonly string[], random: () => number): string[] {
  const shuffled = [...ids];
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1));
    [shuffled[last], shuffled[other]] = [shuffled[other]!, shuffled[last]!];
  }
  return shuffled;
}

type Shelf = Pick<Storage, 'getItem' | 'setItem'>;
type Listed = Pick<Dancer, 'id' | 'lists'>;

/**
 * Picks the next of a Dancer's 15-second tracks that have a sound. Where her shuffle stands is kept on this PC, the same
 * whether the MC or a gift starts the track.
 */
export function drawDancerTrack(storage: Shelf, roomId: string, dancer: Listed): DancerTrack | undefined {
  const { track, drawn, keep } = nextOf(storage, roomId, dancer);
  keep(drawn);
  return track;
}

/** The track that `drawDancerTrack` will pick, unless her list changes first. */
export function peekDancerTrack(storage: Shelf, roomId: string, dancer: Listed): DancerTrack | undefined {
  const { track, waiting, keep } = nextOf(storage, roomId, dancer);
  keep(waiting);
  return track;
}

/** Her next track, with her shuffle before and after it is drawn. */
function nextOf(storage: Shelf, roomId: string, { id, lists: { s15 } }: Listed) {
  const key = `dancer-random:${roomId}:${id}`;
  const playable = s15.filter(({ assetId }) => assetId);
  const ids = playable.map((track) => track.id);
  const stored = storage.getItem(key);
  const waiting = shuffledAhead(ids, readState(stored));
  const next = nextRandomTrack(ids, waiting);
  return {
    track: playable.find((track) => track.id === next.id),
    waiting,
    drawn: next.state,
    // Every Dancer is looked at whenever a track starts, and that sound would wait for each write.
    keep: (state: RandomTrackState) => {
      const text = JSON.stringify(state);
      if (text !== stored) quietly(() => storage.setItem(key, text));
    },
  };
}

function readState(text: string | null): Partial<RandomTrackState> {
  try {
    const state: unknown = JSON.parse(text ?? '{}');
    if (!isRecord(state)) return {};
    const { bag, last, ahead } = state;
    const ids = (list: unknown) => (Array.isArray(list) ? list.map(String) : []);
    return { bag: ids(bag), last: typeof last === 'string' ? last : null, ahead: ids(ahead) };
  } catch {
    return {};
  }
}
