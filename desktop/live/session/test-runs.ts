/*
 * Starts, steers and ends the single test run of the app. A start checks that nothing else is
 * going on, builds a replay or generated source, wires it to the room's test session and its
 * interaction counts, and only then sets it going. From there the source reports back by status,
 * while a repeating timer publishes progress when it has changed. Stopping by hand, a source that
 * finishes and other callers all end in the same teardown, which unwires the source and sends a
 * last status.
 */
import { randomBytes } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import type { ListedRecording, TestRunStatus, TestRunSummary } from '../../../common/live/test-run.ts';
import { flag, refuse } from '../checks.ts';
import { giftRules } from '../config/gift-bindings.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { validRoom } from '../config/room-sessions.ts';
import { normalizeRules } from '../ledger/rules.ts';
import type { GiftTypes } from '../sources/gift-types.ts';
import { attachCapture } from '../sources/live-capture.ts';
import type { GiftSourceStatus } from '../sources/live-source.ts';
import type { Recordings } from '../sources/recordings.ts';
import { ReplaySource } from '../sources/replay-source.ts';
import { SimSource } from '../sources/sim-source.ts';
import type { Timer } from '../timers.ts';
import type { InteractionCounts } from './interactions.ts';
import { replayLabel, replaySpeed, simOptions } from './test-options.ts';
import { testSession } from './test-session.ts';

const PROGRESS_EVERY_MS = 500;

interface TestRunParts {
  rooms: RoomConfigs;
  giftTypes: GiftTypes;
  recordings: Recordings;
  interactions: InteractionCounts;
  /** Whether this PC takes the gifts of a real live. */
  isCapturing(): boolean;
}

/**
 * What the two kinds of source have in common before they are bound to a room. A generated live
 * has null for both speed and file.
 */
interface TestLive extends Pick<TestRunSummary, 'label' | 'speed' | 'file'> {
  readonly source: ReplaySource | SimSource;
}

interface TestRun extends TestLive, Pick<TestRunSummary, 'roomId' | 'music' | 'startedAt'> {
  readonly sessionId: string;
  /**
   * Undoes both connections of the source, to the ledger and to the interaction counts.
   */
  readonly detach: () => void;
}

type Options = Readonly<Record<string, unknown>>;

/**
 * Lets the MC try a room without TikTok: a recorded or a generated live goes the way of a real one, into the room's test
 * session. One runs at a time, and never beside a real capture.
 */
export class TestRuns {
  readonly #core: LiveCore;
  readonly #parts: TestRunParts;
  /**
   * Also the mark of which run is current: late reports from a source are compared with it and
   * ignored when it has moved on.
   */
  #run: TestRun | null = null;
  #ticker: Timer | undefined;
  /**
   * The progress last sent out, against which each tick decides whether there is news.
   */
  #published: TestRunStatus['progress'] | undefined;

  constructor(core: LiveCore, parts: TestRunParts) {
    this.#core = core;
    this.#parts = parts;
  }

  /** The recordings that can be played back, newest first. */
  async testRecordings(): Promise<ListedRecording[]> {
    const { recordings, rooms } = this.#parts;
    return (await recordings.list()).map((summary) => ({ ...summary, roomName: rooms.roomName(summary.roomId ?? '') }));
  }

  testStatus(): TestRunStatus | null {
    return this.#run && testView(this.#run);
  }

  /** The same without the progress, which changes all the time. */
  testSummary(): TestRunSummary | null {
    const status = this.testStatus();
    if (!status) return null;
    const { progress: _progress, ...summary } = status;
    return summary;
  }

  /** Whether the gifts of a session score without starting music. */
  isSilent(sessionId: string): boolean {
    // Holds only for the session of the current run; once the run has ended, its session is no
    // longer silent.
    return this.#run?.sessionId === sessionId && !this.#run.music;
  }

  /** `members`: the Dancers who are there today. */
  async testStart(roomId: string, options: Options, members: readonly string[] = []): Promise<TestRunStatus> {
    const { rooms, interactions } = this.#parts;
    this.#assertFree(validRoom(roomId));
    // The result is dropped, so this call matters only by throwing. Standing here, it can stop a
    // start before a recording is read or a session is opened.
    normalizeRules(giftRules(rooms.roomConfig(roomId), members));
    const live = options.kind === 'replay' ? await this.#replay(options) : this.#generated(roomId, options);
    // A long recording takes seconds to read, and the MC may have started something else.
    this.#assertFree(roomId);
    // Without a choice by the MC, only a replay at speed 1 plays music. A generated live has speed
    // null and is therefore silent by default.
    const music = flag(options.music ?? live.speed === 1, 'Tùy chọn phát nhạc không hợp lệ.');

    const { ledger, timers, events } = this.#core;
    const { source } = live;
    // Read again after the wait, so that a room changed while the recording was being read runs
    // with its present account and rules.
    const config = rooms.roomConfig(roomId);
    const sessionId = testSession(this.#core, { roomId, account: config.account, rules: giftRules(config, members) });
    // The callback uses `run`, which is declared further down. A report before that declaration
    // has been reached would throw, so the source must not start until then.
    const detachBooks = attachCapture({ source, ledger, sessionId, onStatus: (report) => this.#follow(run, report) });
    const detachCounts = interactions.attach(source, roomId, sessionId);
    const detach = () => {
      detachCounts();
      detachBooks();
    };
    const run: TestRun = { ...live, roomId, sessionId, music, startedAt: timers.now(), detach };
    // Set before the source starts, because #follow drops reports from a run that is not the
    // current one, and a quick source may report at once.
    this.#run = run;
    this.#tickLater(run);
    source.start();
    events.emit('changed', { roomId });
    return this.#publish(testView(run));
  }

  testPause(roomId: string): TestRunStatus {
    return this.#steer(roomId, 'pause');
  }

  testResume(roomId: string): TestRunStatus {
    return this.#steer(roomId, 'resume');
  }

  /** The test session stays open with its scores. */
  testStop(roomId: string): TestRunStatus | null {
    validRoom(roomId);
    // With no run at all this is passed over, and the answer is null rather than a refusal.
    if (this.#run && this.#run.roomId !== roomId) refuse('Lượt chạy thử đang ở phòng khác.');
    return this.testEnd('Đã dừng chạy thử.');
  }

  /** Ends the run of whatever room, and answers its last status; null when none runs. */
  testEnd(reason: string): TestRunStatus | null {
    const run = this.#run;
    if (!run) return null;
    // Cleared first, so that a "stopped" report caused by the stop below finds no current run and
    // does not end it a second time.
    this.#run = null;
    this.#core.timers.clearTimer(this.#ticker);
    // While it is still wired, so that the session's log tells of the stop.
    run.source.stop();
    run.detach();
    // The view is taken after the stop, so it carries the final progress; only `running` and the
    // reason are laid over it.
    const last = this.#publish({ ...testView(run), running: false, reason });
    this.#core.events.emit('changed', { roomId: run.roomId });
    return last;
  }

  /**
   * Called before and after the source is made. The order decides which message the MC sees: a
   * capture comes first, then a run in this room, then one elsewhere.
   */
  #assertFree(roomId: string): void {
    if (this.#parts.isCapturing()) refuse('Đang thu quà thật từ TikTok. Tạm dừng thu quà trước khi chạy thử.');
    if (this.#run?.roomId === roomId) refuse('Đang chạy thử ở phòng này. Dừng lượt đang chạy trước.');
    if (this.#run) refuse('Đang chạy thử ở phòng khác. Dừng lượt đó trước.');
    // A test session left open by an earlier run does not stand in the way, so the same room can
    // be played again into it.
    if (this.#core.ledger.sessions.openSessionOf(roomId)) {
      refuse('Phòng đang có phiên thu quà thật. Kết thúc phiên đó trước khi chạy thử.');
    }
  }

  /**
   * Looks the file up among the known recordings, so the path that is opened comes from a found
   * summary and not straight from the options.
   */
  async #replay(options: Options): Promise<TestLive> {
    const { recordings } = this.#parts;
    const summary = await recordings.recordingSummary(options.file);
    if (!summary) refuse('Không tìm thấy bản ghi này trong các buổi live đã ghi.');
    if (summary.events === 0) refuse('Bản ghi này không có sự kiện nào để phát lại.');
    const speed = replaySpeed(options.speed);
    const { file } = summary;
    const source = new ReplaySource({ file: recordings.pathOf(file), summary, speed, ...this.#newRun() });
    return { source, label: replayLabel(summary), speed, file };
  }

  #generated(roomId: string, options: Options): TestLive {
    const { rooms, giftTypes } = this.#parts;
    // Anything other than a replay lands here, so a missing or unknown kind is refused at this
    // point.
    if (options.kind !== 'sim') refuse('Chọn Phát lại hoặc Giả lập để chạy thử.');
    const source = new SimSource({ ...simOptions(options, rooms.roomConfig(roomId), giftTypes), ...this.#newRun() });
    return { source, label: 'Giả lập', speed: null, file: null };
  }

  /** With a tag of its own, a live that is played twice into one session counts twice. */
  #newRun() {
    return { tag: randomBytes(4).toString('hex'), timers: this.#core.timers };
  }

  #steer(roomId: string, action: 'pause' | 'resume'): TestRunStatus {
    validRoom(roomId);
    const run = this.#run?.roomId === roomId ? this.#run : refuse('Phòng này không có lượt chạy thử nào.');
    // Only a replay can be paused or resumed; the check also lets the action be called by its name
    // on the next line.
    if (!(run.source instanceof ReplaySource)) refuse('Chỉ phát lại bản ghi mới tạm dừng được.');
    run.source[action]();
    return this.#publish(testView(run));
  }

  #follow(run: TestRun, report: GiftSourceStatus): void {
    // Reports can still arrive from a source whose run is over or being ended. Acting on them
    // could end a newer run.
    if (run !== this.#run) return;
    if (report.state === 'warning') this.#core.events.emit('warning', report.reason);
    if (report.state === 'stopped') this.testEnd(report.reason);
  }

  #tickLater(run: TestRun): void {
    this.#ticker = this.#core.timers.setTimer(() => {
      // The next tick is set before publishing. If a listener ends the run on hearing the status,
      // #ticker already holds the new timer and it is cleared too; set afterwards, it would
      // outlive the run.
      this.#tickLater(run);
      const status = testView(run);
      // Compared by content, since progress may be a new object on each call. A paused replay thus
      // stays quiet although the timer goes on.
      if (!isDeepStrictEqual(status.progress, this.#published)) this.#publish(status);
    }, PROGRESS_EVERY_MS);
  }

  #publish(status: TestRunStatus): TestRunStatus {
    // Every status passes here, also those from pause and resume, so the next tick does not repeat
    // progress that was just told.
    this.#published = status.progress;
    this.#core.events.emit('test', status);
    return status;
  }
}

/**
 * Builds the status afresh from the source on each call. The kind is fixed together with its
 * progress, so that the two always match in the type, and `paused` is taken from the progress
 * rather than kept separately.
 */
function testView({ source, roomId, label, speed, music, file, startedAt }: TestRun): TestRunStatus {
  const live =
    source instanceof ReplaySource
      ? ({ kind: 'replay', progress: source.progress() } as const)
      : ({ kind: 'sim', progress: source.progress() } as const);
  return { running: true, roomId, ...live, label, speed, paused: live.progress.paused, music, file, startedAt };
}
