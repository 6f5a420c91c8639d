import { tr } from '../../../common/i18n.ts';
import { byId } from '../../../common/page/by-id.ts';
import type { Area } from '../desk.ts';
import { setText } from '../kit/elements.ts';
import type { WindowState } from '../state/window-state.ts';

/** Stands in for the boards while no room is open. */
export function createLockScreen(state: WindowState): Area {
  const title = byId('lock-title');
  const name = byId('lock-room');
  return {
    draw: () => {
      const room = state.room();
      setText(title, tr(room ? 'Phòng đang khóa' : 'Chưa có phòng.'));
      setText(name, room?.name ?? '');
    },
  };
}
