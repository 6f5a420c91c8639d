/*
 * Draws the pads of the gifts category as a strip of tiles with a row of tools above it. Handlers
 * read the slot or the pad id back from a tile's data attributes and pass the work to `playPad`,
 * `editing` or `saveRoom`; nothing on the grid is changed by hand. `draw` puts the room on the
 * grid when its pads or categories are others than before, and then calls `follow`, which marks
 * the tile of the effect that is playing.
 */
import type { Pad, Room } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import { type Dialog, dialog } from '../kit/dialog.ts';
import { drawList } from '../kit/draw-list.ts';
import { carriesFiles, droppedFiles, listenToDrops } from '../kit/drops.ts';
import { btn, el, icon } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { addGiftColumn, giftSlotCount, isGiftPad, moveGiftSlot } from '../model/gift-board-model.ts';
import { MAX_SLOTS } from '../model/pad-layout.ts';
import type { PlayPad } from '../playback/pad-player.ts';
import type { Transport } from '../playback/transport.ts';
import { createTileMarker, emptyTile, listenToTiles, soundTile } from '../tiles/tile.ts';
import type { PadEditing } from './pad-editing.ts';

/**
 * A type of the dock's own: while a drag hovers, the browser shows its types but not its data, so
 * the type alone has to tell a gift pad from other drags.
 */
const DRAG_TYPE = 'application/x-tolvrin-gift';

/** The room's effects for gifts: two rows of pads that grow to the right. The Dancer board shows `root` at its foot. */
export interface GiftDock extends Area {
  readonly root: HTMLElement;
}

export function createGiftDock(
  { state, engine, act, saveRoom }: Desk,
  {
    transport,
    playPad,
    editing,
    reveal,
  }: {
    transport: Transport;
    playPad: PlayPad;
    editing: PadEditing;
    /** Brings up the board that holds the dock. */
    reveal: () => void;
  },
): GiftDock {
  const root = el('section', 'dock');
  const tools = el('div', 'dock-tools');
  const grid = el('div', 'pads');
  const isOtherDock = createWatch();
  const mark = createTileMarker(grid);
  let help: Dialog | undefined;
  root.ariaLabel = tr('Hiệu ứng quà tặng');
  tools.ariaLabel = tr('Tiện ích hiệu ứng quà tặng');
  grid.ariaLabel = tr('Hai hàng hiệu ứng quà tặng; cuộn ngang để xem thêm');
  // Makes the strip focusable, so that it can be scrolled from the keyboard.
  grid.tabIndex = 0;

  // Makes a button that does nothing while the room is locked, and otherwise brings up the board
  // before it runs its work inside `act`. The help button is made with plain `btn` instead, so it
  // also works in a locked room.
  const tool = (text: string, className: string, title: string, run: () => unknown) => {
    const button = btn(tr(text), className, () => {
      if (state.roomLocked()) return;
      reveal();
      void act(run);
    });
    button.title = tr(title);
    return button;
  };
  const addColumn = tool('+ Cột', '', 'Thêm hai ô hiệu ứng ở cột bên phải', () =>
    saveRoom((room) => ({ categories: addGiftColumn(room).categories })),
  );
  // The first tool has no work of its own: its click is there for the `reveal` that `tool` does.
  // The import tool starts at slot 0 and runs as a batch, so it looks for free slots and doesn't
  // ask to replace a sound.
  tools.append(
    tool('Hiệu ứng quà tặng', 'quiet title', 'Hiện hai hàng hiệu ứng quà tặng', () => {}),
    tool('Thêm nhạc…', 'wide', 'Chọn nhiều tệp để thêm hiệu ứng vào các ô trống', () =>
      editing.import(placeOf(0), { batch: true }),
    ),
    addColumn,
    btn(tr('? Cách dùng'), 'quiet help', () => {
      help = openHelp();
    }),
  );
  root.append(tools, grid);

  // A tile with a pad id plays. One without is a free slot, and the same click starts an import
  // there.
  listenToTiles(grid, {
    onPlay: (tile) => {
      const { id } = tile.dataset;
      if (id) void act(() => playPad(id));
      else editing.import(placeOf(slotOf(tile)));
    },
    onEdit: (tile) => editing.edit(placeOf(slotOf(tile))),
    onMenu: (tile, event) => editing.openMenu(event, placeOf(slotOf(tile))),
  });
  grid.addEventListener('dragstart', (event) => {
    const id = event.target instanceof HTMLElement ? event.target.dataset.id : undefined;
    if (!id || !event.dataTransfer) return;
    // The room's id travels with the pad's, so that `readDrag` can turn down a drop made after
    // another room was opened.
    event.dataTransfer.setData(DRAG_TYPE, JSON.stringify({ roomId: state.selectedRoomId, id }));
    event.dataTransfer.effectAllowed = 'move';
  });
  listenToDrops(grid, {
    // Gives the tile under the pointer for files and gift pads, and null for other drags, such as
    // a pad of the main board, which carries plain text.
    placeOf: (event, target) =>
      carriesFiles(event) || event.dataTransfer?.types.includes(DRAG_TYPE)
        ? target.closest<HTMLElement>('.tile')
        : null,
    onDrop: (tile, event) => {
      // Files come first, since they go to an import and have no pad id to read.
      if (carriesFiles(event)) {
        editing.import(placeOf(slotOf(tile)), { files: droppedFiles(event) });
        return;
      }
      const padId = readDrag(event.dataTransfer?.getData(DRAG_TYPE) ?? '', state.openRoom());
      // The move is worked out inside the save callback, from the room handed to it, not from the
      // one that was drawn when the drag began.
      if (padId) void act(() => saveRoom((room) => movedTo(room, padId, slotOf(tile))));
    },
  });

  function draw(room: Room | undefined): void {
    root.hidden = !room;
    // Stands before the watch, so that hiding the dock and closing the help don't depend on
    // whether the pads changed.
    if (!room) help?.close();
    if (!isOtherDock(room?.pads, room?.categories)) return;
    // Without a room the `Map` is given `undefined`, which makes an empty one.
    const bySlot = new Map(room?.pads.filter(isGiftPad).map((pad) => [pad.slot, pad]));
    const count = room ? giftSlotCount(room) : 0;
    grid.hidden = count === 0;
    addColumn.disabled = count >= MAX_SLOTS;
    drawList(
      grid,
      Array.from({ length: count }, (_, slot) => {
        const pad = bySlot.get(slot);
        // Keyed by slot, since a free slot has no pad id to go by. The pad is named in `from`
        // because the tile is made out of it.
        return { key: String(slot), from: [pad], make: () => dockTile(slot, pad) };
      }),
    );
    // Tiles may just have been made anew without the playing mark, so it is set again.
    follow();
  }

  // Called without a status, as `draw` does, it takes the engine's latest one.
  function follow({ effectState } = engine.status): void {
    mark(transport.effect?.padId, effectState);
  }

  return { root, draw, follow };
}

function placeOf(slot: number): { categoryId: string; slot: number } {
  return { categoryId: GIFT_CATEGORY_ID, slot };
}

/**
 * Relies on `dockTile` having written the slot on the tile. Without it the result would be `NaN`.
 */
function slotOf(tile: HTMLElement): number {
  return Number(tile.dataset.slot);
}

/**
 * Passes on the two parts that a move may change, so that the save carries nothing else of the
 * room.
 */
function movedTo(room: Room, padId: string, slot: number): Pick<Room, 'categories' | 'pads'> {
  const { categories, pads } = moveGiftSlot(room, padId, slot);
  return { categories, pads };
}

/** The pad of a drag that began in the same room. */
function readDrag(data: string, room: Room | undefined): string | undefined {
  // Text that isn't JSON makes `parse` throw, and so does taking fields from a JSON `null`. Both
  // end as `undefined`, and the drop is then ignored.
  try {
    const { roomId, id }: { roomId?: unknown; id?: unknown } = JSON.parse(data);
    return room && roomId === room.id && typeof id === 'string' ? id : undefined;
  } catch {
    return undefined;
  }
}

/**
 * A pad without a sound is drawn like a free slot, which matches `fillingPad`. The drag and the
 * label of the edit button are set up for pads with a sound alone.
 */
function dockTile(slot: number, pad: Pad | undefined): HTMLElement {
  const tile = pad?.assetId
    ? soundTile({
        id: pad.id,
        label: pad.label,
        shortcut: pad.shortcut,
        color: pad.color,
        playName: tr('Phát hiệu ứng · {0}', [pad.label]),
        editName: tr('Đổi tên, màu và chỉnh hiệu ứng'),
        className: 'pad',
      })
    : emptyTile('', tr('Bấm hoặc thả tệp để thêm hiệu ứng'), 'pad');
  if (pad?.assetId) {
    tile.draggable = true;
    const more = tile.querySelector('.more');
    if (more) more.ariaLabel = tr('Chỉnh hiệu ứng {0}', [pad.label]);
  } else {
    const add = tile.querySelector('.play');
    add?.append(icon('plus'));
    // Slots count from 0 in the data and from 1 for the MC: slot 4 is read out as 5.
    if (add) add.ariaLabel = tr('Thêm hiệu ứng vào ô {0}', [slot + 1]);
  }
  tile.dataset.slot = String(slot);
  return tile;
}

/**
 * Builds a new dialog at each call. The caller keeps the result so that `draw` can close it when
 * the room goes away.
 */
function openHelp(): Dialog {
  const help = dialog(tr('Bảng nhạc và hiệu ứng'));
  const paragraphs = [
    'Bấm hiệu ứng quà tặng sẽ dừng bài Dancer đang phát. Bấm lại nhạc Dancer khi muốn tiếp tục.',
    'Bấm ô trống hoặc thả tệp vào ô để thêm hiệu ứng. “Thêm nhạc…” chọn nhiều tệp; “+ Cột” thêm hai ô bên phải. Cuộn ngang để xem thêm. Chuột phải hoặc bấm ⋯ để đổi tên, màu và chỉnh bài.',
    'Nhạc Dancer: kéo tệp vào tên Dancer để thêm bài. Phím tắt: giữ chữ cái, gõ số rồi thả chữ cái; ví dụ giữ S, bấm 3 rồi thả S. Bật công tắc Phím tắt ở thanh dưới.',
  ];
  help.body.append(...paragraphs.map((text) => el('p', '', tr(text))));
  help.footer.append(btn(tr('Đóng hướng dẫn'), '', () => help.close()));
  help.open();
  return help;
}
