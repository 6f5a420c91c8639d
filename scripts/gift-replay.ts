/*
 * Goes through a recording twice: the first pass counts the events and finds the start time, the
 * second books them under a simulated session. The outcome counts come from `replay`, while gifts,
 * points and rankings are read back from the ledger, so they show what was really booked. Without
 * `--db` the ledger lives in memory and leaves no file.
 */
import { GiftLedger } from '../desktop/live/ledger/gift-ledger.ts';
import { replay, streamRecords } from '../desktop/live/sources/gift-replay.ts';
import { onlyArgument, openFreshSession, readRules, runTool, say, sayTable, takeOption } from './gift-tools.ts';

const USAGE = 'node scripts/run.mjs scripts/gift-replay.ts <su-kien.jsonl> [--rules luat.json] [--db so-qua.sqlite]';

/** Books a recording into a gift ledger and prints the totals. */
runTool((args) => {
  const rulesFile = takeOption(args, '--rules');
  const ledgerFile = takeOption(args, '--db');
  const recording = onlyArgument(args, USAGE);

  // Read once before anything is booked: a bad line refuses the whole recording.
  let events = 0;
  let startedAt: number | undefined;
  for (const { receivedAt } of streamRecords(recording)) {
    events++;
    // Keeps the first time that isn't 0 or missing. An empty recording leaves it undefined.
    startedAt ||= receivedAt;
  }

  const rules = readRules(rulesFile);
  const ledger = new GiftLedger(ledgerFile ?? ':memory:');
  // This ledger is gone before anyone asks for them.
  if (ledgerFile === undefined) ledger.booking.forgetMessages();
  // The session starts at the recording's own time, not at the time of this run.
  const sessionId = openFreshSession(ledger, {
    teamId: 'replay',
    tiktokAccount: 'replay',
    source: 'replay',
    simulated: true,
    rules,
    at: startedAt,
    actor: 'replay',
  });
  // A new stream is opened, since the first pass has used up its own.
  const counts = replay(ledger, sessionId, streamRecords(recording));

  const received = ledger.boards.received(sessionId);
  say(
    `Sự kiện: ${events} | tính: ${counts.counted} | trùng: ${counts.duplicate} | ` +
      `lặp combo: ${counts['combo-repeat']} | không hợp lệ: ${counts.invalid}`,
  );
  say(`Quà thực nhận: ${received.records} bản ghi, ${received.units} quà, ${received.diamonds} kim cương`);
  // Points still waiting for a Dancer are told apart from the scores below.
  say(`Chờ gán: ${received.pendingRecords} bản ghi (${received.pendingPoints} điểm)`);
  say();
  say('Điểm Dancer:');
  sayTable(
    ['Dancer', 'Điểm quà', 'Điểm MC', 'Tổng'],
    ledger.boards.scoreboard(sessionId).map((row) => [row.dancerId, row.giftPoints, row.adjustPoints, row.total]),
  );
  say('Người tặng nhiều nhất:');
  sayTable(
    ['Mã người tặng', 'Tài khoản', 'Tên', 'Kim cương', 'Quà'],
    ledger.boards
      .viewerRanking(sessionId, { limit: 20 })
      .map(({ userId, uniqueId, nickname, diamonds, units }) => [userId, uniqueId, nickname, diamonds, units]),
  );
  ledger.close();
});
