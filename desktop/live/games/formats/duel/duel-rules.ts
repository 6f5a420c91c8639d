import type { DuelPair } from '../../../../../common/live/format-actions.ts';
import type { DuelView } from '../../../../../common/live/format-views.ts';
import { type DuelSettings, NO_REVIVE } from '../../../../../common/live/game-settings.ts';
import { refuse } from '../../../checks.ts';
import { tidy } from '../../../ledger/boards.ts';
import { ownValue } from '../../../ledger/rules.ts';

// One stage and a line-up: the defender holds the stage, and the next in line takes her on for a bout.

type Votes = DuelView['votes'];
type Winner = DuelSettings['tiePolicy'];

export interface DuelState {
  sessionId: string;
  phase: DuelView['phase'];
  defender: string;
  /** Null when nobody is left, or all who are left are on break. */
  challenger: string | null;
  queue: string[];
  /** Bouts that the defender has won in a row, without the one whose result is shown. */
  streak: number;
  bouts: DuelBout[];
  /** Match points by Dancer. */
  points: Record<string, number>;
  /** Of the running or last bout or revive. */
  roundId?: number;
  reviveAvailable: boolean;
  reviveTarget?: number;
  /** Of the last bout; absent in matches of before results could change. */
  judged?: Judged;
}

type BoutRules = Pick<DuelSettings, 'tiePolicy' | 'pointMode' | 'reviveStreak'>;

/** What a result was made from: the settings may be others by the time at which a gift turns it. */
export interface Judged extends BoutRules {
  /** The match points before the bout. */
  points: Record<string, number>;
  /** Once a revive has ended. */
  revivePointMode?: DuelSettings['pointMode'];
}

export interface DuelBout extends DuelPair {
  number: number;
  roundId: number;
  votes: Votes;
  winner: Winner;
  /** A revive has turned the result. */
  revived: boolean;
  revive?: { target: number; votes: number; success: boolean };
}

/** A new match, opened by the MC's own pair or else by the first two of the line-up. */
export function ready(sessionId: string, order: readonly string[], pair?: DuelPair): DuelState {
  const [defender, challenger] = pair ? [pair.defender, pair.challenger] : order;
  if (!defender || !challenger) refuse('Duel cần ít nhất 2 Dancer trong thứ tự.');
  const match = { sessionId, defender, challenger, queue: [...order], streak: 0, bouts: [], points: {} };
  return pick({ ...match, phase: 'ready', reviveAvailable: false }, { defender, challenger });
}

/** Those who make way are the next in line. */
export function pick(state: DuelState, { defender, challenger }: DuelPair): DuelState {
  if (defender === challenger) refuse('Chọn hai Dancer khác nhau: một bên thủ, một bên công.');
  const waiting = new Set([state.defender, state.challenger, ...state.queue].filter((id) => id !== null));
  const queue = [...waiting].filter((id) => id !== defender && id !== challenger);
  const streak = defender === state.defender ? state.streak : 0;
  return { ...state, phase: 'ready', defender, challenger, queue, streak, reviveAvailable: false };
}

export function finishBout(
  state: DuelState,
  { tiePolicy, pointMode, reviveStreak }: BoutRules,
  fought: Pick<DuelBout, 'roundId' | 'defender' | 'challenger' | 'votes'>,
): DuelState {
  const winner = judge(fought.votes, tiePolicy);
  const gains = matchPoints(fought.votes, pointMode);
  return {
    ...state,
    phase: 'result',
    bouts: [...state.bouts, { number: state.bouts.length + 1, ...fought, winner, revived: false }],
    points: credit(credit(state.points, fought.defender, gains.defender), fought.challenger, gains.challenger),
    reviveAvailable: winner === 'challenger' && reviveStreak < NO_REVIVE && state.streak >= reviveStreak,
    judged: { tiePolicy, pointMode, reviveStreak, points: state.points },
  };
}

export function finishRevive(state: DuelState, pointMode: DuelSettings['pointMode'], votes: number): DuelState {
  const target = state.reviveTarget ?? Number.POSITIVE_INFINITY;
  const success = votes >= target;
  const revive = (bout: DuelBout): DuelBout => ({
    ...bout,
    winner: success ? 'defender' : bout.winner,
    revived: success,
    revive: { target, votes, success },
  });
  return {
    ...state,
    phase: 'result',
    bouts: state.bouts.map((bout) => (bout === state.bouts.at(-1) ? revive(bout) : bout)),
    points: success || pointMode !== 'defender' ? credit(state.points, state.defender, votes) : state.points,
    reviveAvailable: false,
    ...(state.judged && { judged: { ...state.judged, revivePointMode: pointMode } }),
  };
}

/** The result that stands, by what its bout and its revive have collected now. */
export function judgeAgain(state: DuelState, votesIn: (roundId: number) => (dancerId: string) => number): DuelState {
  const { judged, roundId: lastRoundId } = state;
  const bout = state.bouts.at(-1);
  if (!judged || !bout || lastRoundId === undefined) return state;
  const { roundId, defender, challenger } = bout;
  const votesOf = votesIn(roundId);
  const votes = { defender: votesOf(defender), challenger: votesOf(challenger) };
  const before = { ...state, bouts: state.bouts.slice(0, -1), points: judged.points };
  const result = finishBout(before, judged, { roundId, defender, challenger, votes });
  const { revivePointMode } = judged;
  return revivePointMode ? finishRevive(result, revivePointMode, votesIn(lastRoundId)(defender)) : result;
}

type Whether = (dancerId: string) => boolean;

/**
 * The loser leaves the match; after a draw the challenger lines up again. The match is over when all who wait have left
 * the room. It ends here alone, at the MC's word: whoever is removed between bouts may be put back.
 */
export function next(state: DuelState, bout: DuelBout, isThere: Whether, isInRoom: Whether): DuelState {
  const stage = {
    defender: { streak: state.streak + 1 },
    challenger: { defender: bout.challenger, streak: 1 },
    draw: {},
  }[bout.winner];
  const queue = bout.winner === 'draw' ? [...state.queue, bout.challenger] : state.queue;
  const phase = queue.some(isInRoom) ? 'ready' : 'done';
  return callUp({ ...state, ...stage, phase, challenger: null, queue, reviveAvailable: false }, isThere);
}

/** Sends the first in line who is there to the stage, also in place of one who has gone on break. She keeps her place. */
export function callUp(state: DuelState, isThere: Whether): DuelState {
  const { phase, challenger: called } = state;
  if (phase !== 'ready' || (called !== null && isThere(called))) return state;
  const line = called === null ? state.queue : [called, ...state.queue];
  const challenger = line.find(isThere) ?? null;
  return { ...state, challenger, queue: line.filter((id) => id !== challenger) };
}

function judge({ defender, challenger }: Votes, tiePolicy: Winner): Winner {
  if (defender === challenger) return tiePolicy;
  return defender > challenger ? 'defender' : 'challenger';
}

function matchPoints(votes: Votes, pointMode: DuelSettings['pointMode']): Votes {
  const sum = votes.defender + votes.challenger;
  return {
    own: votes,
    split: { defender: sum / 2, challenger: sum / 2 },
    defender: { defender: sum, challenger: 0 },
  }[pointMode];
}

function credit(points: DuelState['points'], dancerId: string, gain: number): DuelState['points'] {
  return { ...points, [dancerId]: tidy((ownValue(points, dancerId) ?? 0) + gain) };
}
