/*
 * Plays the gift source of a live by hand and checks what the service books, announces and keeps
 * open. `openLive` gives each test its service, a clock that the test moves and the list of
 * sources made so far; `send` delivers a gift and `report` a change of the connection.
 * `sources.at(-1)` is the source of the latest start. Tests that restart keep the whole object and
 * read `test.live` anew, as a restart brings another service.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { GiftCueEvent } from '../../../common/live/gift-music.ts';
import { openLive, testProtect } from '../testing/open-live.ts';

test('a live is captured: recorded, booked, and announced with the music of the room', (t) => {
  const { live, timers, sources, dir } = openLive(t);
  const cues: GiftCueEvent[] = [];
  const changes: string[] = [];
  live.on('gift', (cue) => cues.push(cue));
  live.on('changed', ({ roomId }) => changes.push(roomId));
  assert.throws(() => live.capture.start('phong'), /Nhập tài khoản TikTok/);
  live.rooms.setRoomConfig('phong', {
    account: ' @studio ',
    giftDancers: { hoa: 'lan' },
    gameplayGifts: [{ giftId: 'banh', name: 'SOLO' }],
    giftMusic: { minDiamonds: 5 },
  });
  assert.throws(() => live.capture.start('phong'), /Lưu khóa Euler Stream/);
  live.capture.setKey(' khoa-cua-euler ');
  // Drops the events of the settings above, so that the check below counts from the start of the
  // capture.
  changes.length = 0;

  assert.equal(live.capture.start('phong', { members: ['lan', 'mai'] }).state, 'connecting');
  assert.throws(() => live.capture.start('phong'), /Phòng này đang thu quà/);
  assert.throws(() => live.capture.start('khac'), /PC đang thu quà cho phòng khác/);
  const [source] = sources;
  assert.deepEqual([source?.account, source?.apiKey], ['studio', 'khoa-cua-euler']);
  const at = timers.now();
  source?.send('hoa', { at });
  source?.send('banh', { at, diamonds: 100, userId: 'binh' });

  const [flower, cake] = cues;
  assert.deepEqual([flower?.rule, flower?.dancerIds, flower?.special], ['gift-map', ['lan'], null]);
  // No Dancer is mapped to `banh`, so as a gameplay gift it goes to both members given to `start`.
  assert.deepEqual([cake?.rule, cake?.dancerIds, cake?.special], ['group', ['lan', 'mai'], 'SOLO']);
  assert.deepEqual([cake?.at, cake?.from, cake?.music.minDiamonds], [at, 'binh', 5]);
  assert.deepEqual(changes, ['phong', 'phong']);
  const [recording = ''] = readdirSync(join(dir, 'events'));
  assert.match(recording, /^phong-studio-\d{8}-\d{6}\.jsonl$/);
  // Two gifts make two lines; the newline at the end of the last leaves an empty third piece.
  assert.equal(readFileSync(join(dir, 'events', recording), 'utf8').split('\n').length, 3);
  assert(!readFileSync(join(dir, 'live-config.json'), 'utf8').includes('khoa-cua-euler'));
});

test('the state follows the connection; a refused key ends the capture and leaves the session open', (t) => {
  const { live, timers, sources } = openLive(t);
  const warnings: string[] = [];
  live.on('warning', (message) => warnings.push(message));
  live.rooms.setRoomConfig('phong', { account: 'studio' });
  live.capture.setKey('khoa-cua-euler');
  live.capture.start('phong');
  const [source] = sources;
  const told = () => {
    const { state, message, retryAt } = live.capture.status();
    return [state, message, retryAt];
  };
  source?.report({ state: 'connected' });
  assert.deepEqual(told(), ['connected', null, null]);
  source?.report({ state: 'disconnected', code: 1006, reason: 'Mất mạng', retryInMs: 2000 });
  // The clock stands still between the report and the check, so the retry time is exactly 2000 ms
  // ahead.
  assert.deepEqual(told(), ['retrying', 'Mất mạng', timers.now() + 2000]);
  source?.report({ state: 'warning', reason: 'Lạ' });
  assert.deepEqual(warnings, ['Lạ']);
  live.capture.setKey('khoa-moi-cua-euler');
  assert.equal(source?.apiKey, 'khoa-moi-cua-euler');
  source?.report({ state: 'stopped', code: 4401, reason: 'Sai khóa', terminal: true });
  // The strict assert tells undefined from null: the status of an ended capture gives no
  // `retryAt`, while a connected one gives null.
  assert.deepEqual(told(), ['error', 'Sai khóa', undefined]);
  const { roomId, refusedRoomId, code } = live.capture.status();
  assert.deepEqual([roomId, refusedRoomId, code], [null, 'phong', 4401]);
  // Without an open session this would be undefined, so false also shows that the real session is
  // still there.
  assert.equal(live.snapshot('phong').session?.simulated, false);
});

test('a capture whose session can’t end now has stopped all the same, and says so', (t) => {
  const { live, sources } = openLive(t);
  live.rooms.setRoomConfig('phong', { account: 'studio' });
  live.capture.setKey('khoa-cua-euler');
  live.capture.start('phong');
  sources[0]?.report({ state: 'connected' });
  // Every update of a session fails from here on. The trigger comes after the start, so it is the
  // ending that meets it.
  live.ledger.db.exec(`CREATE TEMP TRIGGER full BEFORE UPDATE ON sessions BEGIN SELECT RAISE(FAIL, 'disk full'); END`);
  assert.throws(() => live.capture.endSession('phong'), /disk full/);
  assert.equal(live.capture.status().state, 'idle');
  live.ledger.db.exec('DROP TRIGGER full');
  // Works with no capture running: the session that couldn't end before is still open and ends
  // now.
  assert.equal(live.capture.endSession('phong'), 'phong');
  assert.deepEqual(live.ledger.sessions.openSessions(), []);
});

test('a session goes on after a pause and a restart, and ends with another account', (t) => {
  const test = openLive(t);
  const { sources, timers } = test;
  test.live.rooms.setRoomConfig('phong', { account: 'studio', giftDancers: { hoa: 'lan' } });
  test.live.capture.setKey('khoa-cua-euler');
  // The total of the first Dancer on the board of the room's current session; undefined while the
  // board is empty.
  const total = () => test.live.ledger.boards.scoreboard(test.live.snapshot('phong').session?.id ?? '')[0]?.total;
  test.live.gifts.simulate('phong', { giftId: 'hoa' });
  assert.equal(test.live.snapshot('phong').session?.simulated, true);

  test.live.capture.start('phong');
  assert.equal(total(), undefined, 'the test session has ended');
  sources.at(-1)?.send('hoa', { at: timers.now() });
  assert.equal(test.live.capture.stop(), 'phong');
  assert.equal(sources.at(-1)?.isRunning, false);
  // Stopping only pauses: the real session is still open, and test gifts may not mix with it.
  assert.throws(() => test.live.gifts.simulate('phong', { giftId: 'hoa' }), /phiên thu quà thật/);
  // TikTok knows no capitals; whatever is found by the name as it was typed still is.
  test.restart().rooms.setRoomConfig('phong', { account: '@Studio' });
  test.live.capture.start('phong');
  assert.equal(sources.at(-1)?.account, 'Studio');
  sources.at(-1)?.send('hoa', { at: timers.now() });
  // One gift before the restart and one after it: 2 shows that both went into the same session,
  // whatever the capitals of the account.
  assert.equal(total(), 2);

  test.live.capture.stop();
  test.live.rooms.setRoomConfig('phong', { account: 'khac' });
  test.live.capture.start('phong');
  assert.equal(total(), undefined);
  // The other account has a session of its own, and the one of `studio` was ended by the start.
  assert.equal(test.live.ledger.sessions.openSessions().length, 1);
  assert.equal(test.live.capture.endSession('phong'), 'phong');
  assert.deepEqual([test.live.ledger.sessions.openSessions().length, test.live.capture.status().state], [0, 'idle']);
  assert.equal(test.live.capture.stop(), null);
});

test('a session that was left open ends with the last thing that happened in it, one that may be on air ends now', (t) => {
  const { live, timers, sources } = openLive(t);
  live.rooms.setRoomConfig('phong', { account: 'studio' });
  live.capture.setKey('khoa-cua-euler');
  /** How many hours after its last gift the session ends, and its round. */
  const ends = (hoursLater: number, meanwhile = () => {}) => {
    live.capture.start('phong');
    sources.at(-1)?.report({ state: 'connected' });
    live.rounds.startRound('phong');
    timers.pass(60_000);
    const at = timers.now();
    sources.at(-1)?.send('hoa', { at });
    meanwhile();
    timers.sleep(hoursLater * 3_600_000);
    live.capture.endSession('phong');
    const session = live.ledger.sessions.lastSessionOf('phong');
    const round = live.ledger.sessions.lastRound(session?.id ?? '');
    // 0 means the end was put back to the gift, `hoursLater` that it is the moment of
    // `endSession`. A session or round without an end would give a huge negative number.
    return [session, round].map((ended) => ((ended?.endedAt ?? 0) - at) / 3_600_000);
  };
  const accountIsOffline = () => {
    for (const code of [4005, 1006]) {
      sources.at(-1)?.report({ state: 'disconnected', code, reason: 'Hết live', retryInMs: 30_000 });
    }
    // As the next attempt begins.
    sources.at(-1)?.report({ state: 'connecting', attempt: 1 });
    // Being connected again doesn't prove that the account is live: the 14-hour case below still
    // ends at the gift.
    sources.at(-1)?.report({ state: 'connected' });
  };
  // A stopped capture hears nothing more, so the session ends with its last gift, 14 hours back.
  assert.deepEqual(
    ends(14, () => live.capture.stop()),
    [0, 0],
  );
  assert.deepEqual(ends(14, accountIsOffline), [0, 0]);
  // Only 2 hours after the gift the session ends now, though the same reports put the end back
  // after 14.
  assert.deepEqual(ends(2, accountIsOffline), [2, 2]);
  assert.deepEqual(ends(4), [4, 4]);
  // A gift after the offline reports shows that the live is on again. It comes at the same clock
  // time as the first, so the hours still count from there.
  const nextLiveBegins = () => {
    accountIsOffline();
    sources.at(-1)?.send('hoa', { at: timers.now() });
  };
  assert.deepEqual(ends(4, nextLiveBegins), [4, 4]);
});

test('a session that goes on follows the rules of now alone', (t) => {
  const test = openLive(t);
  const ruleOfNextGift = () => {
    // Set on each call, as the restored settings file holds no key.
    test.live.capture.setKey('khoa-cua-euler');
    test.live.capture.start('phong');
    test.sources.at(-1)?.send('banh', { at: test.timers.now() });
    const [session] = test.live.ledger.sessions.openSessions();
    return test.live.ledger.boards.recentGifts(session?.id ?? '', 1)[0]?.allocation?.rule;
  };
  test.live.rooms.setRoomConfig('phong', { account: 'studio', gameplayGifts: [{ giftId: 'banh', credit: 'none' }] });
  assert.equal(ruleOfNextGift(), 'gameplay');
  // No `gameplayGifts` here: had the old rule outlived the restart along with the session, the
  // next gift would still be booked as 'gameplay'.
  const restored = { rooms: { phong: { account: 'studio', giftDancers: { banh: 'lan' } } } };
  test.restart(() => writeFileSync(join(test.dir, 'live-config.json'), JSON.stringify(restored)));
  assert.equal(ruleOfNextGift(), 'gift-map');
});

test('test gifts go into a session of their own, each counted, to a guest of the live as well', (t) => {
  const test = openLive(t);
  test.live.rooms.setRoomConfig('phong', { receivers: { 77: { dancerId: 'mai' } }, giftDancers: { hoa: 'lan' } });
  assert.throws(() => test.live.gifts.simulate('phong', { giftId: ' ' }), /Nhập mã quà để thử/);
  assert.equal(test.live.gifts.simulate('phong', { giftId: ' hoa ', diamonds: 3, units: 2 }), 'counted');
  // No Dancer is mapped to `keo`; it reaches `mai` through the receiver 77. Her 1 stands beside
  // the 3 × 2 = 6 of `lan`, so the test session went on after the restart.
  assert.equal(test.restart().gifts.simulate('phong', { giftId: 'keo', to: { id: '77' } }), 'counted');
  const snapshot = test.live.snapshot('phong');
  assert(snapshot.session);
  assert.deepEqual(
    snapshot.scoreboard.map(({ dancerId, total }) => [dancerId, total]),
    [
      ['lan', 6],
      ['mai', 1],
    ],
  );
});

test('the MC gives a gift of the room to Dancers, or puts it back', (t) => {
  const { live } = openLive(t);
  // The two gifts get the numbers 1 and 2, on which the calls below rely; 2 belongs to the other
  // room.
  live.gifts.simulate('phong', { giftId: 'keo', diamonds: 10 });
  live.gifts.simulate('khac', { giftId: 'keo' });
  const cues: unknown[] = [];
  live.on('gift', (cue) => cues.push(cue));
  const shares = () => live.ledger.booking.gift(1).allocation?.parts.map(({ dancerId }) => dancerId);
  live.gifts.assign('phong', 1, ['lan', 'mai']);
  assert.deepEqual([shares(), live.ledger.booking.gift(1).allocation?.reason], [['lan', 'mai'], 'MC gán người diễn']);
  // An empty list takes the MC's choice back, and as no rule covers `keo`, no share is left.
  live.gifts.assign('phong', 1, []);
  assert.equal(shares(), undefined);
  // In turn: another room's gift, a number given as text, a gift that doesn't exist, a Dancer
  // named twice, and 25 Dancers, which is too many.
  const refusals: [unknown, string[], RegExp][] = [
    [2, ['lan'], /Quà không thuộc phòng này/],
    ['1', ['lan'], /Quà không thuộc phòng này/],
    [9, ['lan'], /Không tìm thấy bản ghi quà/],
    [1, ['lan', 'lan'], /Danh sách Dancer nhận quà không hợp lệ/],
    [1, Array.from({ length: 25 }, (_, index) => `d${index}`), /Danh sách Dancer nhận quà không hợp lệ/],
  ];
  for (const [giftRef, dancers, message] of refusals) {
    assert.throws(() => live.gifts.assign('phong', giftRef, dancers), message);
  }
  assert.deepEqual(cues, [], 'a correction plays no music');
});

test('a key is kept only protected, and one that can no longer be read counts as none', (t) => {
  let isAvailable = false;
  let tries = 0;
  const protect = {
    available: () => isAvailable,
    encrypt: testProtect.encrypt,
    decrypt: () => {
      tries += 1;
      throw new Error('another user');
    },
  };
  const { live } = openLive(t, { protect });
  // Too short, with spaces, too long with 513 characters, and no string at all.
  for (const key of ['ngan', 'co khoang trang', 'x'.repeat(513), 5]) {
    assert.throws(() => live.capture.setKey(key), /Khóa Euler Stream không hợp lệ/);
  }
  assert.throws(() => live.capture.setKey('khoa-cua-euler'), /Windows chưa cho phép mã hóa/);
  assert.equal(live.capture.status().hasKey, false);
  isAvailable = true;
  live.capture.setKey('khoa-cua-euler');
  // The entries are evaluated in order, so `tries` is read after both calls: the failed decryption
  // is remembered, not repeated.
  assert.deepEqual([live.capture.status().hasKey, live.capture.status().hasKey, tries], [false, false, 1]);
  live.rooms.setRoomConfig('phong', { account: 'studio' });
  assert.throws(() => live.capture.start('phong'), /Lưu khóa Euler Stream trước khi thu quà/);
  // The refusal comes before a session is opened.
  assert.deepEqual(live.ledger.sessions.openSessions(), []);
  assert.equal(live.capture.setKey(null), false);
  assert.equal(live.capture.status().hasKey, false);
});
