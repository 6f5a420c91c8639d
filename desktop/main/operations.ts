import type { FloatingAction, FloatingControls, Language, Studio, StudioLive } from '../../common/bridge.ts';
import { errorMessage } from '../../common/error-message.ts';
import { packageVersion } from '../../common/node/shipped-files.ts';
import type { StateMessage } from '../../common/state-message.ts';
import { tr } from '../../common/texts/i18n.ts';
import type { Shell, ShellWindow, Value } from '../shell/shell.ts';
import { connect, roomsLeftBehind } from './connection/connect.ts';
import { makeAvatar, pickPicture } from './pictures.ts';
import type { PreferenceEffects, PreferenceStore } from './preferences.ts';
import { assertSelectedRoomOpen } from './rooms/library-view.ts';
import type { RoomServices } from './rooms/room-services.ts';
import { measureFolder } from './storage-info.ts';
import type { MainWindow } from './windows/main-window.ts';

/** The main process's end of a page's contract: nothing that comes in is checked yet, what goes out is as promised. */
export type Serve<Contract> = {
  [Name in keyof Contract as Contract[Name] extends (...args: never) => Promise<unknown> ? Name : never]: (
    ...args: unknown[]
  ) => Contract[Name] extends (...args: never) => Promise<infer Result> ? Result | Promise<Result> : never;
};

export type ShortcutOperations = Pick<Serve<Studio>, 'setShortcuts' | 'setShortcutUIState'>;
/** Paths of files are found in the page itself, and what has two names there has one here. */
export type LiveOperations = Omit<Serve<StudioLive>, 'pathsOf' | 'exportCsv'>;

export interface OperationParts extends RoomServices {
  shell: Shell;
  profileDir: string;
  mainWindow: MainWindow;
  /** The language chosen at start. */
  language: Language;
  preferences: PreferenceStore;
  preferenceEffects: PreferenceEffects;
  shortcuts: ShortcutOperations;
}

/** These take the rooms that the window holds as their last argument, and leave them out of the answer. */
type StateOperations = Record<
  'getState' | 'discardRoomChanges' | 'connect',
  (argument: unknown, held: unknown) => Promise<StateMessage>
>;

/** Every operation of the main window's page but those of the live side. */
export function studioOperations(
  parts: OperationParts,
): Serve<Omit<Studio, 'live' | keyof StateOperations>> & StateOperations {
  const { connections, sync, edits, sharing, audio, unlocking, preferences, mainWindow, shell } = parts;
  return {
    getConfig: () => connections.summary(),
    getState: async (roomId, held) => mainWindow.stateMessage(await sync.state(roomId), held),
    api: (method, route, body) => edits.request(method, route, body),
    loadAsset: (assetId) => audio.loadAsset(assetId),
    cacheRoom: (roomId) => sync.cacheRoom(roomId),
    importFiles: (paths, category) => audio.importPaths(paths, category),
    pickFiles: (category, folder) => audio.pickFiles(openWindow(mainWindow), category, folder),
    shareAsset: (assetId) => sharing.shareAsset(assetId),
    publishRoom: (roomId) => sharing.publishRoom(roomId),
    discardRoomChanges: async (roomId, held) => mainWindow.stateMessage(await sharing.discardRoomChanges(roomId), held),
    upload: (category) => sharing.upload(openWindow(mainWindow), category),
    // The keys stay until the window has sent those of the new library: the emergency stop must never be missing.
    connect: async (server, held) => mainWindow.stateMessage(await connect(parts, server), held),
    roomsLeftBehind: (server) => roomsLeftBehind(parts, server),

    roomAccess: (roomId) => unlocking.info(roomId),
    unlockRoom: (roomId, password) => unlocking.open(roomId, password, { recovery: false }),
    recoverRoom: (roomId, code) => unlocking.open(roomId, code, { recovery: true }),
    lockRoom: (roomId) => unlocking.lock(roomId),
    setRoomPassword: (roomId, change) => unlocking.setPassword(roomId, change),

    ...parts.shortcuts,

    getVersion: () => packageVersion,
    getLanguage: () => parts.language,
    getPreferences: () => preferences.current,
    setPreferences: (patch) => preferences.change(patch, parts.preferenceEffects),
    async getStorageInfo() {
      const { directory, importsDirectory } = connections.current;
      return { directory, importsDirectory, ...(await measureFolder(directory)) };
    },
    async openStorageFolder(): Promise<true> {
      const failure = await shell.showFolder(connections.current.directory);
      if (failure) throw new Error(failure);
      return true;
    },
    async copyText(text): Promise<true> {
      if (typeof text !== 'string' || text.length < 1 || text.length > 8192) {
        throw new Error('Nội dung sao chép không hợp lệ.');
      }
      await shell.copyText(text);
      return true;
    },
    windowControl: (action) => mainWindow.control(action),
    async pickAvatar() {
      await assertSelectedRoomOpen(connections.current);
      const picture = await pickPicture((options) => openWindow(mainWindow).pickFiles(options), tr('Chọn ảnh Dancer'));
      return picture && makeAvatar(picture);
    },
  };
}

function openWindow({ window }: MainWindow): ShellWindow {
  if (!window) throw new Error('Cửa sổ chính đã đóng.');
  return window;
}

const APP_ACTIONS = ['pause-effects', 'toggle-music', 'toggle-duck', 'stop-all'];

export function floatingOperations(mainWindow: MainWindow, language: Language): Serve<FloatingControls> {
  return {
    language: () => language,
    action(name) {
      if (name === ('show-main' satisfies FloatingAction)) return mainWindow.show();
      if (typeof name !== 'string' || !APP_ACTIONS.includes(name)) throw new Error('Thao tác không hợp lệ.');
      if (!mainWindow.send('app-action', name)) throw new Error('Cửa sổ chính đã đóng.');
      return true;
    },
  };
}

/** As much of a window as tells whose page calls. */
type PageWindow = Pick<ShellWindow, 'address'>;

/** The operations of one window, under the names that its bridge calls. */
export interface ServedWindow {
  window: () => PageWindow | null;
  operations: ReadonlyMap<string, (...args: unknown[]) => unknown>;
}

/** Answers a call from the page that the operation belongs to, and from no other. */
export async function answerCall(
  windows: readonly ServedWindow[],
  { window, address }: { window: PageWindow; address: string },
  name: string,
  args: Value[],
): Promise<Value | undefined> {
  const served = windows.find(({ operations }) => operations.has(name));
  const operation = served?.operations.get(name);
  if (!served || !operation) throw new Error(`Chưa có thao tác ${name}.`);
  if (served.window() !== window || address !== window.address) throw new Error('Nguồn yêu cầu không hợp lệ.');
  try {
    // The contracts of common/bridge.ts hold plain records only.
    return (await operation(...args)) as Value | undefined;
  } catch (error) {
    // Only the message reaches the page.
    throw new Error(errorMessage(error), { cause: error });
  }
}

/** Names a group's operations as the bridge does: those of a group within the bridge begin with its name. */
export function named(operations: object, group = ''): [string, (...args: unknown[]) => unknown][] {
  return Object.entries(operations).map(([name, operation]) => [group + name, operation]);
}
