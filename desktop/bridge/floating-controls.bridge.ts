/*
 * Gives the floating window its two operations of the main process through one shared caller. An
 * action's name is compared with a fixed list first, so an unknown one rejects in the page and
 * nothing is sent.
 */
import type { FloatingAction, FloatingControls } from '../../common/bridge.ts';
import type { PagePort } from '../shell/shell.ts';
import { createCaller } from './caller.ts';

const ACTIONS: readonly FloatingAction[] = ['pause-effects', 'toggle-music', 'toggle-duck', 'stop-all', 'show-main'];

/** The floating window's `window.floatingControls`. */
export function makeBridge(port: PagePort): { floatingControls: FloatingControls } {
  const call = createCaller(port);
  return {
    floatingControls: {
      language: () => call('floating.language'),
      action: async (name) => {
        if (!ACTIONS.includes(name)) throw new Error('Thao tác không hợp lệ.');
        return call('floating.action', name);
      },
    },
  };
}
