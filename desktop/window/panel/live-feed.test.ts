/*
 * Runs the feed, and the drafts that follow it, against a live service with hand-driven timers.
 * Each test opens a feed of its own, changes the fields of `window` or the service itself, and
 * then compares the logged calls, the notices and the snapshot shown. Where order matters, a test
 * shuts the gate before it starts a request, makes its change, and opens the gate afterwards.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import type { ShownRoom } from '../../../common/bridge.ts';
import type { DuelSettings } from '../../../common/live/game-settings.ts';
import type { LiveStatus } from '../../../common/live/live.ts';
import type { RoomLivePatch } from '../../../common/live/live-config.ts';
import { openLive } from '../../live/testing/open-live.ts';
import { TestTimers } from '../../live/testing/timers.ts';
import { danceRoom, sampleRoom } from '../testing/rooms.ts';
import { Drafts } from './drafts/drafts.ts';
import { LiveFeed, type Snapshot } from './live-feed.ts';

/** A feed in front of a real live service. While `gate` is shut, answers that are read already don't arrive. */
async function openFeed(t: TestContext) {
  const { live } = openLive(t);
  const timers = new TestTimers();
  const window = {
    room: danceRoom() as ShownRoom | undefined,
    visible: true,
    gate: Promise.resolve(),
    avatarFailure: '',
    focused: null as unknown,
  };
  const calls: string[] = [];
  const notices: string[] = [];
  // Logs and reads at once, then waits. The copy keeps what the service knew when it was asked, so
  // a change made while the gate is shut is missing from the answer.
  const answer = async <Value>(call: string, read: () => Value) => {
    calls.push(call);
    const value = structuredClone(read());
    await window.gate;
    return value;
  };
  const setRoom = (id: string, patch: RoomLivePatch) =>
    answer(`setRoom ${id}`, () => live.rooms.setRoomConfig(id, patch));
  const toast = (message: string) => void notices.push(message);
  const feed: LiveFeed = new LiveFeed({
    live: {
      snapshot: (id) => answer(`snapshot ${id}`, () => live.snapshot(id) as Snapshot),
      setRoom,
      setAvatars: (id) =>
        answer(`setAvatars ${id}`, () => {
          if (window.avatarFailure) throw new Error(window.avatarFailure);
          return 0;
        }),
    },
    getRoom: () => window.room,
    isVisible: () => window.visible,
    toast,
    timers,
    // `drafts` is declared further down, so nothing may refresh the feed before both exist.
    onChange: () => drafts.follow(),
  });
  const drafts = new Drafts({
    feed,
    setRoom: (id, change) => (typeof change === 'function' ? assert.fail() : setRoom(id, change)),
    toast,
    redraw: () => {},
    focused: () => window.focused,
    timers,
  });
  await feed.refresh();
  // A request waits on the gate that stood when it was made. The returned function opens that gate
  // alone, so two shut gates can be opened in either order.
  const shut = () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    window.gate = promise;
    return resolve;
  };
  // The turn of the event loop after the timers lets the promises they started run on before the
  // test looks.
  const pass = async (ms: number) => {
    timers.pass(ms);
    await settle();
  };
  return { live, feed, drafts, window, timers, calls, notices, shut, pass };
}

test('the live side gets the Dancers who are there, and only when they have changed', async (t) => {
  const { feed, window, calls } = await openFeed(t);
  // The new room's Dancers differ from the stored ones, so they are sent and the snapshot is read
  // again. `splice` also empties the log for the next step.
  assert.deepEqual(calls.splice(0), ['snapshot dance', 'setRoom dance', 'snapshot dance', 'setAvatars dance']);
  const { config } = feed.shown!.snapshot;
  await feed.refresh();
  assert.deepEqual(calls.splice(0), ['snapshot dance']);
  // Each answer is a fresh copy, so this identity holds only because the feed keeps unchanged
  // parts of the earlier snapshot.
  assert.equal(feed.shown?.snapshot.config, config);

  const room = danceRoom();
  Object.assign(room.dancers[0]!, { name: ' An ', color: 'red' });
  window.room = room;
  await feed.refresh();
  assert.deepEqual(feed.shown?.snapshot.config.roster, [
    { id: 'an', name: 'An', color: '#2989ed' },
    { id: 'my', name: 'Thảo My', color: '#e5679b' },
  ]);
  assert.deepEqual(feed.shown?.snapshot.config.onBreak, ['vy']);
});

test('a room that is left or locked during a fetch keeps its Dancers, and isn’t shown', async (t) => {
  for (const next of [sampleRoom(), undefined]) {
    const { live, feed, window, calls, shut } = await openFeed(t);
    const open = shut();
    calls.length = 0;
    const refreshed = feed.refresh();
    // The answer was read for `dance`, but the room is checked again on arrival, before any
    // Dancers are sent.
    window.room = next;
    feed.forget();
    open();
    await refreshed;
    assert.deepEqual([calls, feed.shown, live.rooms.roomConfig('dance').roster.length], [['snapshot dance'], null, 2]);
  }
});

test('a refresh that is asked for during another ends with a snapshot of its own', async (t) => {
  const { live, feed, calls, shut } = await openFeed(t);
  const open = shut();
  calls.length = 0;
  void feed.refresh();
  live.rooms.setRoomConfig('dance', { account: 'moi' });
  // Both calls share one rerun, since the snapshot under way was read before the account changed:
  // two loads in all, not three.
  const asked = [feed.refresh(), feed.refresh()];
  open();
  await Promise.race(asked);
  assert.deepEqual([feed.shown?.snapshot.config.account, calls.length], ['moi', 2]);
});

test('gifts that keep coming never put a redraw off, and other rooms’ bring none', async (t) => {
  const { feed, window, timers, calls, pass } = await openFeed(t);
  calls.length = 0;
  feed.handleEvent({ kind: 'changed', roomId: 'other' });
  assert.deepEqual(timers.waits, []);
  // Twenty gifts 50 ms apart last 1000 ms. The first plans a load at 250 ms and later ones leave
  // it be, so loads run at 250, 500, 750 and 1000 ms. Were the wait restarted by each gift, none
  // would run.
  for (let gift = 0; gift < 20; gift++) {
    feed.handleEvent({ kind: 'changed', roomId: 'dance' });
    await pass(50);
  }
  assert.equal(calls.length, 4);

  window.visible = false;
  feed.handleEvent({ kind: 'changed', roomId: 'dance' });
  assert.deepEqual(timers.waits, [2000]);
  // A status wants its load after 600 ms, sooner than the planned 2000 ms, so it replaces that
  // plan.
  feed.handleEvent({ kind: 'status', status: feed.shown!.snapshot.status });
  assert.deepEqual(timers.waits, [600]);
});

test('a warning is told on any page, a stopped capture once, and failing pictures once a list', async (t) => {
  const { feed, window, notices, calls, pass } = await openFeed(t);
  window.visible = false;
  feed.handleEvent({ kind: 'warning', message: 'Ổ đĩa đầy.' });
  // The repeated error is silent, `connecting` makes the same error news again, and an error
  // without a message gets the default text.
  const states: Partial<LiveStatus>[] = [
    { state: 'error', message: 'Sai khóa.' },
    { state: 'error', message: 'Sai khóa.' },
    { state: 'connecting' },
    { state: 'error', message: 'Sai khóa.' },
    { state: 'error', message: null },
  ];
  for (const state of states)
    feed.handleEvent({ kind: 'status', status: { ...feed.shown!.snapshot.status, ...state } });
  assert.deepEqual(notices.splice(0), ['Ổ đĩa đầy.', 'Sai khóa.', 'Sai khóa.', 'Thu quà đã dừng.']);

  Object.assign(window, { visible: true, avatarFailure: 'Tệp bị chiếm.' });
  window.room!.dancers[0]!.avatar = 'data:image/png;base64,AAAA';
  calls.length = 0;
  // Runs the refresh that the statuses planned for 600 ms while the pages were hidden.
  await pass(1000);
  await feed.refresh();
  await pass(15_000);
  assert.deepEqual([notices, calls.filter((call) => call.startsWith('setAvatars')).length], [['Tệp bị chiếm.'], 2]);
});

const duelOptions = {
  stored: ({ config }: Snapshot) => config.duel,
  patch: (duel: DuelSettings) => ({ duel }),
  preset: 'duel',
} as const;

test('a draft outlasts every snapshot older than its save, and keeps what is typed meanwhile', async (t) => {
  const { live, feed, drafts, window, shut, pass } = await openFeed(t);
  const duel = drafts.part('mode', duelOptions);
  const openOld = shut();
  void feed.refresh();
  // Lets the save through, while the refresh above stays held with its old 60 seconds.
  window.gate = Promise.resolve();
  duel.set({ boutSec: 90, reviveSec: 10 });
  await pass(300);
  window.focused = 'field';
  duel.type({ reviveSec: 20 });
  const openFresh = shut();
  openOld();
  await pass(0);
  // The late snapshot is shown as it was read, but the draft still answers with the saved 90.
  assert.deepEqual([feed.shown?.snapshot.config.duel.boutSec, duel.value.boutSec], [60, 90]);

  live.rooms.setRoomConfig('dance', { duel: { boutSec: 45 } });
  openFresh();
  await feed.refresh();
  // The newer snapshot's 45 replaces the saved 90, while 20, typed since the save, stays.
  assert.deepEqual([duel.value.boutSec, duel.value.reviveSec], [45, 20]);
});

test('what is typed during a save goes to the room that is left, never to the next', async (t) => {
  const { live, feed, drafts, window, notices, shut, pass } = await openFeed(t);
  const duel = drafts.part('mode', duelOptions);
  const open = shut();
  duel.set({ boutSec: 90 });
  await pass(300);
  duel.type({ reviveSec: 20 });
  const left = drafts.leave();
  window.room = undefined;
  feed.forget();
  // Comes after the leave, so neither room may receive 25.
  duel.commit({ reviveSec: 25 });
  open();
  await left;
  window.room = sampleRoom();
  drafts.reset();
  await feed.refresh();
  // Gives a leftover timer time to save into the new room, which must keep its 60 and 30.
  await pass(1000);
  const saved = ['dance', 'sample']
    .map((id) => live.rooms.roomConfig(id).duel)
    .map(({ boutSec, reviveSec }) => [boutSec, reviveSec]);
  assert.deepEqual(
    [saved, duel.value.boutSec, notices],
    [
      [
        [90, 20],
        [60, 30],
      ],
      60,
      [],
    ],
  );
});
