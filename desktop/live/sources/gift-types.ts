import { errorMessage } from '../../../common/error-message.ts';
import type { GiftInfo, GiftListState, KnownGift } from '../../../common/live/live.ts';
import type { SeenGift } from '../ledger/audience.ts';
import type { GiftLedger } from '../ledger/gift-ledger.ts';
import {
  type FetchJson,
  fetchGiftList,
  MAX_AGE_MS,
  type OfficialGift,
  type OfficialGiftList,
  readCache,
  writeCache,
} from './gift-catalog.ts';

export interface GiftTypesOptions {
  /** Where TikTok's list is kept. */
  file: string;
  ledger: GiftLedger;
  now: () => number;
  fetchJson?: FetchJson | undefined;
  /** Hears of every new list. */
  onNewList: () => void;
}

interface ListWanted {
  /** The account whose region counts; empty: any. */
  account?: string;
  /** The language tag of the names. */
  lang?: string;
  force?: boolean;
}

/**
 * What is known of the types of gifts: names, prices and pictures, from TikTok's own list and from what lives have
 * shown. The list comes in the language of the app, while lives often carry English names.
 */
export class GiftTypes {
  readonly #options: GiftTypesOptions;
  #list: OfficialGiftList | null = null;
  #official: ReadonlyMap<string, OfficialGift> = new Map();
  #error: string | null = null;
  #refresh: Promise<void> | null = null;

  constructor(options: GiftTypesOptions) {
    this.#options = options;
    this.#take(readCache(options.file));
  }

  giftInfo(giftId: string): GiftInfo | null {
    return mergeGift(this.#options.ledger.audience.giftInfo(giftId), this.#official.get(giftId));
  }

  /** Every gift that this PC has seen, by name, and then those of `giftIds` that it hasn't. */
  knownGifts(giftIds: readonly string[]): KnownGift[] {
    const seen = this.#options.ledger.audience.giftCatalog();
    const seenIds = new Set(seen.map(({ giftId }) => giftId));
    const unseen = giftIds.filter((giftId) => !seenIds.has(giftId)).map((giftId) => ({ ...UNKNOWN, giftId }));
    return [...seen, ...unseen].map((gift) => {
      const official = this.#official.get(gift.giftId);
      return { ...gift, ...mergeGift(gift, official), official: official !== undefined };
    });
  }

  /** TikTok's own list, cheapest first. */
  giftList(): OfficialGift[] {
    return [...this.#official.values()];
  }

  giftListState(): GiftListState {
    return {
      count: this.#official.size,
      fetchedAt: this.#list?.fetchedAt ?? null,
      account: this.#list?.account ?? '',
      error: this.#error,
      loading: this.#refresh !== null,
    };
  }

  /** Asks TikTok for its list unless a fresh one is here. A failure keeps the old list and is told in the state. */
  async refreshGiftList({ account = '', lang = 'vi-VN', force = false }: ListWanted = {}): Promise<GiftListState> {
    if (force || !this.#isFresh(account, lang)) {
      this.#refresh ??= this.#fetch(account, lang).finally(() => {
        this.#refresh = null;
      });
      await this.#refresh;
    }
    return this.giftListState();
  }

  #isFresh(account: string, lang: string): boolean {
    const list = this.#list;
    if (!list || list.gifts.length === 0) return false;
    // Negative when the PC's clock was ahead at that time: the list would stay for as long as it was.
    const ageMs = Math.abs(this.#options.now() - list.fetchedAt);
    return ageMs < MAX_AGE_MS && (!account || list.account === account) && list.locale === lang;
  }

  async #fetch(account: string, lang: string): Promise<void> {
    const { file, now, fetchJson, onNewList } = this.#options;
    try {
      const list = await fetchGiftList({ account, lang, now, ...(fetchJson && { fetchJson }) });
      this.#take(list);
      this.#error = null;
      onNewList();
      await writeCache(file, list);
    } catch (error) {
      this.#error = errorMessage(error);
    }
  }

  #take(list: OfficialGiftList | null): void {
    this.#list = list;
    this.#official = new Map(list?.gifts.map((gift) => [gift.giftId, gift]));
  }
}

const UNKNOWN = { name: null, diamonds: null, imageUrl: null };

function mergeGift(seen: SeenGift | null, official: OfficialGift | undefined): GiftInfo | null {
  if (!official) return seen;
  const seenName = seen?.name && !/^Quà \d+$/.test(seen.name) ? seen.name : null;
  const name = official.name || seenName;
  const nameEn = official.nameEn ?? (seenName === name ? null : seenName);
  return {
    giftId: official.giftId,
    name,
    ...(nameEn && { nameEn }),
    diamonds: official.diamonds,
    imageUrl: seen?.imageUrl ?? official.imageUrl,
  };
}
