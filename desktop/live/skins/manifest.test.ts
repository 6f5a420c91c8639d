/*
 * Pins down how a manifest is parsed and validated, mostly through the wording of its refusals.
 * Small builders start from a good solo or frame manifest and change one part, so that each case
 * reaches the rule it is about. The first test covers the bytes, the second the order and text of
 * refusals, the third the values that a good manifest comes out with.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FRAME_MANIFEST, SOLO_MANIFEST } from '../testing/packs.ts';
import { parseManifest, validateManifest } from './manifest.ts';

const HASH = 'a'.repeat(64);
/**
 * Builds a hash table from bare names: `sao` becomes the key `sao.png`. The hash only has the
 * right form and belongs to no picture, as validation opens no files.
 */
const listed = (...names: string[]) => Object.fromEntries(names.map((name) => [`${name}.png`, HASH]));
/**
 * `changes` comes last and replaces whole top-level keys, the hash table included.
 */
const solo = (changes = {}) => ({ ...SOLO_MANIFEST, sha256: listed('nen-t1', 'nen-t2', 'thanh', 'sao'), ...changes });
/**
 * Leaves a single layer, `a`, so a refusal can only name that one.
 */
const layer = (changes = {}) => solo({ layers: { a: { ...SOLO_MANIFEST.layers['nen-t1'], ...changes } } });
const slot = (changes = {}) => solo({ slots: { name: { x: 0, y: 0, w: 9, h: 9, ...changes } } });
const frames = (changes = {}) => ({ ...FRAME_MANIFEST, sha256: listed('khung-2'), ...changes });
/**
 * Merges the changes into the fixture's second frame and makes it the only one.
 */
const frame = (changes = {}) => frames({ frames: [{ ...FRAME_MANIFEST.frames[1], ...changes }] });

test('a manifest is a JSON object in UTF-8 of at most 1 MiB', () => {
  // The decoder drops a leading byte order mark, which `JSON.parse` would not accept.
  assert.deepEqual(parseManifest(Buffer.from('\ufeff{}')), {});
  // Padded with blanks to exactly 1,048,576 bytes, which still passes; one more byte is refused
  // below.
  assert.deepEqual(parseManifest(Buffer.from('{}'.padEnd(2 ** 20))), {});
  // The second case is a quoted string around a byte that UTF-8 never uses, so decoding fails
  // before JSON is looked at. The last one is valid JSON, but a list.
  for (const [bytes, refusal] of [
    [Buffer.from('{}'.padEnd(2 ** 20 + 1)), /quá lớn/],
    [Buffer.from([0x22, 0xff, 0x22]), /UTF-8/],
    [Buffer.from('{'), /không phải JSON/],
    [Buffer.from('[]'), /một đối tượng/],
  ] as const) {
    assert.throws(() => parseManifest(bytes), refusal);
  }
});

test('the first fault of a manifest is named', () => {
  // Some cases carry two faults to fix the order: a bad id comes before a bad `kind`, and a bad
  // hash before a bad `owner`. Names like `constructor` check that lookups see own keys only. The
  // lists from `Array(301)` hold no frames at all, since the length is judged before any entry.
  const cases: [Record<string, unknown>, string][] = [
    [solo({ id: 'custom' }), 'Mã bộ hình "custom"'],
    [solo({ id: 'nul' }), 'Mã bộ hình "nul"'],
    [solo({ id: '../a', kind: 'x' }), 'Mã bộ hình (id)'],
    ...['con', 'com1.old', 'a..b', '../a', 'a/b', 'A'].map((name): [Record<string, unknown>, string] => [
      solo({ sha256: listed('console', name) }),
      `Tên tệp không hợp lệ: ${name}.png (`,
    ]),
    [solo({ sha256: { 'a.png': HASH.toUpperCase() }, owner: 1 }), 'Mã băm của a.png'],
    [solo({ owner: ' '.repeat(201) }), 'owner trong manifest'],
    [solo({ canvas: [64.5, 64] }), 'canvas'],
    [layer({ file: 'b.png' }), 'Tệp b.png chưa có mã băm'],
    [layer({ file: { toString: 1 } }), 'Tên tệp không hợp lệ: {"toString":1}.'],
    [layer({ box: [1, 0, 400, 200] }), 'Lớp a: box'],
    [layer({ follow: 'constructor' }), 'Lớp a: follow phải trỏ'],
    [layer({ follow: 'a', clip: 'score' }), 'Lớp a: follow phải trỏ'],
    [solo({ states: { t1: ['constructor'] } }), 'Trạng thái t1 dùng lớp không có trong layers: constructor.'],
    [solo({ states: { t1: ['sao'], t8: ['sao'] } }), 'Trạng thái không hợp lệ: t8'],
    [slot({ color: 'url(x)' }), 'Ô name: màu không hợp lệ (url(x)).'],
    [slot({ stroke: '2px #000; top: 0' }), 'Ô name: stroke phải dạng'],
    [slot({ shadow: '0 0 red;' }), 'Ô name: shadow'],
    [solo({ stateSlots: { done: { tag: { x: 0, y: 0, h: 9 } } } }), 'stateSlots.done.tag: w phải là số dương.'],
    [solo({ stateSlots: { done: { name: { x: null } } } }), 'stateSlots.done.name: x phải là số.'],
    [solo({ hide: { t1: ['names'] } }), 'hide.t1 phải'],
    [solo({ titleInArt: { prep: true } }), 'titleInArt: khóa không hợp lệ: prep.'],
    [frames({ frames: [] }), 'frames cần từ 1 đến 200 khung.'],
    [frames({ frames: Array(301), id: 'khung-tai-len' }), 'frames cần từ 0 đến 300 khung.'],
    [frames({ frames: Array(2).fill(FRAME_MANIFEST.frames[1]) }), 'Mã khung bị trùng: khung-2.'],
    [frame({ avatar: [80, 80, 0] }), 'Khung khung-2: avatar'],
    [frame({ size: [160, 100], avatar: [80, 101, 50] }), 'Khung khung-2: avatar'],
    [frame({ nameBox: { border: '#12' } }), 'Khung khung-2: màu nameBox.border không hợp lệ (#12).'],
    [frame({ plate: { v: { file: 'khung-2.png', size: [20, 20], text: [1, 1, 20, 5] } } }), 'Khung khung-2: plate.v.t'],
    [frame({ tags: [' '] }), 'Khung khung-2: tags'],
  ];
  // Only the start is compared, so a case may leave out the rest of a long message. The last
  // argument names the case when its assertion fails.
  for (const [given, start] of cases) {
    assert.throws(
      () => validateManifest(given),
      (error: Error) => error.message.startsWith(start),
      start,
    );
  }
});

test('what is absent is filled in, and what is unknown left out', () => {
  // The layer's name exists on every plain object's prototype, and `t1` lists it twice; it must
  // come out as an ordinary key, once.
  const manifest = validateManifest(
    solo({
      note: 'x',
      owner: ' ',
      layers: { constructor: { file: 'sao.png', at: [-1, 0.5], size: [40, 30], note: 'x' } },
      states: { t1: ['constructor', 'constructor'] },
      stateSlots: { fever: { name: { h: 50 }, score: { h: 50, stroke: { width: 2, color: 'red' }, color: null } } },
    }),
  );
  assert.ok(manifest.kind === 'solo' && !('note' in manifest));
  assert.deepEqual([manifest.owner, manifest.suggest, manifest.states], [null, [400, 200], { t1: ['constructor'] }]);
  // The comparison is strict, so a surviving `note` would fail it. With no `box` given, the whole
  // size of 40 × 30 is taken.
  assert.deepEqual(Object.values(manifest.layers), [
    { file: 'sao.png', at: [-1, 0.5], size: [40, 30], dir: 'ltr', anchor: 'start', box: [0, 0, 40, 30] },
  ]);
  // In both checks the text size is 0.6 of the height: 45 gives 27, and 50 gives 30.
  assert.deepEqual(manifest.slots.name, { x: 40, y: 20, w: 320, h: 45, size: 27, color: '#fff', minScale: 0.7 });
  // A state's slot holds just what was given and the size derived from it. The null colour
  // vanishes, and the stroke object becomes text.
  assert.deepEqual(manifest.stateSlots, { fever: { name: { h: 50, size: 30 }, score: { h: 50, stroke: '2px red' } } });
});
