import { atOnce } from '../../../../common/at-once.ts';
import type { StudioLive } from '../../../../common/bridge.ts';
import type { Circle, Size } from '../../../../common/live/packs/manifest.ts';
import type { AvatarHole } from './avatar-hole.ts';
import { analyse, smallBitmap } from './bitmaps.ts';
import { fileName } from './frame-files.ts';
import type { PictureSource } from './given-pictures.ts';

/** Each holds one whole decoded picture. */
const WORKERS = 3;

export const NO_PATH = 'Không lấy được đường dẫn của tệp trên PC.';
export const NOT_CHECKED = 'Không kiểm tra được tệp này.';

export interface InspectedPicture<Info> {
  source: PictureSource;
  name: string;
  /** Empty for a file that lies nowhere on this PC. */
  path: string;
  /** What the main process says of it. */
  info: Info | undefined;
}

export interface Progress {
  status: string;
  done: number;
  total: number;
}

/** The work on a dialog's pictures before anything is written. Once it has ended, its steps raise. */
export class Preparation {
  readonly #live: Pick<StudioLive, 'pathsOf' | 'pickedPicture'>;
  readonly #onProgress: (progress: Progress) => void;
  readonly #life = new AbortController();
  readonly #thumbs: ImageBitmap[] = [];

  constructor(live: Pick<StudioLive, 'pathsOf' | 'pickedPicture'>, onProgress: (progress: Progress) => void) {
    this.#live = live;
    this.#onProgress = onProgress;
  }

  get hasEnded(): boolean {
    return this.#life.signal.aborted;
  }

  /** Closes every preview, also those that are still being made. */
  end(): void {
    this.#life.abort();
    for (const thumb of this.#thumbs.splice(0)) thumb.close();
  }

  /** Has the main process look at the pictures. `ask` answers a row for each path, in their order. */
  async inspect<Info>(
    sources: readonly PictureSource[],
    ask: (paths: string[]) => Promise<Info[]>,
  ): Promise<InspectedPicture<Info>[]> {
    const dropped = await this.#pathsOf(sources.filter((source) => typeof source !== 'string'));
    this.#life.signal.throwIfAborted();
    const pictures = sources.map((source) =>
      typeof source === 'string'
        ? { source, name: fileName(source), path: source }
        : { source, name: source.name, path: dropped.shift() ?? '' },
    );
    const paths = pictures.flatMap(({ path }) => path || []);
    const infos = paths.length > 0 ? await ask(paths) : [];
    return pictures.map((picture) => ({ ...picture, info: picture.path ? infos.shift() : undefined }));
  }

  /** Looks at a few pictures at a time, and counts them in the status. */
  each<Item, Result>(
    items: readonly Item[],
    status: (done: number, total: number) => string,
    look: (item: Item) => Promise<Result>,
  ): Promise<Result[]> {
    let done = 0;
    const report = () => {
      this.#life.signal.throwIfAborted();
      this.#onProgress({ status: status(done, items.length), done, total: items.length });
    };
    report();
    return atOnce(WORKERS, items, async (item) => {
      const result = await look(item);
      done += 1;
      report();
      return result;
    });
  }

  /** A frame's hole in the pixels of `size`: the main process goes by the file's header, which a decoder may not. */
  async findHole(
    source: PictureSource,
    size: Size,
    withThumb: boolean,
  ): Promise<AvatarHole & { thumb: ImageBitmap | null }> {
    const found = await analyse(await this.#read(source), withThumb);
    const [x, y, d] = scaleCircle(found.avatar, found.size, size);
    const avatar: Circle = [Math.round(x), Math.round(y), Math.round(d)];
    return { hole: found.hole, avatar, thumb: found.thumb && this.#keep(found.thumb) };
  }

  async thumb(source: PictureSource): Promise<ImageBitmap> {
    return this.#keep(await smallBitmap(await this.#read(source)));
  }

  async #pathsOf(files: readonly File[]): Promise<string[]> {
    const paths = await this.#live.pathsOf(files);
    if (paths.length === files.length) return paths;
    // The answer leaves out those without a path, and doesn't say which.
    return Promise.all(files.map(async (file) => (await this.#live.pathsOf([file]))[0] ?? ''));
  }

  /** A page may load no file by its path. */
  async #read(source: PictureSource): Promise<Blob> {
    return typeof source === 'string' ? new Blob([await this.#live.pickedPicture(source)]) : source;
  }

  #keep(thumb: ImageBitmap): ImageBitmap {
    if (this.hasEnded) thumb.close();
    else this.#thumbs.push(thumb);
    return thumb;
  }
}

export function scaleCircle([x, y, d]: Circle, from: Size, to: Size): Circle {
  const [sx, sy] = [to[0] / from[0], to[1] / from[1]];
  return [x * sx, y * sy, d * Math.min(sx, sy)];
}
