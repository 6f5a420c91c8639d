/*
 * Drives the owner's API through a test server: who is let in, which requests are refused and with
 * which words, and what a reset does to a room. The first test follows one room whose access
 * version goes from 2 to 3 by a reset and to 4 when the password is removed. The second runs a
 * server that has no owner key.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RoomAccess, UnlockResult } from '../../common/room/library.ts';
import { OWNER_KEY, testServer } from '../testing/serve.ts';

const asOwner = { Authorization: `Bearer ${OWNER_KEY}` };

test('the owner key, and nothing else, gives a room a new password', async (t) => {
  const { client } = await testServer(t);
  const room = await client.createRoom('Phòng kín');
  await client.setPassword(room, 'quên mất rồi');
  const reset = `/api/admin/rooms/${room.id}/password`;

  const noKey = [401, 'Cần khóa chủ quản trị. Khóa kết nối phòng không có quyền cấp lại mật khẩu.'];
  assert.deepEqual(await client.refusal('GET', '/api/admin/rooms'), noKey);
  // The page is given without a key only on GET. Any other method on its path meets the key check.
  assert.deepEqual(await client.refusal('POST', '/admin'), noKey);
  const { body } = await client.request<{ rooms: object[] }>('GET', '/api/admin/rooms', undefined, asOwner);
  const entry = { id: room.id, name: 'Phòng kín', access: { protected: true, version: 2 } };
  // Index 1, because the server already has a room of its own at index 0.
  assert.deepEqual(body.rooms[1], entry);

  const rule = 'Password must be empty to remove it, or contain 8–128 characters without control characters.';
  // Each case breaks one rule: 7 characters where 8 are needed, a version that cannot be raised, a
  // field too many, an old version, an unknown room, and a PUT on the path of the list.
  const refusals: [expected: unknown[], path: string, body: object][] = [
    [[400, rule], reset, { password: '1234567', version: 2 }],
    [[400, 'Phiên bản quyền không hợp lệ.'], reset, { password: 'mật khẩu mới', version: 2 ** 53 - 1 }],
    [[400, 'Unknown field.'], reset, { password: 'mật khẩu mới', version: 2, force: true }],
    [[409, 'Mật khẩu vừa thay đổi. Hãy tải lại danh sách phòng.'], reset, { password: 'mật khẩu mới', version: 1 }],
    [[404, 'Room not found.'], '/api/admin/rooms/none/password', { password: 'mật khẩu mới', version: 2 }],
    [[404, 'Không tìm thấy chức năng quản trị.'], '/api/admin/rooms', {}],
  ];
  for (const [expected, path, change] of refusals) {
    assert.deepEqual(await client.refusal('PUT', path, change, asOwner), expected);
  }

  // Both requests leave before either is answered, and both name version 2. Exactly one may win,
  // no matter which, so the statuses are sorted before they are compared.
  const changes = ['mật khẩu mới', 'mật khẩu khác'].map((password) =>
    client.request<{ access: RoomAccess; recoveryCode: string }>('PUT', reset, { password, version: 2 }, asOwner),
  );
  const done = await Promise.all(changes);
  assert.deepEqual(done.map(({ status }) => status).toSorted(), [200, 409], 'one of two resets at once');
  const won = done.findIndex(({ status }) => status === 200);
  assert.deepEqual(done[won]?.body.access, { protected: true, version: 3 });
  // This client held a session from setting the first password, and the reset has ended it.
  assert.equal((await client.state()).rooms[1]?.locked, true, 'earlier sessions have ended');
  const password = ['mật khẩu mới', 'mật khẩu khác'][won];
  // Unlocking with the winner's password shows that its secret was stored and not the loser's. The
  // room's own version is unchanged, since it is counted apart from the access version.
  const unlocked = await client.request<UnlockResult>('POST', `/api/rooms/${room.id}/unlock`, { password });
  assert.equal(unlocked.body.room.version, room.version);

  // An empty password removes the protection. The version still rises, and there is no recovery
  // code to hand out.
  const removed = await client.request<object>('PUT', reset, { password: '', version: 3 }, asOwner);
  const open = { protected: false, version: 4 };
  assert.deepEqual(removed.body, { roomId: room.id, name: 'Phòng kín', access: open, recoveryCode: null });
});

test('without an owner key there are no owner pages', async (t) => {
  const { client } = await testServer(t, { adminToken: undefined });
  // Even an unknown owner path gets this answer, because the missing key is noticed before any
  // path is looked up.
  for (const path of ['/admin', '/admin.js', '/api/admin/rooms', '/api/admin/x']) {
    assert.deepEqual(await client.refusal('GET', path), [404, 'Trang quản trị chưa được bật trên máy chủ này.']);
  }
});
