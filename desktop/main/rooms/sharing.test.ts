/*
 * Exercises sharing from end to end: a PC changes a room, `publishRoom` sends it with its new
 * sounds, and the server's room is compared with what the PC then shows. Much of it concerns whose
 * room may be replaced: a share goes through only where the server still has the content that the
 * changes began with or that this PC sent last. Versions alone can't tell, since a server that was
 * put back counts the same numbers again. Lost answers, restarts and changes during a share are
 * staged with `pc.loses`, a second PC on the same folder, and mocks that hold or fail a call.
 */
import assert from 'node:assert/strict';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import type { ShownRoom } from '../../../common/bridge.ts';
import type { Company, Pc } from '../testing/pc.ts';
import { makeFolder, startCompany } from '../testing/pc.ts';
import { shortName } from './sharing.ts';

/**
 * The log is that of one opened PC, so a restarted one counts from zero.
 */
const uploads = (pc: Pc) => pc.requests.filter((request) => request.startsWith('POST /api/assets')).length;

/** A PC whose room holds one imported sound, on a pad and in the playlist. */
async function setUp(company: Company, folder?: string) {
  const { id } = await company.room();
  const pc = await company.openPc(folder);
  await pc.sync.state();
  const { assets } = await pc.audio.importPaths([await company.makeFile('moi.wav')], 'effect');
  const sound = assets[0]?.id ?? '';
  const pads = [{ id: 'nut', label: 'Nút', assetId: sound, shortcut: '' }];
  // The room here counts 2 from now on, with 1 as its base; the tests below name their versions
  // accordingly. The sound is used twice, to show that it is uploaded once.
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 1, pads, playlist: [sound] });
  return { pc, id, sound };
}

test('a shared room carries its new sounds once, and is then the same here and there', async (t) => {
  const company = await startCompany(t);
  const { pc, id, sound } = await setUp(company);
  await pc.sharing.publishRoom(id);
  const room = await company.room();
  assert.equal(uploads(pc), 1);
  // The pad and the playlist both name the server's new id now, no longer the one that the import
  // had on this PC.
  assert.deepEqual(room.playlist, [room.pads[0]?.assetId]);
  assert.notEqual(room.playlist[0], sound);

  const state = await pc.sync.state();
  // `localOnly` is gone, so the PC shows the server's room and not a kept one. The import itself
  // stays in the library as a local sound.
  assert.deepEqual([state.rooms[0]?.localOnly, state.rooms[0]?.version], [undefined, 2]);
  assert.ok(state.assets.some((asset) => asset.id === sound && asset.local));
  assert.equal(pc.requests.filter((request) => request.endsWith('/content')).length, 0, 'nothing sent comes back');
  await assert.rejects(pc.sharing.publishRoom(id), /Phòng chưa có thay đổi cục bộ/);
  // Sharing the sound by itself finds the copy that went up with the room and gives its id,
  // without a second upload.
  assert.equal((await pc.sharing.shareAsset(sound)).id, room.playlist[0]);
  assert.equal(uploads(pc), 1);
});

test('a share whose answer was lost is recognised by the next one', async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  // Requests that match still reach the server, as its version 2 below shows; only their answer
  // never gets back.
  pc.loses = /^PATCH/;
  await assert.rejects(pc.sharing.publishRoom(id));
  assert.equal((await company.room()).version, 2);
  pc.loses = null;
  // The server's room counts 2 and no longer 1, but it is what this PC sent, so it isn't taken for
  // another PC's change.
  assert.equal((await pc.sharing.publishRoom(id)).pads.length, 1);
  assert.equal((await pc.sync.state()).rooms[0]?.localOnly, undefined);
});

test('after a share whose answer was lost the MC can go on changing the room, and share that', async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  const change = (version: number, name: string) => pc.edits.request('PATCH', `/api/rooms/${id}`, { version, name });
  pc.loses = /^PATCH/;
  await assert.rejects(pc.sharing.publishRoom(id));
  pc.loses = null;
  // The PC knows only of a failure, so its room still counts 2 and keeps its changes. This one
  // makes it 3, and the server goes from 2 to 3 with the next share.
  await change(2, 'Tên mới');
  assert.equal((await pc.sharing.publishRoom(id)).version, 3);
  assert.equal((await company.room()).name, 'Tên mới');

  await change(3, 'Tên của máy này');
  pc.loses = /^PATCH/;
  await assert.rejects(pc.sharing.publishRoom(id));
  pc.loses = null;
  await change(4, 'Tên sau cùng');
  // That version 4 is accepted shows that the lost share had arrived. The server's name is now
  // neither the base nor anything this PC sent, so the last change must not replace it.
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 4, name: 'Tên từ máy khác' });
  await assert.rejects(pc.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
});

test('the same after the app has ended, and what another PC did meanwhile is still kept', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { pc, id } = await setUp(company, folder);
  const change = (on: Pc, version: number, name: string) =>
    on.edits.request('PATCH', `/api/rooms/${id}`, { version, name });
  pc.loses = /^PATCH/;
  await assert.rejects(pc.sharing.publishRoom(id));

  // What was sent last has to be known from the disk here. Were it kept in memory only, the
  // restarted app would take its own share for a stranger's.
  const restarted = await company.openPc(folder);
  await change(restarted, 2, 'Tên mới');
  restarted.loses = /^PATCH/;
  await assert.rejects(restarted.sharing.publishRoom(id));
  assert.equal((await company.room()).name, 'Tên mới');

  const again = await company.openPc(folder);
  await change(again, 3, 'Tên sau cùng');
  // The second lost share had brought the server to 3. This makes it 4 with content that the PC
  // never sent.
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 3, name: 'Tên từ máy khác' });
  await assert.rejects(again.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
});

test('what the MC changes while the room is being shared is kept, with the sounds that were new', async (t) => {
  const company = await startCompany(t);
  const { pc, id, sound } = await setUp(company);
  const change = (version: number, patch: object) =>
    pc.edits.request('PATCH', `/api/rooms/${id}`, { version, ...patch }) as Promise<ShownRoom>;
  // The sound's id is the name of a member here, not a value, so names have to be translated too.
  const track = { [sound]: { volume: 0.5 } };
  // One that waits in the window until the share is over still names the room as it was before.
  const shared = (await pc.sharing.publishRoom(id)).playlist[0] ?? '';
  // Version 2 is what the room counted here before the share. As the room is still exactly what
  // was shared, the change is accepted and its local id becomes the server's.
  const first = await change(2, { trackSettings: track });
  assert.deepEqual([first.playlist, first.trackSettings[shared]?.volume], [[shared], 0.5]);

  // One that comes while the server is slow doesn't wait for it.
  const { server } = pc.context;
  const arrived = Promise.withResolvers<void>();
  // Lets the request through and holds back its answer. The real method is taken from the
  // prototype, because `server.requestStream` is now the mock and would call itself.
  t.mock.method(server, 'requestStream', async (...args: Parameters<typeof server.requestStream>) => {
    const answer = await Object.getPrototypeOf(server).requestStream.apply(server, args);
    await arrived.promise;
    return answer;
  });
  const sharing = pc.sharing.publishRoom(id);
  // Awaited while the answer is still held. If changes had to wait for a running share, the test
  // would hang here.
  await change(3, { name: 'Tên mới' });
  arrived.resolve();
  await sharing;
  assert.equal((await company.room()).name, 'Tên mới');
  // Version 2 is neither that of the room now nor that of the room as it was last shared, so
  // nothing translates it and it is stale.
  await assert.rejects(change(2, { name: 'Tên cũ' }), /Room changed on another computer/);
});

test('on a server that was put back no old change takes the place of a newer one', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const route = `/api/rooms/${id}`;
  const [first, second] = [await company.openPc(), await company.openPc()];
  await first.sync.state();
  const putBack = await company.backUp();
  // Reads the server's version first, so that this share is accepted whatever the server counts at
  // the time.
  const shareAs = async (name: string) =>
    company.admin.request('PATCH', route, { version: (await company.room()).version, name });
  await shareAs('Hai');
  await company.upload('moi.wav');
  await first.sync.syncRoom(first.context);
  await second.sync.state();
  // Both PCs begin with the room “Hai” at version 2, and each puts a name of its own on top.
  await first.edits.request('PATCH', route, { version: 2, name: 'Của máy một' });
  await second.edits.request('PATCH', route, { version: 2, name: 'Của máy hai' });

  await putBack();
  // Only the first PC sees the server while it is back at version 1. The second never learns of
  // it, and must be refused all the same.
  await first.sync.syncRoom(first.context);
  await shareAs('Việc mới');
  // The new work has the very number that both changes began with. Going by versions, either PC
  // would overwrite it.
  assert.equal((await company.room()).version, 2);
  for (const pc of [first, second]) {
    await assert.rejects(pc.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
    assert.match((await pc.sync.state()).rooms[0]?.name ?? '', /^Của máy/);
  }
  assert.equal((await company.room()).name, 'Việc mới');

  // Where the server still has what the changes began with, they can be shared.
  await shareAs('Hai');
  // The server counts further than 2 by now, yet its content is that of the base again, and the
  // content decides. The second PC is then refused, because the first one's name has taken the
  // place of that base.
  assert.equal((await first.sharing.publishRoom(id)).name, 'Của máy một');
  await assert.rejects(second.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
});

test('nor does one that was begun offline with the copy of a room from before', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const route = `/api/rooms/${id}`;
  const { id: other } = await company.admin.request<{ id: string }>('POST', '/api/rooms', { name: 'Phòng hai' });
  const putBack = await company.backUp();
  await company.admin.request('PATCH', route, { version: 1, name: 'Trước đó' });
  const pc = await company.openPc();
  // Keeps a copy of this room for later, while the PC goes on with the other one. That copy is of
  // version 2, from before the server was put back.
  await pc.sync.cacheRoom(id);
  await pc.sync.state(other);
  await company.upload('moi.wav');
  await pc.sync.syncRoom(pc.context);

  await putBack();
  await pc.sync.syncRoom(pc.context);
  pc.online = false;
  assert.equal((await pc.sync.state(id)).rooms[0]?.name, 'Trước đó');
  // Offline, the change can only begin with the old copy, so its base is version 2 with the name
  // “Trước đó”.
  await pc.edits.request('PATCH', route, { version: 2, playlist: [] });
  pc.online = true;
  // Takes the server from 1 to 2 again. The number equals the change's base, but the name is
  // another, so the share is refused.
  await company.admin.request('PATCH', route, { version: 1, name: 'Việc mới' });
  await assert.rejects(pc.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
});

test('nor where the server has counted on meanwhile, and nobody saw that it was put back', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const route = `/api/rooms/${id}`;
  const putBack = await company.backUp();
  await company.admin.request('PATCH', route, { version: 1, name: 'Trước đó' });
  const pc = await company.openPc();
  await pc.sync.state();
  await pc.edits.request('PATCH', route, { version: 2, name: 'Của máy này' });
  // The PC doesn't sync between this and its share. Its only clue is that the server's version 2
  // has other content than the version 2 it began with.
  await putBack();
  await company.admin.request('PATCH', route, { version: 1, name: 'Việc mới' });
  await assert.rejects(pc.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
});

test('a change that was made while the MC takes the server’s room does not replace that', async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  const route = `/api/rooms/${id}`;
  await company.admin.request('PATCH', route, { version: 1, playlist: [], name: 'Tên từ máy khác' });
  // Both rooms count 2: her own, and the one that she takes.
  const taking = pc.sharing.discardRoomChanges(id);
  await taking;
  // Made from the PC's own room, version 2 on base 1. The server's room that is shown now has
  // version 2 as well but no base, and only that difference gives the change away.
  const waiting = { version: 2, baseVersion: 1, name: 'Tên của máy này' };
  await assert.rejects(pc.edits.request('PATCH', route, waiting), /Room changed on another computer/);
  // With `null` the change says that it was made from the server's room itself, so the same
  // version 2 is right. The room then counts 3 on base 2.
  await pc.edits.request('PATCH', route, { ...waiting, baseVersion: null });

  // What she changes before it has arrived stays.
  await company.admin.request('PATCH', route, { version: 2, name: 'Tên khác nữa' });
  // Not awaited: the next change is kept before the server's room has arrived. Discarding then
  // fails rather than dropping a change that the MC made after asking for it.
  const again = pc.sharing.discardRoomChanges(id);
  await pc.edits.request('PATCH', route, { version: 3, baseVersion: 2, name: 'Tên mới' });
  await assert.rejects(again, /Cấu hình máy chủ đã thay đổi/);
  assert.equal((await pc.sync.state()).rooms[0]?.name, 'Tên mới');
});

test('nor does one that waited, where a server that was put back counts as it did after an earlier share', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const route = `/api/rooms/${id}`;
  const putBack = await company.backUp();
  const pc = await company.openPc();
  await pc.sync.state();
  const change = (version: number, baseVersion: number | null) =>
    pc.edits.request('PATCH', route, { version, baseVersion, name: `Của máy này ${version}` });
  // Three changes take the room here from 1 to 4 on base 1. For the server they are a single
  // share, which takes it from 1 to 2.
  await change(1, null);
  await change(2, 1);
  await change(3, 1);
  assert.equal((await pc.sharing.publishRoom(id)).version, 2);

  await putBack();
  await company.admin.request('PATCH', route, { version: 1, name: 'Việc mới' });
  // The PC still shows its own shared room at version 2. Two more changes bring it to 4 again,
  // this time on base 2, before the MC drops them for the server's new room.
  await change(2, null);
  await change(3, 2);
  await pc.sharing.discardRoomChanges(id);
  // 4 is also what the room counted when it was shared earlier, so the number would pass for a
  // change that waited for that share. The room's content isn't what was shared then, and its base
  // isn't 2, so it is refused.
  await assert.rejects(change(4, 2), /Room changed on another computer/);
});

test('a moved fader keeps no room from following the server; other changes do, and the window says so', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const route = `/api/rooms/${id}`;
  const pc = await company.openPc();
  await pc.sync.state();
  // Syncs, then gives the name, the music's level and the error that the window would show.
  const follow = async () => {
    await pc.sync.syncRoom(pc.context);
    const { rooms, localLibrary } = await pc.sync.state();
    return [rooms[0]?.name, rooms[0]?.settings.musicVolume, localLibrary.error];
  };
  await pc.edits.request('PATCH', route, { version: 1, settings: { musicVolume: 0.5 } });
  await company.admin.request('PATCH', route, { version: 1, name: 'Tên mới' });
  // The kept change touches only levels, so the rest of the room follows the server: the new name
  // arrives, 0.5 stays, and no conflict is reported.
  assert.deepEqual(await follow(), ['Tên mới', 0.5, null]);
  await pc.sharing.publishRoom(id);
  const { name, settings } = await company.room();
  assert.deepEqual([name, settings.musicVolume], ['Tên mới', 0.5]);

  // Those that another PC shares ask nothing, and a share that leaves them alone doesn't undo them.
  await pc.edits.request('PATCH', route, { version: 3, name: 'Của máy này' });
  const shareLevel = (version: number, musicVolume: number) =>
    company.admin.request('PATCH', route, { version, settings: { musicVolume } });
  await shareLevel(3, 0.7);
  // The other way round: the kept change leaves the levels alone, so 0.7 comes from the server
  // while the PC's own name stays.
  assert.deepEqual(await follow(), ['Của máy này', 0.7, null]);
  const { server } = pc.context;
  const atTheSameMoment = async (...args: Parameters<typeof server.requestStream>) => {
    const answer = await Object.getPrototypeOf(server).requestStream.apply(server, args);
    await shareLevel(4, 0.8);
    return answer;
  };
  // Only the first request of the share is followed by another PC's fader, which takes the server
  // from 4 to 5. Later requests use the real method again. The share has to get through and still
  // leave 0.8 in place.
  t.mock.method(server, 'requestStream', atTheSameMoment, { times: 1 });
  await pc.sharing.publishRoom(id);
  const shared = await company.room();
  assert.deepEqual([shared.name, shared.settings.musicVolume], ['Của máy này', 0.8]);

  // The server went from 4 to 5 with the fader and to 6 with the share. The name is the same as
  // before, but the change is kept nonetheless.
  await pc.edits.request('PATCH', route, { version: 6, name: 'Của máy này' });
  await company.admin.request('PATCH', route, { version: 6, name: 'Tên khác' });
  const [shown, , error] = await follow();
  assert.equal(shown, 'Của máy này');
  // Both sides have now changed more than levels. The PC keeps showing its own room, and the error
  // tells the MC that the server's differs.
  assert.match(String(error), /Phòng đã được sửa trên máy chủ/);
});

test("another PC's change is never overwritten; the MC can take it and drop the own ones", async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 1, name: 'Tên từ máy khác' });
  // Twice, because a refused attempt must leave nothing behind that lets the next one through.
  for (let attempt = 0; attempt < 2; attempt++) {
    await assert.rejects(pc.sharing.publishRoom(id), /Cấu hình máy chủ đã thay đổi/);
  }
  assert.equal((await pc.sync.state()).rooms[0]?.pads.length, 1);

  const state = await pc.sharing.discardRoomChanges(id);
  assert.deepEqual([state.rooms[0]?.name, state.rooms[0]?.pads], ['Tên từ máy khác', []]);
  // The changes start afresh from the server's version 2, so this share is accepted and makes it
  // 3.
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, name: 'Tên của máy này' });
  assert.equal((await pc.sharing.publishRoom(id)).version, 3);
});

test('changes that an older version of the app has kept go on', async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  // Strips the notes of what the changes may replace. Without them `isBase` falls back on
  // comparing versions: the server still counts 1, which is the base, so the share goes through.
  const { mayReplace: _, follows: _follows, ...older } = (await pc.context.imports.readRoom(id)) ?? assert.fail();
  await pc.context.imports.saveRoom(older);
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, name: 'Tên mới' });
  await pc.sharing.publishRoom(id);
  assert.equal((await company.room()).name, 'Tên mới');
});

test('a share that the PC could not read back is finished later', async (t) => {
  const company = await startCompany(t);
  const { pc, id } = await setUp(company);
  // The server has taken the share by then, and only reading it back fails. The changes stay
  // marked as local until a later share completes the work, without sending the sound again.
  t.mock.method(pc.sync, 'syncRoom', () => Promise.reject(new Error('Mất kết nối.')), { times: 1 });
  await assert.rejects(pc.sharing.publishRoom(id), /Đã chia sẻ lên máy chủ nhưng chưa hoàn tất/);
  assert.equal((await pc.sync.state()).rooms[0]?.localOnly, true);
  await pc.sharing.publishRoom(id);
  assert.equal((await pc.sync.state()).rooms[0]?.localOnly, undefined);
  assert.equal(uploads(pc), 1);
});

test('an app that ends between a share and its sync can change the room and share it again', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { pc, id } = await setUp(company, folder);
  await new Promise<void>((ended) => {
    // Never settles, which leaves the share hanging just where an app that ends would stop. The
    // test goes on as soon as the sync is asked for.
    t.mock.method(pc.sync, 'syncRoom', () => new Promise(() => ended()));
    void pc.sharing.publishRoom(id);
  });
  const restarted = await company.openPc(folder);
  await restarted.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, name: 'Tên mới' });
  assert.equal((await restarted.sharing.publishRoom(id)).name, 'Tên mới');
});

test('a sound that the server dropped meanwhile is sent again', async (t) => {
  const company = await startCompany(t);
  const { id } = await company.room();
  const sound = await company.upload('cu.wav');
  const pc = await company.openPc();
  await pc.sync.state();
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 1, playlist: [sound.id] });
  // The PC has kept the file, as the change above had to fetch it first. The share can therefore
  // upload it again and let the room name the sound that the server then lists.
  await company.admin.request('DELETE', `/api/assets/${sound.id}`);
  await pc.sharing.publishRoom(id);
  const [shared] = (await company.state()).assets;
  assert.equal(shared?.name, 'cu.wav');
  assert.deepEqual((await company.room()).playlist, [shared?.id]);
});

test('what was sent before a restart is not sent again, unless the server has lost the file', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { pc, id, sound } = await setUp(company, folder);
  // The app ends when the sound has been sent, and the room hasn't.
  await new Promise<void>((ended) => {
    // Saving is what comes after the upload here, so the app stops with the sound on the server
    // and the room not yet shared.
    t.mock.method(pc.context.imports, 'saveRoom', () => new Promise(() => ended()));
    void pc.sharing.publishRoom(id);
  });
  const restarted = await company.openPc(folder);
  await restarted.sharing.publishRoom(id);
  // The restarted PC has a log of its own, so zero means that it found the earlier upload and used
  // that id.
  assert.equal(uploads(restarted), 0);
  assert.deepEqual((await company.room()).playlist, [(await company.state()).assets[0]?.id]);

  // The server's records stay and only the files go. An id remembered from before isn't enough
  // then; the sound has to be sent once more.
  await rm(join(company.dataDir, 'media'), { recursive: true });
  await mkdir(join(company.dataDir, 'media'));
  const again = await company.openPc(folder);
  await again.sharing.shareAsset(sound);
  assert.equal(uploads(again), 1);
});

test('names are cut to what the server takes', () => {
  assert.equal(shortName('ngắn.wav'), 'ngắn.wav');
  // 155 + 2 + 99 + 5 = 261 UTF-16 units, as the emoji takes two. The cut must keep the extension
  // within 160 and may not leave half of the emoji, which `isWellFormed` would show.
  const long = shortName(`${'a'.repeat(155)}😀${'b'.repeat(99)}.flac`);
  assert.ok(long.length <= 160 && long.isWellFormed() && long.endsWith('.flac'));
});
