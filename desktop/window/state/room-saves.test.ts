/*
 * Runs the classes that save, switch and follow rooms on one window state, against a main process
 * played by an object that keeps a single room. A save passes through the chain of `RoomSaves` to
 * `api`, which applies the real patch rules to the kept room and answers with a copy. The calls
 * that go through `answer` are logged together with the view's `render` and `leaveRoom`, so tests
 * can check their order. A name put into `failing` makes that call throw.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ConnectionSummary, ShownRoom, StateSnapshot } from '../../../common/bridge.ts';
import type { RoomPatch } from '../../../common/room/room.ts';
import { validateRoomPatch } from '../../../common/room/room-rules.ts';
import { sampleRoom } from '../testing/rooms.ts';
import { LibraryFollower } from './library-follower.ts';
import { RoomSaves } from './room-saves.ts';
import { RoomSwitch } from './room-switch.ts';
import { WindowState } from './window-state.ts';

/** A window whose main process keeps one room, protected by a password, by the real rules. */
function openRoom() {
  const log: string[] = [];
  let room: ShownRoom = { ...sampleRoom(), access: { protected: true, version: 1 } };
  const failing = new Set<string>();
  // Logs before it throws, so a refused call still shows in the order of events.
  const answer = <Result>(name: string, result: () => Result): Result => {
    log.push(name);
    if (failing.has(name)) throw new Error(`${name} failed`);
    return result();
  };
  const state = new WindowState();
  const snapshot = (): StateSnapshot => structuredClone({ ...state.data, rooms: [room] });
  const studio = {
    api: async <Answer>(_method: string, _route: string, body: unknown) =>
      answer('save', () => {
        // `version` stays in the patch: by it the rules notice that the room has changed since the
        // window last took it.
        const { baseVersion: _, ...patch } = body as RoomPatch & { baseVersion: unknown };
        room = validateRoomPatch(room, patch, [
          { id: 'a0' },
          { id: 'a1' },
          { id: 'a2' },
          { id: 'a3' },
          { id: 'music' },
        ]);
        return structuredClone(room) as Answer;
      }),
    lockRoom: async () =>
      answer('lock', () => ({ ...room.access, unlocked: false, offline: false, hasOfflineVerifier: true })),
    getState: async () => answer('state', snapshot),
    connect: async () => answer('connect', () => ({ ...snapshot(), rooms: [{ ...room, id: 'company' }] })),
    getConfig: async (): Promise<ConnectionSummary> => ({
      mode: 'company',
      serverUrl: 'http://192.168.1.10:8787',
      hasToken: true,
      roomId: '',
      libraryPath: '',
    }),
  };
  state.take(snapshot());
  state.selectedRoomId = room.id;
  const saves = new RoomSaves({
    studio,
    state,
    act: async (job) => job(),
    checkDancers: () => {},
    onSaved: () => {},
    refresh: async () => state.take(await studio.getState()),
  });
  const view = { render: () => log.push('render'), leaveRoom: () => log.push('leave'), promptLockedRoom: () => {} };
  const storage = { setItem: () => {} };
  const roomSwitch = new RoomSwitch({ studio, state, saves, view, storage });
  // `stored` is a function because every save puts a new object into `room`; a plain property
  // would keep showing the first one.
  return { state, saves, roomSwitch, view, failing, log, snapshot, stored: () => room };
}

test('a library asked for before a change is not shown after it', async () => {
  const { state, saves, view, snapshot } = openRoom();
  const answers = [snapshot()];
  const getState = async () => {
    const older = answers.pop();
    // Only the first call finds an older snapshot to pop. The save made inside it raises
    // `state.epoch`, so the follower discards that answer and asks again, and the second answer
    // has the new name.
    if (older) await saves.saveRoom({ name: 'Tên mới' });
    return older ?? snapshot();
  };
  await new LibraryFollower({ studio: { getState }, state, saves, view }).refresh();
  assert.equal(state.room()?.name, 'Tên mới');
});

test('saves run one after another, each from the room as the one before left it', async () => {
  const { state, saves, failing, stored } = openRoom();
  const addSlot = () =>
    saves.saveRoom(({ categories }) => ({ categories: categories.map((one) => ({ ...one, slots: one.slots + 1 })) }));
  // Both are called before either is sent. The slots go from 40 to 41 to 42 because the function
  // gets the room only when its turn comes; two changes worked out from the same room would both
  // say 41.
  await Promise.all([addSlot(), addSlot()]);
  assert.equal(stored().categories[0]?.slots, 42);
  assert.equal(state.room()?.version, 3);

  const refused = saves.saveRoom(() => {
    throw new Error('Phòng đã thay đổi.');
  });
  // Queued behind a save that raises: the failure reaches its own caller only, and the chain goes
  // on from 42 to 43.
  const next = addSlot();
  await assert.rejects(refused, { message: 'Phòng đã thay đổi.' });
  await next;
  assert.equal(stored().categories[0]?.slots, 43);

  failing.add('save');
  await assert.rejects(addSlot());
  assert.equal(state.room()?.categories[0]?.slots, 43);
  assert.equal(state.busy, 0);
});

test('whoever flushes the mixer waits for every edit before, as the window does when it closes', async () => {
  const { saves, stored } = openRoom();
  void saves.saveRoom({ name: 'Phòng A' });
  void saves.saveRoom({ name: 'Phòng B' });
  // No mixer settings wait here, so the flush puts an empty job at the end of the chain, and that
  // job runs only after both names are saved.
  await saves.flushSettings();
  assert.equal(stored().name, 'Phòng B');
});

test('a save that waits for a room that gets locked sends nothing', async () => {
  const { state, saves, log } = openRoom();
  const first = saves.saveRoom({ name: 'Phòng A' });
  const second = saves.saveRoom({ name: 'Phòng B' });
  // Locks the room between the two saves. The second was accepted while the room was open, but
  // looks it up only at its turn, and so raises before it reaches `api`.
  void first.then(() => state.forgetRoom('sample'));
  await assert.rejects(second, { message: 'Hãy mở khóa phòng trước khi lưu.' });
  assert.deepEqual(log, ['save']);
});

test('locking by hand saves the mixer first, and locks even when that fails', async () => {
  const { state, saves, roomSwitch, failing, log } = openRoom();
  const settings = { ...state.requireRoom().settings, musicVolume: 0.5 };
  saves.saveSettingsSoon(settings);
  failing.add('save');
  await assert.rejects(roomSwitch.lockCurrentRoom(), { message: 'save failed' });
  // The failed save is raised only after the lock and the last render, which is why both still
  // appear.
  assert.deepEqual(log, ['leave', 'save', 'lock', 'render']);
  assert.equal(state.room()?.locked, true);
  assert.deepEqual(state.room()?.pads, []);
  assert.equal(saves.settingsWait, false);
});

test('another server is asked once the mixer is saved; refused, the open room stays', async () => {
  const { state, saves, roomSwitch, failing, log } = openRoom();
  const server = { serverUrl: 'http://192.168.1.10:8787', token: 'k'.repeat(24) };
  saves.saveSettingsSoon({ ...state.requireRoom().settings, musicVolume: 0.5 });
  failing.add('connect');
  await assert.rejects(roomSwitch.changeServer(server), { message: 'connect failed' });
  // The edit is saved without waiting for its half second. `connect` fails before another room is
  // selected, so the window renders the old one again.
  assert.deepEqual(log, ['leave', 'save', 'connect', 'render']);
  assert.equal(state.requireRoom().settings.musicVolume, 0.5);

  failing.clear();
  await roomSwitch.changeServer(server);
  assert.equal(state.selectedRoomId, 'company');
  assert.equal(state.config?.mode, 'company');
});

test('a change refused for another computer’s can be tried again at once', async () => {
  const { saves, stored } = openRoom();
  // Changes the kept room behind the window's back. The first save sends the older version and is
  // refused, which makes `RoomSaves` refresh the state; the second then sends the current version.
  stored().version += 1;
  await assert.rejects(saves.saveRoom({ name: 'Tên mới' }), /another computer/);
  assert.equal((await saves.saveRoom({ name: 'Tên mới' })).name, 'Tên mới');
});
