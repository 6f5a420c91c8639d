import { GAME_FORMATS, type GameFormat } from '../../../common/live/game-settings.ts';
import type { OutsideRoundView } from '../../../common/live/live.ts';
import type { RoundView } from '../../../common/live/overlay-state.ts';
import { gameOf, type RoundMode } from '../../../common/live/round-modes.ts';
import type { TeamSheet } from '../../../common/live/sticker-board.ts';
import { isWhole } from '../../../common/record-checks.ts';
import { refuse, whole } from '../checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { currentSession, roomOfSession } from '../config/room-sessions.ts';
import { ownValue } from '../ledger/rules.ts';
import { deadlineOf, type LedgerRound, type LedgerSession, type RoundConfig } from '../ledger/sessions.ts';
import type { Timer } from '../timers.ts';

/** A game format that runs rounds of its own. Its match belongs to one session of a room. */
export interface RoundFormat {
  /** Null when the session has no match of it. */
  standing(roomId: string, sessionId: string): Standing | null;
  /** Who is on stage in the round that it waits for; null leaves it to those who are there today. */
  stage(match: MatchRound): readonly string[] | null;
  /** A round of its own has opened: the match steps into it, by what the round says of itself. */
  roundOpened(match: MatchRound): void;
  /** The round that it waited for has closed. */
  roundEnded(match: MatchRound): void;
  /** A gift or a bonus was counted in the round that it waits for; a target that is reached may end it. */
  giftCounted?(match: MatchRound): void;
  /** The books or the room's settings have changed: a match that stands at a result may have another one now. */
  judgeAgain?(roomId: string): void;
}

export interface Standing {
  /** More is to be played, so that other games may have to wait. */
  underWay: boolean;
  /** The round whose end it waits for. The ledger has closed that round already when the match hears of it. */
  roundId: number | null;
  /** The round whose result it stands at: gifts and points that it gets now still change the result. */
  resultId: number | null;
}

export interface MatchRound {
  roomId: string;
  sessionId: string;
  round: LedgerRound;
}

/** What is about to start → every other game, with the refusal while that is under way; null: it doesn't wait for it. */
const WAITS_FOR: {
  readonly [Opening in GameFormat | 'free']: Readonly<Record<Exclude<GameFormat, Opening>, string | null>>;
} = {
  free: {
    duel: 'Đang chạy Duel. Kết thúc Duel trước khi mở vòng thường.',
    solo: 'Đang chạy Solo. Kết thúc Solo trước khi mở vòng thường.',
    multipk: 'Đang chạy Multi-PK. Kết thúc lượt PK trước khi mở vòng thường.',
    tudo: null,
    giai: null,
  },
  duel: {
    solo: 'Đang chạy Solo. Kết thúc Solo trước khi mở Duel.',
    multipk: 'Đang chạy Multi-PK. Kết thúc lượt PK trước khi mở Duel.',
    tudo: null,
    giai: null,
  },
  solo: {
    duel: 'Đang chạy Duel. Kết thúc Duel trước khi mở Solo.',
    multipk: 'Đang chạy Multi-PK. Kết thúc lượt PK trước khi mở Solo.',
    tudo: null,
    giai: null,
  },
  multipk: {
    duel: 'Đang chạy Duel. Kết thúc Duel trước khi mở Multi-PK.',
    solo: 'Đang chạy Solo. Kết thúc Solo trước khi mở Multi-PK.',
    tudo: null,
    giai: null,
  },
  tudo: {
    duel: 'Đang chạy Duel. Kết thúc Duel trước khi mở Chế độ tự do.',
    solo: 'Đang chạy Solo. Kết thúc Solo trước khi mở Chế độ tự do.',
    multipk: 'Đang chạy Multi-PK. Kết thúc lượt PK trước khi mở Chế độ tự do.',
    giai: null,
  },
  giai: {
    duel: 'Đang chạy Duel. Kết thúc Duel trước.',
    solo: 'Đang chạy Solo. Kết thúc Solo trước.',
    multipk: 'Đang chạy Multi-PK. Kết thúc lượt PK trước.',
    tudo: 'Đang có lượt Chế độ tự do. Kết thúc lượt đó trước.',
  },
};

/** Who ends a round, and when: the MC and now, unless told otherwise. */
interface Ending {
  actor?: 'mc' | 'hen-gio' | 'muc-tieu';
  at?: number;
}

const SIX_HOURS = 6 * 60 * 60;
const LOOK_AGAIN_MS = 5000;

/** A stretch of a session whose gifts are scored apart. A timed round ends exactly at its deadline. */
export class Rounds {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  readonly #formatOf: (name: GameFormat) => RoundFormat;
  readonly #timers = new Map<string, Timer>();

  constructor(core: LiveCore, rooms: RoomConfigs, formatOf: (name: GameFormat) => RoundFormat) {
    this.#core = core;
    this.#rooms = rooms;
    this.#formatOf = formatOf;
  }

  /** Opens a plain round and answers its id; 0 s is one without a countdown. */
  startRound(roomId: string, { durationSec = 0 }: { durationSec?: unknown } = {}): number {
    const session = this.#session(roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở vòng.');
    const seconds = checkDuration(durationSec);
    this.assertNothingRuns(roomId, session.id, 'free');
    return this.openRound(session.id, 'free', seconds);
  }

  /** Refuses while something must end before this can start. */
  assertNothingRuns(roomId: string, sessionId: string, opening: GameFormat | 'free'): void {
    const isRoundOpen = this.#core.ledger.sessions.currentRound(sessionId) !== null;
    // For a plain round the ledger says the same, after the MC was told which game is in the way. The tournament's desk
    // shows no round of the others, so she is told there too.
    if (isRoundOpen && opening !== 'free' && opening !== 'giai') refuse('Vòng trước chưa kết thúc.');
    for (const name of GAME_FORMATS) {
      const refusal = ownValue<string | null>(WAITS_FOR[opening], name);
      if (refusal && this.standing(name, roomId, sessionId)?.underWay) refuse(refusal);
    }
    if (isRoundOpen && opening === 'giai') {
      refuse('Đang chạy vòng Sticker Dance hoặc vòng thường. Kết thúc vòng đó trước.');
    }
  }

  /** Null when the session has no match of that format. */
  standing(name: GameFormat, roomId: string, sessionId: string): Standing | null {
    return this.#formatOf(name).standing(roomId, sessionId);
  }

  /** The game whose match goes on, so that the others wait for it. */
  underWay(roomId: string, sessionId: string): GameFormat | null {
    return GAME_FORMATS.find((name) => this.standing(name, roomId, sessionId)?.underWay) ?? null;
  }

  /** The one way in which every game opens a round, and tells its format of it. `config` is kept with it. */
  openRound(sessionId: string, mode: RoundMode, durationSec: number, config: RoundConfig = {}): number {
    const at = this.#core.timers.now();
    const deadline = durationSec > 0 && { durationSec, endsAt: at + durationSec * 1000 };
    const id = this.#core.ledger.sessions.startRound(sessionId, {
      mode,
      config: { ...config, ...deadline },
      actor: 'mc',
      at,
    });
    this.scheduleRoundEnd(sessionId);
    this.#afterRoundStart(sessionId);
    return id;
  }

  /** Goes on with the last plain round; what came in the meantime counts too. `durationSec`: when no time was left. */
  continueRound(roomId: string, { durationSec = 0 }: { durationSec?: unknown } = {}): number {
    const { ledger, timers } = this.#core;
    const session = this.#session(roomId) ?? refuse('Chưa có phiên thu quà.');
    const seconds = checkDuration(durationSec);
    const round = ledger.sessions.lastRound(session.id) ?? refuse('Chưa có vòng nào để tiếp tục.');
    if (round.endedAt === null) refuse('Đang có vòng chạy.');
    if (round.mode !== 'free') refuse('Chỉ tiếp tục được vòng Sticker Dance hoặc vòng thường.');
    const at = timers.now();
    const leftMs = (deadlineOf(round) ?? round.endedAt) - round.endedAt;
    const moreMs = leftMs >= 1000 ? leftMs : seconds * 1000;
    ledger.sessions.reopenRound(round.id, { endsAt: moreMs > 0 ? at + moreMs : null, actor: 'mc', at });
    this.scheduleRoundEnd(session.id);
    return round.id;
  }

  /** Ends the running round, whatever its mode. */
  endRound(roomId: string): void {
    const session = this.#session(roomId);
    const round = session && this.#core.ledger.sessions.currentRound(session.id);
    if (!round) refuse('Không có vòng nào đang chạy.');
    this.closeRound(session.id, round.id);
  }

  /** Stops a round, splits its waiting gifts where the room wants that, and hands it over to its match. */
  closeRound(sessionId: string, roundId: number, ending: Ending = {}): void {
    this.stopRound(sessionId, roundId, ending);
    this.#afterRoundEnd(sessionId, roundId);
  }

  /** Ends a round that still runs, at its deadline when that has passed. Nothing follows from it. */
  stopRound(sessionId: string, roundId: number, { actor = 'mc', at = this.#core.timers.now() }: Ending = {}): void {
    const { sessions } = this.#core.ledger;
    const round = sessions.round(sessionId, roundId);
    if (round?.endedAt !== null) return;
    const endedAt = Math.min(at, deadlineOf(round) ?? Number.MAX_SAFE_INTEGER);
    // The ledger refuses an end before the start, and the round would go on for ever.
    sessions.endRound(round.id, {
      actor,
      at: Math.max(endedAt, round.startedAt),
      teams: this.#teamsIn(round, sessionId),
    });
    this.clearRoundTimer(sessionId);
  }

  /**
   * Takes up an open session when the app starts. It may have died between the start or the end of a round and the save of
   * its match, or between a gift and the look at the target. A round whose time ran out meanwhile ends now, at its
   * deadline.
   */
  resume(sessionId: string): void {
    try {
      for (const { match } of this.#waiting(sessionId)) {
        if (match.round.endedAt !== null) this.#afterRoundEnd(sessionId, match.round.id);
      }
      if (this.#waiting(sessionId).length === 0) this.#afterRoundStart(sessionId);
      this.giftCounted(sessionId);
    } finally {
      this.scheduleRoundEnd(sessionId);
    }
  }

  /** Ends the session's running round at its deadline, or at once when that has passed. */
  scheduleRoundEnd(sessionId: string): void {
    const { ledger, timers } = this.#core;
    this.clearRoundTimer(sessionId);
    const round = ledger.sessions.currentRound(sessionId);
    const deadline = round && deadlineOf(round);
    if (!round || deadline === null) return;
    const leftMs = deadline - timers.now();
    // Looked at again before long: the clock may be set anew, and the ledger may refuse the end for a while.
    const waitMs = leftMs > 0 ? Math.min(leftMs, LOOK_AGAIN_MS) : LOOK_AGAIN_MS;
    this.#timers.set(
      sessionId,
      timers.setTimer(() => this.scheduleRoundEnd(sessionId), waitMs),
    );
    if (leftMs > 0) return;
    try {
      this.closeRound(sessionId, round.id, { actor: 'hen-gio', at: deadline });
    } catch (error) {
      console.error('Kết thúc vòng:', error);
    }
  }

  clearRoundTimer(sessionId: string): void {
    this.#core.timers.clearTimer(this.#timers.get(sessionId));
    this.#timers.delete(sessionId);
  }

  close(): void {
    for (const sessionId of [...this.#timers.keys()]) this.clearRoundTimer(sessionId);
  }

  /** Splits the gifts that wait for the MC over the Dancers on stage: those of the running round, else all. */
  splitPending(roomId: string, members: readonly string[]): { split: number; roundId: number | null } {
    const session = this.#session(roomId) ?? refuse('Chưa có phiên thu quà.');
    const roundId = this.#core.ledger.sessions.currentRound(session.id)?.id ?? null;
    const by = { actor: 'mc', reason: 'MC chia đều quà chưa gán' };
    return { split: this.#splitPendingOf(session, roundId, members, by), roundId };
  }

  /** Where a bonus counts: in the running round, else in the one whose result still stands. Null: in the session alone. */
  bonusRound(roomId: string, sessionId: string): number | null {
    const round = this.#core.ledger.sessions.currentRound(sessionId);
    return round?.id ?? this.openResult(roomId, sessionId)?.roundId ?? null;
  }

  /** The result that a bonus still turns: that of the last round, until the MC goes on from it. */
  openResult(roomId: string, sessionId: string): { game: GameFormat; roundId: number } | null {
    const round = this.#core.ledger.sessions.lastRound(sessionId);
    const game = playedIn(round);
    if (!game || game === 'free') return null;
    const roundId = this.standing(game, roomId, sessionId)?.resultId ?? null;
    return roundId === null ? null : { game, roundId };
  }

  /** The format that has a match in the room's session, also one that is over. */
  activeMode(roomId: string): GameFormat | null {
    const session = this.#session(roomId);
    return (session && GAME_FORMATS.find((name) => this.standing(name, roomId, session.id))) ?? null;
  }

  /** Shows a counted gift to the formats. Whatever they make of it, the gift goes its way. */
  giftCounted(sessionId: string): void {
    try {
      for (const { format, match } of this.#waiting(sessionId)) format.giftCounted?.(match);
    } catch (error) {
      console.error('Xét điểm mục tiêu:', error);
    }
  }

  /** The gifts that came after the last round; null when there are none, and while a round runs. */
  outsideRound(sessionId: string): OutsideRoundView | null {
    const { ledger } = this.#core;
    const round = ledger.sessions.lastRound(sessionId);
    if (!round || round.endedAt === null) return null;
    const received = ledger.boards.receivedSince(sessionId, round.endedAt);
    return received.records > 0 ? { since: round.endedAt, round: round.number, ...received } : null;
  }

  /** Undefined for a round that isn't played in teams. */
  #teamsIn(round: LedgerRound, sessionId: string): TeamSheet | undefined {
    const roomId = playedIn(round) === 'free' ? roomOfSession(this.#core.ledger, sessionId) : null;
    if (roomId === null) return;
    const { enabled, list, assign } = this.#rooms.roomConfig(roomId).teams;
    return enabled ? { list, assign } : undefined;
  }

  #session(roomId: string): LedgerSession | null {
    return currentSession(this.#core.ledger, roomId);
  }

  /** The matches that wait for the end of a round: one at most, unless a save has failed. */
  #waiting(sessionId: string): { format: RoundFormat; match: MatchRound }[] {
    const { ledger } = this.#core;
    const roomId = roomOfSession(ledger, sessionId);
    if (roomId === null) return [];
    return GAME_FORMATS.map(this.#formatOf).flatMap((format) => {
      const roundId = format.standing(roomId, sessionId)?.roundId ?? null;
      const round = roundId !== null && ledger.sessions.round(sessionId, roundId);
      return round ? { format, match: { roomId, sessionId, round } } : [];
    });
  }

  /** The Dancers on stage: those of the running game, else those who are there today. */
  #stageOf(session: LedgerSession, fallback: readonly string[]): readonly string[] {
    for (const { format, match } of this.#waiting(session.id)) {
      const stage = format.stage(match);
      if (stage) return stage;
    }
    return session.rules.members.length > 0 ? session.rules.members : fallback;
  }

  #afterRoundStart(sessionId: string): void {
    const { ledger } = this.#core;
    const roomId = roomOfSession(ledger, sessionId);
    const round = ledger.sessions.currentRound(sessionId);
    const game = playedIn(round);
    if (roomId !== null && round && game && game !== 'free')
      this.#formatOf(game).roundOpened({ roomId, sessionId, round });
  }

  #afterRoundEnd(sessionId: string, roundId: number): void {
    const { ledger } = this.#core;
    const roomId = roomOfSession(ledger, sessionId);
    if (roomId === null) return;
    const session = ledger.sessions.session(sessionId);
    try {
      const by = { actor: 'hen-gio', reason: 'Hết giờ vòng · chia đều' };
      if (this.#rooms.roomConfig(roomId).splitOnEnd) this.#splitPendingOf(session, roundId, [], by);
    } catch (error) {
      console.error('Chia đều quà:', error);
    }
    for (const { format, match } of this.#waiting(sessionId)) if (match.round.id === roundId) format.roundEnded(match);
  }

  #splitPendingOf(
    session: LedgerSession,
    roundId: number | null,
    members: readonly string[],
    by: { actor: string; reason: string },
  ): number {
    const dancerIds = this.#stageOf(session, members);
    if (dancerIds.length === 0) return 0;
    return this.#core.ledger.corrections.splitPending(session.id, {
      dancerIds,
      roundId,
      ...by,
      at: this.#core.timers.now(),
    });
  }
}

/** The format of a round, or `free` for a plain one; null without a round. */
export function playedIn(round: LedgerRound | null): GameFormat | 'free' | null {
  return round && gameOf(round.mode);
}

export function toRoundView(round: LedgerRound): RoundView {
  const { id, number, mode, startedAt, endedAt, config } = round;
  const durationSec = isWhole(config.durationSec, 0, SIX_HOURS) ? config.durationSec : 0;
  return { id, number, mode, startedAt, endedAt, endsAt: deadlineOf(round), durationSec };
}

function checkDuration(seconds: unknown): number {
  return whole(seconds, 0, SIX_HOURS, 'Thời lượng vòng không hợp lệ.');
}
