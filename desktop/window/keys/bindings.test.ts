/*
 * Checks that `roomBindings` leaves out keys it can't use, and that `checkDancerCommands` raises
 * when a command clashes with a Dancer's keys.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fullRoom, sampleRoom, testPad } from '../testing/rooms.ts';
import { checkDancerCommands, roomBindings } from './bindings.ts';

test('one unreadable key leaves all the others at work, the emergency stop first of all', () => {
  const room = sampleRoom();
  room.pads = [testPad('broken', 'Hỏng', 5, { shortcut: 'Hyper+Q' }), testPad('good', 'Tốt', 6, { shortcut: 'alt+q' })];
  room.trackSettings = {
    music: { shortcut: 'F3', volume: 1, playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 },
  };
  // `Ctrl+` names no key, so its command is handed on with an empty text and gets no binding. F9
  // and Ctrl+Alt+0 in the result aren't given here: `availableBindings` adds them.
  const { bindings, unreadable } = roomBindings(room, { __music_toggle: 'Ctrl+', __window_toggle: 'F2' });
  assert.deepEqual(bindings, [
    { id: 'good', shortcut: 'Alt+Q' },
    { id: '__track_music', shortcut: 'F3' },
    { id: '__hide_toggle', shortcut: 'F9' },
    { id: '__window_toggle', shortcut: 'F2' },
    { id: '__stop_all', shortcut: 'Ctrl+Alt+0' },
  ]);
  assert.deepEqual(unreadable, ['Hyper+Q', 'Ctrl+']);
});

test('a hidden Dancer has no keys, and none may take a command’s', () => {
  const room = fullRoom();
  const [first, ...others] = room.dancers;
  assert.ok(first);
  const keysOf = (hidden: boolean) =>
    roomBindings({ ...room, dancers: [{ ...first, hidden }, ...others] }, {}).bindings.filter(({ shortcut }) =>
      shortcut.startsWith('A+'),
    ).length;
  assert.deepEqual([keysOf(true), keysOf(false) > 0], [0, true]);

  checkDancerCommands(room, room.dancers, [{}, { __music_toggle: 'Ctrl+M' }]);
  for (const key of ['A', '7']) {
    // The empty first mode has no clash, so this raises only if the second is checked as well. A
    // lone letter or digit already clashes, being part of a chord such as A+1.
    const taken = () => checkDancerCommands(room, room.dancers, [{}, { __music_toggle: key }]);
    assert.throws(taken, { message: new RegExp(`^Phím A\\+\\d+ trùng với phím chức năng ${key}\\.`) });
  }
});
