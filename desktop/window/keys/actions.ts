import { ACTIONS, type ActionId } from '../../../common/keys/shortcut-settings.ts';
import type { Area, Desk } from '../desk.ts';

/**
 * Answers the one function behind every key, chord and button of the floating window. It does what belongs to the id: a
 * command, or playing the pad or track with that id. In a locked room only the emergency stop works.
 */
export function createActions({ state }: Pick<Desk, 'state'>, areas: readonly Area[]): (id: string) => Promise<void> {
  return async (id) => {
    if (id !== '__stop_all') state.requireRoom();
    for (const area of areas) {
      const start = isCommand(id) ? area.commands?.[id] : area.playerOf?.(id);
      if (!start) continue;
      await start();
      return;
    }
  };
}

function isCommand(id: string): id is ActionId {
  return ACTIONS.some((action) => action.id === id);
}
