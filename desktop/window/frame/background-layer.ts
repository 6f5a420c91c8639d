import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import type { LivePanel } from '../panel/live-panel.ts';

/** The key that takes the background widgets of the open room's stream off the picture, and brings them back. */
export function createBackgroundLayer({ studio, state, toast }: Desk, live: Pick<LivePanel, 'refreshIfVisible'>): Area {
  return {
    commands: {
      __hide_toggle: async () => {
        const { hidden } = await studio.live.hide(state.selectedRoomId, 'toggle');
        toast(tr(hidden ? 'Đã ẩn lớp nền trên sóng.' : 'Đã hiện lớp nền trên sóng.'));
        await live.refreshIfVisible();
      },
    },
  };
}
