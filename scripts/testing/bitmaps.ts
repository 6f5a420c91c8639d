import type { Page, Worker } from 'playwright-core';

/** A closed bitmap has no size. */
interface Bitmap {
  width: number;
}

/** In the page, and in its workers. */
declare const self: {
  Worker: new (
    url: string,
  ) => {
    addEventListener(
      type: 'message',
      listener: (event: { data: { analysis?: { thumb: Bitmap | null } } }) => void,
    ): void;
  };
  createImageBitmap(...args: unknown[]): Promise<Bitmap>;
  thumbs: Bitmap[];
  mostWhole: number;
};

/** Watches the bitmaps of the picture dialogs that are opened from now on. */
export async function countBitmaps(page: Page) {
  let latest: Worker | undefined;
  page.on('worker', (worker) => {
    latest = worker;
    // Its dialog may be closed at once.
    worker.evaluate(countWhole).catch(() => {});
  });
  await page.evaluate(collectThumbs);
  return {
    /** Waits until so many previews aren't closed. */
    untilOpen: (count: number) =>
      page.waitForFunction((wanted) => self.thumbs.filter(({ width }) => width > 0).length === wanted, count),
    /** How many decoded pictures the open dialog has held at one time, previews aside. */
    mostWhole: async () => (await latest?.evaluate(() => self.mostWhole)) ?? Number.NaN,
  };
}

function countWhole(): void {
  const create = self.createImageBitmap.bind(self);
  const whole: Bitmap[] = [];
  let decoding = 0;
  self.mostWhole = 0;
  self.createImageBitmap = async (...args) => {
    if (!(args[0] instanceof Blob)) return create(...args);
    decoding += 1;
    self.mostWhole = Math.max(self.mostWhole, decoding + whole.filter(({ width }) => width > 0).length);
    const bitmap = await create(...args).finally(() => decoding--);
    whole.push(bitmap);
    return bitmap;
  };
}

function collectThumbs(): void {
  self.thumbs = [];
  self.Worker = class extends self.Worker {
    constructor(url: string) {
      super(url);
      this.addEventListener('message', ({ data }) => data.analysis?.thumb && self.thumbs.push(data.analysis.thumb));
    }
  };
}
