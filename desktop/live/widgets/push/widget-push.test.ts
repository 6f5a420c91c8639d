/*
 * Drives the widget push of a whole live service against a server kept in memory, with timers that
 * move only when a test passes time. A change leads to a push, the push's answer says which
 * pictures the server lacks, and uploads and further pushes follow from that. The tests count
 * pushes and uploads over stretches of time, so the order of changing the server's behaviour,
 * making a change and passing time is what each one rests on. One test drives the picture
 * bookkeeping alone with its own clock, and the last checks how a server setting is validated and
 * stored.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setImmediate as otherWork } from 'node:timers/promises';
import { HttpError } from '../../../../common/http-error.ts';
import type { OverlayState } from '../../../../common/live/overlay-state.ts';
import { namedPictures, PICTURE_KINDS, type WidgetPushPayload } from '../../../../common/live/widget-push.ts';
import { shippedFile } from '../../../../common/node/shipped-files.ts';
import { INVALID_WIDGET_SERVER, WIDGET_SERVER_HINT } from '../../../../common/texts/long-texts.ts';
import { openLive, testProtect } from '../../testing/open-live.ts';
import { writeFramePack, writeSoloPack } from '../../testing/packs.ts';
import { until } from '../../testing/until.ts';
import type { PictureUpload } from '../public-pictures.ts';
import { SentPictures } from './sent-pictures.ts';
import type { WidgetTransport } from './widget-transport.ts';

const KEY = 'khoa-cua-may-chu-widget-0001';
/**
 * Real PNG bytes, so that what the tests set as an avatar begins as a genuine image file.
 */
const SAMPLE = readFileSync(shippedFile('desktop/live/reference-sample.png'));

/** A live service whose room pushes to a server that does as the test says. */
function openPush(t: TestContext) {
  const opened = openLive(t);
  const { live, timers, dir } = opened;
  const server = {
    exists: true,
    states: [] as OverlayState[],
    payloads: [] as WidgetPushPayload[],
    held: new Set<string>(),
    uploads: 0,
    /** Stands between a push and its answer. */
    answer: async (reply: object): Promise<unknown> => reply,
    // The result counts as "taken" when it is truthy, because the uploader wraps it in `Boolean`.
    // `Set.add` returns the set, so this both stores the key and accepts the picture.
    take: async (key: string): Promise<unknown> => server.held.add(key),
  };
  // Has to come before the uplink starts, which schedules a first push for the rooms it finds in
  // the config.
  live.rooms.setRoomConfig('phong', { roster: [{ id: 'lan', name: 'Lan' }], giftDancers: { hoa: 'lan' } });
  const transport: WidgetTransport = {
    hasServer: () => server.exists,
    pushWidget(roomId, payload) {
      const { state } = payload;
      server.payloads.push(payload);
      server.states.push(state as OverlayState);
      // Only what the state names can be missing here. A picture that a state leaves out is not
      // reported, but the answer still carries a set, and even an empty one lets the uploader go
      // to work.
      const missing = [...namedPictures(JSON.stringify(state))].filter((key) => !server.held.has(key));
      return server.answer({ widgetUrl: `https://widget.example/${roomId}/`, missing, kinds: PICTURE_KINDS });
    },
    pushPicture(_roomId, { kind, name }) {
      server.uploads += 1;
      return server.take(`${kind}/${name}`);
    },
  };
  live.push.startWidgetUplink(transport);
  return {
    live,
    dir,
    server,
    async pass(ms: number) {
      // Time goes in steps of at most 100 ms, with a turn of the event loop after each. Answers
      // and the work behind them can then settle and set new timers before the clock moves on; one
      // big jump would skip those.
      for (let left = ms; left > 0; left -= 100) {
        timers.pass(Math.min(left, 100));
        await otherWork();
      }
    },
    sendGift: () => live.gifts.simulate('phong', { giftId: 'hoa', members: ['lan'] }),
    setPicture(mark: number) {
      // The extra byte at the end gives each mark different file contents from the same sample.
      const avatar = `data:image/png;base64,${Buffer.concat([SAMPLE, Buffer.of(mark)]).toString('base64')}`;
      return live.avatars.setDancerAvatars([{ id: 'lan', avatar }], () => live.emit('changed', { roomId: 'phong' }));
    },
    shown: () => server.states.at(-1)?.dancers[0],
    restart() {
      // The new service gets the same transport, so the server's pictures and its counts outlive
      // the restart.
      const next = opened.restart();
      next.push.startWidgetUplink(transport);
      return next;
    },
  };
}

test('changes go as one push, one push at a time, and a failed one is made again after the pause', async (t) => {
  const { live, server, pass, sendGift, shown } = openPush(t);
  await pass(1000);
  assert.equal(live.push.choice.widgetUrl('phong'), 'https://widget.example/phong/');
  // Drops the push made at the start, so that the counts below begin at zero.
  server.states.length = 0;

  const slow = Promise.withResolvers();
  server.answer = () => slow.promise;
  // The wait of 300 ms runs from the first change and is not prolonged by later ones. Gifts at 0
  // and 299 ms go together at 300 ms with total 2; the third comes while that push is unanswered
  // and stays behind, even for 5 seconds.
  sendGift();
  await pass(299);
  sendGift();
  await pass(1);
  sendGift();
  await pass(5000);
  assert.deepEqual([server.states.length, shown()?.total], [1, 2]);

  slow.resolve({});
  // Set before any time passes, so it is the next push, the one that carries the third gift, that
  // fails.
  server.answer = () => Promise.reject(new Error('Mất kết nối.'));
  await pass(400);
  assert.deepEqual([server.states.length, shown()?.total], [2, 3]);
  // Nothing changes in these 30 seconds, so the third push is the retry alone, and it fails too.
  await pass(30_000);
  assert.equal(server.states.length, 3);
  // A change during the pause doesn't shorten it: after 29 seconds the room is still pending, and
  // the push with total 4 goes out in the last second.
  sendGift();
  await pass(29_000);
  assert.partialDeepStrictEqual(live.push.widgetState('phong'), { ok: false, message: 'Mất kết nối.', pending: true });
  server.answer = async (reply) => reply;
  await pass(1000);
  assert.deepEqual([server.states.length, shown()?.total], [4, 4]);
  assert.partialDeepStrictEqual(live.push.widgetState('phong'), { ok: true, pictures: true, skins: true });
});

test('a PC on air says so every minute, under a name of its own that it keeps', async (t) => {
  const { live, server, pass, restart } = openPush(t);
  live.rooms.setRoomConfig('phong', { account: 'lan' });
  live.capture.setKey('khoa-cua-phong');
  await pass(1000);
  const silent = server.payloads.length;
  // Two minutes without a push: the room is not on air and shows no picture, and the keepalive
  // schedules a room only for one of these reasons.
  await pass(120_000);
  assert.equal(server.payloads.length, silent);

  live.capture.start('phong');
  await pass(1000);
  const begun = server.payloads.length;
  await pass(120_000);
  // The keepalive fires every 60 seconds, so 120 seconds on air bring two pushes with no change
  // behind them.
  assert.equal(server.payloads.length, begun + 2);
  restart();
  await pass(1000);
  // A count less one is the index of the latest push at that moment: before going on air, on air,
  // and the first one after the restart.
  const told = [silent, begun, begun + 3].map((count) => server.payloads[count - 1]);
  assert.deepEqual(
    told.map((payload) => payload?.hasSession),
    [false, true, true],
  );
  assert.equal(new Set(told.map((payload) => payload?.pc)).size, 1);

  t.mock.method(os, 'hostname', () => 'may-thu-hai');
  // The pushing code imports `hostname` by name. Such a binding keeps the real function until the
  // built-in module's exports are synced with the mocked property.
  syncBuiltinESMExports();
  restart();
  await pass(1000);
  assert.notEqual(server.payloads.at(-1)?.pc, told[0]?.pc);
});

test('a picture is named once the server has it, and an unanswered push takes it from nobody', async (t) => {
  const { live, server, pass, setPicture, sendGift, shown } = openPush(t);
  const slow = Promise.withResolvers<void>();
  // Holds the upload open, so that a score can be pushed while the picture is still on its way.
  server.take = (key) => slow.promise.then(() => server.held.add(key));
  await setPicture(1);
  await pass(1000);
  // Waits for the real condition, as reading a picture may take work that the test's clock doesn't
  // drive.
  await until(() => server.uploads === 1);
  sendGift();
  await pass(300);
  assert.deepEqual([shown()?.total, shown()?.avatar], [1, undefined]);
  slow.resolve();
  await pass(400);
  // The finished upload schedules this push itself. The template gives a valid key only while the
  // server holds exactly one picture; two would be joined with a comma.
  assert.equal(shown()?.avatar, `asset/${[...server.held]}`);

  // An answer of null ends the push before anything about pictures is recorded. The two keepalive
  // pushes, which come because the room shows a picture, therefore go on naming it.
  server.answer = async () => null;
  const pushes = server.states.length;
  await pass(120_000);
  assert.deepEqual([server.states.length - pushes, shown()?.avatar], [2, `asset/${[...server.held]}`]);
  assert.deepEqual([server.uploads, live.push.choice.takesPictures('')], [1, true]);

  // An answer without a list of missing pictures means that the server takes none. The first
  // keepalive state still names the avatar, since it is built before that answer; the ones after
  // leave it out.
  server.answer = async () => ({});
  await pass(120_000);
  assert.deepEqual([shown()?.avatar, server.uploads, live.push.choice.takesPictures('')], [undefined, 1, false]);
});

test('a Solo pack shows when it is there whole, a plate follows its frame, and a pack left behind stops', async (t) => {
  const { live, dir, server, pass } = openPush(t);
  await live.skins.importFolder(await writeSoloPack(join(dir, 'solo')));
  await live.skins.importFolder(await writeFramePack(join(dir, 'frames')));
  const waiting: (() => void)[] = [];
  server.take = async (key) => {
    // Fails without waiting, so it never adds to `waiting` but does count as an upload.
    if (key.startsWith('frame/')) throw new Error('Hết chỗ.');
    await new Promise<void>((resolve) => waiting.push(resolve));
    return server.held.add(key);
  };
  // Uploads run one at a time, so the next one starts to wait only after the one before was let
  // through. Releasing all at once would find a single entry.
  const letThrough = async (count: number) => {
    for (let left = count; left > 0; left--) {
      await until(() => waiting.length > 0);
      waiting.shift()?.();
      await otherWork();
    }
  };
  const skins = () => server.states.at(-1)?.skins;

  const cards = [{ id: 'the00001', frame: 'khung-mau/khung-1' }];
  live.rooms.setRoomConfig('phong', { solo: { skin: 'san-khau' }, extras: { profileBorder: { cards } } });
  await pass(1000);
  await letThrough(1);
  // Asks for a push while the second file is still under way. The pack isn't whole, so `solo` is
  // null, but the file that has arrived is named, as a server drops pictures that no state names
  // for a while.
  live.emit('changed', { roomId: 'phong' });
  await pass(300);
  assert.deepEqual(skins(), { solo: null, soloFiles: [`asset/${[...server.held]}`] });

  await until(() => waiting.length > 0);
  live.rooms.setRoomConfig('phong', { solo: { skin: null } });
  await pass(300);
  await letThrough(1);
  await pass(1000);
  // One attempt at the frame, which failed, and the two files let through. The plate isn't tried
  // without its frame, and the rest of the pack isn't sent once the room no longer wants it.
  assert.equal(server.uploads, 1 + 2);

  live.rooms.setRoomConfig('phong', { solo: { skin: 'san-khau' } });
  await pass(300);
  await letThrough(4);
  await pass(400);
  // Once the pack is whole the state names it as `solo`, and the separate list of files is gone.
  assert.deepEqual([skins()?.solo?.id, skins()?.soloFiles], ['san-khau', undefined]);
  assert.partialDeepStrictEqual(live.snapshot('phong').relaySolo, { id: 'san-khau', version: 1, files: 4 });
});

test('after a restart the first state names all that the server has kept, and the next one what it really has', async (t) => {
  const { live, dir, server, pass, setPicture, restart } = openPush(t);
  await live.skins.importFolder(await writeSoloPack(join(dir, 'solo')));
  await setPicture(1);
  live.rooms.setRoomConfig('phong', { solo: { skin: 'san-khau' } });
  const shows = (state = server.states.at(-1)) => [state?.skins.solo?.id, Boolean(state?.dancers[0]?.avatar)];
  // Each upload needs turns of its own and schedules further pushes, so this goes on until the
  // whole pack is shown rather than for a fixed time.
  while (shows()[0] !== 'san-khau') await pass(1000);
  const uploads = server.uploads;

  server.states.length = 0;
  restart();
  await pass(2000);
  // That this server takes pictures was stored under its origin, so the first state after a
  // restart trusts it to have kept them. It has, so one push is enough and nothing is uploaded
  // again.
  assert.deepEqual([server.states.map(shows), server.uploads], [[['san-khau', true]], uploads]);

  const [lost = ''] = [...server.held].filter((key) => key.startsWith('skin/'));
  // The server loses one file of the pack while the PC is off.
  server.held.delete(lost);
  server.states.length = 0;
  restart();
  await pass(700);
  // The first answer reports the lost file. No resend has been made for the room in this run, so
  // the next push is scheduled at once instead of after the pause: it drops the incomplete pack
  // and keeps the avatar.
  assert.deepEqual(server.states.map(shows), [
    ['san-khau', true],
    [undefined, true],
  ]);
  while (shows()[0] !== 'san-khau') await pass(1000);
  assert.equal(server.uploads, uploads + 1);
});

test('the window is told once when a room’s server fails, recovers or refuses pictures, and no push comes of it', async (t) => {
  const { live, server, pass, setPicture } = openPush(t);
  let news = 0;
  live.on('relay', () => news++);
  const told = async () => {
    await pass(500);
    return [news, live.push.widgetState('phong')] as const;
  };
  const change = () => live.emit('changed', { roomId: 'phong' });
  const built = t.mock.method(live.widgets, 'overlayState');
  server.exists = false;
  // With no server the push ends before the state is built, hence no call of `overlayState`.
  assert.deepEqual([(await told())[1], built.mock.callCount()], [null, 0]);
  server.exists = true;
  server.answer = async () => null;
  change();
  assert.equal((await told())[1], null);
  // The first telling would be news even with a status of null, as nothing is remembered for the
  // room yet. Counting starts only here.
  news = 0;
  server.answer = async (reply) => reply;
  change();
  assert.partialDeepStrictEqual(await told(), [1, { ok: true }]);
  change();
  // A second success differs only in its times, which are set to 0 before the comparison, so it
  // isn't told.
  assert.equal((await told())[0], 1);

  server.answer = () => Promise.reject(new Error('Mất kết nối.'));
  change();
  assert.partialDeepStrictEqual(await told(), [2, { ok: false, message: 'Mất kết nối.' }]);
  server.answer = async (reply) => reply;
  await pass(30_000);
  assert.partialDeepStrictEqual(await told(), [3, { ok: true }]);

  const avatar = { source: 'dancer', ref: 'lan' } as const;
  live.rooms.setRoomConfig('phong', { extras: { profileBorder: { cards: [{ id: 'the00001', avatar }] } } });
  const taken = Promise.withResolvers<void>();
  server.take = () => taken.promise;
  const isOnCard = () => Boolean(live.snapshot('phong').relayCards[0]?.avatar.url);
  await setPicture(1);
  while (server.uploads === 0) await pass(100);
  // Lets the pushes that the picture set off come to an end, so that the count taken below stands
  // still.
  await pass(1000);
  assert.equal(isOnCard(), true);
  const pushes = server.states.length;
  taken.reject(new HttpError(409, 'Hết chỗ.'));
  assert.partialDeepStrictEqual(await told(), [4, { ok: true, refused: 'Hết chỗ.' }]);
  // A refusal is told as `relay`, not as `changed`, so the card loses its picture without a
  // further push.
  assert.deepEqual([isOnCard(), server.states.length], [false, pushes]);
});

test('a picture that fails, or that the server keeps losing, waits before it goes again', async (t) => {
  const { server, pass, setPicture, sendGift, shown } = openPush(t);
  const uploadsAfter = async (ms: number, expected: number) => {
    await pass(ms);
    // The gift causes a push, and its answer gives the uploader a chance to run. Passing time
    // alone would not test whether the picture is still waiting. The last 300 ms would reveal an
    // upload too many.
    sendGift();
    await pass(300);
    await until(() => server.uploads >= expected);
    await pass(300);
    assert.equal(server.uploads, expected);
  };
  server.take = () => Promise.reject(new Error('Hết chỗ.'));
  await setPicture(1);
  // Each call adds 600 ms of its own. The first failure holds the picture back for more than 27
  // seconds but lets it go after about 31; the second still holds it after 57 seconds and lets it
  // go after about 61.
  await uploadsAfter(0, 1);
  await uploadsAfter(27_000, 1);
  await uploadsAfter(3000, 2);
  await uploadsAfter(57_000, 2);

  // Says that it took the picture but doesn't keep it, so the next state that names it gets it
  // back as missing. It goes again at once the first time, and then has to wait.
  server.take = async () => ({ ok: true });
  await uploadsAfter(3000, 3);
  await uploadsAfter(0, 4);
  await uploadsAfter(1000, 4);
  await uploadsAfter(20_000, 4);
  assert.equal(shown()?.avatar, undefined);
});

test('a picture for which there was no place goes soon once another is no longer shown', async () => {
  const clock = { now: 0 };
  const pictures = new SentPictures(() => clock.now, { takesPictures: true });
  // The cast stands in for the fields that this test doesn't need; `after: null` means that
  // neither picture depends on another.
  const [old, refused] = ['cu', 'moi'].map((key) => ({ key, after: null }) as PictureUpload) as [
    PictureUpload,
    PictureUpload,
  ];
  pictures.want([old, refused]);
  // Both were named and only the second is missing, so the first counts as held and the second is
  // left to upload.
  pictures.answered([old.key, refused.key], new Set([refused.key]));
  let attempts = 0;
  const attemptAfter = async (ms: number) => {
    clock.now += ms;
    const refuse = () => Promise.reject(new HttpError(409, `Hết chỗ lần ${++attempts}.`));
    await pictures.upload((job) => job(), refuse);
    return attempts;
  };
  // The first refusal is over after 30 seconds, so the second attempt is made; the second refusal
  // lasts longer, so another 30 seconds bring none.
  assert.deepEqual([await attemptAfter(0), await attemptAfter(30_000), await attemptAfter(30_000)], [1, 2, 2]);
  // The held picture is no longer wanted, which may have made room, so the refused one is tried
  // without sitting out its wait.
  pictures.want([refused]);
  assert.equal(await attemptAfter(0), 3);
  // Wanting the same again frees nothing, so the wait stands, and the refusal reported is that of
  // the latest attempt.
  pictures.want([refused]);
  assert.equal(await attemptAfter(59_000), 3);
  assert.deepEqual([...pictures.refusals()], [[refused.key, 'Hết chỗ lần 3.']]);
});

test('another server means other links, and the old one’s late answer is not heard', async (t) => {
  const { live, server, pass, sendGift } = openPush(t);
  await pass(1000);
  const late = Promise.withResolvers();
  server.answer = () => late.promise;
  sendGift();
  await pass(300);
  // Starts a new era and forgets the links. The answer that arrives afterwards belongs to the
  // earlier era and is dropped before its link is read.
  live.push.setWidgetRelay({ mode: 'cloud' });
  late.resolve({ widgetUrl: 'https://old.example/' });
  await pass(100);
  assert.deepEqual([live.push.choice.widgetUrl('phong'), live.push.widgetState('phong')], [null, null]);

  // Replaced before the new server's first push, due 300 ms after the change, which would
  // otherwise get the late answer as its own. Its failure starts a pause, and `companyChanged` has
  // to cut that short for the link to come within 300 ms.
  server.answer = () => Promise.reject(new Error('Mất kết nối.'));
  await pass(300);
  server.answer = async (reply) => reply;
  live.push.companyChanged();
  await pass(300);
  assert.equal(live.push.choice.widgetUrl('phong'), 'https://widget.example/phong/');
  live.push.setWidgetRelay(null);
  assert.equal(live.push.choice.widgetUrl('phong'), null);
  await pass(300);
  assert.equal(live.push.choice.widgetUrl('phong'), 'https://widget.example/phong/');
});

test('a server of one’s own has a safe address, and a key that is stored protected', (t) => {
  const { live, dir } = openPush(t);
  const choose = (url: string, key = KEY) => live.push.setWidgetRelay({ url, key });
  const badKey = { message: 'Khóa kết nối có ít nhất 24 ký tự, không có khoảng trắng.' };
  // Comes before any key is stored, since afterwards a blank one means "keep the old key". The
  // last of these is long enough, so it is refused for its space alone.
  for (const key of ['', 'ngan', `${KEY} x`]) assert.throws(() => choose('https://a.example', key), badKey);
  assert.throws(() => choose('widget.example'), { message: INVALID_WIDGET_SERVER });
  // Plain http is accepted only for private or loopback addresses. 172.32 lies just past the
  // private block that ends with 172.31, and a host name that merely begins with "10." is not an
  // address.
  const outside = ['http://10.evil.example', 'http://172.32.0.1', 'http://a.example', 'ftp://10.0.0.1'];
  for (const url of [...outside, 'https://u@a.example', 'https://a.example/?a', 'https://a.example/#a']) {
    assert.throws(() => choose(url), { message: WIDGET_SERVER_HINT }, url);
  }
  for (const url of ['http://10.1.2.3:8787', 'http://172.31.0.1', 'http://192.168.1.9', 'http://[::1]']) {
    assert.deepEqual(choose(url), { url, hasKey: true });
  }

  // The blank key keeps the stored one, though the server changes. The address is trimmed, its
  // host put in lower case and its trailing slashes removed, while the path stays.
  choose(' https://A.example/tolvrin// ', ' ');
  assert.deepEqual(live.push.choice.widgetRelayTarget(), { url: 'https://a.example/tolvrin', key: KEY });
  assert.ok(!readFileSync(join(dir, 'live-config.json'), 'utf8').includes(KEY));

  // A key that can't be decrypted shows as `hasKey: false` in the view, but asking for the target
  // throws, and a blank key no longer has anything to keep.
  t.mock.method(testProtect, 'decrypt', () => assert.fail('The key of another PC.'));
  assert.deepEqual(live.push.choice.widgetRelay(), { url: 'https://a.example/tolvrin', hasKey: false });
  assert.throws(() => live.push.choice.widgetRelayTarget(), /Hãy nhập lại khóa/);
  assert.throws(() => choose('https://a.example', ''), badKey);
});
