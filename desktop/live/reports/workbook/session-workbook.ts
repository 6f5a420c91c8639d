/*
 * Turns the records of one live session into six sheet descriptions and, on request, into an XLSX
 * file. The gifts are first summed up in one pass; the overview and the sheets by Dancer, viewer
 * and gift type read that tally, while the rounds sheet and the detail sheet go through the gifts
 * themselves. Points and ranks of Dancers come from the scoreboard and not from the tally. Most
 * sheets share one table layout, and small helpers at the end pair values with their cell styles.
 */
import type { AllocationRule } from '../../../../common/live/gift-music.ts';
import type { ScoreboardRow } from '../../../../common/live/ledger-records.ts';
import { type RoundTexts, roundText } from '../../../../common/live/round-modes.ts';
import { unhurried } from '../../../../common/node/unhurried.ts';
import type { ExportedGift } from '../../ledger/boards.ts';
import { type LedgerRound, type LedgerSession, roundPeriod } from '../../ledger/sessions.ts';
import type { RoundLeader } from '../round-leaders.ts';
import { nothing, type SessionTally, tallySession } from './session-tally.ts';
import { type Cell, colName, type SheetSpec, workbook } from './xlsx.ts';
import type { StyleName } from './xlsx-styles.ts';

/**
 * Only the session is required; `sessionSheets` fills in the rest with empty defaults, so a
 * session without gifts or rounds still gives six sheets.
 */
export interface SessionWorkbookData {
  session: LedgerSession;
  /**
   * When empty, the team's id stands in without its `.thu` ending: `phong.thu` is shown as
   * `phong`.
   */
  roomName?: string;
  /** The room's Dancers; one that is missing here is shown by her id. */
  roster?: readonly { id: string; name: string }[];
  /** Every gift of the session, in the order in which they were booked. */
  gifts?: readonly ExportedGift[];
  /**
   * Shown in the order given; they are not sorted here.
   */
  rounds?: readonly LedgerRound[];
  /** The session's scoreboard. */
  board?: readonly ScoreboardRow[];
  /** Null when nobody leads. */
  leaderOf?: (round: LedgerRound) => RoundLeader | null;
  /**
   * A missing count is shown as 0.
   */
  interactions?: { likes?: number; follows?: number; shares?: number; comments?: number };
  /** The moment of the report, in milliseconds since the epoch. */
  now?: number;
}

/**
 * A mode without a text here is shown by its raw id, as `roundsSheet` falls back to it.
 */
const MODE: RoundTexts = {
  free: 'Vòng thường',
  duel: 'Duel',
  'duel-revive': 'Hồi sinh Duel',
  solo: 'Solo Stage',
  'solo-fever': 'Fever Time',
  multipk: 'Multi-PK',
  'tu-do': 'Chế độ tự do',
  giai: 'Giải đấu',
};

/**
 * The `Record` type demands a text for every `AllocationRule`, so a newly added rule fails the
 * type check until it has one.
 */
const RULE: Readonly<Record<AllocationRule | 'adjust', string>> = {
  'gift-map': 'quà riêng',
  receiver: 'theo idol nhận quà',
  group: 'quà chung (chia đều)',
  gameplay: 'quà gameplay',
  manual: 'MC gán',
  viewer: 'theo người tặng',
  split: 'chia đều khi hết giờ',
  adjust: 'MC điều chỉnh',
};

/** A length of time as text, such as 1:02:05. */
export function hms(ms: number): string {
  // Rounding comes before the split, so that a carry reaches minutes and hours: 3,724,600 ms
  // become 3725 seconds and then 1:02:05. Negative lengths become 0.
  const seconds = Math.max(0, Math.round(ms / 1000));
  // The remainder is taken in here, so the caller can pass all 62 minutes and get `02`.
  const two = (value: number) => String(value % 60).padStart(2, '0');
  // Hours are neither padded nor wrapped at 24.
  return `${Math.floor(seconds / 3600)}:${two(Math.floor(seconds / 60))}:${two(seconds)}`;
}

/** The report of one session as an XLSX file. */
export async function sessionWorkbook(data: SessionWorkbookData): Promise<Buffer> {
  // Fixed once, so that the sheets and the file's own time agree on the same moment.
  const now = data.now ?? Date.now();
  return workbook(await sessionSheets({ ...data, now }), { when: new Date(now) });
}

/** The six sheets of the report: an overview, four ways to read the session, and every gift. */
export async function sessionSheets({
  session,
  roomName = '',
  roster = [],
  gifts = [],
  rounds = [],
  board = [],
  leaderOf = () => null,
  interactions = {},
  now = Date.now(),
}: SessionWorkbookData): Promise<SheetSpec[]> {
  // The one costly sum is made before any sheet; four of the six sheets share its result.
  const tally = await tallySession(gifts);
  const names = new Map(roster.map(({ id, name }) => [id, name]));
  // A Dancer who has left the roster keeps her rows, under her id.
  const nameOf = (dancerId: string) => names.get(dancerId) ?? dancerId;
  // A running session is measured up to the moment of the report.
  const until = session.endedAt ?? now;
  // This order is the order of the tabs.
  return [
    overviewSheet({ session, roomName, tally, rounds: rounds.length, interactions, now, until }),
    dancersSheet(tally, board, nameOf),
    viewersSheet(tally, nameOf),
    await roundsSheet(rounds, gifts, leaderOf, until, nameOf),
    giftTypesSheet(tally),
    giftsSheet(gifts, nameOf),
  ];
}

function overviewSheet({
  session,
  roomName,
  tally,
  rounds,
  interactions: { likes = 0, follows = 0, shares = 0, comments = 0 },
  now,
  until,
}: Required<Pick<SessionWorkbookData, 'session' | 'roomName' | 'interactions' | 'now'>> & {
  tally: SessionTally;
  rounds: number;
  until: number;
}): SheetSpec {
  const { pending } = tally;
  // One waiting gift of 1234 diamonds reads `1 lượt · 1.234 kim cương`. The number sits inside a
  // text, so no cell format can group its digits.
  const waiting = pending.records > 0 ? `${pending.records} lượt · ${grouped(pending.diamonds)} kim cương` : 'Không có';
  // Lengths and moments stay real numbers and dates, so that the spreadsheet can calculate with
  // them.
  const facts: [string, Cell][] = [
    ['Phòng', roomName || session.teamId.replace(/\.thu$/, '')],
    ['Tài khoản TikTok', `@${session.tiktokAccount}`],
    ['Loại phiên', session.simulated ? 'Phiên THỬ (không phải live thật)' : 'Live thật'],
    ['Bắt đầu', moment(session.startedAt)],
    ['Kết thúc', session.endedAt === null ? 'Đang chạy' : moment(session.endedAt)],
    ['Thời lượng', duration(until - session.startedAt)],
  ];
  const figures: [string, Cell][] = [
    ['Tổng kim cương', int(tally.diamonds)],
    ['Số món quà', int(tally.units)],
    ['Lượt tặng', int(tally.records)],
    ['Người tặng', int(tally.viewers.length)],
    ['Tổng điểm', num(tally.points)],
    ['Vòng / phần chơi đã chạy', int(rounds)],
    ['Quà chưa gán cho Dancer', waiting],
    ['Lượt thích', int(likes)],
    ['Theo dõi mới', int(follows)],
    ['Chia sẻ', int(shares)],
    ['Bình luận', int(comments)],
  ];
  // These names repeat the tab names set in the other sheet functions; rename both together.
  const pages: [string, string][] = [
    ['Theo Dancer', 'Điểm, kim cương, số món và người tặng của từng Dancer'],
    ['Người tặng', 'Mỗi người tặng: kim cương, số món, tặng cho ai'],
    ['Các vòng', 'Mỗi vòng / phần chơi: giờ, chế độ, người dẫn đầu'],
    ['Theo quà', 'Mỗi loại quà: số món và kim cương'],
    ['Chi tiết quà', 'Từng lượt tặng theo thời gian, có nút lọc'],
  ];
  // Only the name gets the label look; the value keeps the style that it was built with.
  const labelled = ([name, value]: [string, Cell]) => [styled('label', name), value];
  return {
    name: 'Tổng quan',
    cols: [28, 46],
    merges: ['A1:D1', 'A2:D2'],
    rows: [
      [styled('title', `BÁO CÁO PHIÊN LIVE · @${session.tiktokAccount}`)],
      [styled('muted', `Tolvrin · lập lúc ${clockAndDay(new Date(now))} · số liệu tính bằng kim cương`)],
      [],
      [styled('section', 'Thông tin phiên')],
      ...facts.map(labelled),
      [],
      [styled('section', 'Số liệu chính')],
      ...figures.map(labelled),
      [],
      [styled('section', 'Các trang trong tệp')],
      ...pages.map(([name, what]) => [name, styled('muted', what)]),
    ],
  };
}

/**
 * Joins two sources by Dancer id: points from the scoreboard, diamonds, pieces and senders from
 * the tally. Either side may lack a Dancer whom the other one has.
 */
function dancersSheet(
  { dancers }: SessionTally,
  board: readonly ScoreboardRow[],
  nameOf: (dancerId: string) => string,
): SheetSpec {
  const onBoard = new Set(board.map(({ dancerId }) => dancerId));
  // Dancers with a share of some gift but no scoreboard row; without them, their diamonds would be
  // absent from the sheet and its totals.
  const others = [...dancers.keys()].filter((dancerId) => !onBoard.has(dancerId));
  // Dancers off the board enter with 0 points, which puts them above anyone whose total is
  // negative. The spread starts with empty sums, so a Dancer who is on the board but had no gifts
  // gets zeros and an empty set.
  const rows = [...board, ...others.map((dancerId) => ({ dancerId, total: 0, giftPoints: 0, adjustPoints: 0 }))]
    .sort((a, b) => b.total - a.total)
    .map((row) => ({ senders: new Set<string>(), ...nothing(), ...dancers.get(row.dancerId), ...row }));
  // Adds up the unrounded rows; rounding happens once, on the result. The rounded cells above can
  // therefore add up to slightly more or less than the total.
  const sum = (of: (row: (typeof rows)[number]) => number) => rows.reduce((total, row) => total + of(row), 0);
  return table({
    name: 'Theo Dancer',
    title: 'Kết quả theo Dancer',
    note: 'Kim cương và số món của quà chia cho nhiều Dancer được chia theo phần của mỗi người.',
    columns: [
      ['Hạng', 7],
      ['Dancer', 24],
      ['Điểm cả phiên', 15],
      ['Điểm từ quà', 13],
      ['Điểm MC cộng / trừ', 18],
      ['Kim cương', 13],
      ['Số món', 11],
      ['Lượt quà', 11],
      ['Người tặng', 12],
    ],
    rows: rows.map((row, index) => [
      index + 1,
      nameOf(row.dancerId),
      num(row.total),
      num(row.giftPoints),
      num(row.adjustPoints),
      int(Math.round(row.diamonds)),
      num(row.units),
      row.records,
      row.senders.size,
    ]),
    totals: [
      styled('totalLabel', ''),
      styled('totalLabel', 'Cộng'),
      styled('totalNum', twoDecimals(sum(({ total }) => total))),
      styled('totalNum', twoDecimals(sum(({ giftPoints }) => giftPoints))),
      styled('totalNum', twoDecimals(sum(({ adjustPoints }) => adjustPoints))),
      styled('totalInt', Math.round(sum(({ diamonds }) => diamonds))),
      styled('totalNum', twoDecimals(sum(({ units }) => units))),
      styled(
        'totalInt',
        sum(({ records }) => records),
      ),
      styled('totalLabel', ''),
    ],
  });
}

/**
 * The tally has already sorted the viewers, so the index gives the rank.
 */
function viewersSheet(tally: SessionTally, nameOf: (dancerId: string) => string): SheetSpec {
  // The last column names Dancers by falling share: 107.5, 7.5 and 1 diamonds give `Mai, Linh,
  // gone`. The totals come straight from the tally, so they include gifts that no Dancer has been
  // given yet.
  return table({
    name: 'Người tặng',
    title: 'Người tặng',
    note: `${tally.viewers.length} người · xếp theo kim cương`,
    columns: [
      ['Hạng', 7],
      ['Tên', 26],
      ['TikTok ID', 24],
      ['Kim cương', 13],
      ['Số món', 11],
      ['Lượt tặng', 11],
      ['Tặng lần đầu', 20],
      ['Tặng cho', 34],
    ],
    rows: tally.viewers.map(({ name, account, diamonds, units, records, firstAt, given }, index) => [
      index + 1,
      name,
      handle(account),
      int(diamonds),
      int(units),
      records,
      moment(firstAt),
      [...given]
        .sort(([, a], [, b]) => b - a)
        .map(([dancerId]) => nameOf(dancerId))
        .join(', '),
    ]),
    totals: [
      styled('totalLabel', ''),
      styled('totalLabel', 'Cộng'),
      styled('totalLabel', ''),
      styled('totalInt', tally.diamonds),
      styled('totalInt', tally.units),
      styled('totalInt', tally.records),
      styled('totalLabel', ''),
      styled('totalLabel', ''),
    ],
  });
}

/**
 * Looks up each round's period, gifts and leader. Gifts are matched to rounds by time alone,
 * whether or not they are allocated.
 */
async function roundsSheet(
  rounds: readonly LedgerRound[],
  gifts: readonly ExportedGift[],
  leaderOf: (round: LedgerRound) => RoundLeader | null,
  until: number,
  nameOf: (dancerId: string) => string,
): Promise<SheetSpec> {
  const rows: Cell[][] = [];
  for await (const round of unhurried(rounds)) {
    const { number, mode, startedAt, endedAt } = round;
    // The period's end is capped at the session's end or the report's moment. A round still open
    // at minute 50 in a report made at minute 60 lasts 10 minutes.
    const end = Math.min(until, roundPeriod(round)[1]);
    // Reads the whole gift list again for each round, so the work grows with rounds times gifts.
    // Both ends of the period count.
    const diamonds = gifts.reduce(
      (sum, { at, units, diamondsEach }) => (at >= startedAt && at <= end ? sum + units * diamondsEach : sum),
      0,
    );
    const first = leaderOf(round);
    // A leader without points above 0 is treated as nobody and shown as a dash.
    const leader = first && first.total > 0 ? first : null;
    // The cells follow the order of `columns` below; change both together.
    rows.push([
      number,
      roundText(MODE, mode) ?? mode,
      moment(startedAt),
      endedAt === null ? 'Đang chạy' : moment(endedAt),
      duration(end - startedAt),
      int(diamonds),
      leader ? (leader.name ?? nameOf(leader.dancerId)) : '—',
      leader ? num(leader.total) : '',
    ]);
  }
  const sheet = table({
    name: 'Các vòng',
    title: 'Các vòng và phần chơi',
    note: `${rounds.length} vòng`,
    columns: [
      ['STT', 6],
      ['Chế độ', 16],
      ['Bắt đầu', 20],
      ['Kết thúc', 20],
      ['Thời lượng', 12],
      ['Kim cương trong vòng', 20],
      ['Dẫn đầu', 22],
      ['Điểm dẫn đầu', 14],
    ],
    rows: rounds.length > 0 ? rows : [[styled('muted', 'Phiên này chưa chạy vòng nào.')]],
  });
  // Without rounds the table holds just a sentence, which is not a row to filter.
  return rounds.length > 0 ? sheet : { ...sheet, filter: null };
}

/**
 * `all` is the session's total, the base of the percentages. 1234 of 1350 diamonds give 914 after
 * rounding the thousandths, and so `91.4%`; a total of 0 leaves the cell empty rather than
 * dividing by it.
 */
function giftTypesSheet({ gifts, diamonds: all }: SessionTally): SheetSpec {
  const sheet = table({
    name: 'Theo quà',
    title: 'Theo loại quà',
    note: `${gifts.length} loại quà`,
    columns: [
      ['Quà', 26],
      ['Mã quà', 12],
      ['Kim cương / món', 16],
      ['Số món', 11],
      ['Lượt tặng', 11],
      ['Tổng kim cương', 16],
      ['Tỉ lệ kim cương', 15],
    ],
    rows: gifts.map(({ name, giftId, diamondsEach, units, records, diamonds }) => [
      name,
      giftId,
      int(diamondsEach),
      int(units),
      records,
      int(diamonds),
      all > 0 ? `${Math.round((diamonds / all) * 1000) / 10}%` : '',
    ]),
  });
  return gifts.length > 0 ? sheet : { ...sheet, filter: null };
}

/**
 * Does without `table`, which takes finished arrays: here the rows are made one at a time, and the
 * headings sit in row 1 with no title above them.
 */
function giftsSheet(gifts: readonly ExportedGift[], nameOf: (dancerId: string) => string): SheetSpec {
  const columns: Column[] = [
    ['Thời gian', 20],
    ['Người tặng', 24],
    ['TikTok ID', 24],
    ['Quà', 22],
    ['Mã quà', 11],
    ['Số món', 9],
    ['Kim cương / món', 15],
    ['Tổng kim cương', 15],
    ['Điểm', 10],
    ['Dancer', 24],
    ['Cách gán', 22],
  ];
  // `rows()` hands over a generator, which can be walked only once. The filter's last row is
  // therefore worked out from the number of gifts, plus one for the headings.
  return {
    name: 'Chi tiết quà',
    cols: columns.map(([, width]) => width),
    freeze: 1,
    filter: range(columns, 1, gifts.length + 1),
    rows: rows(),
  };

  /** Made while they are written: there may be 100,000. */
  function* rows(): Generator<Cell[], void> {
    yield columns.map(([header]) => styled('head', header));
    for (const { at, nickname, uniqueId, giftName, giftId, units, diamondsEach, pointsEach, allocation } of gifts) {
      // A null allocation and one without parts both show `chờ gán` as the Dancer: an empty join
      // gives an empty text, and `||` replaces it.
      yield [
        moment(at),
        nickname,
        handle(uniqueId),
        giftName,
        giftId,
        units,
        int(diamondsEach),
        int(units * diamondsEach),
        num(units * pointsEach),
        allocation?.parts.map(({ dancerId }) => nameOf(dancerId)).join(' + ') || 'chờ gán',
        allocation ? RULE[allocation.rule] : 'chờ gán',
      ];
    }
  }
}

type Column = [header: string, width: number];

/** A sheet with a title, a note and a table that can be filtered; its totals stay outside the filter. */
function table({
  name,
  title,
  note,
  columns,
  rows,
  totals,
}: {
  name: string;
  title: string;
  note: string;
  /**
   * Each row, the totals included, is expected to have its cells in this order.
   */
  columns: readonly Column[];
  rows: readonly Cell[][];
  totals?: Cell[];
}): SheetSpec {
  // Title, note, a blank row and the headings. The frozen rows and the start of the filter follow
  // from this array's length, so a row added here moves them along.
  const head = [
    [styled('title', title)],
    [styled('muted', note)],
    [],
    columns.map(([header]) => styled('head', header)),
  ];
  // With 9 columns and 3 rows the filter is `A4:I7`, and the totals land in row 8, where sorting
  // and filtering leave them alone.
  return {
    name,
    cols: columns.map(([, width]) => width),
    merges: [range(columns, 1, 1), range(columns, 2, 2)],
    freeze: head.length,
    filter: range(columns, head.length, head.length + rows.length),
    rows: [...head, ...rows, ...(totals ? [totals] : [])],
  };
}

/**
 * Rows count from 1 and columns from 0, hence the `- 1`: 9 columns end at `I`. There must be at
 * least one column.
 */
function range(columns: readonly Column[], firstRow: number, lastRow: number): string {
  return `A${firstRow}:${colName(columns.length - 1)}${lastRow}`;
}

function styled(s: StyleName, v: string | number): Cell {
  return { v, s };
}

/**
 * Only the display is whole; the value is stored as it is. Shares of diamonds are therefore
 * rounded by the caller.
 */
function int(v: number): Cell {
  return { v, s: 'int' };
}

/**
 * Rounds the stored value too, so fractions left over from sharing do not show up when the cell is
 * selected.
 */
function num(value: number): Cell {
  return { v: twoDecimals(value), s: 'num' };
}

function moment(at: number): Cell {
  return { v: new Date(at), s: 'date' };
}

/** Spreadsheets count time in days. */
function duration(ms: number): Cell {
  // One hour becomes 1/24, which the `time` style shows as 1:00:00.
  return { v: ms / 86_400_000, s: 'time' };
}

function twoDecimals(value: number): number {
  return Math.round(value * 100) / 100;
}

function handle(account: string | null): string {
  return account ? `@${account}` : '';
}

/** A whole number with a dot between groups of three digits. */
function grouped(value: number): string {
  // Puts a dot wherever the digits left to the end come in full threes; `\B` keeps one from
  // leading the number. 1234 becomes `1.234`, and 123 stays as it is.
  return String(value).replace(/\B(?=(\d{3})+$)/g, '.');
}

/** Such as 09:03:07 5/1/2026, on a PC of any language. */
function clockAndDay(at: Date): string {
  // Put together by hand from local parts, since locale formatting would vary with the PC. Months
  // count from 0, so 1 is added below.
  const clock = [at.getHours(), at.getMinutes(), at.getSeconds()].map((part) => String(part).padStart(2, '0'));
  return `${clock.join(':')} ${at.getDate()}/${at.getMonth() + 1}/${at.getFullYear()}`;
}
