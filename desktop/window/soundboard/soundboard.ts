/*
 * Ties the pad board to the desk: board events become plays, edits and room saves, and the open
 * room is drawn back onto the board. The category is remembered as an id and looked up in the room
 * whenever it is needed, so it may name one that no longer exists. `show` changes the id and
 * redraws, `follow` marks the pad that is playing, and `leave` clears what shouldn't outlast a
 * visit to the board.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import { byId } from '../../../common/page/by-id.ts';
import type { Category, Room } from '../../../common/room/room.ts';
import type { Area, Desk } from '../desk.ts';
import type { Dialog } from '../kit/dialog.ts';
import { createWatch } from '../kit/watch.ts';
import { freeSlot, movePad } from '../model/pad-layout.ts';
import type { PlayPad } from '../playback/pad-player.ts';
import type { Transport } from '../playback/transport.ts';
import { createTileMarker } from '../tiles/tile.ts';
import { openCategoryDialog } from './category-dialog.ts';
import { PadBoard } from './pad-board.ts';
import type { PadEditing } from './pad-editing.ts';
import { raiseOldLevels } from './room-levels.ts';

/** The board of the room's pads, one category at a time. */
export class Soundboard implements Area {
  readonly #desk: Desk;
  readonly #transport: Transport;
  readonly #playPad: PlayPad;
  readonly #board: PadBoard;
  readonly #mark = createTileMarker(byId('pad-board'));
  readonly #isOtherRoom = createWatch();
  readonly #isOtherLayout = createWatch();
  /**
   * Needn't exist in a room: `#category` falls back to the first one.
   */
  #categoryId = 'default';
  #dialog: Dialog | undefined;

  constructor(
    desk: Desk,
    { transport, playPad, editing }: { transport: Transport; playPad: PlayPad; editing: PadEditing },
  ) {
    this.#desk = desk;
    this.#transport = transport;
    this.#playPad = playPad;
    const { act, state, saveRoom } = desk;
    // Worked out at the time of the event, so the slot belongs to the category that is showing
    // then.
    const place = (slot: number) => ({ categoryId: this.shownCategory(), slot });
    this.#board = new PadBoard(byId('pad-board'), {
      onPlay: (padId) => act(() => playPad(padId)),
      onEdit: (slot) => editing.edit(place(slot)),
      onMenu: (event, slot) => editing.openMenu(event, place(slot)),
      onImport: (slot, files) => editing.import(place(slot), { files }),
      onMove: (padId, slot) =>
        act(() => saveRoom((room) => ({ pads: movePad(room, padId, this.shownCategory(), slot).pads }))),
      onMoveToCategory: (padId, categoryId) => act(() => this.#moveToCategory(padId, categoryId)),
      onAddSlot: () => act(() => saveRoom(({ categories }) => ({ categories: this.#withMoreSlots(categories) }))),
      onCategory: (categoryId) => this.show(categoryId),
      onEditCategory: (categoryId) =>
        this.#openCategory(state.openRoom()?.categories.find(({ id }) => id === categoryId)),
      onAddCategory: () => this.#openCategory(undefined),
    });
  }

  /** The category open on the board. */
  shownCategory(): string {
    // With no room, or one without categories, the remembered id is returned as it stands.
    return this.#category(this.#desk.state.openRoom())?.id ?? this.#categoryId;
  }

  /** Brings up a category. */
  show(categoryId: string): void {
    this.#categoryId = categoryId;
    this.draw(this.#desk.state.openRoom());
  }

  draw(room: ShownRoom | undefined): void {
    // The category id is watched along with the room's data, so that `show` redraws even if the
    // room is the same.
    if (this.#isOtherLayout(room?.pads, room?.categories, this.#categoryId)) {
      this.#board.draw(room, this.#category(room));
      this.follow();
    }
    // The watch comes first in the condition, so that it is also told when no room is open. With
    // `room` first, `&&` would skip that call.
    if (this.#isOtherRoom(room?.id) && room) void this.#desk.act(() => raiseOldLevels(this.#desk, room));
  }

  /**
   * The default status serves `draw`, which has none to pass.
   */
  follow({ effectState } = this.#desk.engine.status): void {
    this.#mark(this.#transport.effect?.padId, effectState);
  }

  search(text: string): void {
    this.#board.search(text);
  }

  /**
   * The chosen category is kept, so the board comes back to it.
   */
  leave(): void {
    this.#dialog?.close();
    this.#board.forgetDrag();
    this.search('');
  }

  /** Plays any pad of the room, those of the gifts dock included. */
  playerOf(id: string): (() => unknown) | undefined {
    const isPad = this.#desk.state.openRoom()?.pads.some((pad) => pad.id === id);
    // The id is checked now, but the pad is played when the returned function is called.
    // `undefined` tells the caller that the id is no pad of the open room.
    return isPad ? () => this.#playPad(id) : undefined;
  }

  #category(room: Room | undefined): Category | undefined {
    // Covers a deleted category and a newly opened room that lacks the id. The result is
    // `undefined` if there is no room or it has no categories.
    return room?.categories.find(({ id }) => id === this.#categoryId) ?? room?.categories[0];
  }

  /**
   * Sets no upper limit itself: the board disables its button once the category has `MAX_SLOTS`.
   */
  #withMoreSlots(categories: readonly Category[]): Category[] {
    const shown = this.shownCategory();
    return categories.map((category) =>
      category.id === shown ? { ...category, slots: category.slots + 1 } : category,
    );
  }

  async #moveToCategory(padId: string, categoryId: string): Promise<void> {
    await this.#desk.saveRoom((room) => {
      const category = room.categories.find(({ id }) => id === categoryId);
      // The pad itself is left out, so that its own slot counts as free if it is dropped on the
      // category it is already in.
      const others = room.pads.filter(({ id }) => id !== padId);
      const free = category && freeSlot(category, others);
      // Compared with `undefined` because slot 0 is a valid answer. A category that is gone ends
      // here too, with the same message as a full one.
      if (free === undefined) throw new Error('Danh mục này đã đầy.');
      return { pads: movePad(room, padId, categoryId, free).pads };
    });
    // Reached after a successful save alone. When the move fails, the board stays on the category
    // it was showing.
    this.show(categoryId);
  }

  #openCategory(category: Category | undefined): void {
    void this.#desk.act(() => {
      // Kept so that `leave` can close the dialog along with the board.
      this.#dialog = openCategoryDialog(this.#desk, category, (categoryId) => this.show(categoryId));
    });
  }
}
