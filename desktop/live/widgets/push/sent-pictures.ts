import { HttpError } from '../../../../common/http-error.ts';
import type { PictureUpload } from '../public-pictures.ts';

/** How long a picture waits after so many failures in a row. */
function pictureRetryMs(count: number): number {
  return Math.min(30_000 * 2 ** (count - 1), 600_000);
}

/** Which pictures of one room one server has, as far as this PC knows, and which are worth sending now. */
export class SentPictures {
  readonly #now: () => number;
  #sent = new Set<string>();
  /** The pictures of the room's latest state, by key. */
  #wanted: ReadonlyMap<string, PictureUpload> = new Map();
  readonly #inFlight = new Set<string>();
  /** `refusal`: the server's own words; null when it wasn't reached. */
  readonly #failed = new Map<string, { count: number; at: number; refusal: string | null }>();
  /** How many answers in a row lacked a picture that had been taken. */
  readonly #lost = new Map<string, number>();

  /** Until its first answer only the server knows what it has kept from the run before: all counts as sent. */
  #isGuess: boolean;

  constructor(now: () => number, { takesPictures }: { takesPictures: boolean }) {
    this.#now = now;
    this.#isGuess = takesPictures;
  }

  /** The keys that a state may name. */
  get sent(): ReadonlySet<string> {
    return this.#sent;
  }

  /** Why the server refuses pictures of the latest state, by key. */
  refusals(): ReadonlyMap<string, string> {
    const failed = [...this.#failed].filter(([key]) => this.#wanted.has(key));
    return new Map(failed.flatMap(([key, { refusal }]) => (refusal === null ? [] : [[key, refusal]])));
  }

  want(pictures: readonly PictureUpload[]): void {
    const before = this.#wanted;
    this.#wanted = new Map(pictures.map((picture) => [picture.key, picture]));
    // What was refused for want of a place may find one now.
    const isFreed = [...before.keys()].some((key) => !this.#wanted.has(key));
    if (isFreed) for (const failure of this.#failed.values()) if (failure.refusal !== null) failure.count = 1;
    if (this.#isGuess) this.#sent = new Set(this.#wanted.keys());
  }

  /** For a server that takes no pictures. */
  forget(): void {
    this.#isGuess = false;
    this.#sent.clear();
    this.want([]);
  }

  /** Takes in the answer to a state that named these pictures. */
  answered(named: Iterable<string>, missing: ReadonlySet<unknown>): void {
    const isFirst = this.#isGuess;
    this.#isGuess = false;
    for (const key of isFirst ? [] : named) {
      if (!missing.has(key)) {
        this.#lost.delete(key);
        continue;
      }
      const before = this.#lost.get(key) ?? 0;
      this.#lost.set(key, before + 1);
      // A server that keeps losing a picture would otherwise get it without end.
      if (before > 0) this.#postpone(key, before, null);
    }
    // The server drops what the state no longer names.
    this.#sent = new Set([...this.#sent].filter((key) => this.#wanted.has(key) && !missing.has(key)));
  }

  /** Sends what the server lacks, in order, each when it is still due at its turn. Answers whether anything arrived. */
  async upload(inTurn: (job: () => Promise<void>) => Promise<void>, send: SendPicture): Promise<boolean> {
    const pictures = [...this.#wanted.values()].filter(({ key }) => !this.#sent.has(key) && !this.#inFlight.has(key));
    for (const { key } of pictures) this.#inFlight.add(key);
    for (const picture of pictures) {
      if (this.#isDue(picture)) await inTurn(() => this.#attempt(picture, send));
      this.#inFlight.delete(picture.key);
    }
    return pictures.some(({ key }) => this.#sent.has(key));
  }

  async #attempt(picture: PictureUpload, send: SendPicture): Promise<void> {
    const { key } = picture;
    if (!this.#isDue(picture)) return;
    try {
      if (!(await send(picture))) return;
      this.#failed.delete(key);
      this.#sent.add(key);
    } catch (error) {
      const refusal = error instanceof HttpError ? error.message : null;
      this.#postpone(key, (this.#failed.get(key)?.count ?? 0) + 1, refusal);
    }
  }

  #isDue({ key, after }: PictureUpload): boolean {
    const failed = this.#failed.get(key);
    if (!this.#wanted.has(key) || (failed && Math.abs(this.#now() - failed.at) < pictureRetryMs(failed.count)))
      return false;
    return after === null || after.some((frame) => this.#sent.has(frame));
  }

  #postpone(key: string, count: number, refusal: string | null): void {
    this.#failed.set(key, { count, at: this.#now(), refusal });
  }
}

/** Answers whether the server took it; false is no failure of the picture. */
type SendPicture = (picture: PictureUpload) => Promise<boolean>;
