/*
 * Runs one Electron window that shows a single page of the app. The constructor works out the
 * page's address, creates the BrowserWindow and hooks the events that hold the page to that
 * address; nothing is loaded before load() is called. Getters such as visible and commands such as
 * show() go through #open, so once the window is destroyed they answer false or do nothing. The
 * file and folder pickers share #pick, which remembers where the user last chose something, while
 * saveFile() asks and writes by itself.
 */
import { writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { BrowserWindow, dialog, Menu, type OpenDialogOptions, screen, type WebContents } from 'electron';
import { withExtension } from '../file-name.ts';
import type { Filter, ShellWindow, Value, WindowOptions } from '../shell.ts';

export const SCHEME = 'app';
const ORIGIN = `${SCHEME}://window`;

export class ElectronWindow implements ShellWindow {
  readonly address: string;
  /**
   * A record of what was asked for; this class itself neither grants nor refuses the permission.
   */
  readonly microphone: boolean;
  readonly contents: WebContents;
  readonly #window: BrowserWindow;
  /** Electron opens the downloads unless it is told where. */
  #lastFolder: string | undefined;

  constructor(options: WindowOptions) {
    // Electron takes `undefined` for false: a window would have no frame, or never show.
    const { resizable = true, frame = true, show = true, alwaysOnTop = false, minWidth = 0, minHeight = 0 } = options;
    const { editMenu } = options;
    // What lies outside the screen can't be reached, and Windows heeds the least size before its own taskbar.
    const room = screen.getPrimaryDisplay().workAreaSize;
    // The URL class normalises the path, so the result can be compared as text with the address of
    // a navigation: 'pages/main.html' becomes '/pages/main.html' under the origin.
    this.address = new URL(options.path, ORIGIN).href;
    this.microphone = options.microphone ?? false;
    // Sizes are cut to the work area: a width of 1200 where 1024 is free gives 1024. A missing
    // inTaskbar keeps the window in the taskbar, since it takes an explicit false to skip it.
    this.#window = new BrowserWindow({
      title: options.title,
      width: Math.min(options.width, room.width),
      height: Math.min(options.height, room.height),
      minWidth: Math.min(minWidth, room.width),
      minHeight: Math.min(minHeight, room.height),
      resizable,
      maximizable: resizable,
      fullscreenable: resizable,
      frame,
      alwaysOnTop,
      skipTaskbar: options.inTaskbar === false,
      show,
      webPreferences: {
        preload: options.bridge,
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        backgroundThrottling: false,
        autoplayPolicy: 'no-user-gesture-required',
        spellcheck: false, // it would underline the names of tracks and people
      },
    });
    this.contents = this.#window.webContents;
    this.contents.setWindowOpenHandler(() => ({ action: 'deny' }));
    // Electron doesn't raise this event for loadURL(), so load() passes; a page that reloads
    // itself keeps its address and passes too.
    this.contents.on('will-navigate', (event) => {
      if (event.url !== this.address) event.preventDefault();
    });
    // #open is read inside the callback, as the window may be destroyed before that runs.
    this.contents.on('render-process-gone', (_event, { reason }) => {
      // Not at once: the browser is still clearing away the old page.
      if (reason !== 'clean-exit') setImmediate(() => this.#open?.webContents.reload());
    });
    this.contents.on('context-menu', (_event, { isEditable, editFlags }) => {
      if (!isEditable || !editMenu) return;
      const { canCut, canCopy, canPaste } = editFlags;
      Menu.buildFromTemplate([
        { role: 'cut', label: editMenu.cut, enabled: canCut },
        { role: 'copy', label: editMenu.copy, enabled: canCopy },
        { role: 'paste', label: editMenu.paste, enabled: canPaste },
      ]).popup({ window: this.#window });
    });
    // The title is the window's own, not the page's.
    this.#window.on('page-title-updated', (event) => event.preventDefault());
  }

  /** Electron throws at whoever speaks to a destroyed window. */
  get #open(): BrowserWindow | undefined {
    return this.#window.isDestroyed() ? undefined : this.#window;
  }

  get closed(): boolean {
    return this.#window.isDestroyed();
  }

  get visible(): boolean {
    return this.#open?.isVisible() ?? false;
  }

  get minimized(): boolean {
    return this.#open?.isMinimized() ?? false;
  }

  get maximized(): boolean {
    return this.#open?.isMaximized() ?? false;
  }

  get focused(): boolean {
    return this.#open?.isFocused() ?? false;
  }

  load(): Promise<void> {
    return this.#window.loadURL(this.address);
  }

  send(event: string, value: Value): void {
    // The events share one channel, 'push', and the event's name goes along as an argument.
    this.#open?.webContents.send('push', event, value);
  }

  on(event: 'focus' | 'blur' | 'closed', listener: () => void): () => void {
    // Electron declares an overload for each single event.
    const window: NodeJS.EventEmitter = this.#window;
    window.on(event, listener);
    return () => window.off(event, listener);
  }

  async pickFiles({ title, filters, many }: { title: string; filters: Filter[]; many: boolean }): Promise<string[]> {
    const properties: OpenDialogOptions['properties'] = many ? ['openFile', 'multiSelections'] : ['openFile'];
    return this.#pick({ title, filters, properties });
  }

  async pickFolder({ title }: { title: string }): Promise<string | null> {
    // A cancelled dialog gives an empty list, which the default turns into null.
    const [folder = null] = await this.#pick({ title, properties: ['openDirectory'] });
    return folder;
  }

  async #pick(options: OpenDialogOptions): Promise<string[]> {
    const defaultPath = this.#lastFolder;
    const { filePaths } = await dialog.showOpenDialog(this.#window, {
      ...options,
      ...(defaultPath && { defaultPath }),
    });
    // Picking '/music/a.ogg' makes the next dialog start in '/music'; picking the folder
    // '/music/live' gives '/music' too, its parent. After a cancelled dialog the old folder stays.
    if (filePaths[0]) this.#lastFolder = dirname(filePaths[0]);
    return filePaths;
  }

  async saveFile(
    options: { title: string; filters: Filter[]; defaultPath: string },
    bytes: Uint8Array,
  ): Promise<string | null> {
    const { filePath } = await dialog.showSaveDialog(this.#window, options);
    if (!filePath) return null;
    // Has to come before the write, which goes to the name answered here: 'mix' with 'wav' as
    // first extension becomes 'mix.wav', but stays 'mix' when 'mix.wav' exists.
    const path = withExtension(filePath, options.filters);
    // A failed write rejects, so the caller gets a path just for bytes that were written.
    await writeFile(path, bytes);
    return path;
  }

  show(): void {
    this.#open?.show();
  }

  showInactive(): void {
    this.#open?.showInactive();
  }

  hide(): void {
    this.#open?.hide();
  }

  focus(): void {
    this.#open?.focus();
  }

  minimize(): void {
    this.#open?.minimize();
  }

  restore(): void {
    this.#open?.restore();
  }

  maximize(): void {
    this.#open?.maximize();
  }

  unmaximize(): void {
    this.#open?.unmaximize();
  }

  setOpacity(opacity: number): void {
    this.#open?.setOpacity(opacity);
  }

  close(): void {
    this.#open?.close();
  }
}
