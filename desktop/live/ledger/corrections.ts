import type { Allocation, LedgerGift } from '../../../common/live/ledger-records.ts';
import { isLedgerId } from '../checks.ts';
import type { LedgerBooking } from './booking.ts';
import { checkActor, checkReason, refuseInput } from './checks.ts';
import type { KeptBoards } from './kept-boards.ts';
import type { LedgerStore } from './ledger-store.ts';
import { checkParts, evenly, type LedgerRules, ownValue } from './rules.ts';
import type { Change, LedgerSessions } from './sessions.ts';

/** A change that the MC answers for: 1 to 500 characters say why. */
interface Correction extends Change {
  reason: string;
}

/**
 * What the MC changes after the booking. Corrections only move points: none announces a gift again. Whatever they
 * replace stays in the gift's history.
 */
export class LedgerCorrections {
  readonly #store: LedgerStore;
  readonly #kept: KeptBoards;
  readonly #sessions: LedgerSessions;
  readonly #booking: LedgerBooking;

  constructor(store: LedgerStore, kept: KeptBoards, sessions: LedgerSessions, booking: LedgerBooking) {
    this.#store = store;
    this.#kept = kept;
    this.#sessions = sessions;
    this.#booking = booking;
  }

  /** Gives a gift to Dancers (ids, or parts with weights); an empty list sends it back to the MC. */
  assignGift(giftRef: number, parts: unknown, { actor, reason, at = this.#store.now() }: Correction): void {
    checkActor(actor);
    const why = checkReason(reason);
    const checked = checkParts(parts);
    this.#store.tx(() => {
      const { sessionId, allocation: before } = this.#booking.gift(giftRef);
      this.#sessions.live(sessionId);
      const allocation: Allocation | null = checked.length > 0 ? { rule: 'manual', parts: checked } : null;
      this.#booking.writeAllocation(giftRef, allocation, actor, why, at);
      this.#store.audit(actor, 'gift.assign', giftRef, before, checked, at);
      this.#store.announceChange(sessionId);
    });
  }

  /**
   * Lets a viewer's gifts follow a Dancer, or nobody: from now on, or for the whole session, its booked gifts included.
   * Gives back how many gifts were rewritten.
   */
  bindViewer(
    sessionId: string,
    userId: string,
    dancerId: string | null,
    { scope = 'from-now', actor, at = this.#store.now() }: Change & { scope?: 'from-now' | 'session' },
  ): number {
    checkActor(actor);
    const isScope = scope === 'from-now' || scope === 'session';
    if (!isLedgerId(userId) || !(dancerId === null || isLedgerId(dancerId)) || !isScope) {
      refuseInput('Thông tin gắn người xem không hợp lệ.');
    }
    return this.#store.tx(() => {
      const { rules, startedAt } = this.#sessions.live(sessionId);
      this.#booking.bind(sessionId, userId, dancerId, scope === 'session' ? startedAt : at, actor, at);
      const gifts = scope === 'session' ? this.#undecidedGifts(sessionId).filter((gift) => gift.userId === userId) : [];
      const moved = gifts.filter((gift) => !isHeld(rules, gift));
      const allocation = dancerId === null ? null : evenly('viewer', [dancerId]);
      for (const { id } of moved) this.#booking.writeAllocation(id, allocation, actor, 'Gắn người xem cả phiên', at);
      const after = { dancerId, scope, reallocated: moved.length };
      this.#store.audit(actor, 'viewer.bind', `${sessionId}:${userId}`, undefined, after, at);
      this.#store.announceChange(sessionId);
      return moved.length;
    });
  }

  /** Books a bonus or a penalty, for a round of the session or for the session alone. */
  adjust(
    sessionId: string,
    {
      dancerId,
      points,
      roundId = null,
      actor,
      reason,
      at = this.#store.now(),
    }: Correction & { dancerId: string; points: number; roundId?: number | null },
  ): void {
    checkActor(actor);
    const why = checkReason(reason);
    if (!isLedgerId(dancerId) || !Number.isSafeInteger(points) || points === 0) {
      refuseInput('Điểm điều chỉnh không hợp lệ.');
    }
    this.#store.tx(() => {
      this.#sessions.live(sessionId);
      this.#sessions.window(sessionId, roundId);
      this.#store
        .sql(
          `INSERT INTO adjustments (session_id, round_id, dancer_id, points, actor, reason, at)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(sessionId, roundId, dancerId, points, actor, why, at);
      this.#store.audit(actor, 'score.adjust', sessionId, undefined, { dancerId, points, roundId, reason: why }, at);
      this.#store.announceChange(sessionId);
    });
  }

  /**
   * Moves the gifts of guests whom the rules now name to their Dancers; of the guest `corrected` her `earlierGifts` too.
   * Gives back how many moved.
   */
  applyReceivers(
    sessionId: string,
    { actor, at = this.#store.now(), corrected }: Change & { corrected?: string },
  ): number {
    checkActor(actor);
    return this.#store.tx(() => {
      const { receivers = {} } = this.#sessions.live(sessionId).rules;
      let moved = 0;
      const earlier = corrected === undefined ? [] : this.earlierGifts(sessionId, corrected);
      for (const { id, toUserId } of [...this.#undecidedGifts(sessionId), ...earlier]) {
        const dancerId = toUserId === null ? undefined : ownValue(receivers, toUserId);
        if (dancerId === undefined) continue;
        this.#booking.writeAllocation(id, evenly('receiver', [dancerId]), actor, 'Idol nhận quà', at);
        moved += 1;
      }
      if (moved > 0) {
        this.#store.audit(actor, 'gift.receivers', sessionId, undefined, { moved }, at);
        this.#store.announceChange(sessionId);
      }
      return moved;
    });
  }

  /**
   * The gifts of a guest that still count for the Dancer with whom she was paired before, and by nothing but that pairing.
   * Dancers may take turns at one account: only the last turn may have been a mistake.
   */
  earlierGifts(sessionId: string, memberId: string): LedgerGift[] {
    const { receivers = {} } = this.#sessions.live(sessionId).rules;
    const gifts = this.#kept
      .of(sessionId)
      .gifts()
      .filter((gift) => gift.toUserId === memberId && gift.allocation?.rule === 'receiver');
    const last = gifts.findLastIndex((gift) => dancerOf(gift) !== ownValue(receivers, memberId));
    const before = gifts.findLastIndex((gift, index) => index < last && dancerOf(gift) !== dancerOf(gifts[last]));
    return gifts.slice(before + 1, last + 1);
  }

  /**
   * Splits the gifts that wait for the MC evenly over Dancers, those of a round or of the whole session, which may have
   * ended; gifts held for the performers go on waiting. Gives back how many were split.
   */
  splitPending(
    sessionId: string,
    {
      dancerIds,
      roundId = null,
      actor,
      reason,
      at = this.#store.now(),
    }: Correction & { dancerIds: readonly string[]; roundId?: number | null },
  ): number {
    checkActor(actor);
    const why = checkReason(reason);
    const isList = Array.isArray(dancerIds) && dancerIds.length >= 1 && dancerIds.length <= 24;
    if (!isList || !dancerIds.every(isLedgerId) || new Set(dancerIds).size < dancerIds.length) {
      refuseInput('Danh sách Dancer chia quà không hợp lệ.');
    }
    return this.#store.tx(() => {
      const { rules } = this.#sessions.session(sessionId);
      const [from, to] = this.#sessions.window(sessionId, roundId);
      const gifts = this.#kept
        .of(sessionId)
        .gifts()
        .filter((gift) => !gift.allocation && from <= gift.at && gift.at <= to && !isHeld(rules, gift));
      for (const { id } of gifts) this.#booking.writeAllocation(id, evenly('split', dancerIds), actor, why, at);
      if (gifts.length > 0) {
        const after = { roundId, dancerIds, split: gifts.length, reason: why };
        this.#store.audit(actor, 'gift.split', sessionId, undefined, after, at);
        this.#store.afterCommit(() => this.#kept.forgetEnded(sessionId));
        this.#store.announceChange(sessionId);
      }
      return gifts.length;
    });
  }

  /** The gifts that wait for the MC, in the order in which they came. */
  pendingGifts(sessionId: string): LedgerGift[] {
    return this.#kept
      .of(sessionId)
      .gifts()
      .filter((gift) => !gift.allocation)
      .sort((a, b) => a.at - b.at);
  }

  /** The gifts that nothing stronger than a viewer's binding has credited. */
  #undecidedGifts(sessionId: string): LedgerGift[] {
    return this.#kept
      .of(sessionId)
      .gifts()
      .filter(({ allocation }) => !allocation || allocation.rule === 'viewer');
  }
}

function dancerOf(gift: LedgerGift | undefined): string | undefined {
  return gift?.allocation?.parts[0]?.dancerId;
}

function isHeld(rules: LedgerRules, gift: LedgerGift): boolean {
  return rules.heldGifts?.includes(gift.giftId) ?? false;
}
