/*
 * Stands in for the main process and puts itself on the page as the global `studio`. A call passes
 * through one wrapper that records it, waits if a test holds it, fails if a test wants that, and
 * only then runs the operation on `data`. Operations that change the library push a snapshot to
 * the listeners before their own answer arrives, so the page hears of a change first as an event.
 * What crosses to the page is cloned, so neither side can alter the other's objects.
 */
import type {
  AccessInfo,
  AppAction,
  Binding,
  ImportResult,
  Language,
  Preferences,
  ShownRoom,
  StateSnapshot,
  Studio,
  StudioLive,
} from '../../../common/bridge.ts';
import { GIFT_MUSIC_DEFAULTS, type GiftMusicSettings } from '../../../common/live/gift-music.ts';
import type { LiveEvent } from '../../../common/live/live.ts';
import type { RoomPatch } from '../../../common/room/room.ts';
import { makeRoom, validateRoomPatch } from '../../../common/room/room-rules.ts';
import { tone } from '../../audio/testing/virtual-studio.page.ts';
import { danceRoom, fullRoom, lockedRoom, sampleRoom, testAsset, testAssets } from './rooms.ts';

/**
 * Read once, when the fake is built. Later changes go through the fields of `fake`.
 */
export interface FakeOptions {
  language?: Language;
  /** The rooms of the library, in order; the first is open. */
  rooms?: ('sample' | 'full' | 'dance' | 'locked' | 'empty')[];
  offline?: boolean;
  /** Operations that fail from the start, each with its message. */
  failures?: Record<string, string>;
}

/**
 * Has to be set before this module is evaluated, because the fake at its end is built from it at
 * once.
 */
declare global {
  var testOptions: FakeOptions | undefined;
}

const PASSWORD = 'mat-khau-dung';

/**
 * Builders instead of finished rooms: locking, unlocking and password changes write into the room
 * objects, so two rooms of one kind must not share them.
 */
const ROOMS = {
  sample: sampleRoom,
  full: fullRoom,
  dance: danceRoom,
  locked: lockedRoom,
  empty: (): ShownRoom => ({ ...makeRoom('Phòng mới'), access: { protected: false, version: 1 }, locked: false }),
};

/**
 * A main process for the main window's page: it keeps a library by the real rules, and remembers every call. Change what
 * it holds, then `push()`. Its rooms open with the password "mat-khau-dung".
 */
export class FakeStudio {
  /**
   * Holds failed and held calls too, since a call is noted before anything else happens to it.
   * Subscriptions such as `onState` are not noted.
   */
  readonly calls: { name: string; args: unknown[] }[] = [];
  /** Operations that fail until they are taken out, each with its message. */
  readonly failures: Map<string, string>;
  /** Operations that don't answer before their promise ends. */
  readonly held = new Map<string, Promise<unknown>>();
  /** What a file holds; a tone unless it is named here. The file "broken" holds no sound. */
  readonly files = new Map<string, Uint8Array<ArrayBuffer>>([['broken', new Uint8Array(64)]]);
  /**
   * The full truth, including the content of locked rooms. A test may write to it directly, but
   * the page learns of that only with the next `push()` or a call that answers with the state.
   */
  data: StateSnapshot;
  preferences: Preferences;
  bindings: readonly Binding[] = [];
  /** What the live side tells of every room. */
  live: object = { status: { roomId: null, state: 'idle' }, session: null };
  /** What every room has set for the music of its gifts. */
  giftMusic: GiftMusicSettings = GIFT_MUSIC_DEFAULTS;
  /** What the next `pickFiles` answers. */
  picked: ImportResult = { assets: [], errors: [] };
  /**
   * The room that `getConfig` names; empty when the library starts without rooms. Only `getState`
   * with the id of a known room moves it.
   */
  #openId: string;
  /**
   * One record for the whole library: `live.setRoom` merges its patch here whatever room it names.
   * A `giftMusic` in such a patch stays unseen, because `live.snapshot` lays the public field over
   * it.
   */
  readonly #liveConfig = { formerDancers: [] };
  readonly #listeners = new Map<string, Set<(value: never) => void>>();

  /**
   * The default `{}` covers a page that sets no `testOptions`.
   */
  constructor({ language = 'vi', rooms = ['sample'], offline = false, failures = {} }: FakeOptions = {}) {
    this.failures = new Map(Object.entries(failures));
    this.data = {
      rooms: rooms.map((kind) => ROOMS[kind]()),
      assets: testAssets(),
      revision: 1,
      capabilities: { roomPasswords: 1, musicBoards: 1, roomAppearance: 1 },
      offline,
      localLibrary: {
        ready: 5,
        total: 5,
        complete: true,
        roomId: '',
        directory: 'D:\\Nhạc live',
        importsDirectory: 'D:\\Nhạc live\\imports',
        syncing: false,
        error: null,
      },
    };
    this.#openId = this.data.rooms[0]?.id ?? '';
    this.preferences = {
      language,
      playbackMotion: 'animated',
      launchAtLogin: false,
      floatingEnabled: false,
      floatingOpacity: 1,
    };
  }

  /** The calls of one operation, each as its arguments. */
  callsOf(name: string): unknown[][] {
    return this.calls.filter((call) => call.name === name).map(({ args }) => args);
  }

  /** Tells the page of the library as it is now. */
  push(): void {
    this.emit('state', this.#snapshot());
  }

  emit(event: 'state', value: StateSnapshot): void;
  emit(event: 'shortcut' | 'shortcut-error', value: string): void;
  emit(event: 'app-action', value: AppAction): void;
  emit(event: 'live', value: LiveEvent): void;
  /**
   * Calls the listeners synchronously, each with its own clone, so one that changes its value
   * doesn't disturb the next. Without listeners the event is lost; nothing is kept for later.
   */
  emit(event: string, value: unknown): void {
    for (const listener of this.#listeners.get(event) ?? []) listener(structuredClone(value) as never);
  }

  /** The bridge as the page sees it. */
  get studio(): Omit<Studio, 'live'> & {
    live: Pick<StudioLive, 'onEvent'> & { hide: unknown; snapshot: unknown; setRoom: unknown; setAvatars: unknown };
  } {
    // Each read of `studio` builds new functions, but they all work on the same fields of this
    // object.
    const operations = this.#operations();
    const answer =
      (name: string, operation: (...args: never[]) => unknown) =>
      async (...args: never[]) => {
        // The arguments are copied at the moment of the call, so a test sees what was passed even
        // if the page changes the object afterwards.
        this.calls.push({ name, args: structuredClone(args) });
        // A name that isn't held gives undefined, and the call goes on. A held promise that
        // rejects makes the call reject with the same error.
        await this.held.get(name);
        // Looked up after the wait, so a test can hold a call, decide on its failure meanwhile,
        // and then let it go. A failing call never reaches its operation and leaves the library as
        // it was.
        const failure = this.failures.get(name);
        if (failure) throw new Error(failure);
        return structuredClone(await operation(...args));
      };
    // The key of an operation is also its name in `calls`, `failures` and `held`. Those of the
    // live side carry a prefix, as in "live.hide".
    const entries = Object.entries(operations).map(([name, operation]) => [name, answer(name, operation)]);
    return {
      ...(Object.fromEntries(entries) as typeof operations),
      onState: (listener) => this.#on('state', listener),
      onShortcut: (listener) => this.#on('shortcut', listener),
      onShortcutError: (listener) => this.#on('shortcut-error', listener),
      onAppAction: (listener) => this.#on('app-action', listener),
      live: {
        onEvent: (listener) => this.#on('live', listener),
        hide: answer('live.hide', () => ({ hidden: true })),
        snapshot: answer('live.snapshot', () => ({
          faults: [],
          ...this.live,
          config: { ...this.#liveConfig, giftMusic: this.giftMusic },
        })),
        setRoom: answer('live.setRoom', (_roomId, patch) => Object.assign(this.#liveConfig, patch)),
        setAvatars: answer('live.setAvatars', () => 0),
      },
    };
  }

  /**
   * Returns the function that unsubscribes. Listeners sit in a set, so adding the same function
   * twice still gives one call per event.
   */
  #on(event: string, listener: (value: never) => void): () => void {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  #operations(): Omit<Studio, 'live' | 'onState' | 'onShortcut' | 'onShortcutError' | 'onAppAction'> {
    return {
      getConfig: async () => ({
        mode: 'company',
        serverUrl: 'http://192.168.1.10:8787',
        hasToken: true,
        roomId: this.#openId,
        libraryPath: 'D:\\Nhạc live',
      }),
      // An unknown or absent id leaves the open room as it was and still gets the whole library.
      getState: async (roomId) => {
        if (this.data.rooms.some(({ id }) => id === roomId)) this.#openId = roomId ?? '';
        return this.#snapshot();
      },
      // Any POST adds a room, whatever its route; any other method changes the room that the route
      // ends with. `offline` isn't looked at here: it is only told to the page.
      api: async <Answer>(method: string, route: string, body?: unknown) => {
        const answer = method === 'POST' ? this.#addRoom(body) : this.#changeRoom(route, body);
        this.push();
        return answer as Answer;
      },
      // Long enough to be seen playing by a test on a busy machine.
      loadAsset: async (id) => this.files.get(id) ?? tone(60, (sec) => 0.1 * Math.sin(2 * Math.PI * 523 * sec), 8000),
      cacheRoom: async () => this.data.localLibrary.total,
      // Each file gets a random id, so importing the same name twice lists two assets.
      importFiles: async (files, category) =>
        this.#import({ assets: files.map(({ name }) => testAsset(crypto.randomUUID(), name, category)), errors: [] }),
      pickFiles: async () => this.#import(this.picked),
      shareAsset: async (assetId) => this.data.assets.find(({ id }) => id === assetId)!,
      publishRoom: async (roomId) => this.#room(roomId),
      discardRoomChanges: async () => this.#snapshot(),
      upload: async () => [],
      connect: async () => this.#snapshot(),
      roomsLeftBehind: async () => [],

      roomAccess: async (roomId) => this.#access(roomId),
      // The password is compared before the room is touched: a wrong one changes nothing and
      // pushes nothing.
      unlockRoom: async (roomId, password) => {
        if (password !== PASSWORD) throw new Error('Mật khẩu phòng không đúng.');
        this.#room(roomId).locked = false;
        this.push();
        return { ...this.#access(roomId), recoveryUsed: false };
      },
      // Looks only at the room id, so whatever code the page sends along opens the room.
      recoverRoom: async (roomId) => {
        this.#room(roomId).locked = false;
        this.push();
        return { ...this.#access(roomId), recoveryUsed: true };
      },
      lockRoom: async (roomId) => {
        const room = this.#room(roomId);
        // A room without a password can't be locked and stays open, the same rule that
        // `forgetRoom` of the window state follows.
        room.locked = room.access.protected;
        this.push();
        return this.#access(roomId);
      },
      setRoomPassword: async (roomId, { password }) => {
        const { access } = this.#room(roomId);
        // An empty password takes the protection away and yields no recovery code. `locked` stays
        // as it is, so a room that just got a password remains open until `lockRoom`.
        access.protected = password !== '';
        access.version += 1;
        this.push();
        // Eight groups of "A1B2" joined by hyphens, 39 characters, the same on each call so that
        // tests can compare it.
        const code = Array.from({ length: 8 }, () => 'A1B2').join('-');
        return { access: this.#access(roomId), recoveryCode: password ? code : null };
      },

      setShortcuts: async (bindings) => {
        this.bindings = bindings;
        return [];
      },
      setShortcutUIState: async () => true,

      getVersion: async () => '1.13.5',
      getLanguage: async () => this.preferences.language,
      getPreferences: async () => this.preferences,
      setPreferences: async (patch) => Object.assign(this.preferences, patch),
      getStorageInfo: async () => ({
        directory: 'D:\\Nhạc live',
        importsDirectory: 'D:\\Nhạc live\\imports',
        bytes: 327_574_528,
        fileCount: 78,
        truncated: false,
      }),
      openStorageFolder: async () => true,
      copyText: async () => true,
      windowControl: async () => true,
      pickAvatar: async () => null,
    };
  }

  /** A locked room is told without its content. */
  #snapshot(): StateSnapshot {
    // Only the copy is emptied. `data` keeps the content, which is how it comes back after
    // unlocking.
    const rooms = this.data.rooms.map((room) =>
      room.locked ? { ...room, dancers: [], pads: [], playlist: [], trackSettings: {} } : room,
    );
    return structuredClone({ ...this.data, rooms });
  }

  /**
   * Gives the stored object itself, not a copy; the lock and password operations rely on this to
   * change the library.
   */
  #room(id: string): ShownRoom {
    const room = this.data.rooms.find((candidate) => candidate.id === id);
    if (!room) throw new Error('Không tìm thấy phòng.');
    return room;
  }

  #access(id: string): AccessInfo {
    const { access, locked } = this.#room(id);
    return { ...access, unlocked: !locked, offline: this.data.offline, hasOfflineVerifier: true };
  }

  #addRoom(body: unknown): ShownRoom {
    const { name } = body as { name: string };
    const room = { ...ROOMS.empty(), name };
    this.data.rooms.push(room);
    return room;
  }

  #changeRoom(route: string, patch: unknown): ShownRoom {
    // The id is the last part of the route: one that ends in "/sample" changes the room "sample".
    const room = this.#room(route.split('/').at(-1) ?? '');
    if (room.locked) throw new Error('Phòng đang khóa. Hãy nhập mật khẩu để mở phòng.');
    // `baseVersion` is taken out before the rules see the patch and is compared with nothing, so a
    // save based on an old version goes through here.
    const { baseVersion: _, ...change } = patch as RoomPatch & { baseVersion: unknown };
    const changed = validateRoomPatch(room, change, this.data.assets);
    // Reached only if the rules accept the patch; when they raise, the old room stays in place.
    this.data.rooms = this.data.rooms.map((other) => (other === room ? changed : other));
    return changed;
  }

  /**
   * Marks the new assets as local and lists them before it answers, so the state with them is out
   * before the page gets the result. Errors are passed on unchanged.
   */
  #import(result: ImportResult): ImportResult {
    const assets = result.assets.map((asset) => ({ ...asset, local: true as const }));
    this.data.assets.push(...assets);
    this.push();
    return { ...result, assets };
  }
}

export const fake = new FakeStudio(globalThis.testOptions);
Object.assign(globalThis, { studio: fake.studio });
