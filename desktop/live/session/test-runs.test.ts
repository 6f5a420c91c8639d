/*
 * Drives test runs through the whole live app, with a fake clock in place of waiting. Each test
 * opens a fresh room with a ten-gift recording, starts replays or generated lives, moves the
 * clock, and compares the scores with the events heard. The cases cover pausing, listing
 * recordings, refused options, and the ways a run gives way to a capture, a closed session or a
 * closed app. Times are exact, so a change to the recording's one-second spacing shifts the
 * expected scores.
 */
import assert from 'node:assert/strict';
import { readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import type { TestRunStatus } from '../../../common/live/test-run.ts';
import { giftPayload } from '../sources/gift-replay.ts';
import { openLive } from '../testing/open-live.ts';

const FILE = 'phong-studio-20260102-203000.jsonl';
const REPLAY = { kind: 'replay', file: FILE };

/** A room, and a recording of it: a gift every second, ten in all. */
function openRoom(t: TestContext) {
  const opened = openLive(t);
  const { live, dir } = opened;
  live.capture.setKey('khoa-euler');
  live.rooms.setRoomConfig('phong', { account: 'studio', roomName: 'Phòng 1', giftDancers: { hoa: 'lan' } });
  const record = (file: string, { gifts = 10, type = 'WebcastGiftMessage', day = 2 } = {}) => {
    // The index serves as the second of the time, so more than 60 gifts would run on into the next
    // minute. It also gives each gift its own message id.
    const lines = Array.from({ length: gifts }, (_, index) => ({
      receivedAt: new Date(2026, 0, day, 20, 30, index).getTime(),
      type,
      payload: giftPayload({ userId: 'an', giftId: 'hoa', diamonds: 1, msgId: `m${index}` }),
    }));
    writeFileSync(join(dir, 'events', file), lines.map((line) => `${JSON.stringify(line)}\n`).join(''));
  };
  record(FILE);
  const heard = { tests: [] as TestRunStatus[], cues: 0, warnings: [] as string[] };
  live.on('test', (status) => heard.tests.push(status));
  live.on('gift', () => heard.cues++);
  live.on('warning', (message) => heard.warnings.push(message));
  const score = () => {
    const snapshot = opened.live.snapshot('phong');
    // Gives a falsy value when no session is open, and otherwise the total of the first row on the
    // scoreboard.
    return snapshot.session && snapshot.scoreboard[0]?.total;
  };
  return { ...opened, record, heard, score };
}

test('a replay scores like a live, waits in silence, and counts again when it is played again', async (t) => {
  const { live, timers, heard, score } = openRoom(t);
  const first = await live.testRuns.testStart('phong', REPLAY);
  assert.deepEqual([first.label, first.music], ['@studio · 02/01 20:30', true]);
  // If the status held no test run, the fallback to `first`, which does carry progress, would make
  // this fail instead of passing unnoticed.
  assert.equal('progress' in (live.capture.status().testRun ?? first), false);
  // At 2.5 seconds the gifts of seconds 0, 1 and 2 have been played, hence the score of 3 below.
  timers.pass(2500);
  assert.equal(live.testRuns.testPause('phong').paused, true);
  const told = heard.tests.length;
  // A paused run has unchanged progress, so a whole minute brings neither a gift nor another
  // status.
  timers.pass(60_000);
  assert.deepEqual([score(), heard.cues, heard.tests.length], [3, 3, told]);
  live.testRuns.testResume('phong');
  // Seven more seconds reach 9.5 in the recording, past the last gift at second 9, so the run ends
  // by itself and leaves no timer waiting.
  timers.pass(7000);
  assert.deepEqual([heard.tests.at(-1)?.running, heard.tests.at(-1)?.reason], [false, 'Đã phát hết bản ghi.']);
  assert.deepEqual([score(), live.testRuns.testStatus(), timers.waits], [10, null, []]);

  // Speed arrives as text here. One second at tenfold speed covers all ten gifts, and the score
  // goes from 10 to 20 because the second run joins the same test session.
  await live.testRuns.testStart('phong', { ...REPLAY, speed: '10' });
  timers.pass(1000);
  assert.deepEqual([score(), heard.cues], [20, 10], 'faster than recorded, it plays no music');
});

test('the recordings with something to play are listed, newest first, as they are now', async (t) => {
  const room = openRoom(t);
  const { live, record, dir } = room;
  const path = join(dir, 'events', FILE);
  record('khac-studio-20260103-203000.jsonl', { day: 3 });
  record('ngan.jsonl', { gifts: 1 });
  record('trong.jsonl', { type: 'workerInfo' });
  const list = async () => (await live.testRuns.testRecordings()).map(({ roomName, gifts }) => `${roomName}:${gifts}`);
  // The room 'khac' has no name, so its entry starts with the colon. The one-gift file and the one
  // without live events are left out.
  assert.deepEqual(await list(), [':10', 'Phòng 1:10']);
  record(FILE, { gifts: 12 });
  utimesSync(path, 1e9, 1e9);
  assert.deepEqual(await list(), [':10', 'Phòng 1:12']);

  // After a start a file is known by its size and time, and not read again.
  writeFileSync(path, ' '.repeat(statSync(path).size));
  utimesSync(path, 1e9, 1e9);
  const { testRuns } = room.restart();
  assert.deepEqual(
    (await testRuns.testRecordings()).map(({ gifts }) => gifts),
    [10, 12],
  );
});

test('a recording is read when its capture stops, and no other with it', async (t) => {
  const { live, timers, sources, dir, record } = openRoom(t);
  // The MC has moved it to another disk.
  rmSync(join(dir, 'events'), { recursive: true });
  live.capture.start('phong');
  // Written while the capture runs, this file must not turn up in the summaries. The capture has
  // to start first, as the folder was removed above.
  record('cu.jsonl');
  for (let gifts = 0; gifts < 10; gifts++) sources[0]?.send('hoa', { at: timers.now() });
  live.capture.stop();
  const kept = () => Object.keys(JSON.parse(readFileSync(join(dir, 'events/summaries-1.json'), 'utf8')));
  // Reading throws until the summaries have been written, and waitFor tries again until it
  // succeeds.
  const names = await t.waitFor(kept);
  assert.equal(names.length, 1);
  assert.match(names[0] ?? '', /^phong-studio-20260105-/);
});

test('options that make no sense are refused, and open no session', async (t) => {
  const { live, record } = openRoom(t);
  // This one really exists, beside the recordings folder, so its refusal below is not due to a
  // missing file.
  record('../ngoai.jsonl');
  record('trong.jsonl', { type: 'workerInfo' });
  // Each case must fail before a run is set up; one that got through would also make the next be
  // refused for a run already going. The duration case is one second over 360 minutes (21,600
  // seconds).
  const refused: [Record<string, unknown>, RegExp][] = [
    [{}, /Chọn Phát lại hoặc Giả lập/],
    [{ ...REPLAY, file: '../ngoai.jsonl' }, /Không tìm thấy bản ghi này/],
    [{ ...REPLAY, file: 'trong.jsonl' }, /không có sự kiện nào/],
    [{ ...REPLAY, speed: 3 }, /Tốc độ phát lại/],
    [{ ...REPLAY, music: 'yes' }, /Tùy chọn phát nhạc/],
    [{ kind: 'sim', viewers: 0 }, /Số khách ảo phải từ 1 đến 500\.$/],
    [{ kind: 'sim', likesPerMin: 'nhiều' }, /Lượt thích mỗi phút phải từ 0 đến 6000\.$/],
    [{ kind: 'sim', durationSec: 21_601 }, /Thời lượng giả lập phải từ 0 đến 360 phút\.$/],
    [{ kind: 'sim', pool: 'all' }, /Nguồn quà giả lập/],
    [{ kind: 'sim' }, /Phòng chưa có quà nào/],
    [{ kind: 'sim', pool: 'popular' }, /Chưa có danh sách quà TikTok/],
  ];
  for (const [options, refusal] of refused) await assert.rejects(live.testRuns.testStart('trong', options), refusal);
  assert.deepEqual(live.ledger.sessions.openSessions(), []);
});

test('a generated live needs no gifts to like and to vote, and ends when its time is over', async (t) => {
  const { live, timers, heard } = openRoom(t);
  live.extras.votingAction('trong', 'start');
  // No gifts are asked for, so the empty room is accepted. The text '120' and the blank number of
  // viewers go the way of typed fields, and the fixed seed keeps the outcome repeatable.
  const options = { kind: 'sim', giftsPerMin: 0, commentsPerMin: '120', viewers: '', durationSec: 60, seed: 1 };
  await live.testRuns.testStart('trong', options);
  assert.throws(() => live.testRuns.testPause('trong'), /Chỉ phát lại bản ghi/);
  assert.throws(() => live.testRuns.testPause('phong'), /không có lượt chạy thử nào/);
  assert.throws(() => live.testRuns.testStop('phong'), /đang ở phòng khác/);
  timers.pass(60_000);
  const last = heard.tests.at(-1);
  assert.ok(last?.kind === 'sim');
  assert.equal(last.reason, 'Đã hết thời gian giả lập.');
  const { likes, follows, shares, comments } = last.progress;
  const { interactions, voting } = live.snapshot('trong').extras;
  // The source's own tally must match the room's counters, which shows that no interaction is lost
  // or counted twice on the way.
  assert.deepEqual(interactions, { likes, follows, shares, comments });
  assert.ok(likes > 0 && voting.total > 0);
});

test('a real capture ends a test run and bars the next, also one whose recording was being read', async (t) => {
  const { live, heard } = openRoom(t);
  await live.testRuns.testStart('khac', REPLAY);
  await assert.rejects(live.testRuns.testStart('khac', REPLAY), /ở phòng này/);
  await assert.rejects(live.testRuns.testStart('phong', REPLAY), /ở phòng khác/);
  const reason = 'Đã dừng chạy thử để thu quà thật.';
  const { message, testRun } = live.capture.start('phong');
  assert.deepEqual([message, testRun, heard.tests.at(-1)?.reason, heard.warnings], [reason, null, reason, [reason]]);
  // Only the run has ended: its test session is still open in the other room.
  assert.equal(live.snapshot('khac').session?.simulated, true);

  // Stopping the capture leaves its session open, so the next refusal comes from that session and
  // no longer from the capture.
  live.capture.stop();
  await assert.rejects(live.testRuns.testStart('phong', REPLAY), /đang có phiên thu quà thật/);
  // Not awaited on purpose: the start has passed its first check and waits for the recording when
  // the capture begins, so the second check must refuse it.
  const reading = live.testRuns.testStart('khac', REPLAY);
  live.capture.start('phong');
  await assert.rejects(reading, /Đang thu quà thật/);
});

test('a run ends with its session and with the app', async (t) => {
  const { live, timers, heard, restart } = openRoom(t);
  await live.testRuns.testStart('phong', { kind: 'sim' });
  // Ending the session of another room must leave the run alone.
  live.capture.endSession('khac');
  assert.equal(live.testRuns.testStatus()?.running, true);
  live.capture.endSession('phong');
  assert.equal(heard.tests.at(-1)?.reason, 'Đã kết thúc phiên thử.');
  await live.testRuns.testStart('phong', { kind: 'sim' });
  timers.pass(10_000);
  restart();
  assert.deepEqual([heard.tests.at(-1)?.reason, timers.waits], ['Đã đóng ứng dụng.', []]);
});
