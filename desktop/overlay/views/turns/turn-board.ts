import { clamp } from '../../../../common/clamp.ts';
import type { Options } from '../../options.ts';
import { RankBoard } from '../rank-board.ts';

/** The board of the turns that were performed. */
export function turnBoard({ hasHeader }: Options, className: string): RankBoard {
  return new RankBoard({ hasHeader, className, emptyText: 'Chưa có lượt nào' });
}

/** How many rows it shows, by the room's setting. */
export function rowCount(setting: number, usual: number): number {
  return clamp(setting || usual, 3, 50);
}
