import type { ImportResult } from '../../../common/bridge.ts';
import type { Dancer, DancerListKey, Room } from '../../../common/room/room.ts';
import { nextSentence, tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { appendDancerTracks } from '../model/dancer-model.ts';
import { findDancerTrack, replaceDancerTrack, trackFromAsset } from '../model/dancer-tracks.ts';
import { fillBoardSlots } from '../model/room-board-model.ts';
import { failedFiles, tellImport } from '../state/import-audio.ts';
import { confirmReplace } from '../tiles/confirm-replace.ts';

/** Adds the dropped files, or those that the MC picks, to the end of a Dancer's list. */
export async function importDancer(
  desk: Desk,
  dancerId: string,
  key: DancerListKey,
  files?: readonly File[],
): Promise<void> {
  const { id: roomId, dancers } = desk.state.requireRoom();
  if (!dancers.some(({ id }) => id === dancerId)) throw new Error('Dancer không còn trong phòng.');
  const imported = await importInto(desk, roomId, files, 'Phòng đã thay đổi. Hãy mở lại phòng trước khi thêm nhạc.');
  const { assets } = imported;
  if (assets.length === 0) return;
  await desk.saveRoom((room) => ({ dancers: appendDancerTracks(room, dancerId, key, assets) }), roomId);
  const notice = 'Đã thêm {0} bài, lưu trên PC và kế thừa màu bảng.{1}';
  tellImport(desk, imported, tr(notice, [assets.length, failedFiles(imported)]));
}

/**
 * Puts files into the free slots of a shared board, from a slot on. One file alone replaces the sound of that very slot,
 * when the MC agrees.
 */
export async function importSharedBoardSlot(
  desk: Desk,
  boardId: string,
  slot?: number,
  files?: readonly File[],
): Promise<void> {
  const room = desk.state.requireRoom();
  const board = findShownBoard(room, boardId);
  if (!board) throw new Error('Bảng nhạc không còn hiển thị.');
  const held = board.lists.s15[slot ?? -1];

  const imported = await importInto(desk, room.id, files, 'Phòng đã thay đổi.');
  const { assets, errors } = imported;
  if (assets.length === 0) return;
  const replaced = assets.length === 1 && held?.assetId ? held : undefined;
  if (replaced) {
    const question = tr('Thay âm “{0}” ở ô này? Vị trí và phím tắt được giữ.', [replaced.label]);
    if (!(await confirmReplace(question))) return;
  }

  await desk.saveRoom((current) => {
    const tracks = findShownBoard(current, boardId)?.lists.s15;
    if (!tracks) throw new Error('Bảng đã được gỡ hoặc ẩn.');
    const now = tracks[slot ?? -1];
    if (replaced && (now?.id !== replaced.id || now.assetId !== replaced.assetId)) {
      throw new Error('Ô đã thay đổi. Hãy chọn lại ô cần thay.');
    }
    const options = { startSlot: slot, replaceFirst: replaced !== undefined };
    return { dancers: fillBoardSlots(current, boardId, assets, options) };
  }, room.id);
  const failed = errors.length > 0 ? nextSentence(tr('Một số tệp không nhập được.')) : '';
  tellImport(desk, imported, tr('Đã thêm {0} bài vào lưới và lưu trên PC.{1}', [assets.length, failed]));
}

/** Gives a track the first of the files that the MC picks; the others go to the end of its list. */
export async function replaceTrackFile(desk: Desk, trackId: string): Promise<void> {
  const { id: roomId } = desk.state.requireRoom();
  const changed = 'Phòng đã thay đổi. Hãy mở lại ô trước khi thêm nhạc.';
  const imported = await importInto(desk, roomId, undefined, changed);
  const [first, ...others] = imported.assets;
  if (!first) return;
  await desk.saveRoom((room) => {
    const found = findDancerTrack(room, trackId);
    if (!found) throw new Error('Ô đã được gỡ.');
    const { dancer, key, track } = found;
    const filled = { ...track, ...trackFromAsset(first, track.id, track.shortcut) };
    const dancers = replaceDancerTrack(room, found, filled);
    return { dancers: appendDancerTracks({ ...room, dancers }, dancer.id, key, others) };
  }, roomId);
  const added = others.length > 0 ? tr(' và thêm {0} bài cuối danh sách', [others.length]) : '';
  tellImport(desk, imported, tr('Đã gán tệp mới{0}.{1}', [added, failedFiles(imported)]));
}

/** Imports effects for a room. The MC may take minutes to pick them: raises `changed` when it isn't open any more. */
async function importInto(
  desk: Desk,
  roomId: string,
  files: readonly File[] | undefined,
  changed: string,
): Promise<ImportResult> {
  const imported = await desk.importAudio('effect', { files });
  if (desk.state.openRoom()?.id !== roomId) throw new Error(changed);
  return imported;
}

function findShownBoard({ dancers }: Room, boardId: string): Dancer | undefined {
  return dancers.find(({ id, kind, hidden }) => id === boardId && kind === 'board' && !hidden);
}
