import { Chain } from '../../../common/chain.ts';
import { commandKey, normalizeShortcut, shortcutsConflict } from '../../../common/keys/shortcut-settings.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isChord } from '../../../common/room/dancers.ts';
import type { Keys, ShellWindow } from '../../shell/shell.ts';
import type { ShortcutOperations } from '../operations.ts';
import type { MainWindow } from '../windows/main-window.ts';
import { createDancerShortcuts, type DancerShortcutsOptions } from './dancer-shortcuts.ts';
import { createStandardShortcutGate, type GateEntry, STOP_ALL } from './standard-shortcut-gate.ts';

const MAX_BINDINGS = 3072;
const MAX_SHORTCUT_LENGTH = 80;

export interface GlobalShortcutsOptions extends Omit<DancerShortcutsOptions, 'onShortcut' | 'onError'> {
  keys: Keys;
  mainWindow: Pick<MainWindow, 'send' | 'toggle'> & { readonly window: Pick<ShellWindow, 'focused'> | null };
}

export interface GlobalShortcuts {
  operations: ShortcutOperations;
  /** Call it when the main window gains or loses the focus. */
  updateShortcutGate(): void;
  /** Releases every key, for good. */
  close(): Promise<void>;
}

/** The keys and chords that play sounds while another program is in front. */
export function createGlobalShortcuts({ keys, mainWindow, ...options }: GlobalShortcutsOptions): GlobalShortcuts {
  const registrations = new Chain();
  let areEnabled = false;
  let page = { dialog: false, input: false };
  let isSuspended = false;

  const gate = createStandardShortcutGate({
    registrar: keys,
    dispatch(id) {
      if (id === '__window_toggle') mainWindow.toggle();
      else mainWindow.send('shortcut', id);
    },
  });
  const dancers = createDancerShortcuts({
    ...options,
    onShortcut(id) {
      if (areEnabled) mainWindow.send('shortcut', id);
    },
    onError: ({ message }) => mainWindow.send('shortcut-error', message),
  });

  /** Answers the shortcuts that don't work, as the page wrote them. */
  const applyShortcuts = async (bindings: unknown, enabled: boolean): Promise<string[]> => {
    areEnabled = enabled;
    if (!enabled) {
      gate.configure([], false);
      await dancers.setBindings([]);
      return [];
    }
    if (!Array.isArray(bindings) || bindings.length > MAX_BINDINGS) {
      throw new Error('Danh sách phím tắt không hợp lệ.');
    }
    const { chords, accelerators, unreadable } = readBindings(bindings);
    const setting = dancers.setBindings(chords);
    const { safe = [], refused = [] } = sortOut(accelerators, chords);
    const taken = gate.configure(safe, true);
    const failedChords = (await setting).map(({ shortcut }) => shortcut);
    return [...unreadable, ...refused.map(({ text }) => text), ...taken, ...failedChords];
  };

  /** A registered key never reaches a text field or a dialog: all but the emergency stop are released for them. */
  const updateShortcutGate = () => {
    const isBlocked = page.dialog || (page.input && mainWindow.window?.focused === true);
    if (isBlocked === isSuspended) return;
    isSuspended = isBlocked;
    const failed = gate.setBlocked(isBlocked);
    if (failed.length > 0) mainWindow.send('shortcut-error', `Không khôi phục được phím: ${failed.join(', ')}`);
    // The chords tell their failures themselves.
    (isBlocked ? dancers.suspend() : dancers.resume()).catch(() => {});
  };

  return {
    operations: {
      setShortcuts: (bindings, enabled) => registrations.run(() => applyShortcuts(bindings, enabled === true)),
      setShortcutUIState(state) {
        const { dialog, input } = isRecord(state) ? state : {};
        if (typeof dialog !== 'boolean' || typeof input !== 'boolean') throw new Error('Trạng thái phím không hợp lệ.');
        page = { dialog, input };
        updateShortcutGate();
        return true;
      },
    },
    updateShortcutGate,
    async close() {
      const stopping = dancers.stop();
      keys.unregisterAll();
      await stopping;
    },
  };
}

function readBindings(bindings: unknown[]): { chords: GateEntry[]; accelerators: GateEntry[]; unreadable: string[] } {
  const read = { chords: [] as GateEntry[], accelerators: [] as GateEntry[], unreadable: [] as string[] };
  for (const binding of bindings) {
    const { id, shortcut: text } = isRecord(binding) ? binding : {};
    if (typeof id !== 'string' || typeof text !== 'string' || text.length > MAX_SHORTCUT_LENGTH) continue;
    try {
      const shortcut = normalizeShortcut(text);
      if (shortcut) read[isChord(shortcut) ? 'chords' : 'accelerators'].push({ id, shortcut, text });
    } catch {
      read.unreadable.push(text);
    }
  }
  return read;
}

/** Refuses the keys that the emergency stop or the typing of a chord needs. The stop comes first. */
function sortOut(accelerators: GateEntry[], chords: GateEntry[]): { safe?: GateEntry[]; refused?: GateEntry[] } {
  const stopKey = commandKey({}, STOP_ALL);
  // All chords of one letter need the same keys.
  const letters = [...new Map(chords.map(({ shortcut }) => [shortcut[0], shortcut])).values()];
  const isRefused = ({ id, shortcut }: GateEntry) =>
    (shortcut === stopKey && id !== STOP_ALL) || letters.some((chord) => shortcutsConflict(shortcut, chord));
  const ordered = accelerators.toSorted((left, right) => Number(right.id === STOP_ALL) - Number(left.id === STOP_ALL));
  return Object.groupBy(ordered, (entry) => (isRefused(entry) ? 'refused' : 'safe'));
}
