import type { SoloView } from '../../../../../common/live/format-views.ts';
import type { SoloSettings } from '../../../../../common/live/game-settings.ts';
import type { ReceivedTimelineEntry } from '../../../ledger/session-boards.ts';
import { turnScore } from '../turn-rules.ts';

/** The levels, and whether they lead to a final target. */
export type Ladder = Pick<SoloSettings, 'submode' | 'stages'>;

/** Where a score stands on the ladder of levels. */
export function progress(
  { submode, stages }: Ladder,
  score: number,
): Pick<SoloView, 'stageIndex' | 'stageName' | 'nextTarget' | 'finalReached'> {
  const stageIndex = stages.findLastIndex(({ target }) => target <= score);
  return {
    stageIndex,
    stageName: stages[stageIndex]?.name ?? null,
    nextTarget: stages[stageIndex + 1]?.target ?? null,
    finalReached: submode === 'stage' && stageIndex === stages.length - 1,
  };
}

/** The final target must be reached within the base time: a bonus that comes later doesn't unlock it. */
export function feverUnlocked(
  { submode, feverEnabled, stages }: SoloSettings,
  events: readonly ReceivedTimelineEntry[],
  baseEnd: number,
): boolean {
  if (submode !== 'stage' || !feverEnabled) return false;
  const { reachedAt } = turnScore(events, stages.at(-1)?.target ?? null);
  return reachedAt !== null && reachedAt <= baseEnd;
}

/** In seconds. `baseEndsAt`: the deadline of a base round that still runs. */
export function feverDuration(
  { feverSec, feverOverflow }: SoloSettings,
  baseEndsAt: number | null,
  now: number,
): number {
  const leftMs = feverOverflow && baseEndsAt !== null ? Math.max(baseEndsAt - now, 0) : 0;
  return feverSec + Math.ceil(leftMs / 1000);
}
