/*
 * Tests OverlayServer over real HTTP on loopback addresses, and EventStream alone against a stream
 * that stalls. Most tests get their server from startWidgets, whose content source is a plain
 * event emitter: a test changes live.score, emits an event and reads what the open streams receive
 * through eventsOf. Pushes come later than the emit that causes them, so the tests wait for an
 * event or a logged error before they change the score again. The hooks registered with t.after
 * close the servers.
 */
import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Writable } from 'node:stream';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { EventStream } from '../../../common/node/widgets/event-stream.ts';
import type { LiveServiceEvents } from '../config/live-core.ts';
import { OverlayServer } from './overlay-server.ts';

const HASH = 'ab'.repeat(32);
/**
 * The bytes count from 0 to 250 and start again, so byte 900 holds 147, and a range cut one byte
 * off fails the comparison.
 */
const CLIP = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 251));

/** A widget server on a free port, with widget files and states of the test's own. */
async function startWidgets(t: TestContext) {
  const dir = mkdtempSync(join(tmpdir(), 'widgets-'));
  const picture = join(dir, 'hoa.jpg');
  writeFileSync(picture, 'picture');
  writeFileSync(join(dir, 'overlay.html'), '<head></head><body></body>');
  writeFileSync(join(dir, 'overlay.js'), 'script');
  writeFileSync(join(dir, 'fx-khoi.webm'), CLIP);
  const live = Object.assign(new EventEmitter<LiveServiceEvents>(), {
    score: 0,
    widgets: {
      // The score is read when the state is made, not when a change is emitted. A negative score
      // stands for a state that fails.
      overlayState(roomId: string) {
        if (live.score < 0) throw new Error('a state that cannot be made');
        return { roomId, score: live.score };
      },
    },
    skins: { file: () => null },
    icons: { iconFile: (giftId: string) => (giftId === 'hoa' ? picture : null) },
    avatars: { avatarInfo: (kind: string) => (kind === 'd' ? { path: picture, sha256: HASH } : null) },
  });
  const server = new OverlayServer({ live, token: 'khoa', dir });
  const port = await server.listen(0);
  t.after(async () => {
    await server.close();
    rmSync(dir, { recursive: true });
  });
  // With redirects left alone, a test sees the 302 itself. Another host reaches a lane on the same
  // port.
  const ask = (path: string, options: RequestInit = {}, host = '127.0.0.1') =>
    fetch(`http://${host}:${port}${path}`, { redirect: 'manual', ...options });
  return { server, port, live, ask };
}

/** Reads an event stream event by event. */
async function* eventsOf({ body }: Response): AsyncGenerator<string, undefined> {
  let text = '';
  for await (const chunk of body ?? []) {
    text += Buffer.from(chunk).toString();
    const events = text.split('\n\n');
    // The last piece may be half an event, so it waits for the next chunk: "a\n\nb" yields "a" and
    // keeps "b". After a complete event the piece is empty.
    text = events.pop() ?? '';
    yield* events;
  }
}

test('serves the widget files and pictures, and nothing without the token', async (t) => {
  const { ask, port } = await startWidgets(t);
  const room = '/w/khoa/phong';
  const year = 'max-age=31536000, immutable';
  // A picture is kept for a year only when v equals the first 12 characters of its hash; with 11
  // it is still sent, but not stored. A slash after a file name does no harm, while a further
  // segment gives 404. The 500 belongs to overlay.css, which startWidgets doesn't write.
  for (const [path, status, type, caching] of [
    [`${room}/`, 200, 'text/html; charset=utf-8', 'no-store'],
    [`${room}/overlay.js/`, 200, 'text/javascript; charset=utf-8', 'no-store'],
    [`${room}/overlay.css`, 500, null, 'no-store'],
    [`${room}/icon/hoa`, 200, 'image/jpeg', 'max-age=86400'],
    [`${room}/avatar/d/lan?v=${HASH.slice(0, 12)}`, 200, 'image/png', year],
    [`${room}/avatar/d/lan?v=${HASH.slice(0, 11)}`, 200, 'image/png', 'no-store'],
    [`${room}/avatar/x/lan`, 404, null, 'no-store'],
    [`${room}/skin/bo/manifest.json`, 404, null, 'no-store'],
    [`${room}/icon/sao`, 404, null, 'no-store'],
    [`${room}/overlay.js/x`, 404, null, 'no-store'],
    [`${room}/overlay.ts`, 404, null, 'no-store'],
    ['/w/khoA/phong/', 404, null, 'no-store'],
    ['/w/khoa-dai/phong/', 404, null, 'no-store'],
    [`/w/khoa/${'p'.repeat(77)}/`, 404, null, 'no-store'],
    ['/w/khoa/pho.ng/', 404, null, 'no-store'],
  ] as const) {
    const { status: given, headers } = await ask(path);
    assert.deepEqual([given, headers.get('content-type'), headers.get('cache-control')], [status, type, caching], path);
    assert.equal(headers.get('x-content-type-options'), 'nosniff');
  }
  for (const method of ['POST', 'HEAD']) assert.equal((await ask(`${room}/`, { method })).status, 404);

  // Without the slash at its end, a browser would resolve the page's relative addresses one folder
  // too high. The query has to survive the redirect, for it chooses the view.
  const short = await ask(`${room}?view=duel`);
  assert.deepEqual([short.status, short.headers.get('location')], [302, `${room}/?view=duel`]);

  const page = await ask(`${room}/`);
  const lanes =
    /<meta name="tolvrin-lanes" content="([^"]+)">\n<\/head>/.exec(await page.text())?.[1]?.split(',') ?? [];
  assert.equal(lanes[0], '127.0.0.2');
  // The page's policy must name the same lanes as its meta tag, or the browser would block the
  // event streams it opens there.
  const origins = lanes.map((lane) => `http://${lane}:${port}`).join(' ');
  assert(page.headers.get('content-security-policy')?.includes(`; connect-src 'self' ${origins}; `));
});

test('serves a clip whole or in one range', async (t) => {
  const { ask } = await startWidgets(t);
  // An end past the file is cut to byte 999, and "-100" means the last 100 bytes. Two ranges at
  // once get the whole file. For 416 the end of -1 makes subarray(0, 0), an empty body.
  for (const [range, status, start, end] of [
    ['', 200, 0, 999],
    ['bytes=0-99', 206, 0, 99],
    ['bytes=-100', 206, 900, 999],
    ['bytes=900-5000', 206, 900, 999],
    ['bytes=0-9,20-29', 200, 0, 999],
    ['bytes=1000-', 416, 0, -1],
    ['bytes=-0', 416, 0, -1],
  ] as const) {
    const answer = await ask('/w/khoa/phong/fx-khoi.webm', { headers: range ? { Range: range } : {} });
    assert.equal(answer.status, status, range);
    assert.deepEqual(Buffer.from(await answer.arrayBuffer()), CLIP.subarray(start, end + 1), range);
    const part = { 200: null, 206: `bytes ${start}-${end}/1000`, 416: 'bytes */1000' }[status];
    assert.equal(answer.headers.get('content-range'), part, range);
  }
});

test('pushes a burst of changes as one state, to every page of the room', async (t) => {
  const { ask, live, server } = await startWidgets(t);
  const path = '/w/khoa/phong/events';
  // The app's name in the User-Agent marks this page as a preview, so only the second stream
  // counts as a source.
  const preview = await ask(path, { headers: { 'User-Agent': 'Mozilla/5.0 Tolvrin/1.13.5 Chrome/130.0' } });
  const leaving = new AbortController();
  const source = await ask(path, { signal: leaving.signal });
  assert.equal(server.sources('phong'), 1);
  const streams = [eventsOf(preview), eventsOf(source)];
  for (const stream of streams) {
    const first = [await stream.next(), await stream.next(), await stream.next()].map(({ value }) => value);
    assert.match(
      first.join('|'),
      /^retry: 2000\|event: build\ndata: [0-9a-f]{16}\|event: state\ndata: \{"roomId":"phong","score":0\}$/,
    );
  }

  // The last emit happens at score 4, and the loop then raises it to 5. Receiving 5 as the very
  // next event shows that the four changes were merged and the state was made after the loop.
  for (live.score = 1; live.score < 5; live.score++) live.emit('changed', { roomId: 'phong' });
  for (const stream of streams) assert.match((await stream.next()).value ?? '', /"score":5/);

  live.score = -1;
  live.emit('changed', { roomId: 'phong' });
  const complaints = t.mock.method(console, 'error', () => {}).mock;
  // The failed state must have been tried before the score is valid again, or the error would
  // never occur. Both streams have to outlive it and receive the 6.
  while (complaints.callCount() === 0) await wait(5);
  live.score = 6;
  live.emit('status', {
    hasKey: false,
    roomId: null,
    account: null,
    state: 'idle',
    sync: { state: 'off', pending: 0 },
    testRun: null,
  });
  for (const stream of streams) assert.match((await stream.next()).value ?? '', /"score":6/);

  leaving.abort();
  // The preview is still open here, so the count reaches 0 only because previews aren't counted.
  while (server.sources('phong') > 0) await wait(5);
});

test('a lane opens event streams alone, and only for our own page', async (t) => {
  const { ask, port } = await startWidgets(t);
  const lane = (path: string, headers = {}) => ask(`/w/khoa/phong/${path}`, { headers }, '127.0.0.3');
  // Even "events/" is refused, since a lane accepts no segment after the file name, not even an
  // empty one.
  for (const path of ['', 'events/', 'icon/hoa']) assert.equal((await lane(path)).status, 404, path);
  // A foreign origin gets its 200 too, but without the allowing header a browser keeps the answer
  // from the page's script.
  for (const [origin, allowed] of [
    [`http://localhost:${port}`, `http://localhost:${port}`],
    ['http://example.com', null],
  ] as const) {
    const { status, headers } = await lane('events', { Origin: origin });
    assert.deepEqual([status, headers.get('access-control-allow-origin')], [200, allowed]);
  }
});

test('a page that does not read costs one state, and gets the newest when it reads again', async () => {
  const written: string[] = [];
  let drain = () => {};
  const response = new Writable({
    highWaterMark: 1,
    // done is held back instead of called, so the first write stays unfinished, as with a page
    // that doesn't read.
    write(chunk, _encoding, done) {
      written.push(String(chunk));
      drain = done;
    },
  });
  const stream = new EventStream(response, 'build');
  for (let state = 1; state <= 100; state++) stream.sendState(Buffer.from(`state ${state}`));
  stream.ping();
  // writableLength includes the chunk being written. If it equals what write has received, nothing
  // else of the 100 states or the ping is queued in the response.
  assert.equal(response.writableLength, written.join('').length);
  // The listener is attached before drain() finishes the write, so the event can't be missed.
  const drained = once(response, 'drain');
  drain();
  await drained;
  assert.equal(written.at(-1), 'state 100');
});

test('takes the next free port', async (t) => {
  const taken = createServer().listen(0, '127.0.0.1');
  t.after(() => taken.close());
  await once(taken, 'listening');
  const address = taken.address();
  const port = typeof address === 'object' && address ? address.port : 0;
  const live = Object.assign(new EventEmitter<LiveServiceEvents>(), {
    widgets: { overlayState: () => ({}) },
    skins: { file: () => null },
    icons: { iconFile: () => null },
    avatars: { avatarInfo: () => null },
  });
  const server = new OverlayServer({ live, token: 'khoa' });
  t.after(() => server.close());
  // One attempt covers just the taken port. The failure leaves the server without a port, so
  // urlFor answers null, and the same server can listen again afterwards.
  await assert.rejects(server.listen(port, 1), { message: 'Không tìm được cổng trống cho widget OBS.' });
  assert.equal(server.urlFor('phong'), null);
  assert((await server.listen(port, 100)) > port);

  // As Windows answers for a block that it has reserved.
  const { listen } = Server.prototype;
  // Ports below 17,350 fail. From 17171 the first 20 attempts end at 17190, the next tries 17271,
  // and the one after it 17371, which succeeds. That call binds to port 0, so the test doesn't
  // depend on 17371 being free. The error comes in a microtask because bind starts to listen for
  // events only after listen has returned.
  t.mock.method(Server.prototype, 'listen', function (this: Server, wanted: number, host: string) {
    if (wanted >= 17_350) return listen.call(this, { port: 0, host });
    queueMicrotask(() => this.emit('error', Object.assign(new Error('listen EACCES'), { code: 'EACCES' })));
    return this;
  });
  const beyond = new OverlayServer({ live, token: 'khoa' });
  t.after(() => beyond.close());
  await beyond.listen();
  assert(beyond.urlFor('phong'));
});
