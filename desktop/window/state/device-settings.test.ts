/*
 * Reads stored texts through `readDeviceSettings` from a storage that holds one fixed text, and
 * checks both the settings and what was written back. `written` stays undefined when a read saves
 * nothing.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readDeviceSettings } from './device-settings.ts';

function read(text: string | null) {
  let written: string | undefined;
  const settings = readDeviceSettings({
    getItem: () => text,
    setItem: (_key, value) => {
      written = value;
    },
  });
  return { settings, written };
}

test('settings that are missing or damaged take their defaults', () => {
  const defaults = read(null).settings;
  assert.deepEqual(
    [defaults.audioLatency, defaults.masterVolume, defaults.shortcutMode, defaults.volumeStep, defaults.quickEdit],
    [0.08, 100, 'global', 10, true],
  );
  // The last text is a good record with three bad fields: 0.05 is none of the `LATENCIES`, so it
  // is read as 0.08.
  for (const text of ['{', '[1]', '5', 'null', '{"volumeRooms":"x","manualDuck":3,"audioLatency":0.05}']) {
    assert.deepEqual(read(text).settings, defaults, text);
  }
});

test('the first default of the master volume is raised once', () => {
  const raised = read('{"masterVolume":76,"shortcuts":true}');
  assert.equal(raised.settings.masterVolume, 100);
  assert.equal(raised.settings.shortcuts, true);
  // The first read saved `volumeSchema` 2 along with the 100, so this one has nothing to raise or
  // write.
  const again = read(raised.written ?? '');
  assert.deepEqual(again.settings, raised.settings);
  assert.equal(again.written, undefined);
  assert.equal(read('{"masterVolume":150}').settings.masterVolume, 150);
  assert.equal(read('{"masterVolume":76,"volumeSchema":2}').settings.masterVolume, 76);
});
