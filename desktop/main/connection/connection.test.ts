/*
 * Tests the connection to a library server from the settings on disk up to whole moves between
 * servers. The disk tests make reads fail, by mocking fs or by a link that leads to itself, and
 * look at what is kept. The refusal test feeds canned answers to ServerClient, while the moves run
 * against servers from startCompany and a PC opened on its own profile folder. Where a test has a
 * helper that moves the PC, it asks roomsLeftBehind before connect, because the answer depends on
 * the connection that connect replaces.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import syncFs from 'node:fs';
import fs, { copyFile, lstat, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { syncBuiltinESMExports } from 'node:module';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { errorMessage } from '../../../common/error-message.ts';
import { SERVER_EMPTIED } from '../../../common/texts/long-texts.ts';
import { makeFolder, startCompany, TOKEN, testSecrets } from '../testing/pc.ts';
import { connect, roomsLeftBehind } from './connect.ts';
import { ConnectionFile } from './connection-file.ts';
import { keepFolder, libraryFolder, newFolder, unreadAddresses } from './library-folder.ts';
import { ServerClient } from './server-client.ts';

test('settings keep what other versions wrote, and the token only encrypted', async (t) => {
  const folder = await makeFolder(t);
  const path = join(folder, 'connection.json');
  // ConnectionConfig doesn't name theme. It survives because read spreads whatever was stored into
  // the config, and save spreads that back into the file.
  await writeFile(path, JSON.stringify({ mode: 'company', serverUrl: 'http://may-chu', theme: 'tối' }));
  const file = new ConnectionFile(folder, testSecrets);
  const { config } = await file.read();
  await file.save({ ...config, roomId: 'mot' }, TOKEN);
  assert.doesNotMatch(await readFile(path, 'utf8'), new RegExp(TOKEN));
  const later = await new ConnectionFile(folder, testSecrets).read();
  assert.deepEqual([later.token, later.config.theme, later.config.roomId], [TOKEN, 'tối', 'mot']);

  // A token that can't be decrypted reads as empty. Saving then must not wipe it: save falls back
  // to the protectedToken that read carried along in the config, so a PC that can decrypt again
  // still finds TOKEN.
  const broken = { ...testSecrets, decrypt: () => assert.fail('no key') };
  const other = new ConnectionFile(folder, broken);
  const stored = await other.read();
  assert.equal(stored.token, '');
  await other.save(stored.config, stored.token);
  assert.equal((await new ConnectionFile(folder, testSecrets).read()).token, TOKEN);
});

test('settings that a virus scanner holds at the start are waited for', async (t) => {
  const folder = await makeFolder(t);
  await writeFile(join(folder, 'connection.json'), '{"mode":"company"}');
  t.mock.property(process, 'platform', 'win32');
  const held = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  let tries = 0;
  const { readFile: read } = fs;
  // Tries 1, 2 and 3 are refused and the fourth reads the file. The real function was taken out
  // beforehand, since fs.readFile is the mock by now.
  t.mock.method(fs, 'readFile', (path: string) => (++tries < 4 ? Promise.reject(held) : read(path, 'utf8')));
  // Named imports of a built-in module follow a change to its object only after this call. Without
  // it connection-file.ts would go on using the real readFile, and without the second call after
  // restoring it would keep the mock.
  syncBuiltinESMExports();
  const { config } = await new ConnectionFile(folder, testSecrets).read();
  t.mock.restoreAll();
  syncBuiltinESMExports();
  assert.equal(config.mode, 'company');
});

test('so is the file that says where the rooms of a server lie, and one that is damaged is named', async (t) => {
  const profileDir = await makeFolder(t);
  assert.equal(unreadAddresses(profileDir), undefined);
  const server = { mode: 'company', serverUrl: 'http://may-chu' };
  const kept = join(profileDir, 'rooms', '0123456789abcdef0123');
  keepFolder(profileDir, server.serverUrl, kept);
  t.mock.property(process, 'platform', 'win32');
  const held = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  let tries = 0;
  const { readFileSync: read } = syncFs;
  // The list of folders is read synchronously, so readFileSync is the one to hold up here, again
  // for three tries.
  t.mock.method(syncFs, 'readFileSync', (path: string) => {
    if (++tries < 4) throw held;
    return read(path, 'utf8');
  });
  syncBuiltinESMExports();
  const found = libraryFolder(profileDir, server);
  t.mock.restoreAll();
  syncBuiltinESMExports();
  assert.equal(found, kept);

  const file = join(profileDir, 'rooms', 'addresses.json');
  await writeFile(file, '{"http://may');
  assert.equal(unreadAddresses(profileDir), file);
  // Keeping a folder while the list is damaged starts a new list. The damaged one is set aside
  // under a name ending in .hong with its text unchanged, which the last assertion checks.
  keepFolder(profileDir, server.serverUrl, kept);
  assert.deepEqual([unreadAddresses(profileDir), libraryFolder(profileDir, server)], [undefined, kept]);
  const aside = (await readdir(dirname(file))).find((name) => name.endsWith('.hong')) ?? '';
  assert.equal(await readFile(join(dirname(file), aside), 'utf8'), '{"http://may');
});

const WITH_LINKS = { skip: process.platform === 'win32' && 'Windows links files only with special rights' };

test('settings that could not be read are replaced only by a new choice of server', WITH_LINKS, async (t) => {
  const folder = await makeFolder(t);
  const path = join(folder, 'connection.json');
  await symlink('connection.json', path); // leads to itself: reading it fails
  const file = new ConnectionFile(folder, testSecrets);
  // The failure is not that of a missing file, so the path is reported as unread, though the
  // settings come back as empty as if there were none.
  assert.deepEqual([await file.read(), file.unread], [{ config: {}, token: '' }, path]);
  // Without isNew, save returns before it writes, so the link must still be there afterwards.
  await file.save({ mode: 'local' }, TOKEN);
  assert.ok((await lstat(path)).isSymbolicLink());
  await file.save({ mode: 'company' }, TOKEN, { isNew: true });
  assert.match(await readFile(path, 'utf8'), /"company"/);
  assert.equal(file.unread, undefined);
});

test('each refusal of a server has its sentence', async () => {
  // The status alone doesn't settle the sentence. A 403 depends on the route, and of the 429 and
  // 409 answers here some texts are translated while the rest pass through as the server wrote
  // them. With no text to show, the number is given, as for 500 with an empty object and 502 with
  // a body that isn't JSON.
  const cases: [route: string, status: number, body: string, message: string][] = [
    ['/api/state', 423, '{}', 'Phòng đang khóa. Hãy nhập mật khẩu để mở phòng.'],
    ['/api/rooms/a/unlock', 403, '{}', 'Mật khẩu phòng không đúng.'],
    ['/api/rooms/a/recover', 403, '{}', 'Mã khôi phục không đúng hoặc đã được dùng.'],
    [
      '/api/rooms/a/unlock',
      429,
      '{"error":"Too many incorrect attempts. Wait one minute before trying again."}',
      'Nhập sai nhiều lần. Hãy chờ một phút rồi thử lại.',
    ],
    ['/api/rooms/a/unlock', 429, '{"error":"Too many room unlock requests."}', 'Too many room unlock requests.'],
    ['/api/assets?name=a', 429, '{"error":"Too many uploads."}', 'Too many uploads.'],
    ['/api/state', 401, '', 'Khóa kết nối không đúng.'],
    [
      '/api/rooms/a',
      409,
      '{"error":"Room changed on another computer."}',
      'Cấu hình máy chủ đã thay đổi. Bản lưu trên PC vẫn được giữ; đối chiếu trước khi chia sẻ lại.',
    ],
    ['/api/rooms/a', 409, '{"error":"The final room cannot be deleted."}', 'The final room cannot be deleted.'],
    ['/api/state', 500, '{}', 'Lỗi 500'],
    ['/api/state', 502, '<html>', 'Máy chủ trả lỗi 502'],
  ];
  for (const [route, status, body, message] of cases) {
    const server = new ServerClient({
      serverUrl: 'http://may-chu',
      token: TOKEN,
      fetch: async () => new Response(body, { status }),
    });
    // An object as the expectation compares just its own members: the error must carry the HTTP
    // status beside the sentence.
    await assert.rejects(server.request('POST', route), { status, message });
  }
  // A request that got as far as fetch would fail with another message, so both the admin route
  // and the empty key have to be refused beforehand.
  const silent = { serverUrl: 'http://may-chu', fetch: async () => assert.fail('nothing may be sent') };
  await assert.rejects(
    new ServerClient({ ...silent, token: TOKEN }).request('GET', '/api/admin/rooms'),
    /Yêu cầu không hợp lệ/,
  );
  await assert.rejects(new ServerClient({ ...silent, token: '' }).request('GET', '/api/state'), /Chưa có khóa máy chủ/);
});

test('the app moves to another server only when its library arrives', async (t) => {
  const [home, company] = [await startCompany(t), await startCompany(t)];
  const profileDir = await makeFolder(t);
  const pc = await home.openPc(profileDir);
  await pc.sync.state();
  // Sends the beginning of a library state and then cuts the connection, so an answer that started
  // well never becomes whole.
  const breaking = createServer((_request, response) => response.write('{"rooms":', () => response.destroy()));
  await once(breaking.listen(0, '127.0.0.1'), 'listening');
  t.after(() => breaking.close());
  const parts = { ...pc, profileDir };
  // The first four are refused before a request is made: 23 characters are one too few, a space is
  // not allowed in a key, /api is not the root, and ai@ is a user name. The other four fail at the
  // request. The key ending in ế passes the pattern although an HTTP header can't carry that
  // letter, and must still be reported as a wrong key.
  const refused: [serverUrl: unknown, token: unknown, message: RegExp][] = [
    [company.url, 'x'.repeat(23), /Nhập địa chỉ máy chủ và khóa/],
    [company.url, `${TOKEN} x`, /Nhập địa chỉ máy chủ và khóa/],
    [`${company.url}/api`, TOKEN, /Dùng địa chỉ gốc/],
    [company.url.replace('//', '//ai@'), TOKEN, /Dùng địa chỉ gốc/],
    [company.url, `${TOKEN}x`, /Khóa kết nối không đúng/],
    [company.url, `${TOKEN}ế`, /Khóa kết nối không đúng/],
    ['http://127.0.0.1:1', TOKEN, /Mất kết nối/],
    [`http://127.0.0.1:${(breaking.address() as AddressInfo).port}`, TOKEN, /Mất kết nối/],
  ];
  for (const [serverUrl, token, message] of refused) {
    await assert.rejects(connect(parts, { serverUrl, token }), message);
    // The same object as before, because connect replaces the context only after the candidate has
    // synced.
    assert.equal(pc.connections.current, pc.context);
  }

  // The slash at the end is accepted as the root path, and url.origin drops it, so the summary
  // shows the address without it.
  const state = await connect(parts, { serverUrl: `${company.url}/`, token: TOKEN });
  assert.equal(state.rooms[0]?.id, (await company.room()).id);
  assert.equal(pc.connections.summary().serverUrl, company.url);
  // Work begun with the old context must notice the move. The async wrapper turns a synchronous
  // throw into the rejection that is expected.
  await assert.rejects(async () => pc.connections.assertCurrent(pc.context), /Máy chủ đã thay đổi trong lúc xử lý/);
  const saved = await new ConnectionFile(profileDir, testSecrets).read();
  assert.deepEqual([saved.config.serverUrl, saved.config.roomId], [company.url, state.rooms[0]?.id]);
});

test('what is imported while the same server is connected again is kept', async (t) => {
  const company = await startCompany(t);
  const profileDir = await makeFolder(t);
  const pc = await company.openPc(profileDir);
  await pc.sync.state();
  const earlier = pc.context;
  await connect({ ...pc, profileDir }, { serverUrl: company.url, token: TOKEN });
  // The old context shares its LocalImports with the new one, as both have the same folder. Two
  // separate instances could each write a list without the other's sound.
  await earlier.imports.importFiles([await company.makeFile('mot.wav')]);
  await pc.audio.importPaths([await company.makeFile('hai.wav')], 'effect');
  // Opened afresh on the same profile, so the names come from disk and not from memory.
  const later = await company.openPc(profileDir);
  assert.deepEqual(
    (await later.context.imports.listAssets()).map(({ name }) => name),
    ['mot.wav', 'hai.wav'],
  );
});

test('a server keeps what only this PC has under a new address, and another company gets nothing of it', async (t) => {
  const [company, other] = [await startCompany(t), await startCompany(t)];
  const profileDir = await makeFolder(t);
  const pc = await company.openPc(profileDir);
  const parts = { ...pc, profileDir };
  const { id } = await company.room();
  await pc.sync.state();
  await pc.audio.importPaths([await company.makeFile('mot.wav')], 'effect');
  const rename = (version: number, name: string) =>
    pc.edits.request('PATCH', `/api/rooms/${id}`, { version, name }) as Promise<unknown>;
  await rename(1, 'Chưa chia sẻ');

  const go = async (serverUrl: string) => {
    const server = { serverUrl, token: TOKEN };
    // Has to come before connect, since it lists the edits of the current context.
    const left = await roomsLeftBehind(parts, server);
    const { rooms, assets } = await connect(parts, server);
    return [left, rooms.map(({ name }) => name), assets.map(({ name }) => name)];
  };
  // The other server's room has a different id, so no folder here knows it. The renamed room stays
  // behind.
  assert.deepEqual(await go(other.url), [['Chưa chia sẻ'], ['Phòng live 01'], []]);
  // Another address for the same server. The folder is found by its room ids, through
  // hasChangesOf, and the rename and the sound come back with it.
  const moved = company.url.replace('127.0.0.1', 'localhost');
  assert.deepEqual(await go(moved), [[], ['Chưa chia sẻ'], ['mot.wav']]);
  // Version 2, because the first rename raised the room's version on this PC, though it was never
  // shared.
  await rename(2, 'Sửa thêm');
  assert.deepEqual(await go(company.url), [[], ['Sửa thêm'], ['mot.wav']]);

  // The other company's server has got an address that was once this one's.
  const taken = other.url.replace('127.0.0.1', 'localhost');
  // Points the other server's address at this company's folder. The room ids still decide, so that
  // folder isn't used.
  keepFolder(profileDir, taken, pc.context.directory);
  assert.deepEqual(await go(taken), [['Sửa thêm'], ['Phòng live 01'], []]);
});

test('a server without its rooms takes none off a PC, unless that is connected anew', async (t) => {
  const company = await startCompany(t);
  const profileDir = await makeFolder(t);
  const pc = await company.openPc(profileDir);
  const parts = { ...pc, profileDir };
  const { id } = await company.room();
  await company.admin.request('POST', '/api/rooms', { name: 'Phòng hai' });
  await pc.sync.state();
  await pc.edits.request('PATCH', `/api/rooms/${id}`, { version: 1, name: 'Chưa chia sẻ' });
  const comeBack = await company.backUp();
  const setUpAnew = async () => {
    const { dataDir } = await startCompany(t);
    // The address stays while the rooms become those of a newly set-up server. It has one room,
    // whose id the PC has never seen.
    await copyFile(join(dataDir, 'state.json'), join(company.dataDir, 'state.json'));
    return company.backUp();
  };
  const startEmpty = await setUpAnew();

  const follow = async () => {
    // Syncs without a new choice of server; null means that it went through.
    const refusal = await pc.sync.syncRoom(pc.connections.current).then(() => null, errorMessage);
    const { offline, rooms } = await pc.sync.state();
    return [refusal, offline, ...rooms.map(({ name }) => name)];
  };
  const go = async (token: string) => {
    const server = { serverUrl: company.url, token };
    const left = await roomsLeftBehind(parts, server);
    return [left, ...(await connect(parts, server)).rooms.map(({ name }) => name)];
  };
  await startEmpty();
  assert.deepEqual(await follow(), [SERVER_EMPTIED, true, 'Chưa chia sẻ', 'Phòng hai']);
  await assert.rejects(pc.sharing.publishRoom(id), { message: SERVER_EMPTIED });
  await comeBack();
  assert.deepEqual(await follow(), [null, false, 'Chưa chia sẻ', 'Phòng hai']);
  await startEmpty();
  // Connecting anew sets isChosen, so what was just refused is accepted. Address and key are
  // unchanged, which keeps the folder too: the room with unshared changes stays listed, while the
  // unchanged Phòng hai goes.
  assert.deepEqual(await go(TOKEN), [[], 'Phòng live 01', 'Chưa chia sẻ']);
  await comeBack();
  assert.deepEqual(await follow(), [null, false, 'Chưa chia sẻ', 'Phòng hai']);

  // With another key it is another company's, at the same address, until it has the old rooms again.
  const key = `${TOKEN}-khac`;
  const startOther = await setUpAnew();
  await startOther(key);
  // With a different key the server no longer counts as the same, and the folder known for its
  // address already holds a library. It therefore gets a new folder, and the edited room is left
  // behind.
  assert.deepEqual(await go(key), [['Chưa chia sẻ'], 'Phòng live 01']);
  await comeBack(key);
  // Seen from the new folder, the old rooms are the unknown ones, so the sync is refused until
  // connect finds the first folder by its changes.
  assert.deepEqual(await follow(), [SERVER_EMPTIED, true, 'Phòng live 01']);
  assert.deepEqual(await go(key), [[], 'Chưa chia sẻ', 'Phòng hai']);

  // A mishap with the list of folders has left a second one.
  await comeBack();
  keepFolder(profileDir, company.url, newFolder(profileDir));
  const later = await company.openPc(profileDir);
  assert.equal((await later.sync.state()).rooms[0]?.name, 'Phòng live 01');
  // The current folder is looked at first and by now knows these rooms, but that only makes it a
  // fallback. The search goes on to the folder with unshared changes.
  const { rooms } = await connect({ ...later, profileDir }, { serverUrl: company.url, token: TOKEN });
  assert.equal(rooms[0]?.name, 'Chưa chia sẻ');
});
