/*
 * Checks with small made-up inputs how given pictures are found, paired and measured. Painted
 * alpha masks go through findAvatarHole, lists of file names through groupFrameFiles, and a fake
 * tree of dropped entries through collectDropped. The three tests share no state. Each turns the
 * result into plain arrays or strings, so that a whole outcome is compared at once.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findAvatarHole } from './avatar-hole.ts';
import { groupFrameFiles } from './frame-files.ts';
import { collectDropped } from './given-pictures.ts';

type Shape = (x: number, y: number) => boolean;

/**
 * Left and top are inside, the far edges outside: box(60, 60, 100, 40) covers columns 60 to 159,
 * so in a picture 160 wide it reaches the last column and is not closed.
 */
const box =
  (left: number, top: number, width: number, height: number): Shape =>
  (x, y) =>
    x >= left && x < left + width && y >= top && y < top + height;

test('the avatar goes into the closed hole around the middle, else into the middle', () => {
  const disc: Shape = (x, y) => Math.hypot(x + 0.5 - 100, y + 0.5 - 80) < 50;
  // The boxes end at 60 and begin at 61, so they meet diagonally. The expected circle fits the
  // second box alone: such pixels must not join two regions.
  const corner: Shape = (x, y) => box(1, 1, 60, 60)(x, y) || box(61, 61, 60, 60)(x, y);
  // An avatar is centre x, centre y and diameter. For these holes the diameter is the larger side
  // plus 6: 120 × 100 gives 126. That hole's own centre would be y = 51, but the circle moves down
  // to 63, half its diameter, to stay inside the picture. Without a hole it is 60% of the side,
  // around the middle.
  const cases: [string, width: number, height: number, Shape, hole: boolean, avatar: number[]][] = [
    ['a disc', 200, 160, disc, true, [100, 80, 106]],
    ['a slot to the edge', 160, 160, box(60, 60, 100, 40), false, [80, 80, 96]],
    ['beside an opaque middle', 200, 200, box(110, 80, 40, 40), true, [130, 100, 46]],
    ['too far from the middle', 200, 200, box(131, 80, 40, 40), false, [100, 100, 120]],
    ['a speck', 200, 200, box(98, 98, 5, 5), false, [100, 100, 120]],
    ['close to the top', 200, 200, box(40, 1, 120, 100), true, [100, 63, 126]],
    ['regions that touch at a corner', 200, 200, corner, true, [91, 91, 66]],
    ['nothing opaque', 100, 100, () => true, false, [50, 50, 60]],
  ];
  for (const [what, width, height, isClear, hole, avatar] of cases) {
    // Alpha 24 must still count as clear and 25 as opaque, which pins the threshold from both
    // sides.
    const alphaOf = (pixel: number) => (isClear(pixel % width, Math.floor(pixel / width)) ? 24 : 25);
    const rgba = Uint8ClampedArray.from({ length: width * height * 4 }, (_, at) =>
      at % 4 === 3 ? alphaOf(at >> 2) : 0,
    );
    assert.deepEqual(findAvatarHole(rgba, width, height), { hole, avatar }, what);
  }
});

test('plates go to their frames by name: the same key before the same number, the same folder first', () => {
  // Expected frames read "frame horizontal-plate vertical-plate", with a dash for a missing plate.
  // In the third case the plate 07 skips khung-7.png, though that comes first, because
  // khung-07.png has the same key; in the second, the equal number is enough.
  const cases: [names: string, frames: string[], unused: string][] = [
    [
      'a/khung-01.png a/chu-ngang-01.png a/chu-doc-01.png a/b/7.png a/b/7_text_h.png a/chu-doc-99.png',
      ['a/b/7.png a/b/7_text_h.png -', 'a/khung-01.png a/chu-ngang-01.png a/chu-doc-01.png'],
      'a/chu-doc-99.png',
    ],
    ['khung-7.png Chữ-Ngang-07.png', ['khung-7.png Chữ-Ngang-07.png -'], ''],
    ['khung-7.png chu-ngang-07.png khung-07.png', ['khung-7.png - -', 'khung-07.png chu-ngang-07.png -'], ''],
    ['sao_text_v2.gif sao_text_v1.gif sao.webp', ['sao.webp - sao_text_v1.gif'], 'sao_text_v2.gif'],
    [
      'C:\\b\\k.png C:\\a\\k.png C:\\b\\k-chu-doc.png C:\\c\\k-chungang.png',
      ['C:\\a\\k.png C:\\c\\k-chungang.png -', 'C:\\b\\k.png - C:\\b\\k-chu-doc.png'],
      '',
    ],
    ['10.png 2.png', ['2.png - -', '10.png - -'], ''],
  ];
  for (const [given, frames, unused] of cases) {
    const names = given.split(' ');
    // A null place becomes -1, which no name has, and so a dash. Place 0 is a real file, hence ??
    // and not ||.
    const named = (places: (number | null)[]) => places.map((place) => names[place ?? -1] ?? '-').join(' ');
    const groups = groupFrameFiles(names);
    const found = groups.frames.map(({ index, plateH, plateV }) => named([index, plateH, plateV]));
    assert.deepEqual([found, named(groups.unused)], [frames, unused]);
  }
});

test('a drop is walked in natural order, within its limits', async () => {
  const file = (name: string, isReadable = true) => ({
    name,
    isFile: true,
    file: (read: (file: File) => void, fail: () => void) => (isReadable ? read(new File([], name)) : fail()),
  });
  // Like a browser's directory reader, this gives a folder in batches of at most 100 and then an
  // empty one. The splice uses the entries up, so a folder can be walked once.
  const folder = (name: string, ...entries: object[]) => ({
    name,
    isDirectory: true,
    createReader: () => ({ readEntries: (read: (batch: object[]) => void) => read(entries.splice(0, 100)) }),
  });
  const walk = async (...entries: object[]) => {
    const items = entries.map((entry) => ({ kind: 'file', webkitGetAsEntry: () => entry }));
    const { sources, ...leftOut } = await collectDropped({ items, files: [] } as unknown as DataTransfer, 400);
    return { names: sources.map((source) => (source as File).name), ...leftOut };
  };

  // The folder is dropped first, yet its picture comes last: loose files go before what folders
  // hold.
  assert.deepEqual(
    await walk(folder('a', file('1.webp')), file('10.PNG'), file('2.gif'), file('x.txt'), file('gone.png', false)),
    { names: ['2.gif', '10.PNG', '1.webp'], ignored: 1, unreadable: 1, truncated: false },
  );
  // The entries run from 450 down to 1. Ending at 400.png shows that the batches are all read and
  // sorted before the cut at 400.
  const many = await walk(folder('a', ...Array.from({ length: 450 }, (_, index) => file(`${450 - index}.png`))));
  assert.deepEqual([many.names.length, many.names.at(-1), many.truncated], [400, '400.png', true]);
  // Thirteen folders inside one another, each with a picture named after its level. The walk must
  // stop before the thirteenth.
  const nested = (level: number): object =>
    folder('in', file(`${level}.png`), ...(level < 13 ? [nested(level + 1)] : []));
  assert.equal((await walk(nested(1))).names.at(-1), '12.png');
});
