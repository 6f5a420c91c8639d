/** What the recogniser reads of a key event; a page's own `KeyboardEvent` fits as it is. */
export interface ChordKeyEvent {
  /** `keydown` and `keyup` are read, `blur` and `reset` forget everything, any other type is ignored. */
  type: string;
  key?: string;
  /** The key's place on the keyboard, which stays the same whatever the layout and the modifiers. */
  code?: string;
  repeat?: boolean;
  ctrlKey?: boolean;
  altKey?: boolean;
  shiftKey?: boolean;
  metaKey?: boolean;
  isComposing?: boolean;
}

export interface DancerChordOptions {
  prefixes?: readonly string[];
  /** How long a letter may be held before its number counts no more: 250 to 30000, 8000 when not given. */
  timeoutMs?: number;
  now?: () => number;
}

const CHORD_NUMBER = /^[1-9]\d{0,2}$/;
const CANCELLING_KEYS = new Set(['Control', 'Alt', 'Shift', 'Meta', 'Escape']);

/**
 * Recognises a Dancer's chord: hold her letter, type a number from 1 to 999, release the letter. No timer runs: a
 * letter held too long is noticed at the next key.
 */
export class DancerChord {
  #prefixes = new Set<string>();
  readonly #timeoutMs: number;
  readonly #now: () => number;
  #prefix = '';
  #digits = '';
  #startedAt = 0;
  /** Keys that are down, so that auto-repeat starts and cancels nothing. */
  readonly #held = new Set<string>();

  constructor({ prefixes = [], timeoutMs = Number.NaN, now = Date.now }: DancerChordOptions = {}) {
    this.#timeoutMs = Number.isFinite(timeoutMs) ? Math.min(30_000, Math.max(250, timeoutMs)) : 8000;
    this.#now = now;
    this.setPrefixes(prefixes);
  }

  /** Replaces the letters that may start a chord, and starts afresh. */
  setPrefixes(prefixes: readonly string[]): void {
    if (!Array.isArray(prefixes) || !prefixes.every((prefix) => /^[a-z]$/i.test(prefix))) {
      throw new TypeError('Prefixes must be ASCII letters.');
    }
    this.#prefixes = new Set(prefixes.map((prefix) => prefix.toUpperCase()));
    this.reset();
  }

  /** Call it when the keys go elsewhere: the window loses focus, a dialog or a text field takes them. */
  reset(): void {
    this.#cancel();
    this.#startedAt = 0;
    this.#held.clear();
  }

  /** Answers the chord ("S+13") at the release of the letter that completes it, and null for every other event. */
  handle(event: ChordKeyEvent): string | null {
    if (event.type === 'blur' || event.type === 'reset') {
      this.reset();
      return null;
    }
    if (event.type !== 'keydown' && event.type !== 'keyup') return null;

    const key = readKey(event);
    const physicalKey = event.code || key;
    if (event.type === 'keyup') this.#held.delete(physicalKey);

    const modified = event.ctrlKey || event.altKey || event.shiftKey || event.metaKey || event.isComposing;
    if (modified || CANCELLING_KEYS.has(key)) {
      this.#cancel();
      return null;
    }
    if (this.#prefix && this.#now() - this.#startedAt > this.#timeoutMs) this.#cancel();

    if (event.type === 'keyup') return this.#release(key);
    if (event.repeat || this.#held.has(physicalKey)) return null;
    this.#held.add(physicalKey);
    this.#press(key);
    return null;
  }

  #press(key: string): void {
    if (!this.#prefix) {
      if (!this.#prefixes.has(key)) return;
      this.#prefix = key;
      this.#digits = '';
      this.#startedAt = this.#now();
    } else if (/^\d$/.test(key) && CHORD_NUMBER.test(this.#digits + key)) {
      this.#digits += key;
    } else {
      this.#cancel();
    }
  }

  #release(key: string): string | null {
    if (!this.#prefix || key !== this.#prefix) return null;
    const chord = this.#digits ? `${this.#prefix}+${this.#digits}` : null;
    this.#cancel();
    return chord;
  }

  #cancel(): void {
    this.#prefix = '';
    this.#digits = '';
  }
}

function readKey({ key = '', code = '' }: ChordKeyEvent): string {
  if (/^[a-z]$/i.test(key)) return key.toUpperCase();
  return key || (/^Numpad(\d)$/.exec(code)?.[1] ?? '');
}

/** The stored form of a chord written by hand (" b + 10" gives "B+10"); the empty text for anything else. */
export function normalizeDancerShortcut(value: unknown): string {
  const chord = typeof value === 'string' && /^\s*([a-z])\s*\+\s*([1-9]\d{0,2})\s*$/i.exec(value);
  return chord ? `${chord[1]?.toUpperCase()}+${chord[2]}` : '';
}
