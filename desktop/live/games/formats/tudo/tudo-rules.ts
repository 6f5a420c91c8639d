import type { TudoRankRow } from '../../../../../common/live/format-views.ts';
import type { TudoSettings } from '../../../../../common/live/game-settings.ts';
import { entryOf } from '../../../entry-of.ts';
import { compareIds, tidy } from '../../../ledger/boards.ts';
import type { Turn } from '../turn-rules.ts';

type Row = Pick<TudoRankRow, 'id' | 'score' | 'total' | 'best' | 'turns'>;

/** A row for every Dancer who has had a turn, best first. Of equal scores the one that was made earlier is ahead. */
export function ranking(turns: readonly Turn[], how: TudoSettings['rank']): Row[] {
  const sums = new Map<string, Omit<Row, 'score'> & { at: number; bestAt: number }>();
  for (const { performer: id, total, startedAt, endedAt } of turns) {
    const at = endedAt ?? startedAt;
    const sum = entryOf(sums, id, () => ({ id, total: 0, best: total, turns: 0, at, bestAt: at }));
    sum.turns += 1;
    sum.total = tidy(sum.total + total);
    sum.at = Math.max(sum.at, at);
    if (total > sum.best) Object.assign(sum, { best: total, bestAt: at });
  }
  const [score, madeAt] = how === 'best' ? (['best', 'bestAt'] as const) : (['total', 'at'] as const);
  return [...sums.values()]
    .sort((a, b) => b[score] - a[score] || a[madeAt] - b[madeAt] || compareIds(a.id, b.id))
    .map((sum) => ({ id: sum.id, score: sum[score], total: sum.total, best: sum.best, turns: sum.turns }));
}

/** Goes on from the latest performer who is still in the order. After its last one, or without any, it begins again. */
export function nextInOrder(order: readonly string[], turns: readonly Pick<Turn, 'performer'>[]): string | null {
  const latest = turns.map(({ performer }) => order.indexOf(performer)).findLast((place) => place >= 0) ?? -1;
  return order[latest + 1] ?? order[0] ?? null;
}
