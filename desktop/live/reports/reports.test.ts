/*
 * Plays sessions through the ledger and the game formats, then compares what the reports tell with
 * results worked out by hand. Gifts, turns and points go in by the calls that a live uses, while
 * the tests move the clock themselves. The workbook is unzipped and its cells are read back, so
 * the checks cover the file itself; two tests also hold it against the desk, the export or the
 * overlay. The order of calls matters within each test, since later rounds and tournaments add to
 * the same session.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SessionExport } from '../../../common/live/session-export.ts';
import { DANCERS, openGameRoom, ROOM } from '../testing/game-room.ts';
import { openLive } from '../testing/open-live.ts';
import { unzip } from '../testing/unzip.ts';

const HOUR = 60 * 60 * 1000;

/** Answers how to read a column of a sheet. */
async function openWorkbook({ live, view }: ReturnType<typeof openGameRoom>) {
  const sheets = unzip(await live.reports.sessionXlsx(view().session.id));
  // Entries follow the cells found, not row numbers: a row without a cell in this column leaves no
  // gap, and later entries move up. Two columns can be paired by index only where both are filled.
  return (sheet: number, column: string) =>
    [...(sheets.get(`xl/worksheets/sheet${sheet}.xml`) ?? '').matchAll(/<c r="([A-Z]+)\d+"[^>]*>(.*?)<\/c>/g)]
      .filter(([, name]) => name === column)
      .map(([, , value = '']) => value.replace(/<[^>]*>/g, ''));
}

test('the reports list the sessions of the last days, with what each made so far', async (t) => {
  const { live, timers } = openLive(t);
  live.rooms.setRoomConfig('phong', { roomName: 'Phòng lớn' });
  const { ledger, reports } = live;
  const open = (teamId: string, simulated = false) =>
    ledger.sessions.openSession({ teamId, tiktokAccount: 'studio', simulated, actor: 'test', at: timers.now() });
  let sent = 0;
  const send = (session: string, userId: string) =>
    ledger.booking.ingest(session, { msgId: String(++sent), userId, giftId: '5', diamondCount: 10, repeatCount: 2 });
  const old = open('phong');
  send(old, 'an');
  ledger.sessions.endSession(old, { actor: 'test' });
  // Puts the first session outside `days: 1` but within the days that are listed by default.
  timers.pass(25 * HOUR);
  open('phong.thu', true);
  open('khac');
  const today = open('phong');
  ledger.sessions.startRound(today, { mode: 'free', actor: 'test' });

  const list = async (options?: object) => (await reports.sessionsSummary(options)).map(({ id }) => id);
  assert.deepEqual((await list({ roomId: 'phong' })).toSorted(), [today, old].toSorted());
  assert.deepEqual(await list({ roomId: 'phong', days: 1 }), [today]);
  // Old, today's and the other room's make 3; the simulated one is the fourth and has to be asked
  // for.
  assert.deepEqual([(await list()).length, (await list({ includeSimulated: true })).length], [3, 4]);

  for (const userId of ['an', 'binh', 'an']) send(today, userId);
  const [row] = await reports.sessionsSummary({ roomId: 'phong', days: 1 });
  const { roomName, modes, records, gifts, diamonds, gifters } = row ?? {};
  // Three messages of 2 gifts at 10 diamonds give 6 gifts and 60 diamonds. `an` sent two of them,
  // so there are 2 gifters.
  assert.deepEqual([roomName, modes, records, gifts, diamonds, gifters], ['Phòng lớn', ['free'], 3, 6, 60, 2]);
  assert.equal((await reports.sessionXlsx(today)).subarray(0, 2).toString(), 'PK');
});

test('the leader of a round is who led in its game, whatever others received meanwhile', async (t) => {
  const room = openGameRoom(t, {
    duel: { order: DANCERS },
    multipk: { order: DANCERS },
    giai: { contestants: [{ name: 'Bé Na' }], stages: [{ name: 'Một' }] },
  });
  const { duel, solo, multipk, tudo, giai } = room.formats();
  // Ends the round before the next one starts, so each call makes one row in the sheet of rounds.
  const play = (start: () => unknown, ...gifts: [owner: string, units: number][]) => {
    start();
    for (const [owner, units] of gifts) room.gift(owner, units);
    room.live.rounds.endRound(ROOM);
    room.timers.pass(10);
  };
  play(() => room.live.rounds.startRound(ROOM), ['an', 5], ['chi', 50]);
  play(() => room.live.rounds.startRound(ROOM), ['an', 5], ['chi', 5]);
  duel.duelReady(ROOM);
  // Chi's 50 fall outside the duel, so Binh leads with 3.
  play(() => duel.duelStart(ROOM), ['an', 1], ['binh', 3], ['chi', 50]);
  duel.duelEnd(ROOM);
  // In a solo the gifts count for the one on stage whoever they name: 7 + 2 = 9 for Chi.
  play(() => solo.soloStart(ROOM, 'chi'), ['an', 7], ['nobody', 2]);
  solo.soloFinish(ROOM);
  // Dung's 50 don't count here, which leaves An and Binh tied at 4.
  play(() => multipk.multipkStart(ROOM), ['an', 4], ['binh', 4], ['dung', 50]);
  play(() => tudo.tudoStart(ROOM, 'dung'), ['an', 6]);
  giai.giaiStart(ROOM);
  play(() => giai.giaiTurnStart(ROOM, null), ['an', 9]);
  // Points given after the round has ended still belong to the turn: 9 + 3 = 12.
  giai.giaiAdjust(ROOM, 'c1', 3);
  giai.giaiClose(ROOM);
  // The workbook must go on naming the contestant who played, not the one now in the settings.
  room.set({ giai: { contestants: [{ name: 'Người khác' }] } });

  const cells = await openWorkbook(room);
  assert.deepEqual(cells(4, 'G'), ['Dẫn đầu', 'CHI', '—', 'BINH', 'CHI', '—', 'DUNG', 'Bé Na']);
  // Five scores for seven rounds: the two ties, shown as a dash, have none.
  assert.deepEqual(cells(4, 'H'), ['Điểm dẫn đầu', '50', '3', '9', '6', '12']);
});

test("the MC's points for contestants read the same everywhere: one row a person, in all tournaments of the session", async (t) => {
  const stages = [{ name: 'Một' }];
  const contestants = [{ name: 'An', code: '1', dancerId: 'an' }, { name: 'Hà' }];
  const room = openGameRoom(t, { giai: { stages, contestants } });
  const { giai, giaiSetups } = room.formats();
  // Looks the id up by name at each call, because ids pass from one person to another in this
  // test.
  const give = (name: string, points: number) => {
    const { id } = room.view().giai?.queue.find((one) => one.name === name) ?? assert.fail(name);
    giai.giaiTurnStart(ROOM, id);
    giai.giaiAdjust(ROOM, id, points);
    giai.giaiTurnEnd(ROOM);
    room.timers.pass(10);
  };
  room.live.ledger.sessions.openSession({ teamId: ROOM, tiktokAccount: 'studio', actor: 'test' });
  giai.giaiStart(ROOM);
  give('An', 5);
  give('Hà', 7);
  const [an, ha] = room.view().config.giai.contestants;
  // Keeps the id and changes the name: 7 points before and 1 after must make 8 in one row.
  room.set({ giai: { contestants: [an, { ...ha, name: 'Hà My' }] } });
  give('Hà My', 1);
  giai.giaiClose(ROOM);
  const [mai] = giaiSetups.giaiPaste(ROOM, 'Mai,1\nAn,2', true).contestants;
  // Mai now has the id that Hà My had in the first tournament. Were points summed by that id
  // alone, the two would share 108.
  assert.equal(mai?.id, 'c2');
  giai.giaiStart(ROOM);
  give('Mai', 100);
  // An has code 2 now instead of 1 and is still the same person: 5 − 3 = 2.
  give('An', -3);
  giaiSetups.giaiPaste(ROOM, 'Vy,3');
  give('Vy', 4);
  giai.giaiUndo(ROOM);
  // She takes over the id of one whom the tournament has forgotten.
  giaiSetups.giaiPaste(ROOM, 'Mai,1\nAn,2\nChi,4', true);
  give('Chi', 6);

  const expected = {
    'Mai · điểm giải': 100,
    'Hà My · điểm giải': 8,
    'Chi · điểm giải': 6,
    'Vy · điểm giải': 4,
    'An · điểm giải': 2,
  };
  const { scoreboard, contestants: named, session } = room.view();
  const onDesk = named.map(({ id, name }) => [name, scoreboard.find(({ dancerId }) => dancerId === id)?.total]);
  assert.deepEqual(Object.fromEntries(onDesk), expected);
  const cells = await openWorkbook(room);
  const totals = cells(2, 'C');
  // Contestants are told from Dancers by the ending of their names. `Object.fromEntries` keeps the
  // last of two equal names, so An split over two rows would show 5 or −3 and fail.
  const inWorkbook = cells(2, 'B').flatMap((name, row) => (name.endsWith('giải') ? [[name, Number(totals[row])]] : []));
  assert.deepEqual(Object.fromEntries(inWorkbook), expected);

  const { json } = await room.live.sync.exportSession(session.id);
  const { dancers, adjustments }: SessionExport = JSON.parse(Buffer.from(json).toString());
  // The export carries ids, so its own list of dancers has to turn them into the expected names.
  const sent = Map.groupBy(adjustments, ({ dancerId }) => dancers.find(({ id }) => id === dancerId)?.name);
  const sums = Array.from(sent, ([name, own]) => [name, own.reduce((sum, { points }) => sum + points, 0)]);
  assert.deepEqual(Object.fromEntries(sums), expected);
});

test('a tournament ends with one winner on the desk, on air and in the workbook, whoever came, left or tied', async (t) => {
  const room = openGameRoom(t, {
    giai: {
      stages: [
        { name: 'Vòng loại', advance: 'top-team', n: 4 },
        { name: 'Bán kết', order: 'low-first', n: 2 },
        { name: 'Chung kết', n: 1 },
      ],
    },
  });
  const { giai, giaiSetups } = room.formats();
  const view = () => room.view().giai ?? assert.fail('no tournament');
  const people = Array.from({ length: 24 }, (_, index) => ({ name: `Bé ${index + 1}`, code: `M${index + 1}` }));
  const rows = () => people.map(({ name, code }, index) => `${name}\t${code}\t${index % 2 ? 'Đỏ' : 'Xanh'}`).join('\n');
  // Scores lie between 10 and 18 and repeat after nine codes, which makes the ties: M3 gets 10 +
  // 15 % 9 = 16, and M21 gets 10 + 105 % 9 = 16.
  const pointsOf = (code: string) => 10 + ((Number(code.slice(1)) * 5) % 9);
  const perform = (turns: number, points = pointsOf) => {
    for (let turn = 0; turn < turns; turn++) {
      const { code } = view().next ?? assert.fail('nobody is left');
      giai.giaiTurnStart(ROOM, null);
      room.gift('an', points(code));
      giai.giaiTurnEnd(ROOM);
      room.timers.pass(10);
    }
  };
  const publish = (ids: string[] | null = null) => {
    giai.giaiPublish(ROOM, ids);
    giai.giaiNext(ROOM);
  };

  giaiSetups.giaiPaste(ROOM, rows());
  giai.giaiStart(ROOM);
  perform(10);
  // M20 leaves and M25 takes the same place in `people`. Its index is odd, so `rows()` later gives
  // the team Đỏ, as the single paste does.
  const [gone] = people.splice(19, 1, { name: 'Bé muộn', code: 'M25' });
  const { contestants } = room.view().config.giai;
  room.set({ giai: { contestants: contestants.filter(({ code }) => code !== gone?.code) } });
  giaiSetups.giaiPaste(ROOM, 'Bé muộn\tM25\tĐỏ');
  perform(5);
  // A new name under the old code: M3 must stay one contestant with one turn.
  people[2] = { name: 'Bé Ba', code: 'M3' };
  giaiSetups.giaiPaste(ROOM, rows(), true);
  // 10 + 5 + 9 turns are one for each of the 24 who remain, so nobody may be left or called twice.
  perform(9);
  assert.equal(view().next, null);
  for (const { code, score, turns } of view().ranking) assert.deepEqual([score, turns], [pointsOf(code), 1], code);

  giai.giaiReview(ROOM);
  const tied = view().ranking.filter(({ id }) => view().ties.includes(id));
  // In Xanh, M7 has 18, M5 and M23 have 17, and these two share 16 with one of four places left.
  // Đỏ has no tie at its fourth place: M12 has 16, M10 has 15.
  assert.deepEqual(
    tied.map(({ team, code }) => team + code),
    ['XanhM3', 'XanhM21'],
  );
  publish();
  // Four from each of two teams.
  perform(8);
  giai.giaiReview(ROOM);
  publish();
  // Both finalists get 50, more than the 18 possible before, so that score marks the rounds of the
  // final in the workbook.
  perform(2, () => 50);
  giai.giaiReview(ROOM);
  const [, second] = view().ranking;
  assert.equal(view().ties.length, 2);
  // Picks the one ranked second, so that the choice, not the order of the tie, has to decide who
  // wins.
  publish([second?.id ?? '']);

  const { giai: onAir } = room.live.widgets.overlayState(ROOM);
  const cells = await openWorkbook(room);
  const [names, totals] = [cells(4, 'G'), cells(4, 'H')];
  const best = names.filter((_, index) => Number(totals[index]) === 50);
  assert.deepEqual(
    [view().phase, view().ranking[0]?.name, onAir?.ranking[0]?.name, onAir?.advanced?.[0]?.name],
    ['done', second?.name, second?.name, second?.name],
  );
  assert.deepEqual([best.length, best.includes(second?.name ?? '')], [2, true]);
});
