/*
 * Keeps a session's boards in memory: `add` takes a gift into running sums or time-ordered
 * entries, and the other methods read the result off. The figures follow the same rules as the SQL
 * in `StoredBoards`, down to the order of texts and the choice of names, so a rule changed in one
 * place has to change in the other to keep them equal. Nothing takes a gift out again. Boards with
 * `ofCredits` set read the gift's allocation; the others ignore it.
 */
import type { LedgerGift, ViewerRankRow } from '../../../common/live/ledger-records.ts';
import { entryOf } from '../entry-of.ts';
import { countUpTo, insertByTime } from './in-order.ts';
import type { Period } from './period.ts';
import type { GiftCount, GiftTotals, ReceivedTimelineEntry, TimelineEntry } from './session-boards.ts';

/** A board that grows gift by gift. */
export interface Tally {
  /** Whether the board depends on whom the gifts are credited to. */
  readonly ofCredits: boolean;
  add(gift: LedgerGift): void;
}

export class ShareTally implements Tally {
  readonly ofCredits = true;
  readonly #sums = new Map<string, PreciseSum>();

  add({ units, pointsEach, allocation }: LedgerGift): void {
    const weights = sumOfWeights(allocation);
    for (const { dancerId, weight } of allocation?.parts ?? []) {
      // Three units of 10 points with weights 1 and 2 add 30 * 1 / 3 = 10 and 30 * 2 / 3 = 20.
      // Without parts the loop does not run, so a weight sum of 0 divides nothing.
      entryOf(this.#sums, dancerId, () => new PreciseSum()).add((units * pointsEach * weight) / weights);
    }
  }

  shares(): Map<string, number> {
    return new Map([...this.#sums].map(([dancerId, sum]) => [dancerId, sum.value]));
  }
}

export class SupporterTally implements Tally {
  readonly ofCredits = true;
  /**
   * Sets, because a viewer counts once for a Dancer however many gifts came, yet can count for
   * several Dancers.
   */
  readonly #senders = new Map<string, Set<string>>();

  add({ userId, allocation }: LedgerGift): void {
    for (const { dancerId } of allocation?.parts ?? []) {
      entryOf(this.#senders, dancerId, () => new Set<string>()).add(userId);
    }
  }

  supporters(): Map<string, number> {
    return new Map([...this.#senders].map(([dancerId, senders]) => [dancerId, senders.size]));
  }
}

export class TotalTally implements Tally {
  readonly ofCredits = true;
  readonly #totals: GiftTotals = {
    records: 0,
    units: 0,
    diamonds: 0,
    points: 0,
    pendingRecords: 0,
    pendingPoints: 0,
    uncountedRecords: 0,
    uncountedPoints: 0,
    first: null,
  };

  add({ at, units, diamondsEach, pointsEach, allocation }: LedgerGift): void {
    const totals = this.#totals;
    const points = units * pointsEach;
    totals.records += 1;
    totals.units += units;
    totals.diamonds += units * diamondsEach;
    totals.points += points;
    if (!allocation) {
      totals.pendingRecords += 1;
      totals.pendingPoints += points;
    } else if (allocation.parts.length === 0) {
      totals.uncountedRecords += 1;
      totals.uncountedPoints += points;
    }
    // The minimum keeps `first` right even when gifts are added out of time order; it is null only
    // before the first gift.
    totals.first = Math.min(totals.first ?? at, at);
  }

  totals(): GiftTotals {
    // A copy, since `add` goes on changing the object kept here.
    return { ...this.#totals };
  }
}

export class ViewerTally implements Tally {
  readonly ofCredits = false;
  readonly #rows = new Map<string, ViewerRankRow>();

  add({ userId, uniqueId, nickname, units, diamondsEach }: LedgerGift): void {
    const row = entryOf(this.#rows, userId, () => ({ userId, uniqueId, nickname, diamonds: 0, units: 0 }));
    row.uniqueId = greater(row.uniqueId, uniqueId);
    row.nickname = greater(row.nickname, nickname);
    row.diamonds += units * diamondsEach;
    row.units += units;
  }

  gifters(leastDiamonds: number): number {
    let gifters = 0;
    for (const { diamonds } of this.#rows.values()) if (diamonds >= leastDiamonds) gifters++;
    return gifters;
  }

  viewers(limit: number): ViewerRankRow[] {
    const best: ViewerRankRow[] = [];
    const keepBest = () => best.sort(byDiamonds).splice(limit);
    let least = 0;
    for (const row of this.#rows.values()) {
      // With a limit of 3, the sixth candidate triggers a sort that keeps three, and `least`
      // becomes the third one's diamonds. Rows below it can no longer get in. A row equal to it
      // still can, as the lower user id wins a tie, so the test must stay `<`.
      if (row.diamonds < least) continue;
      best.push(row);
      if (best.length < 2 * limit) continue;
      keepBest();
      least = best.at(-1)?.diamonds ?? 0;
    }
    keepBest();
    return best.map((row) => ({ ...row }));
  }
}

export class GiftCountTally implements Tally {
  readonly ofCredits = false;
  readonly #counts = new Map<string, GiftCount>();

  add({ giftId, giftName, units, diamondsEach, at }: LedgerGift): void {
    const count = entryOf(this.#counts, giftId, () => ({ name: giftName, units: 0, diamonds: 0, lastAt: at }));
    count.units += units;
    count.diamonds += units * diamondsEach;
    count.lastAt = Math.max(count.lastAt, at);
  }

  counts(): Map<string, GiftCount> {
    return new Map([...this.#counts].map(([giftId, count]) => [giftId, { ...count }]));
  }
}

export class CreditTally implements Tally {
  readonly ofCredits = true;
  readonly #entries: TimelineEntry[] = [];

  add({ at, units, diamondsEach, pointsEach, allocation }: LedgerGift): void {
    if (!allocation) return;
    const weights = sumOfWeights(allocation);
    for (const { dancerId, weight } of allocation.parts) {
      insertByTime(this.#entries, {
        at,
        dancerId,
        rule: allocation.rule,
        each: diamondsEach,
        units: (units * weight) / weights,
        points: (units * pointsEach * weight) / weights,
      });
    }
  }

  credits(): readonly TimelineEntry[] {
    // The array itself, not a copy: gifts added later appear in what the caller holds.
    return this.#entries;
  }
}

export class ReceiptTally implements Tally {
  readonly ofCredits = false;
  readonly #entries: ReceivedTimelineEntry[] = [];

  add({ at, units, pointsEach }: LedgerGift): void {
    insertByTime(this.#entries, { at, points: units * pointsEach });
  }

  receipts([from, to]: Period): ReceivedTimelineEntry[] {
    // Both ends belong to the period. With entries at 5, 10 and 15 and a period from 10 to 15, one
    // entry lies up to 9 and three up to 15, so `slice(1, 3)` returns the last two. This needs
    // whole-number times and entries in time order.
    const upTo = (time: number) => countUpTo(this.#entries, time, ({ at }) => at);
    return this.#entries.slice(upTo(from - 1), upTo(to));
  }
}

function byDiamonds(a: ViewerRankRow, b: ViewerRankRow): number {
  return b.diamonds - a.diamonds || byteOrder(a.userId, b.userId);
}

/**
 * The order in which the database compares texts: byte by byte in UTF-8. JavaScript's own differs from it for
 * characters beyond U+FFFF, emoji among them: it sorts their surrogates before U+E000.
 */
function byteOrder(a: string, b: string): number {
  // An emoji's first unit 0xD83D becomes 0x1D83D and so sorts after U+FF01, as it does in UTF-8.
  const rank = (unit: number) => (unit >= 0xd800 && unit < 0xe000 ? unit + 0x10000 : unit);
  const length = Math.min(a.length, b.length);
  for (let index = 0; index < length; index++) {
    const difference = rank(a.charCodeAt(index)) - rank(b.charCodeAt(index));
    if (difference !== 0) return difference;
  }
  return a.length - b.length;
}

function greater(a: string | null, b: string | null): string | null {
  // Null gives way to a name, as in SQL's `MAX`, which skips NULL.
  if (a === null || b === null) return a ?? b;
  return a === b || byteOrder(a, b) > 0 ? a : b;
}

function sumOfWeights(allocation: LedgerGift['allocation']): number {
  return allocation?.parts.reduce((sum, part) => sum + part.weight, 0) ?? 0;
}

/** Adds up 100,000 thirds without the drift that would show in the sixth decimal (Neumaier's summation). */
class PreciseSum {
  #sum = 0;
  #lost = 0;

  add(value: number): void {
    const sum = this.#sum + value;
    // The smaller operand is the one that loses digits, so the loss is worked out from the larger.
    // Adding 1 to 1e16 leaves `#sum` at 1e16 and puts 1 in `#lost`; adding -1e16 then gives 0 + 1
    // = 1.
    this.#lost += Math.abs(this.#sum) >= Math.abs(value) ? this.#sum - sum + value : value - sum + this.#sum;
    this.#sum = sum;
  }

  get value(): number {
    return this.#sum + this.#lost;
  }
}
