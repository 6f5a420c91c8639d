import { hostname } from 'node:os';
import { errorMessage } from '../../../common/error-message.ts';
import type { LiveStatus, SyncStatus } from '../../../common/live/live.ts';
import { isAccountOffline } from '../../../common/live/live-end.ts';
import { EXPORTED_DANCERS } from '../../../common/live/session-export.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import type { Timer } from '../timers.ts';
import { type ExportText, exportText } from './export-text.ts';
import { type ReportServer, ReportServers } from './report-servers.ts';
import { contestantsAmong } from './round-leaders.ts';

/** A session that ended longer ago, and was uploaded, is not looked at again after a start. */
const RECHECK_MS = 7 * 86_400_000;
/** How often a server is asked for what it has: some 40 bytes a session. */
const ASK_MS = 3_600_000;
/** An open session rests for so many times as long as its last upload took, and no longer than this. */
const REST_FACTOR = 20;
const LONGEST_REST_MS = 20 * 60_000;

/** Keeps the servers' copies of every real session up to date. The room never waits for it. */
export class SessionSync {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  /** Sessions that may differ from the server's copy, in the order in which they will go. */
  readonly #dirty = new Set<string>();
  #sending: string | null = null;
  /** The room whose gifts are collected, unless TikTok says that it isn't live. */
  #onAir: string | null = null;
  /** By session id: when its last upload ended, to which server, and how long it rests from then on. */
  #rests = new Map<string, { server: ReportServer; from: number; restMs: number }>();
  readonly #servers: ReportServers;
  #present: ReportServer | null = null;
  /** When the present one was last asked for what it has. */
  #askedAt: number | null = null;
  #isRunning = false;
  #debounceMs = 0;
  #lastRun: Omit<SyncStatus, 'pending'> = { state: 'off' };
  #run: Promise<SyncStatus> | null = null;
  #interval: Timer | undefined;
  #debounce: Timer | undefined;

  constructor(core: LiveCore, rooms: RoomConfigs) {
    this.#core = core;
    this.#rooms = rooms;
    this.#servers = new ReportServers(core.config);
    core.events.on('status', (status) => this.#follow(status));
  }

  status(): SyncStatus {
    const isOnItsWay = this.#sending !== null && !this.#dirty.has(this.#sending);
    return { ...this.#lastRun, pending: this.#dirty.size + (isOnItsWay ? 1 : 0) };
  }

  /**
   * Answers the first run. While a live is on an open session goes every `intervalMs` at most; an ended one, and any while
   * none is on, after a quiet `debounceMs`.
   */
  startSync(server: ReportServer, { intervalMs = 60_000, debounceMs = 10_000 } = {}): Promise<SyncStatus> {
    const { timers } = this.#core;
    this.#isRunning = true;
    this.#debounceMs = debounceMs;
    const tick = () => {
      this.#interval = timers.setTimer(tick, intervalMs);
      this.#syncUnasked();
    };
    this.#interval = timers.setTimer(tick, intervalMs);
    this.changeServer(server);
    return this.syncNow();
  }

  /** From now on the PC works with this server. Lives of the one before still go there while the app runs. */
  changeServer(server: ReportServer): void {
    const { ledger, timers } = this.#core;
    this.#servers.add(server);
    this.#present = server;
    this.#askedAt = null;
    const uploads = this.#uploads();
    for (const { id, simulated, endedAt } of ledger.sessions.allSessions()) {
      const isSettled = id in uploads && endedAt !== null && timers.now() - endedAt >= RECHECK_MS;
      if (!simulated && !isSettled) this.#dirty.add(id);
    }
    this.#syncUnasked();
  }

  /**
   * The ledger has changed something of this session. An open one goes when it has rested, and while a live is on with the
   * next tick: each time it goes whole, over the line that carries the video.
   */
  markChanged(sessionId: string): void {
    if (!this.#isReal(sessionId)) return;
    this.#dirty.add(sessionId);
    if (this.#onAir !== null && this.#isOpen(sessionId)) return;
    this.#scheduleSync();
    // The next start then sends it, however late that is.
    this.#forgetUploads([sessionId]);
  }

  /** One run at a time: while one is going, this is that run. */
  syncNow(): Promise<SyncStatus> {
    if (!this.#isRunning) return Promise.resolve(this.status());
    this.#run ??= this.#sendMarked().finally(() => {
      this.#run = null;
    });
    return this.#run;
  }

  /** Lets other work go on while it reads the gifts. */
  exportSession(sessionId: string): Promise<ExportText> {
    const { ledger } = this.#core;
    const { id, teamId: roomId, tiktokAccount, source, startedAt, endedAt } = ledger.sessions.session(sessionId);
    const roomName = this.#rooms.roomName(roomId) || null;
    const { roster, formerDancers } = this.#rooms.roomConfig(roomId);
    const rounds = ledger.sessions.rounds(id);
    const adjustments = ledger.records.adjustments(id, { limit: 1_000_000 }).reverse();
    // A longer list would have the whole session refused: the first to go are those who left the room long ago.
    const others = [...formerDancers, ...contestantsAmong(adjustments, rounds)].slice(roster.length - EXPORTED_DANCERS);
    const allButGifts = {
      format: 1 as const,
      device: hostname(),
      session: { id, roomId, roomName, tiktokAccount, source, startedAt, endedAt },
      dancers: [...roster, ...others].map(({ id, name }) => ({ id, name })),
      rounds: rounds.map(({ config: _, ...round }) => round),
      adjustments,
    };
    return exportText(allButGifts, ledger.boards.exportGifts(id));
  }

  close(): void {
    this.#isRunning = false;
    this.#core.timers.clearTimer(this.#interval);
    this.#core.timers.clearTimer(this.#debounce);
  }

  /** After a live the MC may close the app before long, and leave the PC off for days: what is left goes soon. */
  #follow(status: LiveStatus): void {
    const onAir = isAccountOffline(status) ? null : status.roomId;
    // Without a room the collecting has just stopped, maybe long after TikTok had ended the live.
    if (onAir === this.#onAir && status.roomId !== null) return;
    this.#onAir = onAir;
    // An upload that is under way begins its rest in the map of before.
    if (onAir === null) this.#rests = new Map();
    this.#scheduleSync();
  }

  #isOpen(sessionId: string): boolean {
    return this.#core.ledger.sessions.session(sessionId).endedAt === null;
  }

  #scheduleSync(): void {
    if (!this.#isRunning) return;
    const { timers } = this.#core;
    timers.clearTimer(this.#debounce);
    // A run that is under way may have passed over what has changed since.
    const sync = () => (this.#run ? this.#scheduleSync() : this.#syncUnasked());
    this.#debounce = timers.setTimer(sync, this.#debounceMs);
  }

  #syncUnasked(): void {
    this.syncNow().catch((error) => console.error('Dịch vụ live:', error));
  }

  async #sendMarked(): Promise<SyncStatus> {
    const { sessions } = this.#core.ledger;
    const present = this.#present;
    const owners = await this.#servers.owners();
    // Nobody knows yet whose lives these are.
    if (owners.size === 0) return this.status();
    const ownerOf = (sessionId: string) => owners.get(sessions.teamOf(sessionId) ?? '');
    let sent = 0;
    let problem: string | null = null;
    for (const server of new Set(owners.values())) {
      try {
        if (server === present && this.#isAskDue()) {
          await this.#markLost(server, (sessionId) => ownerOf(sessionId) === server);
        }
        for (const sessionId of [...this.#dirty]) {
          if (ownerOf(sessionId) !== server || this.#isResting(sessionId, server)) continue;
          if (await this.#send(server, sessionId)) sent++;
        }
      } catch (error) {
        problem ??= errorMessage(error);
      }
    }
    // Closed meanwhile, and the ledger with it: the next start looks at the sessions again.
    if (!this.#isRunning) return this.status();
    // Those of other servers are found again when the PC works with them, as it may since this run began.
    if (present === this.#present) {
      for (const sessionId of [...this.#dirty].filter((id) => !ownerOf(id))) this.#dirty.delete(sessionId);
    }
    return this.#endRun(problem === null ? { state: 'ok', sent } : { state: 'error', message: problem });
  }

  /** A new session may have taken the clock back by a year since. */
  #isAskDue(): boolean {
    return this.#askedAt === null || Math.abs(this.#core.timers.now() - this.#askedAt) >= ASK_MS;
  }

  /**
   * Marks the sessions of which the server has another copy than the one that this PC has sent, or none: either side may
   * have been put back to a backup.
   */
  async #markLost(server: ReportServer, isItsOwn: (sessionId: string) => boolean): Promise<void> {
    const known = Object.keys(this.#uploads()).filter(isItsOwn);
    const copies = await server.copies(known);
    if (server === this.#present) this.#askedAt = this.#core.timers.now();
    if (!copies || !this.#isRunning) return;
    const held = new Map(copies.map((copy) => [copy.id, copy]));
    const lost = known.filter((sessionId) => {
      const { endedAt } = this.#core.ledger.sessions.session(sessionId);
      const { uploadedAt } = readUpload(this.#uploads()[sessionId]);
      const copy = held.get(sessionId);
      return !copy || copy.endedAt !== endedAt || copy.uploadedAt !== (uploadedAt ?? copy.uploadedAt);
    });
    for (const sessionId of lost) this.#dirty.add(sessionId);
    this.#forgetUploads(lost);
  }

  #isResting(sessionId: string, server: ReportServer): boolean {
    const rest = this.#rests.get(sessionId);
    if (rest?.server !== server || !this.#isOpen(sessionId)) return false;
    return Math.abs(this.#core.timers.now() - rest.from) < rest.restMs;
  }

  /** False when the server has the session as it is. One that fails goes last the next time, and holds up no other. */
  async #send(server: ReportServer, sessionId: string): Promise<boolean> {
    const { timers } = this.#core;
    const rests = this.#rests;
    // Before the export: what changes from here on marks the session anew.
    this.#dirty.delete(sessionId);
    this.#sending = sessionId;
    try {
      const { json, hash } = await this.exportSession(sessionId);
      if (!this.#isRunning || hash === readUpload(this.#uploads()[sessionId]).hash) return false;
      const startedAt = timers.now();
      const uploadedAt = await server.upload(sessionId, json).finally(() => {
        const from = timers.now();
        const restMs = Math.min(REST_FACTOR * (from - startedAt), LONGEST_REST_MS);
        rests.set(sessionId, { server, from, restMs });
      });
      if (this.#isRunning && !this.#dirty.has(sessionId)) {
        this.#core.config.set('sync', { ...this.#uploads(), [sessionId]: { hash, uploadedAt } });
      }
      return true;
    } catch (error) {
      this.#dirty.add(sessionId);
      // The next try need not spare the line, and the MC may be about to close the app.
      if (this.#onAir === null) this.#rests.delete(sessionId);
      throw error;
    } finally {
      this.#sending = null;
    }
  }

  #endRun(outcome: Omit<SyncStatus, 'pending'>): SyncStatus {
    this.#lastRun = { ...outcome, at: this.#core.timers.now() };
    const status = this.status();
    this.#core.events.emit('sync', status);
    return status;
  }

  #isReal(sessionId: string): boolean {
    const { sessions } = this.#core.ledger;
    return sessions.teamOf(sessionId) !== null && !sessions.session(sessionId).simulated;
  }

  /**
   * By session id: what its server accepted last. One that has changed since has none, unless it was open while a live was
   * on.
   */
  #uploads(): Record<string, unknown> {
    const uploads = this.#core.config.get('sync');
    return isRecord(uploads) ? uploads : {};
  }

  #forgetUploads(sessionIds: readonly string[]): void {
    const uploads = { ...this.#uploads() };
    const known = sessionIds.filter((sessionId) => sessionId in uploads);
    for (const sessionId of known) delete uploads[sessionId];
    if (known.length > 0) this.#core.config.set('sync', uploads);
  }
}

/** An older version kept the hash alone. */
function readUpload(stored: unknown): { hash?: unknown; uploadedAt?: unknown } {
  return isRecord(stored) ? stored : { hash: stored };
}
