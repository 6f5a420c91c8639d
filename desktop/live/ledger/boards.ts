import type { SQLInputValue } from 'node:sqlite';
import type {
  Allocation,
  LedgerGift,
  ReceivedSummary,
  ScoreboardRow,
  ViewerRankRow,
} from '../../../common/live/ledger-records.ts';
import type { SessionSummaryRow } from '../../../common/live/live.ts';
import { insertByTime } from './in-order.ts';
import type { KeptBoards } from './kept-boards.ts';
import { sessionGifts } from './ledger-gift.ts';
import type { LedgerStore } from './ledger-store.ts';
import { ALWAYS, type Period } from './period.ts';
import type { GiftCount, ReceivedTimelineEntry, TimelineEntry } from './session-boards.ts';
import type { LedgerRound, LedgerSessions } from './sessions.ts';
import { roundPeriod } from './sessions.ts';

export interface TeamTotalRow {
  dancerId: string;
  total: number;
}

export interface ExportedGift extends Omit<LedgerGift, 'sessionId' | 'toUserId' | 'allocation'> {
  /** Null also for a gift that counts for nobody: an exported allocation always has parts. */
  allocation: Allocation | null;
}

export type GiftSums = Pick<SessionSummaryRow, 'gifts' | 'records' | 'diamonds' | 'points' | 'gifters'>;

/** The gifts of a round, or without one those of the whole session. */
interface Scope {
  roundId?: number | null | undefined;
}

/** Every score of the system. None is stored: each call answers from the gifts as they are credited now. */
export class LedgerBoards {
  readonly #store: LedgerStore;
  readonly #kept: KeptBoards;
  readonly #sessions: LedgerSessions;

  constructor(store: LedgerStore, kept: KeptBoards, sessions: LedgerSessions) {
    this.#store = store;
    this.#kept = kept;
    this.#sessions = sessions;
  }

  /** Points per Dancer, highest total first. A round's board has the adjustments made to that round only. */
  scoreboard(sessionId: string, { roundId = null }: Scope = {}): ScoreboardRow[] {
    const shares = this.#kept.of(sessionId).shares([this.#sessions.window(sessionId, roundId)]);
    const adjustments = this.#adjustments('session_id = ?1 AND (?2 IS NULL OR round_id = ?2)', sessionId, roundId);
    return toScoreboard(shares, adjustments);
  }

  /** The board of the gifts that no round covers, without adjustments. */
  scoreboardOutside(sessionId: string): ScoreboardRow[] {
    const gaps = gapsBetween(this.#sessions.rounds(sessionId).map(roundPeriod));
    return toScoreboard(this.#kept.of(sessionId).shares(gaps), new Map());
  }

  /** What the Dancers made within a time in all sessions of a team, highest first. */
  teamTotals(teamId: string, period: Period): TeamTotalRow[] {
    const sessions = this.#store.all<{ id: string }>(
      `SELECT id FROM sessions
       WHERE team_id = ? AND EXISTS (SELECT 1 FROM gifts WHERE session_id = sessions.id AND at BETWEEN ? AND ?)`,
      teamId,
      ...period,
    );
    const totals = this.#adjustments(
      'session_id IN (SELECT id FROM sessions WHERE team_id = ?) AND at BETWEEN ? AND ?',
      teamId,
      ...period,
    );
    for (const { id } of sessions) {
      for (const [dancerId, points] of this.#kept.of(id).shares([period])) {
        totals.set(dancerId, (totals.get(dancerId) ?? 0) + points);
      }
    }
    return [...totals].map(([dancerId, total]) => ({ dancerId, total: tidy(total) })).sort(byTotal);
  }

  /** Dancer id → how many viewers sent her gifts. */
  participants(sessionId: string, { roundId }: Scope = {}): ReadonlyMap<string, number> {
    return this.#kept.of(sessionId).supporters([this.#sessions.window(sessionId, roundId)]);
  }

  /** Every gift of the session, whoever it went to. */
  received(sessionId: string): ReceivedSummary {
    const totals = this.#kept.of(sessionId).totals([ALWAYS]);
    const { records, units, diamonds, points, pendingRecords, pendingPoints } = totals;
    return { records, units, diamonds, points, pendingRecords, pendingPoints };
  }

  /** How many viewers sent gifts, and what they add up to, without reading the session into memory. */
  giftSums(sessionId: string): GiftSums {
    const sums = this.#store.one<GiftSums>(
      `SELECT TOTAL(units) AS gifts, COUNT(*) AS records, TOTAL(units * diamonds_each) AS diamonds,
         TOTAL(units * points_each) AS points, COUNT(DISTINCT user_id) AS gifters
       FROM gifts WHERE session_id = ?`,
      sessionId,
    );
    return sums ?? { gifts: 0, records: 0, diamonds: 0, points: 0, gifters: 0 };
  }

  /** The gifts that count for nobody. */
  uncounted(sessionId: string): { records: number; points: number } {
    const { uncountedRecords, uncountedPoints } = this.#kept.of(sessionId).totals([ALWAYS]);
    return { records: uncountedRecords, points: uncountedPoints };
  }

  /** The gifts that came after a time; `first` is when the first of them did. */
  receivedSince(sessionId: string, since: number): { records: number; points: number; first: number | null } {
    const { records, points, first } = this.#kept.of(sessionId).totals([[since + 1, Number.MAX_SAFE_INTEGER]]);
    return { records, points, first };
  }

  /** The most generous viewers, most diamonds first, whoever their gifts went to. */
  viewerRanking(sessionId: string, { roundId, limit = 10 }: Scope & { limit?: number } = {}): ViewerRankRow[] {
    return this.#kept.of(sessionId).viewers([this.#sessions.window(sessionId, roundId)], limit);
  }

  /** How many viewers sent at least that many diamonds in the session. */
  gifters(sessionId: string, leastDiamonds: number): number {
    return this.#kept.of(sessionId).gifters(leastDiamonds);
  }

  /** Gift id → what was received of it and the time of the latest, in the order in which each first came. */
  giftCounts(sessionId: string): ReadonlyMap<string, GiftCount> {
    return this.#kept.of(sessionId).giftCounts();
  }

  /** Every point the Dancers got or lost, in time order. Ask anew after the session has changed. */
  timeline(sessionId: string, { roundId = null }: Scope = {}): readonly TimelineEntry[] {
    const credits = this.#kept.of(sessionId).credits([this.#sessions.window(sessionId, roundId)]);
    const adjustments = this.#store.all<TimelineEntry>(
      `SELECT at, dancer_id AS dancerId, 'adjust' AS rule, 0 AS units, points FROM adjustments
       WHERE session_id = ?1 AND (?2 IS NULL OR round_id = ?2) ORDER BY id`,
      sessionId,
      roundId,
    );
    if (adjustments.length === 0) return credits;
    const timeline = credits.slice();
    for (const adjustment of adjustments) insertByTime(timeline, adjustment);
    return timeline;
  }

  /**
   * Reads performances, many at little more than the cost of one: every gift of a round, whoever it went to, and the
   * adjustments made to the round for one Dancer, in time order. Ask anew after the session has changed.
   */
  receivedTimelines(sessionId: string): (round: LedgerRound, dancerId: string) => ReceivedTimelineEntry[] {
    const boards = this.#kept.of(sessionId);
    const adjustments = this.#store.all<ReceivedTimelineEntry & { roundId: number; dancerId: string }>(
      `SELECT at, points, round_id AS roundId, dancer_id AS dancerId FROM adjustments
       WHERE session_id = ? AND round_id IS NOT NULL ORDER BY id`,
      sessionId,
    );
    return (round, performer) => {
      const timeline = boards.receipts(roundPeriod(round));
      for (const { roundId, dancerId, at, points } of adjustments) {
        if (roundId === round.id && dancerId === performer) insertByTime(timeline, { at, points });
      }
      return timeline;
    };
  }

  /** The gifts booked last, newest first. */
  recentGifts(sessionId: string, limit = 30): LedgerGift[] {
    return this.#kept.of(sessionId).gifts().slice(-limit).reverse();
  }

  /** Every gift of the session in booking order, as reports take them. Read bit by bit: other work can go on between. */
  *exportGifts(sessionId: string): Generator<ExportedGift, void> {
    for (const gifts of sessionGifts(this.#store, sessionId)) {
      for (const gift of gifts) {
        const { rule, parts = [] } = gift.allocation ?? {};
        yield {
          id: gift.id,
          at: gift.at,
          userId: gift.userId,
          uniqueId: gift.uniqueId,
          nickname: gift.nickname,
          giftId: gift.giftId,
          giftName: gift.giftName,
          units: gift.units,
          diamondsEach: gift.diamondsEach,
          pointsEach: gift.pointsEach,
          allocation: rule && parts.length > 0 ? { rule, parts } : null,
        };
      }
    }
  }

  /**
   * Brings the gifts of open sessions into memory and lets other work go on meanwhile. Without it the first board after
   * a restart has to wait for all of them.
   */
  prepareBoards(): Promise<void> {
    return this.#kept.read(this.#sessions.openSessions().map(({ id }) => id));
  }

  #adjustments(condition: string, ...values: SQLInputValue[]): Map<string, number> {
    const rows = this.#store.all<{ dancerId: string; points: number }>(
      `SELECT dancer_id AS dancerId, TOTAL(points) AS points FROM adjustments WHERE ${condition} GROUP BY dancer_id`,
      ...values,
    );
    return new Map(rows.map(({ dancerId, points }) => [dancerId, points]));
  }
}

function toScoreboard(shares: ReadonlyMap<string, number>, adjustments: ReadonlyMap<string, number>): ScoreboardRow[] {
  return [...new Set([...shares.keys(), ...adjustments.keys()])]
    .map((dancerId) => {
      const giftPoints = tidy(shares.get(dancerId) ?? 0);
      const adjustPoints = adjustments.get(dancerId) ?? 0;
      return { dancerId, giftPoints, adjustPoints, total: tidy(giftPoints + adjustPoints) };
    })
    .sort(byTotal);
}

// A named language: the PC's own would order the boards of two PCs differently.
export const compareIds = new Intl.Collator('en').compare;

function byTotal(a: TeamTotalRow, b: TeamTotalRow): number {
  return b.total - a.total || compareIds(a.dancerId, b.dancerId);
}

/** Rounded to six decimals. */
export function tidy(points: number): number {
  return Math.round(points * 1_000_000) / 1_000_000;
}

/** The times that none of the periods covers. */
function gapsBetween(periods: Period[]): Period[] {
  const gaps: Period[] = [];
  let from: number = Number.MIN_SAFE_INTEGER;
  for (const [start, end] of periods.filter(([start, end]) => start <= end).sort(([a], [b]) => a - b)) {
    if (from < start) gaps.push([from, start - 1]);
    from = Math.max(from, Math.floor(end) + 1);
  }
  return from <= Number.MAX_SAFE_INTEGER ? [...gaps, [from, Number.MAX_SAFE_INTEGER]] : gaps;
}
