import type { Pad, Room } from '../../../common/room/room.ts';
import { GIFT_CATEGORY_ID } from '../../../common/room/room-rules.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { fillGiftSlots } from '../model/gift-board-model.ts';
import { fillSlots } from '../model/pad-layout.ts';
import { failedFiles, tellImport } from '../state/import-audio.ts';
import { confirmReplace } from '../tiles/confirm-replace.ts';

const BOARD_TEXTS = {
  question: 'Thay âm “{0}” ở ô này?',
  done: 'Đã gán {0} âm vào ô.{1}{2}',
  left: ' {0} tệp còn lại đã lưu trong Thư viện.',
};
const DOCK_TEXTS = {
  question: 'Thay hiệu ứng “{0}” ở ô này?',
  done: 'Đã thêm {0} hiệu ứng.{1}',
  left: ' {0} tệp còn lại trong Thư viện (phòng tối đa 96 ô hiệu ứng và ô cũ).',
};

/** One slot of one category, with or without a pad. */
export interface PadPlace {
  categoryId: string;
  slot: number;
}

export function padAt({ pads }: Room, { categoryId, slot }: PadPlace): Pad | undefined {
  return pads.find((pad) => pad.categoryId === categoryId && pad.slot === slot);
}

/** The pad that fills a place. One without a sound does so on the board alone: the dock shows a free slot there. */
export function fillingPad(room: Room, place: PadPlace): Pad | undefined {
  const pad = padAt(room, place);
  return pad?.assetId || place.categoryId !== GIFT_CATEGORY_ID ? pad : undefined;
}

/**
 * Imports effects into pads, from a place on. One file alone replaces the sound there, when the MC agrees; a batch only
 * fills free slots. What finds none stays in the library.
 */
export async function importPads(
  desk: Desk,
  place: PadPlace,
  { files, batch = false }: { files?: readonly File[]; batch?: boolean } = {},
): Promise<void> {
  const { id: roomId } = desk.state.requireRoom();
  const imported = await desk.importAudio('effect', { files });
  const { assets } = imported;
  // The MC may have taken minutes to pick the files.
  const room = desk.state.openRoom();
  if (room?.id !== roomId) throw new Error('Phòng đã thay đổi. Hãy thêm lại hiệu ứng vào phòng cần dùng.');
  if (assets.length === 0) return;

  const isDock = place.categoryId === GIFT_CATEGORY_ID;
  const texts = isDock ? DOCK_TEXTS : BOARD_TEXTS;
  const replaced = batch || assets.length > 1 ? undefined : fillingPad(room, place);
  if (replaced) {
    const question = tr(texts.question, [replaced.label]);
    if (!(await confirmReplace(question))) return;
  }

  let placed = 0;
  await desk.saveRoom((current) => {
    if (replaced && padAt(current, place)?.id !== replaced.id) {
      throw new Error('Ô hiệu ứng đã thay đổi. Hãy chọn lại.');
    }
    const options = { startSlot: place.slot, replace: replaced !== undefined };
    const filled = isDock
      ? fillGiftSlots(current, assets, options)
      : fillSlots(current, place.categoryId, assets, options);
    placed = filled.placed.length;
    return { pads: filled.room.pads, categories: filled.room.categories };
  }, roomId);

  const left = assets.length - placed;
  const notice = tr(texts.done, [placed, left > 0 ? tr(texts.left, [left]) : '', failedFiles(imported)]);
  tellImport(desk, imported, notice);
}
