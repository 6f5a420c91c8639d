/*
 * Maps the MC's actions in the five games to the methods that carry them out. Every call first
 * awaits liveTarget, so a locked room is refused before the action is even looked at; after that a
 * switch picks the method, and an unknown action throws. The functions keep no state: what a game
 * is doing, and whether a step fits its phase, is left to the game's own methods.
 */
import type { Formats } from '../../live/games/formats/formats.ts';
import type { LiveOperations } from '../operations.ts';
import { asText, fieldsOf, numberOr } from './arguments.ts';

/** What the MC does in the games. `liveTarget` answers the id of a room that is open on this PC, and refuses any other. */
export function formatOperations(
  { duel, solo, multipk, tudo, giai, giaiSetups }: Formats,
  liveTarget: (roomId: unknown) => Promise<string>,
) {
  return {
    async duel(id, action, target) {
      const roomId = await liveTarget(id);
      // target has two shapes: an object with defender and challenger for pick, and a bare value
      // such as 2 for revive. fieldsOf runs for both, so it has to accept a number as well.
      const { defender, challenger } = fieldsOf(target);
      switch (action) {
        case 'ready':
          return duel.duelReady(roomId);
        case 'pick':
          return duel.duelPick(roomId, { defender: asText(defender), challenger: asText(challenger) });
        case 'start':
          return duel.duelStart(roomId);
        case 'revive':
          // The raw target is passed on, not one of the fields read above; duelRevive receives it
          // unconverted.
          return duel.duelRevive(roomId, target);
        case 'next':
          return duel.duelNext(roomId);
        case 'end':
          return duel.duelEnd(roomId);
        default:
          throw new Error('Thao tác Duel không hợp lệ.');
      }
    },

    async solo(id, action, performer) {
      const roomId = await liveTarget(id);
      switch (action) {
        case 'start':
          return solo.soloStart(roomId, asText(performer));
        case 'fever':
          return solo.soloFever(roomId);
        case 'finish':
          return solo.soloFinish(roomId);
        case 'close':
          return solo.soloClose(roomId);
        default:
          throw new Error('Thao tác Solo không hợp lệ.');
      }
    },

    async multipk(id, action) {
      const roomId = await liveTarget(id);
      switch (action) {
        case 'start':
          return multipk.multipkStart(roomId);
        case 'end':
          return multipk.multipkEnd(roomId);
        case 'close':
          return multipk.multipkClose(roomId);
        default:
          throw new Error('Thao tác Multi-PK không hợp lệ.');
      }
    },

    async tudo(id, action, performer) {
      const roomId = await liveTarget(id);
      switch (action) {
        case 'start':
          return tudo.tudoStart(roomId, asText(performer));
        case 'end':
          return tudo.tudoEnd(roomId);
        case 'close':
          return tudo.tudoClose(roomId);
        default:
          throw new Error('Thao tác Chế độ tự do không hợp lệ.');
      }
    },

    async giai(id, action, payload) {
      const roomId = await liveTarget(id);
      // ids and id are renamed: ids is checked below before use, and id is already the room, so
      // the template's id needs another name.
      const { cid, ids: list, points, reason, scene, text, replace, name, id: templateId } = fieldsOf(payload);
      // Null stands for "no list given" and differs from an empty list. A publish can come with a
      // chosen list, such as c3 and c1 to settle a tie, or with none.
      const ids = Array.isArray(list) ? list.map(asText) : null;
      switch (action) {
        case 'start':
          return giai.giaiStart(roomId);
        case 'turn':
          // An empty cid becomes null, which leaves the choice to giaiTurnStart: repeated turns
          // without a cid go through the contestants in order.
          return giai.giaiTurnStart(roomId, asText(cid) || null);
        case 'end':
          return giai.giaiTurnEnd(roomId);
        case 'undo':
          return giai.giaiUndo(roomId);
        case 'skip':
          return giai.giaiSkip(roomId, asText(cid));
        case 'reorder':
          return giai.giaiReorder(roomId, ids);
        case 'adjust':
          return giai.giaiAdjust(roomId, asText(cid), numberOr(0, points), asText(reason));
        case 'review':
          return giai.giaiReview(roomId);
        case 'back':
          return giai.giaiBack(roomId);
        case 'publish':
          return giai.giaiPublish(roomId, ids);
        case 'next':
          return giai.giaiNext(roomId);
        case 'scene':
          return giai.giaiScene(roomId, asText(scene));
        case 'close':
          return giai.giaiClose(roomId);
        case 'paste':
          // Only a real true replaces the present list; a truthy value such as "yes" or 1 does
          // not.
          return giaiSetups.giaiPaste(roomId, asText(text), replace === true);
        case 'involved':
          return giaiSetups.giaiInvolved(roomId, asText(text));
        case 'templates':
          // Listing and deleting templates pass no room on, but the check above still applies, so
          // they too need an open room.
          return giaiSetups.giaiTemplates();
        case 'save-template':
          return giaiSetups.giaiSaveTemplate(roomId, asText(name));
        case 'delete-template':
          return giaiSetups.giaiDeleteTemplate(asText(templateId));
        case 'use-template':
          return giaiSetups.giaiUseTemplate(roomId, asText(templateId));
        default:
          throw new Error('Thao tác giải đấu không hợp lệ.');
      }
    },
  } satisfies Partial<LiveOperations>;
}
