/*
 * Tests the rules that the game formats share, each against a whole room with its ledger and
 * config file. The first tests cover which games keep others out. The rest stage a crash or a file
 * that cannot be written, by letting the ledger and the file disagree, and check that the match
 * follows the ledger. Most loop over GAME_FORMATS, so a new format needs its entry in the tables
 * here.
 */
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { GAME_FORMATS, type GameFormat } from '../../../../common/live/game-settings.ts';
import { DANCERS, openGameRoom, ROOM } from '../../testing/game-room.ts';

function openGames(t: TestContext) {
  const room = openGameRoom(t, {
    duel: { order: DANCERS },
    multipk: { order: DANCERS },
    giai: { contestants: [{ name: 'A', dancerId: 'chi' }], stages: [{ name: 'Một' }] },
  });
  // How to get each game into a running round, from nothing. Duel and Giai need two steps, as
  // their match opens before its first round.
  const start: Record<GameFormat | 'free', () => unknown> = {
    free: () => room.live.rounds.startRound(ROOM),
    duel() {
      room.formats().duel.duelReady(ROOM);
      room.formats().duel.duelStart(ROOM);
    },
    solo: () => room.formats().solo.soloStart(ROOM, 'an'),
    multipk: () => room.formats().multipk.multipkStart(ROOM),
    tudo: () => room.formats().tudo.tudoStart(ROOM, 'binh'),
    giai() {
      room.formats().giai.giaiStart(ROOM);
      room.formats().giai.giaiTurnStart(ROOM, null);
    },
  };
  return { room, start, file: join(room.dir, 'live-config.json') };
}

/**
 * The phase in which each format stands once its first round has ended.
 */
const AFTER_ITS_ROUND = { duel: 'result', solo: 'after', multipk: 'done', tudo: 'after', giai: 'between' };

test('one round runs at a time, and an unfinished Duel or Solo keeps the others out between rounds', (t) => {
  for (const format of GAME_FORMATS) {
    const { room, start } = openGames(t);
    start[format]();
    assert.equal(room.live.rounds.activeMode(ROOM), format);
    assert.throws(start.tudo, /Vòng trước chưa kết thúc/);
    // Duel, Solo and Multi-PK refuse a free round in words of their own, while Tudo and Giai give
    // the general message about the previous round.
    assert.throws(start.free, format === 'tudo' || format === 'giai' ? /Vòng trước/ : /trước khi mở vòng thường\.$/);
    room.live.rounds.endRound(ROOM);
    assert.throws(() => room.live.rounds.continueRound(ROOM), /Chỉ tiếp tục được vòng Sticker Dance/);
    if (format === 'duel' || format === 'solo') {
      // Ignores case, because the message writes the name with a capital and the key has none.
      const running = new RegExp(`Đang chạy ${format}\\. Kết thúc ${format} trước`, 'i');
      for (const [other, open] of Object.entries(start)) if (other !== format) assert.throws(open, running);
      // The game itself may start afresh over its unfinished match.
      start[format]();
    } else {
      start.free();
    }
    room.live.capture.endSession(ROOM);
    // A trial gift opens a new session, in which the old match must not show.
    room.live.gifts.simulate(ROOM, { giftId: 'hoa' });
    assert.deepEqual([room.view()[format], room.live.rounds.activeMode(ROOM)], [null, null], 'in a new session');
  }
});

test('the tournament names the game whose round it waits for', (t) => {
  const games: Record<Exclude<GameFormat, 'giai'> | 'free', string> = {
    free: 'Sticker Dance',
    duel: 'Duel',
    solo: 'Solo',
    multipk: 'Multi-PK',
    tudo: 'Chế độ tự do',
  };
  for (const [game, name] of Object.entries(games)) {
    const { start } = openGames(t);
    start[game as keyof typeof games]();
    assert.throws(start.giai, new RegExp(`${name}.* Kết thúc .+ trước\\.$`));
  }
});

test('a match whose round closed just before a crash moves on at the next start, with its split', (t) => {
  const onStage = { duel: ['an', 'binh'], solo: [], multipk: ['an', 'binh', 'chi'], tudo: ['binh'], giai: ['chi'] };
  for (const format of GAME_FORMATS) {
    const { room, start } = openGames(t);
    room.set({ splitOnEnd: true });
    start[format]();
    // The gift goes to no Dancer, so after the split the board shows whom the format counted as on
    // stage. Solo names nobody here, hence its empty list.
    room.gift('nobody', 6);
    // Closes the round in the ledger alone, past the rounds service, so the format does not hear
    // of it until the restart.
    room.live.ledger.sessions.endRound(room.view().round?.id ?? 0, { actor: 'mc', at: room.timers.now() });
    room.restart();
    const shown = room.view();
    const credited = shown.roundBoard?.map(({ dancerId }) => dancerId);
    assert.deepEqual([shown[format]?.phase, credited], [AFTER_ITS_ROUND[format], onStage[format]]);
  }
});

test('a match whose round opened just before a crash is in that round at the next start', (t) => {
  type Games = ReturnType<typeof openGames>;
  // Each case brings the room to the point just before a round opens and returns the step that
  // opens it.
  const cases: Record<string, (games: Games) => () => unknown> = {
    bout({ room }) {
      room.formats().duel.duelReady(ROOM);
      return () => room.formats().duel.duelStart(ROOM);
    },
    revive({ room, start }) {
      // A revive needs a defender who has held the stage and then lost. One bout is enough at a
      // streak of 1, and the gift to chi decides the second against her.
      room.set({ duel: { reviveStreak: 1 } });
      start.duel();
      room.live.rounds.endRound(ROOM);
      room.formats().duel.duelNext(ROOM);
      room.formats().duel.duelStart(ROOM);
      room.gift('chi');
      room.live.rounds.endRound(ROOM);
      return () => room.formats().duel.duelRevive(ROOM, 5);
    },
    solo: ({ start }) => start.solo,
    fever({ room, start }) {
      start.solo();
      room.gift('an', 5000);
      return () => room.formats().solo.soloFever(ROOM);
    },
    multipk: ({ start }) => start.multipk,
    tudo: ({ start }) => start.tudo,
    giai({ room }) {
      room.formats().giai.giaiStart(ROOM);
      return () => room.formats().giai.giaiTurnStart(ROOM, null);
    },
  };
  for (const [name, prepare] of Object.entries(cases)) {
    const games = openGames(t);
    const { room, file } = games;
    const matches = () => GAME_FORMATS.map((format) => room.view()[format]);
    const open = prepare(games);
    // The file as it was before the round opened. Put back during the restart, it leaves a ledger
    // that knows the round and a match that does not.
    const unsaved = readFileSync(file);
    open();
    const before = matches();
    room.restart(() => writeFileSync(file, unsaved));
    assert.deepEqual(matches(), before, name);
    // This time the file is left alone, which shows that catching up on the same round again
    // changes nothing.
    room.restart();
    assert.deepEqual(matches(), before, `${name}, and only once`);
  }
});

test('a turn whose target was reached just before a crash ends at that gift', (t) => {
  const { room, start } = openGames(t);
  room.set({ tudo: { targetOn: true, target: 1, onReach: 'stop' } });
  start.tudo();
  // The gift still reaches the ledger, but nobody reacts to it, as if the app had died at that
  // moment.
  room.live.ledger.removeAllListeners('gift');
  room.gift('an');
  const giftAt = room.view().recent[0]?.at;
  // An hour passes before the next start, so an end stamped with the time of the restart would
  // show.
  room.restart(() => room.timers.sleep(3_600_000));
  assert.deepEqual([room.view().tudo?.phase, room.view().round?.endedAt], ['after', giftAt]);
});

test('a match moves on with the ledger while the file cannot be written, and settings do not', (t) => {
  const { room, start, file } = openGames(t);
  const settings = room.live.rooms.roomConfig(ROOM);
  start.duel();
  room.gift('binh');
  renameSync(file, `${file}.old`);
  // A folder with something in it now stands at the file's path, so writing there fails.
  mkdirSync(join(file, 'in the way'), { recursive: true });
  const phases: unknown[] = [];
  room.live.on('changed', () => phases.push(room.view().duel?.phase));
  assert.throws(() => room.live.rounds.endRound(ROOM));
  assert.throws(() => room.set({ roomName: 'Mới' }));
  assert.equal(phases.at(-1), 'result');
  // Strict equality on objects: it must be the very same config object, not an equal copy.
  assert.equal(room.live.rooms.roomConfig(ROOM), settings, 'neither changed nor read again');
  rmSync(file, { recursive: true });
  // A save of any setting, once the file can be written again, also brings the match to disk.
  room.set({ splitOnEnd: true });
  const { duelState, pkStar } = JSON.parse(readFileSync(file, 'utf8')).rooms[ROOM];
  assert.deepEqual([duelState.phase, pkStar.dancerId], ['result', 'binh']);
});

test('a stored match that is broken, or ahead of the ledger, is none', (t) => {
  // First a queue that is not a list and so fails the shape, then a round that the ledger does not
  // have.
  for (const damage of [{ queue: 'an' }, { roundId: 99 }]) {
    const { room, start, file } = openGames(t);
    start.duel();
    room.live.rounds.endRound(ROOM);
    room.restart(() => {
      const config = JSON.parse(readFileSync(file, 'utf8'));
      Object.assign(config.rooms[ROOM].duelState, damage);
      writeFileSync(file, JSON.stringify(config));
    });
    assert.equal(room.view().duel, null);
    // Must not throw: a match that was dropped keeps no other game out.
    start.solo();
  }
});
