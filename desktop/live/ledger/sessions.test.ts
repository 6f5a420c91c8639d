/*
 * Exercises the sessions of a ledger through a whole GiftLedger: opening and ending them, changing
 * their rules, and running their rounds. Each test builds its own ledger, in memory except where
 * the file itself matters, so no state passes between tests. Times are mostly given by hand, which
 * lets windows, rounds and audit entries be compared exactly. Refusals are checked by message, and
 * where it counts also by what they left unchanged.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { type TestContext, test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';

const actor = 'mc';
const live = { teamId: 'room', tiktokAccount: 'studio', actor };

/**
 * Each call gets a folder of its own. Removing the folder also takes the side files that SQLite
 * may put next to a database in WAL mode.
 */
function temporaryFile(t: TestContext): string {
  const folder = mkdtempSync(join(tmpdir(), 'ledger-'));
  t.after(() => rmSync(folder, { recursive: true }));
  return join(folder, 'ledger.sqlite');
}

test('a ledger file keeps its sessions, and one of another version is refused untouched', (t) => {
  const file = temporaryFile(t);
  const first = new GiftLedger(file);
  const id = first.sessions.openSession({ ...live, at: 1 });
  first.close();
  // Closing the ledger doesn't end its sessions: the one opened before is still open for the next
  // start of the app.
  const again = new GiftLedger(file);
  assert.deepEqual(
    again.sessions.openSessions().map((session) => session.id),
    [id],
  );
  assert.equal(again.db.prepare('PRAGMA journal_mode').get()?.journal_mode, 'wal');
  again.close();

  const other = temporaryFile(t);
  // Built without GiftLedger, which would write its own version into the file.
  const db = new DatabaseSync(other);
  db.exec(`CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT NOT NULL); INSERT INTO meta VALUES ('schema', '2')`);
  db.close();
  // Read after the close, when the content is settled. The comparison of bytes below would catch
  // even a switch to WAL, which changes no table.
  const before = readFileSync(other);
  const refusal = { code: 'GIFT_LEDGER_SCHEMA', message: 'Sổ quà được tạo bởi phiên bản khác của Tolvrin.' };
  assert.throws(() => new GiftLedger(other), refusal);
  assert.deepEqual(readFileSync(other), before);
});

test('a team has one open session; its end is final and closes the open round', () => {
  const ledger = new GiftLedger(':memory:');
  const id = ledger.sessions.openSession({ ...live, at: 1 });
  assert.throws(() => ledger.sessions.openSession(live), { message: 'Nhóm này đang có phiên thu quà chưa kết thúc.' });
  // The limit of one open session holds per team, and team ids are compared whole: "room.thu" is
  // not "room".
  ledger.sessions.openSession({ ...live, teamId: 'room.thu', simulated: true, at: 2 });
  ledger.sessions.startRound(id, { actor, at: 5 });
  const changed: string[] = [];
  // Attached after the round has started, so that only the end of the session is heard. It closes
  // a round as well, yet announces a single change.
  ledger.on('changed', ({ sessionId }) => changed.push(sessionId));
  ledger.sessions.endSession(id, { actor, at: 9 });
  assert.deepEqual(changed, [id]);
  assert.equal(ledger.sessions.lastRound(id)?.endedAt, 9);
  assert.throws(() => ledger.sessions.endSession(id, { actor }), {
    code: 'GIFT_LEDGER_STATE',
    message: 'Phiên thu quà đã kết thúc.',
  });
  assert.throws(() => ledger.sessions.session('none'), {
    code: 'GIFT_LEDGER_STATE',
    message: 'Không tìm thấy phiên thu quà.',
  });

  // An ended session no longer stands in the way of a new one for the same team.
  const next = ledger.sessions.openSession({ ...live, at: 10 });
  assert.equal(ledger.sessions.openSessionOf('room')?.id, next);
  assert.equal(ledger.sessions.lastSessionOf('room')?.id, next);
  assert.deepEqual(
    ledger.sessions.allSessions().map(({ startedAt, endedAt, simulated }) => [startedAt, endedAt, simulated]),
    [
      [1, 9, false],
      [2, null, true],
      [10, null, false],
    ],
  );
  // Newest entry first, by the order of writing. The round closed along with its session gets no
  // "round.end" entry of its own.
  const actions = ledger.records.auditLog().map(({ action, at }) => `${action} ${at}`);
  assert.deepEqual(actions, ['session.open 10', 'session.end 9', 'round.start 5', 'session.open 2', 'session.open 1']);
});

test('a patch replaces the rules it names', () => {
  const ledger = new GiftLedger(':memory:');
  const id = ledger.sessions.openSession({
    ...live,
    rules: { members: ['lan'], heldGifts: ['crown'], giftPoints: { rose: 3 } },
  });
  // New rules apply to gifts booked later and leave the booked ones alone, so listeners have
  // nothing to redraw.
  ledger.on('changed', () => assert.fail('rules change no gift'));
  // A named list is replaced whole: "lan" is gone, not joined by "mai". An empty heldGifts removes
  // the field, while giftPoints, which the patch doesn't name, stays.
  const rules = ledger.sessions.updateRules(id, { members: ['mai'], heldGifts: [] }, { actor });
  assert.deepEqual(rules, {
    giftDancers: {},
    groupGifts: [],
    members: ['mai'],
    giftPoints: { rose: 3 },
    autoBind: true,
  });
  assert.deepEqual(ledger.sessions.session(id).rules, rules);
  // Spread over the old rules, an empty array would pass as a patch without changes, so it is
  // refused before the merge.
  assert.throws(() => ledger.sessions.updateRules(id, [], { actor }), { message: 'Luật tính điểm không hợp lệ.' });
  assert.throws(() => ledger.sessions.updateRules(id, {}, { actor: '' }), { message: 'Thiếu người thao tác.' });
});

test('rounds follow one another; only the last can be opened again', () => {
  const ledger = new GiftLedger(':memory:');
  const id = ledger.sessions.openSession({ ...live, at: 0 });
  const other = ledger.sessions.openSession({ ...live, teamId: 'other' });
  // Takes the first round id of the table, which all sessions share. Ids and numbers therefore
  // differ in the session under test: its rounds get the ids 2 and 3, but the numbers 1 and 2.
  ledger.sessions.startRound(other, { actor });
  const first = ledger.sessions.startRound(id, { config: { endsAt: 200, durationSec: 1 }, actor, at: 100 });
  // Runs steps that must fail, then checks that the session's rounds are the same as before, so
  // that no refusal leaves half a change.
  const refusals = (steps: [step: () => unknown, message: string][]) => {
    const before = ledger.sessions.rounds(id);
    for (const [step, message] of steps) assert.throws(step, { message });
    assert.deepEqual(ledger.sessions.rounds(id), before);
  };
  refusals([
    [() => ledger.sessions.startRound(id, { actor }), 'Vòng trước chưa kết thúc.'],
    [() => ledger.sessions.startRound(id, { config: [], actor }), 'Cấu hình vòng chơi không hợp lệ.'],
    [() => ledger.sessions.endRound(first, { actor, at: 99 }), 'Thời điểm kết thúc vòng không hợp lệ.'],
    [() => ledger.sessions.endRound(99, { actor }), 'Vòng chơi không còn mở.'],
    [() => ledger.sessions.reopenRound(first, { actor }), 'Vòng này không ở trạng thái đã kết thúc.'],
    [() => ledger.sessions.window(other, first), 'Vòng chơi không thuộc phiên này.'],
  ]);
  // While the round is open its deadline of 200 bounds it; once it has ended, the real end of 250
  // counts, though it is later.
  assert.deepEqual(ledger.sessions.window(id, first), [100, 200]);
  ledger.sessions.endRound(first, { actor, at: 250 });
  assert.deepEqual(ledger.sessions.window(id, first), [100, 250]);

  const second = ledger.sessions.startRound(id, { mode: 'duel', actor, at: 300 });
  // Without an end or a deadline the window stays open upwards.
  assert.deepEqual(ledger.sessions.window(id, second), [300, Number.MAX_SAFE_INTEGER]);
  refusals([[() => ledger.sessions.reopenRound(first, { actor }), 'Đang có vòng khác chạy.']]);
  // A round may end at the very moment it started; only an earlier time is refused.
  ledger.sessions.endRound(second, { actor, at: 300 });
  // The first round can't be continued even with none running, because the second came after it. A
  // new deadline must lie after the moment of reopening, so 400 at 400 is too early.
  refusals([
    [() => ledger.sessions.endRound(second, { actor }), 'Vòng chơi không còn mở.'],
    [() => ledger.sessions.reopenRound(first, { actor }), 'Chỉ tiếp tục được vòng vừa kết thúc.'],
    [() => ledger.sessions.reopenRound(second, { endsAt: 400, actor, at: 400 }), 'Hạn của vòng không hợp lệ.'],
  ]);
  ledger.sessions.reopenRound(second, { endsAt: 500, actor, at: 400 });
  assert.deepEqual(ledger.sessions.currentRound(id), {
    id: second,
    number: 2,
    mode: 'duel',
    config: { endsAt: 500 },
    startedAt: 300,
    endedAt: null,
  });
  const [reopened] = ledger.records.auditLog(1);
  // The entry keeps the end that reopening wipes from the round, here 300, and null for the
  // deadline it didn't have.
  assert.deepEqual([reopened?.before, reopened?.after], ['{"endedAt":300,"endsAt":null}', '{"endsAt":500}']);
  ledger.sessions.endRound(second, { actor, at: 600 });
  // Without endsAt the old deadline of 500 stays, even though it has passed by 700, so the window
  // ends there again. An explicit null, as below, removes it.
  ledger.sessions.reopenRound(second, { actor, at: 700 });
  assert.deepEqual(ledger.sessions.window(id, second), [300, 500]);
  ledger.sessions.endRound(second, { actor, at: 800 });
  ledger.sessions.reopenRound(second, { endsAt: null, actor, at: 900 });
  assert.deepEqual(ledger.sessions.window(id, second), [300, Number.MAX_SAFE_INTEGER]);
});

test("the source's states are noted", () => {
  const ledger = new GiftLedger(':memory:');
  const id = ledger.sessions.openSession(live);
  // Details are cut to 500 characters, not refused.
  ledger.sessions.markSource(id, 'disconnected', 'x'.repeat(600), 5);
  assert.deepEqual(ledger.records.sourceLog(id), [{ at: 5, status: 'disconnected', detail: 'x'.repeat(500) }]);
  // JSON.parse gives a value of type any, which gets a status past the compiler that the type
  // forbids; the check at run time has to catch it.
  const connecting = () => ledger.sessions.markSource(id, JSON.parse('"connecting"'));
  assert.throws(connecting, { message: 'Trạng thái nguồn quà không hợp lệ.' });
});
