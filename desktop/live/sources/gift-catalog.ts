import { readFileSync } from 'node:fs';
import { connectionLost } from '../../../common/connection-lost.ts';
import { pictureAddress } from '../../../common/live/picture-hosts.ts';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { isCount } from '../ledger/checks.ts';
import { tiktokWebAddress, tiktokWebcastAddress } from '../outside-addresses.ts';

export interface OfficialGift {
  giftId: string;
  name: string;
  /** Price of one piece. */
  diamonds: number;
  imageUrl: string;
  /** Only where it differs from the name. */
  nameEn?: string;
}

/** TikTok's gifts of one region, cheapest first. */
export interface OfficialGiftList {
  gifts: OfficialGift[];
  /** The account whose room gave the region; empty for the platform's default list. */
  account: string;
  roomId: string | null;
  /** The language tag of the names. */
  locale: string | null;
  /** Milliseconds since the epoch. */
  fetchedAt: number;
}

/** After this time a list is worth fetching again. */
export const MAX_AGE_MS = 24 * 60 * 60 * 1000;

/** Gets the JSON behind an address. */
export type FetchJson = (address: string) => Promise<unknown>;

/** Asks TikTok for the gifts of an account's region, with their names in a language and in English. */
export async function fetchGiftList({
  account = '',
  lang = 'vi-VN',
  fetchJson = getJson,
  now = Date.now,
}: {
  account?: string;
  lang?: string;
  fetchJson?: FetchJson;
  now?: () => number;
} = {}): Promise<OfficialGiftList> {
  const roomId = await roomIdOf(account, { lang, fetchJson }).catch(() => null);
  const list = async (language: string) =>
    normalizeGiftList(
      await fetchJson(`${tiktokWebcastAddress()}/webcast/gift/list/?${query(language, { room_id: roomId ?? '0' })}`),
    );

  const gifts = await list(lang);
  if (gifts.length === 0) throw new Error('Danh sách quà TikTok trống.');
  if (!/^en\b/i.test(lang)) {
    const english = new Map((await list('en').catch(() => [])).map(({ giftId, name }) => [giftId, name]));
    for (const gift of gifts) {
      const nameEn = english.get(gift.giftId);
      if (nameEn && nameEn !== gift.name) gift.nameEn = nameEn;
    }
  }
  return { gifts, account: roomId ? account : '', roomId, locale: lang, fetchedAt: now() };
}

/** The room of an account, also while it is offline; null when TikTok knows none. */
export async function roomIdOf(
  account: string,
  { lang = 'vi-VN', fetchJson = getJson }: { lang?: string; fetchJson?: FetchJson } = {},
): Promise<string | null> {
  if (!account) return null;
  const about = query(lang, { sourceType: '54', uniqueId: account });
  const { user } = dataOf(await fetchJson(`${tiktokWebAddress()}/api-live/user/room/?${about}`));
  const roomId = isRecord(user) ? user.roomId : null;
  return typeof roomId === 'string' && /^\d{5,30}$/.test(roomId) ? roomId : null;
}

/** The usable gifts of one answer, cheapest first. */
export function normalizeGiftList(body: unknown): OfficialGift[] {
  const { gifts } = dataOf(body);
  if (!Array.isArray(gifts)) throw new Error('TikTok không trả danh sách quà.');
  const byId = new Map<string, OfficialGift>();
  for (const gift of gifts.flatMap(readGift)) if (!byId.has(gift.giftId)) byId.set(gift.giftId, gift);
  return [...byId.values()].sort((a, b) => a.diamonds - b.diamonds || a.name.localeCompare(b.name, 'en'));
}

function readGift(value: unknown): OfficialGift[] {
  if (!isRecord(value)) return [];
  const { id, name, diamond_count: diamonds, image, icon } = value;
  const imageUrl = pictureIn(image) ?? pictureIn(icon);
  if (!isCount(id) || id === 0 || typeof name !== 'string' || !name.trim() || !isCount(diamonds) || !imageUrl)
    return [];
  return [{ giftId: String(id), name: name.trim().slice(0, 120), diamonds, imageUrl }];
}

function pictureIn(image: unknown): string | null {
  const addresses = isRecord(image) && Array.isArray(image.url_list) ? image.url_list : [];
  return addresses.map(pictureAddress).find((address) => address !== null) ?? null;
}

/** The list kept in a file, without its damaged entries; null when there is none that can be read. */
export function readCache(file: string): OfficialGiftList | null {
  let cache: unknown;
  try {
    cache = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return null;
  }
  if (!isRecord(cache) || !Array.isArray(cache.gifts) || !isCount(cache.fetchedAt)) return null;
  const { gifts, account, roomId, locale, fetchedAt } = cache;
  return {
    gifts: gifts.flatMap(readCachedGift),
    account: typeof account === 'string' ? account : '',
    roomId: typeof roomId === 'string' ? roomId : null,
    locale: typeof locale === 'string' ? locale : null,
    fetchedAt,
  };
}

function readCachedGift(value: unknown): OfficialGift[] {
  if (!isRecord(value)) return [];
  const { giftId, name, diamonds, imageUrl, nameEn } = value;
  if (typeof giftId !== 'string' || typeof name !== 'string' || !isCount(diamonds)) return [];
  if (typeof imageUrl !== 'string' || !pictureAddress(imageUrl)) return [];
  const gift = { giftId, name, diamonds, imageUrl };
  return [typeof nameEn === 'string' && nameEn ? { ...gift, nameEn: nameEn.slice(0, 120) } : gift];
}

export async function writeCache(file: string, list: OfficialGiftList): Promise<void> {
  await replaceFile(file, JSON.stringify(list));
}

/** TikTok answers its public endpoints to browsers only. */
const BROWSER =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0 Safari/537.36';

async function getJson(address: string): Promise<unknown> {
  const response = await fetch(address, {
    headers: { 'User-Agent': BROWSER, Accept: 'application/json' },
    signal: AbortSignal.timeout(15_000),
  }).catch(connectionLost);
  if (!response.ok) throw new Error(`TikTok trả lỗi ${response.status}.`);
  // At times it answers with no body, or with a page: that holds no data, like any other answer without them.
  return response.json().catch((error: unknown) => (error instanceof SyntaxError ? null : connectionLost(error)));
}

function query(lang: string, more: Record<string, string>): string {
  return new URLSearchParams({
    aid: '1988',
    app_name: 'tiktok_web',
    device_platform: 'web_pc',
    app_language: lang,
    browser_language: lang,
    locale: lang,
    ...more,
  }).toString();
}

function dataOf(body: unknown): Record<string, unknown> {
  return isRecord(body) && isRecord(body.data) ? body.data : {};
}
