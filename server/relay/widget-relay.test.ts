/*
 * Checks the widget relay mostly over HTTP, against servers started on folders of their own.
 * Pictures are sent under a key made from their content, pushed states name those keys, and the
 * reply tells which are missing and where the room's pages are; an event stream shows what reaches
 * the pages. Instead of waiting, the tests set file times back or, where `OnAir` is tried without
 * a server, move a clock by hand. The last test builds the relay itself, to put its own function
 * in the place of the picture downloads. Steps within a test build on each other, so their order
 * matters.
 */
import assert from 'node:assert/strict';
import { hash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import type { WidgetPushReply } from '../../common/live/widget-push.ts';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { listen } from '../listener.ts';
import { newFolder, TestClient, TOKEN, testServer } from '../testing/serve.ts';
import { OnAir } from './on-air.ts';
import { createWidgetRelay } from './widget-relay.ts';

const ROUTE = '/api/live/widget/phong';

/**
 * Gives the body alone, without its status, so tests that expect a refusal use `client.request` or
 * `client.refusal` directly.
 */
const push = async (client: TestClient, state: object, route = ROUTE, headers = {}) =>
  (await client.request<WidgetPushReply>('PUT', route, { state }, headers)).body;

/**
 * Only the signature is that of a GIF, which is enough for the type check. Spaces fill it up to
 * `size` bytes: `gif(1)` is "GIF89a1" and 13 spaces. Different contents give different hashes and
 * so different keys.
 */
const gif = (content: string | number, size = 20) => Buffer.from(`GIF89a${content}`.padEnd(size));
/**
 * The relay hashes the body again and compares, so a key fits only the very same bytes. The
 * extension is free, to let a test name a wrong one.
 */
const keyOf = (kind: string, bytes: Uint8Array, extension = 'gif') => `${kind}/${hash('sha256', bytes)}.${extension}`;

/** Answers a function that reads the next state of a room's stream. */
async function watch(t: TestContext, link: string): Promise<() => Promise<Record<string, unknown>>> {
  const { body } = await fetch(`${link}events`, { signal: t.signal });
  assert(body);
  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  // Kept between calls, because one chunk may bring more than one event or only part of one.
  let text = '';
  return async () => {
    // Looks at the text in hand first and reads on only when it holds no whole event. Calls must
    // not overlap, as they share the text and the reader.
    for (; ; text += (await reader.read()).value ?? assert.fail('The stream has ended.')) {
      // The `retry` line comes only before the first event of a stream, so it is optional here.
      const [event, data] = /^(?:retry: 2000\n\n)?event: state\ndata: (.*)\n\n/.exec(text) ?? [];
      if (!event || !data) continue;
      text = text.slice(event.length);
      return JSON.parse(data);
    }
  };
}

test('a pushed state reaches the pages of its room, under a link that outlives the server', async (t) => {
  const first = await testServer(t);
  const { widgetUrl: link, kinds } = await push(first.client, { simulated: true });
  assert.match(link, new RegExp(`^${first.server.url}/w/[\\w-]{24}/phong/$`));
  assert.deepEqual(kinds, ['frame', 'avatar', 'skin']);
  // Opened before the next push, which therefore counts one viewer.
  const next = await watch(t, link);
  assert.partialDeepStrictEqual(await next(), { simulated: true, dancers: [], extras: null });
  assert.equal((await push(first.client, { dancers: ['Lan'] })).viewers, 1);
  // `simulated` is false again although the push didn't mention it: a push replaces the whole
  // state and is not merged into the last one.
  assert.partialDeepStrictEqual(await next(), { simulated: false, dancers: ['Lan'] });

  // Each proxy may add to these lists; the first entry counts, without the spaces around it.
  const proxy = { 'X-Forwarded-Proto': 'https, http', 'X-Forwarded-Host': 'widget.example , proxy' };
  // This room name is also a property of every plain object. It must get a link of its own like
  // any other room.
  const { widgetUrl: other } = await push(first.client, {}, '/api/live/widget/__proto__', proxy);
  assert.match(other, /^https:\/\/widget\.example\/w\/[\w-]{24}\/__proto__\/$/);
  const moved = await fetch(`${link.slice(0, -1)}?view=duel`, { redirect: 'manual' });
  assert.equal(moved.headers.get('Location'), `${new URL(link).pathname}?view=duel`);
  // The first address joins the token of one room to the name of another, which must open neither.
  for (const address of [link.replace('phong', '__proto__'), `${link}overlay.js/x`, `${link}asset/frame`, `${link}x`]) {
    const answer = await fetch(address);
    assert.deepEqual([answer.status, await answer.text()], [404, ''], address);
  }

  await first.server.close();
  // The same data folder keeps the links but not the states, so the room starts with no dancers.
  // The two slashes at the end of `publicUrl` must not show up in the link, which has to equal the
  // one made from the proxy's headers.
  const second = await testServer(t, { dataDir: first.dataDir, publicUrl: 'https://widget.example//' });
  assert.deepEqual((await (await watch(t, link.replace(first.server.url, second.server.url)))()).dancers, []);
  assert.equal((await push(second.client, {}, '/api/live/widget/__proto__')).widgetUrl, other);
  await second.server.close();
});

test('a PC that is not on air takes no other one’s place, and one that is always has its own', () => {
  const clock = { now: 0 };
  const onAir = new OnAir(() => clock.now);
  type Standing = 'collects' | 'pauses' | 'is off air';
  // All steps run on one `OnAir`, so each depends on those before. PC one collects last in minute
  // 0; in minute 29 its pause still keeps two back, and in minute 30 it is exactly 30 minutes old
  // and no longer counts. Near the end one collects in minute 60: when two collects in 62.5, one
  // is silent for 2.5 minutes and stays, so it blocks two once that goes off air. In minute 63 the
  // silence reaches 3 minutes, one is dropped, and two is shown.
  const steps: [minute: number, pc: string | undefined, standing: Standing, isShown: boolean][] = [
    [0, 'one', 'is off air', true],
    [0, 'two', 'pauses', true],
    [0, 'one', 'collects', true],
    [1, 'two', 'pauses', false],
    [1, undefined, 'is off air', false],
    [2, 'one', 'pauses', true],
    [29, 'two', 'is off air', false],
    [29, 'one', 'pauses', true],
    [30, 'two', 'is off air', true],
    // The MC goes on at another PC, and pauses there.
    [31, 'one', 'collects', true],
    [32, 'two', 'collects', true],
    [33, 'two', 'pauses', true],
    [33, 'one', 'pauses', false],
    // Both collect until one ends its session.
    [34, 'two', 'collects', true],
    [34, 'one', 'collects', true],
    [35, 'one', 'is off air', false],
    [36, 'two', 'is off air', true],
    [36, 'one', 'is off air', true],
    [37, undefined, 'collects', true],
    [38, 'one', 'is off air', false],
    // Another PC takes over and ends the live: the first may have lost its line for a moment, or is gone.
    [60, 'one', 'collects', true],
    [62.5, 'two', 'collects', true],
    [62.5, 'two', 'is off air', false],
    [63, 'two', 'collects', true],
    [63, 'two', 'is off air', true],
  ];
  for (const [minute, pc, standing, isShown] of steps) {
    clock.now = minute * 60_000;
    const sender = { pc, isCollecting: standing === 'collects', hasSession: standing !== 'is off air' };
    assert.equal(onAir.admits('phong', sender), isShown, `${pc} ${standing} in minute ${minute}`);
  }
});

test('what is not shown while another PC is on air is answered all the same, and its pictures stay', async (t) => {
  const { client, dataDir } = await testServer(t);
  const pushAs = async (pc: string, state: object) =>
    (await client.request<WidgetPushReply>('PUT', ROUTE, { state, iconUrls: {}, pc, hasSession: false })).body;
  const next = await watch(t, (await pushAs('one', { collecting: true, dancers: ['Lan'] })).widgetUrl);
  assert.deepEqual((await next()).dancers, ['Lan']);

  const face = keyOf('avatar', gif('face'));
  const idle = { dancers: [], avatar: `asset/${face}` };
  assert.deepEqual((await pushAs('two', idle)).missing, [face]);
  await client.request('PUT', `${ROUTE}/asset/${face}`, gif('face'));
  // The times are in seconds, so the file now dates from 1970 and the next sweep would remove it.
  await utimes(join(dataDir, 'widget-assets', 'phong', face), 1, 1);
  // The state of two isn't shown, so nothing in use names the face. It survives because
  // `takeStock` renews what a state names before it sweeps.
  assert.deepEqual((await pushAs('two', idle)).missing, []);
  await pushAs('one', { collecting: true, dancers: ['Lan', 'My'] });
  // The next event is that of one; the empty list of dancers that two pushed twice never came
  // through.
  assert.deepEqual((await next()).dancers, ['Lan', 'My']);
});

test('a push that is not one is refused', async (t) => {
  const { client } = await testServer(t);
  const sample = await readFile(shippedFile('desktop/live/reference-sample.png'));
  // One byte more than an avatar may have. A frame may be larger, so the same bytes get past the
  // size check there and reach the check of the type.
  const large = gif('', 300 * 1024 + 1);
  const asset = (key: string) => `${ROUTE}/asset/${key}`;
  const refusals = [
    [ROUTE, Buffer.from('{'), 400, 'JSON không hợp lệ.'],
    [ROUTE, { state: [] }, 400, 'Thiếu trạng thái widget.'],
    [ROUTE, { state: { text: 'x'.repeat(1024 * 1024) } }, 413, 'Dữ liệu widget quá lớn.'],
    [
      asset(`${keyOf('frame', large)}/x`),
      large,
      400,
      'Tên ảnh không hợp lệ (frame|avatar|skin/<sha256>.png|gif|webp).',
    ],
    [asset(keyOf('skin', sample, 'png')), sample, 403, 'Ảnh tham khảo không được đưa lên máy chủ.'],
    [asset(keyOf('avatar', large)), large, 413, 'Ảnh quá lớn (tối đa 300 KiB).'],
    [asset(keyOf('frame', large)), gif(1), 400, 'Nội dung ảnh không khớp mã băm trong tên.'],
    [asset(keyOf('frame', large, 'webp')), large, 415, 'Ảnh không phải WEBP như đuôi tệp.'],
  ] as const;
  for (const [route, body, ...refusal] of refusals) assert.deepEqual(await client.refusal('PUT', route, body), refusal);
  assert.deepEqual(await client.refusal('GET', ROUTE), [405, 'Method not allowed.']);
  for (const route of [ROUTE, asset(keyOf('frame', large))]) {
    // These bytes are no JSON either, but the key is checked first: 401, not 400.
    assert.equal((await client.request('PUT', route, large, { Authorization: 'Bearer x' })).status, 401);
  }
});

test('a picture without end is refused and cut off; one that breaks off is no failure of the server', async (t) => {
  const log = t.mock.method(console, 'error', () => {});
  const { server, dataDir } = await testServer(t);
  // A raw socket can announce one length and send another, here just six bytes.
  const begin = (length: number) => {
    const socket = connect(Number(new URL(server.url).port), '127.0.0.1').on('error', () => {});
    const headers = `Host: server\r\nAuthorization: Bearer ${TOKEN}\r\nContent-Length: ${length}`;
    socket.write(`PUT ${ROUTE}/asset/${keyOf('avatar', gif(1))} HTTP/1.1\r\n${headers}\r\n\r\nGIF89a`);
    return socket;
  };

  const endless = begin(2 ** 40);
  // The announced length alone is over the limit, so the refusal comes before the body does.
  assert.match(String(await once(endless, 'data')), /^HTTP\/1.1 413 /);
  let sentMiB = 0;
  // The relay cuts off after four times 300 KiB, which the second MiB passes. Buffers on the way
  // may swallow more, hence the generous bound of 100.
  for (; !endless.destroyed && sentMiB < 100; sentMiB++) {
    await new Promise((resolve) => endless.write(Buffer.alloc(1024 * 1024), resolve));
  }
  endless.destroy();
  assert.ok(sentMiB < 100, 'it was read on and on');

  // Set up before the request is sent, or the event could be missed.
  const arrived = once(server.server, 'request');
  const broken = begin(20);
  const [, response] = await arrived;
  broken.destroy();
  await once(response, 'close');
  await server.close();
  assert.deepEqual([log.mock.callCount(), existsSync(join(dataDir, 'widget-assets'))], [0, false]);
});

test('a room keeps 96 pictures of cards and people, and loses those that it has not named for ten minutes', async (t) => {
  const { client, dataDir } = await testServer(t);
  const folder = join(dataDir, 'widget-assets', 'phong');
  const put = async (kind: string, bytes: Buffer) =>
    (await client.request('PUT', `${ROUTE}/asset/${keyOf(kind, bytes)}`, bytes)).status;
  // With the face these make 96, the number of places for cards and people (24 * 3 + 24).
  const keys = Array.from({ length: 95 }, (_, index) => keyOf('frame', gif(index)));
  const naming = (named: string[]) => ({ anywhere: named.map((key) => `asset/${key}?v=1`) });
  await mkdir(join(folder, 'frame'), { recursive: true });
  for (const [index, key] of keys.entries()) {
    await writeFile(join(folder, key), gif(index));
    // As old as this, a picture stays only while the state names it.
    await utimes(join(folder, key), 1, 1);
  }

  const face = keyOf('avatar', gif('face'));
  const { missing, widgetUrl } = await push(client, naming([...keys, face]));
  assert.deepEqual(missing, [face]);
  assert.equal(await put('avatar', gif('face')), 200);
  // Every place is taken by a named picture, so nothing can be cleared for another frame. Skins
  // are counted apart.
  assert.deepEqual([await put('frame', gif(96)), await put('skin', gif(96))], [409, 200]);
  const answer = await fetch(`${widgetUrl}asset/${face}`);
  assert.deepEqual([answer.headers.get('Content-Type'), await answer.text()], ['image/gif', `${gif('face')}`]);

  // Sent again, a picture is as good as new.
  assert.equal(await put('frame', gif(1)), 200);
  await push(client, naming(keys.slice(0, 1)));
  // The push before named only the first key and swept the rest. The second picture had just been
  // renewed and the face was new, so both stayed; the other 93 were too old.
  assert.deepEqual((await push(client, naming([...keys, face]))).missing, keys.slice(2));
  assert.equal(await put('frame', gif(96)), 200);

  const sample = await readFile(shippedFile('desktop/live/reference-sample.png'));
  // Written straight into the folder, since `put` would refuse it; `send` must refuse it as well.
  await writeFile(join(folder, keyOf('frame', sample, 'png')), sample);
  assert.equal((await fetch(`${widgetUrl}asset/${keyOf('frame', sample, 'png')}`)).status, 404);
});

test('a Solo pack goes at once when the room has changed to another and there is no place for both', async (t) => {
  const { client } = await testServer(t);
  const put = async (pack: string, index: number) => {
    const bytes = gif(`${pack}${index}`);
    const { status } = await client.request('PUT', `${ROUTE}/asset/${keyOf('skin', bytes)}`, bytes);
    return status === 200 ? `asset/${keyOf('skin', bytes)}` : status;
  };
  const first = [];
  for (let index = 0; index < 45; index++) first.push(await put('a', index));
  await push(client, { first });
  const second = [];
  for (let index = 0; index < 80; index++) {
    second.push(await put('b', index));
    // From here on the state names the second pack, so the 45 pictures of the first are outdated
    // though still fresh. With 35 of the second the 80 places are full, and the next one clears
    // the first pack away. Pictures of the second that no state has named yet are left alone,
    // being neither outdated nor old.
    if (index === 0) await push(client, { second });
  }
  assert.deepEqual((await push(client, { second })).missing, []);
  // None of these has been named by a state that no longer does.
  assert.equal(await put('c', 0), 409);
});

test('links that can’t be read are set aside, and one that can’t be written is not given out', async (t) => {
  t.mock.method(console, 'error', () => {});
  const dataDir = await newFolder();
  const path = join(dataDir, 'widget-tokens.json');
  await writeFile(path, '{"phong": "half of it');
  const { client } = await testServer(t, { dataDir });
  await push(client, {});
  const [aside = ''] = (await readdir(dataDir)).filter((name) => name.endsWith('.hong'));
  assert.equal(await readFile(join(dataDir, aside), 'utf8'), '{"phong": "half of it');

  // A folder in the place of the temporary file makes the writing fail. A link that was given out
  // all the same would be lost with the next start.
  await mkdir(`${path}.tmp`);
  assert.equal((await client.request('PUT', '/api/live/widget/hai', { state: {} })).status, 400);
  await rm(`${path}.tmp`, { recursive: true });
  const { widgetUrl } = await push(client, {}, '/api/live/widget/hai');
  assert.ok(widgetUrl.includes(`/w/${JSON.parse(await readFile(path, 'utf8')).hai}/`));
});

test('gifts get their pictures from TikTok alone, a few at a time, however many are stored', async (t) => {
  const dataDir = await newFolder();
  const ids = Array.from({ length: 520 }, (_, index) => String(index));
  await mkdir(join(dataDir, 'widget-icons'));
  await Promise.all(ids.slice(0, 500).map((id) => writeFile(join(dataDir, 'widget-icons', `${id}.png`), id)));
  const asked: string[] = [];
  // Holds every download open, so that the number running at once can be counted.
  const tiktok = Promise.withResolvers<void>();
  const relay = await createWidgetRelay({
    dataDir,
    publicUrl: undefined,
    async fetchImage(address) {
      asked.push(address);
      await tiktok.promise;
      return new Response(address, { headers: { 'Content-Type': 'image/webp' } });
    },
  });
  const server = await listen(
    (request, response) => relay.handle({ request, response, url: new URL(`http://server${request.url}`) }, TOKEN),
    '127.0.0.1',
    0,
  );
  t.after(async () => {
    relay.close();
    await server.stop();
    await rm(dataDir, { recursive: true });
  });

  // Besides the 520 good ones: an address without TLS, a host that only begins with the right
  // name, and an id that would lead out of the icon folder.
  const iconUrls = {
    ...Object.fromEntries(ids.map((id) => [id, `https://p16.tiktokcdn.com/${id}`])),
    plain: 'http://p16.tiktokcdn.com/plain',
    elsewhere: 'https://tiktokcdn.com.evil.example/',
    '../up': 'https://p16.tiktokcdn.com/up',
  };
  const { body } = await new TestClient(server).request<WidgetPushReply>('PUT', ROUTE, { state: {}, iconUrls });
  // Twenty are wanted, but only six may run at a time.
  assert.equal(asked.length, 6);
  // A page that asks early isn't left without it.
  const early = fetch(`${body.widgetUrl}icon/519`);
  while (asked.length < 7) await wait(5);
  tiktok.resolve();
  assert.equal(await (await early).text(), 'https://p16.tiktokcdn.com/519');
  for (const id of ids.slice(499)) assert.equal((await fetch(`${body.widgetUrl}icon/${id}`)).status, 200);
  // 520 less the 500 stored: nothing was fetched twice, not even the one asked for early, and the
  // three bad entries were never tried.
  assert.equal(asked.length, 20);
});
