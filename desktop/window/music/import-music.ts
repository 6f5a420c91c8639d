import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { failedFiles, type ImportAudio, tellImport } from '../state/import-audio.ts';

/** Imports music and adds it to the end of the playlist of the room that is open now. */
export async function importMusic(desk: Desk, from: Parameters<ImportAudio>[1]): Promise<void> {
  const { id: roomId } = desk.state.requireRoom();
  const imported = await desk.importAudio('music', from);
  const ids = imported.assets.map(({ id }) => id);
  if (ids.length === 0) return;
  await desk.saveRoom(({ playlist }) => ({ playlist: [...new Set([...playlist, ...ids])] }), roomId);
  tellImport(desk, imported, tr('Đã thêm {0} bài và lưu trên PC.', [ids.length]) + failedFiles(imported));
}
