/*
 * Runs the store of imported audio and edited rooms on real files in a temporary folder. Each test
 * builds its own folder and gets a function that opens a new store on the same root. Such a new
 * instance knows only what an earlier one wrote to disk, so opening again stands for a restart.
 * Expected errors are matched on the Vietnamese text that the store answers, so a change of
 * wording there must be made here too.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import type { AssetCategory } from '../../../common/room/library.ts';
import { makeRoom } from '../../../common/room/room-rules.ts';
import { makeTone } from '../sample-library.ts';
import type { OverlayRoom } from './import-index.ts';
import { LocalImports } from './local-imports.ts';

const beep = makeTone([440], 0.01);

/**
 * The store's root is a subfolder, so sources written by `file` never lie among the stored copies,
 * and one removal clears both. Nothing here creates that root: the store has to do it when it
 * first writes.
 */
async function setUp(t: TestContext) {
  const folder = await mkdtemp(join(tmpdir(), 'imports-'));
  t.after(() => rm(folder, { recursive: true }));
  const rootDir = join(folder, 'imports');
  // Writing the same name again replaces the earlier content, which is how a test gets a second
  // `a.wav` that sounds different.
  const file = async (name: string, bytes: Uint8Array | string = beep) => {
    await writeFile(join(folder, name), bytes);
    return join(folder, name);
  };
  return { folder, rootDir, file, open: () => new LocalImports({ rootDir }) };
}

/**
 * `change` is spread last, so it wins over the defaults.
 */
function edited(id: string, change: Partial<OverlayRoom> = {}): OverlayRoom {
  return {
    ...makeRoom('Phòng'),
    id,
    access: { protected: false, version: 1 },
    locked: false,
    localOnly: true,
    ...change,
  };
}

test('imported files outlive their sources and a restart', async (t) => {
  const { file, open } = await setUp(t);
  const source = await file('Mở màn.WAV');
  // The same path twice gives two records, since music is never matched with a sound that is here
  // already.
  const { assets, errors } = await open().importFiles([source, source], 'music');
  assert.deepEqual(errors, []);
  assert.equal(new Set(assets.map(({ id }) => id)).size, 2);
  await rm(source);

  const later = open();
  assert.deepEqual(await later.listAssets(), assets);
  const [first] = assets;
  assert.ok(first);
  assert.deepEqual(
    { ...first, id: '', createdAt: '' },
    {
      id: '',
      name: 'Mở màn.WAV',
      mime: 'audio/wav',
      size: beep.length,
      category: 'music',
      createdAt: '',
      local: true,
    },
  );
  // The source is gone by now, so these bytes can only come from the store's copy. A null answer
  // turns into an empty buffer and fails the comparison.
  assert.deepEqual(Buffer.from((await later.readAsset(first.id)) ?? []), beep);
});

test('an effect that is here already is that one; a song of the playlist never is', async (t) => {
  const { rootDir, file, open } = await setUp(t);
  const imports = open();
  const source = await file('a.wav');
  // A failed import shows up as an empty id, because `importFiles` reports errors in its result
  // and doesn't throw for a single file.
  const add = async (path: string, ...how: [AssetCategory?, (() => boolean)?]) =>
    (await imports.importFiles([path], ...how)).assets[0]?.id ?? '';
  const first = await add(source);
  await imports.keepSharedId(first, 'o-may-chu');
  assert.equal(await add(source), first);
  // Each import breaks one condition for reuse: the id is refused, the category is music (twice),
  // the name differs, or the content differs. The last one also overwrites `a.wav` on disk.
  const others = [
    await add(source, 'effect', () => false),
    await add(source, 'music'),
    await add(source, 'music'),
    await add(await file('b.wav')),
    await add(await file('a.wav', makeTone([220], 0.01))),
  ];
  assert.equal(new Set([first, ...others]).size, 6);
  // Seven imports ran, but the second matched the first and its new copy was deleted, which leaves
  // six files.
  assert.equal((await readdir(join(rootDir, 'assets'))).length, 6, 'no copy is left over');

  const [twin = '', song = ''] = others;
  // The twin has no shared id of its own. It answers that of `first`, which has the same name and
  // digest. Music only answers for itself.
  assert.deepEqual([await imports.sharedIds(twin), await imports.sharedIds(song)], [['o-may-chu'], []]);
  // Zeros of the same length keep the size right, so only the digest can reveal the damage.
  await writeFile(join(rootDir, 'assets', `${first}.audio`), Buffer.alloc(beep.length));
  const mended = open();
  // The beep is written to `a.wav` again, so it matches `first`, whose damaged copy is then
  // replaced under the old id.
  assert.equal((await mended.importFiles([await file('a.wav')])).assets[0]?.id, first);
  assert.ok(await mended.assetDigest(first), 'all lists have it back');
});

test('each file fails on its own, with its reason, and leaves nothing behind', async (t) => {
  const { folder, rootDir, file, open } = await setUp(t);
  const sound = await file('goc.wav');
  // Without special rights Windows links only to folders.
  await symlink(process.platform === 'win32' ? folder : sound, join(folder, 'lien-ket.wav'), 'junction');
  // The folder's name ends in `.wav`, so its extension can't be the reason for the refusal.
  await mkdir(join(folder, 'thu-muc.wav'));
  // The order matters, as errors are compared by position. The first path is relative, `ngan.wav`
  // has 7 bytes, one too few, and `rut-ra.wav` is never created.
  const cases: [string, string][] = [
    ['goc.wav', 'Cần đường dẫn tệp đầy đủ.'],
    [await file('ghi-chu.txt'), 'Chỉ hỗ trợ WAV, MP3, OGG, FLAC, M4A và MP4.'],
    [join(folder, 'lien-ket.wav'), 'Đường dẫn phải là tệp âm thanh thông thường.'],
    [join(folder, 'thu-muc.wav'), 'Đường dẫn phải là tệp âm thanh thông thường.'],
    [await file('ngan.wav', '1234567'), 'Tệp phải từ 8 byte đến 100 MiB.'],
    [await file('gia.wav', 'ID3\u0004 that is no WAV'), 'Nội dung tệp không khớp định dạng âm thanh.'],
    [join(folder, 'rut-ra.wav'), 'Không còn thấy tệp. Cắm lại USB hoặc ổ đĩa rồi nhập lại.'],
  ];
  // The good file comes last, so its success proves that seven failures before it didn't end the
  // loop.
  const { assets, errors } = await open().importFiles([...cases.map(([path]) => path), join(folder, 'goc.wav')]);
  assert.equal(assets.length, 1);
  assert.deepEqual(
    errors.map(({ error }) => error),
    cases.map(([, message]) => message),
  );
  assert.deepEqual(await readdir(join(rootDir, 'assets')), [`${assets[0]?.id}.audio`]);
});

test('an edited room stays until it is cleared', async (t) => {
  const { open } = await setUp(t);
  await open().saveRoom(edited('Abc'));
  const imports = open();
  await imports.saveRoom(edited('Abc', { name: 'Phòng hai', version: 2 }));
  assert.equal((await open().readRoom('Abc'))?.name, 'Phòng hai');
  // The ids differ only in case, which counts as a clash, whereas the exact id above replaced its
  // room.
  await assert.rejects(imports.saveRoom(edited('ABC')), /xung đột chữ hoa/);
  await assert.rejects(imports.saveRoom(edited('to', { name: 'x'.repeat(161) })), /Tên phòng không hợp lệ/);
  assert.equal(await imports.clearRoom('Abc'), true);
  // The second call finds nothing to delete and answers false without writing the index.
  assert.equal(await imports.clearRoom('Abc'), false);
  assert.deepEqual(await open().listRooms(), []);
});

test('what this PC adds to a room does not count towards the size that a room may have', async (t) => {
  const { open } = await setUp(t);
  const asset = { id: 'a', mime: 'audio/wav', size: 9, category: 'music', createdAt: '' } as const;
  // 2 ** 21 characters are 2 MiB by themselves, so this room only passes because
  // `localAssetMetadata` is left out of the count. The same length in `appearance` is refused
  // below.
  await open().saveRoom(edited('mot', { localAssetMetadata: [{ ...asset, name: 'x'.repeat(2 ** 21) }] }));
  const tooLarge = edited('hai', { appearance: { color: 'x'.repeat(2 ** 21) } });
  await assert.rejects(open().saveRoom(tooLarge), /vượt quá 2 MiB/);
});

test('a damaged index is set aside, one that can not be reached is left alone', async (t) => {
  const { rootDir, file, open } = await setUp(t);
  await open().saveRoom(edited('mot'));
  const path = join(rootDir, 'imports.json');
  // Forty characters end in the middle of the JSON, so the file can be read but not parsed.
  const cut = (await readFile(path, 'utf8')).slice(0, 40);
  await writeFile(path, cut);
  const imports = open();
  assert.deepEqual(await imports.listRooms(), []);
  assert.equal((await imports.importFiles([await file('a.wav')])).assets.length, 1);
  // The import above has written a new index, yet the damaged text still lies unchanged where it
  // was set aside.
  assert.equal(await readFile(imports.setAside ?? '', 'utf8'), cut);

  await rm(path);
  // A folder in place of the index makes reading itself fail. That says nothing about the content,
  // so nothing is set aside and loading rejects.
  await mkdir(path);
  await assert.rejects(open().listRooms(), /^Error: Không đọc được thư viện cục bộ: /);
});
