/*
 * Exercises the window's requests through `edits.request`: a PATCH of a room is kept on the PC and
 * counted up there, while POST and DELETE reach the server and are followed by a sync. The tests
 * call `sync.state()` before their first change, since a change needs a local copy of the library
 * to be applied to. Opening a second PC on the same folder stands for a restart, and `pc.online =
 * false` cuts the PC off from its server.
 */
import assert from 'node:assert/strict';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { makeFolder, startCompany } from '../testing/pc.ts';

test("a room's changes stay on the PC, one on top of the other, and outlive a restart", async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const folder = await makeFolder(t);
  const pc = await company.openPc(folder);
  await pc.sync.state();
  const route = `/api/rooms/${id}`;
  // Both are sent at once. They take turns in `context.edits`, so the second may name version 2,
  // which exists only when the first has been kept.
  await Promise.all([
    pc.edits.request('PATCH', route, { version: 1, name: 'Phòng mới' }),
    pc.edits.request('PATCH', route, { version: 2, settings: { musicVolume: 0.5 } }),
  ]);
  // The two changes have brought the room here from 1 to 3, so a change that names 2 was made from
  // an outdated room. The server's own room still counts 1.
  await assert.rejects(pc.edits.request('PATCH', route, { version: 2 }), /Room changed on another computer/);
  assert.equal((await company.room()).version, 1);

  const later = await company.openPc(folder);
  const [room] = (await later.sync.state()).rooms;
  // `version` counts the changes made here (1 + 2 = 3), while `baseVersion` stays at the server's
  // version that the first of them began with.
  assert.deepEqual(
    [room?.name, room?.settings.musicVolume, room?.version, room?.baseVersion, room?.localOnly, room?.remoteDeleted],
    ['Phòng mới', 0.5, 3, 1, true, false],
  );

  await company.admin.request('POST', '/api/rooms', { name: 'Phòng khác' });
  await later.sync.syncRoom(later.context);
  await company.admin.request('DELETE', route);
  await later.sync.syncRoom(later.context);
  // A room with changes of its own stays in the list when the server has deleted it, marked
  // `remoteDeleted`, so that the MC's work doesn't vanish unasked. It can't be shared any more,
  // only discarded.
  const shown = (await later.sync.state()).rooms.map(({ name, remoteDeleted }) => [name, remoteDeleted]);
  assert.deepEqual(shown, [
    ['Phòng khác', undefined],
    ['Phòng mới', true],
  ]);
  await assert.rejects(later.sharing.publishRoom(id), /Phòng đã bị xóa trên máy chủ/);
  assert.equal((await later.sharing.discardRoomChanges(id)).rooms.length, 1);
});

test('a change brings its sounds to the PC first, or leaves the room as it was', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const [one, two] = [await company.upload('mot.wav'), await company.upload('hai.wav')];
  const pc = await company.openPc();
  await pc.sync.state();
  const route = `/api/rooms/${id}`;
  await pc.edits.request('PATCH', route, { version: 1, playlist: [one.id] });

  pc.online = false;
  // The second sound was never fetched. `obtainSounds` fails before `saveRoom` is reached, so
  // neither the new playlist nor a new version is kept.
  await assert.rejects(pc.edits.request('PATCH', route, { version: 2, playlist: [one.id, two.id] }));
  const state = await pc.sync.state();
  assert.deepEqual([state.rooms[0]?.version, state.rooms[0]?.playlist], [2, [one.id]]);
  assert.equal(state.localLibrary.complete, true);
  await assert.rejects(pc.audio.loadAsset(two.id), {
    message: 'Âm thanh này chưa có trên PC. Cần kết nối để tải lần đầu.',
  });
});

test('a room that has lost sounds can be changed, and shared once they are out of it', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const shared = await company.upload('kho.wav');
  const folder = await makeFolder(t);
  let pc = await company.openPc(folder);
  await pc.sync.state();
  const { assets } = await pc.audio.importPaths([await company.makeFile('mat.wav')], 'effect');
  // One sound that the server has and one that exists only on this PC: the first can be fetched
  // again after a loss, the second can't.
  const playlist = [shared.id, assets[0]?.id ?? ''];
  const edit = (version: number, change: object) =>
    pc.edits.request('PATCH', `/api/rooms/${id}`, { version, ...change });
  await edit(1, { playlist });

  // As after a restore: backups hold no sounds.
  await rm(join(pc.context.directory, 'assets'), { recursive: true });
  // The records of the sounds remain, only their files are gone. Opening the folder anew makes
  // sure that nothing held in memory hides the loss.
  await rm(join(pc.context.importsDirectory, 'assets'), { recursive: true });
  pc = await company.openPc(folder);

  pc.online = false;
  // Works offline and without the files, because only sounds that a change adds are looked for,
  // and this one adds none.
  await edit(2, { settings: { musicVolume: 0.5 } });
  // The version is right, as the room counts 3 by now. It is the unknown import that gets refused,
  // and the refusal leaves the count at 3 for the next change.
  await assert.rejects(edit(3, { pads: [{ id: 'nut', label: 'Nút', assetId: 'local_x', shortcut: '' }] }));
  pc.online = true;
  await assert.rejects(pc.sharing.publishRoom(id), /PC này thiếu tệp của “mat.wav”\. /);
  await edit(3, { playlist: [shared.id] });
  await pc.sharing.publishRoom(id);
  assert.deepEqual((await company.room()).playlist, [shared.id]);
});

test('other changes go to the server at once; only known routes do', async (t) => {
  const company = await startCompany(t);
  const pc = await company.openPc();
  await pc.sync.state();
  const room = (await pc.edits.request('POST', '/api/rooms', { name: 'Phòng hai' })) as { id: string };
  assert.equal((await pc.sync.state()).rooms.length, 2);
  await pc.edits.request('PATCH', `/api/rooms/${room.id}`, { version: 1, name: 'Sửa' });
  await pc.edits.request('DELETE', `/api/rooms/${room.id}`, undefined);
  // `clearRoom` has dropped the kept change. With it still there the room would go on being shown
  // as one that the server deleted.
  assert.equal((await pc.sync.state()).rooms.length, 1, 'its changes went with it');

  // Empties the log, so that the check at the end proves that refused requests never got as far as
  // the server.
  pc.requests.length = 0;
  // In turn: a method that isn't listed, a path that goes on after the room's id, dots where an id
  // belongs, and a route that is too long (12 + 4096 = 4108 characters, where 4096 are allowed).
  const refused: [unknown, unknown, RegExp][] = [
    ['PUT', '/api/state', /Phương thức không hợp lệ/],
    ['POST', `/api/rooms/${room.id}/unlock`, /Yêu cầu không hợp lệ/],
    ['GET', '/api/assets/../state', /Yêu cầu không hợp lệ/],
    ['GET', `/api/assets?${'x'.repeat(4096)}`, /Yêu cầu không hợp lệ/],
  ];
  for (const [method, route, message] of refused) await assert.rejects(pc.edits.request(method, route, {}), message);
  assert.deepEqual(pc.requests, []);
});

test('a deleted room is not brought back by a change that was still being kept', async (t) => {
  const company = await startCompany(t);
  const pc = await company.openPc();
  const first = await company.room();
  await pc.sync.state();
  const { id } = (await pc.edits.request('POST', '/api/rooms', { name: 'Phòng hai' })) as { id: string };
  const sound = await company.upload('dai.wav', 20);
  await pc.sync.syncRoom(pc.context);
  const route = `/api/rooms/${id}`;
  // Not awaited, so that the deletion comes while the change still has its turn and is fetching
  // the sound. `clearRoom` queues behind it; if it didn't, the change would be saved afterwards
  // and bring the room back.
  const changing = pc.edits.request('PATCH', route, { version: 1, playlist: [sound.id] });
  await Promise.all([changing, pc.edits.request('DELETE', route, undefined)]);
  assert.deepEqual(
    (await pc.sync.state()).rooms.map((room) => room.id),
    [first.id],
  );
});
