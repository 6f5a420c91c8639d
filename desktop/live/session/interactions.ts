/*
 * Keeps a running total of likes, follows, shares and comments for each session, in memory first
 * and in the config about a second later. A message from an attached source goes to the idols, is
 * read as an interaction if it is one, and is then counted; a simulated one joins at the counting.
 * Counting arms the room's timer, which saves the totals and emits `changed`. Likes also go to the
 * ledger by viewer, and comments to `onComment`. What was counted since the last save is in memory
 * alone, so `close` has to run before the app ends.
 */
import { clamp } from '../../../common/clamp.ts';
import type { Interactions } from '../../../common/live/overlay-state.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { cut, refuse, wholeOr } from '../checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import { currentSession } from '../config/room-sessions.ts';
import { logSeldom } from '../seldom.ts';
import type { LiveMessage, LiveSource } from '../sources/live-source.ts';
import { type Interaction, likesAfter, readInteraction } from '../sources/viewer-messages.ts';
import type { Timer } from '../timers.ts';
import type { Idols } from './idols.ts';

/**
 * Runs from the first interaction that finds no timer, not from the latest, so a steady stream
 * can't put the telling off.
 */
const TELL_AFTER_MS = 1000;

/**
 * One object serves all sessions without counts, so it must not be changed; `counted` spreads it
 * into a new one.
 */
export const NO_INTERACTIONS: Readonly<Interactions> = { likes: 0, follows: 0, shares: 0, comments: 0 };

export interface Comment {
  userId: string;
  text: string;
  at: number;
}

interface TestInteraction {
  kind: string;
  comment?: string | undefined;
  userId?: string | undefined;
  nickname?: string | undefined;
  /** How many likes. */
  count?: number;
}

interface InteractionParts {
  idols: Idols;
  /** Hears every comment that names its writer. */
  onComment(roomId: string, comment: Comment): void;
}

/** The likes, follows, shares and comments of each session. They pour in, so a room tells of them once a second. */
export class InteractionCounts {
  readonly #core: LiveCore;
  readonly #parts: InteractionParts;
  /** By session. */
  readonly #counts: Map<string, Readonly<Interactions>>;
  /** By room. */
  readonly #timers = new Map<string, Timer>();
  readonly #logFailure = logSeldom();

  constructor(core: LiveCore, parts: InteractionParts) {
    this.#core = core;
    this.#parts = parts;
    // The stored value may have any shape: what isn't a record gives an empty map, and `read`
    // mends each entry.
    const stored = core.config.get('interactions');
    this.#counts = new Map(Object.entries(isRecord(stored) ? stored : {}).map(([id, counts]) => [id, read(counts)]));
  }

  interactionsOf(sessionId: string): Readonly<Interactions> {
    return this.#counts.get(sessionId) ?? NO_INTERACTIONS;
  }

  /** Follows the messages of a live, and returns what ends it. Whatever fails here, the live's gifts go their way. */
  attach(source: LiveSource, roomId: string, sessionId: string): () => void {
    const onMessage = (message: LiveMessage, at: number) => {
      try {
        this.#parts.idols.learnPeople(message, at, roomId);
        const interaction = readInteraction(message);
        if (interaction) this.#count(roomId, sessionId, interaction, at);
      } catch (error) {
        this.#logFailure(error, at);
      }
    };
    source.on('message', onMessage);
    // Ends the listening only: a timer that already runs for the room still saves and tells what
    // was counted.
    return () => source.off('message', onMessage);
  }

  /** Lets a test viewer do something in the room's test session. */
  simulateInteraction(
    roomId: string,
    { kind, comment = '', userId = 'khach-thu', nickname, count = 1 }: TestInteraction,
  ): void {
    const session = currentSession(this.#core.ledger, roomId);
    // Without this check, test interactions would mix with the totals of a real live.
    if (!session?.simulated) refuse('Gửi một quà thử trước để mở phiên thử.');
    const viewer = { userId: cut(userId, 80), uniqueId: '', nickname: cut(nickname || 'Khách thử', 120) };
    // The count is rounded and kept within 1 to 10,000: 2.4 gives 2, 0 or NaN gives 1, and 50,000
    // gives 10,000.
    const interactions: Interaction[] = [
      { kind: 'like', viewer, count: clamp(Math.round(count) || 1, 1, 10_000), total: 0 },
      { kind: 'follow' },
      { kind: 'share' },
      { kind: 'comment', viewer, text: cut(comment, 200) },
    ];
    const interaction = interactions.find((one) => one.kind === kind) ?? refuse('Loại tương tác thử không hợp lệ.');
    this.#count(roomId, session.id, interaction, this.#core.timers.now());
  }

  /** Writes what the last second has counted. */
  close(): void {
    // A room with a timer has counts that aren't saved yet, so this comes before the timers are
    // cleared.
    if (this.#timers.size > 0) this.#save({ patient: true });
    for (const timer of this.#timers.values()) this.#core.timers.clearTimer(timer);
    this.#timers.clear();
  }

  #count(roomId: string, sessionId: string, interaction: Interaction, at: number): void {
    // Total and timer come before the ledger and `onComment`, so a failure there costs neither the
    // count nor its saving.
    this.#counts.set(sessionId, counted(this.interactionsOf(sessionId), interaction));
    this.#touchRoom(roomId);

    // A like from viewer id `0` raises the session's total but is booked to nobody.
    if (interaction.kind === 'like' && interaction.viewer.userId !== '0') {
      this.#core.ledger.audience.addLikes(sessionId, { ...interaction.viewer, count: interaction.count, at });
    }
    if (interaction.kind === 'comment' && interaction.viewer.userId) {
      this.#parts.onComment(roomId, { userId: interaction.viewer.userId, text: interaction.text, at });
    }
  }

  #touchRoom(roomId: string): void {
    if (this.#timers.has(roomId)) return;
    const { timers, events } = this.#core;
    const tell = () => {
      // Goes first, so that the next interaction can arm a new timer; with the old entry left in
      // place the room would never be told again.
      this.#timers.delete(roomId);
      this.#save();
      events.emit('changed', { roomId });
    };
    this.#timers.set(roomId, timers.setTimer(tell, TELL_AFTER_MS));
  }

  /** The open votes go along, as with every write of the file. Whatever else holds the file, no gift waits for likes. */
  #save({ patient = false } = {}): void {
    // A failure stays in here, so `tell` still emits and `close` still clears its timers.
    try {
      this.#core.config.set('interactions', Object.fromEntries(this.#counts), { patient });
    } catch (error) {
      // The next save takes them along.
      this.#logFailure(error, this.#core.timers.now());
    }
  }
}

function counted(counts: Interactions, interaction: Interaction): Interactions {
  if (interaction.kind === 'like') return { ...counts, likes: likesAfter(counts.likes, interaction) };
  // `follow` becomes `follows`, so a new kind needs a field of its name plus an s.
  const key = `${interaction.kind}s` as const;
  return { ...counts, [key]: counts[key] + 1 };
}

function read(stored: unknown): Interactions {
  const { likes, follows, shares, comments } = isRecord(stored) ? stored : {};
  // An entry of { likes: 12, shares: -1 } is read as 12 likes and 0 for the rest.
  const count = (value: unknown) => wholeOr(value, { min: 0 }, 0);
  return { likes: count(likes), follows: count(follows), shares: count(shares), comments: count(comments) };
}
