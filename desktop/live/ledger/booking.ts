import type { ActiveAllocation, Allocation, AllocationPart, LedgerGift } from '../../../common/live/ledger-records.ts';
import { refuseState } from './checks.ts';
import type { KeptBoards } from './kept-boards.ts';
import { readGift } from './ledger-gift.ts';
import type { LedgerStore } from './ledger-store.ts';
import { type NormalizedGift, normalizeGift } from './normalised-gift.ts';
import { allocate, checkParts, pointsOf } from './rules.ts';
import type { LedgerSessions } from './sessions.ts';

export type IngestResult =
  /** No usable gift, a message already booked, or a combo that hasn't grown. */
  | { outcome: 'invalid' | 'duplicate' | 'combo-repeat' }
  | { outcome: 'counted'; simulated: boolean; gift: LedgerGift; allocation: Allocation | null };

interface Combo {
  /** The highest running count since the combo last started. */
  counted: number;
  ended: boolean;
}

/** Books gift messages: each gift once, with the Dancers it counts for. */
export class LedgerBooking {
  readonly #store: LedgerStore;
  readonly #kept: KeptBoards;
  readonly #sessions: LedgerSessions;

  constructor(store: LedgerStore, kept: KeptBoards, sessions: LedgerSessions) {
    this.#store = store;
    this.#kept = kept;
    this.#sessions = sessions;
  }

  /** Books the data of a `WebcastGiftMessage` into an open session. */
  ingest(
    sessionId: string,
    raw: unknown,
    { receivedAt = this.#store.now() }: { receivedAt?: number | undefined } = {},
  ): IngestResult {
    const message = normalizeGift(raw);
    if (!message) return { outcome: 'invalid' };
    return this.#store.tx(() => {
      const session = this.#sessions.live(sessionId);
      const { rules, simulated } = session;
      const sameLive = this.#sessions.ofSameLive(session);
      if (sameLive.some((id) => this.#isBooked(id, message.msgId))) return { outcome: 'duplicate' };
      const { units, combo } = this.#countUnits(sameLive, message);
      const event = this.#store
        .sql('INSERT INTO raw_events (session_id, msg_id, received_at, payload, outcome) VALUES (?, ?, ?, ?, ?)')
        .run(sessionId, message.msgId, receivedAt, JSON.stringify(raw), units > 0 ? 'counted' : 'combo-repeat');
      if (combo) this.#keepCombo(sessionId, message.comboKey, combo);
      if (units === 0) return { outcome: 'combo-repeat' };

      this.#learnGift(message, receivedAt);
      this.#countReceiver(sessionId, message, units, receivedAt);
      const { userId, uniqueId, nickname, toUserId, giftId, giftName, diamondsEach } = message;
      const pointsEach = pointsOf(rules, giftId, diamondsEach);
      const sender = { userId, uniqueId, nickname };
      const booked = {
        sessionId,
        at: receivedAt,
        ...sender,
        toUserId,
        giftId,
        giftName,
        units,
        diamondsEach,
        pointsEach,
      };
      const id = this.#insertGift(event.lastInsertRowid, booked);
      const boundTo = this.boundDancer(sessionId, userId, receivedAt);
      const decided = allocate(rules, giftId, boundTo, toUserId);
      const allocation = decided && this.#insertAllocation(id, decided, 'system', null, receivedAt);
      const gift: LedgerGift = { id, ...booked, allocation };
      if (decided?.rule === 'gift-map' && rules.autoBind) {
        const owner = decided.parts[0]?.dancerId ?? null;
        if (owner !== boundTo) this.bind(sessionId, userId, owner, receivedAt, 'auto', receivedAt);
      }
      this.#store.afterCommit(() => this.#kept.add(gift));
      this.#store.announceGift({ sessionId, simulated, gift, allocation: decided });
      this.#store.announceChange(sessionId);
      return { outcome: 'counted', simulated, gift, allocation: decided };
    });
  }

  /** From now on the messages of booked gifts aren't kept: for a ledger in memory, which those of a long live would fill. */
  forgetMessages(): void {
    this.#store.db.exec(`CREATE TEMP TRIGGER forget_messages AFTER INSERT ON raw_events
      BEGIN UPDATE raw_events SET payload = '' WHERE id = new.id; END`);
  }

  gift(giftRef: number): LedgerGift {
    return readGift(this.#store, giftRef) ?? refuseState('Không tìm thấy bản ghi quà.');
  }

  activeAllocation(giftRef: number): ActiveAllocation | null {
    return readGift(this.#store, giftRef)?.allocation ?? null;
  }

  /** The parts of an allocation in the order in which they were written. */
  parts(allocationId: number): AllocationPart[] {
    return this.#store.all<AllocationPart>(
      'SELECT dancer_id AS dancerId, weight FROM allocation_parts WHERE allocation_id = ? ORDER BY rowid',
      allocationId,
    );
  }

  /** Within `tx`: replaces a gift's active allocation, which stays in the gift's history. Null leaves it pending. */
  writeAllocation(
    giftRef: number,
    allocation: Allocation | null,
    actor: string,
    reason: string | null,
    at: number,
  ): ActiveAllocation | null {
    this.#store
      .sql('UPDATE allocations SET superseded_at = ? WHERE gift_ref = ? AND superseded_at IS NULL')
      .run(at, giftRef);
    const written = allocation && this.#insertAllocation(giftRef, allocation, actor, reason, at);
    this.#store.afterCommit(() => this.#kept.reallocate(giftRef, written));
    return written;
  }

  /** The Dancer whom a viewer's gifts follow at a time: the newest binding that has started decides. */
  boundDancer(sessionId: string, userId: string, at: number): string | null {
    const binding = this.#store.one<{ dancerId: string | null }>(
      `SELECT dancer_id AS dancerId FROM viewer_bindings
       WHERE session_id = ? AND user_id = ? AND from_at <= ? ORDER BY id DESC LIMIT 1`,
      sessionId,
      userId,
      at,
    );
    return binding?.dancerId ?? null;
  }

  /** Within `tx`: binds a viewer to a Dancer, or to none, from a time on. */
  bind(sessionId: string, userId: string, dancerId: string | null, fromAt: number, actor: string, at: number): void {
    this.#store
      .sql(
        `INSERT INTO viewer_bindings (session_id, user_id, dancer_id, from_at, actor, created_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
      )
      .run(sessionId, userId, dancerId, fromAt, actor, at);
  }

  #insertAllocation(
    giftRef: number,
    allocation: Allocation,
    actor: string,
    reason: string | null,
    at: number,
  ): ActiveAllocation {
    const { rule } = allocation;
    const parts = checkParts(allocation.parts);
    const { lastInsertRowid } = this.#store
      .sql('INSERT INTO allocations (gift_ref, rule, actor, reason, created_at) VALUES (?, ?, ?, ?, ?)')
      .run(giftRef, rule, actor, reason, at);
    for (const { dancerId, weight } of parts) {
      this.#store.sql('INSERT INTO allocation_parts VALUES (?, ?, ?)').run(lastInsertRowid, dancerId, weight);
    }
    return { id: Number(lastInsertRowid), rule, actor, reason, createdAt: at, parts };
  }

  #isBooked(sessionId: string, msgId: string): boolean {
    return !!this.#store.one('SELECT 1 FROM raw_events WHERE session_id = ? AND msg_id = ?', sessionId, msgId);
  }

  /** `sameLive`: see `ofSameLive`. The newest session that knows the combo has all that was counted of it. */
  #countUnits(sameLive: readonly string[], message: NormalizedGift): { units: number; combo?: Combo } {
    if (!message.streakable) return { units: message.repeatCount };
    for (const sessionId of sameLive) {
      const combo = this.#combo(sessionId, message.comboKey);
      // Without a group the next combo has the same key: one of an earlier session may be over.
      if (combo || !message.groupId) return growCombo(message, combo);
    }
    return growCombo(message, undefined);
  }

  #combo(sessionId: string, comboKey: string): Combo | undefined {
    const row = this.#store.one<{ counted: number; ended: number }>(
      'SELECT counted, ended FROM combos WHERE session_id = ? AND combo_key = ?',
      sessionId,
      comboKey,
    );
    return row && { counted: row.counted, ended: row.ended === 1 };
  }

  #keepCombo(sessionId: string, comboKey: string, { counted, ended }: Combo): void {
    this.#store
      .sql(
        `INSERT INTO combos VALUES (?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET counted = excluded.counted, ended = excluded.ended`,
      )
      .run(sessionId, comboKey, counted, ended ? 1 : 0);
  }

  #learnGift({ giftId, giftName, diamondsEach, imageUrl }: NormalizedGift, at: number): void {
    this.#store
      .sql(
        `INSERT INTO gift_catalog VALUES (?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET name = COALESCE(excluded.name, name), diamonds = excluded.diamonds,
         image_url = COALESCE(excluded.image_url, image_url), seen_at = excluded.seen_at`,
      )
      .run(giftId, giftName, diamondsEach, imageUrl, at);
  }

  #countReceiver(
    sessionId: string,
    { toUserId, toNickname, diamondsEach }: NormalizedGift,
    units: number,
    at: number,
  ): void {
    if (toUserId === null) return;
    this.#store
      .sql(
        `INSERT INTO receivers VALUES (?, ?, ?, 1, ?, ?)
       ON CONFLICT DO UPDATE SET nickname = COALESCE(excluded.nickname, nickname), gifts = gifts + 1,
         diamonds = diamonds + excluded.diamonds, last_at = excluded.last_at`,
      )
      .run(sessionId, toUserId, toNickname, units * diamondsEach, at);
  }

  #insertGift(eventId: number | bigint, gift: Omit<LedgerGift, 'id' | 'allocation'>): number {
    const { lastInsertRowid } = this.#store
      .sql(
        `INSERT INTO gifts (session_id, raw_event_id, at, user_id, unique_id, nickname, to_user_id, gift_id, gift_name,
         units, diamonds_each, points_each)
       VALUES (:sessionId, :eventId, :at, :userId, :uniqueId, :nickname, :toUserId, :giftId, :giftName,
         :units, :diamondsEach, :pointsEach)`,
      )
      .runNamed({ eventId, ...gift });
    return Number(lastInsertRowid);
  }
}

/**
 * What a combo's running count adds, and the combo after it when it changes. A finished combo that TikTok names by a
 * group never starts again; without a group a new start does it, and its end sent again doesn't.
 */
function growCombo(
  { repeatCount, repeatEnd, groupId }: NormalizedGift,
  combo: Combo | undefined,
): { units: number; combo?: Combo } {
  if (combo?.ended && (groupId || (repeatEnd && repeatCount <= combo.counted))) return { units: 0 };
  const base = combo && !combo.ended ? combo.counted : 0;
  return {
    units: Math.max(0, repeatCount - base),
    combo: { counted: Math.max(base, repeatCount), ended: repeatEnd },
  };
}
