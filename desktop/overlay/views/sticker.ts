/*
 * Draws the sticker board below a round header. Cells for Dancers and gifts are kept by key from
 * draw to draw, and their elements are then arranged in one of three ways: in team blocks, in a
 * plain grid, or in the places the state lays down. Until there is a sticker state, just the
 * header is drawn.
 */
import type { StickerState } from '../../../common/live/overlay-state.ts';
import { el } from '../elements.ts';
import { elementsOf, Parts } from '../parts.ts';
import { createShrinkFit } from '../shrink-fit.ts';
import type { ViewKind } from '../view.ts';
import { createRoundHeader } from './round-header.ts';
import { DancerSticker, GiftSticker } from './sticker-cells.ts';
import { fillGrid } from './sticker-grid.ts';
import { createTeams } from './sticker-teams.ts';

/** The Sticker grid: each Dancer's own gift with her score, and the gifts that order a performance. */
export const sticker: ViewKind = {
  hidesAs: 'sticker',
  create(options) {
    const drawHeader = createRoundHeader({ ...options, isCentred: true });
    const drawBoard = createBoard();
    return {
      draw(state) {
        const { sticker, round } = state;
        // The scores of a round that has ended stand.
        const fadesAfterMs = sticker && round?.endedAt === null ? sticker.decaySec * 1000 : 0;
        return [...drawHeader(state), ...(sticker ? drawBoard(sticker, fadesAfterMs) : [])];
      },
      fit: createShrinkFit(options.scale),
    };
  },
};

function createBoard(): (state: StickerState, fadesAfterMs: number) => HTMLElement[] {
  // Dancers and gifts are kept in separate Parts, each with its own idea of a first drawing.
  const dancers = new Parts((isInFirstDrawing) => new DancerSticker(isInFirstDrawing));
  const gifts = new Parts((isInFirstDrawing) => new GiftSticker(isInFirstDrawing));
  const gaps: HTMLElement[] = [];
  const grid = el('div', 'grid');
  const drawTeams = createTeams();

  return ({ tiles, plays, cells, teams, columns }, fadesAfterMs) => {
    // The 0 keeps the result finite when there are no tiles. Dancers who tie for the highest score
    // all count as best.
    const best = Math.max(0, ...tiles.map(({ score }) => score));
    // The prefixes 'd:' and 'g:' keep a Dancer and a gift with the same id apart once both are in
    // one map. The cells and the teams look elements up by these keys, so they must not change on
    // one side alone.
    const dancerCells = dancers.show(
      tiles.map((tile) => [`d:${tile.id}`, { ...tile, isBest: tile.score === best, fadesAfterMs }]),
    );
    const giftCells = gifts.show(plays.map((gift) => [`g:${gift.giftId}`, gift]));
    if (teams) return drawTeams(teams, dancerCells, elementsOf(giftCells));

    const found = new Map<string, { element: HTMLElement }>([...dancerCells, ...giftCells]);
    if (!cells) {
      fillGrid(grid, elementsOf(found), columns);
      return [grid];
    }
    // Columns at the end that are empty in every row are left out, so that the grid stays in the middle.
    const width = Math.max(1, columns);
    // With 4 columns and cells a, null, null, null, b, c, null, null, the last filled column is
    // the second, so used is 2 and a, gap, b, c remain. If all cells are null it is 0 and nothing
    // is shown.
    const used = Math.max(0, ...cells.map((cell, index) => (cell === null ? 0 : (index % width) + 1)));
    const shown = cells
      .map((cell, index) => {
        // One gap for each place, kept between draws, since an element can't stand in two places
        // at once.
        gaps[index] ??= el('div', 'sticker gap');
        // A key that matches no tile or gift also gets a gap, so the cells after it keep their
        // places.
        return found.get(cell ?? '')?.element ?? gaps[index];
      })
      .filter((_, index) => index % width < used);
    fillGrid(grid, shown, used);
    return [grid];
  };
}
