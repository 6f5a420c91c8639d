/*
 * Lets the user pick a command, press a key for it and save or clear that key. A pressed key waits
 * in `pending` and reaches the settings only through `save`, which first compares it with the
 * other bindings. Keys are stored in one of two sets, picked by the current mode, and
 * `shortcuts.bindings` is called after each change of the stored keys or the mode. Choosing a
 * command, storing a key, changing the mode and opening the page all drop what was pending.
 */
import {
  ACTIONS,
  type ActionId,
  commandKey,
  conflictingShortcut,
  eventShortcut,
  normalizeShortcut,
} from '../../../common/keys/shortcut-settings.ts';
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Desk } from '../desk.ts';
import type { Shortcuts } from '../keys/shortcuts.ts';
import { setChosen } from '../kit/controls.ts';
import { btn, el, setText } from '../kit/elements.ts';
import { shortcutText } from '../tiles/tile.ts';
import type { SettingsPage } from './settings-page.ts';

export type KeyRegistry = Pick<Shortcuts, 'allBindings' | 'bindings' | 'turn'>;

/** The keys of the commands, one set for each mode of the shortcuts. */
export function createKeysPage({ settings, saveSettings, act }: Desk, shortcuts: KeyRegistry): SettingsPage {
  const heading = byId('shortcut-heading');
  const mode = byId('shortcut-mode', HTMLSelectElement);
  const turn = byId('shortcuts-turn');
  const name = byId('command-name');
  const description = byId('command-description');
  const capture = byId('command-key', HTMLInputElement);
  const saveButton = byId('command-save', HTMLButtonElement);
  const clearButton = byId('command-clear', HTMLButtonElement);
  const status = byId('command-status');
  let chosen: (typeof ACTIONS)[number] = ACTIONS[0];
  /** What was pressed last and isn't saved yet. */
  let pending = '';

  // The buttons are made once; `draw` only renews their keys and the mark of the chosen one.
  const commands = ACTIONS.map((action) => {
    const button = btn('', '', () => {
      chosen = action;
      setText(status, '');
      showStored();
    });
    button.dataset.command = action.id;
    const key = el('kbd');
    button.append(el('span', 'cut', action.name), key);
    return { id: action.id, button, key };
  });
  byId('command-list').append(...commands.map(({ button }) => button));

  // Worked out at each call, so a change of mode makes reading and storing use the other set at
  // once.
  const keySet = () => (settings.shortcutMode === 'local' ? 'commandKeysLocal' : 'commandKeysGlobal');
  const keyOf = (id: ActionId) => commandKey(settings[keySet()], id);

  function draw(): void {
    const isGlobal = settings.shortcutMode === 'global';
    setText(heading, tr(isGlobal ? 'Chế độ phím tắt toàn cục' : 'Phím tắt chỉ trong cửa sổ app'));
    mode.value = settings.shortcutMode;
    setText(turn, tr(settings.shortcuts ? 'Tắt phím tắt' : 'Bật phím tắt'));
    for (const { id, button, key } of commands) {
      setChosen(button, id === chosen.id);
      setText(key, shortcutText(keyOf(id)));
    }
    setText(name, chosen.name);
    setText(description, chosen.description);
    // Shows the pending key, not the stored one, so a redraw in between doesn't lose a key that
    // was just pressed.
    capture.value = pending;
    // The key of `__stop_all` can be seen but not changed.
    for (const control of [capture, saveButton, clearButton]) control.disabled = chosen.id === '__stop_all';
  }

  /** Forgets a key that was pressed and not saved. */
  function showStored(): void {
    pending = keyOf(chosen.id);
    draw();
  }

  async function store(key: string): Promise<void> {
    // Copies the set and replaces one entry, so the other commands keep theirs. A cleared key
    // stays in the set as an empty string, which differs from having no entry: without one,
    // `commandKey` can still give a default key.
    settings[keySet()] = { ...settings[keySet()], [chosen.id]: key };
    saveSettings();
    await shortcuts.bindings();
    showStored();
  }

  async function save(): Promise<void> {
    // Brought to its normal form before the comparison, so the form that is checked is also the
    // one stored.
    const key = normalizeShortcut(pending);
    const taken = conflictingShortcut(shortcuts.allBindings(), chosen.id, key);
    if (taken) {
      // An owner that isn't among the commands is told as a sound pad. The error leaves settings
      // and `pending` untouched, so the refused key stays in the field.
      const owner = ACTIONS.find(({ id }) => id === taken.id)?.name ?? tr('một ô âm thanh');
      throw new Error(tr('Phím này đã được gán cho {0}.', [owner]));
    }
    await store(key);
    setText(status, tr('Đã lưu {0} trên PC.', [key || tr('phím trống')]));
  }

  capture.addEventListener('keydown', (event) => {
    // The key is captured, not typed, and listeners further up don't hear it as a command.
    event.preventDefault();
    event.stopPropagation();
    // Repeats of a held key and events that give no shortcut leave the pending key as it is.
    const key = event.repeat ? '' : eventShortcut(event);
    if (!key) return;
    pending = key;
    capture.value = key;
    setText(status, tr('Bấm Lưu phím để áp dụng.'));
  });
  saveButton.addEventListener('click', () => act(save));
  clearButton.addEventListener('click', () =>
    act(async () => {
      await store('');
      setText(status, tr('Đã xóa gán phím.'));
    }),
  );
  mode.addEventListener('change', () =>
    act(async () => {
      settings.shortcutMode = mode.value === 'local' ? 'local' : 'global';
      saveSettings();
      await shortcuts.bindings();
      showStored();
    }),
  );
  turn.addEventListener('click', () => act(() => shortcuts.turn(!settings.shortcuts)));
  return { draw, open: showStored };
}
