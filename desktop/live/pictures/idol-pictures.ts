import { type FetchImage, getImage, readImage } from '../../../common/node/widgets/fetch-image.ts';
import type { Avatars } from './avatars.ts';

const MAX_FETCHED_BYTES = 2 * 1024 * 1024;

/** Makes a small square PNG of a picture; null when the bytes are none. */
export type PictureToPng = (bytes: Uint8Array) => Promise<Uint8Array | null>;

export interface IdolPicturesOptions {
  avatars: Avatars;
  fetchImage?: FetchImage | undefined;
  /** Without it no picture is fetched. */
  pictureToPng?: PictureToPng | undefined;
  onStored: () => void;
}

/** The pictures of a live's guests, copied from TikTok: widgets never ask its servers. */
export class IdolPictures {
  readonly #options: IdolPicturesOptions;
  /** Member id → the address tried last. */
  readonly #tried = new Map<string, string>();

  constructor(options: IdolPicturesOptions) {
    this.#options = options;
  }

  /** Gets the picture behind an address once, in the background. */
  ensureIdolPicture(memberId: string, address: string): void {
    const { pictureToPng } = this.#options;
    if (!pictureToPng || this.#tried.get(memberId) === address) return;
    this.#tried.set(memberId, address);
    this.#store(memberId, address, pictureToPng).catch(() => {
      // Unlike a refusal, a failure of the network or the disk may be over when she is seen again.
      if (this.#tried.get(memberId) === address) this.#tried.delete(memberId);
    });
  }

  async #store(memberId: string, address: string, pictureToPng: PictureToPng): Promise<void> {
    const { avatars, fetchImage = getImage, onStored } = this.#options;
    const picture = await readImage(await fetchImage(address), MAX_FETCHED_BYTES);
    const png = picture && (await pictureToPng(picture));
    // She may have changed her picture meanwhile.
    if (!png || this.#tried.get(memberId) !== address) return;
    if (await avatars.saveIdolAvatar(memberId, png)) onStored();
  }
}
