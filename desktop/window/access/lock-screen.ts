import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { setText } from '../kit/elements.ts';
import type { WindowState } from '../state/window-state.ts';

/** What stands in for the boards while no room is open. Answers how to bring it up to date. */
export function createLockScreen(state: WindowState, askPassword: () => void): () => void {
  const sign = byId('room-lock').querySelector('.icon');
  const title = byId('lock-title');
  const name = byId('lock-room');
  const note = byId('lock-note');
  const enter = byId('enter-password');
  const choose = byId('choose-room');
  enter.addEventListener('click', askPassword);

  return () => {
    // One without a password is only being left, for the next.
    const room = state.room();
    const locked = room?.access.protected ? room : undefined;
    setText(title, tr(locked ? 'Phòng đang khóa' : room ? 'Đang mở…' : 'Chưa có phòng.'));
    setText(name, locked?.name ?? '');
    name.title = locked?.name ?? '';
    const advice = state.data.offline
      ? 'Đang ngoại tuyến. Dùng mật khẩu hoặc mã khôi phục đã lưu trên PC này.'
      : 'Nhập mật khẩu để mở âm thanh và cấu hình của phòng.';
    setText(note, tr(advice));
    for (const element of [sign, note, enter]) element?.toggleAttribute('hidden', !locked);
    choose.hidden = room !== undefined && !locked;
  };
}
