/*
 * Turns what a page asks about picture packs and frames into calls on the pack store of the live
 * service, once the payload has the right shape. Skins and frames each choose by an action name
 * and refuse an unknown one. The dialogs for pictures fill a shared record of picked paths, and a
 * page can read a picture back only after such a pick. Changes to packs and frames are followed by
 * a notice to every room.
 */
import type { Consent } from '../../../common/live/packs/actions.ts';
import { PICTURE_EXTENSIONS, UPLOAD_LIMITS } from '../../../common/live/packs/limits.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { refuse } from '../../live/checks.ts';
import type { LiveService } from '../../live/live-service.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { LiveOperations } from '../operations.ts';
import { fieldsOf } from './arguments.ts';

export interface PackOperationParts extends Pick<ShellWindow, 'pickFiles' | 'pickFolder'> {
  live: LiveService;
}

/** The picture packs and the uploaded frames. They belong to the PC, so no room is checked and every room is told. */
export function packOperations({ live, pickFiles, pickFolder }: PackOperationParts) {
  const { skins } = live;
  /** What the MC chose in a dialog, and for what: the only files that a page may read. */
  const picked = new Map<string, 'upload' | 'replacement'>();

  // Answers null when nothing was chosen. A path picked again for another use keeps only the
  // latest use, and paths stay readable for as long as these operations live.
  async function pick(use: 'upload' | 'replacement', title: string, name: string): Promise<string[] | null> {
    const paths = await pickFiles({ title, filters: [{ name, extensions: PICTURE_EXTENSIONS }], many: true });
    for (const path of paths) picked.set(path, use);
    return paths.length > 0 ? paths : null;
  }

  // Takes the finished result as its argument, so the rooms are told only after the change; one
  // that throws tells nobody.
  function skinsChanged<Result>(result: Result): Result {
    live.changeEveryRoom();
    return result;
  }

  return {
    async skins(action, payload) {
      // Read for every action, though 'remove' sends a bare id as its payload and uses none of
      // these fields.
      const { id, paths, items } = fieldsOf(payload);
      switch (action) {
        case 'list':
          return skins.list();
        case 'import': {
          const folder = await pickFolder({ title: tr('Chọn thư mục bộ hình') });
          // A cancelled dialog changes nothing, so no room is told.
          if (folder === null) return null;
          await skins.importFolder(folder);
          return skinsChanged(skins.list());
        }
        case 'remove':
          skins.remove(packId(payload));
          return skinsChanged(skins.list());
        case 'replace-pick':
          return pick('replacement', tr('Chọn ảnh thay vào bộ hình'), tr('Ảnh'));
        case 'replace-inspect':
          if (typeof id !== 'string' || !arePaths(paths)) refuse('Chọn ảnh để thay vào bộ hình.');
          return skins.inspectReplacement(id, paths);
        case 'replace': {
          // The items go on unchecked: the store judges them one by one and lists those it skipped
          // with a reason.
          const result = await skins.replaceFiles(packId(id), items, consentOf(payload));
          // If all items were skipped, the widgets have nothing new to fetch.
          if (result.replaced.length > 0) live.changeEveryRoom();
          return { ...result, packs: skins.list() };
        }
        default:
          return refuse('Thao tác bộ hình không hợp lệ.');
      }
    },

    async frames(action, payload) {
      switch (action) {
        case 'pick':
          return pick('upload', tr('Chọn ảnh khung'), tr('Ảnh khung'));
        case 'inspect':
          // The 400 is written out in the sentence, so it has to change together with the limit.
          if (!arePaths(payload) || payload.length > UPLOAD_LIMITS.batch) refuse('Chọn tối đa 400 ảnh khung mỗi lần.');
          return skins.inspectFiles(payload);
        case 'import':
          return skinsChanged(await skins.addUploadedFrames(fieldsOf(payload).items, consentOf(payload)));
        case 'remove':
          if (typeof payload !== 'string') refuse('Khung không hợp lệ.');
          return skinsChanged(await skins.removeUploadedFrame(payload));
        default:
          return refuse('Thao tác khung không hợp lệ.');
      }
    },

    async pickedPicture(path) {
      // The path must be the very string that the dialog gave. Anything else, text or not, ends in
      // the same refusal.
      const use = typeof path === 'string' && picked.get(path);
      return use ? skins.readPicture(path, use) : refuse('Đường dẫn tệp không hợp lệ.');
    },
  } satisfies Partial<LiveOperations>;
}

function packId(value: unknown): string {
  return typeof value === 'string' ? value : refuse('Bộ hình không hợp lệ.');
}

/**
 * An empty list passes; callers that need at least one path must check for it themselves.
 */
function arePaths(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((path) => typeof path === 'string');
}

/**
 * Never refuses: a missing name becomes empty and anything but true becomes false, so the store
 * can give its reason for each item.
 */
function consentOf(payload: unknown): Consent {
  const { uploader, rightsConfirmed } = fieldsOf(payload);
  return { uploader: typeof uploader === 'string' ? uploader : '', rightsConfirmed: rightsConfirmed === true };
}
