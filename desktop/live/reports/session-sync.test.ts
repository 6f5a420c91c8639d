/*
 * Runs SessionSync inside a live opened for each test, with a clock that the test moves by hand
 * and servers that live in memory. A test changes sessions through the ledger, lets the timers or
 * `syncNow` start a run, then checks what reached the server and what stays pending.
 * `pc.restart()` followed by a new start shows what outlasts the app: the marks held in memory are
 * made anew from the ledger and from the stored `sync` record of uploads.
 */
import assert from 'node:assert/strict';
import { hash } from 'node:crypto';
import { type TestContext, test } from 'node:test';
import type { SessionExport, StoredCopy } from '../../../common/live/session-export.ts';
import { openLive } from '../testing/open-live.ts';
import { until } from '../testing/until.ts';
import { type ReportServer, ReportServers } from './report-servers.ts';

const actor = 'test';

function syncedLive(t: TestContext) {
  const pc = openLive(t);
  const uploads: SessionExport[] = [];
  let gifts = 0;
  /** An older server, which doesn't tell what it has. */
  const server = (take: (id: string) => void): ReportServer => ({
    rooms: async () => ['phong', 'mot', 'hai'],
    async upload(id, json) {
      // Runs before the upload is recorded: a callback that throws leaves `uploads` as it was, and
      // one that moves the clock makes the upload take that long.
      take(id);
      uploads.push(JSON.parse(Buffer.from(json).toString()));
      return undefined;
    },
    // With null the check for lost copies ends early, so here only marks, rests and hashes decide
    // what is sent.
    copies: async () => null,
  });
  return {
    pc,
    uploads,
    open: (teamId: string, simulated = false) => {
      pc.timers.pass(1);
      return pc.live.ledger.sessions.openSession({
        teamId,
        tiktokAccount: 'studio',
        simulated,
        actor,
        at: pc.timers.now(),
      });
    },
    end: (id: string) => pc.live.ledger.sessions.endSession(id, { actor, at: pc.timers.now() }),
    /** Goes on air with the open session of the first room. */
    collect: () => {
      pc.live.rooms.setRoomConfig('phong', { account: 'studio' });
      pc.live.capture.setKey('khoa-cua-euler');
      pc.live.capture.start('phong');
    },
    send: (id: string) =>
      pc.live.ledger.booking.ingest(id, {
        msgId: String(++gifts),
        userId: 'an',
        giftId: '5',
        diamondCount: 1,
        repeatCount: 1,
      }),
    start: (meanwhile = (_id: string) => {}) => pc.live.sync.startSync(server(meanwhile)),
  };
}

test('real sessions go once when they have changed: within a minute, and ten quiet seconds after their end', async (t) => {
  const { pc, uploads, open, end, collect, send, start } = syncedLive(t);
  const [real, trial] = [open('phong'), open('khac.thu', true)];
  collect();
  assert.equal((await start()).sent, 1);
  // A simulated session is not marked by its gift, so just the real one counts as pending below.
  send(trial);
  send(real);
  assert.equal(pc.live.capture.status().sync.pending, 1);
  const ran = new Promise((resolve) => pc.live.once('sync', resolve));
  pc.timers.pass(50_000);
  assert.equal(pc.live.capture.status().sync.pending, 1, 'not while it is on air');
  // Completes the 60 seconds of the interval. The gift set no quiet timer, because the session is
  // open and its room on air.
  pc.timers.pass(10_000);
  assert.deepEqual(await ran, { state: 'ok', sent: 1, pending: 0, at: pc.timers.now() });
  assert.deepEqual(
    uploads.map(({ session, gifts }) => [session.id, gifts.length]),
    [
      [real, 0],
      [real, 1],
    ],
  );

  // The session is still open, so the start marks it again; its export has the stored hash, and
  // nothing is uploaded.
  pc.restart();
  assert.equal((await start()).sent, 0);
  end(real);
  const ranAgain = new Promise((resolve) => pc.live.once('sync', resolve));
  pc.timers.pass(10_000);
  await ranAgain;
  // Both calls share one run, and that run finds nothing marked.
  await Promise.all([pc.live.sync.syncNow(), pc.live.sync.syncNow()]);
  assert.equal(uploads.length, 3);

  // A new name changes both exports, but a session that was sent long ago is not looked at again.
  const unsent = open('phong');
  send(unsent);
  await pc.live.sync.syncNow();
  // Off air, this drops the stored upload at once. That is why the start 8 days later still sends
  // this session, while `real`, ended and recorded, is past the 7 days.
  end(unsent);
  pc.restart();
  pc.live.rooms.setRoomConfig('phong', { roomName: 'Tên mới' });
  pc.timers.sleep(8 * 86_400_000);
  await start();
  assert.deepEqual(
    uploads.slice(4).map(({ session }) => [session.id, session.roomName]),
    [[unsent, 'Tên mới']],
  );
});

test('a long session is written whole, and known by its text without the name of the PC', async (t) => {
  const { pc, uploads, open, send, start } = syncedLive(t);
  const id = open('phong');
  // SQLite then doesn't wait for the disk at each of the thousand writes.
  pc.live.ledger.db.exec('PRAGMA synchronous = OFF');
  for (let count = 0; count < 1000; count++) send(id);
  await start();
  assert.equal(new Set(uploads[0]?.gifts.map((gift) => gift.id)).size, 1000);
  // Setting `device` after the spread keeps its place among the keys, on which the text and so the
  // hash depend.
  const written = hash('sha1', JSON.stringify({ ...uploads[0], device: null }));
  assert.deepEqual(pc.live.config.get('sync'), { [id]: { hash: written, uploadedAt: undefined } });
});

test('a session that is always refused holds up no other', async (t) => {
  const { pc, uploads, open, start } = syncedLive(t);
  const [refused, later] = [open('mot'), open('hai')];
  const first = await start((id) => assert(id !== refused, 'Phiên quá lớn.'));
  // The first refusal ends the run for this server, so `later` wasn't tried either. The refused
  // one is marked again behind it, and the next run reaches `later` first.
  assert.deepEqual([first.state, first.message, first.pending, uploads.length], ['error', 'Phiên quá lớn.', 2, 0]);
  assert.equal((await pc.live.sync.syncNow()).pending, 1);
  assert.deepEqual(
    uploads.map(({ session }) => session.id),
    [later],
  );
});

test('on air a session waits twenty times as long as its upload took, and what is left goes soon after', async (t) => {
  const { pc, uploads, open, collect, send, start } = syncedLive(t);
  const id = open('phong');
  collect();
  // Each upload now takes 5 seconds, so an open session rests for 20 * 5000 = 100,000 ms: still at
  // 99,000, no longer at 100,000.
  await start(() => pc.timers.pass(5000));
  const sentAfter = async (ms: number) => {
    send(id);
    pc.timers.pass(ms);
    await pc.live.sync.syncNow();
    return uploads.length;
  };
  assert.deepEqual([await sentAfter(99_000), await sentAfter(1000)], [1, 2]);

  const goesSoonAfter = async (ending: () => unknown) => {
    const before = await sentAfter(0);
    ending();
    pc.timers.pass(10_000);
    await until(() => uploads.length > before);
  };
  await goesSoonAfter(() => pc.live.capture.stop());
  // Stopping cleared the old rests, but the upload that followed began a new one of 100 seconds.
  assert.equal(await sentAfter(10_000), 3, 'corrections in a paused room wait as on air');
  collect();
  const offline = { state: 'disconnected', code: 4005, reason: 'Hết live', retryInMs: 30_000 } as const;
  await goesSoonAfter(() => pc.sources.at(-1)?.report(offline));
  // The room already counted as off air since the report above. A status without a room clears the
  // rests all the same, so the session goes again.
  await goesSoonAfter(() => pc.live.capture.stop());
  collect();
  // It has rested for one server, not for the next.
  const next = reportServer(['phong']);
  assert.equal(await sentAfter(0), 5);
  pc.live.sync.changeServer(next);
  await until(() => next.held.size === 1);
});

test('a live that ends during its upload is sent again, if need be with the next start', async (t) => {
  const { pc, uploads, open, end, start } = syncedLive(t);
  open('phong');
  // The text being sent still says that the session is open. Its end marks it anew during the
  // upload, so this upload isn't recorded; otherwise the start after 8 days would take the session
  // as settled.
  assert.equal((await start((id) => uploads.length === 0 && end(id))).pending, 1);
  pc.restart();
  pc.timers.sleep(8 * 86_400_000);
  await start();
  assert.deepEqual(
    uploads.map(({ session }) => session.endedAt !== null),
    [false, true],
  );
});

/** A server with these rooms, which tells what it has. */
function reportServer(rooms: string[], held = new Map<string, StoredCopy & { gifts: number }>()) {
  let uploads = 0;
  const server = {
    held,
    isAway: false,
    rooms: async () => rooms,
    async upload(id: string, json: Uint8Array) {
      assert(!server.isAway, 'Mất kết nối.');
      const { session, gifts }: SessionExport = JSON.parse(Buffer.from(json).toString());
      const uploadedAt = ++uploads;
      held.set(id, { id, endedAt: session.endedAt, uploadedAt, gifts: gifts.length });
      return uploadedAt;
    },
    // Ids that it doesn't hold are left out, which is how the PC learns of a loss.
    copies: async (ids: readonly string[]) => ids.flatMap((id) => held.get(id) ?? []),
  };
  return server;
}

test('a live goes whole to the server that has its room, whichever the PC works with, and however late', async (t) => {
  const { pc, open, end, send } = syncedLive(t);
  const [company, next] = [reportServer(['phong', 'xoa']), reportServer(['khac'])];
  const finish = (id: string) => {
    send(id);
    end(id);
  };
  const first = open('phong');
  await pc.live.sync.startSync(company);
  finish(first);
  pc.live.sync.changeServer(next);
  await pc.live.sync.syncNow();
  assert.equal(company.held.get(first)?.gifts, 1);

  const later = [open('phong'), open('xoa')];
  for (const id of later) send(id);
  await pc.live.sync.syncNow();
  company.isAway = true;
  later.forEach(finish);
  assert.equal((await pc.live.sync.syncNow()).pending, 2);
  pc.restart();
  pc.timers.sleep(8 * 86_400_000);
  // `company` is still away and would turn the run into an error, so `ok` shows that it wasn't
  // tried.
  assert.deepEqual([(await pc.live.sync.startSync(next)).state, next.held.size], ['ok', 0]);
  // It has moved, a room was deleted there, and a run is under way when the PC learns of its new address.
  pc.restart();
  const moved = reportServer(['phong'], company.held);
  // Called in the middle of the run for `next`. Since the present server has changed by the end of
  // that run, marks without an owner are kept for the following one.
  next.copies = async () => {
    pc.live.sync.changeServer(moved);
    return [];
  };
  await pc.live.sync.startSync(next);
  await pc.live.sync.syncNow();
  // `moved` fills the same map as `company`. It gets the live of `xoa` too, as it shares `phong`
  // with the server that had both.
  const whole = [first, ...later].map((id) => [company.held.get(id)?.gifts, company.held.get(id)?.endedAt !== null]);
  assert.deepEqual(whole, [
    [1, true],
    [2, true],
    [2, true],
  ]);
});

test('a server that was put back to a backup gets again what it has lost, and no more', async (t) => {
  const { pc, open, end } = syncedLive(t);
  const server = reportServer(['phong']);
  const ids = Array.from({ length: 5 }, () => {
    const id = open('phong');
    end(id);
    return id;
  });
  await pc.live.sync.startSync(server);
  const [lost = '', older = '', , unfinished = '', known = ''] = ids;
  server.held.delete(lost);
  const change = (id: string, copy: Partial<StoredCopy>) => Object.assign(server.held.get(id) ?? {}, copy);
  change(older, { uploadedAt: 0 });
  // Of these an older version has kept the hash alone.
  const uploads = pc.live.config.get('sync') as object;
  // Without a stored `uploadedAt` just the end can be compared: `unfinished` differs and goes
  // again, `known` doesn't.
  pc.live.config.set('sync', { ...uploads, [unfinished]: 'hash', [known]: 'hash' });
  change(unfinished, { endedAt: null });
  change(known, { uploadedAt: 0 });
  pc.restart();
  pc.timers.sleep(30 * 86_400_000);
  // After 30 days all five are settled, so the three come from the comparison of copies: `lost`,
  // `older` and `unfinished`.
  assert.equal((await pc.live.sync.startSync(server)).sent, 3);
  assert.deepEqual([server.held.size, server.held.get(known)?.uploadedAt], [5, 0]);

  // Also after a new session has taken back a clock that was wrong.
  server.held.delete(lost);
  pc.timers.setPcBack(365 * 86_400_000);
  pc.timers.followPc();
  // The clock now lies far before the last question. The distance counts in either direction, so
  // the server is asked again.
  assert.equal((await pc.live.sync.syncNow()).sent, 1);
});

test('a server has the lives of all rooms that it has or had', async (t) => {
  const servers = new ReportServers(openLive(t).live.config);
  const rooms: string[] = [];
  servers.add(reportServer(rooms));
  const owned = async (...now: string[]) => {
    // Changes the array in place, because the server answers with this same array.
    rooms.splice(0, Infinity, ...now);
    return [...(await servers.owners()).keys()].sort().join('');
  };
  assert.equal(await owned('a', 'b'), 'ab');
  assert.equal(await owned('c', 'b'), 'abc');
  assert.equal(await owned('d'), 'd', 'nothing tells that it is the same');
  // `a` ties it to the first group of rooms and `d` to the second, which makes them one server's.
  assert.equal(await owned('a', 'd'), 'abcd');
});
