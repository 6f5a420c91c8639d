/*
 * Lets the MC rename one tab of a Dancer: it opens a form with the present name and writes the
 * trimmed text into her listNames under the list's key. The room is fixed when the dialog opens,
 * so its id goes along with the later save.
 */
import { DANCER_LIMITS } from '../../../common/room/dancers.ts';
import type { DancerListKey } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { field, input } from '../kit/controls.ts';
import { type Dialog, errorLine, formDialog } from '../kit/dialog.ts';

/** Renames one list of a Dancer. */
export function openListNameDialog(
  { state, saveRoom }: Desk,
  { dancerId, key, name: before }: { dancerId: string; key: DancerListKey; name: string },
): Dialog {
  const { id: roomId } = state.requireRoom();
  const name = input('text', before, { required: '', maxlength: DANCER_LIMITS.nameLength, autocomplete: 'off' });
  const problem = errorLine();
  const tell = problem.telling('Chưa lưu được tên tab.');

  const frame = formDialog(tr('Đổi tên tab nhạc'), tr('Lưu tên'), tell, async () => {
    const text = name.value.trim();
    // Spaces alone satisfy the required attribute, so the trimmed text is checked again: "  "
    // becomes an empty string and is refused.
    if (!text) throw new Error('Nhập tên tab.');
    await saveRoom(({ dancers }) => {
      // Looks in the room as it is at the save, since the Dancer may have been removed while the
      // dialog stood open.
      if (!dancers.some(({ id }) => id === dancerId)) throw new Error('Tab không còn tồn tại.');
      return {
        dancers: dancers.map((dancer) =>
          dancer.id === dancerId ? { ...dancer, listNames: { ...dancer.listNames, [key]: text } } : dancer,
        ),
      };
    }, roomId);
  });
  frame.submit.dataset.action = 'save-list-name';
  frame.body.append(field(tr('Tên tab'), name), problem.node);
  frame.open();
  name.select();
  return frame;
}
