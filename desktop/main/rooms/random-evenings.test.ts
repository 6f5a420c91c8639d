/*
 * Plays random evenings in which two PCs edit, share and discard changes of one room while the
 * server's data is backed up and put back. A seed draws each step, and a set of Dancer names
 * records the work that must survive. Names leave that set only when a PC discards them or a
 * restore removes them from the server. After the steps, both PCs share and sync until the
 * server's room can be compared with the set and with each PC.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { ShownRoom } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import { SERVER_ROOM_CHANGED } from '../../../common/texts/long-texts.ts';
import { seeded } from '../../live/sources/seeded-random.ts';
import { makeFolder, type Pc, startCompany } from '../testing/pc.ts';

/** Each fault that was known when these were chosen replaced somebody's work on one of them. */
const SEEDS = Array.from({ length: 36 }, (_, index) => 109 + index);

const shownRoom = async ({ sync }: Pc) => (await sync.state()).rooms[0] ?? assert.fail();
const namesIn = ({ dancers }: Pick<ShownRoom, 'dancers'>) => dancers.map(({ name }) => name);

/** Two MCs change and share one room, in an order that the seed gives. The Dancers that they add stand for their work. */
async function spendEvening(t: TestContext, seed: number): Promise<void> {
  const random = seeded(seed);
  const dice = (sides: number) => Math.floor(random() * sides);
  const company = await startCompany(t);
  const { id } = await company.room();
  const folders = [await makeFolder(t), await makeFolder(t)];
  const pcs = await Promise.all(folders.map((folder) => company.openPc(folder)));
  await Promise.all(pcs.map(shownRoom));
  // Taken before the first step, so that a restore drawn before any later backup has something to
  // put back.
  let putBack = await company.backUp();
  let added = 0;
  /** All that nobody has given up. */
  const work = new Set<string>();

  const change = ({ edits }: Pc, { version, baseVersion }: ShownRoom, patch: object) =>
    edits.request('PATCH', `/api/rooms/${id}`, { version, baseVersion: baseVersion ?? null, ...patch });
  const addDancer = async (pc: Pc, room: ShownRoom) => {
    const name = `${seed}-${++added}`;
    const dancer = { id: name, name, color: '#e5679b', lists: { s15: [], s30: [], s60: [], special: [] } };
    await change(pc, room, { dancers: [...room.dancers, dancer] });
    // Reached only once the edit was accepted: a refused one throws above, and its name is never
    // expected.
    work.add(name);
  };
  const share = async (pc: Pc, isLast = false) => {
    const refusal = await pc.sharing.publishRoom(id).then(() => '', errorMessage);
    if (refusal !== SERVER_ROOM_CHANGED) return;
    // She takes the server's room, and may add another Dancer while it is on its way, or before she sees it.
    const given = await shownRoom(pc);
    // Read before the discard: only names in `given` that the server lacks are given up. A Dancer
    // added meanwhile is in neither list, so it must survive.
    const shared = namesIn(await company.room());
    const moment = isLast ? 'never' : ['never', 'meanwhile', 'late'][dice(3)];
    // Not awaited yet, so that the next edit can overlap it; a failure becomes false, and then no
    // name is given up.
    const taking = pc.sharing.discardRoomChanges(id).then(
      () => true,
      () => false,
    );
    if (moment === 'meanwhile') await addDancer(pc, given).catch(() => {});
    if (await taking) for (const name of namesIn(given)) if (!shared.includes(name)) work.delete(name);
    if (moment === 'late') await addDancer(pc, given).catch(() => {});
  };

  for (let step = 0; step < 30; step++) {
    const place = dice(2);
    const pc = pcs[place] ?? assert.fail();
    // Of 16 sides, 0 to 5 add a Dancer, 6 to 9 share, and 10 to 15 stand for one act each.
    const act = dice(16);
    if (act < 6) await addDancer(pc, await shownRoom(pc));
    else if (act < 10) await share(pc);
    else if (act < 11) await change(pc, await shownRoom(pc), { settings: { musicVolume: dice(100) / 100 } });
    else if (act < 12) pc.loses = pc.loses ? null : /^PATCH/;
    else if (act < 13) await pc.sync.syncRoom(pc.context);
    else if (act < 14) pcs[place] = await company.openPc(folders[place]);
    else if (act < 15) putBack = await company.backUp();
    else {
      const before = namesIn(await company.room());
      await putBack();
      const left = namesIn(await company.room());
      // Work that was never shared isn't in `before`, so it stays expected after a restore.
      for (const name of before) if (!left.includes(name)) work.delete(name);
    }
  }

  // Two rounds, since the first PC can only get in the second what the other shared in the first.
  for (const pc of [...pcs, ...pcs]) {
    pc.loses = null;
    await share(pc, true);
    await pc.sync.syncRoom(pc.context);
  }
  const names = namesIn(await company.room());
  // Only missing names fail here; a name that was given up may still be in the room.
  assert.deepEqual(
    [...work].filter((name) => !names.includes(name)),
    [],
    `work was replaced on evening ${seed}`,
  );
  for (const pc of pcs) assert.deepEqual(namesIn(await shownRoom(pc)), names, `the PCs differ after evening ${seed}`);
}

test('on random evenings no work is replaced without a question, and both PCs end with the same room', async (t) => {
  await Promise.all(SEEDS.map((seed) => spendEvening(t, seed)));
});
