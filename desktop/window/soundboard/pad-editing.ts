/*
 * Carries out what the MC does to a place, which is one slot of one category, for the board and
 * the gifts dock alike. Menu entries lead back to `import` and `edit`, or to the two private
 * methods, which save the room first and silence the pad afterwards. The gifts category is told
 * apart by its id: it may have to be created before editing, and its slots can be deleted, not
 * just emptied.
 */
import type { Pad } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import type { TrackEditorTarget } from '../editor/target.ts';
import { confirmDialog } from '../kit/dialog.ts';
import { openMenu } from '../kit/menu.ts';
import { deleteGiftSlot, withGiftCategory } from '../model/gift-board-model.ts';
import type { Transport } from '../playback/transport.ts';
import { fillingPad, importPads, type PadPlace, padAt } from './pad-import.ts';

export interface PadEditingLinks {
  transport: Transport;
  openEditor(target: TrackEditorTarget): void;
  showLibrary(): void;
}

/** What can be done to the pads of the board and of the gifts dock. */
export class PadEditing {
  readonly #desk: Desk;
  readonly #links: PadEditingLinks;

  constructor(desk: Desk, links: PadEditingLinks) {
    this.#desk = desk;
    this.#links = links;
  }

  /**
   * Returns at once while the import goes on inside `act`, so callers have nothing to wait for.
   */
  import(place: PadPlace, from?: { files?: readonly File[]; batch?: boolean }): void {
    void this.#desk.act(() => importPads(this.#desk, place, from));
  }

  /** Opens the track editor on the pad of a place, or on a new pad there. */
  edit(place: PadPlace): void {
    void this.#desk.act(async () => {
      const room = this.#desk.state.requireRoom();
      const isDock = place.categoryId === GIFT_CATEGORY_ID;
      // A room may not have the gifts category yet. It is saved first, so that the editor opens on
      // a category that exists.
      if (isDock && !room.categories.some(({ id }) => id === GIFT_CATEGORY_ID)) {
        await this.#desk.saveRoom((current) => ({ categories: withGiftCategory(current).categories }), room.id);
      }
      // The save above takes time, and the MC may have opened another room meanwhile. The editor
      // is then left closed.
      if (this.#desk.state.openRoom()?.id !== room.id) return;
      const [firstAsset] = this.#desk.state.data.assets;
      const pad = padAt(room, place);
      // The editor needs a sound to start from: the pad's own or, for a new pad, the first of the
      // library. With an empty library the dock goes straight to an import, while the board shows
      // the library and a hint.
      if (firstAsset) {
        this.#links.openEditor({
          kind: 'pad',
          id: pad?.id,
          assetId: pad?.assetId ?? firstAsset.id,
          ...place,
          roomId: room.id,
        });
      } else if (isDock) {
        this.import(place);
      } else {
        this.#links.showLibrary();
        this.#desk.toast(tr('Thêm tệp âm thanh trước khi gán ô.'));
      }
    });
  }

  openMenu(event: MouseEvent, place: PadPlace): void {
    const room = this.#desk.state.openRoom();
    if (!room) return;
    // On the dock a pad without a sound counts as no pad, so editing and removing are disabled for
    // it.
    const pad = fillingPad(room, place);
    const isDock = place.categoryId === GIFT_CATEGORY_ID;
    const edit = () => this.edit(place);
    openMenu(event, [
      { action: 'import', text: tr('Thêm / thay âm từ PC…'), run: () => this.import(place) },
      { action: 'batch', text: tr('Thêm nhiều tệp vào ô trống…'), run: () => this.import(place, { batch: true }) },
      { action: 'library', text: tr('Chọn âm từ thư viện…'), run: edit },
      { action: 'edit', text: tr('Chỉnh bài, cắt đoạn, phím tắt…'), disabled: !pad, run: edit },
      ...(isDock
        ? [
            {
              action: 'delete-gift',
              text: tr('Xóa ô hiệu ứng'),
              apart: true,
              // Hands over the room and pad as they were when the menu opened, so that the
              // deletion can be held against what the MC saw.
              run: () => this.#desk.act(() => this.#deleteSlot(room.id, place, pad)),
            },
          ]
        : []),
      {
        action: 'remove',
        text: tr('Gỡ âm khỏi ô'),
        disabled: !pad,
        apart: !isDock,
        run: () => pad && this.#desk.act(() => this.#remove(pad)),
      },
    ]);
  }

  /**
   * Empties the slot but keeps it in the category. The pad is silenced after the save, so if
   * saving fails the sound plays on.
   */
  async #remove(pad: Pad): Promise<void> {
    await this.#desk.saveRoom(({ pads }) => ({ pads: pads.filter(({ id }) => id !== pad.id) }));
    this.#links.transport.silence([pad]);
  }

  async #deleteSlot(roomId: string, place: PadPlace, pad: Pad | undefined): Promise<void> {
    const question = tr('Xóa ô “{0}”? Tệp nhạc vẫn giữ trong Thư viện.', [pad?.label]);
    // A free slot is deleted without a question, as no effect is lost with it.
    if (pad && !(await confirmDialog(tr('Xóa ô hiệu ứng'), question, tr('Xóa ô này'), true))) return;
    await this.#desk.saveRoom((room) => {
      // The slot may have changed while the question stood open. If pad A was confirmed and pad B
      // fills the slot now, the ids differ and nothing is deleted. For a free slot both sides are
      // `undefined`, so it passes as long as it is still free.
      if (fillingPad(room, place)?.id !== pad?.id) throw new Error('Ô hiệu ứng đã thay đổi. Hãy chọn lại.');
      const { pads, categories } = deleteGiftSlot(room, place.slot);
      return { pads, categories };
    }, roomId);
    if (pad) this.#links.transport.silence([pad]);
  }
}
