/*
 * Turns what the live pages ask for into calls on the live service. A request names a room, an
 * action and a loosely typed payload; the room is checked first, then the needed fields are picked
 * out and converted, and a switch chooses the service method. An action that no case knows ends in
 * an error. Two questions about test runs skip the room check, and the picture upload checks the
 * room on screen, as it is given no room id.
 */
import { tr } from '../../../common/texts/i18n.ts';
import { cut } from '../../live/checks.ts';
import type { LiveService } from '../../live/live-service.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { LiveOperations } from '../operations.ts';
import { centredSquare, pickPicture } from '../pictures.ts';
import { asText, fieldsOf, liveMembers, numberOr } from './arguments.ts';

export interface ExtrasOperationParts {
  live: LiveService;
  /** Answers the id of a room that exists on this PC and is open; refuses any other. */
  liveTarget(roomId: unknown): Promise<string>;
  /** Refuses while the room on screen is locked. */
  assertSelectedRoomOpen(): Promise<unknown>;
  pickFiles: ShellWindow['pickFiles'];
}

/** What the live pages ask for beside the games: test runs, phần chơi, extras, the background, bonuses, pictures. */
export function extrasOperations({ live, liveTarget, assertSelectedRoomOpen, pickFiles }: ExtrasOperationParts) {
  return {
    async test(action, id, payload) {
      const { testRuns } = live;
      // These two are answered before liveTarget, so they work while the room is locked, and
      // status even with null as the room.
      if (action === 'recordings') return testRuns.testRecordings();
      if (action === 'status') return testRuns.testStatus();
      const roomId = await liveTarget(id);
      switch (action) {
        case 'start': {
          const options = fieldsOf(payload);
          // Absent members become an empty list, while a wrong type such as the string lan is
          // refused. The check runs before testStart is entered, so a bad list starts no run.
          return testRuns.testStart(roomId, options, liveMembers(options.members ?? []));
        }
        case 'pause':
          return testRuns.testPause(roomId);
        case 'resume':
          return testRuns.testResume(roomId);
        case 'stop':
          return testRuns.testStop(roomId);
        default:
          throw new Error('Thao tác chạy thử không hợp lệ.');
      }
    },

    async presets(id, action, payload) {
      const roomId = await liveTarget(id);
      const { presets } = live;
      // The payload's id is renamed because id already means the room here.
      const { id: presetId, name, mode, copyOf, ids } = fieldsOf(payload);
      switch (action) {
        case 'add':
          // An empty copyOf is handed on as null, so presetAdd has one value for "copy nothing".
          return presets.presetAdd(roomId, name, asText(mode), asText(copyOf) || null);
        case 'rename':
          return presets.presetRename(roomId, asText(presetId), name);
        case 'delete':
          return presets.presetDelete(roomId, asText(presetId));
        case 'reorder':
          return presets.presetReorder(roomId, Array.isArray(ids) ? ids.map(asText) : null);
        case 'apply':
          return presets.presetApply(roomId, asText(presetId));
        default:
          throw new Error('Thao tác phần chơi không hợp lệ.');
      }
    },

    async hide(id, action, payload) {
      const roomId = await liveTarget(id);
      const { full, big } = fieldsOf(payload);
      switch (action) {
        case 'perform':
          // Boolean takes any non-empty text as true, even the word false; an absent flag counts
          // as false.
          return live.autoHide.autoHidePerform(roomId, { full: Boolean(full), big: Boolean(big) });
        case 'toggle':
          return live.autoHide.autoHideToggle(roomId);
        case 'status':
          return live.autoHide.autoHideStatus(roomId);
        default:
          throw new Error('Thao tác tự ẩn không hợp lệ.');
      }
    },

    async extras(id, action, payload) {
      const roomId = await liveTarget(id);
      const { op, seconds, kind, comment, userId, nickname, count } = fieldsOf(payload);
      switch (action) {
        case 'timer':
          return live.extras.timerAction(roomId, asText(op), numberOr(0, seconds));
        case 'lucky':
          // Anything but reset draws a winner, an absent op included, unlike the timer and voting,
          // which pass op on.
          return op === 'reset' ? live.extras.luckyReset(roomId) : live.extras.luckyDraw(roomId);
        case 'voting':
          return live.extras.votingAction(roomId, asText(op));
        case 'simulate':
          return live.interactions.simulateInteraction(roomId, {
            kind: asText(kind),
            comment: asText(comment),
            userId: typeof userId === 'string' ? userId : undefined,
            nickname: asText(nickname),
            count: numberOr(1, count),
          });
        default:
          throw new Error('Thao tác tính năng bổ sung không hợp lệ.');
      }
    },

    async adjust(id, dancerId, points, reason) {
      // Points that are not a number become NaN instead of 0, so the text "5" is not mistaken for
      // a valid change of zero. The room is awaited while the arguments are built, so a refusal
      // comes before adjust is called.
      live.gifts.adjust(await liveTarget(id), {
        dancerId: asText(dancerId),
        points: typeof points === 'number' ? points : Number.NaN,
        reason: typeof reason === 'string' ? cut(reason, 200) : '',
      });
    },

    async uploadAvatar(purpose) {
      // Checked before the dialog opens, so nobody picks a file for a locked room.
      await assertSelectedRoomOpen();
      const title = purpose === 'giai' ? tr('Chọn ảnh thí sinh') : tr('Chọn ảnh cho Khung hồ sơ');
      const picture = await pickPicture(pickFiles, title);
      // Null means that no picture was chosen, which is no error.
      if (!picture) return null;
      const ref = await live.avatars.saveUploadedAvatar(await centredSquare(picture, 256));
      return { ref, url: live.avatars.avatarUrl('u', ref) };
    },
  } satisfies Partial<LiveOperations>;
}
