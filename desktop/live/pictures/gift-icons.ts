import { readdirSync } from 'node:fs';
import { join, parse } from 'node:path';
import { replaceFile } from '../../../common/node/replace-file.ts';
import { isGiftId } from '../checks.ts';
import type { GiftTypes } from '../sources/gift-types.ts';
import { type FetchImage, getImage, readImage } from './fetch-image.ts';

const ICON_TYPES: ReadonlyMap<string, string> = new Map([
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/jpeg', 'jpg'],
  ['image/gif', 'gif'],
]);

const MAX_ICON_BYTES = 1024 * 1024;

/** A picture that couldn't be had isn't asked for with every further gift of a storm. */
const RETRY_AFTER_MS = 30_000;

export interface GiftIconsOptions {
  /** One file a gift, named by its id. Only this class writes there. */
  folder: string;
  giftTypes: GiftTypes;
  now: () => number;
  fetchImage?: FetchImage | undefined;
  /** Hears of a new picture, for the room that wanted it. */
  onStored: (roomId: string) => void;
}

/** The pictures of gifts, each copied once from TikTok: widgets never ask its servers. */
export class GiftIcons {
  readonly #options: GiftIconsOptions;
  /** Gift id → the name of its file. */
  readonly #files: Map<string, string>;
  readonly #fetching = new Set<string>();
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

  /** The path of a gift's picture; null when this PC has none. */
  iconFile(giftId: string): string | null {
    const file = this.#files.get(giftId);
    return file === undefined ? null : join(this.#options.folder, file);
  }

  /** Its address for widget pages. */
  iconUrl(giftId: string): string | null {
    return this.#files.has(giftId) ? `icon/${giftId}` : null;
  }

  /** Gets the picture of a gift that has none yet, in the background. */
  ensureIcon(giftId: string, roomId: string): void {
    if (!isGiftId(giftId) || this.#files.has(giftId) || this.#fetching.has(giftId)) return;
    const { giftTypes, now, onStored } = this.#options;
    if (now() - (this.#failedAt.get(giftId) ?? Number.NEGATIVE_INFINITY) < RETRY_AFTER_MS) return;
    const address = giftTypes.giftInfo(giftId)?.imageUrl;
    if (!address) return;
    this.#fetching.add(giftId);
    this.#store(giftId, address)
      .then(
        () => onStored(roomId),
        () => this.#failedAt.set(giftId, now()),
      )
      .finally(() => this.#fetching.delete(giftId));
  }

  ensureIcons(giftIds: readonly string[], roomId: string): void {
    for (const giftId of giftIds) this.ensureIcon(giftId, roomId);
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
