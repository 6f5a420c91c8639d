import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { Keys, Value } from '../../shell/shell.ts';
import { createGlobalShortcuts } from './global-shortcuts.ts';
import { standInHooks } from './testing/stand-in-hook.ts';

/** The keys of a desktop on which other programs hold some. */
class DesktopKeys implements Keys {
  readonly systemWide = true;
  readonly held = new Map<string, () => void>();
  readonly others = new Set<string>();
  /** How often one was registered. */
  taken = 0;

  register(accelerator: string, fired: () => void): boolean {
    if (accelerator === 'F24') throw new TypeError('No such key.');
    if (this.others.has(accelerator) || this.held.has(accelerator)) return false;
    this.held.set(accelerator, fired);
    this.taken++;
    return true;
  }

  unregister(accelerator: string): void {
    this.held.delete(accelerator);
  }

  isRegistered(accelerator: string): boolean {
    return this.held.has(accelerator);
  }

  unregisterAll(): void {
    this.held.clear();
  }
}

function open(t: TestContext, platform: NodeJS.Platform = 'win32') {
  const keys = new DesktopKeys();
  const told: Value[] = [];
  const window = { focused: true };
  const { spawn, started } = standInHooks();
  const shortcuts = createGlobalShortcuts({
    keys,
    mainWindow: {
      window,
      send: (event, value) => told.push(`${event} ${value}`) > 0,
      toggle: () => told.push('toggled') > 0,
    },
    platform,
    spawn,
  });
  t.after(() => shortcuts.close());
  return { ...shortcuts, ...shortcuts.operations, keys, told, window, started };
}

const STOP = { id: '__stop_all', shortcut: 'Ctrl+Alt+0' };

test('keys that can not work are answered as they were written, and the others work', async (t) => {
  const { setShortcuts, keys, told, started } = open(t);
  keys.others.add('F5');
  const written = [
    ['a', 'control+alt+0'],
    ['b', 'S'],
    ['c', 'num3'],
    ['d', 'shift + s'],
    ['e', 's+3'],
    ['f', 'f5'],
    ['g', 'F24'],
    ['h', 'Meta+A'],
    ['i', 'S+3'],
    ['j', ''],
    ['k', 'A'.repeat(81)],
    ['l', 'F6'],
    ['m', 'F6'],
    ['__window_toggle', 'F7'],
  ].map(([id, shortcut]) => ({ id, shortcut }));
  const failed = await setShortcuts([...written, STOP, null, { id: 7, shortcut: 'F8' }], true);
  assert.deepEqual(failed, ['Meta+A', 'control+alt+0', 'S', 'num3', 'f5', 'F24', 'S+3']);
  assert.deepEqual([...keys.held.keys()], ['Ctrl+Alt+0', 'Shift+S', 'F6', 'F7']);

  for (const press of keys.held.values()) press();
  started[0]?.say('CHORD\t1\tS+3');
  await t.waitFor(() => assert.equal(told.length, 5), { timeout: 30_000 });
  assert.deepEqual(told, ['shortcut __stop_all', 'shortcut d', 'shortcut m', 'toggled', 'shortcut e']);

  const many = Array.from({ length: 3073 }, () => ({ id: 'a', shortcut: 'F1' }));
  await assert.rejects(async () => setShortcuts(many, true), { message: 'Danh sách phím tắt không hợp lệ.' });
  assert.equal(keys.held.size, 4);
  assert.deepEqual(await setShortcuts(many.slice(1), true), []);
  assert.deepEqual(await setShortcuts('nothing', false), []);
  assert.equal(keys.held.size, 0);
});

test('a list that comes again leaves its keys in place; only what changed is taken anew', async (t) => {
  const { setShortcuts, keys } = open(t);
  const list = [{ id: 'a', shortcut: 'F1' }, { id: 'b', shortcut: 'F2' }, STOP];
  await setShortcuts(list, true);
  await setShortcuts(list, true);
  assert.equal(keys.taken, 3);
  await setShortcuts(list.with(0, { id: 'c', shortcut: 'F1' }), true);
  assert.equal(keys.taken, 4);
  keys.unregisterAll();
  assert.deepEqual(await setShortcuts(list, true), []);
  assert.equal(keys.held.size, 3);
});

test('a key that is held plays once more at most, one pressed twice plays twice, and the emergency stop always', async (t) => {
  const { setShortcuts, keys, told } = open(t);
  await setShortcuts([{ id: 'a', shortcut: 'F1' }, STOP], true);
  let now = 5000;
  t.mock.method(performance, 'now', () => now);
  const press = (key: string, ...waits: number[]) => {
    for (const wait of waits) {
      now += wait;
      keys.held.get(key)?.();
    }
    return told.splice(0).length;
  };
  // Windows waits before it repeats a key for the first time.
  assert.equal(press('F1', 0, 500, ...Array(60).fill(33)), 2);
  assert.equal(press('F1', 120, 120), 2);
  assert.equal(press('Ctrl+Alt+0', 0, 33, 1), 3);
});

test('dialogs and text fields have all keys to themselves but the emergency stop', async (t) => {
  const { setShortcuts, setShortcutUIState, updateShortcutGate, keys, told, window } = open(t);
  const list = [{ id: 'a', shortcut: 'F1' }, STOP];
  await setShortcuts(list, true);
  const late = keys.held.get('F1');

  setShortcutUIState({ dialog: true, input: false });
  assert.deepEqual([...keys.held.keys()], ['Ctrl+Alt+0']);
  late?.();
  keys.held.get('Ctrl+Alt+0')?.();
  assert.deepEqual(told.splice(0), ['shortcut __stop_all']);

  // A list that comes meanwhile waits for the dialog's end.
  await setShortcuts([...list, { id: 'b', shortcut: 'F2' }], true);
  assert.equal(keys.held.size, 1);
  keys.others.add('F1');
  setShortcutUIState({ dialog: false, input: false });
  assert.deepEqual([...keys.held.keys()], ['Ctrl+Alt+0', 'F2']);
  assert.deepEqual(told, ['shortcut-error Không khôi phục được phím: F1']);

  // The field keeps its focus within the page when the MC turns to another program.
  setShortcutUIState({ dialog: false, input: true });
  assert.equal(keys.held.size, 1);
  window.focused = false;
  updateShortcutGate();
  assert.equal(keys.held.size, 2);

  for (const state of [undefined, {}, { dialog: 1, input: false }]) {
    assert.throws(() => setShortcutUIState(state), { message: 'Trạng thái phím không hợp lệ.' });
  }
});

test('without Windows the chords are told as missing, once, and the keys work', async (t) => {
  const { setShortcuts, setShortcutUIState, keys, told } = open(t, 'linux');
  const list = [
    { id: 'a', shortcut: 'F1' },
    { id: 'b', shortcut: 'S+3' },
  ];
  assert.deepEqual(await setShortcuts(list, true), ['S+3']);
  for (const dialog of [true, false, true, false]) setShortcutUIState({ dialog, input: false });
  assert.deepEqual(await setShortcuts(list, true), ['S+3']);
  assert.deepEqual([...keys.held.keys()], ['F1']);
  assert.deepEqual(told, ['shortcut-error Phím chữ + số toàn hệ thống hiện cần Windows.']);
});
