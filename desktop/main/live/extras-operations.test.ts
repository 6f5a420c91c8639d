import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import sharp from 'sharp';
import { openLive } from '../../live/testing/open-live.ts';
import { extrasOperations } from './extras-operations.ts';

function serve(t: TestContext) {
  const { live, dir } = openLive(t);
  const window = { roomId: 'phong', chosen: [] as string[] };
  const liveTarget = async (roomId: unknown) => {
    if (roomId === 'khoa') throw new Error('Phòng đang khóa.');
    return String(roomId);
  };
  const operations = extrasOperations({
    live,
    liveTarget,
    assertSelectedRoomOpen: () => liveTarget(window.roomId),
    pickFiles: async () => window.chosen,
  });
  return { live, dir, window, operations };
}

test('nothing works on a locked room but what names none, and no unknown action on any', async (t) => {
  const { operations, window } = serve(t);
  // The calls are wrapped in functions so that none starts before its own assertion is there to
  // catch the rejection.
  const calls = (roomId: string, action: string) => [
    () => operations.test(action, roomId, null),
    () => operations.presets(roomId, action, null),
    () => operations.hide(roomId, action, null),
    () => operations.extras(roomId, action, null),
  ];
  window.roomId = 'khoa';
  for (const call of [
    ...calls('khoa', 'start'),
    () => operations.adjust('khoa', 'lan', 1, ''),
    operations.uploadAvatar,
  ]) {
    // The async wrapper also turns a direct throw into a rejection. The undefined is for
    // uploadAvatar, which takes a purpose; the other calls ignore it.
    await assert.rejects(async () => call(undefined), /Phòng đang khóa/);
  }
  for (const call of calls('phong', 'constructor')) await assert.rejects(call, /Thao tác .* không hợp lệ/);
  assert.deepEqual(
    [await operations.test('recordings', 'khoa', null), await operations.test('status', null, null)],
    [[], null],
  );
  await assert.rejects(operations.test('start', 'phong', { kind: 'sim', members: 'lan' }), /Danh sách Dancer/);
  await assert.rejects(operations.test('start', 'phong', []), /Chọn Phát lại hoặc Giả lập/);
});

test('an uploaded picture is the square in the middle of what the MC chose', async (t) => {
  const { live, dir, window, operations } = serve(t);
  assert.equal(await operations.uploadAvatar('giai'), null);
  const path = join(dir, 'chosen.jpg');
  window.chosen = [path];
  writeFileSync(path, 'no picture');
  await assert.rejects(operations.uploadAvatar(undefined), /Không đọc được ảnh này/);

  const red = sharp({ create: { width: 120, height: 100, channels: 3, background: '#f00' } });
  // The picture is 300 by 100 with red from x = 90 to 210. The middle square spans 100 to 200, so
  // its first pixel is red; a crop from the left edge would start blue.
  writeFileSync(path, await red.extend({ left: 90, right: 90, background: '#00f' }).png().toBuffer());
  const { ref = '', url } = (await operations.uploadAvatar(undefined)) ?? {};
  assert.equal(url, `avatar/u/${ref}?v=${ref.slice(0, 12)}`);
  const { data, info } = await sharp(live.avatars.avatarInfo('u', ref)?.path)
    .raw()
    .toBuffer({ resolveWithObject: true });
  assert.deepEqual([info.width, info.height, ...data.subarray(0, 3)], [256, 256, 255, 0, 0]);
});
