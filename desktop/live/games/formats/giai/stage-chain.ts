import type { GiaiSetup, GiaiStage } from '../../../../../common/live/game-settings.ts';
import type { GiftLedger } from '../../../ledger/gift-ledger.ts';
import { ownValue } from '../../../ledger/rules.ts';
import type { LedgerRound } from '../../../ledger/sessions.ts';
import { type Turn, turnOf } from '../turn-rules.ts';
import type { GiaiState } from './giai-state.ts';
import { advancers, type Entrant, rankStage, type StageScore, stageScores, tiedAtCut } from './stage-rules.ts';

interface StageTurn extends Turn {
  /** What the performer was called when it began. */
  name: string;
  pointsId: string;
}

/** A stage as it stands now. */
export interface StageRun {
  stage: GiaiStage;
  entrants: Entrant[];
  /** The entrants in the order in which they go on stage. Empty for a stage without scores. */
  queue: string[];
  /** Those that count, oldest first. */
  turns: StageTurn[];
  /** Empty for a stage without scores. */
  ranking: StageScore[];
  /** Who goes on, unless the MC decides otherwise. */
  proposal: string[];
  /** Those who are level on both sides of the proposal's cut. */
  ties: string[];
  /** The first of the queue without a turn. */
  next: string | null;
}

/**
 * Works a stage out from the ledger, and on the way each stage before it once. Nothing is kept, so a late gift or bonus
 * is carried along the whole chain. Null when the chain has no such stage.
 */
export function stageRun(ledger: GiftLedger, setup: GiaiSetup, state: GiaiState): StageRun | null {
  const stage = setup.stages[state.stage];
  if (!stage) return null;
  const turnsOf = turnsByStage(ledger, state);
  const entrants = entrantsOf(setup, state, turnsOf)(stage);
  const turns = turnsOf(stage);
  const ids = entrants.map(idOf);
  if (stage.kind === 'nghi') {
    return { stage, entrants, queue: [], turns, ranking: [], proposal: ids, ties: [], next: null };
  }
  const queue = currentQueue(state.queue, ids);
  const next = queue.find((id) => !turns.some(({ performer }) => performer === id)) ?? null;
  const ranking = rankStage(stage, stageScores(stage, entrants, turns));
  const teams = new Map(setup.contestants.map(({ id, team }) => [id, team]));
  const teamOf = (id: string) => teams.get(id) ?? '';
  const proposal = advancers(stage, ranking, teamOf);
  return { stage, entrants, queue, turns, ranking, proposal, ties: tiedAtCut(stage, ranking, proposal, teamOf), next };
}

/** The rounds of the run's turns that count. */
export function countedRounds(ledger: GiftLedger, state: GiaiState): LedgerRound[] {
  return turnsIn(ledger, state.sessionId).filter((round) => isOwn(state, round) && !state.voids.includes(round.id));
}

export function contestantOf({ config }: LedgerRound): string {
  return String(config.contestantId);
}

/** What she was called when her turn began: today's list may lack her or name somebody else. Older turns don't tell. */
export function contestantName({ config: { contestantName: name } }: LedgerRound): string | undefined {
  return typeof name === 'string' ? name : undefined;
}

/** Under whose id the ledger books the MC's points in a turn. */
export function pointsIdOf({ config }: LedgerRound): string {
  return typeof config.pointsId === 'string' ? config.pointsId : `giai:${config.contestantId}`;
}

/**
 * The same for a turn that is about to begin: one id a person, through all tournaments of a session. The next one may have
 * given her contestant's id to another, and her another one.
 */
export function newPointsId(ledger: GiftLedger, state: GiaiState, contestantId: string, name: string): string {
  const turns = turnsIn(ledger, state.sessionId);
  // Also within one tournament, once all turns of somebody who has left were undone.
  const own = countedRounds(ledger, state);
  const taken = new Set(own.map(pointsIdOf));
  const before =
    own.find((round) => contestantOf(round) === contestantId) ??
    turns.find((round) => contestantName(round) === name && !taken.has(pointsIdOf(round)));
  if (before) return pointsIdOf(before);
  const pointsId = `giai:${contestantId}`;
  return turns.some((round) => pointsIdOf(round) === pointsId) ? `${pointsId}:${turns.length}` : pointsId;
}

function turnsIn(ledger: GiftLedger, sessionId: string): LedgerRound[] {
  return ledger.sessions.rounds(sessionId).filter(({ mode }) => mode === 'giai');
}

function isOwn({ startedAt, lastRoundBefore }: GiaiState, round: LedgerRound): boolean {
  return lastRoundBefore === undefined ? round.startedAt >= startedAt : round.id > lastRoundBefore;
}

/** Contestants come and go while their stage runs: who is gone is passed over, and who is new comes last. */
function currentQueue(stored: readonly string[], entrants: readonly string[]): string[] {
  const present = new Set(entrants);
  return [...new Set([...stored, ...entrants])].filter((id) => present.has(id));
}

function turnsByStage(ledger: GiftLedger, state: GiaiState): (stage: GiaiStage) => StageTurn[] {
  const rounds = Map.groupBy(countedRounds(ledger, state), ({ config }) => config.stageId);
  const received = ledger.boards.receivedTimelines(state.sessionId);
  return ({ id }) =>
    (rounds.get(id) ?? []).map((round) => {
      const contestant = contestantOf(round);
      const pointsId = pointsIdOf(round);
      const name = contestantName(round) ?? contestant;
      return { ...turnOf(round, contestant, received(round, pointsId)), name, pointsId };
    });
}

/** Walks the published stages before the current one, and answers who comes out of them into a stage. */
function entrantsOf(
  { contestants, stages }: GiaiSetup,
  state: GiaiState,
  turnsOf: (stage: GiaiStage) => Turn[],
): (stage: GiaiStage) => Entrant[] {
  const everyone = contestants.map(idOf);
  const listed = new Set(everyone);
  let advanced = everyone;
  let points = new Map(contestants.map(({ id, seed }) => [id, seed]));
  let hasScores = false;
  const into = (stage: GiaiStage) =>
    (stage.entrants === 'all' ? everyone : advanced).map((id) => ({ id, carried: points.get(id) ?? 0 }));

  for (const stage of stages.slice(0, state.stage)) {
    const result = ownValue(state.results, stage.id);
    // Once scores have decided, an act without any leaves the field as it is.
    if (!result || (stage.kind === 'nghi' && hasScores)) continue;
    if (stage.kind === 'tung') {
      points = new Map(stageScores(stage, into(stage), turnsOf(stage)).map(({ id, score }) => [id, score]));
      hasScores = true;
    }
    advanced = result.advanced.filter((id) => listed.has(id));
  }
  return into;
}

function idOf({ id }: { id: string }): string {
  return id;
}
