/*
 * Measures how long the widget state and the panel's snapshot take in a heavily loaded room, then
 * the processor share of a storm of gifts. It builds a `LiveService` in a temporary folder, books
 * gifts through `send` and calls `measure` before any game and during several. `send` moves the
 * shared `now` and `sent`, and `sessionId` decides where it books, so the order of the sections
 * matters. Measuring books gifts as well: 31 for a report, 62 for a `measure`.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AUTO_KINDS } from '../../common/live/profile-card.ts';
import { figure, median, round } from '../../scripts/testing/figures.ts';
import { LiveService } from './live-service.ts';
import { picture } from './testing/packs.ts';
import { quietTimers } from './timers.ts';

const GIFTS = 20_000;

const dir = mkdtempSync(join(tmpdir(), 'live-'));
try {
  const protect = { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => '' };
  // Each gift comes at a moment of its own, however fast they are booked.
  let now = Date.now();
  const timers = { ...quietTimers, now: () => now };
  const live = new LiveService({ dir, protect, timers, fetchImage: async () => Response.error() });
  const ids = Array.from({ length: 24 }, (_, index) => `dancer-${index}`);
  const face = (index: number) => picture(64, 64, `#${String(index).padStart(6, '0')}`);
  const portraits = await Promise.all(
    ids.map(async (id, index) => ({ id, avatar: `data:image/png;base64,${(await face(index)).toString('base64')}` })),
  );
  await live.avatars.setDancerAvatars(portraits, () => {});
  const photos: string[] = [];
  while (photos.length < 200) photos.push(await live.avatars.saveUploadedAvatar(await face(photos.length)));
  const { giftDancers } = live.rooms.setRoomConfig('phong', {
    roster: ids.map((id) => ({ id, name: `Dancer ${id}` })),
    giftDancers: Object.fromEntries(ids.map((id, index) => [index + 100, id])),
    gameplayGifts: Array.from({ length: 12 }, (_, index) => ({ giftId: index, show: 'both', durationSec: 60 })),
    duel: { order: ids, boutSec: 0 },
    solo: { baseSec: 0 },
    multipk: { order: ids, slots: 5, roundSec: 0 },
    tudo: { turnSec: 0, targetOn: true, target: 100_000_000, onReach: 'stop' },
    giai: {
      contestants: photos.map((photo, index) => ({ name: `Thí sinh ${index}`, dancerId: ids[index % 24], photo })),
      stages: Array.from({ length: 20 }, (_, index) => ({ name: `Chặng ${index}`, start: 'carry', n: 200 })),
    },
    extras: {
      goal: { diamondsTarget: 1_000_000, likesTarget: 1_000_000 },
      profileBorder: {
        cards: ids.map((id, index) => ({
          id: String(index).padStart(8, '0'),
          avatar: index < 3 ? { source: 'auto', ref: AUTO_KINDS[index] } : { source: 'dancer', ref: id },
        })),
      },
    },
  });
  const newSession = () => {
    live.capture.endSession('phong');
    // Puts the new session's first gift later than the end of the old session.
    now++;
    live.gifts.simulate('phong', { giftId: '100', members: ids });
    return live.ledger.sessions.openSessions()[0]?.id ?? '';
  };
  let sessionId = newSession();
  const gifts = Object.keys(giftDancers);
  let sent = 0;
  const send = () => {
    // 7919 and 5000 share no factor, so 5000 gifts in a row come from 5000 different viewers, in
    // scattered order: 2919, then 838.
    const viewer = `viewer-${(++sent * 7919) % 5000}`;
    // An index past the end of `gifts` falls back to an id from 0 to 11, which the room configures
    // as gameplay gifts.
    const giftId = gifts[sent % 40] ?? String(sent % 12);
    const message = { msgId: String(sent), userId: viewer, nickname: viewer, giftId, diamondCount: sent % 99 };
    live.ledger.booking.ingest(sessionId, message, { receivedAt: ++now });
    // Whatever the script starts next, such as a round, falls after this gift and not at the same
    // moment.
    now++;
  };

  // Filling the ledger need not wait for the disk; the storm at the end runs with `FULL`.
  live.ledger.db.exec('PRAGMA synchronous = OFF');
  while (sent < GIFTS / 10) send();
  measure('no game', 10, 10);

  const { duel, solo, multipk, tudo, giai } = live.formats;
  // `gifts` is a count here and hides the list of gift ids, which `send` still reads.
  const perform = (start: () => unknown, end: () => void, gifts: number) => {
    start();
    for (let gift = 0; gift < gifts; gift++) send();
    end();
  };
  const giaiTurn = () => giai.giaiTurnStart('phong', null);
  giai.giaiStart('phong');
  for (let turn = 1; turn <= 400; turn++) {
    // 0.9 * 20,000 / 400 = 45 gifts a turn, so 18,000 in all on top of the 2,000 from before.
    perform(giaiTurn, () => giai.giaiTurnEnd('phong'), (0.9 * GIFTS) / 400);
    // Every 20th turn closes a stage, except the 400th: 19 stages are closed and the 20th stays
    // open for the measurement.
    if (turn % 20 > 0 || turn === 400) continue;
    giai.giaiReview('phong');
    giai.giaiPublish('phong', null);
    giai.giaiNext('phong');
  }
  giaiTurn();
  measure('a tournament of 200 in its 20th stage, after 400 turns');

  // A round without a countdown may take in a whole evening.
  const evening = (game: string, start: () => unknown) => {
    sessionId = newSession();
    sent = 0;
    // The measurement takes the place of an ending, so the round is still on and holds all its
    // gifts.
    perform(start, () => measure(game), GIFTS);
  };
  evening('one Duel bout', () => {
    duel.duelReady('phong');
    duel.duelStart('phong');
  });
  evening('one Solo', () => solo.soloStart('phong', 'dancer-0'));
  evening('one PK of five', () => multipk.multipkStart('phong'));
  // Each of the 100 short turns brings one gift, so `sent` also moves on to the next Dancer.
  const tudoTurn = () => tudo.tudoStart('phong', `dancer-${sent % 24}`);
  evening('the 101st turn of the free mode, towards a target', () => {
    for (let turn = 0; turn < 100; turn++) perform(tudoTurn, () => tudo.tudoEnd('phong'), 1);
    tudoTurn();
  });
  live.ledger.db.exec('PRAGMA synchronous = FULL');
  live.on('changed', () => {});

  const start = process.cpuUsage();
  for (let second = 0; second < 10; second++) {
    for (let gift = 0; gift < 50; gift++) send();
    // A push waits for 300 ms of changes.
    for (let push = 0; push < 3; push++) JSON.stringify(live.widgets.overlayState('phong'));
  }
  const { user, system } = process.cpuUsage(start);
  // `cpuUsage` counts microseconds, and the storm stands for 10 seconds, or 10,000,000: 2,000,000
  // used make a share of 0.2, shown as 20%.
  const share = (user + system) / 10_000_000;
  figure('a storm of 50 gifts a second with three pushes, share of a core', 100 * share, '%', { under: 25 });
  live.close();

  function measure(game: string, stateMs = 15, snapshotMs = 50): void {
    console.log(`${game}, with ${sent} gifts in the session, after each new one:`);
    report('widget state', stateMs, () => live.widgets.overlayState('phong'));
    report('snapshot of the panel', snapshotMs, () => live.snapshot('phong'));
  }

  function report(what: string, aimMs: number, job: () => unknown): void {
    // Booking comes before the clock starts, so only `job` is timed, and it meets a gift it has
    // not seen yet. An odd number of runs has a single middle value.
    const times = Array.from({ length: 31 }, () => {
      send();
      const start = performance.now();
      job();
      return performance.now() - start;
    });
    figure(what, median(times), 'ms', { under: aimMs }, `at worst ${round(Math.max(...times))} ms`);
  }
} finally {
  rmSync(dir, { recursive: true });
}
