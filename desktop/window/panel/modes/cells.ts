import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { type CellReference, STICKER_CELLS } from '../../../../common/live/sticker-board.ts';

/** The Sticker grid as the widget draws it, row by row. */
export function cellsOf({
  stickerCells,
  config,
}: {
  stickerCells: CellReference[] | null;
  config: Pick<RoomLiveConfig, 'roster'>;
}): CellReference[] {
  return stickerCells ?? config.roster.map(({ id }) => `d:${id}` as const);
}

/** Whole rows, and an empty one to move into. */
export function withSpareRow(cells: readonly CellReference[], columns: number): CellReference[] {
  const rows = Math.ceil(Math.max(cells.length, 1) / columns) + 1;
  return Array.from({ length: Math.min(rows * columns, STICKER_CELLS) }, (_, at) => cells[at] ?? '');
}

/** The layout in which a sticker has changed places with whatever was in the cell `at`. */
export function moveSticker(cells: readonly CellReference[], sticker: CellReference, at: number): CellReference[] {
  const from = cells.indexOf(sticker);
  // Who stands beyond the last cell has no place in a layout, and follows it by herself.
  const layout = Array.from({ length: STICKER_CELLS }, (_, place) =>
    place === at ? sticker : (cells[place === from ? at : place] ?? ''),
  );
  return layout.slice(0, layout.findLastIndex(Boolean) + 1);
}

/** As the MC reads it: from "01". */
export function cellNumber(at: number): string {
  return String(at + 1).padStart(2, '0');
}
