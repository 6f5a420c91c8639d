/*
 * Builds a small session with a fixed start and passes it to the sheet builder, stopping short of
 * the XLSX file itself. A helper strips the sheets down to their filters and bare cell values, so
 * that the expectations read like tables. Gift number n falls n minutes after the start, so the
 * same few gifts can be followed by hand into rounds, Dancers and viewers. One test covers a busy
 * session, the other an empty one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ExportedGift } from '../../ledger/boards.ts';
import { normalizeRules } from '../../ledger/rules.ts';
import type { LedgerSession } from '../../ledger/sessions.ts';
import { hms, type SessionWorkbookData, sessionSheets } from './session-workbook.ts';
import type { Cell } from './xlsx.ts';

/**
 * Made from local parts because the report prints local time: 60 minutes later it has to read
 * 10:03:07.
 */
const START = new Date(2026, 0, 5, 9, 3, 7).getTime();
const MINUTE = 60_000;

const session: LedgerSession = {
  id: 's',
  teamId: 'phong.thu',
  tiktokAccount: 'mia',
  source: 'simulator',
  simulated: true,
  rules: normalizeRules(),
  startedAt: START,
  endedAt: null,
};

/**
 * The price doubles as gift id and as points. Gift 1 has no nickname and the one-diamond gift has
 * no name, which brings the fallbacks into play; without Dancers there is no allocation at all.
 */
const gift = (id: number, userId: string, diamondsEach: number, ...dancerIds: string[]): ExportedGift => ({
  id,
  at: START + id * MINUTE,
  userId,
  uniqueId: userId,
  nickname: id === 1 ? null : userId.toUpperCase(),
  giftId: String(diamondsEach),
  giftName: diamondsEach === 1 ? null : 'Hoa',
  units: 1,
  diamondsEach,
  pointsEach: diamondsEach,
  allocation:
    dancerIds.length > 0 ? { rule: 'group', parts: dancerIds.map((dancerId) => ({ dancerId, weight: 1 })) } : null,
});

/** The cells' values of each sheet by its tab name; moments as minutes since the session's start. */
async function values(data: Partial<SessionWorkbookData>) {
  const plain = (cell: Cell): unknown => {
    // A bare Date is an object as well, but it has no `v` and so passes through unchanged.
    const value = typeof cell === 'object' && cell !== null && 'v' in cell ? cell.v : cell;
    return value instanceof Date ? `+${(value.getTime() - START) / MINUTE}` : value;
  };
  const sheets = await sessionSheets({ session, now: START + 60 * MINUTE, ...data });
  // Rows may come from a generator, so they are spread into an array here, once.
  return new Map(
    sheets.map(({ name, rows, filter }) => [name, { filter, rows: [...rows].map((row) => row.map(plain)) }]),
  );
}

test('the report reads one session in five ways', async () => {
  const row = (dancerId: string, giftPoints: number, adjustPoints = 0) => {
    return { dancerId, giftPoints, adjustPoints, total: giftPoints + adjustPoints };
  };
  // Gift 1 is split evenly, 7.5 diamonds each; with gift 2, d2 reaches 107.5. Gift 3 has no
  // allocation, so its 1234 diamonds count for the session but for no Dancer.
  const sheets = await values({
    roster: [
      { id: 'd1', name: 'Linh' },
      { id: 'd2', name: 'Mai' },
    ],
    gifts: [gift(1, 'an', 15, 'd1', 'd2'), gift(2, 'an', 100, 'd2'), gift(3, 'bo', 1234), gift(4, 'an', 1, 'gone')],
    rounds: [
      { id: 7, number: 1, mode: 'free', config: {}, startedAt: START + MINUTE, endedAt: START + 2 * MINUTE },
      {
        id: 8,
        number: 2,
        mode: 'solo',
        config: { endsAt: START + 4 * MINUTE },
        startedAt: START + 3 * MINUTE,
        endedAt: null,
      },
      { id: 9, number: 3, mode: 'new-mode', config: {}, startedAt: START + 50 * MINUTE, endedAt: null },
    ],
    board: [row('d2', 107.5), row('d1', 7.5, -10)],
    leaderOf: ({ id }) => (id === 7 ? row('d2', 107.5) : row('d1', 0)),
    interactions: { likes: 5 },
  });

  const overview = new Map(sheets.get('Tổng quan')?.rows.map(([name, value]) => [name, value]));
  const expected = {
    'Tolvrin · lập lúc 10:03:07 5/1/2026 · số liệu tính bằng kim cương': undefined,
    Phòng: 'phong',
    'Loại phiên': 'Phiên THỬ (không phải live thật)',
    'Kết thúc': 'Đang chạy',
    'Thời lượng': 1 / 24,
    'Tổng kim cương': 1350,
    'Quà chưa gán cho Dancer': '1 lượt · 1.234 kim cương',
    'Lượt thích': 5,
  };
  for (const [name, value] of Object.entries(expected))
    assert.deepEqual([overview.has(name), overview.get(name)], [true, value]);
  // 4 rows down to the first section, 6 facts, 2 rows, 11 figures, 2 rows and 5 pages make 30.
  assert.equal(sheets.get('Tổng quan')?.rows.length, 30);

  // The diamond cells are rounded one by one (108 + 1 + 8 = 117), while the total rounds the exact
  // sum of 107.5 + 1 + 7.5 = 116.
  assert.deepEqual(sheets.get('Theo Dancer')?.rows.slice(4), [
    [1, 'Mai', 107.5, 107.5, 0, 108, 1.5, 2, 1],
    [2, 'gone', 0, 0, 0, 1, 1, 1, 1],
    [3, 'Linh', -2.5, 7.5, -10, 8, 0.5, 1, 1],
    ['', 'Cộng', 105, 115, -10, 116, 3, 4, ''],
  ]);
  assert.equal(sheets.get('Theo Dancer')?.filter, 'A4:I7');
  // The viewer stays `an` in lower case: the first gift fixes the name, and it had no nickname.
  assert.deepEqual(sheets.get('Người tặng')?.rows.slice(4), [
    [1, 'BO', '@bo', 1234, 1, 1, '+3', ''],
    [2, 'an', '@an', 116, 3, 3, '+1', 'Mai, Linh, gone'],
    ['', 'Cộng', '', 1350, 4, 4, '', ''],
  ]);
  // Both ends of a round count: round 1 takes gifts 1 and 2 (15 + 100), round 2 takes gifts 3 and
  // 4 (1234 + 1).
  assert.deepEqual(sheets.get('Các vòng')?.rows.slice(4), [
    [1, 'Vòng thường', '+1', '+2', 1 / 1440, 115, 'Mai', 107.5],
    [2, 'Solo Stage', '+3', 'Đang chạy', 1 / 1440, 1235, '—', ''],
    [3, 'new-mode', '+50', 'Đang chạy', 10 / 1440, 0, '—', ''],
  ]);
  assert.deepEqual(sheets.get('Theo quà')?.rows.slice(4, 6), [
    ['Hoa', '1234', 1234, 1, 1, 1234, '91.4%'],
    ['Hoa', '100', 100, 1, 1, 100, '7.4%'],
  ]);
  assert.deepEqual(sheets.get('Chi tiết quà')?.rows.slice(1), [
    ['+1', null, '@an', 'Hoa', '15', 1, 15, 15, 15, 'Linh + Mai', 'quà chung (chia đều)'],
    ['+2', 'AN', '@an', 'Hoa', '100', 1, 100, 100, 100, 'Mai', 'quà chung (chia đều)'],
    ['+3', 'BO', '@bo', 'Hoa', '1234', 1, 1234, 1234, 1234, 'chờ gán', 'chờ gán'],
    ['+4', 'AN', '@an', null, '1', 1, 1, 1, 1, 'gone', 'quà chung (chia đều)'],
  ]);
});

test('a session without gifts and rounds still makes a report', async () => {
  const sheets = await values({ roomName: 'Phòng 1' });
  assert.deepEqual(sheets.get('Các vòng')?.rows.at(-1), ['Phiên này chưa chạy vòng nào.']);
  const filters = [...sheets].map(([, { filter }]) => filter);
  // Tables without rows still filter their heading row, except for the two sheets that switch the
  // filter off when empty.
  assert.deepEqual(filters, [undefined, 'A4:I4', 'A4:H4', null, null, 'A1:K1']);
  assert.equal(hms(3_724_600), '1:02:05');
});
