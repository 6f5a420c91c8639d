/*
 * Feeds small rooms and changes to validateRoomPatch and mapRoomForPublish and pins the stored
 * result, or the exact status and sentence of the refusal. Starting rooms that need content are
 * built with change, so they have already passed the same rules that a test then tries to break.
 * The tests share only constants and small helpers, so their order doesn't matter.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Pad, Room } from './room.ts';
import { GIFT_CATEGORY_ID, makeRoom, mapRoomForPublish, validateRoomPatch } from './room-rules.ts';

const assets = [{ id: 'kick' }, { id: 'song' }, { id: 'tune' }];
/**
 * Without more, the pad names no category and no slot, so the rules place it in the default
 * category at its index in the list.
 */
const pad = (id: string, more: Partial<Pad> = {}) => ({ id, label: id, ...more });
const refusal = (message: string, status = 400) => ({ status, message });

/** Applies changes one after the other, each on the version that the one before it made. */
function change(room: Room, ...changes: object[]): Room {
  // A patch that brings its own version overrides the one filled in here. Starting at version 1,
  // two patches end at version 3.
  return changes.reduce<Room>(
    (before, patch) => validateRoomPatch(before, { version: before.version, ...patch }, assets),
    room,
  );
}

test('a change raises the version by one and touches only what it names', () => {
  // Freezing makes a write to the room's own members throw, so the test also shows that the old
  // record isn't changed in place. auth is no member of Room and stands for data that must be
  // carried over.
  const room = Object.freeze({ ...makeRoom('Phòng 1'), auth: { version: 3 } });
  assert.deepEqual(validateRoomPatch(room, { version: 1 }, []), { ...room, version: 2 });

  const changed = change(room, { name: ' Phòng 2 ', settings: { threshold: 0.5 } });
  assert.deepEqual(changed, { ...room, version: 2, name: 'Phòng 2', settings: { ...room.settings, threshold: 0.5 } });

  assert.throws(
    () => validateRoomPatch(changed, { version: 1 }, []),
    refusal('Room changed on another computer. Reload and try again.', 409),
  );
  // These are refused with 400 before the comparison with the room's version: 0 would otherwise
  // look merely stale, and 2 ** 53 is one above the largest safe integer.
  for (const version of [0, 1.5, '1', undefined, 2 ** 53]) {
    assert.throws(() => validateRoomPatch(room, { version }, []), refusal('A positive room version is required.'));
  }
});

test('each fault of a change has its own sentence', () => {
  // Both pads have slot 1, which is allowed because a is in fun and b in default. Ctrl+A and Cmd+A
  // count as different keys, and song may be listed twice.
  const busy = change(makeRoom('Phòng'), {
    categories: [
      { id: 'default', name: 'Mặc định', slots: 4 },
      { id: 'fun', name: 'Vui', slots: 2 },
    ],
    pads: [pad('a', { shortcut: 'Ctrl+A', categoryId: 'fun', slot: 1 }), pad('b', { shortcut: 'Cmd+A', slot: 1 })],
    playlist: ['song', 'song'],
  });
  const byDefault = { id: 'default', name: 'Mặc định', slots: 4 };
  // Only the first fault is reported, so each patch must pass the checks that come before its own.
  // The 80 letters with a space on either side make 82 characters and are refused, so the length
  // counts before trimming. In the row on unique slots, pad b names no slot and gets its index 1,
  // where a already is.
  const faults: [string, object][] = [
    ['Unknown field.', { id: 'x' }],
    ['Room name must be 1–80 characters without control characters.', { name: ' ' }],
    ['Room name must be 1–80 characters without control characters.', { name: ` ${'x'.repeat(80)} ` }],
    ['Expected a JSON object.', { appearance: null }],
    ['Invalid room color.', { appearance: {} }],
    ['A room must contain between 1 and 20 categories.', { categories: null }],
    [
      'Category slots must be an integer between 1 and 96.',
      { categories: [byDefault, { id: 'c', name: 'c', slots: 0 }] },
    ],
    [
      'Pad references an unknown category. Reassign or remove its pads in the same update before deleting a category.',
      { categories: [byDefault] },
    ],
    [
      'Pad slot is outside its category. Move or remove affected pads before reducing slots.',
      { categories: [byDefault, { id: 'fun', name: 'Vui', slots: 1 }] },
    ],
    ['Pad slots must be unique within each category.', { pads: [pad('a', { slot: 1 }), pad('b')] }],
    ['Pad references an unknown audio file.', { pads: [pad('a', { assetId: 'gone' })] }],
    ['Shortcuts must be unique within a room.', { pads: [pad('a', { shortcut: 'F1' }), pad('b', { shortcut: 'f1' })] }],
    ['Invalid pad color.', { pads: [pad('a', { color: 'Violet' })] }],
    ['Pad volume must be between 0 and 2.', { pads: [pad('a', { volume: 2.5 })] }],
    ['Playlist must contain at most 500 known audio ids.', { playlist: ['song', 'gone'] }],
    ['Track settings reference audio outside the playlist.', { trackSettings: { tune: {} } }],
    ['Track shortcut must be a string.', { trackSettings: { song: { shortcut: null } } }],
    ['Trim end must be later than trim start.', { trackSettings: { song: { trimStart: 3, trimEnd: 3 } } }],
    [
      'Shortcuts must be unique across pads and playlist tracks.',
      { trackSettings: { song: { shortcut: 'control+a' } } },
    ],
    ['threshold must be between 0.001 and 1.', { settings: { threshold: 0 } }],
    [
      'A dancer prefix conflicts with a standalone letter shortcut.',
      {
        pads: [pad('a', { shortcut: 'n' })],
        dancers: [{ id: 'n', name: 'N', color: '#000000', prefix: 'N', lists: {} }],
      },
    ],
  ];
  for (const [message, patch] of faults) assert.throws(() => change(busy, patch), refusal(message));
});

test('a change of the pads alone still meets the keys of playlist and Dancers', () => {
  const lists = { s15: [{ id: 't', label: 't', assetId: null, shortcut: 'F5' }] };
  const room = change(makeRoom('Phòng'), {
    playlist: ['song'],
    trackSettings: { song: { shortcut: 'F6' } },
    dancers: [{ id: 'n', name: 'N', color: '#000000', lists }],
  });
  assert.throws(
    () => change(room, { pads: [pad('a', { shortcut: 'f5' })] }),
    refusal('Shortcuts must be unique across every track and pad in a room.'),
  );
  assert.throws(
    () => change(room, { pads: [pad('a', { shortcut: 'f6' })] }),
    refusal('Shortcuts must be unique across pads and playlist tracks.'),
  );
  // Pads are handed to validateDancers as well, so a pad may not take the id of a Dancer's track
  // either.
  assert.throws(
    () => change(room, { pads: [pad('t')] }),
    refusal('Dancer track IDs must be valid and unique across the room.'),
  );
});

test('texts and colours are stored as the pages expect them', () => {
  const room = change(makeRoom('Phòng'), {
    categories: [
      { id: GIFT_CATEGORY_ID, name: 'Quà', slots: 0 },
      { id: 'default', name: ' Nền ', slots: 2 },
    ],
    appearance: { color: '#AABBCC' },
    pads: [{ id: 'a', label: ' A ', assetId: '', color: '#AABBCC', shortcut: 'control+a' }],
    playlist: ['song', 'tune', 'song'],
    trackSettings: { song: { label: ' ', trimEnd: null }, tune: { volume: 0.5 } },
  });
  assert.deepEqual(room.appearance, { color: '#aabbcc' });
  // The pad's colour keeps its capitals while the room's is lowered, an empty audio id becomes
  // null, and the missing volume, place and playback get their defaults.
  assert.deepEqual(room.pads, [
    {
      id: 'a',
      label: 'A',
      assetId: null,
      shortcut: 'control+a',
      color: '#AABBCC',
      volume: 1,
      categoryId: 'default',
      slot: 0,
      playback: { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 },
    },
  ]);
  assert.equal(room.trackSettings.song?.label, '');

  // Taking song off the playlist drops its settings although the change doesn't name
  // trackSettings; left in, they would refer to audio outside the playlist and be refused.
  const later = change(room, { playlist: ['tune'] }, { appearance: { color: null } });
  assert.deepEqual(Object.keys(later.trackSettings), ['tune'], 'settings go with their track');
  assert.deepEqual(later.appearance, { color: null });
});

test('a list of pads from an older client keeps every position', () => {
  const pads = Array.from({ length: 50 }, (_, index) => pad(`p${index}`));
  const room = change(makeRoom('Phòng'), { pads });
  assert.equal(room.categories[0]?.slots, 50);
  assert.deepEqual(
    room.pads.map(({ slot }) => slot),
    pads.map((_, index) => index),
  );
  // Once a change names categories, nothing grows: 40 slots end at 39, so p40 is refused.
  assert.throws(
    () => change(makeRoom('Phòng'), { pads, categories: makeRoom('').categories }),
    refusal('Pad slot is outside its category. Move or remove affected pads before reducing slots.'),
  );
});

test('a copy kept on a PC becomes one change for the server', () => {
  const kept = change(makeRoom('Phòng'), {
    pads: [pad('a', { assetId: 'kick' }), pad('b')],
    playlist: ['song', 'tune'],
    trackSettings: { song: { volume: 0.5 } },
    dancers: [{ id: 'n', name: 'N', color: '#000000', lists: { s15: [{ id: 't', label: 't', assetId: 'kick' }] } }],
  });
  const copy = { ...kept, version: 9, baseVersion: 7, localOnly: true };
  const patch = mapRoomForPublish(copy, { kick: 'kick2', song: 'song2' });
  assert.equal(patch.version, 7);
  assert.equal(patch.appearance, undefined);

  const onServer = { ...makeRoom('Phòng'), version: 7 };
  // The list has neither kick nor song, so an id left unmapped in a pad or the playlist would be
  // refused; tune keeps its id because the mapping doesn't name it.
  const published = validateRoomPatch(onServer, patch, [{ id: 'kick2' }, { id: 'song2' }, { id: 'tune' }]);
  assert.deepEqual(
    published.pads.map(({ assetId }) => assetId),
    ['kick2', null],
  );
  assert.deepEqual(published.playlist, ['song2', 'tune']);
  assert.deepEqual(Object.keys(published.trackSettings), ['song2']);
  assert.equal(published.dancers[0]?.lists.s15[0]?.assetId, 'kick2');
  // An empty target is an error, not a sign to keep the old id.
  assert.throws(() => mapRoomForPublish(copy, { kick: '' }), refusal('Invalid published audio id.'));
});
