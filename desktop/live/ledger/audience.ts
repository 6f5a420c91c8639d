import type { ReceiverRow } from '../../../common/live/ledger-records.ts';
import { isLedgerId } from '../checks.ts';
import { refuseInput } from './checks.ts';
import type { LedgerStore } from './ledger-store.ts';

/** A guest of multi-guest lives, known across all sessions. */
export interface LedgerIdol {
  memberId: string;
  uniqueId: string | null;
  nickname: string | null;
  pictureUrl: string | null;
  /** When one of these last changed. */
  seenAt: number;
}

export interface LikerRow {
  userId: string;
  uniqueId: string | null;
  nickname: string | null;
  likes: number;
  lastAt: number;
}

/** A gift type seen in any live. */
export interface SeenGift {
  giftId: string;
  name: string | null;
  diamonds: number | null;
  imageUrl: string | null;
}

const IDOLS = `SELECT member_id AS memberId, unique_id AS uniqueId, nickname, picture_url AS pictureUrl, seen_at AS seenAt
  FROM idols`;

const GIFT_TYPES = 'SELECT gift_id AS giftId, name, diamonds, image_url AS imageUrl FROM gift_catalog';

/** What TikTok tells of people and gifts: the guests who receive gifts, the viewers who like, the types of gifts. */
export class LedgerAudience {
  readonly #store: LedgerStore;
  /** How far the raw messages were searched for a member id, and the latest that holds it. */
  readonly #searched = new Map<string, { upTo: number; found: number | null }>();

  constructor(store: LedgerStore) {
    this.#store = store;
  }

  /** Keeps the latest that TikTok tells of a guest; a text that is missing or blank keeps the known one. */
  saveIdol({
    memberId,
    at = this.#store.now(),
    ...told
  }: {
    memberId: string;
    uniqueId?: unknown;
    nickname?: unknown;
    pictureUrl?: unknown;
    at?: number | undefined;
  }):
    | { changed: false; idol: LedgerIdol }
    | { changed: true; idol: LedgerIdol; nameChanged: boolean; pictureChanged: boolean } {
    if (!isLedgerId(memberId)) refuseInput('Idol không hợp lệ.');
    const known = this.idol(memberId);
    const uniqueId = spokenText(told.uniqueId, 80) ?? known?.uniqueId ?? null;
    const nickname = spokenText(told.nickname, 120) ?? known?.nickname ?? null;
    const pictureUrl = spokenText(told.pictureUrl, 2000) ?? known?.pictureUrl ?? null;
    const pictureChanged = known?.pictureUrl !== pictureUrl;
    if (known?.uniqueId === uniqueId && known.nickname === nickname && !pictureChanged)
      return { changed: false, idol: known };
    // A name that is learnt only now makes nobody else of her.
    const isOther = (before: string | null, now: string | null) => before !== null && before !== now;
    const nameChanged = !known || isOther(known.uniqueId, uniqueId) || isOther(known.nickname, nickname);
    this.#store
      .sql('INSERT OR REPLACE INTO idols VALUES (?, ?, ?, ?, ?)')
      .run(memberId, uniqueId, nickname, pictureUrl, at);
    const idol = { memberId, uniqueId, nickname, pictureUrl, seenAt: at };
    return { changed: true, idol, nameChanged, pictureChanged };
  }

  idol(memberId: string): LedgerIdol | null {
    return this.#store.one<LedgerIdol>(`${IDOLS} WHERE member_id = ?`, memberId) ?? null;
  }

  /** The guests who have ever received a gift in a team's sessions. */
  idolsOf(teamId: string): LedgerIdol[] {
    return this.#store.all<LedgerIdol>(
      `${IDOLS} WHERE member_id IN (SELECT member_id FROM receivers JOIN sessions ON id = session_id WHERE team_id = ?)`,
      teamId,
    );
  }

  /** Whether any session has seen that guest receive a gift. */
  isReceiver(memberId: string): boolean {
    return this.#store.one('SELECT 1 FROM receivers WHERE member_id = ? LIMIT 1', memberId) !== undefined;
  }

  /** The guests who received gifts in a session, most diamonds first. */
  receivers(sessionId: string): ReceiverRow[] {
    return this.#store.all<ReceiverRow>(
      `SELECT member_id AS memberId, nickname, gifts, CAST(diamonds AS REAL) AS diamonds, last_at AS lastAt
       FROM receivers WHERE session_id = ? ORDER BY receivers.diamonds DESC, gifts DESC, member_id`,
      sessionId,
    );
  }

  /**
   * The latest raw gift message that holds a member id as a JSON text, whatever the session; null for an id that is not
   * all digits. After years the messages fill gigabytes, and reading them all would stop the app: only the newest are
   * searched, beyond them the latest gift that she received stands in for the rest.
   */
  rawMentioning(memberId: string): { payload: string; at: number } | null {
    if (!/^\d{1,30}$/.test(memberId)) return null;
    const newest = this.#store.one<{ id: number | null }>('SELECT MAX(id) AS id FROM raw_events')?.id ?? 0;
    const { upTo, found } = this.#searched.get(memberId) ?? { upTo: 0, found: this.#latestReceived(memberId) };
    const hit = this.#store.one<{ id: number }>(
      'SELECT id FROM raw_events WHERE id > ? AND payload LIKE ? ORDER BY id DESC LIMIT 1',
      Math.max(upTo, newest - SEARCHED_MESSAGES),
      `%"${memberId}"%`,
    );
    const latest = hit?.id ?? found;
    this.#searched.set(memberId, { upTo: newest, found: latest });
    const message = this.#store.one<{ payload: string; at: number }>(
      'SELECT payload, received_at AS at FROM raw_events WHERE id = ?',
      latest,
    );
    return message ?? null;
  }

  /** Adds the likes of one message to a viewer's; false for a user id that the ledger can't keep. */
  addLikes(
    sessionId: string,
    {
      userId,
      uniqueId,
      nickname,
      count = 1,
      at = this.#store.now(),
    }: { userId: unknown; uniqueId?: unknown; nickname?: unknown; count?: unknown; at?: number | undefined },
  ): boolean {
    if (!isLedgerId(userId)) return false;
    const likes = Math.min(Math.max(Math.round(Number(count) || 1), 1), 100_000);
    // Likes pour in and may be lost with the power: they don't wait for the disk, as every gift does.
    this.#store.db.exec('PRAGMA synchronous = NORMAL');
    try {
      this.#store
        .sql(
          `INSERT INTO likes VALUES (?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET likes = likes + excluded.likes, unique_id = COALESCE(excluded.unique_id, unique_id),
           nickname = COALESCE(excluded.nickname, nickname), last_at = excluded.last_at`,
        )
        .run(sessionId, userId, spokenText(uniqueId, 80), spokenText(nickname, 120), likes, at);
    } finally {
      this.#store.db.exec('PRAGMA synchronous = FULL');
    }
    return true;
  }

  /** The viewers with the most likes; at equal likes the one who reached them first. */
  likers(sessionId: string, { limit = 20 }: { limit?: number } = {}): LikerRow[] {
    return this.#store.all<LikerRow>(
      `SELECT user_id AS userId, unique_id AS uniqueId, nickname, likes, last_at AS lastAt
       FROM likes WHERE session_id = ? ORDER BY likes DESC, last_at, user_id LIMIT ?`,
      sessionId,
      limit,
    );
  }

  /** Every gift type seen in any live, by name. */
  giftCatalog(): SeenGift[] {
    return this.#store.all<SeenGift>(`${GIFT_TYPES} ORDER BY name`);
  }

  giftInfo(giftId: string): SeenGift | null {
    return this.#store.one<SeenGift>(`${GIFT_TYPES} WHERE gift_id = ?`, giftId) ?? null;
  }

  #latestReceived(memberId: string): number | null {
    const event = this.#store.one<{ id: number }>(
      `SELECT raw_events.id FROM receivers
       JOIN gifts ON gifts.session_id = receivers.session_id AND gifts.at = last_at AND to_user_id = member_id
       JOIN raw_events ON raw_events.id = raw_event_id
       WHERE member_id = ?1 AND payload LIKE '%"' || ?1 || '"%' ORDER BY last_at DESC LIMIT 1`,
      memberId,
    );
    return event?.id ?? null;
  }
}

/** Some 25 MB, read in 50 ms. */
const SEARCHED_MESSAGES = 5000;

/** The columns of `raw_events` in a copy of the ledger, `source`: of messages that nobody searches only that they came. */
export const KEPT_OF_MESSAGES = `id, session_id, msg_id, received_at,
  IIF(id > (SELECT MAX(id) FROM source.raw_events) - ${SEARCHED_MESSAGES}, payload, ''), outcome`;

/** A text that says something, without white space at its ends; null for anything else. */
function spokenText(value: unknown, maximum: number): string | null {
  return typeof value === 'string' ? value.trim().slice(0, maximum).toWellFormed() || null : null;
}
