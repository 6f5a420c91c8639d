import type { Keys } from '../../shell/shell.ts';

/** The key that stops all sound works whatever else is going on. */
export const STOP_ALL = '__stop_all';

/** Windows presses a held key again every 33 ms; a hand takes longer between two presses. */
const REPEATS_WITHIN_MS = 100;

export interface GateEntry {
  id: string;
  /** In normal form. */
  shortcut: string;
  /** As the MC's list has it: failures are told by it. */
  text: string;
}

export interface ShortcutGate {
  /** Replaces the wanted keys, by none unless `enabled`. Answers those that could not be taken. */
  configure(entries: readonly GateEntry[], enabled: boolean): string[];
  /** While blocked all keys but the emergency stop are released. Answers those that could not be taken back. */
  setBlocked(blocked: boolean): string[];
}

export interface ShortcutGateOptions {
  registrar: Pick<Keys, 'register' | 'unregister' | 'isRegistered'>;
  dispatch(id: string): void;
}

/** Keeps the registered keys in line with what is wanted, and never lets go of one that stays. */
export function createStandardShortcutGate({ registrar, dispatch }: ShortcutGateOptions): ShortcutGate {
  let wanted: readonly GateEntry[] = [];
  let isBlocked = false;
  /** The id that each registered key stands for. */
  const active = new Map<string, string>();

  const isFree = (id: string) => !isBlocked || id === STOP_ALL;

  const take = (shortcut: string, id: string): boolean => {
    let pressedAt = -REPEATS_WITHIN_MS;
    try {
      return registrar.register(shortcut, () => {
        const isRepeat = performance.now() - pressedAt < REPEATS_WITHIN_MS;
        pressedAt = performance.now();
        if (id === STOP_ALL || (isFree(id) && !isRepeat)) dispatch(id);
      });
    } catch {
      return false;
    }
  };

  const align = (): string[] => {
    // Of several entries with one key the last has it.
    const due = new Map(wanted.filter(({ id }) => isFree(id)).map((entry) => [entry.shortcut, entry]));
    for (const [shortcut, id] of active) {
      if (due.get(shortcut)?.id === id) continue;
      registrar.unregister(shortcut);
      active.delete(shortcut);
    }
    const failed: string[] = [];
    for (const { id, shortcut, text } of due.values()) {
      if (active.has(shortcut) && registrar.isRegistered(shortcut)) continue;
      if (take(shortcut, id)) active.set(shortcut, id);
      else failed.push(text);
    }
    return failed;
  };

  return {
    configure(entries, enabled) {
      wanted = enabled ? [...entries] : [];
      return align();
    },
    setBlocked(blocked) {
      isBlocked = blocked;
      return align();
    },
  };
}
