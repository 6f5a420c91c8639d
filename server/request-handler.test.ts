/*
 * Checks the API from outside: each test starts a server of its own and compares the statuses,
 * bodies and headers that come back over HTTP. `refusal` gives the status and error message of a
 * request as a pair. The tokens in `client.tokens` decide which protected rooms the client has
 * open, so a test empties or swaps them to play another caller. Steps within a test depend on
 * their order, because the version numbers they send count on from the requests before.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { readdir, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { test } from 'node:test';
import type { PublicRoom, UnlockResult } from '../common/room/library.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import { newFolder, OWNER_KEY, TOKEN, testServer, WAV } from './testing/serve.ts';

test('rooms are made, changed and deleted', async (t) => {
  const { client } = await testServer(t);
  const first = (await client.state()).rooms[0];
  assert.equal(first?.name, 'Phòng live 01');

  // The spaces around the name are sent on purpose: the answer must hold the trimmed name.
  const created = await client.request<PublicRoom>('POST', '/api/rooms', { name: ' Phòng 2 ' });
  assert.equal(created.status, 201);
  assert.equal(created.body.name, 'Phòng 2');
  assert.deepEqual(created.body.access, { protected: false, version: 1 });
  const path = `/api/rooms/${created.body.id}`;

  const song = await client.upload('song.wav');
  const changed = await client.request<PublicRoom>('PATCH', path, { version: 1, playlist: [song.id] });
  assert.equal(changed.status, 200);
  assert.equal(changed.body.version, 2);
  const state = await client.state();
  // New rooms go to the end of the list, so the created one stands at index 1, behind the room the
  // server started with.
  assert.deepEqual(state.rooms[1], changed.body);
  assert.deepEqual(state.assets, [song]);
  assert.deepEqual(state.capabilities, { roomPasswords: 1, musicBoards: 1, roomAppearance: 1 });
  // Creating the room, uploading the song and changing the playlist each raised the revision by
  // one, from 1 to 4.
  assert.equal(state.revision, 4);

  const stale = 'Room changed on another computer. Reload and try again.';
  // The playlist change moved the room to version 2, so a patch that still names version 1 is
  // refused rather than written over it.
  assert.deepEqual(await client.refusal('PATCH', path, { version: 1 }), [409, stale]);
  assert.equal((await client.request('DELETE', path)).status, 200);
  assert.deepEqual(await client.refusal('PATCH', path, { version: 2 }), [404, 'Room not found.']);
  assert.deepEqual(await client.refusal('DELETE', `/api/rooms/${first?.id}`), [
    409,
    'The final room cannot be deleted.',
  ]);
  // Only the one successful deletion counts, from 4 to 5; the three refusals around it leave the
  // revision alone.
  assert.equal((await client.state()).revision, 5, 'a refused change is none');
});

test('a full library takes no more', async (t) => {
  const dataDir = await newFolder();
  const rooms = Array.from({ length: 100 }, (_, index) => makeRoom(`Phòng ${index}`));
  const file = { name: 'a.wav', category: 'effect', size: 300, mime: 'audio/wav', extension: '.wav', createdAt: '' };
  const assets = Array.from({ length: 10_000 }, (_, index) => ({ id: `a${index}`, ...file }));
  // The state is written before the server starts, as making 10,000 files through the API would be
  // slow. Both lists are exactly at their limit, so the very next room or file must be refused.
  await writeFile(join(dataDir, 'state.json'), JSON.stringify({ rooms, assets, revision: 1 }));
  const { client } = await testServer(t, { dataDir });
  assert.deepEqual(await client.refusal('POST', '/api/rooms', { name: 'Phòng 101' }), [
    409,
    'The server supports at most 100 rooms.',
  ]);
  assert.deepEqual(await client.refusal('POST', '/api/assets?name=a.wav', WAV), [
    409,
    'The library supports at most 10,000 audio files.',
  ]);
  // A refused upload must leave no file behind in the media folder.
  assert.deepEqual(await readdir(join(dataDir, 'media')), []);
});

test('a request that can not be taken is told why', async (t) => {
  const { server, client } = await testServer(t);
  const type = (value: string) => ({ 'Content-Type': value });
  // One byte more than 2 MiB. It is all spaces, but the size is complained of before the JSON is.
  const large = Buffer.alloc(2 * 1024 * 1024 + 1, ' ');
  const key = (value: string) => ({ Authorization: value });
  const noKey = [401, 'A valid Bearer token is required.'];
  // The key cases try a token that is too long, one of the right length with a wrong end, and the
  // owner key, which does not open the API. `POST /api/health` needs a key because only GET is
  // answered without one. The path cases cover a trailing slash, a target that does not parse as a
  // URL and an id of 81 characters. `application/jsonx` shows that a matching beginning of the
  // content type is not enough.
  const cases: [expected: unknown[], method: string, path: string, body?: unknown, headers?: object][] = [
    [noKey, 'POST', '/api/health', undefined, key('')],
    [noKey, 'GET', '/api/state', undefined, key(`Bearer ${TOKEN}x`)],
    [noKey, 'GET', '/api/state', undefined, key(`Bearer ${TOKEN.slice(0, -1)}x`)],
    [noKey, 'GET', '/api/state', undefined, key(`Bearer ${OWNER_KEY}`)],
    [[404, 'Endpoint not found.'], 'GET', '/api/state/'],
    [[404, 'Endpoint not found.'], 'GET', '//'],
    [[404, 'Endpoint not found.'], 'PATCH', `/api/rooms/${'r'.repeat(81)}`, {}],
    [[404, 'Endpoint not found.'], 'POST', '/api/rooms/x/access', {}],
    [[400, 'Invalid X-Room-Tokens header.'], 'GET', '/api/state', undefined, { 'X-Room-Tokens': '[]' }],
    [[415, 'Content-Type must be application/json.'], 'POST', '/api/rooms', Buffer.from('{}'), type('text/plain')],
    [
      [415, 'Content-Type must be application/json.'],
      'POST',
      '/api/rooms',
      Buffer.from('{}'),
      type('application/jsonx'),
    ],
    [[400, 'Invalid JSON body.'], 'POST', '/api/rooms', Buffer.alloc(0), type('application/json')],
    [[413, 'JSON request is too large.'], 'POST', '/api/rooms', large, type('application/json')],
    [[400, 'Expected a JSON object.'], 'POST', '/api/rooms', []],
    [[400, 'Unknown field.'], 'POST', '/api/rooms', { name: 'Phòng', auth: {} }],
  ];
  for (const [expected, method, path, body, headers] of cases) {
    assert.deepEqual(await client.refusal(method, path, body, headers), expected, `${method} ${path}`);
  }

  // Plain `fetch` sends no key here, which the health check must allow.
  const health = await fetch(`${server.url}/api/health`);
  assert.deepEqual(await health.json(), { ok: true, service: 'kestrune-studio', version: '1.13.5' });
  assert.equal(health.headers.get('X-Content-Type-Options'), 'nosniff');
  const refused = await fetch(`${server.url}/api/state`);
  assert.equal(refused.headers.get('WWW-Authenticate'), 'Bearer');
});

test('a password closes a room for everybody who has not opened it', async (t) => {
  const { client } = await testServer(t);
  const room = await client.createRoom('Phòng kín');
  const path = `/api/rooms/${room.id}`;
  const song = await client.upload('song.wav');
  const { body: filled } = await client.request<PublicRoom>('PATCH', path, { version: 1, playlist: [song.id] });

  // A room without a password can be unlocked with anything, but there is no session to hand out,
  // hence the nulls.
  const anyPassword = await client.request<UnlockResult>('POST', `${path}/unlock`, {});
  assert.deepEqual([anyPassword.body.token, anyPassword.body.offlineVerifier], [null, null]);
  const rule = 'Password must be empty to remove it, or contain 8–128 characters without control characters.';
  // One character too few, one too many, a control character, and a value that is no string. The
  // empty string is missing here because it removes a password.
  for (const password of ['1234567', 'x'.repeat(129), 'tab\there', null]) {
    assert.deepEqual(await client.refusal('PUT', `${path}/password`, { password, version: 1 }), [400, rule]);
  }

  const first = await client.setPassword(filled, 'mật khẩu 1');
  assert.deepEqual(first.access, { protected: true, version: 2 });
  // Rooms carry two counters: `access.version` goes up with the password, `version` with the
  // content. Here the first goes from 1 to 2 while the second stays at the 2 it got from the
  // playlist change.
  assert.equal(first.room.version, 2, 'a password is no change of the room itself');
  // Eight groups of four hexadecimal digits, joined by dashes.
  assert.match(first.recoveryCode ?? '', /^([0-9A-F]{4}-){7}[0-9A-F]{4}$/);
  assert.deepEqual((await client.state()).rooms[1]?.playlist, [song.id]);

  const holder = client.tokens;
  // From here on the client is somebody without a session; the tokens are kept to become the
  // holder again later.
  client.tokens = {};
  const locked = (await client.state()).rooms[1];
  // The name stays readable so that the room can be found and unlocked; its content looks like
  // that of a new room.
  assert.deepEqual([locked?.name, locked?.locked, locked?.playlist], ['Phòng kín', true, []]);
  // The song is used by the locked room alone, so it disappears from the list as well.
  assert.deepEqual((await client.state()).assets, []);
  assert.doesNotMatch(JSON.stringify(await client.state()), /auth|salt|hash/);
  const closed = [423, 'This room is locked. Enter its password to open it.'];
  // Version 2 is the current one in these requests, so it is the lock that refuses them and not a
  // stale version.
  assert.deepEqual(await client.refusal('PATCH', path, { version: 2 }), closed);
  assert.deepEqual(await client.refusal('DELETE', path), closed);
  assert.deepEqual(await client.refusal('PUT', `${path}/password`, { password: '', version: 2 }), closed);
  assert.deepEqual(await client.refusal('GET', `/api/assets/${song.id}/content`), [
    423,
    'Open the room to access this audio file.',
  ]);
  // Putting the song into an open room would make it visible. The patch is checked against the
  // files this caller can see, so the id counts as unknown.
  const other = await client.createRoom('Phòng khác');
  assert.deepEqual(await client.refusal('PATCH', `/api/rooms/${other.id}`, { version: 1, playlist: [song.id] }), [
    400,
    'Playlist must contain at most 500 known audio ids.',
  ]);

  assert.deepEqual(await client.refusal('POST', `${path}/unlock`, { password: '' }), [403, 'Password is incorrect.']);
  const unlocked = await client.request<UnlockResult>('POST', `${path}/unlock`, { password: 'mật khẩu 1' });
  assert.deepEqual(unlocked.body.room.playlist, [song.id]);

  // The first session still holds: unlocking the room again did not raise its access version.
  client.tokens = holder;
  const stale = [409, 'Room access changed. Reload and try again.'];
  assert.deepEqual(await client.refusal('PUT', `${path}/password`, { password: 'another one', version: 1 }), stale);
  // Both requests name access version 2. Whichever comes first raises it to 3, and the other one
  // is then out of date.
  const both = await Promise.all(
    ['mật khẩu 2', 'mật khẩu 3'].map((password) =>
      client.request<UnlockResult>('PUT', `${path}/password`, { password, version: 2 }),
    ),
  );
  // Sorted because either request may win.
  assert.deepEqual(both.map(({ status }) => status).toSorted(), [200, 409], 'one of two changes at once');
  // The holder's token was issued for access version 2 and the room is now at 3, so it no longer
  // opens anything.
  assert.deepEqual(await client.refusal('PATCH', path, { version: 2 }), closed, 'a change ends every session');
  // Only the winning request brought back a token, and removing the password needs it.
  client.tokens = { [room.id]: both.find(({ status }) => status === 200)?.body.token ?? '' };
  const removed = await client.request<UnlockResult>('PUT', `${path}/password`, { password: '', version: 3 });
  assert.deepEqual(removed.body.access, { protected: false, version: 4 });
  assert.deepEqual([removed.body.token, removed.body.offlineVerifier, removed.body.recoveryCode], [null, null, null]);
});

test('the library is sent again only to those for whom it has changed', async (t) => {
  const { server, client } = await testServer(t);
  // The default for `tokens` is read at each call, so a later `ask` sends the token that
  // `setPassword` has brought in the meantime.
  const ask = (tag = '', tokens = client.tokens) =>
    fetch(`${server.url}/api/state`, {
      headers: { Authorization: `Bearer ${TOKEN}`, 'X-Room-Tokens': JSON.stringify(tokens), 'If-None-Match': tag },
    });
  const tagOf = (answer: Response) => answer.headers.get('ETag') ?? '';

  const room = await client.createRoom('Phòng kín');
  const first = tagOf(await ask());
  assert.equal((await ask(first)).status, 304);
  await client.setPassword(room, 'mật khẩu 1');
  const open = await ask(first);
  assert.equal(open.status, 200);
  // The tag belongs to the open form of the room. Without a token the answer holds the locked
  // form, so the tag must not match.
  const locked = await ask(tagOf(open), {});
  assert.equal(locked.status, 200, 'the room is locked for whoever holds no session');
  assert.equal((await ask(tagOf(locked), {})).status, 304);
});

test('a recovery code opens its room once', async (t) => {
  const { client } = await testServer(t);
  const room = await client.createRoom('Phòng kín');
  const path = `/api/rooms/${room.id}`;
  const { recoveryCode } = await client.setPassword(room, 'mật khẩu 1');
  // People type the code from paper: lower case and spaces instead of dashes must do.
  const typed = recoveryCode?.toLowerCase().replaceAll('-', ' ');

  const wrong = [403, 'Recovery code is incorrect or has already been used.'];
  assert.deepEqual(await client.refusal('POST', `${path}/recover`, { code: `${typed}0` }), wrong);
  const { body } = await client.request<UnlockResult>('POST', `${path}/recover`, { code: typed });
  // Recovery uses up the code but leaves the password and its access version at 2.
  assert.deepEqual([body.recoveryUsed, body.access.version, body.offlineVerifier?.recovery], [true, 2, null]);
  assert.deepEqual(await client.refusal('POST', `${path}/recover`, { code: typed }), wrong);

  // The client still holds the token from `setPassword`, valid because the access version did not
  // move.
  assert.equal((await client.state()).rooms[1]?.locked, false, 'earlier sessions stay');
  client.tokens = { [room.id]: body.token ?? '' };
  assert.equal((await client.state()).rooms[1]?.locked, false);
  // Ends the session that the recovery code opened; the same token then finds the room locked.
  assert.equal((await client.request('DELETE', `${path}/session`)).status, 200);
  assert.equal((await client.state()).rooms[1]?.locked, true);
});

test('a client that sends half a request and leaves harms nobody', async (t) => {
  const { server, client } = await testServer(t);
  const { port } = new URL(server.url);
  const socket = connect(Number(port), '127.0.0.1');
  await once(socket, 'connect');
  socket.write(`POST /api/rooms HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${TOKEN}\r\n`);
  // Fifty bytes are promised and eight are sent, so the server is left waiting for the rest of the
  // body.
  socket.write('Content-Type: application/json\r\nContent-Length: 50\r\n\r\n{"name":');
  // A full round trip on another connection gives the server time to begin reading the half
  // request before the socket goes.
  await client.state();
  socket.destroy();
  // The answer shows that the server still runs, and the single room that nothing was made of the
  // half body.
  assert.equal((await client.state()).rooms.length, 1);
});
