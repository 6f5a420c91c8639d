import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { setText } from '../kit/elements.ts';
import type { WindowState } from '../state/window-state.ts';

/** What stands in for the boards while no room is open. Answers how to bring it up to date. */
export function createLockScreen(state: WindowState, askPassword: () => void): () => void {
  const title = byId('lock-title');
  const name = byId('lock-room');
  const note = byId('lock-note');
  const enter = byId('enter-password');
  enter.addEventListener('click', askPassword);

  return () => {
    const room = state.room();
    setText(title, tr(room ? 'Phòng đang khóa' : 'Chưa có phòng.'));
    setText(name, room?.name ?? '');
    name.title = room?.name ?? '';
    const advice = state.data.offline
      ? 'Đang ngoại tuyến. Dùng mật khẩu hoặc mã khôi phục đã lưu trên PC này.'
      : 'Nhập mật khẩu để mở âm thanh và cấu hình của phòng.';
    setText(note, tr(advice));
    for (const element of [note, enter]) element.hidden = !room;
  };
}
