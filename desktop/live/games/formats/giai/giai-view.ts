/*
 * Turns the saved tournament state, the room's settings and the current stage's run into the view
 * that viewers and the MC are shown. Parts that need no current stage are built first, so a view
 * remains possible when that stage has gone from the settings. A published result takes the place
 * of the proposal and settles the order of the ranking. Each person is filled in through one
 * shared lookup, which falls back on the names kept in the turns.
 */
import type { GiaiStage } from '../../../../../common/live/game-settings.ts';
import type { GiaiPerson, GiaiStageView, GiaiView } from '../../../../../common/live/giai.ts';
import type { RoomLiveConfig } from '../../../../../common/live/live-config.ts';
import { DANCER_COLOR } from '../../../config/settings/people.ts';
import { entryOf } from '../../../entry-of.ts';
import { ownValue } from '../../../ledger/rules.ts';
import type { FormatParts } from '../format-parts.ts';
import { type Turn, turnView } from '../turn-rules.ts';
import type { GiaiState } from './giai-state.ts';
import type { StageRun } from './stage-chain.ts';
import { rankStage, type StageScore, stageScores } from './stage-rules.ts';

const LOG_LINES = 40;

export function viewOf(parts: FormatParts, config: RoomLiveConfig, state: GiaiState, run: StageRun | null): GiaiView {
  const { name, rows, showScores, cut, stages } = config.giai;
  const { phase, scene, results } = state;
  const whole = {
    name,
    phase,
    scene,
    rows,
    showScores,
    cutLine: cut,
    stages: stages.map(({ id, name, kind }, index) => ({
      id,
      name,
      kind,
      done: Object.hasOwn(results, id),
      now: index === state.stage,
    })),
    log: state.log.slice(-LOG_LINES),
  };
  // The run is null when the chain has no stage at the state's place, for instance after the MC
  // replaced four stages with one while the fourth was current. The phase, log and stage list are
  // still shown then.
  if (!run) {
    return {
      ...whole,
      stage: null,
      turn: null,
      next: null,
      queue: [],
      ranking: [],
      going: 0,
      ties: [],
      advanced: null,
    };
  }

  const { stage, entrants, queue, turns, proposal, ties, next } = run;
  const person = people(parts, config, new Map(turns.map(({ performer, name }) => [performer, name])));
  const present = new Set(config.giai.contestants.map(({ id }) => id));
  // Undefined until the stage has a result, and an empty list when those announced have all left
  // the contestants. The two differ below: only undefined falls back on the proposal.
  const published = ownValue(results, stage.id)?.advanced.filter((id) => present.has(id));
  const ranking = published ? asPublished(run.ranking, published) : run.ranking;
  const chosen = published ?? proposal;
  // With `all` and three ranked, three chosen means that going on sets nobody apart, so no row is
  // marked. If the MC chose one of the three, that one is marked.
  const sendsNobodyHome = stage.advance === 'all' && chosen.length >= ranking.length;
  const going = stage.kind === 'nghi' || sendsNobodyHome ? [] : chosen;
  const goingIds = new Set(going);
  const performed = new Set(turns.map(({ performer }) => performer));
  // The round id stays after a turn ends, so its result remains on view between turns. An undone
  // round is no longer among the turns, which makes this undefined.
  const turn = turns.find(({ roundId }) => roundId === state.roundId);
  // Ranks the stage again from just the turns handed in, so `turnView` can ask how the board stood
  // with fewer of them.
  const board = (counted: readonly Turn[]) => rankStage(stage, stageScores(stage, entrants, counted));
  return {
    ...whole,
    stage: stageView(stage, state.stage, stages.length),
    turn: turn ? { ...turnView(turn, turns, board), of: queue.length, contestant: person(turn.performer) } : null,
    next: phase === 'turn' || next === null ? null : person(next),
    queue: queue.map((id) => ({ ...person(id), done: performed.has(id) })),
    ranking: ranking.map(({ id, score, turns }, index) => ({
      ...person(id),
      place: index + 1,
      score,
      turns,
      now: phase === 'turn' && id === state.current,
      going: goingIds.has(id),
    })),
    going: going.length,
    ties: published ? [] : ties,
    advanced: published?.map(person) ?? null,
  };
}

/** What was announced stands: those who go on are ahead, in the order in which viewers saw them. */
function asPublished(ranking: readonly StageScore[], published: readonly string[]): StageScore[] {
  const rows = new Map(ranking.map((row) => [row.id, row]));
  // Published [A, B] over a ranking of A, C, B gives A, B, C: the set keeps the first place of
  // each id, and an id without a row drops out.
  return [...new Set([...published, ...rows.keys()])].flatMap((id) => rows.get(id) ?? []);
}

function stageView(stage: GiaiStage, index: number, count: number): GiaiStageView {
  const { id, name, kind, turnSec, advance, n, min } = stage;
  const title = stage.title || name.toUpperCase();
  return {
    index,
    count,
    id,
    name,
    kind,
    title,
    turnSec,
    target: stage.targetOn ? stage.target : null,
    advance,
    n,
    min,
  };
}

/**
 * She stands in several lists of a view, and her picture is looked for once. `performed`: the names of those who have had
 * a turn, also when they have left the list.
 */
function people(
  { avatars, idols }: FormatParts,
  config: RoomLiveConfig,
  performed: ReadonlyMap<string, string>,
): (id: string) => GiaiPerson {
  const contestants = new Map(config.giai.contestants.map((contestant) => [contestant.id, contestant]));
  const known = new Map<string, GiaiPerson>();
  // Someone who has left the list gets the defaults, with the name from her turn or, failing that,
  // her id.
  return (id) =>
    entryOf(known, id, () => {
      const {
        name = performed.get(id) ?? id,
        code = '',
        team = '',
        color = DANCER_COLOR,
        dancerId = null,
        photo,
      } = contestants.get(id) ?? {};
      // Her own photo comes first, then the dancer's picture. If neither gives one, the view has
      // no `avatar` key at all.
      const avatar = (photo && avatars.avatarUrl('u', photo)) || (dancerId && idols.dancerAvatar(config, dancerId));
      return { id, name, code, team, color, dancerId, ...(avatar && { avatar }) };
    });
}
