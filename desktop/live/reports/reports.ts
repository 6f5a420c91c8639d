import { setImmediate as nextTurn } from 'node:timers/promises';
import type { SessionSummaryRow } from '../../../common/live/live.ts';
import { everyDancer } from '../../../common/live/live-config.ts';
import { unhurried } from '../../../common/node/unhurried.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { roomOfTeam, validRoom } from '../config/room-sessions.ts';
import type { ExportedGift, GiftSums } from '../ledger/boards.ts';
import type { LedgerSession } from '../ledger/sessions.ts';
import type { InteractionCounts } from '../session/interactions.ts';
import { contestantsAmong, roundLeaders } from './round-leaders.ts';
import { sessionWorkbook } from './workbook/session-workbook.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

/** What past and running sessions made. */
export class Reports {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  readonly #interactions: InteractionCounts;
  /** Sessions stay as they are until the ledger says otherwise, and years of them take seconds to add up. */
  readonly #sums = new Map<string, GiftSums>();

  constructor(core: LiveCore, { rooms, interactions }: { rooms: RoomConfigs; interactions: InteractionCounts }) {
    this.#core = core;
    this.#rooms = rooms;
    this.#interactions = interactions;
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
    // By the PC's clock: a session that began under a wrong one may be a year ahead of all others.
    const since = timers.now() - timers.aheadMs() - days * DAY_MS;
    const sessions = ledger.sessions.allSessions().filter((session) => {
      const isWanted = roomId === null || roomOfTeam(session.teamId) === roomId;
      return isWanted && session.startedAt >= since && (includeSimulated || !session.simulated);
    });
    const rows: SessionSummaryRow[] = [];
    for (const session of sessions.reverse()) {
      if (!this.#sums.has(session.id)) await nextTurn();
      rows.push(this.#summary(session));
    }
    return rows;
  }

  /** The report of one session as an XLSX file. */
  async sessionXlsx(sessionId: string): Promise<Buffer> {
    const { ledger, timers } = this.#core;
    const session = ledger.sessions.session(sessionId);
    const gifts: ExportedGift[] = [];
    for await (const gift of unhurried(ledger.boards.exportGifts(sessionId))) gifts.push(gift);
    const config = this.#rooms.roomConfig(roomOfTeam(session.teamId));
    const rounds = ledger.sessions.rounds(sessionId);
    const board = ledger.boards.scoreboard(sessionId);
    return sessionWorkbook({
      session,
      roomName: config.roomName,
      roster: [...everyDancer(config), ...contestantsAmong(board, rounds)],
      gifts,
      rounds,
      board,
      leaderOf: roundLeaders(ledger, sessionId),
      interactions: this.#interactions.interactionsOf(sessionId),
      now: timers.now(),
    });
  }

  #summary({ id, teamId, tiktokAccount, simulated, startedAt, endedAt }: LedgerSession): SessionSummaryRow {
    const { ledger } = this.#core;
    const roomId = roomOfTeam(teamId);
    const rounds = ledger.sessions.rounds(id);
    const sums = this.#sums.get(id) ?? ledger.boards.giftSums(id);
    this.#sums.set(id, sums);
    return {
      id,
      roomId,
      roomName: this.#rooms.roomName(roomId),
      account: tiktokAccount,
      simulated,
      startedAt,
      endedAt,
      rounds: rounds.length,
      modes: [...new Set(rounds.map(({ mode }) => mode))],
      ...sums,
      interactions: this.#interactions.interactionsOf(id),
    };
  }
}
