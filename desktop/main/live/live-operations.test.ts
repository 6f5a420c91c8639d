/*
 * Exercises the assembled operations on a real live service, while the room check, the links and
 * the save dialog are simple replacements. The replacement for liveTarget refuses exactly khoa and
 * lets any other id through, so other refusals must come from the operations themselves. saveFile
 * writes nothing: it records the bytes and answers the proposed path, as if the user had accepted
 * it.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { openLive } from '../../live/testing/open-live.ts';
import { liveOperations } from './live-operations.ts';

function serve(t: TestContext, options?: Parameters<typeof openLive>[1]) {
  const { live } = openLive(t, options);
  const saved: { defaultPath: string; bytes: Uint8Array }[] = [];
  const operations = liveOperations({
    live,
    widgetPages: null,
    async liveTarget(roomId) {
      if (roomId === 'khoa') throw new Error('Phòng đang khóa.');
      return String(roomId);
    },
    publicLinks: () => ({
      libraryMode: 'local',
      publicOverlayUrl: null,
      widgetCloud: null,
      cloudWidget: null,
      widgetSync: null,
      widgetRelay: null,
    }),
    language: 'vi',
    async saveFile({ defaultPath }, bytes) {
      saved.push({ defaultPath, bytes });
      return defaultPath;
    },
    documentsDir: '/docs',
    losses: () => [],
  });
  return { live, operations, saved };
}

test('an operation works only on an open room, with arguments that make sense', async (t) => {
  const { operations } = serve(t);
  // The room is locked too, yet the complaint is about the settings: they are checked before the
  // room.
  await assert.rejects(operations.setRoom('khoa', { la: 1 }), /Cấu hình thu quà không hợp lệ/);
  await assert.rejects(operations.setRoom('khoa', { roomName: 'A' }), /Phòng đang khóa/);
  await assert.rejects(operations.snapshot('khoa'), /Phòng đang khóa/);
  await assert.rejects(operations.snapshot('x'.repeat(77)), /Mã phòng không hợp lệ/);
  for (const members of [undefined, Array(25).fill(''), ['x'.repeat(81)], [5]]) {
    await assert.rejects(operations.simulate('phong', 'hoa', members, null), /Danh sách Dancer không hợp lệ/);
  }
  assert.equal(await operations.simulate('phong', 'hoa', [], null), 'counted');
  // catch(String) turns the rejection into text, so one comparison covers both the failure and its
  // exact message.
  assert.equal(await operations.continueRound('phong', null).catch(String), 'Error: Chưa có vòng nào để tiếp tục.');
  const { overlayUrl, widgetSources, libraryMode } = await operations.snapshot('phong');
  assert.deepEqual([overlayUrl, widgetSources, libraryMode], [null, null, 'local']);
});

test('the room whose gifts are collected can be ended when nobody can open it any more, and no other one', async (t) => {
  const { live, operations } = serve(t);
  live.capture.setKey('khoa-euler');
  live.rooms.setRoomConfig('khoa', { account: 'lan' });
  live.capture.start('khoa');
  live.capture.stop();
  // Capture has been stopped, so the lock applies again. Once it runs for this room, end succeeds
  // although liveTarget would still refuse, and no session stays open.
  await assert.rejects(operations.end('khoa'), /Phòng đang khóa/);
  live.capture.start('khoa');
  assert.equal(await operations.end('khoa'), 'khoa');
  assert.deepEqual(live.ledger.sessions.openSessions(), []);
});

test('a report is saved under the account and the start of its session, for whoever may see the room', async (t) => {
  const { live, operations, saved } = serve(t);
  const open = (teamId: string) =>
    live.ledger.sessions.openSession({ teamId, tiktokAccount: 'studio', actor: 'test', at: 0 });
  await assert.rejects(operations.exportExcel('../x'), /Phiên không hợp lệ/);
  // The replacement refuses only the exact id khoa, so the room must have been taken from the part
  // of khoa.thu before the dot.
  await assert.rejects(operations.exportExcel(open('khoa.thu')), /Phòng đang khóa/);
  const path = await operations.exportExcel(open('phong.thu'));
  assert.match(path ?? '', /bao-cao-studio-\d{8}-\d{4}\.xlsx$/);
  // One saved file shows that the two refused exports never got as far as saving.
  assert.equal(saved.length, 1);
});

test('the gifts that this PC knows are there at once, however long TikTok is silent', async (t) => {
  let answer = async (): Promise<unknown> => ({
    data: {
      gifts: [
        { id: 5655, name: 'Hoa hồng', diamond_count: 1, image: { url_list: ['https://p16.tiktokcdn.com/1.png'] } },
      ],
    },
  });
  // The arrow function looks up answer at each call; passing answer itself would fix the first
  // version and ignore the later change.
  const { live, operations } = serve(t, { fetchJson: () => answer() });
  live.rooms.setRoomConfig('phong', { account: 'lan' });
  const names = async (refresh: boolean) =>
    (await operations.gifts('phong', { refresh })).gifts.map(({ name }) => name);
  assert.deepEqual(await names(false), ['Hoa hồng'], 'the first list is waited for');
  live.rooms.setRoomConfig('phong', { account: 'mai' });
  const { promise, reject } = Promise.withResolvers<unknown>();
  answer = () => promise;
  // The fetch now hangs on a promise that nobody has settled, so this line finishes only if the
  // known gifts are returned without waiting for it.
  assert.deepEqual(await names(false), ['Hoa hồng']);
  const reloaded = operations.gifts('phong', { refresh: true });
  // The refresh is started before the promise is rejected. The failure must arrive as the error
  // field of a normal answer, not as a rejection.
  reject(new Error('Mất mạng'));
  assert.equal((await reloaded).error, 'Mất mạng');
});
