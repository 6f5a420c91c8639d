/*
 * Sends real HTTP requests to the audio routes and checks both the answers and what is left in the
 * media folder. Each test but the one of parseRange starts a server of its own with testServer, so
 * no test depends on the files of another. That server runs in this process: mocks of console, fs
 * and file handles therefore reach its code, and the memory measured here includes its buffers.
 * Several tests end by reading the state once more, to show that a failure hasn't stopped the
 * server.
 */
import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import fs from 'node:fs';
import { open, readdir, rm, symlink, truncate } from 'node:fs/promises';
import { get } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import type { Asset } from '../common/room/library.ts';
import { parseRange } from './audio-routes.ts';
import { TOKEN, testServer, WAV } from './testing/serve.ts';

const mediaOf = (dataDir: string) => readdir(join(dataDir, 'media'));

test('an upload is kept under a new id, a refused one leaves nothing', async (t) => {
  const { dataDir, client } = await testServer(t);
  // The query decodes to ' kick 1.WAV': the leading blank has to go, the case of the extension
  // stays in the name, and the type is still found.
  const { status, body } = await client.request<Asset>('POST', '/api/assets?name=%20kick+1.WAV&category=music', WAV);
  assert.equal(status, 201);
  // The id and the time differ on each run, so they are split off. The rest is compared whole: a
  // stored field that slipped into the answer, such as extension, would fail here.
  const { id, createdAt, ...rest } = body;
  assert.deepEqual(rest, { name: 'kick 1.WAV', category: 'music', size: WAV.length, mime: 'audio/wav' });
  assert.equal(new Date(createdAt).toISOString(), createdAt);

  const path = 'Use a filename without a path.';
  const formats = 'Supported audio formats: WAV, MP3, OGG, FLAC, M4A, MP4.';
  const header = 'File header does not match its audio extension.';
  // One byte above the limit, so a comparison that is off by one shows.
  const large = new Uint8Array(100 * 1024 * 1024 + 1);
  // Without bytes of its own a case sends the valid WAV, so that only the query can be at fault.
  // '.wav' counts as a name without extension. The cut at 11 bytes loses the last letter of
  // 'WAVE', which stands at bytes 8 to 11.
  const cases: [expected: [number, string], query: string, bytes?: Uint8Array][] = [
    [[400, 'Audio filename must be 1–160 characters without control characters.'], ''],
    [[400, path], 'name=a/b.wav'],
    [[400, path], 'name=c:b.wav'],
    [[415, formats], 'name=.wav'],
    [[415, formats], 'name=a.aiff'],
    [[400, 'Category must be effect or music.'], 'name=a.wav&category=voice'],
    [[415, header], 'name=a.wav', WAV.subarray(0, 11)],
    [[415, header], 'name=a.flac'],
    [[413, 'Maximum audio size is 100 MiB.'], 'name=a.wav', large],
  ];
  for (const [expected, query, bytes = WAV] of cases) {
    assert.deepEqual(await client.refusal('POST', `/api/assets?${query}`, bytes), expected, query);
  }
  // Only the first upload's file may remain, so a refused body that was partly written has to be
  // gone by now.
  assert.deepEqual(await mediaOf(dataDir), [`${id}.wav`]);
  assert.equal((await client.state()).assets.length, 1);
});

test('four uploads run at once; one that breaks off makes room and leaves nothing', async (t) => {
  const { server, dataDir, client } = await testServer(t);
  const uploads = await Promise.all(
    Array.from({ length: 4 }, async () => {
      const socket = connect(Number(new URL(server.url).port), '127.0.0.1');
      t.after(() => socket.destroy());
      await once(socket, 'connect');
      socket.write(`POST /api/assets?name=a.wav HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${TOKEN}\r\n`);
      // One chunk of 300 bytes, '12c' in hexadecimal, without the empty chunk that would end the
      // body. The server has data to write but keeps waiting, so the upload holds its place.
      socket.write(`Transfer-Encoding: chunked\r\n\r\n${WAV.length.toString(16)}\r\n${WAV}\r\n`);
      return socket;
    }),
  );
  // A file in the folder shows that its upload has begun. Without this wait the fifth request
  // could come before the other four and be accepted.
  while ((await mediaOf(dataDir)).length < 4) await client.state();
  const busy = [429, 'Too many uploads. Retry after another upload completes.'];
  assert.deepEqual(await client.refusal('POST', '/api/assets?name=b.wav', WAV), busy);

  uploads[0]?.destroy();
  const upload = () => client.request('POST', '/api/assets?name=b.wav', WAV);
  // The server learns of the broken connection a little later, so 429 is allowed until the place
  // is free. Any other status fails at once.
  for (let { status } = await upload(); status !== 201; { status } = await upload()) assert.equal(status, 429);
  for (const socket of uploads) socket.destroy();
  // The three other uploads break off too, and only the finished b.wav may stay, both on disk and
  // in the state.
  while ((await mediaOf(dataDir)).length > 1) await client.state();
  assert.equal((await client.state()).assets.length, 1);
});

test('long uploads, kept or refused, hold a few MiB of memory', async (t) => {
  const { dataDir, client } = await testServer(t);
  let lowest = Number.POSITIVE_INFINITY;
  let rise = 0;
  // From the lowest point so far: what the other tests left behind may be collected meanwhile.
  const sampling = setInterval(() => {
    const { arrayBuffers } = process.memoryUsage();
    // The first sample sets the lowest point, so the rise starts at 0. Samples of 30, 12 and 17
    // MiB give a lowest of 12 and a rise of 5.
    lowest = Math.min(lowest, arrayBuffers);
    rise = Math.max(rise, arrayBuffers - lowest);
  }, 2);
  t.after(() => clearInterval(sampling));

  // Together 500 MiB are offered, so a server that gathered even one body in memory would go far
  // beyond the 8 MiB allowed below.
  const answers = await Promise.all([100, 100, 100, 200].map((mebibytes) => client.uploadLong(mebibytes)));
  const kept = [201, undefined];
  assert.deepEqual(answers, [kept, kept, kept, [413, 'Maximum audio size is 100 MiB.']]);
  assert.equal((await mediaOf(dataDir)).length, 3);
  assert.ok(rise < 8 * 1024 * 1024, `${rise} bytes`);
});

test('a disk that fills up during an upload costs only that upload', async (t) => {
  const { dataDir, client } = await testServer(t);
  const log = t.mock.method(console, 'error', () => undefined);
  // The last argument of writev is its callback. It gets the error in a later turn, as from a real
  // disk, and nothing is written.
  const disk = t.mock.method(fs, 'writev', (...args: unknown[]) => {
    setImmediate(args.at(-1) as (error: Error) => void, new Error('The disk is full.'));
  });
  assert.deepEqual(await client.uploadLong(20), [500, 'Server operation failed. Check server storage and logs.']);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /The disk is full/);
  assert.deepEqual(await mediaOf(dataDir), []);
  // With the real writev back, the same server has to accept an upload again.
  disk.mock.restore();
  assert.deepEqual(await client.uploadLong(2), [201, undefined]);
});

test('a file is served whole or in part', async (t) => {
  const { server, dataDir, client } = await testServer(t);
  const { id } = await client.upload('a.wav');
  // Without a range no Range header is sent at all, which is a different case for the server than
  // a range over the whole file.
  const fetchPart = (range?: string, method = 'GET') =>
    fetch(`${server.url}/api/assets/${id}/content`, {
      method,
      headers: { Authorization: `Bearer ${TOKEN}`, ...(range && { Range: range }) },
    });

  const whole = await fetchPart();
  assert.deepEqual([whole.status, whole.headers.get('ETag')], [200, `"${id}"`]);
  assert.deepEqual(Buffer.from(await whole.arrayBuffer()), WAV);
  const part = await fetchPart('bytes=8-11');
  assert.deepEqual([part.status, part.headers.get('Content-Range')], [206, 'bytes 8-11/300']);
  assert.equal(await part.text(), 'WAVE');
  // The last 500 bytes of a file of 300 are the whole file, yet the status is 206 because a range
  // was asked for. HEAD tells the length without a body.
  const head = await fetchPart('bytes=-500', 'HEAD');
  assert.deepEqual([head.status, head.headers.get('Content-Length'), await head.text()], [206, '300', '']);
  const beyond = await fetchPart('bytes=500-');
  assert.deepEqual([beyond.status, beyond.headers.get('Content-Range')], [416, 'bytes */300']);
  assert.notEqual(beyond.headers.get('Connection'), 'close');

  const file = join(dataDir, 'media', `${id}.wav`);
  // The state still says 300 bytes. The server has to notice before it sends the headers, or the
  // status could no longer be 500.
  await truncate(file, 200);
  const log = t.mock.method(console, 'error', () => undefined);
  assert.equal((await fetchPart()).status, 500);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /Audio file size changed on disk/);
  // A link now stands where the file was. It must count as missing, or the server's own state.json
  // could be sent as audio.
  await rm(file);
  // Without special rights Windows links only to folders.
  await symlink(process.platform === 'win32' ? dataDir : join(dataDir, 'state.json'), file, 'junction');
  assert.equal((await fetchPart()).status, 404);
});

test('a long file arrives as it is, however slowly it is read', async (t) => {
  const { server, client } = await testServer(t);
  // The WAV in front passes the header check. Random bytes make a lost, doubled or swapped block
  // visible, and the odd 7 bytes leave a last block that isn't full.
  const bytes = Buffer.concat([WAV, randomBytes(9 * 1024 * 1024 + 7)]);
  const { id } = await client.upload('long.wav', bytes);
  const headers = { Authorization: `Bearer ${TOKEN}`, Range: 'bytes=5-' };
  const [response] = await once(get(`${server.url}/api/assets/${id}/content`, { headers }), 'response');
  const received: Buffer[] = [];
  for await (const chunk of response) {
    received.push(chunk);
    // The pauses let the reader fall behind, so the server has to wait for it in the middle of the
    // file.
    if (received.length % 8 === 0) await wait(5);
  }
  assert.ok(Buffer.concat(received).equals(bytes.subarray(5)));
});

test('a disk that fails under a slow listener costs only that answer', async (t) => {
  const { server, client } = await testServer(t);
  const { id } = await client.upload('long.wav', Buffer.concat([WAV, randomBytes(9 * 1024 * 1024)]));
  const log = t.mock.method(console, 'error', () => undefined);
  // Any open file will do: it only leads to the prototype that file handles share, where read can
  // be replaced for the handles the server opens.
  const anyFile = await open(import.meta.filename);
  const { read } = Object.getPrototypeOf(anyFile);
  await anyFile.close();
  let reads = 0;
  // A plain function, since the real read needs the handle as its this. Six reads go through, the
  // seventh and later ones fail.
  t.mock.method(Object.getPrototypeOf(anyFile), 'read', function (this: typeof anyFile, ...args: unknown[]) {
    return ++reads > 6 ? Promise.reject(new Error('The disk has gone.')) : Reflect.apply(read, this, args);
  });
  const headers = { Authorization: `Bearer ${TOKEN}` };
  const [response] = await once(get(`${server.url}/api/assets/${id}/content`, { headers }), 'response');
  // Takes a little at a time until the seventh read has been asked for, so that the failure comes
  // while earlier data is still on its way.
  while (reads <= 6) {
    response.read();
    await wait(5);
  }
  // Nobody waits for the failed read yet: the server is still sending what came before it.
  await wait(20);
  response.resume();
  // The headers are long sent, so the failure can only show as a broken connection: the response
  // raises an error instead of its end.
  await assert.rejects(once(response, 'end'));
  while (log.mock.callCount() === 0) await wait(5);
  assert.match(String(log.mock.calls[0]?.arguments[0]), /The disk has gone/);
  assert.equal((await client.state()).assets.length, 1);
});

test('only what one range header can name is served', () => {
  // For a file of 300 bytes. A row without numbers expects undefined. An end of 1000 is cut to
  // 299, but one too large to be an exact number is refused.
  const ranges: [header: string, first?: number, last?: number][] = [
    ['bytes=0-', 0, 299],
    ['bytes=5-1000', 5, 299],
    ['bytes=-10', 290, 299],
    ['bytes=-500', 0, 299],
    ['bytes=299-299', 299, 299],
    ['bytes=300-'],
    ['bytes=5-2'],
    ['bytes=-0'],
    ['bytes=-'],
    ['bytes= 0-1'],
    ['bytes=0-1,3-4'],
    ['items=0-1'],
    ['bytes=0-99999999999999999999'],
  ];
  for (const [header, first, last] of ranges) {
    assert.deepEqual(parseRange(header, 300), first === undefined ? undefined : { first, last }, header);
  }
});

test('a file that a room uses can not be deleted', async (t) => {
  const { dataDir, client } = await testServer(t);
  const [used, free] = [await client.upload('used.wav'), await client.upload('free.wav')];
  const room = await client.createRoom('Phòng');
  // The playlist makes the room a user of the file, which is what the refusal below rests on.
  await client.request('PATCH', `/api/rooms/${room.id}`, { version: 1, playlist: [used.id] });

  assert.deepEqual(await client.refusal('DELETE', `/api/assets/${used.id}`), [
    409,
    'Remove this audio file from every room before deleting it.',
  ]);
  assert.equal((await client.request('DELETE', `/api/assets/${free.id}`)).status, 200);
  assert.deepEqual(await client.refusal('DELETE', `/api/assets/${free.id}`), [404, 'Audio file not found.']);
  assert.deepEqual(await mediaOf(dataDir), [`${used.id}.wav`]);

  await client.setPassword(room, 'mật khẩu 1');
  // Without its tokens the client can't see into the room that now has a password. The answer
  // changes from 409 to 423, so it no longer tells that a room uses the file.
  client.tokens = {};
  assert.deepEqual(await client.refusal('DELETE', `/api/assets/${used.id}`), [
    423,
    'Open the room to access this audio file.',
  ]);
});
