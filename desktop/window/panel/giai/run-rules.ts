import type { GiaiSetup } from '../../../../common/live/game-settings.ts';
import type { GiaiView } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { dotted } from '../../kit/format.ts';

type Queue = readonly Pick<GiaiView['queue'][number], 'id' | 'done'>[];

/** Whether it can be started. */
export function isComplete({ contestants, stages }: GiaiSetup): boolean {
  return stages.length > 0 && (contestants.length > 0 || stages.every(({ kind }) => kind === 'nghi'));
}

/** The order in which she is the first of those who wait. All others keep theirs. */
export function upNext(queue: Queue, id: string): string[] {
  const others = queue.filter((entry) => entry.id !== id);
  const firstWaiting = others.findIndex(({ done }) => !done);
  return others.map((entry) => entry.id).toSpliced(firstWaiting < 0 ? others.length : firstWaiting, 0, id);
}

/** How far the stage has come. She who is on stage has neither finished nor is she waiting. */
export function queueTitle(queue: Queue, onStageId: string | undefined, turnSec: number): string {
  const finished = queue.filter(({ id, done }) => done && id !== onStageId).length;
  const waiting = queue.filter(({ done }) => !done).length;
  const left = turnSec
    ? tr('còn {0} lượt, khoảng {1} phút', [waiting, Math.ceil((waiting * turnSec) / 60)])
    : tr('còn {0} lượt', [waiting]);
  return dotted(tr('Thứ tự lên sân · {0}/{1} đã thi', [finished, queue.length]), waiting > 0 && left);
}

/** Who goes on if the MC publishes now: the stage's proposal until she changes a tick, from then on her own choice. */
export class Review {
  #stageId: string | undefined;
  #chosen: Set<string> | null = null;

  /** Her choice ends with the review it was made in. */
  follow(view: Pick<GiaiView, 'phase' | 'stage'> | null): void {
    const stageId = view?.phase === 'review' ? view.stage?.id : undefined;
    if (stageId !== this.#stageId) this.#chosen = null;
    this.#stageId = stageId;
  }

  /** In the order of the ranking. */
  ticked({ ranking, stage }: GiaiView): string[] {
    // Where nobody is sent home the view marks no row.
    const isTicked = (id: string, going: boolean) => this.#chosen?.has(id) ?? (going || stage?.advance === 'all');
    return ranking.filter(({ id, going }) => isTicked(id, going)).map(({ id }) => id);
  }

  tick(view: GiaiView, id: string, goesOn: boolean): void {
    this.#chosen = new Set(this.ticked(view));
    if (goesOn) this.#chosen.add(id);
    else this.#chosen.delete(id);
  }
}
