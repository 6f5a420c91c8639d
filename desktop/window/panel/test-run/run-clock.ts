import type { ReplaySpeed, TestRunStatus } from '../../../../common/live/test-run.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { formatTime, hms, num } from '../../kit/format.ts';

/** A status that lags by less than this has only been overtaken by another. */
const RESTART_MS = 1000;

/** The time of a test run. It goes on between two statuses, and doesn't step back when they come out of order. */
export class RunClock {
  #run: TestRunStatus | undefined;
  #heardAt = 0;
  #highestMs = 0;

  read(run: TestRunStatus, now: number): number {
    const { elapsedMs, durationMs } = run.progress;
    const before = this.#run;
    if (run !== before) {
      const isSameRun = before?.startedAt === run.startedAt && before.roomId === run.roomId;
      if (!isSameRun || elapsedMs < before.progress.elapsedMs - RESTART_MS) this.#highestMs = 0;
      this.#run = run;
      this.#heardAt = now;
    }
    const reckoned = Math.min(elapsedMs + (now - this.#heardAt) * rateOf(run), durationMs || Number.POSITIVE_INFINITY);
    this.#highestMs = Math.max(this.#highestMs, reckoned);
    return this.#highestMs;
  }
}

/** How fast a run's time goes by itself. */
export function rateOf({ paused, speed }: TestRunStatus): number {
  return paused || speed === 'instant' ? 0 : (speed ?? 1);
}

/** "05:07", and "1:05:07" from one hour on. */
export function span(durationMs: number): string {
  return durationMs < 3_600_000 ? formatTime(Math.max(durationMs, 0) / 1000) : hms(durationMs).replace(/^0/, '');
}

export function speedLabel(speed: ReplaySpeed): string {
  return speed === 'instant' ? tr('Tức thì') : `${speed}×`;
}

export function runText(run: TestRunStatus, elapsedMs: number, isElsewhere: boolean): string {
  const { durationMs } = run.progress;
  const time = durationMs > 0 ? `${span(elapsedMs)} / ${span(durationMs)}` : span(elapsedMs);
  const parts = run.kind === 'replay' ? replayParts(run) : simParts(run);
  return [...parts, ...(run.paused ? [tr('Paused')] : [])].join(' · ');

  function replayParts({ label, progress: { speed, gifts, totalGifts } }: TestRunStatus & { kind: 'replay' }) {
    return [
      isElsewhere ? tr('Phòng khác đang phát lại {0}', [label]) : tr('Đang phát lại {0}', [label]),
      speedLabel(speed),
      time,
      totalGifts > 0 ? tr('{0}/{1} quà', [num(gifts), num(totalGifts)]) : tr('{0} quà', [num(gifts)]),
    ];
  }

  function simParts({ progress: { giftsPerMin, sentGifts } }: TestRunStatus & { kind: 'sim' }) {
    return [
      isElsewhere ? tr('Phòng khác đang giả lập') : tr('Đang giả lập'),
      tr('{0} quà/phút', [num(giftsPerMin)]),
      time,
      tr('{0} quà', [num(sentGifts)]),
    ];
  }
}

/** How much of a run is done, from 0 to 1; null for one that goes on until it is stopped. */
export function runShare(run: TestRunStatus, elapsedMs: number): number | null {
  if (run.progress.durationMs > 0) return elapsedMs / run.progress.durationMs;
  return run.kind === 'replay' && run.progress.total > 0 ? run.progress.index / run.progress.total : null;
}
