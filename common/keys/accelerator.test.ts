/*
 * Checks that validShortcut hands accepted text back untouched, while shortcutKey folds case,
 * modifier names and order into a form meant only for comparison.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { shortcutKey, validShortcut } from './accelerator.ts';

test('a shortcut is one key with different modifiers, kept as written', () => {
  // Repeated modifiers are found by lower-cased spelling: "Ctrl+Control+A" passes here,
  // "Ctrl+ctrl+A" fails below.
  for (const text of ['a', 'F24', 'num7', 'Ctrl+Control+A', 'CMDORCTRL+shift+PageUp']) {
    assert.equal(validShortcut(text), text);
  }
  assert.deepEqual([undefined, null, ''].map(validShortcut), ['', '', '']);
  for (const text of [
    'Ctrl',
    'F25',
    'B+10',
    'Ctrl+ctrl+A',
    'A+Ctrl',
    'Ctrl++',
    '+A',
    'Ctrl + A',
    ' A',
    5,
    'a'.repeat(81),
  ]) {
    assert.throws(() => validShortcut(text), { status: 400, message: 'Invalid shortcut.' }, String(text));
  }
});

test('shortcuts are compared by what they press, not by how they are written', () => {
  // The parts are sorted as text, so "B+10" gives "10+b"; shortcutKey itself validates nothing.
  const keys: [string, string][] = [
    ['Ctrl+Shift+A', 'a+ctrl+shift'],
    ['shift+control+a', 'a+ctrl+shift'],
    ['CommandOrControl+Shift+A', 'a+ctrl+shift'],
    ['Command+A', 'a+cmd'],
    ['Option+A', 'a+alt'],
    ['Meta+A', 'a+meta'],
    ['B+10', '10+b'],
  ];
  for (const [text, key] of keys) assert.equal(shortcutKey(text), key);
});
