import { unhurried } from '../../common/node/unhurried.ts';
import { reportTime } from './report-days.ts';
import type { GiftRow, PeriodRow } from './report-records.ts';

type Cell = string | number | null;
type Columns<Row> = Record<string, (row: Row) => Cell>;

const SUMMARY: Columns<PeriodRow> = {
  Phòng: (row) => row.roomName,
  Dancer: (row) => row.dancer,
  'Số phiên': (row) => row.sessions,
  'Số quà': (row) => row.units,
  'Kim cương': (row) => row.diamonds,
  'Điểm quà': (row) => row.giftPoints,
  'Thưởng/phạt': (row) => row.adjustPoints,
  'Tổng điểm': (row) => row.total,
};

const GIFTS: Columns<GiftRow> = {
  'Thời gian': (gift) => reportTime(gift.at),
  'Người tặng': (gift) => gift.nickname,
  'TikTok ID': (gift) => gift.unique_id,
  'Mã người dùng': (gift) => gift.user_id,
  Quà: (gift) => gift.gift_name,
  'Mã quà': (gift) => gift.gift_id,
  'Số lượng': (gift) => gift.units,
  'Kim cương/quà': (gift) => gift.diamonds_each,
  'Tổng kim cương': (gift) => gift.units * gift.diamonds_each,
  Điểm: (gift) => gift.units * gift.points_each,
  Dancer: (gift) => (gift.dancers.length > 0 ? gift.dancers.join(' + ') : 'Chờ gán'),
  'Cách gán': (gift) => gift.rule,
};

export const summaryCsv = (rows: readonly PeriodRow[]) => toCsv(SUMMARY, rows);
export const giftsCsv = (rows: Iterable<GiftRow>) => toCsv(GIFTS, rows);

/** With a byte order mark, without which Excel misreads Vietnamese. Widgets go on while a long list is written. */
async function toCsv<Row>(columns: Columns<Row>, rows: Iterable<Row>): Promise<string> {
  const line = (cells: readonly Cell[]) => `${cells.map(csvCell).join(',')}\r\n`;
  let text = `\ufeff${line(Object.keys(columns))}`;
  for await (const row of unhurried(rows)) text += line(Object.values(columns).map((cell) => cell(row)));
  return text;
}

/**
 * Viewers choose their own names: none may become a formula. A number can't, and a spreadsheet has to add it up. Only a
 * whole one is read alike everywhere: where numbers are written 1.234,5 others become texts, or a thousand times as much.
 */
function csvCell(cell: Cell): string {
  if (typeof cell === 'number') return String(Math.round(cell));
  const text = (cell ?? '').replace(/^[=+\-@\t\r]/, "'$&");
  return /[",\n\r;]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
