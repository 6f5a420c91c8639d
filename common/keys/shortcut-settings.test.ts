/*
 * Checks the path of a shortcut from typed text or a key press to its one written form, then the
 * list of bindings and the search for clashes. The later functions all normalize first, so the
 * table of written forms underlies the rest.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  availableBindings,
  commandKey,
  conflictingShortcut,
  eventShortcut,
  normalizeShortcut,
  shortcutsConflict,
} from './shortcut-settings.ts';

test('a shortcut has one written form', () => {
  const forms: [written: unknown, normal: string][] = [
    [' alt + ctrl + k ', 'Ctrl+Alt+K'],
    ['shift+control+f5', 'Ctrl+Shift+F5'],
    ['NUM7', 'num7'],
    ['ArrowUp', 'Up'],
    ['Ctrl+Plus', 'Ctrl+Plus'],
    ['b + 10', 'B+10'],
    ['  ', ''],
    [undefined, ''],
  ];
  for (const [written, normal] of forms) {
    assert.equal(normalizeShortcut(written), normal);
    // Normalizing twice must change nothing, because stored shortcuts are normalized again
    // whenever they are listed or compared.
    assert.equal(normalizeShortcut(normal), normal);
  }

  // "B+010" is no chord because of its leading zero, so it is read as separate keys and "010" is
  // the part refused.
  const refusals: [written: string, message: string][] = [
    ['Ctrl++', 'Tên phím không hợp lệ.'],
    ['Ctrl+control+A', 'Phím bổ trợ bị lặp.'],
    ['Shift', 'Chọn một phím chính, có thể kèm Ctrl, Alt hoặc Shift.'],
    ['Ctrl+A+B', 'Chọn một phím chính, có thể kèm Ctrl, Alt hoặc Shift.'],
    ['Meta+A', 'Phím chưa được hỗ trợ: Meta'],
    ['F25', 'Phím chưa được hỗ trợ: F25'],
    ['B+010', 'Phím chưa được hỗ trợ: 010'],
  ];
  for (const [written, message] of refusals) assert.throws(() => normalizeShortcut(written), { message });
});

test('a key press makes a shortcut, or none', () => {
  const press = (key: string, more = {}) => ({
    key,
    code: '',
    ctrlKey: false,
    altKey: false,
    shiftKey: false,
    metaKey: false,
    isComposing: false,
    ...more,
  });
  assert.equal(eventShortcut(press('0', { ctrlKey: true, altKey: true })), 'Ctrl+Alt+0');
  // The keypad digit comes from the key's code, so it holds even when the key reports "Clear".
  assert.equal(eventShortcut(press('Clear', { code: 'Numpad5' })), 'num5');
  assert.equal(eventShortcut(press(' ')), 'Space');
  assert.equal(eventShortcut(press('+')), 'Plus');
  assert.equal(eventShortcut(press('Control', { ctrlKey: true })), '');
  assert.equal(eventShortcut(press('a', { metaKey: true })), '');
  assert.equal(eventShortcut(press('a', { isComposing: true })), '');
  // "!" is not a supported key; the error of normalizeShortcut is caught and becomes the empty
  // text.
  assert.equal(eventShortcut(press('!', { shiftKey: true })), '');
});

test('the bindings of a room are its own, then the actions that have a key', () => {
  assert.deepEqual(
    availableBindings([{ id: 'pad', shortcut: 'alt+q' }, { id: 'silent', shortcut: '' }, { id: 'bare' }]),
    [
      { id: 'pad', shortcut: 'Alt+Q' },
      { id: '__hide_toggle', shortcut: 'F9' },
      { id: '__stop_all', shortcut: 'Ctrl+Alt+0' },
    ],
  );
  assert.equal(commandKey({ __stop_all: 'F1' }, '__stop_all'), 'Ctrl+Alt+0');
  // An empty text counts as a cleared key, so the default F9 doesn't return; only a missing entry
  // brings it back.
  assert.equal(commandKey({ __hide_toggle: '' }, '__hide_toggle'), '');
  assert.throws(() => availableBindings([{ id: 'pad', shortcut: 'Hyper+Q' }]), /Hyper/);
});

test('a chord clashes with the very keys that type it', () => {
  for (const key of ['s', '3', 'num3', 's+3']) assert.ok(shortcutsConflict('S+3', key), key);
  // Two chords may share a letter or digits, and a modifier makes a key distinct from the bare one
  // that a chord uses.
  for (const key of ['S+4', 'T', 'Shift+S', 'Ctrl+3', '']) assert.ok(!shortcutsConflict('S+3', key), key);

  const bindings = [
    { id: 'own', shortcut: 'Ctrl+K' },
    { id: 'other', shortcut: 'S+3' },
  ];
  // A binding never clashes with itself, so an item can keep its own key when saved again.
  assert.equal(conflictingShortcut(bindings, 'own', 'control+k'), undefined);
  assert.equal(conflictingShortcut(bindings, 'new', 'control+k')?.id, 'own');
  // Every single digit clashes with every chord, even one that the chord doesn't contain: 5
  // against S+3.
  assert.equal(conflictingShortcut(bindings, 'new', '5')?.id, 'other');
  assert.equal(conflictingShortcut(bindings, 'new', ''), undefined);
});
