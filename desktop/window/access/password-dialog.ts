/*
 * Lets the MC set, change or remove a room's password, and then shows the recovery code that the
 * studio answers with. Saving checks the two fields first; removing skips them and sends an empty
 * password, and both go through the same `change`. The version read before the dialog opened goes
 * with either request. Once the studio has agreed, the dialog closes, the code or a notice
 * appears, and the caller refreshes the room.
 */
import type { AccessInfo, ShownRoom } from '../../../common/bridge.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import { confirmDialog, type Dialog, dialog } from '../kit/dialog.ts';
import { btn, el } from '../kit/elements.ts';
import { accessDialog, roomName } from './access-dialog.ts';
import { secretField } from './secret-field.ts';

/**
 * Used twice: as attributes of both fields and as the limits that `save` checks. Both ends are
 * allowed, so 8 and 128 characters pass while 7 and 129 are refused.
 */
const LENGTH = { minlength: 8, maxlength: 128 };

/** Sets, changes or removes the password of an open room. `onChanged` shows the room as it is then. */
export function openPasswordDialog(
  desk: Desk,
  room: ShownRoom,
  { protected: hasPassword, version, offline }: AccessInfo,
  onChanged: () => Promise<void>,
): Dialog {
  const { studio, state, toast } = desk;
  const attributes = { ...LENGTH, autocomplete: 'new-password' };
  const password = secretField(tr('Mật khẩu mới'), attributes);
  const again = secretField(
    tr('Nhập lại mật khẩu'),
    attributes,
    tr('Từ 8 đến 128 ký tự. Sau khi lưu, hãy giữ mã khôi phục ở nơi riêng để mở phòng khi quên mật khẩu.'),
  );
  const frame = accessDialog(
    desk,
    {
      room,
      title: tr(hasPassword ? 'Đổi mật khẩu phòng' : 'Đặt mật khẩu phòng'),
      submit: tr('Lưu mật khẩu'),
      fallback: 'Chưa lưu được thay đổi.',
      fields: [password.node, again.node],
    },
    save,
  );

  // Reports by throwing: the dialog shows the message and stays open, with the faulty field
  // marked. Length comes before equality, so two equal texts of 5 characters are told to be too
  // short.
  async function save(): Promise<void> {
    const { value } = password.input;
    if (value.length < LENGTH.minlength || value.length > LENGTH.maxlength) {
      password.input.ariaInvalid = 'true';
      throw new Error('Mật khẩu phải có từ 8 đến 128 ký tự.');
    }
    if (value !== again.input.value) {
      again.input.ariaInvalid = 'true';
      throw new Error('Hai mật khẩu chưa trùng nhau.');
    }
    await change(value);
  }

  async function change(text: string): Promise<void> {
    const { recoveryCode } = await studio.setRoomPassword(room.id, { password: text, version });
    // Reached only when the studio has accepted, so a refusal leaves the dialog open with its
    // texts. It has to close before the recovery code opens a dialog of its own.
    frame.close();
    if (recoveryCode) showRecoveryCode(desk, room, recoveryCode);
    else toast(tr('Đã bỏ mật khẩu phòng.'));
    // Does not wait for the MC to close the recovery code, because showing it returns at once. A
    // failure from here on finds the password dialog closed.
    await onChanged();
  }

  const remove = btn(tr('Bỏ mật khẩu'), 'danger first', async () => {
    const question = tr('Bỏ mật khẩu? Mọi máy được kết nối sẽ có thể mở phòng này.');
    // Runs through the frame and not directly, so that a failed removal is told in this dialog.
    // `save` is left out, as its length check would refuse the empty text.
    if (await confirmDialog(tr('Bỏ mật khẩu'), question, tr('Bỏ mật khẩu'), true)) await frame.run(() => change(''));
  });
  if (hasPassword) frame.footer.prepend(remove);
  // Offline matters only where a server holds the password; in local mode the change stays
  // possible.
  if (offline && state.config?.mode !== 'local') {
    frame.note(tr('Kết nối lại máy chủ để đặt, đổi hoặc bỏ mật khẩu.'));
    frame.submit.disabled = true;
    remove.disabled = true;
  }
  frame.open();
  return frame;
}

/** Shows the code that opens the room when its password is forgotten. It is kept nowhere: this is the only time. */
function showRecoveryCode({ studio, toast }: Desk, room: ShownRoom, code: string): void {
  const frame = dialog(tr('Lưu mã khôi phục ngay'));
  const text = el('code', 'recovery-code', code);
  // A `code` element can't take the focus by itself; this lets the keyboard reach it.
  text.tabIndex = 0;
  frame.body.append(
    roomName(room),
    el(
      'p',
      '',
      tr('Mã này chỉ hiện một lần. Cất ở nơi an toàn, tách khỏi PC dùng phát live. Người có mã có thể mở phòng.'),
    ),
    text,
    el('p', 'hint', tr('Đổi mật khẩu sẽ tạo mã mới. App không lưu mã dạng đọc được để hiện lại.')),
  );
  const copy = btn(tr('Sao chép mã'), '', async () => {
    try {
      await studio.copyText(code);
      copy.textContent = tr('Đã sao chép');
    } catch {
      // The dialog stays open with the code in view, so a failed copy does not lose it.
      toast('Chưa sao chép được. Hãy chọn mã và sao chép thủ công.', true);
    }
  });
  const done = btn(tr('Đã lưu, tiếp tục'), 'primary', () => frame.close());
  frame.footer.append(copy, done);
  frame.open();
  copy.focus();
}
