/*
 * Runs `SkinStore` against real folders and pictures, from import and listing to uploads,
 * replacements and removal. `open` gives a test its own store in a temporary folder, with helpers
 * to make pictures and look at what lies on the disk. `before` puts a step in front of a file
 * system function, which lets tests fail a chosen call or look at the folder in the middle of a
 * change. Refusals are compared by their Vietnamese sentences, so a change of wording shows up
 * here.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { hash } from 'node:crypto';
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import { CONSENT, picture, writeBytes, writeFramePack, writeSoloPack } from '../testing/packs.ts';
import { SkinStore, type SkinStoreOptions } from './skin-store.ts';

const UPLOADS = 'khung-tai-len';
const REFERENCE = fs.readFileSync(shippedFile('desktop/live/reference-sample.png'));
const isWindows = process.platform === 'win32';

/**
 * `dir` lies inside `root`, and `fresh` names new paths beside it without making them. Sources
 * therefore never show up among the installed packs.
 */
function open(t: TestContext, options: Partial<SkinStoreOptions> = {}) {
  const root = fs.mkdtempSync(join(tmpdir(), 'packs-'));
  t.after(() => fs.promises.rm(root, { recursive: true, force: true, maxRetries: 5 }));
  const dir = join(root, 'skins');
  let made = 0;
  const fresh = () => join(root, String(made++));
  return {
    dir,
    fresh,
    store: new SkinStore({ dir, ...options }),
    // Names that begin with a dot are included, so a comparison with this list also proves that no
    // `.tmp-`, `.old-` or `.del-` folder was left.
    names: (...path: string[]) => fs.readdirSync(join(dir, ...path)).sort(),
    json: (...path: string[]) => JSON.parse(fs.readFileSync(join(dir, ...path), 'utf8')),
    /** A picture file unlike any other. */
    file: async (name: string, width = 160, height = width, type?: 'gif' | 'webp') =>
      writeBytes(join(fresh(), name), await picture(width, height, `rgb(${(made * 9) % 256},0,0)`, type)),
  };
}

/** Runs `step` before each call of a function of the file system. */
function before(t: TestContext, module: object, name: string, step: (...args: string[]) => void): () => void {
  const original = Reflect.get(module, name);
  // Named imports of a built-in module keep the old function until `syncBuiltinESMExports` runs,
  // so without it the store would go on calling the original.
  const put = (value: unknown) => {
    Reflect.set(module, name, value);
    syncBuiltinESMExports();
  };
  // A step that throws keeps the original from being called, which is how a failing disk is
  // played.
  put((...args: string[]) => {
    step(...args);
    return original(...args);
  });
  // Restores the function even when the test fails before it calls the returned release.
  t.after(() => put(original));
  return () => put(original);
}

/**
 * The store tells a disk failure from a refusal by the error's `code`, so a bare `Error` would
 * take the other path.
 */
function failWith(code: string): never {
  throw Object.assign(new Error(code), { code });
}

async function until(isTrue: () => boolean): Promise<void> {
  while (!isTrue()) await wait(10);
}

test('an imported pack is listed, drawn and served, and only what its manifest lists', async (t) => {
  const { store, fresh, names } = open(t);
  const source = await writeFramePack(fresh(), { name: 'Ưu tú' }, { 'chu-doc.png': REFERENCE });
  writeBytes(join(source, 'secret.png'), 'not listed');
  await store.importFolder(source);
  await store.importFolder(await writeSoloPack(fresh(), { name: 'Vàng' }));
  assert.partialDeepStrictEqual(store.list(), [
    { id: 'khung-mau', files: 4, reference: 1 },
    { id: 'san-khau', tiers: 2, suggest: [400, 200], reference: 0 },
  ]);
  assert.ok(!names('khung-mau').includes('secret.png'));

  // The address carries the first 12 digits of the file's hash, so it changes whenever the
  // picture's bytes do.
  const sha256 = hash('sha256', fs.readFileSync(store.file('san-khau', 'sao.png')?.path ?? ''));
  assert.equal(store.soloSkin('san-khau')?.layers.sao?.url, `skin/san-khau/sao.png?v=${sha256.slice(0, 12)}`);
  assert.equal(store.file('san-khau', 'manifest.json')?.type, 'application/json');
  // `constructor` is found on any plain object by a careless lookup, and the last name would lead
  // into a neighbouring pack.
  for (const name of ['pack-info.json', 'constructor', '../khung-mau/khung-1.png']) {
    assert.equal(store.file('san-khau', name), null);
  }
  assert.partialDeepStrictEqual(store.frame('khung-mau/khung-1'), { reference: false, plate: { size: [300, 100] } });
  assert.partialDeepStrictEqual(store.frame('khung-mau/khung-1', 'doc'), { reference: true });
  // In turn: no frame named, a slash too many, an inherited key, and a layer of a pack that has no
  // frames.
  for (const ref of ['khung-mau', 'khung-mau/khung-1/', 'khung-mau/constructor', 'san-khau/sao']) {
    assert.equal(store.frame(ref), null);
  }
});

test('a folder that lies is refused with its sentence, and the installed pack stays alone', async (t) => {
  const { store, fresh, names } = open(t, { maxPackBytes: 2 ** 20 });
  await store.importFolder(await writeSoloPack(fresh()));
  // The manifest goes on listing `sao.png` with its true hash, while the real picture now lies
  // under `other`. `spoil` decides what stands in its place, if anything.
  const spoiled = async (spoil: (file: string) => unknown) => {
    const folder = await writeSoloPack(fresh(), { version: 2 });
    fs.renameSync(join(folder, 'sao.png'), join(folder, 'other'));
    spoil(join(folder, 'sao.png'));
    return folder;
  };
  const missing = 'Thiếu tệp sao.png trong thư mục bộ hình.';
  const cases: [string, string | RegExp][] = [
    [fresh(), 'Không mở được thư mục bộ hình.'],
    [await writeFramePack(fresh(), { id: UPLOADS }), /dành cho khung tải lên/],
    [await spoiled(() => {}), missing],
    [await spoiled((file) => writeBytes(file, 'other')), 'Tệp sao.png không khớp mã băm trong manifest.'],
    [await spoiled((file) => writeBytes(file, Buffer.alloc(2 ** 21))), 'Bộ hình nặng 2,0 MB, vượt giới hạn 1,0 MB.'],
  ];
  if (!isWindows) {
    // The link leads to the right bytes and is refused all the same: a listed file must be a real
    // file in the folder. Opening the pipe for reading would wait for a writer that never comes.
    cases.push([await spoiled((file) => fs.symlinkSync('other', file)), missing]);
    cases.push([await spoiled((file) => execFileSync('mkfifo', [file])), missing]);
  }
  await Promise.all(cases.map(([folder, message]) => assert.rejects(store.importFolder(folder), { message })));

  const next = await writeSoloPack(fresh(), { version: 2 });
  // Two renames swap a pack. The first case stops the old folder from moving away; the second
  // stops the new one from moving in, after which the old one must be put back.
  for (const [held, message] of [
    [/^san-khau$/, /Không thay được bộ hình cũ/],
    [/^\.tmp-/, /Không lưu được bộ hình/],
  ] as const) {
    const release = before(t, fs, 'renameSync', (from = '') => held.test(basename(from)) && failWith('EBUSY'));
    await assert.rejects(store.importFolder(next), message);
    release();
  }
  before(t, fs.promises, 'writeFile', () => failWith('ENOSPC'));
  await assert.rejects(store.importFolder(next), { message: 'Không nhập được bộ hình (ENOSPC).' });
  // After all these failures version 1 is still in place, with nothing beside it.
  assert.deepEqual([names(), store.get('san-khau')?.version], [['san-khau'], 1]);
});

test('a broken pack is listed with its reason, serves nothing, and can be removed with its old copies', async (t) => {
  const { store, dir, fresh, names } = open(t);
  await store.importFolder(await writeSoloPack(fresh()));
  // Written straight into the installed folder, behind the store's back, so that folder name and
  // manifest disagree.
  await writeSoloPack(join(dir, 'san-khau'), { id: 'khac' });
  await writeSoloPack(join(dir, '.old-san-khau-0123abcd'));
  writeBytes(join(dir, 'trong', 'a.png'), 'four');
  assert.partialDeepStrictEqual(store.list(), [
    { name: 'Sân khấu', kind: 'solo', error: 'Mã bộ hình trong manifest (khac) khác tên thư mục (san-khau).' },
    { name: 'trong', kind: null, bytes: 4, error: 'Bộ hình thiếu tệp manifest.json.' },
  ]);
  assert.deepEqual([store.soloSkin('san-khau'), store.file('san-khau', 'sao.png')], [null, null]);
  await assert.rejects(store.inspectReplacement('san-khau', []), /Bộ Sân khấu đang lỗi/);
  assert.throws(() => store.remove('..'), /Mã bộ hình không hợp lệ/);
  // The second call already answers false, and the list is already shorter, though the files may
  // still be on the disk. Hence the wait below, which ends once the `.old-` copy has gone too and
  // only `trong` is left.
  assert.deepEqual([store.remove('san-khau'), store.remove('san-khau'), store.list().length], [true, false, 1]);
  await until(() => names().length === 1);
});

test('a start puts back the newest copy of a missing pack, and sweeps only what is old', async (t) => {
  const { dir, names } = open(t);
  // Ages in minutes. Of the two old copies the one of 60 minutes wins over that of 90. The `.del-`
  // folder is swept at 11 minutes, while the `.tmp-` one stays at 1, as a change might still be
  // writing it.
  for (const [name, version, ageMin] of [
    ['.old-san-khau-aaaaaaaa', 1, 90],
    ['.old-san-khau-bbbbbbbb', 2, 60],
    ['.del-san-khau-cccccccc', 3, 11],
    ['.tmp-young', 4, 1],
  ] as const) {
    const time = new Date(Date.now() - ageMin * 60_000);
    // The times are set after the pack is written, because writing files into a folder renews its
    // time.
    fs.utimesSync(await writeSoloPack(join(dir, name), { version }), time, time);
  }
  assert.equal(new SkinStore({ dir }).get('san-khau')?.version, 2);
  await until(() => names().length === 2);
  assert.deepEqual(names(), ['.tmp-young', 'san-khau']);
});

test('before each step of a change, readers and a start after a crash find a whole version', async (t) => {
  const { store, dir, fresh, file } = open(t);
  await store.importFolder(await writeSoloPack(fresh()));
  const [next, layer] = [await writeSoloPack(fresh(), { version: 2 }), await file('sao.webp', 40, 40, 'webp')];
  const [first, second] = [await file('a.png'), await file('b.png')];

  // Reads packs as a user of the store would: each listed file must exist and match its hash. The
  // versions come in the order of the list.
  const wholeVersions = (seen: SkinStore) =>
    seen.list().map(({ id, version }) => {
      for (const [name, sha256] of Object.entries(seen.get(id)?.sha256 ?? assert.fail(`${id} is broken`))) {
        assert.equal(hash('sha256', fs.readFileSync(seen.file(id, name)?.path ?? '')), sha256);
      }
      return version;
    });
  const history = new Set<string>();
  const faults: unknown[] = [];
  let isLooking = false;
  const look = () => {
    // Starting a store on the copy uses the same patched functions, which would call `look` again
    // without end.
    if (isLooking) return;
    isLooking = true;
    try {
      const crashed = fresh();
      // Plays a crash at this moment: the folder is copied as it stands, and a new store starts on
      // it. Unfinished and deleted folders are left out, so the start can't lean on them; `.old-`
      // copies stay, since a pack may have to come back from one.
      fs.cpSync(dir, crashed, { recursive: true, filter: (path) => !/^\.(del|tmp)-/.test(basename(path)) });
      assert.deepEqual(wholeVersions(new SkinStore({ dir: crashed })), wholeVersions(store));
      history.add(wholeVersions(store).join());
    } catch (error) {
      // The store passes over some failures of the file system, and would pass over this one.
      faults.push(error);
    }
    isLooking = false;
  };
  const steps = ['open', 'rename', 'rm', 'writeFile'].map((name) => before(t, fs.promises, name, look));
  steps.push(before(t, fs, 'renameSync', look));

  await store.importFolder(next);
  await store.replaceFiles('san-khau', [{ path: layer }], CONSENT);
  await store.addUploadedFrames([{ path: first }], CONSENT);
  await store.addUploadedFrames([{ path: second }], CONSENT);
  await store.removeUploadedFrame('k-a');
  store.remove('san-khau');
  look();
  for (const stop of steps) stop();
  assert.deepEqual(faults, []);
  // A set keeps the order of first sight. Import, second import and replacement give 1, 2 and 3;
  // then the uploads' pack, listed first, goes from 1 to 3 through two uploads and a removal. The
  // final state `3` was seen before, so the next line checks it on its own.
  assert.deepEqual([...history], ['1', '2', '3', '1,3', '2,3', '3,3']);
  assert.deepEqual(wholeVersions(store), [3]);
});

test('an inspection goes by the bytes of a file and never fails for one', async (t) => {
  const { store, dir, fresh, file } = open(t, { uploadLimits: { frameBytes: 2 ** 20, plateBytes: 1 } });
  const source = await writeFramePack(fresh());
  await store.importFolder(source);
  const heavy = Buffer.concat([await picture(100, 100), Buffer.alloc(1.5 * 2 ** 20)]);
  // The first file is a GIF under a PNG name whose sides sit exactly on both limits, 64 and 2048.
  // The heavy one still gets its width, which its first bytes tell, but no hash. The plate limit
  // of 1 byte plays no part here.
  const cases: [string, object][] = [
    [await file('lie.png', 64, 2048, 'gif'), { type: 'gif', height: 2048, error: null, duplicateOf: null }],
    [join(source, 'khung-2.png'), { duplicateOf: 'Khung mẫu' }],
    ['a.png', { error: 'Đường dẫn tệp không hợp lệ.' }],
    [fresh(), { error: 'Không tìm thấy tệp.' }],
    [dir, { error: 'Đây là thư mục, không phải tệp ảnh.' }],
    [writeBytes(fresh(), ''), { error: 'Không phải ảnh PNG, APNG, GIF hoặc WebP.' }],
    [writeBytes(fresh(), heavy), { error: 'Ảnh nặng 1,5 MB, vượt giới hạn 1 MB.', width: 100, sha256: null }],
    [await file('a.png', 63, 70), { error: 'Ảnh 63 × 70 px; mỗi cạnh cần từ 64 đến 2048 px.' }],
  ];
  // This file has no end, so it has to be refused before anyone tries to read it whole.
  if (!isWindows) cases.push(['/dev/zero', { error: 'Không phải tệp ảnh.' }]);
  const infos = await store.inspectFiles(cases.map(([path]) => path));
  for (const [index, [, info]] of cases.entries()) assert.partialDeepStrictEqual(infos[index], info);
});

test('uploaded frames get ids, circles and plates; a plate is stored once and goes with its last frame', async (t) => {
  const { store, dir, file, names, json } = open(t, { uploadLimits: { frames: 3 } });
  const [path, plateH] = [await file('Thư.webp.png', 200, 160), await file('chu.png', 300, 100)];
  // The first two names come down to the same id, so the second gets `-2`; a star leaves no
  // letters and becomes `k-khung`. A folder given as plate costs the frame only that plate. The
  // third item repeats the first picture, and the last meets the limit of 3 frames.
  const { added, skipped, summary } = await store.addUploadedFrames(
    [
      { path, plateH, plateV: dir, avatar: [200, 80.5, 99.5], hole: true },
      { path: await file('x.png'), name: 'THƯ webp.PNG', plateH },
      { path },
      { path: await file('nho.png'), avatar: [80, 80, 7.4] },
      { name: 'trống' },
      { path: await file('★.gif', 64, 64, 'gif') },
      { path: await file('thua.png') },
    ],
    CONSENT,
  );
  assert.deepEqual(added, ['k-thu-webp', 'k-thu-webp-2', 'k-khung']);
  assert.deepEqual(skipped.map(Object.values), [
    ['skins', 'Đây là thư mục, không phải tệp ảnh.'],
    ['Thư.webp.png', 'đã có trong bộ Khung tải lên'],
    ['nho.png', 'Vị trí avatar không hợp lệ.'],
    ['trống', 'Mục nhập không hợp lệ.'],
    ['thua.png', 'Bộ Khung tải lên đã đủ 3 khung.'],
  ]);
  // Given circles are rounded: 80.5 and 99.5 become 81 and 100. Without one, a 160 px frame gets
  // its centre and 96, six tenths of its side. The plate's text box is 5, 14, 76 and 72 percent of
  // 300 × 100.
  assert.partialDeepStrictEqual(summary?.frames, [
    { avatar: [200, 81, 100], plate: { h: { text: [15, 14, 228, 72] } } },
    { avatar: [80, 80, 96], tags: ['tai-len', 'lo-ho'] },
  ]);
  // Compared in full, since the partial check above would let a further tag pass: `lo-ho` is
  // missing where `hole` was true.
  assert.deepEqual(summary?.frames?.[0]?.tags, ['tai-len']);
  const log = json(UPLOADS, 'uploads.json');
  // Three frames and one plate: the plate that two frames share is written once.
  assert.deepEqual([log.length, log[0].uploader, log[0].files.length], [1, 'Lan', 4]);

  await store.removeUploadedFrame(`${UPLOADS}/k-thu-webp`);
  // The plate is named after the frame just removed, yet `k-thu-webp-2` still uses it.
  assert.ok(store.file(UPLOADS, 'k-thu-webp-ngang.png'));
  assert.equal(await store.removeUploadedFrame('constructor'), false);
  await store.removeUploadedFrame('k-khung');
  // The upload made version 1 and three removals bring it to 4; the call for `constructor` found
  // no frame and counts for nothing. The log stays as it was.
  assert.partialDeepStrictEqual(await store.removeUploadedFrame('k-thu-webp-2'), { version: 4, files: 0 });
  assert.deepEqual([names(UPLOADS), json(UPLOADS, 'uploads.json')], [['manifest.json', 'uploads.json'], log]);
});

test('an upload needs consent, leaves nothing when it fails, and overwrites no log', async (t) => {
  const { store, dir, file, fresh, names, json } = open(t, { uploadLimits: { minSide: 1 } });
  const items = [{ path: await file('a.png') }];
  for (const [consent, reason] of [
    [{ uploader: 'Lan', rightsConfirmed: false }, 'Chưa xác nhận quyền dùng ảnh.'],
    [{ uploader: ' ', rightsConfirmed: true }, 'Nhập tên người tải (1–60 ký tự).'],
  ] as const) {
    const result = await store.addUploadedFrames(items, consent);
    // A refused consent comes back as a skipped item, not as an error, and not even the pack's
    // folder is made.
    assert.deepEqual([result, names()], [{ added: [], skipped: [{ name: 'a.png', reason }], summary: null }, []]);
  }
  const sample = [{ path: writeBytes(join(fresh(), 'mau.png'), REFERENCE) }];
  // The shipped reference sample is taken without a name or a confirmation.
  assert.deepEqual((await store.addUploadedFrames(sample, { uploader: '', rightsConfirmed: false })).added, ['k-mau']);
  await assert.rejects(store.addUploadedFrames(Array(201).fill({ plateH: 'a' }), CONSENT), /tối đa 400 tệp/);

  // Taken before the stray file is laid down, so the comparison after the failure demands that the
  // stray is gone as well as the new frame.
  const held = names(UPLOADS);
  writeBytes(join(dir, UPLOADS, 'k-stray.png'), 'left by a crash');
  // Fails only the rename that would put the new manifest in place, by which time the other files
  // have been written.
  const mend = before(t, fs.promises, 'rename', (_, to = '') => to.endsWith('manifest.json') && failWith('EIO'));
  await assert.rejects(store.addUploadedFrames(items, CONSENT), { message: 'Không nhập được khung (EIO).' });
  assert.deepEqual([names(UPLOADS), json(UPLOADS, 'uploads.json').length], [held, 1]);
  mend();

  writeBytes(join(dir, UPLOADS, 'uploads.json'), '{"kept":1}');
  await store.addUploadedFrames(items, CONSENT);
  // A log that can't be continued is moved aside under a name with `-hong-` and keeps its content,
  // while the upload goes on. A broken manifest, in contrast, stops the upload.
  assert.deepEqual(json(UPLOADS, names(UPLOADS).find((name) => name.includes('-hong-')) ?? ''), { kept: 1 });
  writeBytes(join(dir, UPLOADS, 'manifest.json'), '{');
  await assert.rejects(store.addUploadedFrames(items, CONSENT), /Bộ Khung tải lên đang lỗi: manifest.json không phải/);
});

test('a plan finds each target by name, and says why a picture can not go there', async (t) => {
  const { store, file, fresh } = open(t, { replaceLimits: { plateBytes: 1 } });
  const source = await writeFramePack(fresh(), {}, { 'nen.png': REFERENCE, 'nen.webp': Buffer.from('junk') });
  await store.importFolder(source);
  // Rows are judged in order. The first two don't claim `khung-1.png`, one being the same picture
  // and one too wide; the third does, past accent, case and underscore, so the fourth comes too
  // late. The last `nen.gif` holds PNG bytes and so means `nen.png`, while the real GIF could mean
  // either file. `nen.webp` hits its target exactly, but as a PNG its new name is taken.
  const cases: [string, object | RegExp][] = [
    [join(source, 'khung-1.png'), { same: true, error: null }],
    [await file('khung-1.png', 3000, 20), /khung cần mỗi cạnh từ 16 đến 2048/],
    [await file('Khủng _1.webp', 20, 30, 'webp'), { newName: 'khung-1.webp', oldSize: [180, 150], error: null }],
    [await file('khung-1.png'), /Tệp khung-1.png đã được thay bằng Khủng _1.webp/],
    [await file('chu-doc.png'), /cho tấm chữ/],
    [await file('nen.gif', 20, 20, 'gif'), /khớp nhiều tệp của bộ \(nen.png, nen.webp\)/],
    [await file('nen.webp'), /Tên mới nen.png trùng/],
    [await file('nen.gif'), { target: 'nen.png', oldReference: true, error: null }],
    [await file('constructor'), /không có tệp cùng tên/],
  ];
  const paths = cases.map(([path]) => path);
  const rows = await store.inspectReplacement('khung-mau', paths);
  for (const [index, [, expected]] of cases.entries()) {
    if (expected instanceof RegExp) assert.match(rows[index]?.error ?? '', expected);
    else assert.partialDeepStrictEqual(rows[index], expected);
  }
});

test('a corrected frame replaces the upload of its name, whatever the pack calls that', async (t) => {
  const { store, file, fresh } = open(t);
  const [frame, plateH] = [await file('Khung_01 (bản cuối cùng của Thảo My).png'), await file('chu.png', 300, 100)];
  await store.addUploadedFrames([{ path: frame, plateH }, { path: await file('x.png') }], CONSENT);
  // Other bytes under the same name, so this is a second frame, `k-x-2`, and not a duplicate.
  await store.addUploadedFrames([{ path: writeBytes(join(fresh(), 'x.png'), await picture(99, 99)) }], CONSENT);
  const corrected = await Promise.all([basename(frame), 'CHỮ.webp', 'x.png', 'k-x.png'].map((name) => file(name, 90)));
  const rows = await store.inspectReplacement(UPLOADS, corrected);
  // The id is read from the answer because so long a name doesn't go into it unchanged.
  const [id] = rows[0]?.target?.split('.') ?? [];
  assert.match(id ?? '', /^k-khung-01-/);
  assert.deepEqual(
    rows.map(({ target, error }) => error ?? target),
    [
      `${id}.png`,
      `${id}-ngang.png`,
      'Tên này khớp nhiều tệp của bộ (k-x.png, k-x-2.png); đặt đúng tên một tệp.',
      'k-x.png',
    ],
  );
  await store.replaceFiles(UPLOADS, [{ path: await file(basename(frame), 90, 90, 'webp') }], CONSENT);
  // The name of the first upload still leads to the frame after its file has become a WebP.
  assert.equal((await store.inspectReplacement(UPLOADS, [frame]))[0]?.target, `${id}.webp`);
});

test('a replacement rescales every use of a file, keeps unknown keys, and is logged', async (t) => {
  const { store, file, fresh, names, json } = open(t);
  const doubled = { 'khung-2.png': await picture(320, 320), 'mau.png': REFERENCE };
  await store.importFolder(await writeFramePack(fresh(), { note: 'kept' }, doubled));
  const items = [
    { path: await file('Khung-1.png', 200, 160), avatar: [100, 80, 106] },
    { path: await file('x.png', 640, 480, 'webp'), target: 'khung-2.png' },
    { path: await file('chu-ngang.png', 100, 100) },
    { path: await file('mau.png') },
    { path: await file('y.png'), target: 'constructor' },
  ];
  const { skipped, summary } = await store.replaceFiles('khung-mau', items, CONSENT);
  assert.deepEqual(skipped, [{ name: 'y.png', reason: 'Bộ không có tệp constructor.' }]);
  assert.partialDeepStrictEqual(summary, { version: 2, reference: 0 });
  // The plate shrinks from 300 to 100 px in width, so its text box goes from 15 and 228 to 5 and
  // 76 across and stays the same down. The 640 × 480 px picture gets the size 320 × 240: a size in
  // the manifest need not equal the picture's pixels.
  assert.partialDeepStrictEqual(json('khung-mau', 'manifest.json'), {
    note: 'kept',
    frames: [
      { size: [200, 160], avatar: [100, 80, 106], plate: { h: { size: [100, 100], text: [5, 14, 76, 72] } } },
      { file: 'khung-2.webp', size: [320, 240], avatar: [160, 120, 144] },
    ],
  });
  assert.ok(!names('khung-mau').includes('khung-2.png'));

  const again = await store.replaceFiles('khung-mau', items.slice(0, 1), CONSENT);
  // With everything skipped there is no new version, and no entry in the log either: the check
  // below finds one later entry after two more calls.
  assert.deepEqual([again.skipped[0]?.reason, again.summary.version], ['Ảnh giống hệt tệp đang có trong bộ.', 2]);
  await store.replaceFiles('khung-mau', [{ path: await file('mau.png') }], CONSENT);
  const [{ files }, ...later] = json('khung-mau', 'changes.json');
  assert.deepEqual(
    [files[0].file, files[1].file, later.length, names()],
    [undefined, 'khung-2.webp', 1, ['khung-mau']],
  );
});

test('a box that touches the edge stays inside at any new size', async (t) => {
  const { store, file, fresh } = open(t);
  // The box ends exactly on the layer's edges, 33 + 74 = 107 and 1 + 6 = 7, so rounding a corner
  // and a side up together would push it out.
  const layers = { a: { file: 'thanh.png', at: [0, 0], size: [107, 7], box: [33, 1, 74, 6] } };
  await store.importFolder(await writeSoloPack(fresh(), { layers, states: { t1: ['a'] } }));
  // Fifteen replacements, from 119 × 17 to 413 × 59 px, each scaling the result of the one before.
  // Rounding errors that added up would show in the ratio below.
  for (let side = 17; side < 60; side += 3) {
    await store.replaceFiles('san-khau', [{ path: await file('thanh.png', side * 7, side) }], CONSENT);
    const { box = [], size = [] } = store.soloSkin('san-khau')?.layers.a ?? {};
    assert.ok(Math.abs((box[2] ?? 0) / (size[0] ?? 0) - 74 / 107) < 0.01);
  }
});

test('a replacement that would leave a damaged pack changes nothing', async (t) => {
  const { store, dir, file, fresh, names } = open(t);
  const items = [{ path: await file('sao.png') }];
  const refused = async (message: RegExp) => {
    await assert.rejects(store.replaceFiles('san-khau', items, CONSENT), message);
    assert.deepEqual([names(), store.get('san-khau')?.version], [['san-khau'], 1]);
  };
  // The import accepts this manifest, but once the replacement has rewritten it, it is too large.
  await store.importFolder(await writeSoloPack(fresh(), { note: Array(200_000).fill(0) }));
  await refused(/Bộ sau khi thay ảnh không hợp lệ: manifest.json quá lớn/);
  // The picture being replaced is another one, `sao.png`: the files that are carried over are
  // checked too.
  const altered = writeBytes(join(dir, 'san-khau', 'thanh.png'), 'altered');
  await refused(/Tệp thanh.png của bộ không khớp mã băm/);
  fs.rmSync(altered);
  await refused(/Bộ thiếu tệp thanh.png/);
});
