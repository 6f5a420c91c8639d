/*
 * Turns what the page calls on `window.studio` into named operations of the main process, and
 * passes that process's events to the page's listeners. Most methods only forward their arguments
 * through one shared `call`, which rejects with the main process's message. Operations that answer
 * a state, and the state events, go through one HeldRooms instead, which fills in rooms that a
 * message names only by number. File objects are turned into paths before anything about them is
 * sent.
 */
import type { ImportResult, Studio, StudioLive } from '../../common/bridge.ts';
import type { AssetCategory } from '../../common/room/library.ts';
import type { PagePort } from '../shell/shell.ts';
import { type Call, createCaller, subscribe } from './caller.ts';
import { HeldRooms } from './held-rooms.ts';

/**
 * The refusal in `importFiles` spells this number out in its text, so the two have to change
 * together.
 */
const MAX_IMPORT_FILES = 500;

/** The main window's `window.studio`. */
export function makeBridge(port: PagePort): { studio: Studio } {
  const call = createCaller(port);
  // One instance serves the asked states and the state events alike. Each ask sends the numbers of
  // the rooms held here, and each answer or event replaces them; with two instances, one would
  // count on rooms that only the other has seen.
  const states = new HeldRooms(call);
  return {
    studio: {
      getConfig: () => call('getConfig'),
      getState: (roomId) => states.ask('getState', roomId),
      api: (method, route, body) => call('api', method, route, body),
      loadAsset: (assetId) => call('loadAsset', assetId),
      cacheRoom: (roomId) => call('cacheRoom', roomId),
      importFiles: (files, category) => importFiles(port, call, files, category),
      // A caller that leaves `folder` out sends false, not undefined.
      pickFiles: (category, folder = false) => call('pickFiles', category, folder),
      shareAsset: (assetId) => call('shareAsset', assetId),
      publishRoom: (roomId) => call('publishRoom', roomId),
      discardRoomChanges: (roomId) => states.ask('discardRoomChanges', roomId),
      upload: (category) => call('upload', category),
      connect: (server) => states.ask('connect', server),
      roomsLeftBehind: (server) => call('roomsLeftBehind', server),

      roomAccess: (roomId) => call('roomAccess', roomId),
      unlockRoom: (roomId, password) => call('unlockRoom', roomId, password),
      recoverRoom: (roomId, code) => call('recoverRoom', roomId, code),
      lockRoom: (roomId) => call('lockRoom', roomId),
      setRoomPassword: (roomId, change) => call('setRoomPassword', roomId, change),

      setShortcuts: (bindings, enabled) => call('setShortcuts', bindings, enabled),
      setShortcutUIState: (state) => call('setShortcutUIState', state),

      getVersion: () => call('getVersion'),
      getLanguage: () => call('getLanguage'),
      getPreferences: () => call('getPreferences'),
      setPreferences: (patch) => call('setPreferences', patch),
      getStorageInfo: () => call('getStorageInfo'),
      openStorageFolder: () => call('openStorageFolder'),
      copyText: (text) => call('copyText', text),
      windowControl: (action) => call('windowControl', action),
      pickAvatar: () => call('pickAvatar'),

      // With rooms 1 and 2 held, a message that carries room 1 in full and room 2 as a bare number
      // reaches the listener with the new 1 and the held 2. If it names an unheld room 3 that way,
      // the held rooms are dropped and the whole state is fetched before the listener runs.
      onState: (listener) => subscribe(port, 'state', listener, (message) => states.complete(message)),
      onShortcut: (listener) => subscribe(port, 'shortcut', listener),
      onShortcutError: (listener) => subscribe(port, 'shortcut-error', listener),
      onAppAction: (listener) => subscribe(port, 'app-action', listener),

      live: makeLive(port, call),
    },
  };
}

function makeLive(port: PagePort, call: Call): StudioLive {
  return {
    snapshot: (...args) => call('live.snapshot', ...args),
    status: () => call('live.status'),
    setKey: (...args) => call('live.setKey', ...args),
    setRoom: (...args) => call('live.setRoom', ...args),
    start: (...args) => call('live.start', ...args),
    stop: () => call('live.stop'),
    end: (...args) => call('live.end', ...args),
    simulate: (...args) => call('live.simulate', ...args),
    splitPending: (...args) => call('live.splitPending', ...args),
    assign: (...args) => call('live.assign', ...args),
    earlierGifts: (...args) => call('live.earlierGifts', ...args),
    startRound: (...args) => call('live.startRound', ...args),
    endRound: (...args) => call('live.endRound', ...args),
    continueRound: (...args) => call('live.continueRound', ...args),
    // `never` fits whatever return type StudioLive declares, so this line and the others like it
    // compile with arguments of unknown type. The compiler therefore compares neither the
    // arguments nor the answer with the operation here.
    presets: (...args: unknown[]) => call<never>('live.presets', ...args),
    adjust: (...args) => call('live.adjust', ...args),
    duel: (...args: unknown[]) => call<never>('live.duel', ...args),
    solo: (...args: unknown[]) => call<never>('live.solo', ...args),
    tudo: (...args: unknown[]) => call<never>('live.tudo', ...args),
    giai: (...args: unknown[]) => call<never>('live.giai', ...args),
    multipk: (...args: unknown[]) => call<never>('live.multipk', ...args),
    hide: (...args: unknown[]) => call<never>('live.hide', ...args),
    widgetCloud: (...args) => call('live.widgetCloud', ...args),
    extras: (...args: unknown[]) => call<never>('live.extras', ...args),
    reports: (...args) => call('live.reports', ...args),
    gifts: (...args) => call('live.gifts', ...args),
    setWidgetRelay: (...args) => call('live.setWidgetRelay', ...args),
    exportExcel: (...args) => call('live.exportExcel', ...args),
    exportCsv: (...args) => call('live.exportExcel', ...args),
    skins: (...args: unknown[]) => call<never>('live.skins', ...args),
    setAvatars: (...args) => call('live.setAvatars', ...args),
    uploadAvatar: (...args) => call('live.uploadAvatar', ...args),
    frames: (...args: unknown[]) => call<never>('live.frames', ...args),
    pickedPicture: (...args) => call('live.pickedPicture', ...args),
    test: (...args: unknown[]) => call<never>('live.test', ...args),
    backup: (...args) => call('live.backup', ...args),

    onEvent: (listener) => subscribe(port, 'live', listener),
    // Files without a path are dropped, so the result can be shorter than `files` and its
    // positions needn't match. A missing list counts as an empty one.
    pathsOf: async (files) => (await port.pathsOf(files ?? [])).filter((path) => path !== ''),
  };
}

/** The page only has file objects; what goes to the main process are their paths on this PC. */
async function importFiles(
  port: PagePort,
  call: Call,
  files: readonly File[],
  category: AssetCategory,
): Promise<ImportResult> {
  // A FileList isn't an array and is refused too, so the page has to copy it into one first.
  // Exactly 500 files still pass.
  if (!Array.isArray(files) || files.length > MAX_IMPORT_FILES) {
    throw new Error('Chọn tối đa 500 tệp mỗi lần nhập.');
  }
  const paths = await port.pathsOf(files);
  // Paths are matched to files by position, so this has to happen before the empty ones are
  // filtered out. For files a, b, c with paths "/a", "", "/c", b becomes an error here and only
  // "/a" and "/c" are sent below.
  const withoutPath = files
    .filter((_file, index) => !paths[index])
    .map((file) => ({ name: file?.name || 'Tệp không hợp lệ', error: 'Tệp này chưa có đường dẫn trên máy.' }));
  // This is called even when no path is left; the files without one are still reported, ahead of
  // the main process's own errors.
  const imported = await call<ImportResult>('importFiles', paths.filter(Boolean), category);
  return { assets: imported.assets, errors: [...withoutPath, ...imported.errors] };
}
