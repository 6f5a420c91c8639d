import type { ActiveAllocation, LedgerGift } from '../../../common/live/ledger-records.ts';
import { countUpTo } from './in-order.ts';
import { ALWAYS, type Period } from './period.ts';
import type { SessionBoards } from './session-boards.ts';
import {
  CreditTally,
  GiftCountTally,
  ReceiptTally,
  ShareTally,
  SupporterTally,
  type Tally,
  TotalTally,
  ViewerTally,
} from './tallies.ts';

/** More than all boards that one redraw of panel and widgets asks for. */
const KEPT_TALLIES = 64;

/**
 * The boards of an open session, in memory: they are asked for several times a second on the process that also serves
 * keys and widgets. A tally is made when it is first asked for, and grows with every gift of its times from then on.
 */
export class LiveBoards implements SessionBoards {
  readonly #gifts: LedgerGift[] = [];
  readonly #open: () => Iterator<LedgerGift[]>;
  #stored: Iterator<LedgerGift[]>;
  #isRead = false;
  readonly #tallies = new Map<string, { tally: Tally; times: readonly Period[] }>();

  /** `open` begins to read the session's gifts in booking order, up to the last one booked when they end. */
  constructor(open: () => Iterator<LedgerGift[]>) {
    this.#open = open;
    this.#stored = open();
  }

  /** Reads some more of the stored gifts; answers whether all are in memory. The first board needs all of them. */
  read(): boolean {
    if (this.#isRead) return true;
    try {
      const next = this.#stored.next();
      if (next.done) this.#isRead = true;
      else this.#gifts.push(...next.value);
      return this.#isRead;
    } catch (error) {
      // Else the next call would take the failure for the end.
      this.#gifts.length = 0;
      this.#stored = this.#open();
      throw error;
    }
  }

  /** Takes over a gift that was just booked. */
  add(gift: LedgerGift): void {
    // Else the reading comes to it.
    if (!this.#isRead) return;
    this.#gifts.push(gift);
    for (const { tally, times } of this.#tallies.values()) if (isWithin(times, gift.at)) tally.add(gift);
  }

  /** Takes over a gift's new allocation. */
  reallocate(giftRef: number, allocation: ActiveAllocation | null): void {
    const index = countUpTo(this.#gifts, giftRef, ({ id }) => id) - 1;
    const gift = this.#gifts[index];
    if (gift?.id !== giftRef) return;
    this.#gifts[index] = { ...gift, allocation };
    for (const [key, { tally }] of this.#tallies) if (tally.ofCredits) this.#tallies.delete(key);
  }

  gifts(): readonly LedgerGift[] {
    while (!this.read());
    return this.#gifts;
  }

  shares(times: readonly Period[]) {
    return this.#tally(ShareTally, times).shares();
  }

  supporters(times: readonly Period[]) {
    return this.#tally(SupporterTally, times).supporters();
  }

  totals(times: readonly Period[]) {
    return this.#tally(TotalTally, times).totals();
  }

  viewers(times: readonly Period[], limit: number) {
    return this.#tally(ViewerTally, times).viewers(limit);
  }

  gifters(leastDiamonds: number) {
    return this.#tally(ViewerTally, [ALWAYS]).gifters(leastDiamonds);
  }

  giftCounts() {
    return this.#tally(GiftCountTally, [ALWAYS]).counts();
  }

  credits(times: readonly Period[]) {
    return this.#tally(CreditTally, times).credits();
  }

  /** One tally serves all rounds: a tournament asks for hundreds of them with every redraw. */
  receipts(time: Period) {
    return this.#tally(ReceiptTally, [ALWAYS]).receipts(time);
  }

  #tally<Kind extends Tally>(Kind: new () => Kind, times: readonly Period[]): Kind {
    const key = `${Kind.name} ${times.join(' ')}`;
    const known = this.#tallies.get(key)?.tally;
    const tally = known instanceof Kind ? known : this.#count(new Kind(), times);
    // Whichever was asked for last goes last.
    this.#tallies.delete(key);
    this.#tallies.set(key, { tally, times });
    const [oldest = key] = this.#tallies.keys();
    if (this.#tallies.size > KEPT_TALLIES) this.#tallies.delete(oldest);
    return tally;
  }

  #count<Kind extends Tally>(tally: Kind, times: readonly Period[]): Kind {
    for (const gift of this.gifts()) if (isWithin(times, gift.at)) tally.add(gift);
    return tally;
  }
}

function isWithin(times: readonly Period[], at: number): boolean {
  return times.some(([from, to]) => from <= at && at <= to);
}
