import { EventEmitter } from 'node:events';
import { errorMessage } from '../../../common/error-message.ts';
import { type RecordingSummary, type ReplayProgress, type ReplaySpeed, SPEEDS } from '../../../common/live/test-run.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { STALL_MS, systemTimers, type Timer, type Timers } from '../timers.ts';
import { type RecordedMessage, streamRecords } from './gift-replay.ts';
import { GIFT_MESSAGE, type LiveSource, type LiveSourceEvents } from './live-source.ts';
import { type TimelineItem, timeline } from './recording-timeline.ts';

/** Messages sent in one go at `instant`. */
const BATCH = 50;

export interface ReplayOptions {
  speed?: ReplaySpeed;
  /** Marks the ids of this run, so that the same recording counts again in the same session. Empty: no mark. */
  tag?: string;
  timers?: Timers;
}

export type ReplayedRecording =
  | { records: readonly RecordedMessage[] }
  /** Without a summary of the file the constructor reads all of it, which takes seconds for a long live. */
  | { file: string; summary?: RecordingSummary };

/** Plays a recording back as a live that happens now. */
export class ReplaySource extends EventEmitter<LiveSourceEvents> implements LiveSource {
  readonly #speed: ReplaySpeed;
  readonly #tag: string;
  readonly #timers: Timers;
  readonly #open: () => Generator<TimelineItem, void>;
  readonly #totals: Pick<RecordingSummary, 'events' | 'gifts' | 'durationMs'>;

  #running = false;
  #paused = false;
  #timer: Timer | undefined;
  #items: Generator<TimelineItem, void> | undefined;
  #next: TimelineItem | undefined;
  #last: Pick<TimelineItem, 'origin' | 'played'> = { origin: 0, played: 0 };
  #index = 0;
  #gifts = 0;
  /** When the played clock was at 0, by the real clock. */
  #anchor = 0;
  /** Where the played clock was paused. */
  #position = 0;
  #ending = '';

  constructor({ speed = 1, tag = '', timers = systemTimers, ...recording }: ReplayOptions & ReplayedRecording) {
    super();
    if (!SPEEDS.includes(speed)) throw new Error('Tốc độ phát lại không hợp lệ.');
    this.#speed = speed;
    this.#tag = tag;
    this.#timers = timers;
    const records = () =>
      'records' in recording ? recording.records : streamRecords(recording.file, { skipDamaged: true });
    this.#open = () => timeline(records());
    this.#totals = ('summary' in recording && recording.summary) || countAll(this.#open());
  }

  start(): void {
    if (this.#running) return;
    this.#running = true;
    this.#paused = false;
    this.#index = 0;
    this.#gifts = 0;
    this.#last = { origin: 0, played: 0 };
    this.#position = 0;
    this.#anchor = this.#timers.now();
    this.#ending = 'Đã phát hết bản ghi.';
    this.#items = this.#open();
    this.#advance();
    this.emit('status', { state: 'connected' });
    this.#schedule();
  }

  stop(): void {
    if (this.#running) this.#finish('Đã dừng phát lại.');
  }

  /** Answers whether this changed anything. */
  pause(): boolean {
    if (!this.#running || this.#paused) return false;
    this.#position = this.#place();
    this.#paused = true;
    this.#timers.clearTimer(this.#timer);
    return true;
  }

  /** Goes on with the rest of the gap in which it was paused. Answers whether this changed anything. */
  resume(): boolean {
    if (!this.#running || !this.#paused) return false;
    this.#paused = false;
    if (this.#speed !== 'instant') this.#anchor = this.#timers.now() - this.#position / this.#speed;
    this.#schedule();
    return true;
  }

  progress(): ReplayProgress {
    return {
      index: this.#index,
      total: this.#totals.events,
      elapsedMs: this.#elapsedMs(),
      durationMs: this.#totals.durationMs,
      gifts: this.#gifts,
      totalGifts: this.#totals.gifts,
      speed: this.#speed,
      paused: this.#paused,
    };
  }

  /** The place on the recorded clock, which moves on smoothly between two messages. */
  #elapsedMs(): number {
    const last = this.#last;
    const next = this.#next;
    if (!this.#running || !next || next.played <= last.played) return last.origin;
    const share = Math.max(0, (this.#place() - last.played) / (next.played - last.played));
    return Math.round(last.origin + share * (next.origin - last.origin));
  }

  /** The place on the played clock, never past the message that is due. */
  #place(): number {
    if (this.#speed === 'instant') return 0;
    if (this.#paused) return this.#position;
    return Math.min(this.#playedMs(this.#speed), this.#next?.played ?? Number.POSITIVE_INFINITY);
  }

  #playedMs(speed: number): number {
    return (this.#timers.now() - this.#anchor) * speed;
  }

  #schedule(): void {
    if (!this.#isPlaying()) return;
    const speed = this.#speed;
    const waitMs = speed === 'instant' || !this.#next ? 0 : (this.#next.played - this.#playedMs(speed)) / speed;
    this.#timers.clearTimer(this.#timer);
    // Rounded up: a timer of 0 ms would be set again and again until a message due in half a millisecond can go.
    this.#timer = this.#timers.setTimer(() => this.#step(), Math.max(0, Math.ceil(waitMs)));
  }

  #step(): void {
    if (this.#speed === 'instant') {
      for (let sent = 0; sent < BATCH && this.#next && this.#isPlaying(); sent++) this.#send(this.#next);
    } else {
      const lateMs = this.#next ? (this.#playedMs(this.#speed) - this.#next.played) / this.#speed : 0;
      if (lateMs > STALL_MS) this.#anchor += lateMs;
      while (this.#next && this.#isPlaying() && this.#next.played <= this.#playedMs(this.#speed))
        this.#send(this.#next);
    }
    if (!this.#isPlaying()) return;
    if (this.#next) this.#schedule();
    else this.#finish(this.#ending);
  }

  /** Listeners may pause or stop the replay while it sends. */
  #isPlaying(): boolean {
    return this.#running && !this.#paused;
  }

  #send(item: TimelineItem): void {
    this.#index++;
    this.#last = item;
    this.#advance();
    const isGift = item.type === GIFT_MESSAGE;
    if (isGift) this.#gifts++;
    const data = this.#tag ? retag(item.payload, this.#tag) : item.payload;
    const now = this.#timers.now();
    this.emit('message', { type: item.type, data }, now);
    if (isGift) this.emit('gift', data, now);
  }

  #advance(): void {
    try {
      this.#next = this.#items?.next().value ?? undefined;
    } catch (error) {
      this.#next = undefined;
      this.#ending = errorMessage(error);
    }
  }

  #finish(reason: string): void {
    this.#running = false;
    this.#paused = false;
    this.#timers.clearTimer(this.#timer);
    this.#items?.return();
    this.emit('status', { state: 'stopped', code: 1000, reason, terminal: true });
  }
}

function countAll(items: Iterable<TimelineItem>) {
  const totals = { events: 0, gifts: 0, durationMs: 0 };
  for (const { type, origin } of items) {
    totals.events++;
    if (type === GIFT_MESSAGE) totals.gifts++;
    totals.durationMs = origin;
  }
  return totals;
}

/** A copy of a payload whose message and combo ids carry the tag. */
export function retag(payload: unknown, tag: string): unknown {
  if (!isRecord(payload)) return payload;
  const copy = mark(payload, ['msgId', 'groupId', 'group_id'], tag);
  return isRecord(copy.common) ? { ...copy, common: mark(copy.common, ['msgId', 'msg_id'], tag) } : copy;
}

function mark(record: Record<string, unknown>, ids: readonly string[], tag: string): Record<string, unknown> {
  const copy = { ...record };
  for (const id of ids) {
    const value = copy[id];
    if (value !== undefined && value !== null && value !== '') copy[id] = `${value}~${tag}`;
  }
  return copy;
}
