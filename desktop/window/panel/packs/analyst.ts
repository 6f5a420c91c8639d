import type { Analysis, Wanted } from './analysis.ts';

/** From the main window's page. */
const WORKER_URL = 'panel/packs/analyst.js';

export interface Question {
  id: number;
  picture: Blob;
  wanted: Wanted;
}

export type Answer = { id: number } & ({ analysis: Analysis } | { failure: string });

/** Looks at pictures in a thread of its own: on the window's, hundreds of frames would make the MC's keys sound late. */
export class Analyst {
  readonly #worker = new Worker(WORKER_URL);
  readonly #waiting = new Map<number, PromiseWithResolvers<Analysis>>();
  readonly #thumbs: ImageBitmap[] = [];
  #lastId = 0;
  #hasEnded = false;

  constructor() {
    this.#worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      const asker = this.#waiting.get(data.id);
      this.#waiting.delete(data.id);
      if ('failure' in data) return asker?.reject(new Error(data.failure));
      if (data.analysis.thumb) this.#thumbs.push(data.analysis.thumb);
      asker?.resolve(data.analysis);
    };
    this.#worker.onerror = () => this.#stop();
  }

  /** The preview lives until `end`. */
  analyse(picture: Blob, wanted: Wanted): Promise<Analysis> {
    if (this.#hasEnded) return Promise.reject(stopped());
    const asker = Promise.withResolvers<Analysis>();
    const id = ++this.#lastId;
    this.#waiting.set(id, asker);
    this.#worker.postMessage({ id, picture, wanted } satisfies Question);
    return asker.promise;
  }

  end(): void {
    this.#stop();
    for (const thumb of this.#thumbs) thumb.close();
  }

  /** What is under way ends with the thread. */
  #stop(): void {
    this.#hasEnded = true;
    this.#worker.terminate();
    for (const asker of this.#waiting.values()) asker.reject(stopped());
  }
}

function stopped(): Error {
  return new Error('Không xem trước được');
}
