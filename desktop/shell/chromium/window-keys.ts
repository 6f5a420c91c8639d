/*
 * Maps accelerators to callbacks under one normalised text. Registering and removing go through
 * `hotkeyOf`, while `pressed` takes that text as it comes from a page. A change to the map only
 * signals `tellPages`, which gets no list: the current one is read from `hotkeys`.
 */
import type { Keys } from '../shell.ts';

const MODIFIERS = ['ctrl', 'alt', 'shift', 'meta'];
const NAMED_KEYS: Record<string, number> = {
  backspace: 8,
  tab: 9,
  enter: 13,
  escape: 27,
  space: 32,
  pageup: 33,
  pagedown: 34,
  end: 35,
  home: 36,
  left: 37,
  up: 38,
  right: 39,
  down: 40,
  insert: 45,
  delete: 46,
  plus: 187,
};

function keyCode(name: string): number | undefined {
  // "a" gives 65 and "0" gives 48, the codes of the upper-case characters.
  if (/^[a-z\d]$/.test(name)) return name.toUpperCase().charCodeAt(0);
  const [, kind, digits] = /^(num|f)(\d+)$/.exec(name) ?? [];
  // "num5" gives 96 + 5 = 101, and "f5" below gives 111 + 5 = 116.
  if (kind === 'num') return 96 + Number(digits);
  if (kind === 'f') return 111 + Number(digits);
  return NAMED_KEYS[name];
}

/** An accelerator as the pages report the same key: "ctrl,alt:48". */
function hotkeyOf(accelerator: string): string | undefined {
  const parts = accelerator.toLowerCase().split('+');
  const code = keyCode(parts.pop() ?? '');
  if (code === undefined || !parts.every((part) => MODIFIERS.includes(part))) return undefined;
  // Filtering the fixed list makes the order and repeats of modifiers irrelevant: "Shift+Ctrl+A"
  // becomes "ctrl,shift:65".
  return `${MODIFIERS.filter((modifier) => parts.includes(modifier)).join()}:${code}`;
}

/** Accelerators that work while one of the app's windows has the focus. */
export class WindowKeys implements Keys {
  readonly systemWide = false;
  readonly #fired = new Map<string, () => void>();
  readonly #tellPages: () => void;
  #hasChanged = false;

  /** `tellPages` is called once after any number of changes made at one go. */
  constructor(tellPages: () => void) {
    this.#tellPages = tellPages;
  }

  /** The keys that pages must take and report. */
  get hotkeys(): string[] {
    return [...this.#fired.keys()];
  }

  pressed(hotkey: string): void {
    this.#fired.get(hotkey)?.();
  }

  register(accelerator: string, fired: () => void): boolean {
    const hotkey = hotkeyOf(accelerator);
    if (!hotkey || this.#fired.has(hotkey)) return false;
    this.#fired.set(hotkey, fired);
    this.#change();
    return true;
  }

  unregister(accelerator: string): void {
    // An unreadable accelerator becomes '', which `register` refuses to store, so nothing is
    // deleted.
    if (this.#fired.delete(hotkeyOf(accelerator) ?? '')) this.#change();
  }

  isRegistered(accelerator: string): boolean {
    return this.#fired.has(hotkeyOf(accelerator) ?? '');
  }

  unregisterAll(): void {
    this.#fired.clear();
    this.#change();
  }

  #change(): void {
    if (this.#hasChanged) return;
    this.#hasChanged = true;
    queueMicrotask(() => {
      // Lowered before the call, so that a change made inside `tellPages` queues another round.
      this.#hasChanged = false;
      this.#tellPages();
    });
  }
}
