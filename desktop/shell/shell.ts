/** What crosses the bridge between a page and the main process. Pushes carry no bytes. */
export type Value = null | boolean | number | string | Uint8Array | Value[] | { [key: string]: Value | undefined };

/** All that the main process asks of the desktop platform. An adapter's one export, usable at once. */
export interface Platform {
  /** Names the page-side scripts built for this adapter: `studio.chromium.js`. */
  readonly name: 'chromium' | 'electron';
  appDataDir(): string;
  documentsDir(): string;
  /** Works without any window, also before `start`. */
  errorBox(title: string, text: string): Promise<void>;
  /**
   * Null: another launch holds this profile and was told; end at once. Call it while the process's first module runs,
   * and don't hold that module up for the answer: Electron gets ready only after it.
   */
  start(options: StartOptions): Promise<Shell | null>;
}

export interface StartOptions {
  /** Made when it is missing. */
  profileDir: string;
  appName: string;
  /** All that pages load, by the path in their address; the adapter adds what it needs itself to the content policy. */
  file(path: string): ShippedPageFile | undefined;
  /** Calls from the top frames of the app's own windows; what it throws reaches the page as `error`. */
  onCall(from: Caller, name: string, args: Value[]): Promise<Value | undefined>;
  onOtherLaunch(): void;
  onAllWindowsClosed(): void;
  /** Quitting waits for it, 3 s at most. */
  onQuit(): Promise<void>;
}

export interface ShippedPageFile {
  type: string;
  bytes: Uint8Array;
  /** The content policy of a page. */
  policy?: string;
}

export interface Caller {
  window: ShellWindow;
  /** The address of the calling document at that moment. */
  address: string;
}

export interface Filter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

export interface WindowOptions {
  /** Path of the page, as `StartOptions.file` knows it. The page is loaded by `load`. */
  path: string;
  /** The bundled page side of the window's bridge, run before the page's own scripts. */
  bridge: string;
  title: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  /** A fixed size also rules out maximising and full screen. */
  resizable?: boolean;
  frame?: boolean;
  alwaysOnTop?: boolean;
  inTaskbar?: boolean;
  /** Whether it shows at once; else by `show` or `showInactive`. */
  show?: boolean;
  /** Every other permission is refused, but the choice of the output device goes with this one. */
  microphone?: boolean;
  /** Names the commands of a right-click in a text field, for a platform that has no such menu by itself. */
  editMenu?: { cut: string; copy: string; paste: string };
}

export interface Shell {
  openWindow(options: WindowOptions): Promise<ShellWindow>;
  readonly secrets: Secrets;
  readonly keys: Keys;
  /** Opens a folder in the file manager; answers its error text, empty when it opened. */
  showFolder(path: string): Promise<string>;
  copyText(text: string): Promise<void>;
  /** Whether the app starts when the user logs in. */
  setLoginItem(enabled: boolean): Promise<void>;
  /** Ends the process, after `onQuit` and with every window closed. */
  quit(): void;
}

/** Secrets protected by the operating system for the current user. */
export interface Secrets {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

/** Accelerators such as "Ctrl+Alt+0". */
export interface Keys {
  /** Whether they work while another program is in front. */
  readonly systemWide: boolean;
  /** False when the key is taken. */
  register(accelerator: string, fired: () => void): boolean;
  unregister(accelerator: string): void;
  isRegistered(accelerator: string): boolean;
  unregisterAll(): void;
}

export interface ShellWindow {
  /** The address that its top document keeps for life. */
  readonly address: string;
  readonly closed: boolean;
  readonly visible: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  readonly focused: boolean;
  /** Loads the window's page; ends when it has loaded. */
  load(): Promise<void>;
  /** Pushes to the page, in the order of the calls; lost when the page doesn't listen. */
  send(event: string, value: Value): void;
  /** Answers the end of the subscription. */
  on(event: 'focus' | 'blur' | 'closed', listener: () => void): () => void;
  /** The chosen paths; none when cancelled. */
  pickFiles(options: { title: string; filters: Filter[]; many: boolean }): Promise<string[]>;
  /** Null when cancelled. */
  pickFolder(options: { title: string }): Promise<string | null>;
  /**
   * Asks where, writes the bytes there and answers the path; null when cancelled. A chosen name without one of the
   * filters' extensions gets the first.
   */
  saveFile(
    options: { title: string; filters: Filter[]; defaultPath: string },
    bytes: Uint8Array,
  ): Promise<string | null>;
  show(): void;
  showInactive(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  setOpacity(opacity: number): void;
  close(): void;
}

/**
 * The page's end of the bridge. Each adapter has a module `page-port.ts` that exports `port` and `expose`; a window's
 * bridge script is built from that module and a `makeBridge(port)` of ours.
 */
export interface PagePort {
  call(name: string, args: unknown[]): Promise<Reply>;
  on(event: string, listener: (value: Value) => void): () => void;
  /** The path of each file; "" for one that was made in the page. */
  pathsOf(files: readonly File[]): Promise<string[]>;
}

export type Reply = { ok: true; value?: Value } | { ok: false; error: string };
