import { tr } from '../../../common/texts/i18n.ts';
import { SERVER_ADDRESS_EXAMPLE } from '../../../common/texts/long-texts.ts';
import { secretField } from '../access/secret-field.ts';
import type { Desk } from '../desk.ts';
import { field, input } from '../kit/controls.ts';
import { confirmDialog, formDialog } from '../kit/dialog.ts';
import { el } from '../kit/elements.ts';
import type { RoomSwitch } from '../state/room-switch.ts';

/** Points this PC at a company server. `onConnected` runs when its first room is the open one. */
export function openConnectionDialog(
  { studio, state, act, toast }: Desk,
  { roomSwitch, onConnected }: { roomSwitch: Pick<RoomSwitch, 'changeServer'>; onConnected: () => unknown },
): void {
  const { mode, serverUrl } = state.config ?? {};
  const isLocal = mode !== 'company';
  const address = input('url', isLocal ? '' : serverUrl, {
    required: '',
    placeholder: SERVER_ADDRESS_EXAMPLE,
    spellcheck: false,
  });
  const key = secretField(tr('Khóa kết nối'), {
    minlength: 24,
    autocomplete: 'off',
    placeholder: tr('Khóa do người quản lý máy chủ cấp'),
  });

  const frame = formDialog(tr('Máy chủ công ty'), tr('Kết nối'), act, async () => {
    // Its room is on the server of now: on another one nobody could end it or pause it.
    if ((await studio.live.status()).roomId !== null) {
      throw new Error('PC đang thu quà. Kết thúc phiên hoặc tạm dừng thu quà trước khi đổi máy chủ.');
    }
    const server = { serverUrl: address.value.trim(), token: key.input.value.trim() };
    const rooms = await studio.roomsLeftBehind(server);
    if (rooms.length > 0 && !(await mayLeaveBehind(rooms))) return;
    await roomSwitch.changeServer(server);
    frame.close();
    toast(tr('Đã kết nối máy chủ công ty.'));
    await onConnected();
  });
  const mayLeaveBehind = (rooms: readonly string[]) =>
    confirmDialog(
      tr('Để lại thay đổi chưa chia sẻ?'),
      tr(
        'Thay đổi chưa chia sẻ của {0} không đi theo sang máy chủ này. PC vẫn giữ chúng, và hiện lại khi kết nối với máy chủ có các phòng đó.',
        [rooms.map((name) => `“${name}”`).join(', ')],
      ),
      tr('Để lại và kết nối'),
      true,
    );
  frame.body.append(
    el('p', '', tr('Hiện tại: {0}.', [isLocal ? tr('máy chủ thử trên máy này') : serverUrl])),
    field(tr('Địa chỉ máy chủ'), address),
    key.node,
    el(
      'p',
      'hint',
      tr(
        'Máy chủ lưu âm thanh và cấu hình. Âm thanh phát trên máy của từng phòng. Chỉ dùng HTTP trong mạng nội bộ tin cậy; dùng HTTPS khi truy cập từ bên ngoài.',
      ),
    ),
  );
  frame.open();
}
