/*
 * Plays twenty days of lives on two PCs that report to two servers, and then checks that each
 * server has every gift it is due exactly once. Connections fail, PCs restart, servers change and
 * older folders are put back, all decided by random numbers from a fixed seed. The servers are
 * real stores behind a small in-process interface. During the run, each server's set of kept gifts
 * records what a PC can no longer send again, and the final check adds what the PCs still know.
 */
import assert from 'node:assert/strict';
import { cpSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { createLiveStore, type LiveStore } from '../../../server/reports/live-store.ts';
import type { ReportServer } from '../../live/reports/report-servers.ts';
import { seeded } from '../../live/sources/seeded-random.ts';
import { openLive } from '../../live/testing/open-live.ts';
import { makeFolder } from '../testing/pc.ts';

const actor = 'test';
const DAY = 86_400_000;

/** The real reports of a server with these rooms. */
async function openReports(t: TestContext, rooms: string[]) {
  // Replaced when a backup is put back, so the functions below read the variable at each call and
  // don't hold on to one store.
  let store: LiveStore;
  // Before its folder goes: Windows removes none in which a file is open.
  t.after(() => store.close());
  const dir = await makeFolder(t);
  const copies = await makeFolder(t);
  const backups: string[] = [];
  store = createLiveStore(dir);
  let uploads = 0;
  const server: ReportServer = {
    rooms: async () => rooms,
    async upload(_id, json) {
      assert(!reports.isAway, 'Mất kết nối.');
      // The counter isn't set back with the store, so no two uploads get the same number, even
      // after an older backup has returned.
      return (await store.putSession(JSON.parse(Buffer.from(json).toString()), ++uploads)).uploadedAt;
    },
    async copies(ids) {
      assert(!reports.isAway, 'Mất kết nối.');
      // Ids that the store doesn't know are left out of the answer.
      const sessions = ids.flatMap((id) => store.session(id) ?? []);
      return sessions.map(({ id, ended_at, uploaded_at }) => ({ id, endedAt: ended_at, uploadedAt: uploaded_at }));
    },
  };
  const reports = {
    server,
    rooms,
    isAway: false,
    /** What they must still have when its PC has forgotten it. */
    kept: new Set<string>(),
    gifts: () => store.listSessions().flatMap(({ id }) => [...store.giftRows(id)].map((gift) => gift.user_id)),
    backUp() {
      const copy = join(copies, String(backups.length));
      cpSync(dir, copy, { recursive: true });
      backups.push(copy);
    },
    putBack(which: number) {
      // The argument is a fraction from 0 up to 1: 0.6 with three backups gives index 1. With no
      // backups the index is 0, nothing is found and the store stays as it is.
      const copy = backups[Math.floor(which * backups.length)];
      if (copy === undefined) return;
      store.close();
      rmSync(dir, { recursive: true });
      cpSync(copy, dir, { recursive: true });
      store = createLiveStore(dir);
      // What the older folder lacks is struck off, as the PC that sent it has forgotten it and
      // nobody could deliver it again.
      reports.kept = new Set(reports.gifts().filter((gift) => reports.kept.has(gift)));
    },
  };
  return reports;
}

test('after weeks of lives, kills, changes of server and backups put back, each owner has every gift once', async (t) => {
  const random = seeded(3);
  const chance = (probability: number) => random() < probability;
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const owners = await Promise.all([['a1', 'a2'], ['b1']].map((rooms) => openReports(t, rooms)));
  const pcs = [openLive(t), openLive(t)].map((pc) => ({ pc, owner: pick(owners), backups: [] as string[] }));
  const copies = await makeFolder(t);
  let gifts = 0;
  for (const { pc, owner } of pcs) await pc.live.sync.startSync(owner.server);

  for (let day = 0; day < 20; day++) {
    for (const owner of owners) {
      owner.isAway = chance(0.3);
      if (chance(0.2)) owner.backUp();
      if (chance(0.1)) owner.putBack(random());
    }
    for (const at of pcs) {
      const { pc, owner } = at;
      const { sessions, booking, db } = pc.live.ledger;
      db.exec('PRAGMA synchronous = OFF');
      const teamId = pick(owner.rooms);
      // A session that wasn't ended on an earlier day is carried on, so later gifts change a
      // report that may already be uploaded.
      const id = sessions.openSessionOf(teamId)?.id ?? sessions.openSession({ teamId, tiktokAccount: 'studio', actor });
      for (let part = 0; part < 3; part++) {
        pc.timers.pass(1);
        // The counter is shared by both PCs, which makes each id unique, and the prefix, as in
        // "a1-7", tells at the end whose gift it was.
        const userId = `${teamId}-${++gifts}`;
        booking.ingest(id, { msgId: userId, userId, giftId: '5', diamondCount: 1, repeatCount: 1 });
        if (chance(0.5)) await pc.live.sync.syncNow();
      }
      if (chance(0.7)) sessions.endSession(id, { actor });
      if (chance(0.2)) {
        at.owner = pick(owners);
        pc.live.sync.changeServer(at.owner.server);
        await pc.live.sync.syncNow();
      }
      // Not awaited here, so that the copy and the restart below can fall into the middle of a
      // sync.
      const run = chance(0.5) && pc.live.sync.syncNow();
      if (chance(0.2)) {
        at.backups.push(join(copies, String(gifts)));
        cpSync(pc.dir, join(copies, String(gifts)), { recursive: true });
      }
      if (chance(0.5)) {
        // Without backups the pick is undefined, and the PC just restarts with its own folder.
        const backup = chance(0.3) && pick(at.backups);
        // The PC is about to lose its later memory, so what the servers hold at this moment must
        // survive whatever it sends afterwards.
        if (backup) for (const { kept, gifts } of owners) for (const gift of gifts()) kept.add(gift);
        pc.restart(() => {
          if (!backup) return;
          rmSync(pc.dir, { recursive: true });
          cpSync(backup, pc.dir, { recursive: true });
        });
        pc.timers.sleep(pick([1, 9]) * DAY);
        await run;
        await pc.live.sync.startSync(at.owner.server);
      }
      await run;
    }
  }

  for (const owner of owners) owner.isAway = false;
  // Each PC first syncs with its present server and then with the next one, so that both servers
  // hear from both PCs while none is away.
  for (const owner of owners) {
    for (const { pc } of pcs) {
      await pc.live.sync.syncNow();
      pc.live.sync.changeServer(owner.server);
      await pc.live.sync.syncNow();
    }
  }
  for (const { rooms, gifts, kept } of owners) {
    const due = new Set(kept);
    for (const { pc } of pcs) {
      const { sessions, boards } = pc.live.ledger;
      const own = sessions.allSessions().filter(({ teamId }) => rooms.includes(teamId));
      for (const { id } of own) for (const { userId } of boards.exportGifts(id)) due.add(userId);
    }
    const has = gifts();
    // A set drops repeats, so equal sizes mean that no gift is stored twice.
    assert.equal(new Set(has).size, has.length);
    assert(has.every((gift) => rooms.includes(gift.split('-')[0] ?? '')));
    assert.deepEqual(
      [...due].filter((gift) => !has.includes(gift)),
      [],
    );
  }
});
