/*
 * Runs the uplink against a real HTTP and socket server on this machine, while its waits count on
 * a clock that the tests move by hand. `openUplink` joins the two, and the tests compare what the
 * server noted with what the uplink answers. `timers.pass` runs due waits at once, but frames and
 * closes take real time, so `until` has to come before a step that relies on them. The last test
 * only reads credentials.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { startCloud } from '../../testing/stand-in-cloud.ts';
import { TestTimers } from '../../testing/timers.ts';
import { until } from '../../testing/until.ts';
import { type CloudWidgetCredential, readCloudCredentials } from './cloud-credentials.ts';
import { CloudUplink } from './cloud-uplink.ts';

const LOST = 'Mất kết nối máy chủ widget đám mây.';
const [HELD, NEW] = ['a', 'b'].map((digit) => `${digit.repeat(64)}.png`) as [string, string];

async function openUplink(t: TestContext) {
  const cloud = await startCloud(t);
  const timers = new TestTimers();
  // Held in an object so that a test can swap or remove the credential later: `auth` reads it
  // afresh at each call.
  const given = { credential: { bearer: 'bi-mat', nonce: 'n1', roomKey: 'phòng 1' } as CloudWidgetCredential | null };
  const ready: string[] = [];
  const lost: string[] = [];
  const uplink = new CloudUplink({
    base: cloud.url,
    auth: () => given.credential,
    onReady: (roomId) => ready.push(roomId),
    onLost: (roomId) => lost.push(roomId),
    timers,
  });
  t.after(() => uplink.close());
  const push = (state: object, iconUrls = {}) => uplink.push('phong', { state, iconUrls, pc: '', hasSession: false });
  return { cloud, timers, given, ready, lost, uplink, push };
}

test('states go once a second at most, the latest first, and the gifts’ pictures only when they are new', async (t) => {
  const { cloud, timers, ready, uplink, push } = await openUplink(t);
  cloud.have = [`frame/${HELD}`];
  assert.equal(push({ n: 1 }), null);
  await until(() => cloud.heard.length === 2);
  assert.deepEqual(cloud.requests, ['GET /v1/widget/connect?room=ph%C3%B2ng%201 Bearer bi-mat n1']);
  assert.deepEqual(ready, ['phong']);

  timers.pass(200);
  const naming = { n: 3, pictures: [`asset/frame/${HELD}`, `asset/frame/${NEW}`] };
  // The first state left at 0 ms and it is now 200, so this push and the next have to wait 800 ms.
  // The later one replaces this one, and `n: 2` is never sent.
  push({ n: 2 });
  const kinds = ['frame', 'avatar', 'skin'];
  assert.deepEqual(push(naming), { widgetUrl: cloud.link, viewers: 0, missing: [`frame/${NEW}`], kinds });
  await uplink.upload('phong', { kind: 'frame', name: NEW, type: 'image/png', data: Buffer.of(1) });
  assert.equal(cloud.requests[1], `PUT /v1/widget/asset/frame/${NEW}?room=ph%C3%B2ng%201 Bearer bi-mat n1`);
  assert.deepEqual(push(naming)?.missing, []);
  assert.equal(timers.waits[0], 800);
  // At 1000 ms `naming` leaves, and at 21,000 the refresh sends it again, without icons as they
  // haven't changed. The further second ends the gap, so the next push leaves at once.
  timers.pass(800 + 20_000);
  timers.pass(1000);
  push({ n: 4 }, { hoa: 'https://hoa' });
  await until(() => cloud.heard.length === 6);
  const states = (...all: object[]) => all.map((state) => ({ t: 'state', state }));
  assert.deepEqual(cloud.heard, [
    { t: 'icons', urls: {} },
    ...states({ n: 1 }, naming, naming),
    { t: 'icons', urls: { hoa: 'https://hoa' } },
    ...states({ n: 4 }),
  ]);

  cloud.tell('not JSON');
  cloud.tell('{"t":"viewers","n":3}');
  await until(() => uplink.status('phong')?.viewers === 3);
  assert.equal(await uplink.rotate('phong'), cloud.link);
  assert.equal(cloud.bodies.at(-1), '{"roomKey":"phòng 1","nonce":"n1"}');
  // A set answer also keeps the server from lengthening its link, so the push at the end must
  // still show the link of the one rotation that succeeded.
  cloud.answer = { status: 200, body: {} };
  await assert.rejects(uplink.rotate('phong'), { message: 'Máy chủ widget trả lỗi 200.' });
  cloud.answer = { status: 429, body: { error: 'Chậm lại.' } };
  await assert.rejects(uplink.rotate('phong'), { message: 'Chậm lại.' });
  assert.equal(push({})?.widgetUrl, cloud.link);
});

test('a lost socket is opened again after longer and longer waits, and a silent one is given up', async (t) => {
  const { cloud, timers, lost, uplink, push } = await openUplink(t);
  const setTimer = t.mock.method(timers, 'setTimer');
  /** Ends the connection, and answers how long the room waits before the next. */
  const lose = async (end: () => void) => {
    await until(() => cloud.open() === 1);
    const timersBefore = setTimer.mock.callCount();
    end();
    // The server can see the close before the room does. Only once the room has set a new timer is
    // the latest delay its wait for the next attempt.
    await until(() => cloud.open() === 0 && setTimer.mock.callCount() > timersBefore && !status()?.connected);
    return setTimer.mock.calls.at(-1)?.arguments[1] ?? 0;
  };
  const status = () => uplink.status('phong');

  cloud.isSilent = true;
  push({});
  await until(() => cloud.open() === 1);
  timers.pass(30_000);
  await until(() => status()?.error === LOST && cloud.open() === 0);
  assert.throws(() => push({}), { message: LOST });
  assert.deepEqual(lost, ['phong']);
  timers.pass(1000);
  const waits = [];
  // The first loss took the wait of 1000, so these double from 2000, and 32,000 is cut to 30,000.
  // Code 4410 sets 300,000 for one wait, after which the limit of 30,000 holds again. While the
  // service stays silent, nothing resets the wait.
  for (const code of [4409, 1011, 1011, 1011, 1011, 4410, 1011]) {
    waits.push(await lose(() => cloud.closeSockets(code)));
    // 1011 has no reason of its own, so the text of the 4409 before it stays.
    if (waits.length === 2) assert.equal(status()?.error, 'Một kết nối khác đang phát widget cho phòng này.');
    cloud.isSilent = waits.length < 7;
    timers.pass(waits.at(-1) ?? 0);
  }
  assert.deepEqual(waits, [2000, 4000, 8000, 16_000, 30_000, 300_000, 30_000]);
  await until(() => cloud.heard.length === 2);
  assert.partialDeepStrictEqual(status(), { connected: true, error: null });
  assert.equal(await lose(() => cloud.closeSockets(4413)), 1000);
});

test('no states pile up for a service that hangs, and the next connection gets the latest', async (t) => {
  const { cloud, timers, ready, uplink, push } = await openUplink(t);
  push({});
  await until(() => cloud.heard.length === 2);
  cloud.stopReading();
  // Until the system's own buffers are full, each state seems to leave.
  const ballast = 'x'.repeat(4 * 1024 * 1024);
  for (let count = 0; count < 10; count++) {
    timers.pass(1000);
    push({ ballast });
  }
  // The clock moved on before each push, so an older time shows that the last state was held back
  // behind bytes still in the buffer.
  assert.notEqual(uplink.status('phong')?.sentAt, timers.now());

  push({ n: 2 });
  timers.pass(30_000);
  await until(() => uplink.status('phong')?.error === LOST);
  timers.pass(1000);
  // Two frames came over the first connection and two over the new one, which isn't paused; `n: 2`
  // has replaced the ballast that was held back.
  await until(() => ready.length === 2 && cloud.heard.length === 4);
  assert.deepEqual(cloud.heard.at(-1), { t: 'state', state: { n: 2 } });
});

test('a room whose credential changes or goes is dropped, also when it pushes nothing', async (t) => {
  const { cloud, timers, given, ready, uplink, push } = await openUplink(t);
  push({});
  await until(() => ready.length === 1);
  given.credential = { bearer: 'bi-mat', nonce: 'n2', roomKey: 'r' };
  assert.equal(push({}), null);
  await until(() => ready.length === 2);
  assert.equal(cloud.requests[1], 'GET /v1/widget/connect?room=r Bearer bi-mat n2');

  given.credential = null;
  // Nothing is pushed here, so the passing of time alone must get the room dropped.
  timers.pass(30_000);
  await until(() => cloud.closes.length === 2);
  assert.deepEqual([cloud.closes, uplink.status('phong')], [['1000 done', '1000 done'], null]);
  assert.throws(() => push({}), /^Error: Đám mây Tolvrin không biết phòng này/);
  await assert.rejects(uplink.rotate('phong'), { message: 'Phòng này chưa có liên kết widget đám mây.' });
});

test('credentials that can’t be used are left out, and never written to the log', (t) => {
  const log = t.mock.method(console, 'error', () => {});
  const good = { bearer: 'bi-mat', nonce: 'n', roomKey: 'r' };
  const all = { good, broken: { ...good, bearer: 'bi-mat\n' }, empty: null };
  assert.deepEqual([...readCloudCredentials(JSON.stringify(all))], [['good', good]]);
  // The text breaks off right after the bearer, because an error of `JSON.parse` can quote its
  // input.
  assert.equal(readCloudCredentials('{"good": bi-mat').size, 0);
  assert.equal(log.mock.callCount(), 2);
  assert.doesNotMatch(JSON.stringify(log.mock.calls.map((call) => call.arguments)), /bi-mat/);
});
