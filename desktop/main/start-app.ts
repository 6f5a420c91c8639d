/*
 * Starts the desktop app, connects its parts and makes sure that they are closed again. `startApp`
 * gets a shell from the platform, and `build` then sets up preferences, connection, windows,
 * shortcuts and the live side in the order of their needs. Awaited work in `build` goes through
 * `running.step`, which throws once the user has quit, so a closed app isn't built any further.
 * What needs an orderly end is registered with `running.closeAtEnd`, and quitting runs those
 * closes after the start has ended.
 */
import { randomBytes } from 'node:crypto';
import { glob, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '../../common/error-message.ts';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { errorText, setLocale, tr } from '../../common/texts/i18n.ts';
import { DamagedReports } from '../../server/reports/report-database.ts';
import { startServer } from '../../server/start-server.ts';
import { setAside } from '../live/set-aside.ts';
import type { Platform, Shell, StartOptions } from '../shell/shell.ts';
import { ConnectionContext } from './connection/connection-context.ts';
import { type ConnectionConfig, ConnectionFile, isLocal } from './connection/connection-file.ts';
import { Connections } from './connection/connections.ts';
import { ServerClient } from './connection/server-client.ts';
import { createGlobalShortcuts } from './keys/global-shortcuts.ts';
import { startLiveSide } from './live/live-side.ts';
import { answerCall, floatingOperations, named, type ServedWindow, studioOperations } from './operations.ts';
import { PreferenceStore } from './preferences.ts';
import { createRoomServices } from './rooms/room-services.ts';
import { Running } from './running.ts';
import { seed } from './sample-library.ts';
import { FloatingWindow } from './windows/floating-window.ts';
import { MainWindow } from './windows/main-window.ts';
import { FLOATING_PAGE, MAIN_PAGE } from './windows/page-files.ts';

const APP_NAME = 'Tolvrin';

export interface AppOptions {
  platform: Platform;
  profileDir: string;
  /** The files that pages load. */
  file: StartOptions['file'];
}

/** Runs the app until it quits. A second launch of the same profile only brings the first one forward. */
export async function startApp({ platform, profileDir, file }: AppOptions): Promise<void> {
  const running = new Running();
  const mainWindow = new MainWindow();
  // Shared with `onCall` below while still empty. `build` has to push into this very array, since
  // a new one would never reach the callback.
  const served: ServedWindow[] = [];
  // Declared outside the `try` because the callbacks and the `catch` read it. Null in the `catch`
  // means that the platform itself failed to start.
  let shell: Shell | null = null;
  try {
    shell = await platform.start({
      profileDir,
      appName: APP_NAME,
      file,
      onCall: (from, name, args) => answerCall(served, from, name, args),
      onOtherLaunch: () => mainWindow.show(),
      onAllWindowsClosed: () => shell?.quit(),
      // Quitting during the start waits for `startEnded`: the step under way finishes, `step`
      // throws, the `catch` returns quietly, and only then do the closes run.
      onQuit: () => running.end(),
    });
    if (!shell) process.exit();
    await build({ shell, platform, profileDir, running, mainWindow, served });
  } catch (error) {
    if (running.isEnding) return;
    console.error(error);
    await platform.errorBox(APP_NAME, errorText(errorMessage(error)));
    // Without a shell there is nothing to quit, so the process ends with a failure code.
    if (!shell) process.exit(1);
    shell.quit();
  } finally {
    // Needed after success and failure alike, because `end` waits for it before it closes
    // anything.
    running.startEnded();
  }
}

interface Parts extends Pick<AppOptions, 'platform' | 'profileDir'> {
  shell: Shell;
  running: Running;
  mainWindow: MainWindow;
  /** Whose calls are answered. */
  served: ServedWindow[];
}

/** Builds the parts of the app and connects them, in the order in which they need each other. */
async function build({ shell, platform, profileDir, running, mainWindow, served }: Parts): Promise<void> {
  const preferences = new PreferenceStore(profileDir);
  // Read before any window opens: the titles and menu texts below come from `tr`, which needs the
  // locale set first.
  await running.step(preferences.read());
  const language = setLocale(preferences.current.language);

  // Done before the parts below exist, so that it can't delete a file that they are still writing.
  await running.step(removeHalfWritten(join(profileDir, 'rooms')));
  const file = new ConnectionFile(profileDir, shell.secrets);
  const stored = await running.step(file.read());
  const { config, token, damagedReports } = isLocal(stored.config)
    ? await running.step(startLocalServer(profileDir, stored, running))
    : { ...stored, damagedReports: undefined };
  // Taken from what was stored, not from `config`: in local mode `config.serverUrl` is already the
  // address of the server just started.
  const legacyAddress = stored.config.serverUrl ?? '';
  const connections = new Connections(new ConnectionContext({ profileDir, config, token, legacyAddress }), file);
  // A failed save doesn't stop the start, as this launch has its config and token in memory.
  await running.step(connections.save().catch(() => {}));

  const bridge = (name: string) => shippedFile(`desktop/bridge/${name}.${platform.name}.js`);
  const window = await running.step(
    shell.openWindow({
      path: MAIN_PAGE,
      bridge: bridge('studio'),
      title: APP_NAME,
      width: 1040,
      height: 980,
      minWidth: 960,
      minHeight: 700,
      frame: false,
      show: true,
      microphone: true,
      editMenu: { cut: tr('Cắt'), copy: tr('Sao chép'), paste: tr('Dán') },
    }),
  );
  mainWindow.attach(window);
  const floatingWindow = new FloatingWindow(() =>
    shell.openWindow({
      path: FLOATING_PAGE,
      bridge: bridge('floating-controls'),
      title: tr('Điều khiển Tolvrin'),
      width: 340,
      height: 102,
      resizable: false,
      frame: false,
      alwaysOnTop: true,
      inTaskbar: false,
      show: false,
    }),
  );
  // The floating window has no taskbar entry and would stay behind, keeping `onAllWindowsClosed`
  // from coming.
  window.on('closed', () => {
    floatingWindow.close();
    shell.quit();
  });

  const shortcuts = createGlobalShortcuts({ keys: shell.keys, mainWindow });
  running.closeAtEnd('Phím tắt', () => shortcuts.close());
  for (const event of ['focus', 'blur'] as const) window.on(event, () => shortcuts.updateShortcutGate());

  const studio = studioOperations({
    ...createRoomServices({ connections, push: (state) => mainWindow.sendState(state) }),
    shell,
    profileDir,
    mainWindow,
    language,
    preferences,
    preferenceEffects: {
      setLoginItem: (enabled) => shell.setLoginItem(enabled),
      applyFloating: (wanted) => floatingWindow.apply(wanted),
    },
    shortcuts: shortcuts.operations,
  });

  const live = await running.step(
    startLiveSide({
      profileDir,
      documentsDir: platform.documentsDir(),
      shell,
      connections,
      language,
      damagedReports,
      send: (event) => mainWindow.send('live', event),
      saveFile: (options, bytes) => window.saveFile(options, bytes),
      pickFiles: (options) => window.pickFiles(options),
      pickFolder: (options) => window.pickFolder(options),
    }),
  );
  // Registered last, so its close begins first: live side, shortcuts, then the local server if
  // there is one. None waits for the one before it to finish.
  running.closeAtEnd('Đóng sổ quà', () => live.close());
  // Has to come before `window.load()`, since the page may call as soon as its scripts run. The
  // prefixes keep apart operations of the same name.
  served.push(
    { window: () => mainWindow.window, operations: new Map([...named(studio), ...named(live.operations, 'live.')]) },
    {
      window: () => floatingWindow.window,
      operations: new Map(named(floatingOperations(mainWindow, language), 'floating.')),
    },
  );
  await running.step(window.load());
  // Whoever started the app may have had Windows keep its first window hidden.
  if (!window.visible && !window.minimized) mainWindow.show();
  await running.step(floatingWindow.apply(preferences.current));
}

/** What a killed app was still writing: each as large as a sound, or a whole library's records. */
async function removeHalfWritten(folder: string): Promise<void> {
  for await (const name of glob('**/*.tmp', { cwd: folder })) {
    // The names found are relative to `folder`. One that can't be deleted is passed over and tried
    // again at the next start.
    await rm(join(folder, name), { force: true }).catch(() => {});
  }
}

/** A PC that works alone runs the company server for itself, with the sample sounds while it is empty. */
async function startLocalServer(
  profileDir: string,
  stored: { config: ConnectionConfig; token: string },
  running: Running,
): Promise<{ config: ConnectionConfig; token: string; damagedReports: string | undefined }> {
  const token = stored.token || randomBytes(32).toString('base64url');
  const dataDir = join(profileDir, 'local-server');
  // One launch a profile: a lock found in the folder is left over from a crash.
  const start = () => startServer({ dataDir, token, soleOwner: true });
  let damagedReports: string | undefined;
  // Only damaged reports are handled, and only once: the file is set aside before the second try,
  // and whatever that throws ends the start.
  const server = await start().catch((error: unknown) => {
    // They are a copy of what the gift ledger holds.
    if (!(error instanceof DamagedReports)) throw error;
    damagedReports = setAside(error.file);
    return start();
  });
  // Registered before the seeding, so that the server is closed even when that fails.
  running.closeAtEnd('Đóng máy chủ cục bộ', () => server.close());
  // Runs at every local start, but returns after one request unless the first room and the library
  // are still empty.
  await seed(new ServerClient({ serverUrl: server.url, token }));
  return { config: { ...stored.config, mode: 'local', serverUrl: server.url }, token, damagedReports };
}
