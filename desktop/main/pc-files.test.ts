/*
 * Tests the file helpers of the main process against real temporary folders: page paths, folder
 * sizes, Dancer pictures and the search for sounds. Each test builds the files it needs in a
 * folder of its own and compares exact results. The limits are tried on both sides, so a changed
 * constant or comparison shows up here.
 */
import assert from 'node:assert/strict';
import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import sharp from 'sharp';
import { makeAvatar, pickPicture } from './pictures.ts';
import { findAudioFiles } from './rooms/audio-loading.ts';
import { measureFolder } from './storage-info.ts';
import { makeFolder } from './testing/pc.ts';
import { pageFile } from './windows/page-files.ts';

test('pages load their own files, and none beyond their folders', () => {
  // As Windows reads them, on every system.
  for (const path of ['desktop/window/index.html', '/desktop\\floating\\index.html']) assert.ok(pageFile(path), path);
  // Each of these is refused with undefined, not an exception: another folder, a climb out of an
  // allowed one, a source file beside the page, and a bare parent.
  const beyond = ['desktop/overlay/index.html', 'desktop/window/../overlay/index.html', 'desktop/window/main.ts', '..'];
  for (const path of [...beyond, 'desktop/window\\..\\overlay\\index.html']) {
    assert.equal(pageFile(path), undefined, path);
  }
});

test('a folder is measured without its links', async (t) => {
  const folder = await makeFolder(t);
  // A folder that does not exist counts as empty instead of failing.
  assert.deepEqual(await measureFolder(join(folder, 'missing')), { bytes: 0, fileCount: 0, truncated: false });
  await mkdir(join(folder, 'assets'));
  await writeFile(join(folder, 'assets', 'a.audio'), '12345');
  await writeFile(join(folder, 'state.json'), '{}');
  await symlink(join(folder, 'assets'), join(folder, 'link'), 'junction');
  // Five bytes of a.audio and two of state.json make 7; following the junction would count a.audio
  // twice and give 12.
  assert.deepEqual(await measureFolder(folder), { bytes: 7, fileCount: 2, truncated: false });
});

test("a Dancer's picture becomes a small square PNG", async (t) => {
  const wide = { create: { width: 300, height: 100, channels: 3, background: '#d33' } } as const;
  const address = await makeAvatar(await sharp(wide).jpeg().toBuffer());
  const png = Buffer.from(address.replace('data:image/png;base64,', ''), 'base64');
  const { width, height, format } = await sharp(png).metadata();
  // 300 by 100 becomes 128 by 128, since the picture is stretched to fill the square.
  assert.deepEqual([width, height, format], [128, 128, 'png']);
  await assert.rejects(makeAvatar(Buffer.from('no picture')), { message: 'Không đọc được ảnh này.' });

  const path = join(await makeFolder(t), 'large.png');
  // One byte over the limit. Zeros will do, because the size is checked before the content is
  // read.
  await writeFile(path, Buffer.alloc(10 * 1024 * 1024 + 1));
  await assert.rejects(
    pickPicture(async () => [path], ''),
    { message: 'Chọn ảnh tối đa 10 MB.' },
  );
});

test('a folder gives up to 500 sounds from up to 20 levels down', async (t) => {
  const folder = await makeFolder(t);
  let level = folder;
  // The folder chosen is level 0, so the one named 20 is still read and 21 is reported without
  // being opened.
  for (let depth = 1; depth <= 21; depth++) {
    level = join(level, `${depth}`);
    await mkdir(level);
    await writeFile(join(level, 'Tiếng.WAV'), '');
  }
  await writeFile(join(folder, 'ghi-chu.txt'), '');
  await symlink(join(folder, '1'), join(folder, 'link'), 'junction');
  const deep = await findAudioFiles(folder);
  // One sound from each of levels 1 to 20. The upper-case ending counts, and the link to folder 1
  // adds nothing.
  assert.equal(deep.paths.length, 20);
  assert.deepEqual(deep.errors, [{ name: '21', error: 'Bỏ qua thư mục lồng quá 20 cấp.' }]);

  const full = await makeFolder(t);
  // A Mac leaves such a file beside each song.
  const names = Array.from({ length: 500 }, (_, index) => [`${index}.mp3`, `._${index}.mp3`]).flat();
  // A thousand files, yet no error: the 500 that begin with "._" are passed over before anything
  // is counted.
  await Promise.all(names.map((name) => writeFile(join(full, name), '')));
  assert.deepEqual((await findAudioFiles(full)).errors, []);
  // The 501st sound meets a full list, which gives one notice and keeps the 500 paths.
  await writeFile(join(full, 'một nữa.mp3'), '');
  const { paths, errors } = await findAudioFiles(full);
  assert.deepEqual([paths.length, errors.length], [500, 1]);
});
