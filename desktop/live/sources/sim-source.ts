/*
 * Generates a live from virtual viewers and a seeded stream of random numbers. start() plans the
 * first event of each kind in one queue ordered by time, and a single timer wakes the source for
 * the earliest entry. An event that fires sends its message and plans the next of its kind, so the
 * queue refills itself until stop() or the planned end empties it. Combos put their later steps in
 * the same queue. All kinds draw from the same random stream, so the order of the draws decides
 * which live a seed gives.
 */
import { EventEmitter } from 'node:events';
import type { SimProgress } from '../../../common/live/test-run.ts';
import { STALL_MS, systemTimers, type Timer, type Timers } from '../timers.ts';
import { GIFT_MESSAGE, type LiveMessage, type LiveSource, type LiveSourceEvents } from './live-source.ts';
import { seeded, weighted } from './seeded-random.ts';
import {
  chatMessage,
  giftMessage,
  joinMessage,
  likeMessage,
  type MessageHead,
  type PoolGift,
  type SimViewer,
  socialMessage,
} from './sim-messages.ts';

export interface SimGift {
  giftId: string | number;
  name?: string | null;
  /** Price of one piece; 1 when unknown. */
  diamonds?: number | null;
  imageUrl?: string | null;
  /** Whether viewers can send it as a combo; else gifts below 1000 diamonds are. */
  combo?: boolean;
}

export interface SimOptions {
  gifts?: readonly SimGift[];
  /** From 1 to 999. */
  viewers?: number;
  giftsPerMin?: number;
  commentsPerMin?: number;
  /** Taps, of which one message carries several. */
  likesPerMin?: number;
  followsPerMin?: number;
  sharesPerMin?: number;
  joinsPerMin?: number;
  /** The chance that a combo gift is pressed more than once. */
  comboChance?: number;
  /** Words that half of the comments hold. */
  keywords?: readonly string[];
  /** 0: until stopped. */
  durationSec?: number;
  /** The same seed and options give the same live. */
  seed?: number;
  /** Marks the ids of this run. */
  tag?: string;
  timers?: Timers;
}

/** The kinds of events, in the order in which their first ones are drawn. */
const KINDS = ['gift', 'comment', 'like', 'follow', 'share', 'join'] as const;
type Kind = (typeof KINDS)[number];

const PHRASES = [
  'Chào cả nhà',
  'Hay quá',
  'Đỉnh quá!',
  'Thả tim nào ❤️',
  'Nhảy đẹp quá',
  'Cố lên',
  'Nhạc hay ghê',
  'Xin chào mọi người',
  'Xinh quá',
  'Quá đã',
  'Mê quá',
  'Ủng hộ nha',
];
const TAILS = ['nha', 'đi', '❤️', 'cố lên'];

/** A generated live: virtual viewers who send gifts, comment, like, follow, share and join. */
export class SimSource extends EventEmitter<LiveSourceEvents> implements LiveSource {
  readonly #timers: Timers;
  /**
   * One stream for all draws: adding, dropping or moving a single draw changes everything that
   * comes after it for the same seed. start() does not rewind it.
   */
  readonly #random: () => number;
  readonly #tag: string;
  /**
   * Messages per minute, which for likes is not the number of taps. A kind with rate 0 is never
   * planned.
   */
  readonly #rates: Record<Kind, number>;
  readonly #comboChance: number;
  readonly #keywords: readonly string[];
  readonly #durationMs: number;
  /**
   * A gift of 1 diamond weighs 1, one of 100 diamonds 1 / (1 + 2)² = 1/9.
   */
  readonly #pickGift: (random: number) => PoolGift;
  readonly #pickViewer: (random: number) => SimViewer;

  #running = false;
  #timer: Timer | undefined;
  /** What is planned, in order of time. */
  #queue: { at: number; run: () => void }[] = [];
  #startedAt = 0;
  #endedAt = 0;
  #counts = noCounts();
  #groups = 0;
  /**
   * Compares viewers by identity, which works because #pickViewer hands out the same objects again
   * and again.
   */
  #joined = new Set<SimViewer>();

  /**
   * timers has to stand before seed, whose default calls timers.now(): defaults are worked out
   * from left to right.
   */
  constructor({
    gifts = [],
    viewers = 30,
    giftsPerMin = 30,
    commentsPerMin = 10,
    likesPerMin = 60,
    followsPerMin = 2,
    sharesPerMin = 1,
    joinsPerMin = 10,
    comboChance = 0.3,
    keywords = [],
    durationSec = 0,
    timers = systemTimers,
    seed = timers.now(),
    tag = '',
  }: SimOptions) {
    super();
    this.#timers = timers;
    this.#random = seeded(seed);
    this.#tag = tag || `s${seed >>> 0}`;
    this.#rates = {
      gift: atLeast0(giftsPerMin),
      comment: atLeast0(commentsPerMin),
      // A like message carries 5 taps on average.
      like: atLeast0(likesPerMin) / 5,
      follow: atLeast0(followsPerMin),
      share: atLeast0(sharesPerMin),
      join: atLeast0(joinsPerMin),
    };
    this.#comboChance = comboChance;
    this.#keywords = keywords.map((word) => word.trim()).filter(Boolean);
    this.#durationMs = Math.round(atLeast0(durationSec) * 1000);

    const pool = gifts.flatMap(readGift);
    // With an empty pool #pickGift would return undefined, so that is allowed only when no gift
    // will ever be drawn.
    if (this.#rates.gift > 0 && pool.length === 0) throw new Error('Không có quà nào để giả lập.');
    // Cheap gifts come far more often, and a few viewers send most of them.
    this.#pickGift = weighted(pool, ({ diamonds }) => 1 / (1 + Math.log10(Math.max(1, diamonds))) ** 2);
    // The weights are 1, 1/2, 1/3 and so on; of 30 viewers the first gets about a quarter of the
    // draws.
    this.#pickViewer = weighted(virtualViewers(viewers), (_, index) => 1 / (index + 1));
  }

  start(): void {
    if (this.#running) return;
    this.#running = true;
    this.#startedAt = this.#timers.now();
    this.#queue = [];
    this.#counts = noCounts();
    this.#groups = 0;
    this.#joined.clear();
    this.emit('status', { state: 'connected' });
    for (const kind of KINDS) this.#planNext(kind, this.#startedAt);
    // The end waits in the same queue, behind first events planned for the same millisecond.
    if (this.#durationMs > 0) {
      this.#later(this.#startedAt + this.#durationMs, () => this.#finish('Đã hết thời gian giả lập.'));
    }
    this.#schedule();
  }

  stop(): void {
    if (this.#running) this.#finish('Đã dừng giả lập.');
  }

  progress(): SimProgress {
    return {
      ...this.#counts,
      elapsedMs: (this.#running ? this.#timers.now() : this.#endedAt) - this.#startedAt,
      durationMs: this.#durationMs,
      giftsPerMin: this.#rates.gift,
      speed: null,
      paused: false,
    };
  }

  /**
   * Drops whatever is planned, so open combos get no end message. The counts stay for progress(),
   * and the status goes out last, when the source is already at rest.
   */
  #finish(reason: string): void {
    this.#running = false;
    this.#endedAt = this.#timers.now();
    this.#queue = [];
    this.#timers.clearTimer(this.#timer);
    this.#timer = undefined;
    this.emit('status', { state: 'stopped', code: 1000, reason, terminal: true });
  }

  /** Plans something after everything else of the same time. */
  #later(at: number, run: () => void): void {
    // With entries at 100, 200, 200 and 300, a new one at 200 goes to place 3. If none is as
    // early, findLastIndex gives -1 and the place is 0.
    const place = this.#queue.findLastIndex((planned) => planned.at <= at) + 1;
    this.#queue.splice(place, 0, { at, run });
  }

  #planNext(kind: Kind, from: number): void {
    const rate = this.#rates[kind];
    if (rate > 0) {
      // The gap is 0.5 to 1.5 times the mean: at 30 per minute the mean is 2000 ms and the gap
      // from 1000 to just under 3000.
      const at = from + (60_000 / rate) * (0.5 + this.#random());
      this.#later(at, () => this.#fire(kind, at));
    }
  }

  #schedule(): void {
    const [first] = this.#queue;
    if (!this.#running || !first || this.#timer !== undefined) return;
    this.#timer = this.#timers.setTimer(() => this.#step(), Math.max(0, first.at - this.#timers.now()));
  }

  #step(): void {
    // Cleared first, because #schedule sets no timer while this field holds one.
    this.#timer = undefined;
    // An entry leaves the queue before it runs, since running it may insert others or stop the
    // source.
    while (this.#running && this.#queue[0] && this.#queue[0].at <= this.#timers.now()) this.#queue.shift()?.run();
    this.#schedule();
  }

  #fire(kind: Kind, at: number): void {
    switch (kind) {
      case 'gift':
        this.#sendGift(at);
        break;
      case 'comment':
        this.#sendComment();
        break;
      case 'like':
        this.#sendLike();
        break;
      case 'follow':
      case 'share':
        this.#sendSocial(kind);
        break;
      case 'join':
        this.#sendJoin();
    }
    if (!this.#running) return;
    const now = this.#timers.now();
    // Counting from the planned time keeps small timer delays from lowering the rate. After a long
    // stall it counts from now, or the missed events would all follow at once.
    this.#planNext(kind, now - at > STALL_MS ? now : at);
  }

  /** One gift, or a combo: its running totals one press after the other, then its end. */
  #sendGift(at: number): void {
    const gift = this.#pickGift(this.#random());
    const viewer = this.#pickViewer(this.#random());
    const groupId = `${this.#tag}-${++this.#groups}`;
    this.#counts.sentGifts++;
    let counted = 0;
    const send = (total: number, isEnd = false) => {
      if (!this.#running) return;
      // Adds the difference to the last total: totals of 1, 3, 4 and an end with 4 add 1, 2, 1 and
      // 0 units.
      this.#counts.sentUnits += total - counted;
      counted = total;
      this.#send(giftMessage(this.#head(), viewer, gift, { groupId, total, isEnd }));
    };
    if (!gift.combo) {
      send(1);
      return;
    }

    const totals: number[] = [];
    let last = 1;
    if (this.#random() < this.#comboChance) {
      // One to six further presses add one or two pieces each, so a combo reaches 13 at most.
      for (let presses = 1 + this.#below(6); presses > 0; presses--) {
        last += 1 + this.#below(2);
        totals.push(last);
      }
    }
    send(1);
    let pressedAt = at;
    for (const total of totals) {
      pressedAt += 300 + this.#below(500);
      this.#later(pressedAt, () => send(total));
    }
    // The end comes 3000 to 3499 ms after the last press and repeats its total. A combo gift
    // pressed once gets an end too, with total 1.
    this.#later(pressedAt + 3000 + this.#below(500), () => send(last, true));
  }

  #sendComment(): void {
    const viewer = this.#pickViewer(this.#random());
    const text = this.#commentText();
    this.#counts.comments++;
    this.#send(chatMessage(this.#head(), viewer, text));
  }

  #commentText(): string {
    if (this.#keywords.length === 0 || this.#random() >= 0.5) return this.#any(PHRASES);
    // Overall 35% of the comments are a bare keyword and 15% a keyword with a tail.
    if (this.#random() < 0.7) return this.#any(this.#keywords);
    return `${this.#any(this.#keywords)} ${this.#any(TAILS)}`;
  }

  #sendLike(): void {
    const viewer = this.#pickViewer(this.#random());
    // From 1 to 9 taps, 5 on average, which the like rate is divided by.
    const taps = 1 + this.#below(9);
    this.#counts.likes += taps;
    this.#send(likeMessage(this.#head(), viewer, taps, this.#counts.likes));
  }

  #sendSocial(kind: 'follow' | 'share'): void {
    const viewer = this.#pickViewer(this.#random());
    const count = kind === 'follow' ? ++this.#counts.follows : ++this.#counts.shares;
    this.#send(socialMessage(this.#head(), viewer, kind, count));
  }

  #sendJoin(): void {
    const viewer = this.#pickViewer(this.#random());
    // A viewer who joins again raises the count of joins but not the member count.
    this.#joined.add(viewer);
    this.#counts.joins++;
    this.#send(joinMessage(this.#head(), viewer, this.#joined.size));
  }

  #head(): MessageHead {
    // Uses up a message number, so it must be called once per message.
    return { msgId: `sim-${this.#tag}-${++this.#counts.messages}`, at: this.#timers.now() };
  }

  #send(message: LiveMessage): void {
    const now = this.#timers.now();
    this.emit('message', message, now);
    if (message.type === GIFT_MESSAGE) this.emit('gift', message.data, now);
  }

  #any(texts: readonly string[]): string {
    return texts[this.#below(texts.length)] ?? '';
  }

  /** A whole number from 0 up to but not including `bound`. */
  #below(bound: number): number {
    return Math.floor(this.#random() * bound);
  }
}

function noCounts() {
  return { sentGifts: 0, sentUnits: 0, comments: 0, likes: 0, follows: 0, shares: 0, joins: 0, messages: 0 };
}

function atLeast0(value: number): number {
  // Math.max passes NaN through, and `|| 0` turns it into 0.
  return Math.max(0, value) || 0;
}

function virtualViewers(wanted: number): SimViewer[] {
  // NaN and 0 become 1 viewer; the limit of 999 fits the three digits of the ids.
  const length = Math.min(999, Math.max(1, Math.round(wanted) || 1));
  return Array.from({ length }, (_, index) => {
    const number = String(index + 1).padStart(3, '0');
    return { userId: `khach-ao-${number}`, uniqueId: `khach.ao.${number}`, nickname: `Khách ảo ${number}` };
  });
}

/** The gift as the simulator sends it; none when its id is unusable. */
function readGift({ giftId, name, diamonds, imageUrl, combo }: SimGift): PoolGift[] {
  const id = String(giftId);
  if (!/^[A-Za-z0-9_-]{1,40}$/.test(id)) return [];
  // A price of 0 is kept, while a missing, negative or broken one becomes 1. Without an explicit
  // combo flag this price also decides whether the gift is a combo.
  const price = Number.isSafeInteger(diamonds) && Number(diamonds) >= 0 ? Number(diamonds) : 1;
  return [
    {
      giftId: id,
      name: name?.trim().slice(0, 120) || `Quà ${id}`,
      diamonds: price,
      imageUrl: imageUrl || null,
      combo: combo ?? price < 1000,
    },
  ];
}
