/*
 * Wires a live source to a recorder and a gift ledger and reports on the terminal. Arguments, key
 * and rules are checked first, then the files and the session are opened, then the listeners are
 * attached, and the source starts last. From there `attachCapture` hands each booking result to
 * `sayGift` and each status to `sayStatus`, while a timer prints totals read back from the ledger.
 * Signals and a failed stop both end in `finish`, which closes everything once.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { errorMessage } from '../common/error-message.ts';
import type { IngestResult } from '../desktop/live/ledger/booking.ts';
import { GiftLedger } from '../desktop/live/ledger/gift-ledger.ts';
import { EulerGiftSource, normalizeUniqueId } from '../desktop/live/sources/euler-source.ts';
import { createRecorder } from '../desktop/live/sources/gift-replay.ts';
import { attachCapture } from '../desktop/live/sources/live-capture.ts';
import type { GiftSourceStatus } from '../desktop/live/sources/live-source.ts';
import { recordingName } from '../desktop/live/sources/recording-summary.ts';
import {
  onlyArgument,
  openFreshSession,
  readRules,
  runTool,
  say,
  sayTable,
  ToolError,
  takeOption,
} from './gift-tools.ts';

const USAGE =
  'node scripts/run.mjs scripts/gift-live.ts @taikhoan [--rules luat.json] [--out thu-muc] [--team ma-nhom] [--key-file khoa.txt]';
const ACTOR = 'gift-live';

/** Captures a TikTok live: records every message, books the gifts and prints them, until Ctrl+C. */
runTool((args) => {
  const rulesFile = takeOption(args, '--rules');
  const keyFile = takeOption(args, '--key-file');
  const team = takeOption(args, '--team');
  const out = takeOption(args, '--out');
  const wanted = onlyArgument(args, USAGE);
  const folder = out === undefined ? join(homedir(), 'Documents', 'Tolvrin-Live') : resolve(out);

  // A key file wins over the environment variable. Trimming drops the line break that editors put
  // at a file's end, and makes a blank file count as no key.
  const apiKey = (keyFile === undefined ? (process.env.EULER_API_KEY ?? '') : readFileSync(keyFile, 'utf8')).trim();
  if (!apiKey) throw new ToolError('Thiếu khóa Euler Stream: đặt biến EULER_API_KEY hoặc dùng --key-file.', 2);
  if (process.env.NODE_TLS_REJECT_UNAUTHORIZED === '0') {
    console.error(
      'CẢNH BÁO: NODE_TLS_REJECT_UNAUTHORIZED=0 đang tắt kiểm tra chứng chỉ HTTPS trên máy này; ' +
        'khóa Euler có thể bị lộ. Hãy gỡ biến môi trường này.',
    );
  }
  // The source, the account name and the rules come before the folder is made, so a fault in any
  // of them leaves no files behind.
  const source = new EulerGiftSource({ uniqueId: wanted, apiKey });
  const account = normalizeUniqueId(wanted);
  const rules = readRules(rulesFile);

  mkdirSync(folder, { recursive: true });
  const recording = join(folder, recordingName({ account, at: Date.now() }));
  // The recording's name changes with account and time, but this name is fixed: runs in the same
  // folder share one ledger, each under its own session.
  const ledgerFile = join(folder, 'so-qua.sqlite');
  const recorder = createRecorder(recording);
  const ledger = new GiftLedger(ledgerFile);
  const sessionId = openFreshSession(ledger, {
    teamId: team ?? account,
    tiktokAccount: account,
    source: 'euler-ws',
    rules,
    actor: ACTOR,
  });

  let finished = false;
  // The order matters: the source stops before the last totals are read, the session ends while
  // the ledger is open, and the files close after that. The flag is set first, so a second Ctrl+C,
  // or a status that `source.stop()` itself causes, returns at once.
  const finish = (exitCode: number) => {
    if (finished) return;
    finished = true;
    clearInterval(summaries);
    source.stop();
    saySummary(ledger, sessionId);
    try {
      ledger.sessions.endSession(sessionId, { actor: ACTOR });
    } catch (error) {
      // The disk may be full. The next run ends the session.
      say(`! ${errorMessage(error)}`);
    }
    recorder.close();
    ledger.close();
    say();
    say(`Sự kiện đã ghi: ${recording}`);
    say(`Sổ quà: ${ledgerFile}`);
    // The replay command repeats the rules file, since other rules could give other points. The
    // quotes keep paths with spaces whole.
    const sameRules = rulesFile === undefined ? '' : ` --rules "${rulesFile}"`;
    say(`Đối chiếu lại: node scripts/run.mjs scripts/gift-replay.ts "${recording}"${sameRules}`);
    // The bare `process.exit()` below uses this code. Its timer is unreferenced, so the process
    // may also end sooner when nothing else keeps it alive.
    process.exitCode = exitCode;
    // The service has this long to answer the close.
    setTimeout(() => process.exit(), 500).unref();
  };

  attachCapture({
    source,
    ledger,
    sessionId,
    recorder,
    onGift: sayGift,
    onStatus: (status) => {
      sayStatus(status, account);
      // 1000 is WebSocket's code for a normal closure and is no failure; a stop with another code
      // ends the run with exit code 1.
      if (status.state === 'stopped' && status.code !== 1000) finish(1);
    },
  });
  source.on('message', ({ type, data }) => {
    // `JSON.stringify` gives undefined for undefined data, hence the `?.`. Long data is cut to its
    // first 160 characters.
    if (type === 'roomInfo' || type === 'room.status') say(`i ${type}: ${JSON.stringify(data)?.slice(0, 160)}`);
  });
  const summaries = setInterval(() => saySummary(ledger, sessionId), 60_000);
  // Listening replaces Node's default of dying at once, which would skip `finish`. SIGHUP covers a
  // closed terminal.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => finish(0));
  // Whoever reads the output may leave: the live goes on, and so does its recording.
  process.stdout.on('error', () => {});

  say(`Ghi sự kiện vào ${recording}`);
  say('Nhấn Ctrl+C để kết thúc phiên.');
  // Started last, so no event comes before its listener, and `finish` can't run before `summaries`
  // has its value.
  source.start();
});

function sayStatus(status: GiftSourceStatus, account: string): void {
  switch (status.state) {
    case 'connecting':
      // Attempts count from 0: the first shows no number, and attempt 2 reads "lần 3".
      say(`… Đang kết nối @${account}${status.attempt > 0 ? ` (lần ${status.attempt + 1})` : ''}`);
      break;
    case 'connected':
      say('✓ Đã mở kết nối tới Euler Stream, chờ dữ liệu phòng live…');
      break;
    case 'disconnected': {
      const seconds = Math.round(status.retryInMs / 1000);
      say(`! ${status.reason} (mã ${status.code}) — thử lại sau ${seconds} giây`);
      break;
    }
    case 'stopped':
      say(`■ Dừng: ${status.reason} (mã ${status.code})`);
      break;
    case 'warning':
      say(`! ${status.reason}`);
  }
}

function sayGift(result: IngestResult): void {
  // Duplicates, combo repeats and invalid events print nothing, so each printed line is a gift
  // that adds to the totals.
  if (result.outcome !== 'counted') return;
  const { at, userId, uniqueId, nickname, giftId, giftName, units, diamondsEach } = result.gift;
  const account = uniqueId ? `@${uniqueId}` : userId;
  const sender = nickname && uniqueId && nickname !== uniqueId ? `${nickname} (${account})` : account;
  const dancers = result.allocation?.parts.map(({ dancerId }) => dancerId).join(' + ') ?? 'CHỜ GÁN';
  const gift = `${giftName ?? giftId} ×${units}`;
  // The diamonds are for the whole line: 5 units at 10 each print as "50 kc".
  say([clock(new Date(at)), sender, gift, `${units * diamondsEach} kc`, `→ ${dancers}`].join('  '));
}

function saySummary(ledger: GiftLedger, sessionId: string): void {
  // The totals come from the ledger and aren't kept here, so the timer and the final call can't
  // drift apart.
  const { records, units, diamonds, pendingRecords } = ledger.boards.received(sessionId);
  say();
  say(`── ${clock(new Date())} | ${records} bản ghi, ${units} quà, ${diamonds} kim cương | chờ gán: ${pendingRecords}`);
  const board = ledger.boards.scoreboard(sessionId).map(({ dancerId, total }) => [dancerId, total]);
  if (board.length > 0) sayTable(['Dancer', 'Điểm'], board);
  const givers = ledger.boards.viewerRanking(sessionId, { limit: 5 });
  if (givers.length > 0) {
    sayTable(
      ['Người tặng', 'Kim cương', 'Quà'],
      givers.map(({ userId, uniqueId, nickname, diamonds, units }) => [
        nickname ?? uniqueId ?? userId,
        diamonds,
        units,
      ]),
    );
  }
}

/**
 * Local time with padded parts: five past nine and seven seconds gives "09:05:07".
 */
function clock(at: Date): string {
  return [at.getHours(), at.getMinutes(), at.getSeconds()].map((part) => String(part).padStart(2, '0')).join(':');
}
