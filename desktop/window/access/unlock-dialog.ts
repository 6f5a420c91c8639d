/*
 * Opens a locked room by its password or, when that is forgotten, by its recovery code. One dialog
 * serves both: `ask` swaps the field and the labels, and `answer` picks the studio call that fits
 * the current way. On success the dialog closes before the caller shows the room; on failure it
 * stays and marks the field. Offline, a note warns at once and becomes more exact when the studio
 * tells that this PC can't verify.
 */
import type { ShownRoom } from '../../../common/bridge.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import type { Dialog } from '../kit/dialog.ts';
import { btn, el } from '../kit/elements.ts';
import { accessDialog } from './access-dialog.ts';
import { secretField } from './secret-field.ts';

/**
 * Each way names the other one in `other`, so the same button leads back and forth. `as const`
 * keeps those names as literal types, which lets them serve as keys here.
 */
const WAYS = {
  password: {
    label: 'Mật khẩu phòng',
    maxlength: 128,
    hint: '',
    submit: 'Mở phòng',
    other: 'recovery',
    toOther: 'Quên mật khẩu? Dùng mã khôi phục',
  },
  recovery: {
    label: 'Mã khôi phục',
    maxlength: 160,
    hint: 'Dùng mã đã lưu khi đặt mật khẩu. Nếu PC chưa có thông tin xác minh, hãy kết nối lại máy chủ.',
    submit: 'Khôi phục quyền mở phòng',
    other: 'password',
    toOther: 'Dùng mật khẩu phòng',
  },
} as const;

/** Asks for the password of a locked room, or for its recovery code. `onUnlocked` shows the open room. */
export function openUnlockDialog(desk: Desk, room: ShownRoom, onUnlocked: () => Promise<void>): Dialog {
  const { studio, state, toast } = desk;
  let way: keyof typeof WAYS = 'password';
  // Has no value until `ask` has run, so `ask` must come before anything that reads the field.
  let secret: HTMLInputElement;
  const place = el('div');
  const change = btn('', 'quiet other-way', () => frame.tell(() => ask(WAYS[way].other)));
  const frame = accessDialog(
    desk,
    {
      room,
      title: tr('Mở khóa phòng'),
      submit: tr(WAYS.password.submit),
      cancel: tr('Để phòng khóa'),
      fallback: 'Chưa mở được phòng.',
      fields: [place, change],
    },
    unlock,
  );

  // Builds a new field instead of changing the old one, so typed text and the error mark don't
  // carry over from password to code.
  function ask(next: keyof typeof WAYS): void {
    way = next;
    const { label, maxlength, hint, submit, toOther } = WAYS[way];
    const asked = secretField(tr(label), { maxlength, autocomplete: 'off' }, tr(hint));
    secret = asked.input;
    place.replaceChildren(asked.node);
    change.textContent = tr(toOther);
    frame.submit.textContent = tr(submit);
    secret.focus();
  }

  async function answer(): Promise<{ recoveryUsed: boolean }> {
    const result = await (way === 'recovery'
      ? studio.recoverRoom(room.id, secret.value.trim())
      : studio.unlockRoom(room.id, secret.value));
    // The studio may also answer without unlocking; that is turned into a failure here, so it is
    // handled like a rejected call.
    if (!result.unlocked) throw new Error('Chưa mở được phòng.');
    return result;
  }

  async function unlock(): Promise<void> {
    // Covers the studio's answer only. A failure in `onUnlocked` later must not mark a secret that
    // was right.
    const { recoveryUsed } = await answer().catch((error) => {
      secret.ariaInvalid = 'true';
      throw error;
    });
    frame.close();
    await onUnlocked();
    if (recoveryUsed) toast(tr('Đã mở bằng mã khôi phục. Hãy đổi mật khẩu và lưu mã mới khi có kết nối.'));
  }

  if (state.data.offline) {
    frame.note(tr('Đang ngoại tuyến. PC phải từng mở phòng này khi có mạng để xác minh tại máy.'));
  }
  frame.open();
  // After opening, because a field in a closed dialog can't take the focus.
  ask('password');
  // Not awaited, so the MC can type while the studio is asked. The note changes only if the room
  // is offline and has no verifier on this PC; otherwise the earlier one stays.
  void frame.tell(async () => {
    const { offline, hasOfflineVerifier } = await studio.roomAccess(room.id);
    if (!offline || hasOfflineVerifier) return;
    frame.note(
      tr('PC này chưa có thông tin xác minh ngoại tuyến. Kết nối lại máy chủ để xác minh mật khẩu hoặc mã khôi phục.'),
    );
  });
  return frame;
}
