/*
 * Runs the app's windows as pages of a Chromium that is steered over its debugging protocol. The
 * constructor starts `#prepare`, and `openWindow` waits for it, queues an `Opening` and asks the
 * browser for a page. The page is then reported by an event, which `#pageAppeared` matches with
 * the queue. `#windows` is shared with the windows, the page server and the keys; an entry lives
 * from the page's appearance until `#pageGone` or `#browserEnded`. Quitting passes through `quit`,
 * whose flag silences the notice that the last window has closed.
 */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { endWork } from '../end-work.ts';
import type { Secrets, Shell, StartOptions, WindowOptions } from '../shell.ts';
import { ByteServer } from './byte-server.ts';
import type { Protocol } from './devtools.ts';
import { Downloads } from './downloads.ts';
import type { Chromium } from './launch.ts';
import { addressOf, ORIGIN, servePages } from './pages.ts';
import { ChromiumWindow, type WindowContext } from './window.ts';
import { WindowKeys } from './window-keys.ts';

/**
 * A window that was asked for but whose page hasn't appeared yet. `bridge` is the script's text,
 * read beforehand.
 */
interface Opening {
  options: WindowOptions;
  bridge: string;
  resolve(window: ChromiumWindow): void;
  reject(error: Error): void;
}

export class ChromiumShell implements Shell {
  readonly #chromium: Chromium;
  readonly #options: StartOptions;
  readonly secrets: Secrets;
  /**
   * The callback reads `#windows`, a field that is set up after this one, so it mustn't run while
   * `WindowKeys` is being constructed.
   */
  readonly keys = new WindowKeys(() => {
    for (const window of this.#windows.values()) window.keysChanged();
  });
  /** By the id of their page, which is also the id of its top frame. */
  readonly #windows = new Map<string, ChromiumWindow>();
  readonly #openings: Opening[] = [];
  readonly #context: WindowContext;
  readonly #ready: Promise<void>;
  #quitting = false;

  constructor(chromium: Chromium, options: StartOptions, secrets: Secrets) {
    this.secrets = secrets;
    this.#chromium = chromium;
    this.#options = options;
    this.#context = {
      devtools: chromium.devtools,
      bytes: new ByteServer(ORIGIN),
      downloads: new Downloads(chromium.devtools.browser),
      keys: this.keys,
      windows: this.#windows,
      onCall: options.onCall,
      visible: chromium.visible,
    };
    // If the start fails, the browser is closed first. Its own last words make the message, or
    // else the error's.
    this.#ready = this.#prepare().catch(async (error) => {
      await chromium.close();
      throw new Error(`Chromium không khởi động được: ${chromium.lastWords() || error.message}`);
    });
    // A rejection that nobody has awaited yet would count as unhandled, and Node ends the process
    // for that by default.
    this.#ready.catch(() => {}); // told to whoever opens a window
    void chromium.ended.then(() => this.#browserEnded());
    // With a listener, Node no longer exits by itself on these signals, which leaves time for an
    // orderly end.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
  }

  async openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const bridge = await readFile(options.bridge, 'utf8');
    await this.#ready;
    return new Promise((resolve, reject) => {
      // Queued before the browser is asked, as the page may be reported before that request is
      // answered; it would then find no opening and be closed.
      this.#openings.push({ options, bridge, resolve, reject });
      this.#chromium.openWindow(addressOf(options.path)).catch(reject);
    });
  }

  /** Opens a folder with the desktop's own program for it. */
  showFolder(path: string): Promise<string> {
    return new Promise((resolve) => {
      // Failure is told as text and success as an empty string; the promise doesn't reject. The
      // first of the two answers counts, so an error after three seconds goes unheard. `unref`
      // lets the process end while the timer still waits.
      execFile('xdg-open', [path], (error) => resolve(error ? `Không mở được thư mục: ${error.message}` : ''));
      // On some desktops the command lives as long as the window that it opened.
      setTimeout(resolve, 3000, '').unref();
    });
  }

  async copyText(text: string): Promise<void> {
    const windows = [...this.#windows.values()];
    // Without a focused window the one opened longest ago serves.
    const window = windows.find(({ focused }) => focused) ?? windows[0];
    if (!window) throw new Error('Không có cửa sổ nào để sao chép.');
    await window.copyText(text);
  }

  async setLoginItem(enabled: boolean): Promise<void> {
    if (enabled) throw new Error('Khởi động cùng máy chỉ có trên Windows.');
  }

  quit(): void {
    if (this.#quitting) return;
    // Set before the work ends: the windows that close from now on mustn't be reported as closed
    // by the user.
    this.#quitting = true;
    void this.#end();
  }

  async #end(): Promise<void> {
    // The app's own work ends while the browser is still there; only then is that closed, and the
    // process last.
    await endWork(this.#options.onQuit);
    await this.#chromium.close();
    process.exit();
  }

  async #prepare(): Promise<void> {
    const { bytes, downloads, devtools } = this.#context;
    const { browser } = devtools;
    // Both listeners come before `Target.setAutoAttach`, which may report pages at once.
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => this.#pageAppeared(sessionId, targetInfo));
    browser.on('Target.detachedFromTarget', ({ sessionId, targetId }) => this.#pageGone(sessionId, targetId));
    // Until the server listens, its origin holds port 0, so the pages can't be served before this.
    await bytes.listen();
    await Promise.all([
      downloads.start(),
      servePages(browser, this.#options.file, bytes, (frameId) => this.#windows.get(frameId)),
      browser.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
      // These are granted without a question, all others refused without one; pages without the microphone are excepted
      // by their headers. The last is for the server that carries bytes.
      browser.send('Browser.grantPermissions', {
        origin: ORIGIN,
        permissions: ['audioCapture', 'speakerSelection', 'loopbackNetwork'],
      }),
    ]);
  }

  #pageAppeared(session: string, target: Protocol.Target.TargetInfo): void {
    const index = this.#openings.findIndex(({ options }) => addressOf(options.path) === target.url);
    // The oldest opening with this address is taken, so two for the same path are met in their
    // order. The check for -1 is needed because `splice(-1, 1)` would take the last one.
    const [opening] = index < 0 ? [] : this.#openings.splice(index, 1);
    if (!opening) {
      // Opened by a page or by the user: the app has no windows but its own.
      this.#chromium.devtools.browser.send('Target.closeTarget', { targetId: target.targetId }).catch(() => {});
      return;
    }
    const window = new ChromiumWindow(this.#context, { id: target.targetId, session }, opening.options);
    // Entered before `prepare`, since the page server looks windows up here by their frame.
    this.#windows.set(target.targetId, window);
    window.prepare(opening.bridge, opening.options).then(() => opening.resolve(window), opening.reject);
  }

  #pageGone(session: string, targetId: string | undefined): void {
    this.#chromium.devtools.endSession(session);
    const window = this.#windows.get(targetId ?? '');
    // Pages that were turned away in `#pageAppeared` have no entry and stop here.
    if (!window || !targetId) return;
    this.#windows.delete(targetId);
    window.ended();
    if (this.#windows.size === 0 && !this.#quitting) this.#options.onAllWindowsClosed();
  }

  #browserEnded(): void {
    // Openings whose page can no longer appear would otherwise wait forever.
    for (const { reject } of this.#openings.splice(0)) reject(new Error('Chromium has ended.'));
    if (this.#windows.size === 0) return;
    for (const window of this.#windows.values()) window.ended();
    // Cleared, so that a late `#pageGone` finds nothing and can't report the closing a second
    // time.
    this.#windows.clear();
    if (!this.#quitting) this.#options.onAllWindowsClosed();
  }
}
