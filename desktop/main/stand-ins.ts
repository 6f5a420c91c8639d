import type { ShortcutOperations } from './operations.ts';

/** Stands in the place of the system-wide keys until they are there. */
export const standInShortcuts: ShortcutOperations = {
  setShortcuts(_bindings, enabled) {
    if (enabled) throw new Error('Phím tắt toàn hệ thống chưa có trong bản này.');
    return [];
  },
  setShortcutUIState: () => true,
};
