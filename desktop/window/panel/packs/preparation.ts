import { atOnce } from '../../../../common/at-once.ts';
import type { StudioLive } from '../../../../common/bridge.ts';
import type { Circle, Size } from '../../../../common/live/packs/manifest.ts';
import type { Analysis, Wanted } from './analysis.ts';
import type { Analyst } from './analyst.ts';
import { fileName } from './frame-files.ts';
import type { PictureSource } from './given-pictures.ts';

/** Pictures under way at a time: each may be held whole, decoded. */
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
  readonly #analyst: Pick<Analyst, 'analyse' | 'end'>;
  readonly #onProgress: (progress: Progress) => void;
  readonly #life = new AbortController();

  constructor(
    live: Pick<StudioLive, 'pathsOf' | 'pickedPicture'>,
    analyst: Pick<Analyst, 'analyse' | 'end'>,
    onProgress: (progress: Progress) => void,
  ) {
    this.#live = live;
    this.#analyst = analyst;
    this.#onProgress = onProgress;
  }

  get hasEnded(): boolean {
    return this.#life.signal.aborted;
  }

  /** Closes every preview. */
  end(): void {
    this.#life.abort();
    this.#analyst.end();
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

  /** A frame's hole is given in the pixels of `size`: the main process goes by the file's header, which a decoder may not. */
  async look(source: PictureSource, size: Size, wanted: Wanted): Promise<Omit<Analysis, 'size'>> {
    // A page may load no file by its path.
    const picture = typeof source === 'string' ? new Blob([await this.#live.pickedPicture(source)]) : source;
    const { size: decoded, found, thumb } = await this.#analyst.analyse(picture, wanted);
    if (!found) return { found, thumb };
    const [x, y, d] = scaleCircle(found.avatar, decoded, size);
    return { found: { hole: found.hole, avatar: [Math.round(x), Math.round(y), Math.round(d)] }, thumb };
  }

  async #pathsOf(files: readonly File[]): Promise<string[]> {
    const paths = await this.#live.pathsOf(files);
    if (paths.length === files.length) return paths;
    // The answer leaves out those without a path, and doesn't say which.
    return Promise.all(files.map(async (file) => (await this.#live.pathsOf([file]))[0] ?? ''));
  }
}

export function scaleCircle([x, y, d]: Circle, from: Size, to: Size): Circle {
  const [sx, sy] = [to[0] / from[0], to[1] / from[1]];
  return [x * sx, y * sy, d * Math.min(sx, sy)];
}
