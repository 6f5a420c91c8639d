import { EventEmitter } from 'node:events';
import { readFileSync } from 'node:fs';
import { runInNewContext } from 'node:vm';
import { testSecrets } from './pc.ts';

// Stands in for the module `electron`, whose program can't be had where this project is built. It plays what the adapter
// calls, and is as strict as the real one where that matters: nothing before the app is ready, only copies of plain data
// between page and main process, and no module but `electron` in a window's bridge. It draws no page.

/** What a test sees of the platform, and what the user answers. */
export const standIn = {
  /** Settles with the main window's globals once its page is loaded. */
  page: Promise.withResolvers<Record<string, unknown>>(),
  exited: Promise.withResolvers<void>(),
  windows: [] as BrowserWindow[],
  /** What the next file dialog answers. */
  picked: [] as string[],
  keys: new Set<string>(),
};

const ready = Promise.withResolvers<void>();
let isReady = false;
let servePage: (request: Request) => Response;
let answer: (event: object, ...args: unknown[]) => unknown;

/** Electron gets ready only after the main module has run. */
export function becomeReady(): void {
  isReady = true;
  ready.resolve();
}

function afterReady(what: string): void {
  if (!isReady) throw new Error(`${what} can't be used before the app is ready`);
}

/** `structuredClone` throws at functions, but turns an instance into a bare record without a word. */
function copy<Data>(data: Data): Data {
  const check = (value: unknown): void => {
    if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return;
    const prototype = Object.getPrototypeOf(value);
    const isPlain = Array.isArray(value) || prototype === null || Object.getPrototypeOf(prototype) === null;
    if (!isPlain) throw new Error(`A ${value.constructor.name} can't cross the bridge`);
    Object.values(value).forEach(check);
  };
  check(data);
  return structuredClone(data);
}

class App extends EventEmitter {
  #isQuitting = false;
  setName(): void {}
  setPath(): void {}
  getPath = () => process.env.KESTRUNE_PROFILE;
  requestSingleInstanceLock = () => true;
  whenReady = () => ready.promise;
  exit = () => standIn.exited.resolve();

  quit(): void {
    if (this.#isQuitting) return;
    this.#isQuitting = true;
    for (const window of standIn.windows) window.close();
    const event = new Event('will-quit', { cancelable: true });
    this.emit('will-quit', event);
    if (!event.defaultPrevented) this.exit();
  }
}

export const app = new App();

export class BrowserWindow extends EventEmitter {
  readonly #preload: string;
  readonly #renderer = new EventEmitter();
  readonly #contents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler() {},
    send: (channel: string, ...args: unknown[]) => this.#renderer.emit(channel, {}, ...copy(args)),
  });
  #isDestroyed = false;
  /** Windows may keep the first window hidden. */
  #isShown = false;

  constructor({ webPreferences }: { webPreferences: { preload: string } }) {
    super();
    afterReady('BrowserWindow');
    this.#preload = webPreferences.preload;
    standIn.windows.push(this);
    app.emit('browser-window-created', {}, this);
  }

  get webContents() {
    if (this.#isDestroyed) throw new TypeError('Object has been destroyed');
    return this.#contents;
  }

  isDestroyed = () => this.#isDestroyed;
  isFocused = () => true;
  isMinimized = () => false;
  isVisible = () => this.#isShown;
  focus(): void {}
  show(): void {
    this.#isShown = true;
  }

  /** Runs the window's bridge, in a world of its own. */
  async loadURL(url: string): Promise<void> {
    if (!servePage(new Request(url)).ok) throw new Error(`ERR_FAILED loading ${url}`);
    const globals: Record<string, unknown> = {};
    const caller = { sender: this.#contents, senderFrame: { url, parent: null } };
    const electron = {
      contextBridge: { exposeInMainWorld: (name: string, value: unknown) => Object.assign(globals, { [name]: value }) },
      ipcRenderer: Object.assign(this.#renderer, {
        invoke: async (_channel: string, ...args: unknown[]) => copy(await answer(caller, ...copy(args))),
      }),
    };
    const require = (name: string) => {
      if (name !== 'electron') throw new Error(`module not found: ${name}`);
      return electron;
    };
    runInNewContext(readFileSync(this.#preload, 'utf8'), { require, console, navigation: new EventTarget() });
    standIn.page.resolve(globals);
  }

  close(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.emit('closed');
  }
}

export const protocol = {
  registerSchemesAsPrivileged(): void {
    if (isReady) throw new Error('Schemes can be registered only before the app is ready');
  },
  handle(_scheme: string, serve: typeof servePage): void {
    afterReady('protocol');
    servePage = serve;
  },
};

export const ipcMain = {
  handle(_channel: string, handler: typeof answer): void {
    answer = handler;
  },
};

export const session = {
  get defaultSession() {
    afterReady('session');
    return { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} };
  },
};

export const screen = {
  getPrimaryDisplay() {
    afterReady('screen');
    return { workAreaSize: { width: 1366, height: 728 } };
  },
};

export const dialog = {
  showErrorBox: (_title: string, text: string) => standIn.page.reject(new Error(text)),
  showOpenDialog: async () => ({ filePaths: standIn.picked }),
};

export const safeStorage = {
  isEncryptionAvailable: () => isReady,
  encryptString: testSecrets.encrypt,
  decryptString: testSecrets.decrypt,
};

export const globalShortcut = {
  register: (accelerator: string) => standIn.keys.add(accelerator).has(accelerator),
  unregister: (accelerator: string) => standIn.keys.delete(accelerator),
  isRegistered: (accelerator: string) => standIn.keys.has(accelerator),
  unregisterAll: () => standIn.keys.clear(),
};

export const Menu = { setApplicationMenu() {} };
export const clipboard = {};
export const shell = {};
