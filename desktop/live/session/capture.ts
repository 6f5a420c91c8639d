import type { LiveStatus } from '../../../common/live/live.ts';
import { isSameAccount } from '../../../common/live/live-config.ts';
import { BETWEEN_LIVES_MS, hasLiveEnded, isAccountOffline } from '../../../common/live/live-end.ts';
import { isText, refuse } from '../checks.ts';
import { giftRules } from '../config/gift-bindings.ts';
import type { LiveCore } from '../config/live-core.ts';
import { type Protect, protectKey, readProtectedKey } from '../config/protected-keys.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { sessionStart, testTeam, validRoom } from '../config/room-sessions.ts';
import { type LedgerRules, normalizeRules } from '../ledger/rules.ts';
import type { Recorder } from '../sources/gift-replay.ts';
import { attachCapture } from '../sources/live-capture.ts';
import { type GiftSourceStatus, isOfLive, type KeyedSource, type LiveMessage } from '../sources/live-source.ts';
import { recordingName } from '../sources/recording-summary.ts';
import type { Recordings } from '../sources/recordings.ts';
import type { InteractionCounts } from './interactions.ts';
import type { Rounds } from './rounds.ts';
import type { TestRuns } from './test-runs.ts';

export interface CaptureOptions {
  protect: Protect;
  createSource: (uniqueId: string, apiKey: string) => KeyedSource;
}

interface CaptureParts {
  sync: { status(): LiveStatus['sync'] };
  rooms: RoomConfigs;
  rounds: Rounds;
  interactions: InteractionCounts;
  testRuns: TestRuns;
  recordings: Recordings;
}

const TEST_RUN_ENDED = 'Đã dừng chạy thử để thu quà thật.';

interface RunningCapture {
  readonly roomId: string;
  readonly account: string;
  readonly sessionId: string;
  readonly source: KeyedSource;
  /** The name of its own recording. */
  readonly recording: string;
  readonly recorder: Recorder;
  readonly detach: () => void;
}

type CaptureState = Pick<LiveStatus, 'state' | 'message' | 'code' | 'retryAt' | 'refusedRoomId'>;

/**
 * Takes the gifts of one room's live into the books. A pause, a lost network or a restart leaves the room's session open,
 * and the next start goes on with its scores.
 */
export class Capture {
  readonly #core: LiveCore;
  readonly #parts: CaptureParts;
  readonly #options: CaptureOptions;
  #running: RunningCapture | null = null;
  #state: CaptureState = { state: 'idle' };
  /** By session: when a link last opened after hours without a gift or a like. */
  readonly #liveSince = new Map<string, number>();
  /** Every snapshot asks whether there is a key, and only the system can tell whether it is this PC's. */
  #knownKey: { stored: unknown; isReadable: boolean } = { stored: undefined, isReadable: false };

  constructor(core: LiveCore, parts: CaptureParts, options: CaptureOptions) {
    this.#core = core;
    this.#parts = parts;
    this.#options = options;
  }

  status(): LiveStatus {
    return {
      hasKey: this.#hasKey(),
      roomId: this.#running?.roomId ?? null,
      account: this.#running?.account ?? null,
      ...this.#state,
      sync: this.#parts.sync.status(),
      testRun: this.#parts.testRuns.testSummary(),
    };
  }

  /** What a session holds from before this is of an earlier live. */
  liveSince(sessionId: string): number {
    return this.#liveSince.get(sessionId) ?? 0;
  }

  /** Keeps the key of Euler Stream, encrypted; null removes it. Answers whether there is one now. */
  setKey(key: unknown): boolean {
    const apiKey = key === null ? null : validKey(key);
    const stored = apiKey === null ? undefined : protectKey(this.#options.protect, apiKey);
    this.#core.config.set('protectedKey', stored);
    if (apiKey !== null) this.#running?.source.setKey(apiKey);
    return apiKey !== null;
  }

  /** Captures the live of a room. `members`: the Dancers who are there today. */
  start(roomId: string, { members = [] }: { members?: readonly string[] } = {}): LiveStatus {
    validRoom(roomId);
    if (this.#running?.roomId === roomId) refuse('Phòng này đang thu quà.');
    if (this.#running) refuse('PC đang thu quà cho phòng khác. Tạm dừng phòng đó trước.');
    const config = this.#parts.rooms.roomConfig(roomId);
    const account = config.account || refuse('Nhập tài khoản TikTok của phòng trước khi thu quà.');
    const apiKey = this.#readKey() ?? refuse('Lưu khóa Euler Stream trước khi thu quà.');
    const rules = giftRules(config, members);
    // Refuses before anything ends.
    normalizeRules(rules);
    const testRun = this.#parts.testRuns.testEnd(TEST_RUN_ENDED);
    const sessionId = this.#openSession(roomId, account, rules);

    const source = this.#options.createSource(account, apiKey);
    const recording = recordingName({ roomId, account, at: this.#core.timers.now() });
    const recorder = this.#parts.recordings.record(recording);
    const detachBooks = attachCapture({
      source,
      ledger: this.#core.ledger,
      sessionId,
      recorder,
      onStatus: (report) => this.#follow(report),
    });
    const detachCounts = this.#parts.interactions.attach(source, roomId, sessionId);
    const hearLive = (message: LiveMessage) => {
      if (isAccountOffline(this.#state) && isOfLive(message)) this.#setState({ ...this.#state, code: null });
    };
    source.on('message', hearLive);
    const detach = () => {
      source.off('message', hearLive);
      detachCounts();
      detachBooks();
    };
    this.#running = { roomId, account, sessionId, source, recording, recorder, detach };
    source.start();
    if (testRun && this.#running) {
      this.#setState({ ...this.#state, message: TEST_RUN_ENDED });
      this.#core.events.emit('warning', TEST_RUN_ENDED);
    }
    return this.status();
  }

  /** Pauses the capture, or ends its session with it. Answers the room it was for. */
  stop({ end = false } = {}): string | null {
    const capture = this.release();
    try {
      if (capture && end) this.#endSession(capture.sessionId, { mayBeOnAir: !isAccountOffline(this.#state) });
    } finally {
      this.#setState({ state: 'idle', message: null });
    }
    // All of a month would keep the MC waiting for minutes when she wants to play one back.
    if (capture) void this.#parts.recordings.recordingSummary(capture.recording);
    return capture?.roomId ?? null;
  }

  /** Ends what a room has open, its test session as well. */
  endSession(roomId: string): string | null {
    validRoom(roomId);
    const { testRuns } = this.#parts;
    if (testRuns.testSummary()?.roomId === roomId) testRuns.testEnd('Đã kết thúc phiên thử.');
    if (this.#running?.roomId === roomId) return this.stop({ end: true });
    for (const teamId of [roomId, testTeam(roomId)]) {
      const session = this.#core.ledger.sessions.openSessionOf(teamId);
      if (session) this.#endSession(session.id);
    }
    this.#core.events.emit('changed', { roomId });
    return roomId;
  }

  /** Ends the capture without a word, and leaves its session open. */
  release(): RunningCapture | null {
    const capture = this.#running;
    this.#running = null;
    if (capture) {
      capture.detach();
      capture.source.stop();
      capture.recorder.close();
    }
    return capture;
  }

  #follow(report: GiftSourceStatus): void {
    switch (report.state) {
      case 'warning':
        this.#core.events.emit('warning', report.reason);
        break;
      case 'stopped': {
        const { reason: message, code } = report;
        const refusedRoomId = this.release()?.roomId;
        this.#setState(code === 1000 ? { state: 'idle', message } : { state: 'error', message, code, refusedRoomId });
        break;
      }
      case 'disconnected': {
        const { reason, retryInMs } = report;
        // Until the next live begins the service says that there is none, and the network may fail.
        const code = hasLiveEnded(this.#state) ? this.#state.code : report.code;
        const retryAt = this.#core.timers.now() + retryInMs;
        this.#setState({ state: 'retrying', message: reason, code, retryAt });
        break;
      }
      default:
        // That the account isn't live holds until something comes of a live: the service opens the link before it says so.
        this.#setState({ state: report.state, message: null, code: this.#state.code, retryAt: null });
        if (report.state === 'connected') this.#noteNextLive();
    }
  }

  /** When the link opens, not at the live's first message: a gift has the time at which its frame came. */
  #noteNextLive(): void {
    const { ledger, timers } = this.#core;
    const now = timers.now();
    const { sessionId = '' } = this.#running ?? {};
    const lastSignAt = ledger.records.lastSignAt(sessionId) ?? now;
    if (now - lastSignAt >= BETWEEN_LIVES_MS) this.#liveSince.set(sessionId, now);
  }

  #setState(state: CaptureState): void {
    this.#state = state;
    this.#core.events.emit('status', this.status());
  }

  /** The room's open session with the rules of today. One of another account ends, and so does a test session. */
  #openSession(roomId: string, account: string, rules: Partial<LedgerRules>): string {
    const { ledger } = this.#core;
    const test = ledger.sessions.openSessionOf(testTeam(roomId));
    if (test) this.#endSession(test.id);
    const open = ledger.sessions.openSessionOf(roomId);
    if (open && isSameAccount(open.tiktokAccount, account)) {
      ledger.sessions.updateRules(open.id, rules, { actor: 'mc' });
      return open.id;
    }
    if (open) this.#endSession(open.id);
    return ledger.sessions.openSession({
      teamId: roomId,
      tiktokAccount: account,
      source: 'euler-ws',
      rules,
      actor: 'mc',
      at: sessionStart(this.#core),
    });
  }

  /**
   * Its round ends before it, with all that follows: nobody can assign the gifts of an ended session. One that was left open
   * after its live ends with the last thing that happened in it: the owner looks for it on that day.
   */
  #endSession(sessionId: string, { mayBeOnAir = false } = {}): void {
    const { ledger, timers } = this.#core;
    const { rounds } = this.#parts;
    const now = timers.now();
    const last = ledger.sessions.latestTime(sessionId);
    const at = mayBeOnAir || now - last < BETWEEN_LIVES_MS ? now : last;
    const round = ledger.sessions.currentRound(sessionId);
    try {
      if (round) rounds.closeRound(sessionId, round.id, { at });
    } catch (error) {
      console.error('Kết thúc vòng:', error);
    }
    ledger.sessions.endSession(sessionId, { actor: 'mc', at });
    rounds.clearRoundTimer(sessionId);
  }

  #hasKey(): boolean {
    const stored = this.#core.config.get('protectedKey');
    if (stored !== this.#knownKey.stored) this.#knownKey = { stored, isReadable: this.#readKey() !== null };
    return this.#knownKey.isReadable;
  }

  #readKey(): string | null {
    return readProtectedKey(this.#options.protect, this.#core.config.get('protectedKey'));
  }
}

function validKey(key: unknown): string {
  const trimmed = isText(key, 512) ? key.trim() : '';
  return /^\S{8,}$/.test(trimmed) ? trimmed : refuse('Khóa Euler Stream không hợp lệ.');
}
