import type { Binding } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import { DancerChord } from '../../../common/keys/dancer-chord.ts';
import { eventShortcut } from '../../../common/keys/shortcut-settings.ts';
import { byId } from '../../../common/page/by-id.ts';
import { isChord } from '../../../common/room/dancers.ts';
import type { Room } from '../../../common/room/room.ts';
import type { Area, Desk } from '../desk.ts';
import { isDialogOpen } from '../kit/dialog.ts';
import { createWatch } from '../kit/watch.ts';
import { type RoomBindings, roomBindings } from './bindings.ts';

const TOGGLE_ID = '__shortcuts_toggle';

const APP_ACTIONS = {
  'pause-effects': '__effects_toggle',
  'toggle-music': '__music_toggle',
  'toggle-duck': '__manual_duck',
  'stop-all': '__stop_all',
} as const;

/** Hears every key of the room, inside the window or, through the main process, from anywhere. */
export class Shortcuts implements Area {
  readonly #desk: Desk;
  readonly #run: (id: string) => unknown;
  readonly #switch = byId('shortcuts-toggle', HTMLInputElement);
  readonly #chord = new DancerChord();
  /** What the keys of the open room do now; made anew whenever they are sent. */
  #keys = readKeys([]);
  readonly #registrations = new Chain();
  readonly #isOtherRoom = createWatch();
  /** The keys that the main process has taken. */
  #sent = '';
  #toldUnreadable = '';
  /** The main process has told why it hears no chords. */
  #chordsExplained = false;
  #uiState = '';

  constructor(desk: Desk, run: (id: string) => unknown) {
    this.#desk = desk;
    this.#run = run;
    this.#switch.checked = desk.settings.shortcuts;
    this.#switch.addEventListener('change', () => desk.act(() => this.turn(this.#switch.checked)));
    this.#hearMainProcess();
    this.#hearWindow();
    this.#tellUIState();
  }

  /** The bindings of the open room in the mode of this PC. Of a locked one only the commands' are known. */
  allBindings(): Binding[] {
    return this.#read(this.#desk.state.room()).bindings;
  }

  /** Turns the keys on or off, this very switch's own excepted. */
  async turn(on: boolean): Promise<void> {
    this.#switch.checked = on;
    this.#desk.settings.shortcuts = on;
    this.#desk.saveSettings();
    this.#desk.render();
    await this.bindings();
  }

  readonly commands = {
    [TOGGLE_ID]: () => this.turn(!this.#desk.settings.shortcuts),
  };

  draw(room: Room | undefined): void {
    if (!this.#isOtherRoom(room) || JSON.stringify(this.#activeBindings()) === this.#sent) return;
    void this.#desk.act(() => this.bindings());
  }

  /** Sends the keys to the main process; answers those that another program holds. */
  bindings(): Promise<string[]> {
    return this.#registrations.run(() => this.#register());
  }

  leave(): void {
    this.#chord.reset();
  }

  async #register(): Promise<string[]> {
    const list = this.#activeBindings();
    this.#keys = readKeys(list);
    this.#chord.setPrefixes([...this.#keys.chordLetters]);
    const isGlobal = this.#isGlobal;
    this.#chordsExplained = false;
    const failed = await this.#desk.studio.setShortcuts(isGlobal ? list : [], isGlobal && list.length > 0);
    this.#sent = JSON.stringify(list);
    if (failed.length > 0 && !(this.#chordsExplained && failed.every(isChord))) {
      this.#desk.toast(`Phím đang bị trùng hoặc ứng dụng khác đang dùng: ${failed.join(', ')}`, true);
    }
    return failed;
  }

  get #isGlobal(): boolean {
    return this.#desk.settings.shortcutMode === 'global';
  }

  #activeBindings(): Binding[] {
    const { bindings, unreadable } = this.#read(this.#desk.state.openRoom());
    const named = unreadable.join(', ');
    if (named && named !== this.#toldUnreadable) this.#desk.toast(`Phím chưa được hỗ trợ: ${named}`, true);
    this.#toldUnreadable = named;
    return this.#desk.settings.shortcuts ? bindings : bindings.filter(({ id }) => id === TOGGLE_ID);
  }

  #read(room: Room | undefined): RoomBindings {
    const { settings } = this.#desk;
    if (!room) return { bindings: [], unreadable: [] };
    return roomBindings(room, this.#isGlobal ? settings.commandKeysGlobal : settings.commandKeysLocal);
  }

  #hearMainProcess(): void {
    const { studio, state, toast, act } = this.#desk;
    studio.onShortcut((id) => {
      const isTyping = document.hasFocus() && takesText(document.activeElement);
      if (id === '__stop_all' || !(state.roomLocked() || isDialogOpen() || isTyping)) void act(() => this.#run(id));
    });
    studio.onShortcutError((message) => {
      this.#chordsExplained = true;
      toast(message, true);
    });
    studio.onAppAction((action) => act(() => this.#run(APP_ACTIONS[action])));
  }

  #hearWindow(): void {
    addEventListener('keydown', (event) => this.#press(event));
    addEventListener('keyup', (event) => this.#followChord(event));
    addEventListener('blur', () => this.#chord.reset());
  }

  #press(event: KeyboardEvent): void {
    this.#followChord(event);
    if (event.repeat || event.defaultPrevented || !this.#hears(event)) return;
    const shortcut = eventShortcut(event);
    if (!shortcut || this.#keys.typesChord(shortcut)) return;
    this.#play(shortcut, event);
  }

  #followChord(event: KeyboardEvent): void {
    if (!this.#desk.settings.shortcuts || !this.#hears(event)) {
      this.#chord.reset();
      return;
    }
    const chord = this.#chord.handle(event);
    if (chord) this.#play(chord, event);
  }

  #play(shortcut: string, event: KeyboardEvent): void {
    const id = this.#keys.ids.get(shortcut);
    if (!id) return;
    event.preventDefault();
    void this.#desk.act(() => this.#run(id));
  }

  /** Whether a key pressed in the window is one for us. */
  #hears({ target }: KeyboardEvent): boolean {
    return !this.#isGlobal && !this.#desk.state.roomLocked() && !isDialogOpen() && !takesText(target);
  }

  /** The main process lets go of the keys while the MC types. */
  #tellUIState(): void {
    const tell = () => {
      const uiState = { dialog: isDialogOpen(), input: takesText(document.activeElement) };
      if (JSON.stringify(uiState) === this.#uiState) return;
      this.#uiState = JSON.stringify(uiState);
      this.#desk.studio.setShortcutUIState(uiState).catch(() => {});
    };
    addEventListener('focusin', tell);
    addEventListener('focusout', () => setTimeout(tell));
    new MutationObserver(tell).observe(document, { subtree: true, attributeFilter: ['open'] });
  }
}

/** The bindings, ready for a key that must sound at once. */
function readKeys(bindings: readonly Binding[]): {
  ids: ReadonlyMap<string, string>;
  chordLetters: ReadonlySet<string>;
  /** Whether the key belongs to the typing of a chord. */
  typesChord(shortcut: string): boolean;
} {
  const ids = new Map<string, string>();
  for (const { id, shortcut } of bindings) if (!ids.has(shortcut)) ids.set(shortcut, id);
  const chordLetters = new Set([...ids.keys()].filter(isChord).map((chord) => chord.charAt(0)));
  return {
    ids,
    chordLetters,
    typesChord: (shortcut) => chordLetters.has(shortcut) || (chordLetters.size > 0 && /^(num)?\d$/.test(shortcut)),
  };
}

/** Whether an element takes what is typed. Switches and sliders don't: keys work on after they were used. */
function takesText(element: EventTarget | null): boolean {
  if (!(element instanceof HTMLElement)) return false;
  if (element instanceof HTMLInputElement) return !/^(checkbox|radio|range|button|submit|color)$/.test(element.type);
  return element.isContentEditable || element.matches('textarea, select');
}
