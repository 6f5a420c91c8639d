/*
 * Runs the gift source against real WebSocket servers on the local machine, while a test clock
 * decides when waits and pings fall due. `setUp` queues the status reports, and the tests take
 * them one by one in order, so an unexpected extra report makes the next comparison fail. Time
 * moves only through `timers.pass`, whereas network events are awaited for real. Covered are the
 * address, the reading of messages, the retries, refusals, a change of key, dead links and
 * stopping.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { type TestContext, test } from 'node:test';
import { inspect } from 'node:util';
import { type ServerOptions, type WebSocket, WebSocketServer } from 'ws';
import { TestTimers } from '../testing/timers.ts';
import { buildUrl, EulerGiftSource, normalizeUniqueId, retryDelay } from './euler-source.ts';
import type { GiftSourceStatus } from './live-source.ts';

const KEY = 'secret-key';

/** A source before a stand-in server; `next` answers the statuses one by one, `accept` the server's side of a link. */
async function setUp(t: TestContext, options: ServerOptions = {}) {
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, ...options });
  await once(server, 'listening');
  const timers = new TestTimers();
  const baseUrl = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const source = new EulerGiftSource({ uniqueId: '@mia.live', apiKey: KEY, baseUrl, timers });
  // Closing a `WebSocketServer` doesn't end the links that are still open, so they are cut first.
  t.after(() => {
    source.stop();
    for (const client of server.clients) client.terminate();
    server.close();
  });

  const links: WebSocket[] = [];
  const addresses: (string | undefined)[] = [];
  const statuses: GiftSourceStatus[] = [];
  server.on('connection', (link, request) => {
    links.push(link);
    addresses.push(request.url);
  });
  // Registered before `next` ever waits, so a report is already in the queue when that wait ends.
  source.on('status', (status) => statuses.push(status));
  const next = async () => {
    while (statuses.length === 0) await once(source, 'status');
    return statuses.shift();
  };
  // Takes exactly two reports from the queue. The two ends of a link may notice its opening in
  // either order, hence the loop.
  const accept = async () => {
    assert.equal((await next())?.state, 'connecting');
    assert.deepEqual(await next(), { state: 'connected' });
    while (links.length === 0) await once(server, 'connection');
    return links.shift()!;
  };
  return { source, server, timers, addresses, next, accept };
}

test('accounts and keys are checked before anything is asked for', () => {
  assert.equal(normalizeUniqueId(' @mia_live.88 '), 'mia_live.88');
  // Too short, too long, a forbidden character, a second @ after the one that is dropped, and
  // values that are no text: turned into text, `null` and 12 would look like names.
  for (const bad of ['a', 'a'.repeat(41), 'mia-live', '@@mia', null, 12]) {
    assert.throws(() => normalizeUniqueId(bad), { message: 'Tên tài khoản TikTok không hợp lệ.' });
  }
  // Both values are bad here; the missing key is reported first.
  assert.throws(() => buildUrl({ uniqueId: '?', apiKey: ' ' }), { message: 'Thiếu khóa Euler Stream.' });
  // `new URL` alone would take the last two: it trims outer blanks and gives an empty `hash` for a
  // bare `#`.
  for (const baseUrl of ['relay', 'ftp://relay', 'wss://re lay', 'wss://relay ', 'wss://relay#']) {
    const start = () => new EulerGiftSource({ uniqueId: 'mia', apiKey: KEY, baseUrl }).start();
    assert.throws(start, { message: 'Địa chỉ Euler Stream không hợp lệ.' });
  }
  // The key is trimmed and encoded, as a plain `&` would begin another parameter.
  assert.equal(
    buildUrl({ uniqueId: '@mia', apiKey: ' a&b ', baseUrl: 'wss://relay' }),
    'wss://relay?uniqueId=mia&apiKey=a%26b&features.bundleEvents=true&features.schemaVersion=v2',
  );
});

test('a bundle is delivered in order, and a frame that can not be read is only warned of', async (t) => {
  const { source, timers, addresses, next, accept } = await setUp(t);
  const heard: unknown[] = [];
  source.on('message', ({ type }, receivedAt) => heard.push([type, receivedAt]));
  source.on('gift', (data) => heard.push(data));
  source.start();
  // A second start must not open a second link: its `connecting` would turn up where the warning
  // is expected.
  source.start();
  const link = await accept();
  assert.match(addresses[0] ?? '', /^\/\?uniqueId=mia\.live&apiKey=secret-key&/);

  // The byte 0xff can't occur in UTF-8, yet this goes out as a text frame. The link has to survive
  // it, since the next messages use the same one.
  link.send(Buffer.from([0x7b, 0xff]), { binary: false });
  assert.deepEqual(await next(), { state: 'warning', reason: 'Nhận dữ liệu không đọc được từ Euler Stream.' });
  // A buffer is sent as a binary frame. Its `messages` is no list, so the object counts as one
  // message itself.
  link.send(Buffer.from(JSON.stringify({ type: 'roomInfo', messages: 'none' })));
  const gift = { type: 'WebcastGiftMessage', data: { giftId: 5655 } };
  // Of the four entries, `null` and the one without a type are dropped. The gift is heard twice,
  // first as a message and then as a gift, which makes four with `roomInfo`.
  link.send(JSON.stringify({ messages: [gift, null, { data: 1 }, { type: 'WebcastChatMessage' }] }));
  while (heard.length < 4) await once(source, 'message');
  const at = timers.now();
  assert.deepEqual(heard, [['roomInfo', at], ['WebcastGiftMessage', at], { giftId: 5655 }, ['WebcastChatMessage', at]]);
  // Printing the source must not reveal the key, even with hidden properties shown.
  assert.doesNotMatch(inspect(source, { depth: 9, showHidden: true }), new RegExp(KEY));
});

test('lost links are opened again, later after each failure, until the service refuses for good', async (t) => {
  const { source, server, timers, next, accept } = await setUp(t);
  source.start();
  // A close without a code reaches the client as 1005, and is reported like a lost network.
  (await accept()).close();
  assert.deepEqual(await next(), {
    state: 'disconnected',
    code: 1006,
    reason: 'Mất kết nối mạng.',
    retryInMs: 1000,
  });
  timers.pass(1000);
  const link = await accept();
  link.close(4999);
  // The link did open, but it delivered nothing, so the failures add up and the wait doubles.
  assert.deepEqual(await next(), { state: 'disconnected', code: 4999, reason: 'Mã đóng 4999.', retryInMs: 2000 });

  timers.pass(2000);
  assert.deepEqual(await next(), { state: 'connecting', attempt: 2 });
  assert.deepEqual(await next(), { state: 'connected' });
  const [third] = server.clients;
  // One delivered message is enough to begin the count anew: the wait is 0 and the next attempt is
  // number 1.
  third?.send('{"type":"WebcastChatMessage"}');
  third?.close(4555);
  assert.deepEqual(await next(), {
    state: 'disconnected',
    code: 4555,
    reason: 'Kết nối đạt giới hạn 8 giờ.',
    retryInMs: 0,
  });
  timers.pass(0);
  assert.deepEqual(await next(), { state: 'connecting', attempt: 1 });
  assert.deepEqual(await next(), { state: 'connected' });
  for (const client of server.clients) client.close(4401);
  assert.deepEqual(await next(), {
    state: 'stopped',
    code: 4401,
    reason: 'Khóa Euler Stream không hợp lệ.',
    terminal: true,
  });
  // After a refusal for good no retry may be pending.
  assert.deepEqual(timers.waits, []);

  const waits = [0, 1, 2, 3, 4, 5, 6].map((attempt) => retryDelay(1006, attempt) / 1000);
  // Doubles from 1 s; the sixth value would be 32 and is cut to 30.
  assert.deepEqual(waits, [1, 2, 4, 8, 16, 30, 30]);
  // These codes begin with a longer wait, even at the first attempt.
  assert.deepEqual(
    [4404, 4005, 4429].map((code) => retryDelay(code, 0)),
    [30_000, 30_000, 60_000],
  );
});

test('a service that ends every link at once is not called without a pause', async (t) => {
  const { source, timers, next, accept } = await setUp(t);
  source.start();
  const waits: unknown[] = [];
  for (let attempt = 0; attempt < 4; attempt++) {
    const link = await accept();
    // These two types alone don't prove that the link works, so the waits grow from 0 to 2000 and
    // 4000. The fourth link lasts until its ping and brings the wait back to 0.
    link.send('{"messages":[{"type":"workerInfo"},{"type":"roomInfo"}]}');
    if (attempt === 3) {
      // A live in which nobody says anything.
      timers.pass(30_000);
      await once(link, 'ping');
    }
    link.close(4555);
    const status = await next();
    assert(status?.state === 'disconnected');
    waits.push(status.retryInMs);
    timers.pass(status.retryInMs);
  }
  assert.deepEqual(waits, [0, 2000, 4000, 0]);
});

test('a refusal by HTTP status reads like the close code of its number', async (t) => {
  // Used up one per attempt; once the list is empty, `undefined` lets the link open.
  const refusals: (number | undefined)[] = [429, 404, 503, 401];
  const { source, timers, next, accept } = await setUp(t, {
    verifyClient: (_info, answer) => {
      const refusal = refusals.shift();
      answer(refusal === undefined, refusal);
    },
  });
  source.start();
  const told: unknown[] = [];
  for (let state = ''; state !== 'stopped'; ) {
    assert.equal((await next())?.state, 'connecting');
    const status = await next();
    assert(status?.state === 'disconnected' || status?.state === 'stopped');
    state = status.state;
    told.push(status.code);
    if (status.state === 'disconnected') timers.pass(status.retryInMs);
  }
  // 429, 404 and 401 become 4000 plus their last digits, while 503 reads as a lost network. The
  // 401 ends the source because no link had opened before.
  assert.deepEqual(told, [4429, 4404, 1006, 4401]);

  // What the service has taken once it refuses only in passing.
  source.start();
  (await accept()).close();
  // Added after the link has opened, so both meet the attempts to regain it.
  refusals.push(401, 403);
  for (const [code, retryInMs] of [
    [1006, 1000],
    [4401, 2000],
    [4403, 4000],
  ]) {
    const status = await next();
    assert(status?.state === 'disconnected');
    assert.deepEqual([status.code, status.retryInMs], [code, retryInMs]);
    timers.pass(status.retryInMs);
    // After the last refusal the report is left in the queue, for `accept` below takes it.
    if (code !== 4403) assert.equal((await next())?.state, 'connecting');
  }
  await accept();
});

test('a new key is tried at once where there is no link, and keeps an open one', async (t) => {
  const keys: (string | null)[] = [];
  let taken = KEY;
  const { source, server, timers, next, accept } = await setUp(t, {
    verifyClient({ req }, answer) {
      // `slice(2)` cuts off the `/?` before the parameters.
      const key = new URLSearchParams(req.url?.slice(2)).get('apiKey');
      keys.push(key);
      answer(key === taken, 401);
    },
  });
  source.start();
  const link = await accept();
  taken = 'second';
  source.setKey('second');
  assert.equal(link.readyState, link.OPEN);
  link.close();
  const lost = await next();
  assert(lost?.state === 'disconnected');
  timers.pass(lost.retryInMs);
  (await accept()).terminate();

  // One that is refused in mid-live doesn't end it: it may be the right one.
  assert.equal((await next())?.state, 'disconnected');
  // Set during the wait for a retry: the attempt follows although no time passes.
  source.setKey('wrong');
  assert.equal((await next())?.state, 'connecting');
  assert.partialDeepStrictEqual(await next(), { state: 'disconnected', code: 4401 });
  source.setKey('second');
  await accept();
  // One attempt for each key in turn, and a single link left open.
  assert.deepEqual([keys, server.clients.size], [[KEY, 'second', 'wrong', 'second'], 1]);
});

test('a link that does not open or no longer answers is given up', async (t) => {
  const { source, timers, next, accept } = await setUp(t);
  const lost = { state: 'disconnected', code: 1006, reason: 'Mất kết nối mạng.', retryInMs: 1000 };
  source.start();
  const link = await accept();
  timers.pass(30_000);
  await once(link, 'ping');
  // The server's side stops reading, so later pings stay unanswered.
  link.pause();
  // The answer to the first ping may have been read; the second one gets none.
  timers.pass(30_000);
  // If the first ping was answered, only this further step finds the second one without an answer.
  if (timers.waits.length > 0) timers.pass(30_000);
  assert.deepEqual(await next(), lost);

  // Plain TCP: it takes the connection but never answers the WebSocket handshake.
  const silent = createServer().listen(0, '127.0.0.1');
  t.after(() => silent.close());
  await once(silent, 'listening');
  const baseUrl = `ws://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  const waiting = new EulerGiftSource({ uniqueId: 'mia', apiKey: KEY, baseUrl, timers });
  waiting.start();
  timers.pass(30_000);
  // `connecting` was reported during `start`, before this listener, so the first report heard is
  // the loss.
  const [status] = await once(waiting, 'status');
  waiting.stop();
  assert.deepEqual(status, lost);
});

test('a link that delivers messages stays, though it answers no ping', async (t) => {
  const { source, timers, accept } = await setUp(t, { autoPong: false });
  source.start();
  const link = await accept();
  const closed = once(link, 'close').then(() => 'closed');
  for (let round = 0; round < 3; round++) {
    timers.pass(30_000);
    // Racing against the close makes a dropped link fail at once instead of waiting for a ping
    // that won't come.
    assert.equal(await Promise.race([once(link, 'ping').then(() => 'ping'), closed]), 'ping');
    // Stands in for the missing pong: without it the next step would give the link up.
    link.send('{"type":"WebcastChatMessage"}');
    await once(source, 'message');
  }
});

test('stopping ends a link, an attempt and a wait, each with one report', async (t) => {
  const { source, timers, next, accept } = await setUp(t);
  const stopped = { state: 'stopped', code: 1000, reason: 'Đã đóng kết nối.', terminal: true };
  // Nothing is running, so this must report nothing; `accept` below would trip over it.
  source.stop();

  source.start();
  const link = await accept();
  let late = 0;
  source.on('message', () => late++);
  link.send('{"type":"late"}');
  // Follows the send without a pause, so the message can arrive only after the stop and must not
  // be passed on.
  source.stop();
  assert.deepEqual(await next(), stopped);
  assert.equal(late, 0);

  source.start();
  assert.equal((await next())?.state, 'connecting');
  source.stop();
  assert.deepEqual(await next(), stopped);

  source.start();
  (await accept()).terminate();
  assert.equal((await next())?.state, 'disconnected');
  source.stop();
  assert.deepEqual(await next(), stopped);
  // The retry that was pending is cancelled as well.
  assert.deepEqual(timers.waits, []);

  // The close of a link that was replaced meanwhile is nobody's business.
  source.start();
  await accept();
  source.stop();
  source.start();
  // Fails if the first link's end is reported ahead of the new `connecting`.
  await accept();
  source.stop();
  assert.deepEqual(await next(), stopped);
});
