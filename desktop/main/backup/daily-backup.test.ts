/*
 * Runs the daily backup against profiles in temporary folders, mostly with a clock and a busy flag
 * that the test sets, and at the end inside the launched app. A test writes a profile, runs the
 * backup and then looks at the day's folder, the pictures shared by all days, and the status.
 * Several tests also stage what a crash, a damaged file or a wrong clock leaves behind. Ledgers
 * that stay open are put into a shared list, so that they are closed when the test ends.
 */
import assert from 'node:assert/strict';
import { statSync } from 'node:fs';
import { cp, mkdir, readdir, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { type TestContext, test } from 'node:test';
import type { Studio } from '../../../common/bridge.ts';
import { GiftLedger, openLedger } from '../../live/ledger/gift-ledger.ts';
import { giftPayload } from '../../live/sources/gift-replay.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';
import { replaceFolder } from './copies.ts';
import { DailyBackup } from './daily-backup.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

/**
 * Keys are paths below the folder, and missing folders are made on the way.
 */
async function write(folder: string, files: Record<string, string>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
}

/**
 * Slashes and sorting make the list the same on every system.
 */
async function filesOf(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)).replaceAll(sep, '/'))
    .sort();
}

/**
 * Months count from 0, so 11 is December. One minute before midnight, local time, lets a test
 * reach the next day with a small step.
 */
const CHRISTMAS = new Date(2026, 11, 25, 23, 59).getTime();

async function open(t: TestContext) {
  // Windows removes no folder in which a file is open.
  const ledgers: { close(): void }[] = [];
  t.after(() => ledgers.map((ledger) => ledger.close()));
  const profile = await makeFolder(t);
  // The backup asks this object anew at each call, so a test changes the time or the busy state by
  // assigning to it.
  const clock = { now: CHRISTMAS, busy: () => false };
  const backup = new DailyBackup({ profile, busy: () => clock.busy(), now: () => clock.now, version: '1.13.5' });
  return { profile, clock, backup, dir: backup.dir, ledgers };
}

test('a day holds the records and databases as they stand, while the app goes on writing', async (t) => {
  const { profile, backup, dir, ledgers } = await open(t);
  await write(profile, {
    'live/live-config.json': '{}',
    'live/gift-list.json': '',
    'app-preferences.json': '{"language":"vi"}',
    'rooms/local/state.json': '{"revision":1}',
    'rooms/local/imports/imports.json': '',
    'rooms/local/assets/a.audio': 'sound',
    'live/skins/pack/a.png': 'a picture',
    'live/skins/.tmp-Ab12Cd/a.png': 'being built',
    'live/skins/.old-pack-0123abcd/a.png': 'set aside',
    'live/skins/.del-pack-0123abcd/a.png': 'being deleted',
    'live/avatars/d/b.png': 'another',
  });
  const ledger = new DatabaseSync(join(profile, 'live/ledger.sqlite'));
  ledgers.push(ledger);
  ledger.exec('PRAGMA journal_mode = WAL; CREATE TABLE gifts (id); INSERT INTO gifts VALUES (1), (2)');
  // The transaction stays open during the backup, so the third gift is written but not committed
  // and must not show up in the copy.
  ledger.exec('BEGIN IMMEDIATE; INSERT INTO gifts VALUES (3)');
  // The second call finds the first still under way and gets the very same result object, even
  // though it asks with force.
  const [made, joined] = await Promise.all([backup.run(), backup.run({ force: true })]);
  ledger.exec('COMMIT');
  assert.equal(joined, made);

  const day = join(dir, '2026-12-25');
  assert.deepEqual(await filesOf(day), [
    'app-preferences.json',
    'live/gift-list.json',
    'live/ledger.sqlite',
    'live/ledger.sqlite-wal',
    'live/live-config.json',
    'rooms/local/imports/imports.json',
    'rooms/local/state.json',
    'thong-tin.json',
  ]);
  const copy = new DatabaseSync(join(day, 'live/ledger.sqlite'));
  assert.equal(copy.prepare('SELECT count(*) AS gifts FROM gifts').get()?.gifts, 2);
  copy.close();

  const record = JSON.parse(await readFile(join(day, 'thong-tin.json'), 'utf8'));
  const { files, bytes, pictures } = record;
  assert.deepEqual(Object.keys(record), ['at', 'day', 'version', 'files', 'bytes', 'pictures']);
  // The 16 bytes are "a picture" with 9 and "another" with 7. The three folders whose names begin
  // with a dot are not counted, and the pictures are not in the day's own folder.
  assert.deepEqual([files, pictures], [5, { files: 2, copied: 2, bytes: 16 }]);
  assert.deepEqual(made, { made: true, day: '2026-12-25', files, bytes, pictures });
  const last = { day: '2026-12-25', at: CHRISTMAS, bytes, files };
  assert.deepEqual(await backup.status(), { dir, keep: 14, days: 1, running: false, error: null, last, today: true });
});

test('a day copied back after a crash has every gift of that day, and the messages that are searched', async (t) => {
  const { profile, backup, dir, ledgers } = await open(t);
  await mkdir(join(profile, 'live'));
  const ledger = new GiftLedger(join(profile, 'live/ledger.sqlite'));
  ledgers.push(ledger);
  const session = ledger.sessions.openSession({ teamId: 'phong', tiktokAccount: 'mia', actor: 'mc' });
  const book = (count: number, from: string) => {
    for (let gift = 1; gift <= count; gift++) {
      ledger.booking.ingest(session, giftPayload({ userId: from, giftId: '5655', msgId: `${from}-${gift}` }));
    }
  };
  book(20, 'an');
  // Makes 4990 more messages directly in the table, which is quicker than booking them. With the
  // 20 gifts there are 5010.
  ledger.db.exec(`WITH RECURSIVE ids (id) AS (VALUES (1) UNION ALL SELECT id + 1 FROM ids WHERE id < 4990)
    INSERT INTO raw_events (session_id, msg_id, received_at, payload, outcome)
    SELECT '${session}', id, 1, '{}', 'combo-repeat' FROM ids`);
  // Taken before the backup, and so without the 100 gifts of the second viewer, which the restored
  // ledger must not have.
  const scores = ledger.boards.received(session);
  await backup.run();
  book(100, 'binh');

  // What a killed app leaves: the log beside the ledger.
  const restored = join(await makeFolder(t), 'profile');
  await cp(profile, restored, { recursive: true });
  // Proves that there really is a newer log beside the ledger; with an empty one the test would
  // pass without testing anything.
  assert.ok((await readFile(join(restored, 'live/ledger.sqlite-wal'))).length > 0);
  // Lays the day over the profile, and its empty log over the newer one, which SQLite would
  // otherwise play into the older ledger.
  await cp(join(dir, '2026-12-25'), restored, { recursive: true });
  const copy = new GiftLedger(join(restored, 'live/ledger.sqlite'));
  ledgers.push(copy);
  assert.deepEqual(copy.db.prepare('PRAGMA integrity_check').get()?.integrity_check, 'ok');
  assert.deepEqual(copy.boards.received(session), scores);
  // Of the 5010 messages, 5000 still have their payload.
  assert.deepEqual(copy.db.prepare(`SELECT COUNT(*) AS kept FROM raw_events WHERE payload <> ''`).get()?.kept, 5000);
  // The message id came along with the gift, so the same gift sent again is recognized and not
  // counted twice.
  assert.equal(
    copy.booking.ingest(session, giftPayload({ userId: 'an', giftId: '5655', msgId: 'an-1' })).outcome,
    'duplicate',
  );
});

test('pictures are copied when they change, and none is forgotten', async (t) => {
  const { profile, backup, dir } = await open(t);
  const pack = join(profile, 'live/skins/pack');
  await write(pack, { 'same.png': 'same', 'moved.png': 'old', 'gone.png': 'gone' });
  await backup.run();
  await rm(join(pack, 'gone.png'));
  // The new text is as long as the old one, so the size can't give the change away.
  await writeFile(join(pack, 'moved.png'), 'new');
  // Sets the time to 1000 seconds after the epoch, far beyond the two seconds by which equal times
  // may differ.
  await utimes(join(pack, 'moved.png'), 1000, 1000);
  const again = await backup.run({ force: true });
  // The source has two files left and just the changed one is copied, with its 3 bytes. The
  // deleted one is no longer counted but stays in the mirror.
  assert.deepEqual(again.made && again.pictures, { files: 2, copied: 1, bytes: 3 });
  assert.deepEqual(await filesOf(join(dir, 'hinh/skins/pack')), ['gone.png', 'moved.png', 'same.png']);
  assert.equal(await readFile(join(dir, 'hinh/skins/pack/moved.png'), 'utf8'), 'new');
});

test('there is one backup a day, and none by itself while a real live is on air', async (t) => {
  const { clock, backup } = await open(t);
  const made = async (force = false) => (await backup.run({ force })).made;
  assert.deepEqual((await backup.status()).last, null);
  clock.busy = () => true;
  // Busy holds back a backup that comes by itself, but not one that is forced.
  assert.deepEqual([await made(), await made(true)], [false, true]);
  // From 23:59 to 00:01, so the 26th has no backup yet, and busy is the one reason for the
  // refusal.
  clock.now += 2 * 60_000;
  assert.equal(await made(), false);
  // When the question itself fails, the backup is made all the same. The second call is refused
  // because the day has one by then.
  clock.busy = () => {
    throw new Error('The ledger is closed.');
  };
  assert.deepEqual([await made(), await made()], [true, false]);
  assert.deepEqual(await backup.days(), ['2026-12-25', '2026-12-26']);

  clock.now += 24 * 3_600_000;
  let checks = 0;
  // Busy at the first two checks and free from the third, so the third day appears only if the
  // timer keeps trying.
  clock.busy = () => ++checks < 3;
  backup.start({ firstMs: 1, everyMs: 1 });
  await t.waitFor(async () => assert.equal((await backup.days()).length, 3), { timeout: 30_000 });
  backup.stop();
  await backup.run(); // else one that is under way would write into the removed folder
});

test('the newest days stay, today always does, and what a crash left is put right', async (t) => {
  const { backup, dir } = await open(t);
  // The 10th to the 23rd of January, all later than the day on the test's clock.
  const days = Array.from({ length: 14 }, (_, index) => `2027-01-${index + 10}`);
  // A day that exists only as .old was moved aside by a replacement that never finished, so it has
  // to get its name back. The folder ghi-chu is no day and must be left alone.
  await write(dir, Object.fromEntries([...days, '2027-02-01.old', 'ghi-chu'].map((day) => [`${day}/live/a`, day])));
  // Leftovers of the other kind: an .old beside a day that is there, and unfinished .tmp entries.
  // All of them go.
  await write(dir, { '2027-01-10.old/a': '', '2026-12-25.tmp/live/ledger.sqlite': 'half', 'b.tmp': '' });
  const oldest = join(dir, '2027-01-10/live/a');
  const whole = 2 ** 28;
  // Grows the file to 256 MiB. Removal shrinks files in steps of 4 MiB, so there are many moments
  // at which a half-removed day could be seen.
  await truncate(oldest, whole);
  // An app killed in between would leave it so.
  const sizes = new Set<number>();
  // Looks about once a millisecond, and a file that is gone counts as whole.
  const looking = setInterval(() => sizes.add(statSync(oldest, { throwIfNoEntry: false })?.size ?? whole), 1);
  // Its clock was wrong for a while.
  await backup.run().finally(() => clearInterval(looking));
  // At its own path the oldest day was seen whole or not at all, never partly shrunk.
  assert.deepEqual([...sizes], [whole]);
  // With the recovered 2027-02-01 and today there are 16 days. The two oldest of January go and 14
  // stay, today among them although its date is the earliest.
  assert.deepEqual(await readdir(dir), ['2026-12-25', ...days.slice(2), '2027-02-01', 'ghi-chu']);
  assert.deepEqual(await filesOf(join(dir, '2026-12-25')), ['thong-tin.json']);

  // The old folder has already been moved aside when the missing one can't take its place, so it
  // must be moved back.
  await assert.rejects(replaceFolder(join(dir, '2027-01-23'), join(dir, 'missing')), { code: 'ENOENT' });
  assert.deepEqual(await filesOf(join(dir, '2027-01-23')), ['live/a']);
});

test('a failed backup leaves nothing behind, and is told until one succeeds', async (t) => {
  const { profile, backup } = await open(t);
  // A folder in the place of the ledger makes SQLite fail to open it.
  await mkdir(join(profile, 'live/ledger.sqlite'), { recursive: true });
  await assert.rejects(backup.run(), /unable to open/);
  assert.match((await backup.status()).error ?? '', /unable to open/);
  // Neither a day nor its unfinished folder is left.
  assert.deepEqual(await readdir(backup.dir), []);
  await rm(join(profile, 'live/ledger.sqlite'), { recursive: true });
  await backup.run();
  assert.equal((await backup.status()).error, null);
});

test('beside a damaged ledger the rest is backed up, and the next start sets the ledger aside', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { profile, backup, dir, ledgers } = await open(t);
  const file = join(profile, 'live/ledger.sqlite');
  await write(profile, { 'live/live-config.json': 'old' });
  const whole = new GiftLedger(file);
  // Finds the first page of the audit table, so that the damage hits this table and the ledger can
  // still be opened.
  const page = whole.db.prepare(`SELECT rootpage FROM sqlite_schema WHERE name = 'audit'`).get();
  // Closing the last connection brings the log into the main file, so the bytes changed below are
  // the ones that count.
  whole.close();
  await backup.run();

  // SQLite counts pages from 1, so page 5 of 4096 bytes starts at byte 16,384.
  const at = (Number(page?.rootpage) - 1) * 4096;
  await writeFile(file, (await readFile(file)).fill(0xff, at, at + 4096));
  await write(profile, { 'live/live-config.json': 'new' });
  const { ledger } = openLedger(file, Date.now);
  // Opening did not notice the damage; the ledger learns of it through the backup that reads the
  // page.
  assert.deepEqual(ledger.faults(), []);
  const message = `Sổ quà ${file} bị hỏng. Hãy mở lại ứng dụng để ghi quà vào sổ mới. Bản sao lưu nằm trong thư mục sao-luu.`;
  await assert.rejects(backup.run({ force: true }), { message });
  assert.deepEqual(ledger.faults(), [message]);
  // The day already has a backup, so nothing runs, and the earlier error must remain in the
  // status.
  assert.equal((await backup.run()).made, false);
  assert.equal((await backup.status()).error, message);
  const day = join(dir, '2026-12-25/live');
  assert.equal(await readFile(join(day, 'live-config.json'), 'utf8'), 'new');
  // The day has the new config, and beside it still a ledger that opens.
  ledgers.push(new GiftLedger(join(day, 'ledger.sqlite')));

  ledger.close();
  const next = openLedger(file, Date.now);
  ledgers.push(next.ledger);
  assert.ok(next.setAside);
});

test('the running app is backed up when a live ends, and when the MC asks, gifts and rooms included', async (t) => {
  const profile = await makeFolder(t);
  const app = await launchApp(profile);
  t.after(() => app.process.kill('SIGKILL'));
  const status = () => app.page.evaluate(() => studio.live.backup());
  assert.equal((await status()).last, null);
  await app.page.evaluate(async () => {
    const roomId = (await studio.getState()).rooms[0]?.id ?? '';
    // A simulated gift opens a live without any connection to a real one, and ending it is what
    // sets off the backup.
    await studio.live.simulate(roomId, '5655', []);
    await studio.live.end(roomId);
  });
  // The backup runs after the call has been answered, so its status is asked for until today's is
  // there.
  await t.waitFor(async () => assert.ok((await status()).today), { timeout: 30_000 });
  const { dir, last, today } = await app.page.evaluate(() => studio.live.backup('run'));
  assert.deepEqual([dir, today], [join(profile, 'sao-luu'), true]);
  const files = await filesOf(join(dir, last?.day ?? ''));
  for (const file of ['live/ledger.sqlite', 'local-server/state.json', 'rooms/local/state.json']) {
    assert.ok(files.includes(file), file);
  }
  await app.quit();
  assert.equal(app.errors(), '');
});
