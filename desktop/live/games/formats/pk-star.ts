import { aNumber, aText, orAbsent, orNull, recordOf } from './shapes.ts';

interface PkWin {
  dancerId: string;
  /** Begins with the session, and tells one result from the next. */
  key: string;
  at: number;
  /** Absent in a win of before results could change. */
  roundId?: number;
}

/** The last winner of a PK, whom profile cards show. */
export interface PkStar extends PkWin {
  /** The win before this one, should this be taken back. */
  before?: PkWin | null;
}

/** The result of a PK as its round is credited now. */
export interface PkResult {
  sessionId: string;
  roundId: number;
  /** Null at a tie. */
  winner: Pick<PkWin, 'dancerId' | 'key'> | null;
}

const WIN = { dancerId: aText, key: aText, at: aNumber, roundId: orAbsent(aNumber) };
const isPkStar = recordOf<PkStar>({ ...WIN, before: orAbsent(orNull(recordOf<PkWin>(WIN))) });

export function readPkStar(stored: unknown): PkStar | null {
  return isPkStar(stored) ? stored : null;
}

/** The star by a result that may have had another winner before. The same object when there is no news. */
export function pkStarAfter(star: PkStar | null, { sessionId, roundId, winner }: PkResult, at: number): PkStar | null {
  if (!star) return winner && { ...winner, at, roundId };
  const { before = null, ...win } = star;
  const wonIn = win.key.startsWith(`${sessionId}:`) ? (win.roundId ?? 0) : 0;
  if (wonIn > roundId) return star;
  if (wonIn < roundId) return winner ? { ...winner, at, roundId, before: win } : star;
  if (win.dancerId === winner?.dancerId) return star;
  return winner ? { ...winner, at, roundId, before } : before;
}
