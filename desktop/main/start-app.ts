import { randomBytes } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText, setLocale, tr } from '../../common/i18n.ts';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { startServer } from '../../server/start-server.ts';
import type { Platform, Shell, StartOptions } from '../shell/shell.ts';
import { ConnectionContext } from './connection/connection-context.ts';
import { type ConnectionConfig, ConnectionFile, isLocal } from './connection/connection-file.ts';
import { Connections } from './connection/connections.ts';
import { ServerClient } from './connection/server-client.ts';
import { startLiveSide } from './live/live-side.ts';
import { answerCall, floatingOperations, named, type ServedWindow, studioOperations } from './operations.ts';
import { PreferenceStore } from './preferences.ts';
import { createRoomServices } from './rooms/room-services.ts';
import { seed } from './sample-library.ts';
import { standInShortcuts } from './stand-ins.ts';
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

/** What the start has built so far. */
interface App extends AppOptions {
  readonly mainWindow: MainWindow;
  served: readonly ServedWindow[];
  /** How to end what was started: the latest first. */
  readonly closes: (() => Promise<void>)[];
  /** Waits for a step of the start. Nothing follows it once the user has closed the app. */
  step<Result>(work: Promise<Result>): Promise<Result>;
}

class Stopped extends Error {}

/** Runs the app until it quits. A second launch of the same profile only brings the first one forward. */
export async function startApp(options: AppOptions): Promise<void> {
  const { platform, profileDir, file } = options;
  let isEnding = false;
  const app: App = {
    ...options,
    mainWindow: new MainWindow(),
    served: [],
    closes: [],
    async step(work) {
      const result = await work;
      if (isEnding) throw new Stopped();
      return result;
    },
  };
  await mkdir(profileDir, { recursive: true });
  const started = Promise.withResolvers<void>();
  const shell = await platform.start({
    profileDir,
    appName: APP_NAME,
    file,
    onCall: (from, name, args) => answerCall(app.served, from, name, args),
    onOtherLaunch: () => app.mainWindow.show(),
    onAllWindowsClosed: () => shell?.quit(),
    async onQuit() {
      isEnding = true;
      await started.promise;
      await Promise.all(app.closes.map((close) => close()));
    },
  });
  if (!shell) process.exit();

  let failure: unknown;
  await build(app, shell)
    .catch((error: unknown) => {
      failure = error;
    })
    .finally(started.resolve);
  if (failure === undefined || failure instanceof Stopped) return;
  console.error(failure);
  if (!isEnding) await platform.errorBox(APP_NAME, errorText(messageOf(failure)));
  shell.quit();
}

/** Builds the parts of the app and connects them, in the order in which they need each other. */
async function build(app: App, shell: Shell): Promise<void> {
  const { profileDir, platform, mainWindow, step } = app;
  const preferences = new PreferenceStore(profileDir);
  await step(preferences.read());
  const language = setLocale(preferences.current.language);

  const file = new ConnectionFile(profileDir, shell.secrets);
  const stored = await step(file.read());
  const { config, token } = isLocal(stored.config) ? await step(startLocalServer(app, stored)) : stored;
  const legacyAddress = stored.config.serverUrl ?? '';
  const connections = new Connections(new ConnectionContext({ profileDir, config, token, legacyAddress }), file);
  await step(connections.save().catch(() => {}));

  const bridge = (name: string) => shippedFile(`desktop/bridge/${name}.${platform.name}.js`);
  const window = await step(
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
  window.on('closed', () => {
    floatingWindow.close();
    shell.quit();
  });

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
    shortcuts: standInShortcuts,
  });
  app.closes.unshift(async () => shell.keys.unregisterAll());

  const live = await step(startLiveSide());
  app.closes.unshift(() => live.close().catch(report('Đóng sổ quà')));
  app.served = [
    { window: () => mainWindow.window, operations: new Map([...named(studio), ...named(live.operations, 'live.')]) },
    {
      window: () => floatingWindow.window,
      operations: new Map(named(floatingOperations(mainWindow, language), 'floating.')),
    },
  ];
  await step(window.load());
  await step(floatingWindow.apply(preferences.current));
}

/** A PC that works alone runs the company server for itself, with the sample sounds while it is empty. */
async function startLocalServer(
  app: App,
  stored: { config: ConnectionConfig; token: string },
): Promise<{ config: ConnectionConfig; token: string }> {
  const token = stored.token || randomBytes(32).toString('base64url');
  const dataDir = join(app.profileDir, 'local-server');
  // One launch a profile: a lock found in the folder is left over from a crash.
  const server = await startServer({ dataDir, token, soleOwner: true });
  app.closes.unshift(() => server.close().catch(report('Đóng máy chủ cục bộ')));
  await seed(new ServerClient({ serverUrl: server.url, token }));
  return { config: { ...stored.config, mode: 'local', serverUrl: server.url }, token };
}

function report(what: string): (error: unknown) => void {
  return (error) => console.error(`${what}:`, messageOf(error));
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
