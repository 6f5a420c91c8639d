import type { Session } from './devtools.ts';

/** Files that the browser saves where the user says. */
export class Downloads {
  readonly #browser: Session;
  readonly #waiting = new Map<string, { resolve(path: string | null): void; guid?: string }>();

  constructor(browser: Session) {
    this.#browser = browser;
    browser.on('Browser.downloadWillBegin', ({ url, guid }) => {
      const waiting = this.#waiting.get(url);
      if (waiting) waiting.guid = guid;
    });
    browser.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
      if (state === 'inProgress') return;
      for (const [url, waiting] of this.#waiting) {
        if (waiting.guid !== guid) continue;
        this.#waiting.delete(url);
        waiting.resolve(state === 'completed' ? (filePath ?? null) : null);
      }
    });
  }

  async start(): Promise<void> {
    await this.#browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true });
  }

  /** Answers the path that the file at this address was saved under; null when the user cancelled. */
  save(page: Session, address: string): Promise<string | null> {
    return new Promise((resolve, reject) => {
      this.#waiting.set(address, { resolve });
      page.send('Page.navigate', { url: address }).catch(reject);
    });
  }
}
