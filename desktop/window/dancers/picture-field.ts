/*
 * Keeps the picture chosen in a Dancer's dialog, with a preview and buttons to choose or remove
 * it. Nothing is saved here: the dialog reads value() and calls draw() when name or colour change.
 * Both ways of changing the picture go through set(), which draws the last look again.
 */
import type { Dancer } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { avatar, btn, el } from '../kit/elements.ts';
import type { Act } from '../kit/notices.ts';
import { avatarAllowed } from '../model/avatar-allowed.ts';

/** The picture of the Dancer that a dialog edits. */
export interface PictureField {
  node: HTMLElement;
  /** A data address, empty for none. */
  value(): string;
  /** Shows the Dancer as she would look now. */
  draw(look: Pick<Dancer, 'name' | 'color'>): void;
}

export function pictureField(
  stored: string | undefined,
  { pick, tell, isOpen }: { pick(): Promise<string | null>; tell: Act; isOpen(): boolean },
): PictureField {
  const node = el('div', 'choices picture-field');
  const preview = el('span');
  // A stored picture that avatarAllowed refuses counts as none, so value() then returns an empty
  // string.
  let picture = avatarAllowed(stored) ? stored : '';
  let shown: Pick<Dancer, 'name' | 'color'> = { name: '', color: '' };

  const choose = btn(tr('Chọn ảnh từ PC…'), '', () =>
    tell(async () => {
      const picked = await pick();
      // Null means that nothing was picked and keeps the present picture. A pick that arrives
      // after the dialog has closed is dropped.
      if (picked === null || !isOpen()) return;
      if (!avatarAllowed(picked)) throw new Error('Ảnh đại diện không hợp lệ. Hãy chọn PNG, JPEG hoặc WebP.');
      set(picked);
    }),
  );
  const clear = btn(tr('Bỏ ảnh'), '', () => set(''));
  choose.dataset.action = 'choose-avatar';
  clear.dataset.action = 'clear-avatar';
  node.append(preview, choose, clear);

  function set(value: string): void {
    picture = value;
    draw(shown);
  }
  function draw(look: Pick<Dancer, 'name' | 'color'>): void {
    // Remembered because set() knows the new picture but not the name and colour to draw with it.
    shown = look;
    clear.disabled = picture === '';
    preview.replaceChildren(avatar({ ...look, avatar: picture }, 'lg'));
  }
  return { node, value: () => picture, draw };
}
