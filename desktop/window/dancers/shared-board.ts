/*
 * Draws a shared board as a grid of numbered slots with a foot of buttons below. Unlike a Dancer's
 * list, a tile here stands for a place, whether a track fills it or not. The grid is filled first,
 * then the search decides which of its tiles are hidden.
 */
import { DANCER_LIMITS } from '../../../common/room/dancers.ts';
import type { Dancer } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, paint } from '../kit/elements.ts';
import { boardSlotCount } from '../model/room-board-model.ts';
import { emptyTile } from '../tiles/tile.ts';
import { isFound, trackTile } from './track-tile.ts';

/** Draws a board that all Dancers share: numbered slots, read like text. */
export function drawSharedBoard(panel: HTMLElement, board: Dancer, search: string): void {
  const { name, color } = board;
  const tracks = board.lists.s15;
  const count = boardSlotCount(board);
  const slots = panel.querySelector<HTMLElement>('.slots') ?? el('div', 'slots');
  paint(panel, color);
  panel.ariaLabel = name;
  slots.ariaLabel = tr('Ô nhạc của {0}', [name]);
  // At the limit of tracks per list the foot is made with its button for another slot disabled.
  const isFull = count >= DANCER_LIMITS.tracksPerList;
  drawList(panel, [
    { key: 'slots', from: [], make: () => slots },
    { key: 'foot', from: [isFull], make: () => boardFoot(isFull) },
  ]);
  drawList(
    slots,
    Array.from({ length: count }, (_, slot) => {
      // The count may exceed the tracks: with 3 tracks and 8 slots, slots 3 to 7 find no track and
      // become free slots.
      const track = tracks[slot];
      const make = () => (track ? trackTile(track, board, slot) : freeSlot(slot));
      // The key is the place, not the track's id. A track that moves from slot 2 to slot 5
      // therefore changes what both tiles are made from.
      return { key: String(slot), from: [track, color], make };
    }),
  );
  for (const [slot, tile] of [...slots.children].entries()) {
    const track = tracks[slot];
    // Without a search every slot shows. During one, free slots and tracks without a file are
    // hidden, whatever their label says.
    const isShown = search === '' || Boolean(track?.assetId && isFound(search, board, track));
    if (tile instanceof HTMLElement && tile.hidden === isShown) tile.hidden = !isShown;
  }
}

/**
 * The data counts from 0 and the texts from 1: the fifth slot holds "4" and reads 5.
 */
function freeSlot(slot: number): HTMLElement {
  const tile = emptyTile('+', tr('Bấm hoặc kéo tệp vào ô {0}', [slot + 1]), 'pad');
  tile.dataset.slot = String(slot);
  const button = tile.querySelector('.play');
  if (button) button.ariaLabel = tr('Thêm nhạc vào ô {0}', [slot + 1]);
  return tile;
}

function boardFoot(isFull: boolean): HTMLElement {
  const foot = el('footer', 'slots-foot');
  const button = (text: string, action: string) => {
    const made = btn(tr(text));
    made.dataset.action = action;
    return made;
  };
  const add = button('+ Thêm ô trống', 'add-slot');
  add.disabled = isFull;
  foot.append(
    add,
    button('Thêm nhiều tệp…', 'import-tracks'),
    button('Chỉnh bảng', 'edit-dancer'),
    el('p', 'hint', tr('Bấm hoặc thả tệp vào ô trống · Kéo bài để đổi vị trí · Chuột phải bài để chỉnh sửa')),
  );
  return foot;
}
