import type { GiaiStage } from '../../../../../common/live/game-settings.ts';
import { tidy } from '../../../ledger/boards.ts';
import { seeded } from '../../../sources/seeded-random.ts';
import type { Turn } from '../turn-rules.ts';

// The arithmetic of one stage of a tournament.

/** Who comes into a stage, in the order in which it receives them, with the points that she brings along. */
export interface Entrant {
  id: string;
  carried: number;
}

export interface StageScore {
  id: string;
  score: number;
  turns: number;
  /** When the turn that counts ended; null without one, and while it runs. */
  at: number | null;
}

/** Who goes on stage first. */
export function stageOrder({ order }: GiaiStage, entrants: readonly Entrant[], seed: number): string[] {
  const sign = order === 'low-first' ? 1 : order === 'high-first' ? -1 : 0;
  const ids = entrants.toSorted((a, b) => sign * (a.carried - b.carried)).map(({ id }) => id);
  return order === 'random' ? shuffle(ids, seed) : ids;
}

/** In the order of the entrants. The turns are the stage's, oldest first. */
export function stageScores(stage: GiaiStage, entrants: readonly Entrant[], turns: readonly Turn[]): StageScore[] {
  const byPerformer = Map.groupBy(turns, ({ performer }) => performer);
  const percent = { reset: 0, carry: 100, part: stage.part }[stage.start];
  const counting = (kept: Turn, later: Turn) => (stage.retake === 'best' && later.total <= kept.total ? kept : later);
  return entrants.map(({ id, carried }) => {
    const own = byPerformer.get(id);
    const { total = 0, endedAt: at = null } = own?.reduce(counting) ?? {};
    return { id, score: tidy((carried * percent) / 100 + total), turns: own?.length ?? 0, at };
  });
}

/** Best first; no two share a place. */
export function rankStage({ tie }: GiaiStage, scores: readonly StageScore[]): StageScore[] {
  const madeAt = ({ at }: StageScore) => (tie === 'first' ? (at ?? Number.MAX_SAFE_INTEGER) : 0);
  return scores.toSorted((a, b) => b.score - a.score || madeAt(a) - madeAt(b));
}

/** Who goes on by the stage's rule, in the order of the ranking. Those without a team are one team. */
export function advancers(stage: GiaiStage, ranking: readonly StageScore[], teamOf: (id: string) => string): string[] {
  const teams = new Map<string, number>();
  const goesOn = ({ id, score }: StageScore, index: number) => {
    switch (stage.advance) {
      case 'all':
        return true;
      case 'min':
        return score >= stage.min;
      case 'top':
        return index < stage.n;
      case 'top-team': {
        const ahead = teams.get(teamOf(id)) ?? 0;
        teams.set(teamOf(id), ahead + 1);
        return ahead < stage.n;
      }
    }
  };
  return ranking.filter(goesOn).map(({ id }) => id);
}

/** All who are level with the last one in, when some of them are out: the MC has to decide. Each team has a cut of its own. */
export function tiedAtCut(
  { advance }: GiaiStage,
  ranking: readonly StageScore[],
  going: readonly string[],
  teamOf: (id: string) => string,
): string[] {
  const isIn = ({ id }: StageScore) => going.includes(id);
  const rivals = Map.groupBy(ranking, ({ id }) => (advance === 'top-team' ? teamOf(id) : ''));
  return [...rivals.values()].flatMap((ranked) => {
    const cut = ranked.findLast(isIn)?.score;
    const level = ranked.filter(({ score }) => score === cut);
    return level.every(isIn) ? [] : level.map(({ id }) => id);
  });
}

/** The same seed gives the same order, also after a restart. */
function shuffle(ids: readonly string[], seed: number): string[] {
  const random = seeded(seed);
  const list = [...ids];
  for (let last = list.length - 1; last > 0; last--) {
    const drawn = Math.floor(random() * (last + 1));
    [list[last], list[drawn]] = [list[drawn] as string, list[last] as string];
  }
  return list;
}
