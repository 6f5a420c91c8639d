/*
 * Builds the form that adds or edits one category, opens it and returns it. Submitting writes the
 * category into the room through `saveRoom`, and the delete button takes the category out along
 * with its pads. Both ways end with `onShow`, so that the caller can bring up the category that
 * was saved or one that is left.
 */
import type { Category } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { field, input } from '../kit/controls.ts';
import { confirmDialog, type Dialog, formDialog } from '../kit/dialog.ts';
import { btn } from '../kit/elements.ts';
import { DEFAULT_SLOTS, MAX_SLOTS } from '../model/pad-layout.ts';

/** Adds a category, or edits one. `onShow` is given the category to be shown afterwards. */
export function openCategoryDialog(
  { state, act, saveRoom }: Desk,
  category: Category | undefined,
  onShow: (categoryId: string) => void,
): Dialog {
  // Taken at opening and passed to both saves, so that they stay tied to this room however long
  // the form stands open.
  const roomId = state.requireRoom().id;
  const name = input('text', category?.name, { required: '', maxlength: 40, autocomplete: 'off' });
  // `||` rather than `??`: a stored count of 0 also falls back to the default.
  const slots = input('number', category?.slots || DEFAULT_SLOTS, { required: '', min: 1, max: MAX_SLOTS, step: 1 });
  const title = tr(category ? 'Sửa danh mục' : 'Thêm danh mục');

  const frame = formDialog(title, tr('Lưu'), act, async () => {
    const saved = { id: category?.id ?? crypto.randomUUID(), name: name.value.trim(), slots: slots.valueAsNumber };
    await saveRoom(({ categories, pads }) => {
      // Slots count from 0, so a category of 8 slots ends at slot 7, and a pad in slot 8 stops the
      // save. Throwing inside the callback means no new categories are handed back.
      if (pads.some((pad) => pad.categoryId === saved.id && pad.slot >= saved.slots)) {
        throw new Error('Số ô mới sẽ bỏ mất âm đang gán. Hãy chuyển hoặc gỡ các ô cuối trước.');
      }
      return {
        categories: category
          ? categories.map((other) => (other.id === saved.id ? saved : other))
          : [...categories, saved],
      };
    }, roomId);
    onShow(saved.id);
  });

  async function remove(id: string): Promise<void> {
    const question = tr('Xóa danh mục và các ô trong đó? Tệp âm vẫn còn trong Thư viện.');
    if (!(await confirmDialog(tr('Xóa danh mục'), question, tr('Xóa danh mục'), true))) return;
    // The pads go in the same save as their category, so none is left pointing to a category that
    // is gone.
    const { categories } = await saveRoom(
      (room) => ({
        categories: room.categories.filter((other) => other.id !== id),
        pads: room.pads.filter((pad) => pad.categoryId !== id),
      }),
      roomId,
    );
    frame.close();
    onShow(categories[0]?.id ?? '');
  }

  frame.body.append(field(tr('Tên danh mục'), name), field(tr('Số ô'), slots));
  // A room keeps at least one category: the button is left out for the last one, and for a
  // category that is still being added.
  if (category && state.requireRoom().categories.length > 1) {
    frame.footer.prepend(btn(tr('Xóa danh mục'), 'danger first', () => act(() => remove(category.id))));
  }
  frame.open();
  return frame;
}
