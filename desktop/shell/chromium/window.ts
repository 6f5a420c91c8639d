/*
 * Drives one browser window through two DevTools sessions and mirrors its state in fields. Bounds,
 * activation and closing go through the browser's session, scripts and reloads through the page's.
 * Orders set the fields at once, without waiting for an answer; reports from the side script later
 * correct them. `prepare` has to come before orders that change the window's state, because it
 * fetches the window id they send. `load` then waits for the first load event, a missing page or
 * the window's end.
 */
import { rename } from 'node:fs/promises';
import { basename, resolve } from 'node:path';
import { withExtension } from '../file-name.ts';
import { Listeners } from '../listeners.ts';
import type { Filter, ShellWindow, StartOptions, Value, WindowOptions } from '../shell.ts';
import type { ByteServer } from './byte-server.ts';
import type { DevTools, Session } from './devtools.ts';
import type { Downloads } from './downloads.ts';
import { filePaths, PageLink } from './page-link.ts';
import { addressOf, type PageOwner } from './pages.ts';
import { SideScript } from './side-script.ts';
import type { WindowKeys } from './window-keys.ts';
import type { FromSide } from './wire.ts';

type WindowEvent = 'focus' | 'blur' | 'closed';

/** What all windows of the app share. */
export interface WindowContext {
  devtools: DevTools;
  bytes: ByteServer;
  downloads: Downloads;
  keys: WindowKeys;
  /**
   * Walked when one window takes the focus, to take it from the others.
   */
  windows: ReadonlyMap<string, ChromiumWindow>;
  onCall: StartOptions['onCall'];
  /** Whether its windows can be seen. Those that can't report a focus that means nothing. */
  visible: boolean;
}

export class ChromiumWindow implements ShellWindow, PageOwner {
  readonly address: string;
  readonly microphone: boolean;
  closed = false;
  visible = true;
  minimized = false;
  maximized = false;
  focused = false;
  /**
   * Settled by `load`, so `opened` tells that a caller now waits for the page.
   */
  readonly #open = Promise.withResolvers<void>();
  readonly opened = this.#open.promise;
  /**
   * Settles once, by the first load, `pageMissing` or `ended`; whichever comes later has no
   * effect.
   */
  readonly #loaded = Promise.withResolvers<void>();
  readonly #listeners = new Listeners<WindowEvent>();
  readonly #context: WindowContext;
  readonly #browser: Session;
  readonly #page: Session;
  readonly #targetId: string;
  readonly #link: PageLink;
  readonly #side: SideScript;
  /**
   * Stays 0 until `prepare` has asked the browser.
   */
  #windowId = 0;

  constructor(context: WindowContext, target: { id: string; session: string }, options: WindowOptions) {
    const { devtools, bytes, onCall } = context;
    this.address = addressOf(options.path);
    this.microphone = options.microphone ?? false;
    this.#context = context;
    this.#browser = devtools.browser;
    this.#page = devtools.session(target.session);
    this.#targetId = target.id;
    this.#link = new PageLink(this.#page, target.id, bytes, (address, name, args) =>
      onCall({ window: this, address }, name, args),
    );
    this.#side = new SideScript(devtools, this.#page, target.id, (message) => this.#pageReported(message));
    this.#loaded.promise.catch(() => {}); // told to whoever calls `load`
    this.#page.on('Page.loadEventFired', () => {
      // Does nothing on later loads, such as the one after a crash, but the title has to be set
      // again for each new document.
      this.#loaded.resolve();
      // The title is the window's own, not the page's.
      this.#tell(this.#side.run(`document.title = ${JSON.stringify(options.title)}`));
      this.#tell(this.#readFocus());
    });
    // With its bridge, as at the first load.
    this.#page.on('Inspector.targetCrashed', () => this.#tell(this.#page.send('Page.reload')));
  }

  /** Readies a page that stands still before its first request, and lets it go on to that request. */
  async prepare(bridge: string, { width, height, show = true }: WindowOptions): Promise<void> {
    // Awaited alone, since the size orders below need the id.
    const { windowId } = await this.#browser.send('Browser.getWindowForTarget', { targetId: this.#targetId });
    this.#windowId = windowId;
    // No frame has a script world yet, so this only stores the keys; each world is told them when
    // it appears.
    this.#side.setKeys(this.#context.keys.hotkeys);
    // The order that lets the page go on is started last, after those that install the scripts, so
    // that its first document finds them.
    await Promise.all([
      this.#side.install(),
      this.#link.install(bridge),
      this.#context.visible
        ? this.#browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
        : // Windows that can't be seen still have the browser's bars.
          this.#browser.send('Browser.setContentsSize', { windowId, width, height }),
      this.#page.send('Runtime.runIfWaitingForDebugger'),
    ]);
    // Assumes the focus without waiting for the page's report, which changes nothing if it agrees.
    if (show) this.#setFocused(true);
    else this.hide();
  }

  load(): Promise<void> {
    this.#open.resolve();
    return this.#loaded.promise;
  }

  pageMissing(): void {
    this.#loaded.reject(new Error(`The page ${this.address} is missing.`));
  }

  send(event: string, value: Value): void {
    this.#link.push(event, value);
  }

  on(event: WindowEvent, listener: () => void): () => void {
    return this.#listeners.on(event, listener);
  }

  /**
   * A window that isn't minimised only gets its flag set, because `restore` then returns without
   * an order.
   */
  show(): void {
    this.visible = true;
    this.restore();
  }

  /** Chromium can't show a window without giving it the focus. */
  showInactive(): void {
    this.show();
  }

  /** Chromium hides no windows; a minimised one is out of the way too. */
  hide(): void {
    this.visible = false;
    this.minimize();
  }

  /**
   * The field changes first, so a page report that confirms it fires no second event.
   */
  focus(): void {
    this.#setFocused(true);
    this.#tell(this.#browser.send('Target.activateTarget', { targetId: this.#targetId }));
  }

  /**
   * Leaves `maximized` as it is, so that `restore` can go back to that state.
   */
  minimize(): void {
    this.minimized = true;
    this.#setFocused(false);
    this.#setState('minimized');
  }

  restore(): void {
    if (!this.minimized) return;
    this.minimized = false;
    this.#setState(this.maximized ? 'maximized' : 'normal');
  }

  maximize(): void {
    this.minimized = false;
    this.maximized = true;
    this.#setState('maximized');
  }

  unmaximize(): void {
    this.maximized = false;
    this.#setState('normal');
  }

  /** Chromium's windows are always opaque. */
  setOpacity(): void {}

  close(): void {
    this.#tell(this.#browser.send('Target.closeTarget', { targetId: this.#targetId }));
  }

  /** The browser's word that the window has gone. */
  ended(): void {
    this.closed = true;
    this.visible = false;
    this.focused = false;
    this.#loaded.reject(new Error('The window was closed while it loaded.'));
    this.#listeners.emit('closed');
  }

  async pickFiles({ filters, many }: { filters: Filter[]; many: boolean }): Promise<string[]> {
    // All filters merge into one list: ["wav", "mp3"] and ["txt"] give ".wav,.mp3,.txt".
    const accept = filters.flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join();
    // `JSON.stringify` turns the text into a quoted literal, so no character in it can end the
    // expression early.
    const files = await this.#side.run(`side.chooseFiles(${JSON.stringify(accept)}, '${many ? 'files' : 'file'}')`);
    // The answer is a handle to the files inside the page; their paths are looked up from it.
    return filePaths(this.#page, files.objectId);
  }

  /** The browser tells only of files: an empty folder counts as none. */
  async pickFolder(): Promise<string | null> {
    const { objectId } = await this.#side.run(`side.chooseFiles('', 'folder')`);
    // One file is enough, as the files share the chosen folder at the start of their relative
    // paths.
    const [file] = await filePaths(this.#page, objectId);
    if (!file) return null;
    const { result } = await this.#page.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: 'function () { return this[0].webkitRelativePath; }',
    });
    // "music/slow/a.wav" was chosen as the folder "music".
    const levels = String(result.value).split('/').length - 1;
    // Two slashes mean two steps up: "/home/me/music/slow/a.wav" gives "/home/me/music".
    return resolve(file, ...Array(levels).fill('..'));
  }

  async saveFile(
    { filters, defaultPath }: { filters: Filter[]; defaultPath: string },
    bytes: Uint8Array,
  ): Promise<string | null> {
    const server = this.#context.bytes;
    // The browser fetches the bytes as a download from the app's own server. Only the last part of
    // `defaultPath` goes along as the name.
    const { key } = server.hold([bytes], basename(defaultPath));
    try {
      const path = await this.#context.downloads.save(this.#page, `${server.address}/${key}`);
      if (path === null) return null;
      const named = withExtension(path, filters);
      // Renames only when `withExtension` has changed the path.
      if (named !== path) await rename(path, named);
      return named;
    } finally {
      // Runs after a save, a null path and a failure alike, so the bytes aren't held on.
      server.drop(key);
    }
  }

  async copyText(text: string): Promise<void> {
    // The browser copies only in a page that believes it has the focus.
    await this.#page.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    const { value } = await this.#side.run(`side.copyText(${JSON.stringify(text)})`);
    await this.#page.send('Emulation.setFocusEmulationEnabled', { enabled: false });
    if (!value) throw new Error('Không sao chép được vào bộ nhớ tạm.');
  }

  keysChanged(): void {
    this.#side.setKeys(this.#context.keys.hotkeys);
  }

  #pageReported(message: FromSide): void {
    // Only a key report has `key`; the other kind says what changed but not how, so the state is
    // read afresh.
    if ('key' in message) this.#context.keys.pressed(message.key);
    else if (message.changed === 'focus') this.#tell(this.#readFocus());
    else this.#tell(this.#readBounds());
  }

  async #readFocus(): Promise<void> {
    // Returning here keeps the focus that the app's own orders have set.
    if (!this.#context.visible) return;
    const { value } = await this.#side.run('document.hasFocus()');
    this.#setFocused(value);
  }

  async #readBounds(): Promise<void> {
    const { bounds } = await this.#browser.send('Browser.getWindowBounds', { windowId: this.#windowId });
    this.minimized = bounds.windowState === 'minimized';
    // `maximized` keeps its last value while the window is minimised, because the browser then
    // reports neither of the other states.
    if (this.minimized) return;
    this.maximized = bounds.windowState === 'maximized';
    // A window that isn't minimised can be seen, even if `hide` had put it away and the user
    // brought it back.
    this.visible = true;
  }

  #setFocused(focused: boolean): void {
    // Lets an event fire only on a real change, and ends the calls to the other windows.
    if (this.focused === focused) return;
    this.focused = focused;
    // The others lose the focus first, so their `blur` comes before this window's `focus`.
    if (focused) for (const other of this.#context.windows.values()) if (other !== this) other.#setFocused(false);
    this.#listeners.emit(focused ? 'focus' : 'blur');
  }

  #setState(windowState: 'normal' | 'minimized' | 'maximized'): void {
    this.#tell(this.#browser.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds: { windowState } }));
  }

  /** For orders whose failure can only mean that the window has gone. */
  #tell(order: Promise<unknown>): void {
    order.catch(() => {});
  }
}
