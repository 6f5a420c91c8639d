import { readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, parse } from 'node:path';
import { isGiftId } from '../../live/ids.ts';
import { replaceFile } from '../replace-file.ts';
import { type FetchImage, getImage, readImage } from './fetch-image.ts';
import { HEADERS, refuse } from './widget-files.ts';

const ICON_TYPES: ReadonlyMap<string, string> = new Map([
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
]);

const MAX_ICON_BYTES = 1024 * 1024;

/** A picture that couldn't be had isn't asked for with every further gift of a storm. */
const RETRY_AFTER_MS = 30_000;

/** A server that meets a room for the first time is told of hundreds of gifts. */
const COPIES_AT_ONCE = 6;

interface Wish {
  address: string;
  roomId: string;
}

export interface GiftIconsOptions {
  /** One file a gift, named by its id. Only this class writes there. */
  folder: string;
  /** Where TikTok keeps the picture of a gift that a room wants. */
  addressOf: (giftId: string, roomId: string) => string | null | undefined;
  now: () => number;
  fetchImage?: FetchImage | undefined;
  /** Hears of a new picture, for the room that wanted it. */
  onStored?: (roomId: string) => void;
}

/** The pictures of gifts, each copied once from TikTok: widgets never ask its servers. */
export class GiftIcons {
  readonly #options: GiftIconsOptions;
  /** Gift id → the name of its file. */
  readonly #files: Map<string, string>;
  readonly #copying = new Map<string, Promise<unknown>>();
  /** Gift id → the copy that waits for its turn. */
  readonly #waiting = new Map<string, Wish>();
  readonly #failedAt = new Map<string, number>();

  constructor(options: GiftIconsOptions) {
    this.#options = options;
    const extensions = [...ICON_TYPES.values()];
    const files = readdirSync(options.folder)
      .map((file) => ({ file, giftId: parse(file).name, rank: extensions.indexOf(parse(file).ext.slice(1)) }))
      .filter(({ giftId, rank }) => isGiftId(giftId) && rank >= 0)
      .sort((a, b) => b.rank - a.rank);
    this.#files = new Map(files.map(({ giftId, file }) => [giftId, file]));
  }

  /** The path of a gift's picture; null when there is none. */
  iconFile(giftId: string): string | null {
    const file = this.#files.get(giftId);
    return file === undefined ? null : join(this.#options.folder, file);
  }

  /** The same once a copy that is on its way has ended: a state may name a picture in the push that asks for it. */
  async awaitIcon(giftId: string): Promise<string | null> {
    const wish = this.#waiting.get(giftId);
    if (wish) this.#copy(giftId, wish);
    await this.#copying.get(giftId);
    return this.iconFile(giftId);
  }

  /** Its address for widget pages. */
  iconUrl(giftId: string): string | null {
    return this.#files.has(giftId) ? `icon/${giftId}` : null;
  }

  /** Whether a gift has no picture, none is on its way, and it may be asked for. */
  lacks(giftId: string): boolean {
    if (this.#files.has(giftId) || this.#copying.has(giftId) || this.#waiting.has(giftId)) return false;
    const failedAt = this.#failedAt.get(giftId) ?? Number.NEGATIVE_INFINITY;
    return isGiftId(giftId) && Math.abs(this.#options.now() - failedAt) >= RETRY_AFTER_MS;
  }

  /** Gets the picture of a gift that has none yet, in the background. */
  ensureIcon(giftId: string, roomId: string): void {
    const address = this.lacks(giftId) && this.#options.addressOf(giftId, roomId);
    if (!address) return;
    this.#waiting.set(giftId, { address, roomId });
    this.#copyWaiting();
  }

  ensureIcons(giftIds: readonly string[], roomId: string): void {
    for (const giftId of giftIds) this.ensureIcon(giftId, roomId);
  }

  /** Starts no further copy. */
  close(): void {
    this.#waiting.clear();
  }

  #copyWaiting(): void {
    for (const [giftId, wish] of this.#waiting) {
      if (this.#copying.size >= COPIES_AT_ONCE) return;
      this.#copy(giftId, wish);
    }
  }

  #copy(giftId: string, { address, roomId }: Wish): void {
    const { now, onStored } = this.#options;
    const copy = this.#store(giftId, address)
      .then(
        () => onStored?.(roomId),
        () => this.#failedAt.set(giftId, now()),
      )
      .finally(() => {
        this.#copying.delete(giftId);
        this.#copyWaiting();
      });
    this.#waiting.delete(giftId);
    this.#copying.set(giftId, copy);
  }

  async #store(giftId: string, address: string): Promise<void> {
    const { folder, fetchImage = getImage } = this.#options;
    const response = await fetchImage(address);
    const type = response.headers.get('Content-Type')?.split(';')[0]?.trim() ?? '';
    const extension = ICON_TYPES.get(type);
    const picture = await readImage(response, MAX_ICON_BYTES);
    if (!picture || !extension) throw new Error(`${response.status} ${type}`);
    const file = `${giftId}.${extension}`;
    await replaceFile(join(folder, file), picture);
    this.#files.set(giftId, file);
  }
}

/** Answers a widget page with the file of a gift's picture. */
export async function sendIcon(response: ServerResponse, path: string | null): Promise<void> {
  const bytes = path && (await readFile(path).catch(() => null));
  if (!bytes) return refuse(response, 404);
  const [type] = [...ICON_TYPES].find(([, extension]) => `.${extension}` === extname(path)) ?? [];
  response.writeHead(200, { ...HEADERS, 'Content-Type': type, 'Cache-Control': 'max-age=86400' }).end(bytes);
}
