/*
 * Tests the preference store with a real folder and mocked effects. One test follows a change
 * through checking, saving, applying and undoing, then compares memory, disk and the calls to the
 * effects. The other feeds the store files that it has to turn down.
 */
import assert from 'node:assert/strict';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { mock, test } from 'node:test';
import type { Preferences } from '../../common/bridge.ts';
import { DEFAULT_PREFERENCES, PreferenceStore } from './preferences.ts';
import { makeFolder } from './testing/pc.ts';

test('a change that fails anywhere is taken back everywhere', async (t) => {
  const folder = await makeFolder(t);
  const store = new PreferenceStore(folder);
  const setLoginItem = mock.fn(async (_enabled: boolean) => {});
  const applyFloating = mock.fn(async (_preferences: Preferences) => {});
  const effects = { setLoginItem, applyFloating };
  // Unknown names and values, wrong types, an opacity just outside 0.2 to 1 at either end, and a
  // patch that is no record.
  const refused = [
    { playbackMotion: 'invalid' },
    { playbackMotion: true },
    { theme: 'dark' },
    { launchAtLogin: 1 },
    { floatingEnabled: 'yes' },
    { floatingOpacity: 0.19 },
    { floatingOpacity: 1.01 },
    null,
  ];
  for (const patch of refused) await assert.rejects(store.change(patch, effects), /không hợp lệ|phải/);
  // Checking comes before any effect, so a refused patch leaves neither a file nor a login call.
  assert.deepEqual([await readdir(folder), setLoginItem.mock.callCount()], [[], 0]);

  await store.change({ floatingOpacity: 0.2, language: 'en' }, effects);
  // Fails the next call only, so the call that restores the old preferences goes through again.
  applyFloating.mock.mockImplementationOnce(() => Promise.reject(new Error('Không mở được cửa sổ')));
  await assert.rejects(store.change({ launchAtLogin: true, floatingEnabled: true }, effects), /Không mở được cửa sổ/);
  // True comes from the change, false from its undoing. The earlier change did not name
  // launchAtLogin and so made no call.
  assert.deepEqual(
    setLoginItem.mock.calls.map(({ arguments: [enabled] }) => enabled),
    [true, false],
  );
  const kept = { ...DEFAULT_PREFERENCES, floatingOpacity: 0.2, language: 'en' };
  assert.deepEqual(store.current, kept);
  // A second store on the same folder proves that the file was put back too, not just the memory.
  const later = new PreferenceStore(folder);
  await later.read();
  assert.deepEqual(later.current, kept);
});

test('a file that can not be used gives the defaults and one warning', async (t) => {
  const folder = await makeFolder(t);
  const warn = t.mock.method(console, 'warn', () => {});
  const path = join(folder, 'app-preferences.json');
  // Broken JSON, an unknown name, and valid JSON padded with spaces to one byte over the 16,384
  // allowed.
  for (const text of ['{', '{"theme":"dark"}', JSON.stringify({ language: 'en' }).padEnd(16_385)]) {
    await writeFile(path, text);
    const store = new PreferenceStore(folder);
    await store.read();
    assert.deepEqual(store.current, DEFAULT_PREFERENCES);
  }
  assert.equal(warn.mock.callCount(), 3);
});
