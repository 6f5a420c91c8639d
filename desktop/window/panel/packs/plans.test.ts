/*
 * Runs the import plan and the replacement plan against a real Preparation whose surroundings are
 * faked. File names steer the fakes: they decide whether a file has a path, decodes or has a hole.
 * A table of overrides per path stands for what the main process answers. The tests then compare
 * what would be sent, what is left out and why, and the counts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { StudioLive } from '../../../../common/bridge.ts';
import type { PictureInfo, ReplacementPlanRow } from '../../../../common/live/packs/actions.ts';
import { MIB } from '../../../../common/live/packs/limits.ts';
import type { FrameSummary, SkinPackSummary } from '../../../../common/live/packs/views.ts';
import type { Analyst } from './analyst.ts';
import { planFrames } from './frame-plan.ts';
import { Preparation } from './preparation.ts';
import { planReplacement } from './replacement-plan.ts';

const FRAME: FrameSummary = {
  id: 'k',
  url: '',
  size: [100, 100],
  avatar: [50, 40, 60],
  plate: { v: { url: '', size: [100, 300], text: [10, 20, 70, 260] } } as FrameSummary['plate'],
  default: false,
  tags: [],
};

/**
 * The frames are one shared object repeated, so a test must not change one of them.
 */
function packOf(frames: number, reference = 0): SkinPackSummary {
  return { id: 'bo', name: 'Khung tải lên', reference, frames: Array(frames).fill(FRAME) } as SkinPackSummary;
}

/**
 * Only dropped files whose names begin with `pc` have a path. A picked picture named `bad` can't be decoded, one named
 * `open` has no hole, and all are decoded to 100 × 100.
 */
function preparation(): Preparation {
  // Files without a path are dropped from the answer, which makes it shorter than the question.
  // That sends Preparation into asking for each file by itself.
  const pathsOf = async (files?: readonly File[] | null) =>
    (files ?? []).filter(({ name }) => name.startsWith('pc')).map(({ name }) => `/${name}`);
  // The picture's bytes are its own path, so the analyser below can read the name back from the
  // blob. A dropped file is empty and therefore decodes well, with a hole.
  const pickedPicture = async (path: string) => new TextEncoder().encode(path);
  const analyse: Analyst['analyse'] = async (picture, wanted) => {
    const path = await picture.text();
    if (path.includes('bad')) throw new Error('hỏng');
    const found = wanted.hole ? { hole: !path.includes('open'), avatar: [10, 20, 30] as const } : null;
    return { size: [100, 100], found, thumb: null };
  };
  return new Preparation({ pathsOf, pickedPicture }, { analyse, end() {} }, () => {});
}

function inspecting(files: Record<string, Partial<PictureInfo>>): Pick<StudioLive, 'frames'> {
  const good = { type: 'png', bytes: 9, width: 200, height: 200, reference: false, duplicateOf: null, error: null };
  // The path doubles as the hash, so pictures differ unless a test overrides sha256.
  const frames = async (_action: string, paths: string[]) =>
    paths.map((path) => ({ ...good, path, sha256: path, ...files[path] }));
  return { frames } as Pick<StudioLive, 'frames'>;
}

test('an import leaves out what cannot go in, each file with its reason', async () => {
  // The repeated plate chu-ngang-1.png goes in, because it repeats one of the very pack being
  // filled; chu-doc-4.png repeats one of another pack and is refused.
  const files = {
    '1.png': {},
    'chu-ngang-1.png': { duplicateOf: 'Khung tải lên' },
    'chu-doc-1.png': { bytes: 3 * MIB },
    '2.png': { sha256: '1.png' },
    'chu-doc-2.png': {},
    '3.png': { duplicateOf: 'Khung tải lên' },
    '4.png': { reference: true },
    'chu-doc-4.png': { duplicateOf: 'Tết' },
    '5-bad.png': {},
    'chu-doc-9.png': {},
    'z.png': {},
    'z_text_h.png': {},
  };
  const sources = [new File([], 'made.png'), new File([], 'pc.png'), ...Object.keys(files)];
  // With 297 frames in the pack and a limit of 300, three places are free. 1.png, 4.png and
  // /pc.png take them, so z.png finds the pack full. Frames skipped for other reasons use up no
  // place.
  const { frames, skipped, ...counts } = await planFrames(inspecting(files), preparation(), sources, packOf(297));
  assert.deepEqual(
    frames.map(({ path, plateH, plateV }) => [path, plateH?.path, plateV?.path]),
    [
      ['1.png', 'chu-ngang-1.png', undefined],
      ['4.png', undefined, undefined],
      ['/pc.png', undefined, undefined],
    ],
  );
  // Turned into an object because the order of the skipped files doesn't matter here.
  assert.deepEqual(Object.fromEntries(skipped.map(({ name, reason }) => [name, reason])), {
    'made.png': 'Không lấy được đường dẫn của tệp trên PC.',
    'chu-doc-1.png': 'Tệp lớn hơn 2 MB (giới hạn thử).',
    '2.png': 'Trùng ảnh với 1.png trong lần nhập này.',
    'chu-doc-2.png': 'Khung 2.png bị bỏ qua nên tấm chữ này không dùng.',
    '3.png': 'Đã có trong bộ Khung tải lên.',
    'chu-doc-4.png': 'Đã có trong bộ Tết.',
    'chu-doc-9.png': 'Tấm chữ không có khung cùng tên.',
    '5-bad.png': 'Không đọc được ảnh (hỏng).',
    'z.png': 'Bộ Khung tải lên đã đủ 300 khung.',
    'z_text_h.png': 'Khung z.png bị bỏ qua nên tấm chữ này không dùng.',
  });
  assert.deepEqual(counts, { plates: 1, reference: 1, dup: 2, needRights: true });

  // A lone reference picture needs no statement of rights; above, the other pictures made it
  // necessary.
  const sample = await planFrames(inspecting(files), preparation(), ['4.png'], undefined);
  assert.equal(sample.needRights, false);
});

test('a replacement carries circles and text boxes over, and counts the reference pictures that remain', async () => {
  const files: Record<string, Partial<ReplacementPlanRow>> = {
    'closed.png': { roles: ['frame:k'], oldReference: true },
    'open.png': { roles: ['frame:k'], oldReference: true, reference: true },
    'bad.png': { roles: ['frame:k'] },
    'plate.png': { roles: ['plate:k:v'], newSize: [200, 300] },
    'same.png': { roles: ['frame:k'], same: true, oldReference: true },
    'stray.png': { target: null, error: 'Bộ không có tệp cùng tên.' },
  };
  // Answers one row per path in the order asked, since Preparation matches rows to pictures by
  // position. made.png has no path and is never asked about.
  const skins = async (_action: string, { paths }: { paths: string[] }) =>
    paths.map((path) => ({ path, target: path, roles: [], newSize: [200, 300], error: null, ...files[path] }));
  const sources = [new File([], 'made.png'), ...Object.keys(files)];
  const { rows, items, ...counts } = await planReplacement(
    { skins } as StudioLive,
    preparation(),
    sources,
    packOf(1, 3),
  );
  // The hole was found in a decoded 100 × 100 picture, while the file says 200 × 300: [10, 20, 30]
  // becomes [20, 60, 60], the diameter growing by the smaller factor. bad.png stays in without any
  // word on its hole, as failing to decode here doesn't bar it.
  assert.deepEqual(items, [
    { path: 'closed.png', target: 'closed.png', hole: true, avatar: [20, 60, 60] },
    { path: 'open.png', target: 'open.png', hole: false },
    { path: 'bad.png', target: 'bad.png' },
    { path: 'plate.png', target: 'plate.png' },
  ]);
  // Rows keep the order of the sources. The open frame takes the old circle [50, 40, 60] by 2 and
  // 3 to [100, 120, 120]; the plate is only twice as wide, so its text box changes in x and width
  // alone.
  const [made, , open, bad, plate] = rows;
  assert.deepEqual(
    [made?.error, open?.circle?.avatar, bad?.unseen, plate?.box],
    ['Không lấy được đường dẫn của tệp trên PC.', [100, 120, 120], true, [20, 20, 140, 260]],
  );
  // 3 held, minus 2 replaced, plus 1 brought by open.png gives 2. same.png also stands for a
  // reference picture but is not replaced, so it doesn't count.
  assert.deepEqual(counts, { referenceAfter: 2, needRights: true });
});
