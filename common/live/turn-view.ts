/** A performer's time on stage, in the free mode or in a tournament. Every gift that comes meanwhile counts for her. */
export interface TurnView {
  /** Its place among the turns that count, from 1. */
  number: number;
  startedAt: number;
  /** Null without a countdown. */
  endsAt: number | null;
  /** Null while it runs. */
  endedAt: number | null;
  total: number;
  target: number | null;
  /** When the total first reached the target. */
  reachedAt: number | null;
  /** Reached, or not; only once a turn with a target is over. */
  result: 'dat' | 'chua-dat' | null;
  chase: ChaseBox;
}

/** The score that the performer is after. */
export interface ChaseBox {
  /** Her target, the one placed above her, or her lead over the second. */
  kind: 'target' | 'rank' | 'lead';
  /** The turn's total against a target, else her score on the board. */
  value: number;
  /** Null when she is alone on the board. */
  goal: number | null;
  /** From 1; null when she is not on the board. */
  place: number | null;
  /** Her place without this turn. */
  startPlace: number;
  /** Only once the turn is over. */
  result?: 'ok' | 'fail';
}
