import { GAME_FORMATS, type GameFormat } from '../../../common/live/game-settings.ts';
import type { OutsideRoundView } from '../../../common/live/live.ts';
import type { RoundView } from '../../../common/live/overlay-state.ts';
import { isWhole } from '../../../common/record-checks.ts';
import { refuse, whole } from '../checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { currentSession, roomOfSession } from '../config/room-sessions.ts';
import { deadlineOf, type LedgerRound, type LedgerSession } from '../ledger/sessions.ts';
import type { Timer } from '../timers.ts';

/** A game format that runs rounds of its own. Its match belongs to one session of a room. */
export interface RoundFormat {
  /** Whether the session has a match of it, also one that is over. */
  isOpen(roomId: string, sessionId: string): boolean;
  /** What must end before another game starts, such as "Đang chạy Duel. Kết thúc Duel trước"; null: nothing. */
  refusal(roomId: string, sessionId: string): string | null;
  /** The Dancers on stage in its running round; null while it runs none. */
  stage(roomId: string, sessionId: string): readonly string[] | null;
  /** Hears of every round that has closed, whatever its mode. */
  roundEnded(roomId: string, sessionId: string, roundId: number): void;
  /** Hears of every counted gift before its cue goes out; a target that is reached may end the round. */
  giftCounted(roomId: string, sessionId: string): void;
}

const SIX_HOURS = 6 * 60 * 60;
const LOOK_AGAIN_MS = 5000;

/** A stretch of a session whose gifts are scored apart. A timed round ends exactly at its deadline. */
export class Rounds {
  /** Every format takes its place here when it is made. */
  readonly formats = new Map<GameFormat, RoundFormat>();
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  readonly #timers = new Map<string, Timer>();

  constructor(core: LiveCore, rooms: RoomConfigs) {
    this.#core = core;
    this.#rooms = rooms;
  }

  /** Opens a plain round and answers its id; 0 s is one without a countdown. */
  startRound(roomId: string, { durationSec = 0 }: { durationSec?: unknown } = {}): number {
    const session = this.#session(roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở vòng.');
    const seconds = checkDuration(durationSec);
    this.assertNothingRuns(roomId, session.id, 'vòng thường');
    return this.openRound(session, 'free', seconds);
  }

  /** Refuses while another format must end first. `opening`: what is about to start. */
  assertNothingRuns(roomId: string, sessionId: string, opening: string): void {
    for (const format of this.#formats()) {
      const refusal = format.refusal(roomId, sessionId);
      if (refusal) refuse(`${refusal} khi mở ${opening}.`);
    }
  }

  /** The one way in which every game opens a round. `config` is kept with it. */
  openRound(session: LedgerSession, mode: string, durationSec: number, config: Record<string, unknown> = {}): number {
    const at = this.#core.timers.now();
    const deadline = durationSec > 0 && { durationSec, endsAt: at + durationSec * 1000 };
    const id = this.#core.ledger.sessions.startRound(session.id, {
      mode,
      config: { ...config, ...deadline },
      actor: 'mc',
      at,
    });
    this.scheduleRoundEnd(session.id);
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
    this.closeRound(session.id, round, 'mc');
  }

  /** Closes a running round, at its deadline when that has passed, and hands over to the formats. */
  closeRound(
    sessionId: string,
    round: LedgerRound,
    actor: 'mc' | 'hen-gio' | 'muc-tieu',
    at = this.#core.timers.now(),
  ): void {
    const endedAt = Math.min(at, deadlineOf(round) ?? Number.MAX_SAFE_INTEGER);
    // The clock of the PC may have been set back since the start.
    this.#core.ledger.sessions.endRound(round.id, { actor, at: Math.max(endedAt, round.startedAt) });
    this.clearRoundTimer(sessionId);
    this.#afterRoundEnd(sessionId, round.id);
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
      this.closeRound(sessionId, round, 'hen-gio', deadline);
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
    return { split: this.#splitPendingOf(roomId, session, roundId, members, by), roundId };
  }

  /** The Dancers on stage: those of the running game, else those who are there today. */
  stageOf(roomId: string, session: LedgerSession, fallback: readonly string[] = []): readonly string[] {
    for (const format of this.#formats()) {
      const stage = format.stage(roomId, session.id);
      if (stage) return stage;
    }
    return session.rules.members.length > 0 ? session.rules.members : fallback;
  }

  /** The format that has a match in the room's session, also one that is over. */
  activeMode(roomId: string): GameFormat | null {
    const session = this.#session(roomId);
    return (session && GAME_FORMATS.find((name) => this.formats.get(name)?.isOpen(roomId, session.id))) ?? null;
  }

  /** Shows a counted gift to the formats. Whatever they make of it, the gift goes its way. */
  giftCounted(roomId: string, sessionId: string): void {
    for (const format of this.#formats()) {
      try {
        format.giftCounted(roomId, sessionId);
      } catch (error) {
        console.error('Xét điểm mục tiêu:', error);
      }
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

  #session(roomId: string): LedgerSession | null {
    return currentSession(this.#core.ledger, roomId);
  }

  #formats(): RoundFormat[] {
    return GAME_FORMATS.flatMap((name) => this.formats.get(name) ?? []);
  }

  #afterRoundEnd(sessionId: string, roundId: number): void {
    const { ledger } = this.#core;
    const roomId = roomOfSession(ledger, sessionId);
    if (roomId === null) return;
    const session = ledger.sessions.session(sessionId);
    try {
      const by = { actor: 'hen-gio', reason: 'Hết giờ vòng · chia đều' };
      if (this.#rooms.roomConfig(roomId).splitOnEnd) this.#splitPendingOf(roomId, session, roundId, [], by);
    } catch (error) {
      console.error('Chia đều quà:', error);
    }
    for (const format of this.#formats()) format.roundEnded(roomId, sessionId, roundId);
  }

  #splitPendingOf(
    roomId: string,
    session: LedgerSession,
    roundId: number | null,
    members: readonly string[],
    by: { actor: string; reason: string },
  ): number {
    const dancerIds = this.stageOf(roomId, session, members);
    if (dancerIds.length === 0) return 0;
    return this.#core.ledger.corrections.splitPending(session.id, {
      dancerIds,
      roundId,
      ...by,
      at: this.#core.timers.now(),
    });
  }
}

export function toRoundView(round: LedgerRound): RoundView {
  const { id, number, mode, startedAt, endedAt, config } = round;
  const durationSec = isWhole(config.durationSec, 0, SIX_HOURS) ? config.durationSec : 0;
  return { id, number, mode, startedAt, endedAt, endsAt: deadlineOf(round), durationSec };
}

function checkDuration(seconds: unknown): number {
  return whole(seconds, 0, SIX_HOURS, 'Thời lượng vòng không hợp lệ.');
}
