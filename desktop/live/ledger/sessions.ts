import { randomUUID } from 'node:crypto';
import type { TeamSheet } from '../../../common/live/sticker-board.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isLedgerId } from '../checks.ts';
import { checkActor, refuseInput, refuseState } from './checks.ts';
import type { KeptBoards } from './kept-boards.ts';
import type { LedgerStore } from './ledger-store.ts';
import { ALWAYS, type Period } from './period.ts';
import { type LedgerRules, normalizeRules } from './rules.ts';

/** One live of a team. Times are milliseconds since the epoch. */
export interface LedgerSession {
  id: string;
  teamId: string;
  tiktokAccount: string;
  source: string;
  /** A test session. */
  simulated: boolean;
  rules: LedgerRules;
  startedAt: number;
  /** Null while the session is open. */
  endedAt: number | null;
}

/** What a round keeps of itself: its deadline, and for the reports who was on stage in its game. */
export interface RoundConfig {
  durationSec?: number;
  endsAt?: number;
  /** Of a Solo and of the free mode; in a tournament the contestant's Dancer, if she has one. */
  performer?: string | null;
  /** Of a Duel. */
  defender?: string;
  challenger?: string;
  /** Of a Multi-PK. */
  stage?: readonly string[];
  /** The votes or points to reach, and what a turn does then. */
  target?: number | null;
  onReach?: 'continue' | 'stop';
  /** Of a tournament. `pointsId`: under whom the MC's points for the contestant are booked. */
  stageId?: string;
  contestantId?: string;
  contestantName?: string;
  pointsId?: string;
  /** Of a plain round that was played in teams, from its end on. */
  teams?: TeamSheet;
}

export interface LedgerRound {
  id: number;
  /** Its place among the rounds of its session, from 1. */
  number: number;
  mode: string;
  /** As it stands in the file: no value of it is checked. */
  config: { readonly [Key in keyof RoundConfig]?: unknown };
  startedAt: number;
  /** Null while the round is open. */
  endedAt: number | null;
}

/** Who makes a change, and when: now, unless told otherwise. */
export interface Change {
  actor: string;
  at?: number | undefined;
}

interface SessionRow extends Omit<LedgerSession, 'simulated' | 'rules'> {
  simulated: number;
  rules: string;
}

interface RoundRow extends Omit<LedgerRound, 'config'> {
  sessionId: string;
  config: string;
}

const SESSIONS = `SELECT id, team_id AS teamId, tiktok_account AS tiktokAccount, source, simulated, rules,
  started_at AS startedAt, ended_at AS endedAt FROM sessions`;

const ROUNDS = `SELECT id, ROW_NUMBER() OVER (ORDER BY id) AS number, mode, config, started_at AS startedAt,
  ended_at AS endedAt FROM rounds WHERE session_id = ?`;

/** For a single round: every gift asks for one, and numbering all of a tournament's would cost more than its booking. */
const NUMBERED_ROUND = `SELECT id, (SELECT COUNT(*) FROM rounds WHERE session_id = ?1 AND id <= round.id) AS number, mode,
  config, started_at AS startedAt, ended_at AS endedAt FROM rounds AS round WHERE session_id = ?1`;

const ROUND = `SELECT id, session_id AS sessionId, config, started_at AS startedAt, ended_at AS endedAt
  FROM rounds WHERE id = ?`;

const LATEST_TIME = `SELECT MAX(MAX(started_at,
  IFNULL((SELECT MAX(at) FROM gifts WHERE session_id = session.id), 0),
  IFNULL((SELECT MAX(last_at) FROM likes WHERE session_id = session.id), 0),
  IFNULL((SELECT MAX(at) FROM adjustments WHERE session_id = session.id), 0),
  IFNULL((SELECT MAX(MAX(started_at, IFNULL(ended_at, 0))) FROM rounds WHERE session_id = session.id), 0)
)) AS at FROM sessions AS session WHERE ended_at IS NULL AND id = IFNULL(?, id)`;

/** A session that ended longer before the next one began was of another live. */
const SAME_LIVE_MS = 60 * 60_000;

/** The sessions of the ledger, their rules and their rounds. */
export class LedgerSessions {
  readonly #store: LedgerStore;
  readonly #kept: KeptBoards;
  /** By open session. Every gift asks, and those before it stay the same. */
  readonly #sameLive = new Map<string, readonly string[]>();

  constructor(store: LedgerStore, kept: KeptBoards) {
    this.#store = store;
    this.#kept = kept;
  }

  /** Opens a session and gives back its id. A team has at most one open session. */
  openSession({
    teamId,
    tiktokAccount,
    source = 'tiktok',
    simulated = false,
    rules,
    actor,
    at = this.#store.now(),
  }: Change & {
    teamId: string;
    tiktokAccount: string;
    source?: string;
    simulated?: boolean;
    /** See `LedgerRules`; checked here. */
    rules?: unknown;
  }): string {
    checkActor(actor);
    if (![teamId, tiktokAccount, source].every(isLedgerId)) refuseInput('Thông tin phiên thu quà không hợp lệ.');
    const checked = normalizeRules(rules);
    const id = randomUUID();
    this.#store.tx(() => {
      if (this.openSessionOf(teamId)) refuseState('Nhóm này đang có phiên thu quà chưa kết thúc.');
      this.#store
        .sql('INSERT INTO sessions VALUES (?, ?, ?, ?, ?, ?, ?, NULL)')
        .run(id, teamId, tiktokAccount, source, simulated ? 1 : 0, JSON.stringify(checked), at);
      this.#store.audit(
        actor,
        'session.open',
        id,
        undefined,
        { teamId, tiktokAccount, source, simulated, rules: checked },
        at,
      );
    });
    return id;
  }

  session(id: string): LedgerSession {
    const row = this.#store.one<SessionRow>(`${SESSIONS} WHERE id = ?`, id);
    return row ? toSession(row) : refuseState('Không tìm thấy phiên thu quà.');
  }

  /** Null for a session that the ledger doesn't know. */
  teamOf(id: string): string | null {
    return (
      this.#store.one<{ teamId: string }>('SELECT team_id AS teamId FROM sessions WHERE id = ?', id)?.teamId ?? null
    );
  }

  /** The session, which must be open. */
  live(id: string): LedgerSession {
    const session = this.session(id);
    return session.endedAt === null ? session : refuseState('Phiên thu quà đã kết thúc.');
  }

  openSessionOf(teamId: string): LedgerSession | null {
    const row = this.#store.one<SessionRow>(`${SESSIONS} WHERE team_id = ? AND ended_at IS NULL`, teamId);
    return row ? toSession(row) : null;
  }

  /** The session that a team opened last, open or ended. */
  lastSessionOf(teamId: string): LedgerSession | null {
    const row = this.#store.one<SessionRow>(`${SESSIONS} WHERE team_id = ? ORDER BY rowid DESC LIMIT 1`, teamId);
    return row ? toSession(row) : null;
  }

  /**
   * An open session, and then the team's last ones just before it, newest first: started anew on air, it goes on with
   * their combos and hears their last messages again. A test stands alone, since the same recording may be played twice.
   */
  ofSameLive({ id, teamId, simulated, startedAt }: LedgerSession): readonly string[] {
    if (simulated) return [id];
    const known = this.#sameLive.get(id);
    if (known) return known;
    // In the order of their opening: their times may be those of a wrong clock.
    const sessions = this.#store.all<{ id: string; until: number }>(
      `SELECT id, IFNULL(ended_at, started_at) AS until FROM sessions
       WHERE team_id = ? AND NOT simulated ORDER BY rowid DESC LIMIT 5`,
      teamId,
    );
    const ids = sessions.filter(({ until }) => until > startedAt - SAME_LIVE_MS).map((session) => session.id);
    this.#sameLive.set(id, ids);
    return ids;
  }

  /** Every session, oldest start first. */
  allSessions(): LedgerSession[] {
    return this.#store.all<SessionRow>(`${SESSIONS} ORDER BY started_at`).map(toSession);
  }

  openSessions(): LedgerSession[] {
    return this.#store.all<SessionRow>(`${SESSIONS} WHERE ended_at IS NULL`).map(toSession);
  }

  /** The latest moment that an open session knows of, or all of them; 0 without one. */
  latestTime(id: string | null = null): number {
    const { at } = this.#store.one<{ at: number | null }>(LATEST_TIME, id) ?? {};
    return at ?? 0;
  }

  /** Ends a session for good, and with it the round that is still open. */
  endSession(id: string, { actor, at = this.#store.now() }: Change): void {
    checkActor(actor);
    this.#store.tx(() => {
      this.live(id);
      this.#store.sql('UPDATE rounds SET ended_at = ? WHERE session_id = ? AND ended_at IS NULL').run(at, id);
      this.#store.sql('UPDATE sessions SET ended_at = ? WHERE id = ?').run(at, id);
      this.#store.audit(actor, 'session.end', id, undefined, undefined, at);
      this.#store.afterCommit(() => {
        this.#kept.forget(id);
        this.#sameLive.delete(id);
      });
      this.#store.announceChange(id);
    });
  }

  /** Replaces the rules that the patch names; gifts booked from now on follow them. */
  updateRules(id: string, patch: unknown, { actor }: { actor: string }): LedgerRules {
    checkActor(actor);
    if (!isRecord(patch)) refuseInput('Luật tính điểm không hợp lệ.');
    return this.#store.tx(() => {
      const before = this.live(id).rules;
      const rules = normalizeRules({ ...before, ...patch });
      this.#store.sql('UPDATE sessions SET rules = ? WHERE id = ?').run(JSON.stringify(rules), id);
      this.#store.audit(actor, 'session.rules', id, before, rules);
      return rules;
    });
  }

  /** Opens a round and gives back its id. A session has at most one open round. */
  startRound(
    sessionId: string,
    { mode = 'free', config = {}, actor, at = this.#store.now() }: Change & { mode?: string; config?: unknown },
  ): number {
    checkActor(actor);
    if (!isLedgerId(mode) || !isRecord(config)) refuseInput('Cấu hình vòng chơi không hợp lệ.');
    return this.#store.tx(() => {
      this.live(sessionId);
      if (this.currentRound(sessionId)) refuseState('Vòng trước chưa kết thúc.');
      const { lastInsertRowid } = this.#store
        .sql('INSERT INTO rounds (session_id, mode, config, started_at) VALUES (?, ?, ?, ?)')
        .run(sessionId, mode, JSON.stringify(config), at);
      this.#store.audit(actor, 'round.start', Number(lastInsertRowid), undefined, { mode, config }, at);
      this.#store.announceChange(sessionId);
      return Number(lastInsertRowid);
    });
  }

  endRound(roundId: number, { actor, at = this.#store.now(), teams }: Change & Pick<RoundConfig, 'teams'>): void {
    checkActor(actor);
    this.#store.tx(() => {
      const round = this.#store.one<RoundRow>(ROUND, roundId);
      if (round?.endedAt !== null) refuseState('Vòng chơi không còn mở.');
      if (!Number.isSafeInteger(at) || at < round.startedAt) refuseInput('Thời điểm kết thúc vòng không hợp lệ.');
      // One that was continued may have others from before.
      const config = { ...parseConfig(round.config), teams };
      this.#store
        .sql('UPDATE rounds SET ended_at = ?, config = ? WHERE id = ?')
        .run(at, JSON.stringify(config), roundId);
      this.#store.audit(actor, 'round.end', roundId, undefined, undefined, at);
      this.#store.announceChange(round.sessionId);
    });
  }

  /**
   * Opens a session's last round again; it counts from its own start, with the gifts that came while it was closed.
   * `endsAt`: a new deadline, null for none; left out, the old one stays.
   */
  reopenRound(roundId: number, { endsAt, actor, at = this.#store.now() }: Change & { endsAt?: unknown }): void {
    checkActor(actor);
    this.#store.tx(() => {
      const round = this.#store.one<RoundRow>(ROUND, roundId);
      if (!round || round.endedAt === null) refuseState('Vòng này không ở trạng thái đã kết thúc.');
      this.live(round.sessionId);
      if (this.currentRound(round.sessionId)) refuseState('Đang có vòng khác chạy.');
      if (this.lastRound(round.sessionId)?.id !== roundId) refuseState('Chỉ tiếp tục được vòng vừa kết thúc.');
      const isDeadline = Number.isSafeInteger(endsAt) && Number(endsAt) > at;
      if (endsAt !== undefined && endsAt !== null && !isDeadline) refuseInput('Hạn của vòng không hợp lệ.');

      const { endsAt: oldDeadline = null, ...rest } = parseConfig(round.config);
      const deadline = endsAt === undefined ? oldDeadline : endsAt;
      const config = deadline === null ? rest : { ...rest, endsAt: deadline };
      this.#store
        .sql('UPDATE rounds SET ended_at = NULL, config = ? WHERE id = ?')
        .run(JSON.stringify(config), roundId);
      const before = { endedAt: round.endedAt, endsAt: oldDeadline };
      this.#store.audit(actor, 'round.reopen', roundId, before, { endsAt: deadline }, at);
      this.#store.announceChange(round.sessionId);
    });
  }

  /** The session's rounds in the order in which they were opened. */
  rounds(sessionId: string): LedgerRound[] {
    return this.#store.all<RoundRow>(`${ROUNDS} ORDER BY id`, sessionId).map(toRound);
  }

  /** Null for one that is not the session's. */
  round(sessionId: string, roundId: number): LedgerRound | null {
    const row = this.#store.one<RoundRow>(`${NUMBERED_ROUND} AND id = ?2`, sessionId, roundId);
    return row ? toRound(row) : null;
  }

  /** The open round. A timed one stays open after its deadline until someone ends it. */
  currentRound(sessionId: string): LedgerRound | null {
    const row = this.#store.one<RoundRow>(`${NUMBERED_ROUND} AND ended_at IS NULL`, sessionId);
    return row ? toRound(row) : null;
  }

  /** The round opened last, open or ended. */
  lastRound(sessionId: string): LedgerRound | null {
    const row = this.#store.one<RoundRow>(`${NUMBERED_ROUND} ORDER BY id DESC LIMIT 1`, sessionId);
    return row ? toRound(row) : null;
  }

  /** The time in which a round counts gifts; without a round, all time. */
  window(sessionId: string, roundId: number | null = null): Period {
    if (roundId === null) return ALWAYS;
    const round = this.#store.one<RoundRow>(ROUND, roundId);
    if (round?.sessionId !== sessionId) refuseInput('Vòng chơi không thuộc phiên này.');
    return roundPeriod({ ...round, config: parseConfig(round.config) });
  }

  /** Notes a state of the gift source's connection. */
  markSource(
    sessionId: string,
    status: 'connected' | 'disconnected' | 'error',
    detail: string | null = null,
    at: number = this.#store.now(),
  ): void {
    if (!['connected', 'disconnected', 'error'].includes(status)) refuseInput('Trạng thái nguồn quà không hợp lệ.');
    this.#store
      .sql('INSERT INTO source_status (session_id, at, status, detail) VALUES (?, ?, ?, ?)')
      .run(sessionId, at, status, detail?.slice(0, 500) ?? null);
  }
}

/** When a timed round is to end; null for one without a countdown. */
export function deadlineOf({ config }: Pick<LedgerRound, 'config'>): number | null {
  return typeof config.endsAt === 'number' ? config.endsAt : null;
}

/** A deadline bounds a timed round only while it is open. */
export function roundPeriod(round: Pick<LedgerRound, 'startedAt' | 'endedAt' | 'config'>): Period {
  return [round.startedAt, round.endedAt ?? deadlineOf(round) ?? Number.MAX_SAFE_INTEGER];
}

function toSession({
  id,
  teamId,
  tiktokAccount,
  source,
  simulated,
  rules,
  startedAt,
  endedAt,
}: SessionRow): LedgerSession {
  return {
    id,
    teamId,
    tiktokAccount,
    source,
    simulated: simulated === 1,
    rules: JSON.parse(rules) as LedgerRules,
    startedAt,
    endedAt,
  };
}

function toRound({ id, number, mode, config, startedAt, endedAt }: RoundRow): LedgerRound {
  return { id, number, mode, config: parseConfig(config), startedAt, endedAt };
}

function parseConfig(config: string): Record<string, unknown> {
  return JSON.parse(config) as Record<string, unknown>;
}
