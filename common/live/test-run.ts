// A room tried without TikTok: a recorded live played back, or a generated one. Times are milliseconds since the epoch.

/** How many times faster than recorded; `instant` is as fast as the rest of the process allows. */
export const SPEEDS = Object.freeze([1, 2, 5, 10, 'instant'] as const);
export type ReplaySpeed = (typeof SPEEDS)[number];

/** The figures of a generated live, in the order in which they are checked. */
export const SIM_FIELDS = {
  viewers: { label: 'Số khách ảo', min: 1, max: 500, byDefault: 30 },
  giftsPerMin: { label: 'Quà mỗi phút', min: 0, max: 600, byDefault: 30 },
  commentsPerMin: { label: 'Bình luận mỗi phút', min: 0, max: 600, byDefault: 10 },
  likesPerMin: { label: 'Lượt thích mỗi phút', min: 0, max: 6000, byDefault: 60 },
  followsPerMin: { label: 'Theo dõi mỗi phút', min: 0, max: 120, byDefault: 2 },
  sharesPerMin: { label: 'Chia sẻ mỗi phút', min: 0, max: 120, byDefault: 1 },
  joinsPerMin: { label: 'Vào phòng mỗi phút', min: 0, max: 600, byDefault: 10 },
  comboChance: { label: 'Tỉ lệ combo', min: 0, max: 1, byDefault: 0.3 },
  /** 0: until it is stopped. */
  durationSec: { label: 'Thời lượng giả lập', min: 0, max: 6 * 60 * 60, byDefault: 0 },
} as const;
export type SimField = keyof typeof SIM_FIELDS;

export type TestRunOptions = (ReplayRunOptions | SimRunOptions) & {
  /** Whether its gifts start music; left out: only in a replay at the recorded speed. */
  music?: boolean;
  /** The Dancers who are there today. */
  members?: readonly string[];
};

interface ReplayRunOptions {
  kind: 'replay';
  /** The bare name of a recording. */
  file: string;
  speed?: ReplaySpeed;
}

/** A figure may come as it was typed; an empty one takes its default. */
interface SimRunOptions extends Partial<Record<SimField, number | string | null>> {
  kind: 'sim';
  /** The same seed gives the same live. */
  seed?: number;
  /** The room's own gifts, or popular ones of every price as well. */
  pool?: 'room' | 'popular';
  /** Words for the comments; left out: those of the room's vote. */
  keywords?: readonly string[];
}

/** A test run without its progress. */
export interface TestRunSummary {
  /** False in the last status of a run. */
  running: boolean;
  roomId: string;
  kind: 'replay' | 'sim';
  label: string;
  /** Null for a generated live, like `file`. */
  speed: ReplaySpeed | null;
  paused: boolean;
  music: boolean;
  file: string | null;
  startedAt: number;
  /** Only in the last status: why the run ended. */
  reason?: string | null;
}

export type TestRunStatus = TestRunSummary &
  ({ kind: 'replay'; progress: ReplayProgress } | { kind: 'sim'; progress: SimProgress });

export interface ReplayProgress {
  /** Messages sent, of `total`. */
  index: number;
  total: number;
  /** On the recording's own clock. */
  elapsedMs: number;
  durationMs: number;
  gifts: number;
  totalGifts: number;
  speed: ReplaySpeed;
  paused: boolean;
}

export interface SimProgress {
  sentGifts: number;
  sentUnits: number;
  comments: number;
  likes: number;
  follows: number;
  shares: number;
  joins: number;
  messages: number;
  elapsedMs: number;
  /** 0: until it is stopped. */
  durationMs: number;
  giftsPerMin: number;
  speed: null;
  paused: boolean;
}

/** What the MC sees of a recording before playing it. */
export interface RecordingSummary {
  /** The file's bare name. */
  file: string;
  /** Null when the file's name tells neither room nor account. */
  roomId: string | null;
  account: string | null;
  startedAt: number | null;
  durationMs: number;
  /** Messages of the live itself, without the service's own. */
  events: number;
  gifts: number;
  comments: number;
  likes: number;
  /** Distinct people who did anything. */
  viewers: number;
  /** How many messages of each type. */
  types: Record<string, number>;
}

export interface ListedRecording extends RecordingSummary {
  /** Empty when this PC doesn't know the room. */
  roomName: string;
}

/** What can be asked of test runs: by action, its further arguments and its answer. */
export interface TestActions {
  /** Those that can be played back, newest first. */
  recordings(): ListedRecording[];
  status(): TestRunStatus | null;
  start(roomId: string, options: TestRunOptions): TestRunStatus;
  /** Only a replay can wait. */
  pause(roomId: string): TestRunStatus;
  resume(roomId: string): TestRunStatus;
  /** Answers the run's last status. Its test session stays open. */
  stop(roomId: string): TestRunStatus | null;
}
