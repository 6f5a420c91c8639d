/*
 * Starts real servers on temporary folders and checks what a start accepts, what it leaves on the
 * disk, and how a server stops or dies. Most cases run inside this process through startServer,
 * talk to it over HTTP, and then look at the same folder directly or start a second server on it.
 * Where a process has to be killed, startProgram runs the server as a child instead. Order matters
 * throughout: a folder serves one server at a time, so a server has to be closed, refused or dead
 * before the next start can succeed.
 */
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import type { Asset, PublicRoom } from '../common/room/library.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import { startServer } from './start-server.ts';
import { newFolder, OWNER_KEY, TestClient, TOKEN, testServer, WAV } from './testing/serve.ts';

/**
 * Given to assert.rejects, which compares the listed properties with the error's: a string must be
 * equal, a regular expression must match.
 */
const IN_USE = { message: 'The server data directory is already in use.' };

test('a first start makes a library with one room, and a second server is refused', async (t) => {
  const { server, dataDir, client } = await testServer(t);
  const { rooms, assets, revision } = await client.state();
  assert.deepEqual([rooms.length, rooms[0]?.name, assets.length, revision], [1, 'Phòng live 01', 0, 1]);
  // The -shm and -wal files belong to SQLite and exist while the database is open. They and the
  // lock are gone from the second listing below, which shows that close() reached the database and
  // the lock.
  assert.deepEqual((await readdir(dataDir)).sort(), [
    '.server-lock.json',
    'live-reports.sqlite',
    'live-reports.sqlite-shm',
    'live-reports.sqlite-wal',
    'media',
    'state.json',
    'widget-icons',
  ]);

  // The refusal comes from taking the lock, before startServer's try block. So the refused start
  // neither sweeps temporary files nor releases the lock of the running server.
  await assert.rejects(startServer({ dataDir, token: TOKEN }), IN_USE);
  await server.close();
  const next = await startServer({ dataDir, token: TOKEN });
  await next.close();
  assert.deepEqual((await readdir(dataDir)).sort(), ['live-reports.sqlite', 'media', 'state.json', 'widget-icons']);
});

test('a start with a bad option is refused', async () => {
  const token = 'Provide a random token containing 24–256 non-whitespace characters.';
  const port = 'port must be an integer between 0 and 65535.';
  const owner = 'Khóa chủ quản trị phải khác khóa kết nối và có ít nhất 32 ký tự.';
  // Valid by length both as token and as owner key, so the cases using it fail for one reason
  // only: the added space makes 41 characters, still within 24 to 256, and the last case fails
  // because both keys are the same.
  const long = 'x'.repeat(40);
  const cases = [
    { message: token, options: { token: 'x'.repeat(23) } },
    { message: token, options: { token: `${long} ` } },
    { message: 'dataDir is required.', options: { dataDir: '' } },
    { message: port, options: { port: 65_536 } },
    { message: port, options: { port: Number('http') } },
    { message: owner, options: { adminToken: '' } },
    { message: owner, options: { adminToken: 'x'.repeat(31) } },
    { message: owner, options: { token: long, adminToken: long } },
  ];
  for (const { message, options } of cases) {
    // Options are checked before the folder is made, so /nowhere is never touched. The spread
    // comes last, so that a case can replace the sound dataDir and token.
    await assert.rejects(startServer({ dataDir: '/nowhere', token: TOKEN, ...options }), { message });
  }
});

test('an older state file is brought up to date, a sound one left alone, a broken one refused', async (t) => {
  const dataDir = await newFolder();
  t.after(() => rm(dataDir, { recursive: true }));
  const file = join(dataDir, 'state.json');
  // Leaves out four members to get a room as an older file holds it; migrateRoom has to supply
  // them.
  const { categories, trackSettings, dancers, dancerOptions, ...older } = makeRoom('Phòng cũ');
  const pads = Array.from({ length: 41 }, (_, index) => ({ id: `p${index}`, label: 'a', shortcut: '', color: 'red' }));
  const start = () => startServer({ dataDir, token: TOKEN }).then((server) => server.close());

  await writeFile(file, JSON.stringify({ rooms: [{ ...older, version: 7, pads }], assets: [], revision: 3 }));
  await start();
  const upgraded = await readFile(file, 'utf8');
  const { rooms, revision } = JSON.parse(upgraded);
  // The 41 pads carry no slot, so the upgrade numbers them 0 to 40 and widens the first category
  // to 41 slots. Room version 7 and revision 3 stay, because opening writes the file without going
  // through mutate.
  assert.deepEqual([rooms[0].version, rooms[0].categories[0].slots, rooms[0].pads[40].slot, revision], [7, 41, 40, 3]);
  assert.equal(upgraded, `${JSON.stringify(JSON.parse(upgraded), null, 2)}\n`);

  // Same content without the indentation. StateStore.open compares the parsed content and not the
  // text, so if the compact form survives the start, nothing was written.
  const compact = JSON.stringify(JSON.parse(upgraded));
  await writeFile(file, compact);
  await start();
  assert.equal(await readFile(file, 'utf8'), compact);

  // One byte below the smallest size accepted, 12; the other members pass.
  const asset = { id: 'a', name: 'a.wav', category: 'effect', size: 11, mime: 'audio/wav', extension: '.wav' };
  const { name, ...nameless } = makeRoom('Phòng');
  const broken: [message: string | RegExp, content: string][] = [
    [/state\.json bị hỏng/, '{"rooms":'],
    ['Invalid state file; restore a backup.', JSON.stringify({ rooms: [], assets: [], revision: 1 })],
    [
      'Invalid state file; restore a backup.',
      JSON.stringify({ rooms: Array(101).fill(older), assets: [], revision: 1 }),
    ],
    ['Invalid audio metadata in state file.', JSON.stringify({ rooms: [older], assets: [asset], revision: 1 })],
    ['Invalid room id in state file.', JSON.stringify({ rooms: [older, older], assets: [], revision: 1 })],
    [/^Room name must be/, JSON.stringify({ rooms: [nameless], assets: [], revision: 1 })],
    [
      'Invalid private room password verifier.',
      JSON.stringify({
        rooms: [{ ...older, auth: { version: 2, salt: null, hash: 'x', recovery: null } }],
        assets: [],
        revision: 1,
      }),
    ],
  ];
  for (const [message, content] of broken) {
    await writeFile(file, content);
    // Every refused start must also give its lock back, or the next round would fail with the
    // message about the directory in use.
    await assert.rejects(start(), { message });
    assert.equal(await readFile(file, 'utf8'), content);
  }

  // The state file is read before the reports are opened, so it has to be sound again for the
  // start to get as far as the damaged database.
  await writeFile(file, compact);
  const reports = join(dataDir, 'live-reports.sqlite');
  const half = (await readFile(reports)).subarray(0, 20_000);
  await writeFile(reports, half);
  await assert.rejects(start(), { message: /live-reports\.sqlite bị hỏng/ });
  assert.deepEqual(await readFile(reports), half);
});

test('a first start that can not write its reports keeps no later one from starting', async (t) => {
  const dataDir = await newFolder();
  t.after(() => rm(dataDir, { recursive: true }));
  // SQLite puts its rollback journal under this name; a folder there makes the first write to the
  // new database fail.
  const inTheWay = join(dataDir, 'live-reports.sqlite-journal');
  await mkdir(inTheWay);
  await assert.rejects(startServer({ dataDir, token: TOKEN }), { code: 'ERR_SQLITE_ERROR' });
  await rm(inTheWay, { recursive: true });
  // By now state.json exists from the failed start. The next one must accept whatever was left and
  // find the lock released.
  await startServer({ dataDir, token: TOKEN }).then((server) => server.close());
});

test('a change that can not be written is none', async (t) => {
  const { dataDir, client } = await testServer(t);
  const file = join(dataDir, 'state.json');
  const content = await readFile(file);
  await rm(file);
  // Turns state.json into a folder with something in it, which a file can not replace.
  await mkdir(join(file, 'in the way'), { recursive: true });
  const log = t.mock.method(console, 'error', () => undefined);
  assert.deepEqual(await client.refusal('POST', '/api/rooms', { name: 'Phòng 2' }), [
    500,
    'Server operation failed. Check server storage and logs.',
  ]);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /^Kestrune server error: .+/);
  // mutate makes the draft current only after the write, so readers still see revision 1.
  assert.equal((await client.state()).revision, 1);

  await rm(file, { recursive: true });
  await writeFile(file, content);
  await client.createRoom('Phòng 3');
  const { rooms, revision } = await client.state();
  // Phòng 3 stands directly after the first room and the revision went from 1 to 2: the refused
  // room left no trace, and the chain of changes goes on after a failure.
  assert.deepEqual([rooms[1]?.name, revision], ['Phòng 3', 2]);
});

test('a connection that can not be taken does not end the server', async (t) => {
  const { server, client } = await testServer(t);
  const log = t.mock.method(console, 'error', () => undefined);
  // An 'error' event without a listener is thrown by emit, so this line itself would fail if the
  // server did not listen for it.
  server.server.emit('error', new Error('accept EMFILE'));
  assert.match(String(log.mock.calls[0]?.arguments[0]), /accept EMFILE/);
  assert.equal((await client.state()).revision, 1);
});

test('a stopping server finishes what it has begun and waits for nobody else', { timeout: 20_000 }, async (t) => {
  const { server, client } = await testServer(t);
  const port = Number(new URL(server.url).port);
  const silent = connect(port, '127.0.0.1');
  const slow = connect(port, '127.0.0.1');
  t.after(() => [silent, slow].map((socket) => socket.destroy()));
  await Promise.all([once(silent, 'connect'), once(slow, 'connect')]);
  slow.write(`POST /api/assets?name=a.wav HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${TOKEN}\r\n`);
  slow.write(`Content-Length: ${WAV.length}\r\n\r\n`);
  // A full round trip gives the server time to read the headers sent on the slow connection, so
  // that its request has begun before the close.
  await client.state();

  const closed = server.close();
  await once(silent, 'close');
  // The silent connection is already cut, yet close() must still be pending, since the slow upload
  // lacks its body.
  assert.equal(await Promise.race([closed, wait(50, 'still open')]), 'still open');
  slow.write(WAV);
  const [answer] = await once(slow, 'data');
  assert.match(String(answer), /^HTTP\/1\.1 201 /);
  await closed;
});

test('a request that never ends is cut before a container would be killed', { timeout: 20_000 }, async (t) => {
  const { server, client } = await testServer(t);
  const endless = connect(Number(new URL(server.url).port), '127.0.0.1');
  t.after(() => endless.destroy());
  endless.write(`POST /api/rooms HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${TOKEN}\r\n`);
  endless.write('Content-Type: application/json\r\nContent-Length: 50\r\n\r\n{');
  await client.state();
  // Switched on after the setup and before close(), so that the time limit set while stopping is a
  // mocked one. The tick follows without an await and only fires timers that exist by then.
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const closed = server.close();
  t.mock.timers.tick(119_000);
  await closed;
});

/** Runs the direct start as a program; answers its address once it listens. */
async function startProgram(t: TestContext, dataDir: string): Promise<{ child: ChildProcess; url: string }> {
  const child = spawn(process.execPath, [join(import.meta.dirname, 'direct-start.ts')], {
    env: { ...process.env, DATA_DIR: dataDir, PORT: '0', KESTRUNE_TOKEN: TOKEN, TOLVRIN_ADMIN_TOKEN: OWNER_KEY },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  t.after(() => child.kill('SIGKILL'));
  // Port 0 lets the system choose, so the address is known only from the first line that the
  // program prints.
  const [line] = await once(createInterface(child.stdout), 'line');
  return { child, url: String(line).replace('Kestrune Studio API listening at ', '') };
}

test('what was answered survives a killed server, and nothing half done comes back', async (t) => {
  const dataDir = await newFolder();
  t.after(() => rm(dataDir, { recursive: true }));
  const sounds = new Map<string, Buffer>();
  const rooms = new Map<string, PublicRoom>();
  // A leftover as a killed write would leave it; the first start has to sweep it away.
  await writeFile(join(dataDir, 'state.json.0.tmp'), '{');

  for (let round = 0; round < 4; round += 1) {
    const { child, url } = await startProgram(t, dataDir);
    const client = new TestClient({ url });
    const { rooms: now, assets } = await client.state();
    const [first] = now;
    assert.ok(first);
    if (round === 0) await client.setPassword(first, 'mật khẩu 1');
    else
      assert.equal(
        (await client.request('POST', `/api/rooms/${first.id}/unlock`, { password: 'mật khẩu 1' })).status,
        200,
      );
    // The map holds only rooms whose PATCH was answered. Others may have been saved without an
    // answer reaching the client, so extra rooms are no error.
    for (const [id, room] of rooms) assert.ok(now.some((other) => other.id === id && other.version >= room.version));
    for (const [id, bytes] of sounds) {
      const response = await fetch(`${url}/api/assets/${id}/content`, {
        headers: { Authorization: `Bearer ${TOKEN}` },
      });
      assert.deepEqual(Buffer.from(await response.arrayBuffer()), bytes);
    }
    const files = await readdir(dataDir, { recursive: true });
    // Checked in one direction only: a listed asset needs its file, while a file that no asset
    // lists is tolerated.
    assert.ok(assets.every(({ id }) => files.includes(join('media', `${id}.wav`))));
    assert.ok(!files.some((name) => /\.(upload|tmp)$/.test(name)));

    const work = async () => {
      for (;;) {
        // 400,300 bytes, filled with the round's number, so that content from different rounds can
        // not be confused.
        const bytes = Buffer.concat([WAV, Buffer.alloc(400_000, round)]);
        const uploaded: Asset = await client.upload(`${round}.wav`, bytes);
        sounds.set(uploaded.id, bytes);
        const room = await client.createRoom('Phòng');
        const patch = { version: 1, playlist: [uploaded.id] };
        rooms.set(room.id, (await client.request<PublicRoom>('PATCH', `/api/rooms/${room.id}`, patch)).body);
      }
    };
    // The loops end only when a request fails. allSettled takes up those rejections at once, so
    // the kill does not surface as an unhandled one.
    const cut = Promise.allSettled([work(), work(), work()]);
    const before = rooms.size;
    while (rooms.size < before + 3) await wait(5);
    // Moves the kill by 0, 7, 14 and 21 ms over the rounds, to hit different moments of the work.
    await wait(round * 7);
    child.kill('SIGKILL');
    // The old loops must be over before the next round reads the two maps.
    await cut;
  }

  // On Windows a signal kills at once.
  if (process.platform === 'win32') return;
  const { child } = await startProgram(t, dataDir);
  child.kill('SIGTERM');
  // Code 0 and no signal: the process closed its server and exited by itself.
  assert.deepEqual(await once(child, 'exit'), [0, null]);
  assert.ok(!(await readdir(dataDir)).includes('.server-lock.json'));
});
