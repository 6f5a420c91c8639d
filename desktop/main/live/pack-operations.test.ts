/*
 * Tests the pack and frame operations at two depths. The first test calls them directly on an open
 * live service and sends payloads of wrong shapes, some refused as a whole and some skipped item
 * by item. The second launches the app, answers its file dialogs and follows the event stream of
 * the widgets, to see each change arrive without anyone asking for it.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Studio } from '../../../common/bridge.ts';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import { openLive } from '../../live/testing/open-live.ts';
import { CONSENT, picture, writeBytes, writeSoloPack } from '../../live/testing/packs.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';
import { packOperations } from './pack-operations.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('what a page sends in a wrong shape is refused, and only a true answer is consent', async (t) => {
  const { live, dir } = openLive(t);
  // Both dialogs answer as if cancelled; the actions below take their paths from the payload.
  const { skins, frames } = packOperations({ live, pickFiles: async () => [], pickFolder: async () => null });
  await live.skins.importFolder(await writeSoloPack(join(dir, 'pack')));
  const installed = live.skins.list();
  // Each row holds an operation, its action, the payload and the exact refusal. Names that every
  // object inherits, such as 'constructor', must count as unknown actions.
  const refusals = [
    [skins, 'constructor', null, 'Thao tác bộ hình không hợp lệ.'],
    [skins, 'remove', ['san-khau'], 'Bộ hình không hợp lệ.'],
    [skins, 'remove', '../pack', 'Mã bộ hình không hợp lệ.'],
    [skins, 'replace-inspect', { id: 'san-khau', paths: [7] }, 'Chọn ảnh để thay vào bộ hình.'],
    [skins, 'replace-inspect', { id: '../pack', paths: [] }, 'Không tìm thấy bộ hình này trên PC.'],
    [skins, 'replace', null, 'Bộ hình không hợp lệ.'],
    [skins, 'replace', { id: 'san-khau', items: { length: 1 } }, 'Mỗi lần thay tối đa 1000 ảnh.'],
    [frames, '__proto__', null, 'Thao tác khung không hợp lệ.'],
    [frames, 'inspect', Array(401).fill(dir), 'Chọn tối đa 400 ảnh khung mỗi lần.'],
    [frames, 'import', [], 'Danh sách khung không hợp lệ.'],
    [frames, 'remove', { id: 'k-sao' }, 'Khung không hợp lệ.'],
    [frames, 'remove', 'san-khau/sao', 'Mã khung không hợp lệ.'],
  ] as const;
  for (const [operation, action, payload, message] of refusals) {
    await assert.rejects(operation(action, payload), { message });
  }

  const path = writeBytes(join(dir, 'sao.png'), await picture(80, 80, '#0f0'));
  // Only the reasons are compared; the partial assertion leaves the other fields of the result
  // open.
  const skipped = (...reasons: string[]) => ({ skipped: reasons.map((reason) => ({ reason })) });
  // A bad item doesn't reject the call but is skipped with its own reason. The third item has a
  // real path and fails only because the text 'true' isn't the value true.
  assert.partialDeepStrictEqual(
    await frames('import', { uploader: 'Lan', rightsConfirmed: 'true', items: [null, { path: 'sao.png' }, { path }] }),
    skipped('Mục nhập không hợp lệ.', 'Đường dẫn tệp không hợp lệ.', 'Chưa xác nhận quyền dùng ảnh.'),
  );
  // The first three fail on their own shape or target. The last is sound and gets as far as the
  // uploader, where the list ['Lan'] counts as no name.
  const items = [path, { path, target: '../sao.png' }, { path, target: '__proto__' }, { path }];
  assert.partialDeepStrictEqual(
    await skins('replace', { id: 'san-khau', uploader: ['Lan'], rightsConfirmed: true, items }),
    skipped(
      'Mục thay ảnh không hợp lệ.',
      'Bộ không có tệp ../sao.png.',
      'Bộ không có tệp __proto__.',
      'Nhập tên người tải (1–60 ký tự).',
    ),
  );
  // After all the refusals the installed packs are just as they were.
  assert.deepEqual(live.skins.list(), installed);
});

test('through the bridge a pack, a frame and a new picture reach the widgets by themselves', async (t) => {
  const folder = await makeFolder(t);
  const app = await launchApp(join(folder, 'profile'));
  t.after(() => app.process.kill('SIGKILL'));
  const { page } = app;
  let chosen = await writeSoloPack(join(folder, 'pack'));
  // Answers every dialog with what `chosen` holds at that moment, so it has to be set before each
  // pick.
  page.on('filechooser', (chooser) => chooser.setFiles(chosen));

  // The room names its pack and frame before either is installed. Later steps never touch the
  // room's settings again, so what appears in the widgets comes from the installation alone.
  const base = await page.evaluate(async () => {
    const roomId = (await studio.getState()).rooms[0]?.id ?? '';
    const card = { id: 'abcd1234', label: '', name: '', text: '', visible: true, showGifts: false };
    const avatar = { source: 'none', ref: '' } as const;
    await studio.live.setRoom(roomId, {
      solo: { skin: 'san-khau' },
      extras: { profileBorder: { cards: [{ ...card, avatar, layout: 'ngang', frame: 'khung-tai-len/k-sao' }] } },
    });
    return (await studio.live.snapshot(roomId)).overlayUrl ?? '';
  });
  // One stream is read through the whole test, so each wait goes on from where the last one
  // stopped.
  const events = (await fetch(`${base}events`)).body?.pipeThrough(new TextDecoderStream()).getReader();
  let unread = '';
  /** What the first state that has it holds. */
  async function pushed<Part>(find: (state: OverlayState) => Part | null | undefined | false): Promise<Part> {
    for (;;) {
      // A stream that ends fails the test here instead of leaving the loop to read for ever.
      const lines = (unread + ((await events?.read())?.value ?? assert.fail('The stream has ended.'))).split('\n');
      // A chunk may end in the middle of a line; the last piece waits for the next chunk.
      unread = lines.pop() ?? '';
      for (const line of lines.filter((text) => text.startsWith('data: {'))) {
        // Drops the six characters of 'data: ' and leaves the JSON.
        const part = find(JSON.parse(line.slice(6)));
        if (part) return part;
      }
    }
  }
  const served = async (url = '') => Buffer.from(await (await fetch(base + url)).arrayBuffer());

  await page.evaluate(() => studio.live.skins('import'));
  // Kept to prove at the end that the address of the replaced picture is no longer served.
  const oldStar = await pushed(({ skins }) => skins.solo?.layers.sao?.url);

  const star = await picture(80, 80, '#0f0', 'webp');
  chosen = writeBytes(join(folder, 'sao.webp'), star);
  const read = () => page.evaluate(async (path) => [...(await studio.live.pickedPicture(path))], chosen);
  // The file exists but hasn't come through a dialog yet, so the page may not read it. After the
  // pick below the same call succeeds.
  await assert.rejects(read, /Đường dẫn tệp không hợp lệ/);
  await page.evaluate(async (consent) => {
    const items = ((await studio.live.frames('pick')) ?? []).map((path) => ({ path }));
    await studio.live.frames('import', { ...consent, items });
  }, CONSENT);
  assert.deepEqual(await read(), [...star]);
  // The frame is served byte for byte as it was uploaded.
  assert.deepEqual(await served(await pushed(({ extras }) => extras.profileBorder.cards[0]?.frame?.url)), star);

  await page.evaluate((payload) => studio.live.skins('replace', payload), {
    ...CONSENT,
    id: 'san-khau',
    items: [{ path: chosen }],
  });
  // Version 2 is awaited because an earlier state would still carry the old picture's address.
  assert.deepEqual(
    await served(await pushed(({ skins }) => skins.solo?.version === 2 && skins.solo.layers.sao?.url)),
    star,
  );
  assert.equal((await fetch(base + oldStar)).status, 404);

  await page.evaluate(() => studio.live.skins('remove', 'san-khau'));
  await pushed(({ skins }) => skins.solo === null);
  await events?.cancel();
  await app.quit();
  assert.equal(app.errors(), '');
});
