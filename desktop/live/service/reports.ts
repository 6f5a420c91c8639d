/*
 * Adds up sessions for the list of past lives and gathers one session's data for its XLSX file.
 * Gift sums are kept per session in a map that the calls share, and the ledger's 'changed' event
 * drops the entry of the session it names, so the next list adds it up again. Both public methods
 * let other work in during long reads, so the ledger may change while they wait.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { SessionSummaryRow } from '../../../common/live.ts';
import { unhurried } from '../../../common/node/unhurried.ts';
import type { ExportedGift } from '../ledger/boards.ts';
import type { LedgerSession } from '../ledger/sessions.ts';
import { sessionWorkbook } from '../workbook/session-workbook.ts';
import { NO_INTERACTIONS } from './extras-view.ts';
import type { LiveCore } from './live-core.ts';
import type { RoomConfigs } from './room-configs.ts';
import { roomOfTeam, validRoom } from './room-sessions.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * The part of a row that comes from the gifts table; the column aliases in #addUp must carry these
 * names.
 */
type GiftSums = Pick<SessionSummaryRow, 'gifts' | 'records' | 'diamonds' | 'points' | 'gifters'>;

/** What past and running sessions made. */
export class Reports {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  /** Sessions stay as they are until the ledger says otherwise, and years of them take seconds to add up. */
  readonly #sums = new Map<string, GiftSums>();

  constructor(core: LiveCore, rooms: RoomConfigs) {
    this.#core = core;
    this.#rooms = rooms;
    core.ledger.on('changed', ({ sessionId }) => this.#sums.delete(sessionId));
  }

  /** The sessions of the last days, newest first: those of a room or of all. The app goes on between two sessions. */
  async sessionsSummary({
    roomId = null,
    days = 60,
    includeSimulated = false,
  }: {
    roomId?: string | null;
    days?: number;
    includeSimulated?: boolean;
  } = {}): Promise<SessionSummaryRow[]> {
    if (roomId !== null) validRoom(roomId);
    const { ledger, timers } = this.#core;
    // A span back from this very moment, not calendar days: 2 days reach back 172,800,000 ms.
    const since = timers.now() - days * DAY_MS;
    const sessions = ledger.allSessions().filter((session) => {
      const isWanted = roomId === null || roomOfTeam(session.teamId) === roomId;
      return isWanted && session.startedAt >= since && (includeSimulated || !session.simulated);
    });
    const rows: SessionSummaryRow[] = [];
    // Reverses the new array that `filter` made, not the ledger's; newest first needs
    // `allSessions` to give the oldest first.
    for (const session of sessions.reverse()) {
      // Only sums that must be added up cost a turn; a session whose sums are kept goes straight
      // on.
      if (!this.#sums.has(session.id)) await nextTurn();
      rows.push(this.#summary(session));
    }
    return rows;
  }

  /** The report of one session as an XLSX file. */
  async sessionXlsx(sessionId: string): Promise<Buffer> {
    const { ledger, timers } = this.#core;
    const session = ledger.session(sessionId);
    const gifts: ExportedGift[] = [];
    for await (const gift of unhurried(ledger.streamGifts(sessionId))) gifts.push(gift);
    const { roomName, roster } = this.#rooms.roomConfig(roomOfTeam(session.teamId));
    return sessionWorkbook({
      session,
      roomName,
      roster,
      gifts,
      rounds: ledger.rounds(sessionId),
      board: ledger.scoreboard(sessionId),
      roundBoard: (roundId) => ledger.scoreboard(sessionId, { roundId }),
      now: timers.now(),
    });
  }

  #summary({ id, teamId, tiktokAccount, simulated, startedAt, endedAt }: LedgerSession): SessionSummaryRow {
    const { ledger, config } = this.#core;
    const roomId = roomOfTeam(teamId);
    // A stored room may be missing or hold something other than a text here; the check below turns
    // that into an empty name.
    const roomName = config.rooms.get(roomId)?.roomName;
    const rounds = ledger.rounds(id);
    const sums = this.#sums.get(id) ?? this.#addUp(id);
    this.#sums.set(id, sums);
    return {
      id,
      roomId,
      roomName: typeof roomName === 'string' ? roomName : '',
      account: tiktokAccount,
      simulated,
      startedAt,
      endedAt,
      rounds: rounds.length,
      modes: [...new Set(rounds.map(({ mode }) => mode))],
      ...sums,
      interactions: NO_INTERACTIONS,
    };
  }

  #addUp(sessionId: string): GiftSums {
    // TOTAL gives 0 where SUM would give NULL, so a session without gifts adds up to zeros. Gifts
    // of 2 units at 10 diamonds and 1 unit at 5 make 3 gifts, 2 records and 25 diamonds; `gifters`
    // leaves out gifts without a user.
    const sums = this.#core.ledger.one<GiftSums>(
      `SELECT TOTAL(units) AS gifts, COUNT(*) AS records, TOTAL(units * diamonds_each) AS diamonds,
         TOTAL(units * points_each) AS points, COUNT(DISTINCT user_id) AS gifters
       FROM gifts WHERE session_id = ?`,
      sessionId,
    );
    return sums ?? { gifts: 0, records: 0, diamonds: 0, points: 0, gifters: 0 };
  }
}
