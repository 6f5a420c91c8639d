import { mkdirSync } from 'node:fs';
import {
  app,
  clipboard,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  protocol,
  safeStorage,
  session,
  shell as system,
  type WebContents,
} from 'electron';
import { endWork } from '../end-work.ts';
import { replyOf } from '../reply.ts';
import type { Platform, StartOptions, Value } from '../shell.ts';
import { ElectronWindow, SCHEME } from './window.ts';

// Only possible before the app is ready. Page storage, modules and worklets need a standard, secure scheme.
protocol.registerSchemesAsPrivileged([
  { scheme: SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true } },
]);

const windows = new Map<WebContents, ElectronWindow>();

export const platform: Platform = {
  name: 'electron',
  appDataDir: () => app.getPath('appData'),
  documentsDir() {
    try {
      return app.getPath('documents');
    } catch {
      // It was moved to a drive or a server that is gone.
      return app.getPath('home');
    }
  },
  errorBox: async (title, text) => dialog.showErrorBox(title, text),

  async start(options) {
    app.setName(options.appName);
    mkdirSync(options.profileDir, { recursive: true });
    app.setPath('userData', options.profileDir);
    if (!app.requestSingleInstanceLock()) return null;
    app.on('second-instance', options.onOtherLaunch);
    app.on('window-all-closed', options.onAllWindowsClosed);
    quitInOrder(options.onQuit);
    Menu.setApplicationMenu(null);

    await app.whenReady();
    protocol.handle(SCHEME, (request) => pageFile(options, request.url));
    restrictPermissions();
    ipcMain.handle('call', (event, name: string, args: Value[]) =>
      replyOf(async () => {
        const window = windows.get(event.sender);
        const frame = event.senderFrame;
        if (!window || !frame || frame.parent) throw new Error('Nguồn yêu cầu không hợp lệ.');
        return options.onCall({ window, address: frame.url }, name, args);
      }),
    );

    return {
      async openWindow(windowOptions) {
        const window = new ElectronWindow(windowOptions);
        windows.set(window.contents, window);
        window.on('closed', () => windows.delete(window.contents));
        return window;
      },
      secrets: {
        available: () => safeStorage.isEncryptionAvailable(),
        encrypt: (text) => safeStorage.encryptString(text),
        decrypt: (bytes) => safeStorage.decryptString(Buffer.from(bytes)),
      },
      keys: {
        systemWide: true,
        register: (accelerator, fired) => globalShortcut.register(accelerator, fired),
        unregister: (accelerator) => globalShortcut.unregister(accelerator),
        isRegistered: (accelerator) => globalShortcut.isRegistered(accelerator),
        unregisterAll: () => globalShortcut.unregisterAll(),
      },
      showFolder: (path) => system.openPath(path),
      copyText: (text) => clipboard.writeText(text),
      setLoginItem: async (enabled) =>
        app.setLoginItemSettings({
          openAtLogin: enabled,
          // Unless it is packaged, the app is Electron's own program with our script as its argument. It quotes them
          // itself, whatever its manual says.
          args: process.defaultApp ? process.argv.slice(1) : [],
        }),
      quit: () => app.quit(),
    };
  },
};

function quitInOrder(onQuit: StartOptions['onQuit']): void {
  let ended: Promise<void> | undefined;
  const end = () => {
    ended ??= endWork(onQuit);
    return ended;
  };
  app.on('will-quit', (event) => {
    event.preventDefault();
    void end().then(() => app.exit());
  });
  // Windows logs the user off or shuts down: there is no `will-quit` then, and little time.
  app.on('browser-window-created', (_event, window) => window.on('session-end', end));
}

function pageFile({ file }: StartOptions, url: string): Response {
  const found = file(decodeURIComponent(new URL(url).pathname.slice(1)));
  if (!found) return Response.error();
  const headers = new Headers({ 'content-type': found.type });
  if (found.policy) headers.set('content-security-policy', found.policy);
  return new Response(Buffer.from(found.bytes), { headers });
}

/** The microphone and the choice of the speakers, for the windows that have them; nothing else. */
function restrictPermissions(): void {
  const allows = (contents: WebContents | null, permission: string, isMainFrame: boolean) => {
    const window = contents && windows.get(contents);
    if (!window || !isMainFrame || contents.getURL() !== window.address) return false;
    // Not a device: without it a page can't show what a server on this PC draws.
    if (permission === 'loopback-network') return true;
    return window.microphone && (permission === 'media' || permission === 'speaker-selection');
  };
  session.defaultSession.setPermissionRequestHandler((contents, permission, callback, details) => {
    const video = 'mediaTypes' in details && details.mediaTypes?.includes('video');
    callback(!video && allows(contents, permission, details.isMainFrame));
  });
  session.defaultSession.setPermissionCheckHandler(
    (contents, permission, _origin, details) =>
      details.mediaType !== 'video' && allows(contents, permission, details.isMainFrame),
  );
}
