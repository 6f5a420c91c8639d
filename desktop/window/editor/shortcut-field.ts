/*
 * Fills the shortcut field from key events instead of typed text. A single key is written when
 * pressed, a chord only when a key is released, so `DancerChord` has to see both the presses and
 * the releases.
 */
import { DancerChord } from '../../../common/keys/dancer-chord.ts';
import { eventShortcut } from '../../../common/keys/shortcut-settings.ts';
import { byId } from '../../../common/page/by-id.ts';

const LETTERS = Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ');

/** Takes the next key pressed as the shortcut; for a Dancer's track also a chord. */
export class ShortcutField {
  readonly #field = byId('track-shortcut', HTMLInputElement);
  readonly #chord = new DancerChord({ prefixes: LETTERS });
  #takesChords = false;

  constructor() {
    this.#field.addEventListener('keydown', (event) => this.#press(event));
    this.#field.addEventListener('keyup', (event) => this.#release(event));
    // Once the focus is gone the releases no longer arrive here, so a half-typed chord is dropped.
    this.#field.addEventListener('blur', () => this.#chord.reset());
    byId('track-shortcut-clear').addEventListener('click', () => this.show(''));
  }

  get value(): string {
    return this.#field.value;
  }

  /**
   * Without a second argument the mode stays as it was, which is how clearing keeps chords
   * allowed.
   */
  show(shortcut: string, takesChords = this.#takesChords): void {
    this.#takesChords = takesChords;
    byId('chord-hint').hidden = !takesChords;
    byId('single-key-hint').hidden = takesChords;
    this.#chord.reset();
    this.#field.value = shortcut;
  }

  #press(event: KeyboardEvent): void {
    // Left to the browser, so that the keyboard can still leave the field.
    if (event.key === 'Tab') return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Backspace' || event.key === 'Delete') {
      this.show('');
      return;
    }
    const shortcut = eventShortcut(event);
    if (this.#takesChords) {
      this.#chord.handle(event);
      // A letter or digit alone belongs to a chord that is being typed.
      if (/^(num)?[A-Z\d]$/.test(shortcut)) return;
    }
    // Empty when the event makes no shortcut; the field then keeps its value.
    if (shortcut) this.#field.value = shortcut;
  }

  #release(event: KeyboardEvent): void {
    const chord = this.#takesChords && this.#chord.handle(event);
    if (!chord) return;
    event.preventDefault();
    event.stopPropagation();
    this.#field.value = chord;
  }
}
