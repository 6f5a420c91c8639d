/*
 * Pins what a change of a room's configuration does to the three places that must agree: the
 * settings read back, `live-config.json` and the rules of the open sessions. The tests open a live
 * side in a directory of their own and mostly act through `setRoomConfig`; simulated gifts open
 * the sessions. Failures are provoked from outside, by a directory in the way of the save or by a
 * temporary database trigger. `restart` takes a callback that tampers with the file before it is
 * read again, and `test.live` is then the new live side.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { DUEL_DEFAULTS } from '../../../common/live/game-settings.ts';
import { openLive } from '../testing/open-live.ts';

test('a refused change leaves the room, its file and its sessions as they were', (t) => {
  const { live, dir } = openLive(t);
  const file = join(dir, 'live-config.json');
  live.rooms.setRoomConfig('phong', { account: '@studio', giftDancers: { hoa: 'lan' } });
  live.gifts.simulate('phong', { giftId: 'hoa' });
  const stored = readFileSync(file, 'utf8');
  const [session] = live.ledger.sessions.openSessions();
  // Listens only after the setup, whose own change would set it off.
  live.on('changed', () => assert.fail('nothing has changed'));
  // The emptied account passes its check before `duel: 5` fails, so this also shows that parts
  // already accepted are dropped with the rest.
  assert.throws(() => live.rooms.setRoomConfig('phong', { account: '', giftDancers: { hoa: 'mai' }, duel: 5 }), /Duel/);
  // With an empty patch, nothing but the room's id can be what is refused.
  assert.throws(() => live.rooms.setRoomConfig('có dấu', {}), /Mã phòng không hợp lệ/);
  assert.throws(() => live.rooms.setRoomConfig('x'.repeat(77), {}), /Mã phòng không hợp lệ/);
  assert.equal(live.rooms.roomConfig('phong').account, 'studio');
  assert.equal(readFileSync(file, 'utf8'), stored);
  assert.deepEqual(live.ledger.sessions.openSessions(), [session]);
});

test('what can’t be stored doesn’t hold: gifts, panel and file go on agreeing', (t) => {
  const { live, dir } = openLive(t);
  live.rooms.setRoomConfig('phong', { account: 'studio', giftDancers: { hoa: 'lan' } });
  live.gifts.simulate('phong', { giftId: 'hoa' });
  // In the way of every save.
  mkdirSync(join(dir, 'live-config.json.tmp'));
  // No message is expected: the error is the file system's own, not a sentence for the MC.
  assert.throws(() => live.rooms.setRoomConfig('phong', { giftDancers: { hoa: 'mai' } }));
  assert.throws(() => live.capture.setKey('khoa-cua-euler'));
  assert.deepEqual(live.rooms.roomConfig('phong').giftDancers, { hoa: 'lan' });
  assert.equal(live.capture.status().hasKey, false);
});

test('a gift is either a Dancer’s own or orders a performance', (t) => {
  const { live } = openLive(t);
  // Each call changes the same room, so every expectation below builds on the patches before it.
  const meaning = (patch: Record<string, unknown>) => {
    const { giftDancers, gameplayGifts, groupGifts } = live.rooms.setRoomConfig('phong', patch);
    return [giftDancers, gameplayGifts.map(({ giftId, show }) => [giftId, show]), groupGifts];
  };
  const own = { giftDancers: { 1: 'lan', 2: 'mai' } };
  assert.deepEqual(meaning(own), [own.giftDancers, [], []]);
  const gameplay = {
    gameplayGifts: [
      { giftId: 2, show: 'grid' },
      { giftId: '3', credit: 'none' },
    ],
  };
  // Gift 2 is no longer Mai's, because the later change wins. Gift 3 names no `show` and gets
  // `widget`; its credit `none` keeps it out of `groupGifts`.
  assert.deepEqual(meaning(gameplay), [
    { 1: 'lan' },
    [
      ['2', 'grid'],
      ['3', 'widget'],
    ],
    ['2'],
  ]);
  // The new list replaces the old one, so 3 is gone, while 2 keeps the `grid` that it had; a gift
  // new to the list would get `widget`, as 4 does next.
  assert.deepEqual(meaning({ gameplayGifts: [{ giftId: '2' }] }), [{ 1: 'lan' }, [['2', 'grid']], ['2']]);
  assert.deepEqual(meaning({ groupGifts: ['4'] }), [{ 1: 'lan' }, [['4', 'widget']], ['4']]);
  // The map is replaced as a whole too: 1 is gone, and 4 stops ordering a performance.
  assert.deepEqual(meaning({ giftDancers: { 4: 'lan' } }), [{ 4: 'lan' }, [], []]);
  // Within one patch there is no later change to win, so gift 1 under both meanings is refused.
  assert.throws(() => meaning({ ...own, groupGifts: ['1'] }), /không thể vừa là quà riêng/);
});

test('open sessions follow a change: new gifts its rules, old ones the guests that it pairs', (t) => {
  const { live } = openLive(t);
  // Nobody is paired with guest 77 yet; the change below reaches back to this gift.
  live.gifts.simulate('phong', { giftId: 'keo', to: { id: '77', nickname: 'Mai ơi' } });
  live.rooms.setRoomConfig('phong', {
    receivers: { 77: { dancerId: 'mai' } },
    gameplayGifts: [{ giftId: 'banh', credit: 'none' }],
  });
  live.gifts.simulate('phong', { giftId: 'banh' });
  // The ledger numbers gifts from 1 in the order they came: 1 is `keo`, 2 is `banh`.
  const rules = [1, 2].map((giftRef) => live.ledger.booking.gift(giftRef).allocation?.rule);
  assert.deepEqual(rules, ['receiver', 'gameplay']);
});

test('a Dancer who goes on break leaves the shares of the open session, and one who comes joins them', (t) => {
  const { live } = openLive(t);
  const roster = (...ids: string[]) => ({ roster: ids.map((id) => ({ id, name: id })) });
  const shares = (giftRef: number) => live.ledger.booking.gift(giftRef).allocation?.parts.map((part) => part.dancerId);
  live.rooms.setRoomConfig('phong', { ...roster('lan', 'mai'), groupGifts: ['nhom'] });
  live.gifts.simulate('phong', { giftId: 'keo', members: ['lan', 'mai'] });
  // `thu` is named twice on purpose: the session's members must hold her once, or she could count
  // twice in a split.
  live.rooms.setRoomConfig('phong', roster('lan', 'thu', 'thu'));
  // A patch without a roster must leave the session's members alone.
  live.rooms.setRoomConfig('phong', { roomName: 'Mới' });
  const [session] = live.ledger.sessions.openSessions();
  assert.deepEqual(session?.rules.members, ['lan', 'thu']);
  // Gift 1 came while `mai` was on stage, yet it is split among those who are members now.
  live.rounds.splitPending('phong', []);
  assert.deepEqual(shares(1), ['lan', 'thu']);

  // From here on no allocation can be written, so pairing a guest fails after the session's new
  // rules have gone in.
  live.ledger.db.exec(
    `CREATE TEMP TRIGGER full BEFORE INSERT ON allocations BEGIN SELECT RAISE(FAIL, 'disk full'); END`,
  );
  live.gifts.simulate('phong', { giftId: 'keo', members: ['lan', 'thu'], to: { id: '77' } });
  const change = { ...roster('lan'), receivers: { 77: { dancerId: 'lan' } } };
  // The rules with `lan` alone are already stored when the pairing fails; they have to be taken
  // back to `lan` and `thu`.
  assert.throws(() => live.rooms.setRoomConfig('phong', change), /disk full/);
  assert.deepEqual(
    live.ledger.sessions.openSessions()[0]?.rules.members,
    ['lan', 'thu'],
    'a refused change takes nobody',
  );
});

test('a stored room is read part by part: its faults read as defaults', (t) => {
  const test = openLive(t);
  // Writes past the checks of `setRoomConfig`, as an older or damaged file would.
  const store = (room: object) => {
    test.live.config.setRoom('phong', { ...room });
    return test.live.rooms.roomConfig('phong');
  };
  const read = store({
    account: 5,
    tudo: { rows: 1 },
    autoHide: { on: 'yes' },
    idolLook: { picture: 'missing' },
    sticker: { showPlays: true, columns: 4 },
    gameplayGifts: [{ giftId: 'cu', credit: 'none' }, 'x'],
    groupGifts: ['nhom'],
  });
  assert.deepEqual([read.account, read.tudo.rows, read.autoHide.on, read.sticker.columns], ['', 10, true, 4]);
  // The entry that is no object is dropped and its neighbour kept. A stored gift without `show`
  // reads as `both`, whereas a change gives it `widget`; the old group gift joins the list under
  // the name `GROUP`.
  assert.deepEqual(
    read.gameplayGifts.map(({ giftId, name, show }) => [giftId, name, show]),
    [
      ['cu', '', 'both'],
      ['nhom', 'GROUP', 'widget'],
    ],
  );
  assert.equal(read.idolLook.picture, 'always', 'a default of former days');
  // Naming `idolLook` in a change also stores `idolLookSet`, which marks `missing` as chosen, so
  // it is no longer replaced on reading.
  test.live.rooms.setRoomConfig('phong', { idolLook: { picture: 'missing' } });
  assert.equal(test.restart().rooms.roomConfig('phong').idolLook.picture, 'missing');
});

test('a value of a newer version puts its part at the defaults, is told, and outlives changes of other parts', (t) => {
  const test = openLive(t);
  const newer = { duel: { boutSec: 90, tiePolicy: 'x' }, giftDancers: [['5655', 'lan']], solo: { baseSec: 90 } };
  const file = join(test.dir, 'live-config.json');
  // Some editors begin a file with a byte order mark.
  test.restart(() => writeFileSync(file, `\ufeff${JSON.stringify({ rooms: { phong: newer } })}`));
  // Call it only after a change has rewritten the file: `JSON.parse` fails on the byte order mark.
  const stored = () => JSON.parse(readFileSync(file, 'utf8')).rooms.phong;
  const pages = () => test.live.rooms.faults('phong').map((fault) => /“(.+)”/.exec(fault)?.[1]);
  const { duel, solo } = test.live.rooms.roomConfig('phong');
  // One unknown value costs the whole part: the stored 90 of `duel` is not used either, while
  // `solo` beside it is read.
  assert.deepEqual([duel.boutSec, solo.baseSec], [DUEL_DEFAULTS.boutSec, 90]);
  assert.deepEqual(pages(), ['Duel Dance (PK)', 'Anchor & quà riêng']);

  test.live.rooms.setRoomConfig('phong', { solo: { baseSec: 60 } });
  assert.deepEqual([stored().duel, stored().giftDancers, stored().solo.baseSec], [newer.duel, newer.giftDancers, 60]);
  // Naming the unread parts gives up their stored form. The change is laid over the defaults in
  // use, so `tiePolicy: 'x'` goes and the faults end.
  test.live.rooms.setRoomConfig('phong', { duel: { boutSec: 30 }, giftDancers: {} });
  assert.deepEqual([pages(), stored().duel], [[], { ...DUEL_DEFAULTS, boutSec: 30 }]);
});

test('a configuration that makes no sense is set aside, and never written over', (t) => {
  t.mock.method(console, 'error', () => {});
  const test = openLive(t);
  const file = join(test.dir, 'live-config.json');
  // One is cut off; the others are valid JSON of the wrong shape.
  for (const text of ['null', '[1]', '{"rooms": ', '{"rooms": [{"roomName": "A"}]}']) {
    test.restart(() => writeFileSync(file, text));
    assert.deepEqual([...test.live.config.rooms], []);
    test.live.rooms.setRoomConfig('phong', { roomName: 'Mới' });
    // Without such a file the empty name leads to the directory itself, and reading that fails the
    // test.
    const aside = readdirSync(test.dir).find((name) => name.endsWith('.hong')) ?? '';
    assert.equal(readFileSync(join(test.dir, aside), 'utf8'), text);
    // The next one may be set aside in another second, under another name.
    rmSync(join(test.dir, aside));
  }
  assert.equal(test.restart().rooms.roomConfig('phong').roomName, 'Mới');
});

const WITH_LINKS = { skip: process.platform === 'win32' && 'Windows links files only with special rights' };

test('a configuration that is held for a moment is waited for', WITH_LINKS, async (t) => {
  const test = openLive(t);
  const file = join(test.dir, 'live-config.json');
  const held = `${file}.held`;
  test.live.rooms.setRoomConfig('phong', { roomName: 'A' });
  // Another process has to give the file back, since `restart` is not awaited and would keep a
  // timer of this one from running.
  const giveBack = `setInterval(() => {
    if (fs.existsSync('${held}')) setTimeout(() => process.exit(fs.renameSync('${held}', '${file}')), 150);
  }, 150); console.log('ready')`;
  const holder = spawn(process.execPath, ['-e', giveBack]);
  t.after(() => holder.kill());
  // Waits until the helper runs, so that its start-up doesn't add to the time the file is held.
  await once(holder.stdout, 'data');
  test.restart(() => {
    // A link to itself can't be read, and gives way to the file in one step.
    renameSync(file, held);
    symlinkSync(file, file);
  });
  assert.equal(test.live.rooms.roomConfig('phong').roomName, 'A');
});

test('settings that the ledger refuses are put back, in the file and in its rules', (t) => {
  const test = openLive(t);
  const { rooms, gifts, ledger } = test.live;
  const before = rooms.setRoomConfig('phong', { giftDancers: { hoa: 'lan' } });
  gifts.simulate('phong', { giftId: 'tim', to: { id: '71' } });
  const change = { giftDancers: { hoa: 'mai' }, receivers: { 71: { dancerId: 'mai' } } };
  // The first failure strikes before the new rules are stored, the second after, when they must be
  // undone as well.
  for (const write of ['UPDATE ON sessions', 'INSERT ON allocations']) {
    ledger.db.exec(`CREATE TEMP TRIGGER full BEFORE ${write} BEGIN SELECT RAISE(FAIL, 'disk full'); END`);
    assert.throws(() => rooms.setRoomConfig('phong', change), /disk full/);
    // Dropped at once, as the next round creates a trigger of the same name.
    ledger.db.exec('DROP TRIGGER full');
    assert.deepEqual(rooms.roomConfig('phong'), before);
    const { giftDancers, receivers } = ledger.sessions.openSessions()[0]?.rules ?? {};
    assert.deepEqual([giftDancers, receivers], [before.giftDancers, undefined]);
  }
  // A fresh start reads the file, so this shows that it was put back too, not just the settings in
  // memory.
  assert.deepEqual(test.restart().rooms.roomConfig('phong'), before);
});

test('whatever the file holds beside known settings survives a change', (t) => {
  const test = openLive(t);
  const file = join(test.dir, 'live-config.json');
  const rooms = { phong: { presets: { seq: 4 }, roomName: 'A' }, __proto__x: {} };
  test.restart(() => writeFileSync(file, JSON.stringify({ sync: { a: 'b' }, rooms })));
  test.live.rooms.setRoomConfig('phong', { roomName: 'B' });
  // On a plain object, assigning to this key would set the prototype and store no room.
  test.live.rooms.setRoomConfig('__proto__', { roomName: 'C' });
  const stored = JSON.parse(readFileSync(file, 'utf8'));
  assert.deepEqual(
    [stored.sync, stored.rooms.phong.presets, stored.rooms.phong.roomName],
    [{ a: 'b' }, { seq: 4 }, 'B'],
  );
  assert.equal(test.restart().rooms.roomConfig('__proto__').roomName, 'C');
});
