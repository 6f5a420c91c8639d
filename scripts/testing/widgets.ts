import { EventEmitter } from 'node:events';
import { chromium, type Page } from 'playwright-core';
import type { LiveServiceEvents } from '../../desktop/live/config/live-core.ts';
import { OverlayServer } from '../../desktop/live/widgets/overlay-server.ts';
import { findChromium } from '../../desktop/shell/chromium/find-chromium.ts';

export interface WidgetPageOptions {
  size?: readonly [width: number, height: number];
  /** The page's clock stands here until it is moved on. Without it, time goes by itself. */
  now?: number;
  /** The SVG at an address beside the page; null: there is none. By default all are there. */
  picture?: (address: string) => string | null;
}

export const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="#f59"/></svg>';

/** The real widget server, which serves `served.state`, and a browser for its pages. */
export async function startWidgets(served: { state: object } = { state: {} }) {
  const live = Object.assign(new EventEmitter<LiveServiceEvents>(), {
    widgets: { overlayState: () => served.state },
    skins: { file: () => null },
    icons: { iconFile: () => null },
    avatars: { avatarInfo: () => null },
  });
  const server = new OverlayServer({ live, token: 'khoa' });
  await server.listen(0);
  const browser = await chromium.launch({ executablePath: findChromium() });
  const address = (query = '') => `${server.urlFor('phong')}?${query}`;

  async function newPage({ size: [width, height] = [500, 700], now, picture = () => PICTURE }: WidgetPageOptions) {
    const page = await browser.newPage({ viewport: { width, height } });
    await page.route(/\/phong\/(icon|avatar|skin)\//, (route) => {
      const body = picture(
        route
          .request()
          .url()
          .replace(/^.*\/phong\//, ''),
      );
      return route.fulfill(body === null ? { status: 404 } : { contentType: 'image/svg+xml', body });
    });
    if (now !== undefined) {
      // The clock runs until it is paused, which can take a while on a busy machine.
      await page.clock.install({ time: now - 60_000 });
      await page.clock.pauseAt(now);
    }
    return page;
  }

  return {
    address,
    newPage,
    /** Opens a widget that gets its states from `show` in place of the server, and shows the first. */
    async open(query: string, first: object, options: WidgetPageOptions = {}): Promise<Page> {
      const page = await newPage(options);
      await page.addInitScript(`window.EventSource = class extends EventTarget {
        constructor() {
          super();
          window.receive = (data) => this.dispatchEvent(new MessageEvent('state', { data }));
        }
        close() {}
      }`);
      await page.goto(address(query));
      await show(page, first);
      return page;
    },
    async close(): Promise<void> {
      await browser.close();
      await server.close();
    },
  };
}

/** Has a page draw a state, and waits for the frame that shows it. */
export async function show(page: Page, state: object): Promise<void> {
  await page.evaluate(`receive(${JSON.stringify(JSON.stringify(state))})`);
  await nextFrame(page);
}

/** Also while the page's clock stands still, and its animation frames with it. */
async function nextFrame(page: Page): Promise<void> {
  await page.evaluate(
    () =>
      new Promise((resolve) => {
        const observer = new ResizeObserver(() => resolve(observer.disconnect()));
        observer.observe(document.documentElement);
      }),
  );
}

/** The texts of what can be seen of these elements. */
export function texts(page: Page, selector: string): Promise<string[]> {
  return page.locator(`:is(${selector}):visible`).allTextContents();
}

export function count(page: Page, selector: string): Promise<number> {
  return page.locator(selector).count();
}
