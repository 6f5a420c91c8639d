/*
 * Checks the rules for a room's Dancers through the exported functions: defaults, refusals,
 * limits, clashes between keys, and the list of audio files in use. The small builders make valid
 * records, and a test overrides just the member it is about. Refusals are compared by their exact
 * sentence, so a changed wording or order of checks shows up here.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { roomAssetIds, validateDancerOptions, validateDancers } from './dancers.ts';

/**
 * Valid only where "song" is among the assets; `more` comes last so that it can replace any
 * default, even with undefined.
 */
const track = (id: string, more: object = {}) => ({ id, label: id, assetId: 'song', ...more });
const dancer = (id: string, more: object = {}) => ({ id, name: id, color: '#AA00bb', lists: {}, ...more });
/**
 * Builds the longest address up to `length` whose base64 part has whole groups of four. The text
 * before that part has 22 characters, so 51200 leaves 51178, two over a multiple of four, and the
 * result has 51198.
 */
const png = (length: number) => {
  const head = 'data:image/png;base64,iVBORw0KGgoA';
  return head.padEnd(length - ((length - 'data:image/png;base64,'.length) % 4), 'A');
};
/**
 * Given to `assert.throws`, this compares both the status and the message of the error.
 */
const refusal = (message: string | RegExp) => ({ status: 400, message });

test('a Dancer is stored with every default filled in, and nothing that was not given', () => {
  const [stored] = validateDancers([dancer('an', { name: ' An ', lists: { s15: [track('t1')] } })], ['song']);
  assert.deepEqual(stored, {
    id: 'an',
    name: 'An',
    color: '#AA00bb',
    avatar: '',
    prefix: '',
    hidden: false,
    pinned: false,
    icon: 'letter',
    lists: {
      s15: [
        {
          id: 't1',
          label: 't1',
          assetId: 'song',
          shortcut: '',
          volume: 1,
          playback: { playbackRate: 1, trimStart: 0, trimEnd: null, fadeInMs: 0 },
        },
      ],
      s30: [],
      s60: [],
      special: [],
    },
  });
  // What was stored once must pass again unchanged, optional members included. The asset is given
  // as an object here, the other accepted form.
  const full = { ...stored, prefix: 'A', avatar: png(51_200), kind: 'board', listNames: { s30: 'Mở màn' } };
  assert.deepEqual(validateDancers([full], [{ id: 'song' }]), [full]);
});

test('each fault of a Dancer or track has its own sentence', () => {
  // Each value is checked as the second Dancer, after one with the id "first" and the prefix "F";
  // the rows that repeat either of these rely on that. The oversized avatar has 51198 + 4 = 51202
  // characters, still in whole groups, so only its length is at fault.
  const faults: [string, unknown][] = [
    ['Invalid dancer or track fields.', dancer('a', { lists: undefined })],
    ['Invalid dancer or track fields.', dancer('a', { age: 20 })],
    ['Dancer IDs must be valid and unique within a room.', dancer('first')],
    ['Dancer color must be #RRGGBB.', dancer('a', { color: 'pink' })],
    ['Invalid board kind.', dancer('a', { kind: null })],
    ['List name must contain 1–80 characters without control characters.', dancer('a', { listNames: { s15: ' ' } })],
    ['Dancer prefixes must be unique uppercase letters A–Z or empty.', dancer('a', { prefix: 'F' })],
    ['Dancer prefixes must be unique uppercase letters A–Z or empty.', dancer('a', { prefix: 'b' })],
    ['Dancer avatar must be a PNG data URL no larger than 50 KiB.', dancer('a', { avatar: `${png(51_200)}AAAA` })],
    ['Invalid PNG avatar.', dancer('a', { avatar: png(100).replace('iVBO', 'iVBA') })],
    ['Dancer track references unknown audio.', dancer('a', { lists: { s15: [track('t', { assetId: undefined })] } })],
    ['Invalid dancer track shortcut.', dancer('a', { lists: { s15: [track('t', { shortcut: null })] } })],
    ['Invalid track volume.', dancer('a', { lists: { s15: [track('t', { volume: 2.1 })] } })],
    [
      'Trim end must be later than trim start.',
      dancer('a', { lists: { s15: [track('t', { playback: { trimStart: 2, trimEnd: 2 } })] } }),
    ],
  ];
  for (const [message, value] of faults) {
    assert.throws(() => validateDancers([dancer('first', { prefix: 'F' }), value], ['song']), refusal(message));
  }
  // Three ways to lose an id: a pad has it, it begins with two underscores, or a track in an
  // earlier list took it.
  for (const id of ['pad1', '__stop_all', 'twice']) {
    const lists = { s15: [track('twice')], s60: [track(id)] };
    const legacyBindings = [{ id: 'pad1', shortcut: '' }];
    assert.throws(
      () => validateDancers([dancer('a', { lists })], ['song'], { legacyBindings }),
      refusal('Dancer track IDs must be valid and unique across the room.'),
    );
  }
  assert.throws(() => validateDancerOptions({ showIcons: 1 }), refusal('Dancer showIcons must be a boolean.'));
});

test('a room has at most 2000 Dancer tracks, whatever the lists', () => {
  // The names differ by list, so no id repeats and only the count can be at fault.
  const tracks = (name: string, count: number) => Array.from({ length: count }, (_, index) => track(`${name}${index}`));
  const lists = { s15: tracks('a', 500), s30: tracks('b', 500), s60: tracks('c', 500), special: tracks('d', 500) };
  const dancers = [dancer('a', { lists })];
  assert.equal(validateDancers(dancers, ['song']).length, 1);
  // The first Dancer already fills the room with 4 × 500 tracks, so a single one in the next
  // Dancer makes 2001.
  assert.throws(
    () => validateDancers([...dancers, dancer('b', { lists: { s15: tracks('e', 1) } })], ['song']),
    refusal('Dancer lists allow 500 tracks each and 2000 tracks per room.'),
  );
});

test('no two keys of a room can be taken for each other', () => {
  // `others` stand for keys bound outside the Dancers, given as bare shortcut texts.
  const withKeys = (prefix: string, keys: string[], others: string[]) =>
    validateDancers(
      [dancer('a', { prefix, lists: { s15: keys.map((shortcut, index) => track(`t${index}`, { shortcut })) } })],
      ['song'],
      { legacyBindings: others },
    );
  const clash = 'Shortcuts must be unique across every track and pad in a room.';
  const badPrefix = 'A dancer number shortcut must use its dancer prefix.';
  const badShortcut = 'Invalid dancer track shortcut.';
  const digits = 'Dancer number shortcuts conflict with standalone digit shortcuts.';
  // An empty first member means that the keys are accepted. The digits "5" and "Num5" are fine
  // beside a prefix alone and are refused as soon as any track has a chord, whether they belong to
  // a pad or a track.
  const cases: [refused: string, prefix: string, keys: string[], others: string[]][] = [
    ['', 'A', ['A+1', 'A+999', 'Ctrl+A'], ['B']],
    [badPrefix, 'B', ['A+1'], []],
    [badPrefix, '', ['A+1'], []],
    [badShortcut, 'A', ['a+1'], []],
    [badShortcut, 'A', ['A+0'], []],
    [badShortcut, 'A', ['A+01'], []],
    [badShortcut, 'A', ['A+1000'], []],
    [clash, 'A', ['A+1', 'A+1'], []],
    [clash, 'A', ['Ctrl+Shift+P'], ['shift+control+p']],
    ['A dancer prefix conflicts with a standalone letter shortcut.', 'A', [], ['a']],
    ['', 'A', [], ['5', 'Num5']],
    [digits, 'A', ['A+1'], ['5']],
    [digits, 'A', ['A+1', 'num5'], []],
  ];
  for (const [refused, prefix, keys, others] of cases) {
    if (refused) assert.throws(() => withKeys(prefix, keys, others), refusal(refused));
    else assert.equal(withKeys(prefix, keys, others).length, 1);
  }
});

test('the audio files of a room are listed once, in the order of their first use, for records of any age', () => {
  // Holes, nulls and missing members are skipped. "a" and "b" come up twice and keep their first
  // place, and "d" precedes "e" because the lists are read in the order of `DANCER_LIST_KEYS`, not
  // in that of the object.
  const room = {
    pads: [{ assetId: 'c' }, { assetId: null }, null, { assetId: 'a' }],
    playlist: ['b', 'a'],
    dancers: [null, { lists: { s30: [{ assetId: 'e' }, {}], s15: [{ assetId: 'd' }, { assetId: 'b' }] } }, {}],
  };
  assert.deepEqual(roomAssetIds(room), ['c', 'a', 'b', 'd', 'e']);
  assert.deepEqual(roomAssetIds({}), []);
});
