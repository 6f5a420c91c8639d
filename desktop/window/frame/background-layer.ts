import type { Area, Desk } from '../desk.ts';
import type { LivePanel } from '../panel/live-panel.tsx';
import { toggledText } from '../panel/on-air/hide-status.ts';

/** The key that takes the background widgets of the open room's stream off the picture, and brings them back. */
export function createBackgroundLayer({ studio, state, toast }: Desk, live: Pick<LivePanel, 'refreshIfVisible'>): Area {
  return {
    commands: {
      __hide_toggle: async () => {
        toast(toggledText(await studio.live.hide(state.selectedRoomId, 'toggle')));
        await live.refreshIfVisible();
      },
    },
  };
}
