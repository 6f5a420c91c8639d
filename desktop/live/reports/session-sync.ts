import { hostname } from 'node:os';
import { errorMessage } from '../../../common/error-message.ts';
import type { SyncStatus } from '../../../common/live/live.ts';
import { everyDancer } from '../../../common/live/live-config.ts';
import { isRecord } from '../../../common/record-checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import type { Timer } from '../timers.ts';
import { type ExportText, exportText } from './export-text.ts';

/** Resolves when the server has accepted the session; fails with the sentence to show. */
export type UploadSession = (sessionId: string, json: Uint8Array) => Promise<unknown>;

/** A session that ended longer ago, and was uploaded, is not looked at again after a start. */
const RECHECK_MS = 7 * 86_400_000;

/** Keeps the server's copy of every real session up to date. The room never waits for it. */
export class SessionSync {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  /** Sessions that may differ from the server's copy, in the order in which they will go. */
  readonly #dirty = new Set<string>();
  #sending: string | null = null;
  #upload: UploadSession | null = null;
  #debounceMs = 0;
  #lastRun: Omit<SyncStatus, 'pending'> = { state: 'off' };
  #run: Promise<SyncStatus> | null = null;
  #interval: Timer | undefined;
  #debounce: Timer | undefined;

  constructor(core: LiveCore, rooms: RoomConfigs) {
    this.#core = core;
    this.#rooms = rooms;
  }

  status(): SyncStatus {
    const isOnItsWay = this.#sending !== null && !this.#dirty.has(this.#sending);
    return { ...this.#lastRun, pending: this.#dirty.size + (isOnItsWay ? 1 : 0) };
  }

  /** Answers the first run. An ended session goes after a quiet `debounceMs`, an open one every `intervalMs`. */
  startSync(upload: UploadSession, { intervalMs = 60_000, debounceMs = 10_000 } = {}): Promise<SyncStatus> {
    const { ledger, timers } = this.#core;
    this.#upload = upload;
    this.#debounceMs = debounceMs;
    const hashes = this.#hashes();
    for (const { id, simulated, endedAt } of ledger.sessions.allSessions()) {
      const isSettled = id in hashes && endedAt !== null && timers.now() - endedAt >= RECHECK_MS;
      if (!simulated && !isSettled) this.#dirty.add(id);
    }
    const tick = () => {
      this.#interval = timers.setTimer(tick, intervalMs);
      this.#syncUnasked();
    };
    this.#interval = timers.setTimer(tick, intervalMs);
    return this.syncNow();
  }

  /**
   * The ledger has changed something of this session. One that is open goes with the next tick: each time it goes whole,
   * over the line that carries the video.
   */
  markChanged(sessionId: string): void {
    if (!this.#isReal(sessionId)) return;
    this.#dirty.add(sessionId);
    if (this.#core.ledger.sessions.session(sessionId).endedAt !== null) this.#scheduleSync();
  }

  /** One run at a time: while one is going, this is that run. */
  syncNow(): Promise<SyncStatus> {
    if (!this.#upload) return Promise.resolve(this.status());
    this.#run ??= this.#sendMarked(this.#upload).finally(() => {
      this.#run = null;
    });
    return this.#run;
  }

  /** Lets other work go on while it reads the gifts. */
  exportSession(sessionId: string): Promise<ExportText> {
    const { ledger } = this.#core;
    const { id, teamId: roomId, tiktokAccount, source, startedAt, endedAt } = ledger.sessions.session(sessionId);
    const roomName = this.#rooms.roomName(roomId) || null;
    const allButGifts = {
      format: 1 as const,
      device: hostname(),
      session: { id, roomId, roomName, tiktokAccount, source, startedAt, endedAt },
      dancers: everyDancer(this.#rooms.roomConfig(roomId)).map(({ id, name }) => ({ id, name })),
      rounds: ledger.sessions.rounds(id).map(({ config: _, ...round }) => round),
      adjustments: ledger.records.adjustments(id, { limit: 1_000_000 }).reverse(),
    };
    return exportText(allButGifts, ledger.boards.exportGifts(id));
  }

  close(): void {
    this.#upload = null;
    this.#core.timers.clearTimer(this.#interval);
    this.#core.timers.clearTimer(this.#debounce);
  }

  /** As a run sees it, which began with an upload function. */
  get #isClosed(): boolean {
    return this.#upload === null;
  }

  #scheduleSync(): void {
    if (!this.#upload) return;
    const { timers } = this.#core;
    timers.clearTimer(this.#debounce);
    this.#debounce = timers.setTimer(() => this.#syncUnasked(), this.#debounceMs);
  }

  #syncUnasked(): void {
    this.syncNow().catch((error) => console.error('Dịch vụ live:', error));
  }

  async #sendMarked(upload: UploadSession): Promise<SyncStatus> {
    let sent = 0;
    for (const sessionId of [...this.#dirty]) {
      // Before the export: what changes from here on marks the session anew.
      this.#dirty.delete(sessionId);
      this.#sending = sessionId;
      let refusal: string | null = null;
      try {
        const { json, hash } = await this.exportSession(sessionId);
        if (this.#isClosed || hash === this.#hashes()[sessionId]) continue;
        refusal = await upload(sessionId, json).then(() => null, errorMessage);
        if (refusal === null && !this.#isClosed) {
          this.#core.config.set('sync', { ...this.#hashes(), [sessionId]: hash });
          sent++;
        }
      } catch (error) {
        // Closed meanwhile, and the ledger with it: the next start looks at the session again.
        if (this.#isClosed) return this.status();
        this.#markLast(sessionId);
        throw error;
      } finally {
        this.#sending = null;
      }
      if (refusal !== null) {
        this.#markLast(sessionId);
        return this.#endRun({ state: 'error', message: refusal });
      }
    }
    return this.#endRun({ state: 'ok', sent });
  }

  /** So that a session which always fails holds up no other. */
  #markLast(sessionId: string): void {
    this.#dirty.delete(sessionId);
    this.#dirty.add(sessionId);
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

  /** By session id, of the export that the server accepted last. */
  #hashes(): Record<string, unknown> {
    const hashes = this.#core.config.get('sync');
    return isRecord(hashes) ? hashes : {};
  }
}
