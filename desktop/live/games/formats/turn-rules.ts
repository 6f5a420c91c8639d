import type { ChaseBox, TurnView } from '../../../../common/live/turn-view.ts';
import { isWhole } from '../../../../common/record-checks.ts';
import { tidy } from '../../ledger/boards.ts';
import type { ReceivedTimelineEntry } from '../../ledger/session-boards.ts';
import { deadlineOf, type LedgerRound } from '../../ledger/sessions.ts';

// A turn is one performer's round: every gift that comes meanwhile counts for her, whoever the ledger credits.

/** Fractions that add up to the target may miss it in their last digit. */
const NEARLY = 1e-9;

export interface Turn extends Omit<TurnView, 'number' | 'result' | 'chase'> {
  roundId: number;
  /** A Dancer in the free mode, a contestant in a tournament. */
  performer: string;
}

/** Best first. */
type Board = readonly { id: string; score: number }[];

/** `events`: what she received in the round. */
export function turnOf(round: LedgerRound, performer: string, events: readonly ReceivedTimelineEntry[]): Turn {
  const { id: roundId, startedAt, endedAt, config } = round;
  const target = isWhole(config.target, 1, Number.MAX_SAFE_INTEGER) ? config.target : null;
  return { roundId, performer, startedAt, endsAt: deadlineOf(round), endedAt, target, ...turnScore(events, target) };
}

/** The Dancer of a Solo or of a turn in the free mode. */
export function performerOf({ config }: LedgerRound): string {
  return String(config.performer);
}

/** The events are in time order. */
export function turnScore(
  events: readonly ReceivedTimelineEntry[],
  target: number | null,
): Pick<Turn, 'total' | 'reachedAt'> {
  let total = 0;
  let reachedAt: number | null = null;
  for (const { at, points } of events) {
    total += points;
    if (reachedAt === null && target !== null && total >= target - NEARLY) reachedAt = at;
  }
  return { total: tidy(total), reachedAt };
}

/** One of the turns of a board. `rank` makes the board of any turns, so that it can be compared without this one. */
export function turnView(turn: Turn, turns: readonly Turn[], rank: (turns: readonly Turn[]) => Board): TurnView {
  const { startedAt, endsAt, endedAt, total, target, reachedAt } = turn;
  const outcome = reachedAt === null ? 'chua-dat' : 'dat';
  return {
    number: turns.indexOf(turn) + 1,
    startedAt,
    endsAt,
    endedAt,
    total,
    target,
    reachedAt,
    result: endedAt !== null && target !== null ? outcome : null,
    chase: chaseOf(turn, rank(turns), rank(turns.filter((other) => other !== turn))),
  };
}

function chaseOf({ performer, total, target, reachedAt, endedAt }: Turn, ranked: Board, before: Board): ChaseBox {
  const placeIn = (board: Board) => board.findIndex(({ id }) => id === performer) + 1 || null;
  const place = placeIn(ranked);
  const startPlace = placeIn(before) ?? before.length + 1;
  const [above, own, below] = place === null ? [] : [ranked[place - 2], ranked[place - 1], ranked[place]];
  const chase: Pick<ChaseBox, 'kind' | 'value' | 'goal'> =
    target === null
      ? { kind: above ? 'rank' : 'lead', value: own?.score ?? total, goal: (above ?? below)?.score ?? null }
      : { kind: 'target', value: total, goal: target };
  const hasClimbed = place !== null && (place === 1 || place < startPlace);
  const isOk = target === null ? hasClimbed : reachedAt !== null;
  return { ...chase, place, startPlace, ...(endedAt !== null && { result: isOk ? 'ok' : 'fail' }) };
}
