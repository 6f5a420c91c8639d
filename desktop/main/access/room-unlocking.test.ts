/*
 * Drives the password flow of rooms end to end, from a PC's `unlocking` through the company's
 * server to what `sync.state`, `audio` and `edits` then allow. Each test starts a company and lets
 * `setUp` protect the room, which leaves it at password version 2. A PC opened on the same folder
 * stands for a restart: it finds what was saved there, but no open room. Setting `online` to false
 * cuts a PC off, and `loses` makes only the requests with a matching path fail.
 */
import assert from 'node:assert/strict';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { type Company, makeFolder, startCompany } from '../testing/pc.ts';

const PASSWORD = 'mật khẩu dài';

/** A company whose first room has a password and one sound, and a PC that opened it. */
async function setUp(company: Company, folder: string) {
  const { id } = await company.room();
  const sound = await company.upload('mot.wav');
  // The room's own version and its password version are counted apart. This edit takes the first
  // from 1 to 2, and `setPassword` below does the same to the second, so later tests send 2 for
  // either.
  await company.admin.request('PATCH', `/api/rooms/${id}`, { version: 1, playlist: [sound.id] });
  const pc = await company.openPc(folder);
  await pc.sync.state();
  // Only this answer carries the recovery code. The call also leaves a verifier in the folder's
  // vault, which is what lets later PCs on that folder open the room offline.
  const { recoveryCode } = await pc.unlocking.setPassword(id, { password: PASSWORD, version: 1 });
  return { pc, id, sound: sound.id, recoveryCode: recoveryCode ?? '' };
}

test('a protected room is empty and silent until its password opens it', async (t) => {
  const company = await startCompany(t);
  const { id, sound } = await setUp(company, await makeFolder(t));
  const pc = await company.openPc();
  const locked = await pc.sync.state();
  assert.deepEqual([locked.rooms[0]?.locked, locked.rooms[0]?.playlist, locked.assets], [true, [], []]);
  const closed = /Phòng đang khóa/;
  await assert.rejects(pc.audio.loadAsset(sound), closed);
  await assert.rejects(pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, name: 'x' }), closed);
  // While the room is locked even an edit that names no room is refused, and so is an import with
  // nothing to import.
  await assert.rejects(pc.edits.request('POST', '/api/rooms', { name: 'x' }), closed);
  await assert.rejects(pc.audio.importPaths([], 'effect'), closed);
  await assert.rejects(pc.unlocking.open(id, 'sai sai sai', { recovery: false }), /Mật khẩu phòng không đúng/);

  // The version is 2 because `setUp` sent 1 and the server counted on. The offline verifier is
  // there at once, since `open` stores it before it answers.
  assert.deepEqual(await pc.unlocking.open(id, PASSWORD, { recovery: false }), {
    protected: true,
    version: 2,
    unlocked: true,
    offline: false,
    hasOfflineVerifier: true,
    recoveryUsed: false,
  });
  assert.deepEqual((await pc.sync.state()).rooms[0]?.playlist, [sound]);
  assert.ok(await pc.audio.loadAsset(sound));
  assert.equal((await pc.unlocking.lock(id)).unlocked, false);
  assert.equal((await pc.sync.state()).rooms[0]?.locked, true);
  await assert.rejects(pc.audio.loadAsset(sound), closed);
});

test('a room isn’t open before its content is known, and keeps what is known of it', async (t) => {
  const company = await startCompany(t);
  const { id, sound, recoveryCode } = await setUp(company, await makeFolder(t));
  const folder = await makeFolder(t);
  const pc = await company.openPc(folder);
  await pc.sync.state();
  // The server still takes the recovery code, but the sync that follows fails. `open` passes that
  // failure on only because the room's content is still unknown here.
  pc.loses = /state$/;
  await assert.rejects(pc.unlocking.open(id, recoveryCode, { recovery: true }), /Mất kết nối/);
  await assert.rejects(pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, dancers: [] }), /Phòng đang khóa/);
  // The right password doesn't help after a restart without a connection: `open` turns to the
  // vault only for a room whose content is known, so the connection error comes through.
  const offline = await company.openPc(folder);
  offline.online = false;
  await assert.rejects(offline.unlocking.open(id, PASSWORD, { recovery: false }), /Mất kết nối/);
  // The session from the first try has the room's current password version, so `open` skips the
  // server's check and only syncs. Sending the code again would be refused.
  pc.loses = null;
  // The code is spent, and yet the same press opens the room now.
  assert.equal((await pc.unlocking.open(id, recoveryCode, { recovery: true })).unlocked, true);

  // A room that was never complete here is told empty while it is locked.
  await rm(join(company.dataDir, 'media'), { recursive: true });
  const other = await makeFolder(t);
  const late = await company.openPc(other);
  await late.sync.state();
  await late.unlocking.open(id, PASSWORD, { recovery: false });
  const restarted = await company.openPc(other);
  // This sync runs while the room is locked, so the server's empty playlist must not replace the
  // one that `late` saved in the same folder.
  await restarted.sync.syncRoom(restarted.context);
  restarted.online = false;
  await restarted.unlocking.open(id, PASSWORD, { recovery: false });
  assert.deepEqual((await restarted.sync.state()).rooms[0]?.playlist, [sound]);
});

test('a room opened before opens offline, and the server confirms it once it is back', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { id, sound } = await setUp(company, folder);

  const pc = await company.openPc(folder);
  pc.online = false;
  assert.equal((await pc.sync.state()).rooms[0]?.locked, true);
  // This wording is the vault's. The server's own refusal reads differently, so the pattern also
  // shows who decided.
  await assert.rejects(
    pc.unlocking.open(id, 'sai sai sai', { recovery: false }),
    /Mật khẩu không đúng hoặc phòng chưa/,
  );
  assert.equal((await pc.unlocking.open(id, PASSWORD, { recovery: false })).offline, true);
  assert.ok(await pc.audio.loadAsset(sound));
  // An empty password is valid input and means removal, so it is the missing server that makes
  // this fail and not the length check.
  await assert.rejects(pc.unlocking.setPassword(id, { password: '', version: 2 }));

  pc.online = true;
  await pc.sync.syncRoom(pc.context);
  // An offline unlock keeps a session with a null token and the credential. The sync trades that
  // credential for a real token once the server answers.
  assert.ok(pc.context.roomSessions.get(id)?.token);
  const other = await company.openPc(folder);
  other.online = false;
  // `other` opens with password version 2 just before `pc` moves the server to 3, so the
  // credential it kept is outdated when it comes back.
  await other.unlocking.open(id, PASSWORD, { recovery: false });
  await pc.unlocking.setPassword(id, { password: 'một mật khẩu khác', version: 2 });
  other.online = true;
  await other.sync.syncRoom(other.context);
  assert.equal((await other.unlocking.info(id)).unlocked, false, 'the password has changed elsewhere');
  const removed = await pc.unlocking.setPassword(id, { password: '', version: 3 });
  assert.deepEqual([removed.access.protected, removed.recoveryCode], [false, null]);
});

test('a server too busy to check the password does not close a room on air', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { id, sound } = await setUp(company, folder);
  const pc = await company.openPc(folder);
  pc.online = false;
  await pc.unlocking.open(id, PASSWORD, { recovery: false });

  // Somebody at the same address mistyped the password.
  for (let tries = 0; tries < 5; tries++) {
    // After these five wrong tries even the right password is answered with 429. That says nothing
    // about the credential, so the sync fails but the session must stay.
    await assert.rejects(company.admin.request('POST', `/api/rooms/${id}/unlock`, { password: 'sai sai sai' }));
  }
  pc.online = true;
  await assert.rejects(pc.sync.syncRoom(pc.context), { status: 429 });
  assert.ok(await pc.audio.loadAsset(sound));
});

test('a recovery code opens the room once, there and here', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { id, recoveryCode } = await setUp(company, folder);
  const pc = await company.openPc(folder);
  await pc.sync.state();
  assert.equal((await pc.unlocking.open(id, recoveryCode, { recovery: true })).recoveryUsed, true);
  await pc.unlocking.lock(id);
  await assert.rejects(
    pc.unlocking.open(id, recoveryCode, { recovery: true }),
    /Mã khôi phục không đúng hoặc đã được dùng/,
  );
  // The vault refuses the code as well: `open` had it marked as used here before the server's new
  // verifier was stored.
  pc.online = false;
  await assert.rejects(pc.unlocking.open(id, recoveryCode, { recovery: true }), /chưa được lưu trên PC này/);
});

test('a recovery code that the server may have taken is not shown to the vault', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { id, recoveryCode } = await setUp(company, folder);
  const pc = await company.openPc(folder);
  // The request may have reached the server, so `open` must not fall back on the vault, as it
  // would for a password.
  pc.loses = /recover$/;
  await assert.rejects(pc.unlocking.open(id, recoveryCode, { recovery: true }), /Mất kết nối/);
  assert.equal((await pc.unlocking.info(id)).unlocked, false);
  pc.online = false;
  // Now the request can't have arrived, so the vault may decide. That it accepts the code proves
  // that the failed try above didn't use it up.
  assert.equal((await pc.unlocking.open(id, recoveryCode, { recovery: true })).unlocked, true);
});

test('a room that the server no longer has opens with what this PC knows, and stays open', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { pc: first, id, sound } = await setUp(company, folder);
  await first.edits.request('PATCH', `/api/rooms/${id}`, { version: 2, name: 'Chưa chia sẻ' });
  await company.admin.request('POST', '/api/rooms', { name: 'Phòng hai' });
  await first.sync.syncRoom(first.context);
  await first.context.server.request('DELETE', `/api/rooms/${id}`);

  const pc = await company.openPc(folder);
  await pc.sync.state(id);
  await pc.sync.syncRoom(pc.context);
  // The server would say "Mật khẩu phòng không đúng", which this pattern doesn't match, so the
  // answer comes from the vault although the PC is online.
  await assert.rejects(pc.unlocking.open(id, 'sai sai sai', { recovery: false }), /Mật khẩu không đúng/);
  // The vault decided, yet `offline` is false: `open` marks the network as offline only when the
  // error is something other than a room that is gone.
  assert.equal((await pc.unlocking.open(id, PASSWORD, { recovery: false })).offline, false);
  await pc.sync.syncRoom(pc.context);
  const room = (await pc.sync.state()).rooms.find((candidate) => candidate.id === id);
  assert.deepEqual([room?.name, room?.playlist, room?.locked], ['Chưa chia sẻ', [sound], false]);
});

test('a room that is locked while its sounds arrive goes on where it was', async (t) => {
  const company = await startCompany(t);
  const { id } = await setUp(company, await makeFolder(t));
  const pc = await company.openPc();
  await pc.sync.state();
  const { library } = pc.context;
  const locked = Promise.withResolvers<void>();
  // Holds back each download until the room has been locked. The real method is called through the
  // prototype, because `library.download` is now this mock and would call itself.
  t.mock.method(library, 'download', async (...args: Parameters<typeof library.download>) => {
    await locked.promise;
    return Object.getPrototypeOf(library).download.apply(library, args);
  });
  await pc.unlocking.open(id, PASSWORD, { recovery: false });
  // `open` returns before the sounds are here, so the running fetch is picked up now and awaited
  // after the lock.
  const fetching = pc.context.sync.fetching.get(id);
  await pc.unlocking.lock(id);
  locked.resolve();
  await fetching?.sounds;
  assert.match(pc.context.sync.heldBack.get(id)?.message ?? '', /Phòng đã khóa/);
  await pc.unlocking.open(id, PASSWORD, { recovery: false });
  assert.equal(await pc.sync.cacheRoom(id), 1);
  assert.equal((await pc.sync.state()).localLibrary.error, null);
});

test('a server that was put back has its older password, and only that opens the room', async (t) => {
  const company = await startCompany(t);
  const folder = await makeFolder(t);
  const { pc: first, id, sound } = await setUp(company, folder);
  // The copy holds password version 2 with `PASSWORD`. The two changes that follow take the server
  // to 4, and `pc` opens the room at that version.
  const putBack = await company.backUp();
  const newer = 'một mật khẩu khác';
  await first.unlocking.setPassword(id, { password: newer, version: 2 });
  await first.unlocking.setPassword(id, { password: `${newer} nữa`, version: 3 });
  const pc = await company.openPc(folder);
  await pc.sync.state();
  await pc.unlocking.open(id, `${newer} nữa`, { recovery: false });

  await putBack();
  await pc.sync.syncRoom(pc.context);
  assert.equal((await pc.unlocking.info(id)).unlocked, false);
  await assert.rejects(pc.unlocking.open(id, `${newer} nữa`, { recovery: false }), /Mật khẩu phòng không đúng/);
  // The vault's `remember` refuses a verifier older than the one it has, so true here means that
  // version 4 was dropped and version 2 stored in its place.
  assert.equal((await pc.unlocking.open(id, PASSWORD, { recovery: false })).hasOfflineVerifier, true);
  assert.ok(await pc.audio.loadAsset(sound));
  const later = await company.openPc(folder);
  later.online = false;
  assert.equal((await later.unlocking.open(id, PASSWORD, { recovery: false })).version, 2);

  // Nobody sees the second time: the server counts on to where it was before.
  await first.sync.syncRoom(first.context);
  await first.unlocking.open(id, PASSWORD, { recovery: false });
  await first.unlocking.setPassword(id, { password: newer, version: 2 });
  const unaware = await company.openPc(folder);
  await unaware.sync.state();
  await putBack();
  // The uploads move the server's count forward again, so a sync can't tell from it that the
  // server was put back. `open` has to notice by itself that the answer has password version 2
  // where this PC knows 3.
  for (let change = 0; change < 3; change++) await company.upload(`${change}.wav`);
  assert.equal((await unaware.unlocking.open(id, PASSWORD, { recovery: false })).unlocked, true);
});

test('with a vault that can’t be used no code is spent and no password set', async (t) => {
  const company = await startCompany(t);
  const { pc, id, recoveryCode } = await setUp(company, await makeFolder(t));
  const full = new Error('Ổ đĩa đã đầy.');
  // Both calls test the vault before they ask the server. The version that stays at 2 and the code
  // that still works afterwards show that no request went out.
  const vault = t.mock.method(pc.context.roomVault, 'assertUsable', () => Promise.reject(full));
  await assert.rejects(pc.unlocking.setPassword(id, { password: 'một mật khẩu khác', version: 2 }), full);
  assert.equal((await company.room()).access?.version, 2);
  await assert.rejects(pc.unlocking.open(id, recoveryCode, { recovery: true }), full);
  vault.mock.restore();
  assert.equal((await pc.unlocking.open(id, recoveryCode, { recovery: true })).unlocked, true);
});

test('a lock wins over every unlock that was asked for before it', async (t) => {
  const company = await startCompany(t);
  const { id } = await setUp(company, await makeFolder(t));
  const pc = await company.openPc();
  await pc.sync.state();
  // Neither call is awaited, so both have noted the access generation before `lock` moves it on:
  // the one that is running and the one queued behind it. Each then finds the generation changed
  // and gives up.
  const cancelled = [1, 2].map(() =>
    assert.rejects(pc.unlocking.open(id, PASSWORD, { recovery: false }), { message: 'Yêu cầu mở phòng đã được hủy.' }),
  );
  await pc.unlocking.lock(id);
  await Promise.all(cancelled);
  assert.equal((await pc.unlocking.info(id)).unlocked, false);
});

test('a sync that began before an unlock does not lock the room again', async (t) => {
  const company = await startCompany(t);
  const { id } = await setUp(company, await makeFolder(t));
  const pc = await company.openPc();
  await pc.sync.state();
  const answered = Promise.withResolvers<void>();
  const { server } = pc.context;
  t.mock.method(
    server,
    'requestStream',
    async (...args: Parameters<typeof server.requestStream>) => {
      // The real answer is fetched first and only then held, so it still describes the room as
      // locked when it is delivered after the unlock. Only the first stream is held; later syncs
      // pass.
      const stream = await Object.getPrototypeOf(server).requestStream.apply(server, args);
      await answered.promise;
      return stream;
    },
    { times: 1 },
  );
  const slow = pc.sync.syncRoom(pc.context);
  while (!pc.requests.at(-1)?.endsWith('/api/state')) await new Promise(setImmediate);
  const opening = pc.unlocking.open(id, PASSWORD, { recovery: false });
  // The session must exist before the old answer is let go, or the test wouldn't cover the order
  // it is about.
  while (!pc.context.roomSessions.has(id)) await new Promise(setImmediate);
  answered.resolve();
  await slow;
  assert.equal((await opening).unlocked, true);
});
