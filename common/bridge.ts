import type { Operation, RoomOperation } from './live/actions.ts';
import type { HideActions } from './live/auto-hide.ts';
import type { ExtrasActions } from './live/extras-actions.ts';
import type { DuelActions, MultipkActions, SoloActions, TudoActions } from './live/format-actions.ts';
import type { GiaiActions } from './live/giai.ts';
import type {
  EarlierGifts,
  GiftInfo,
  GiftListState,
  GiftOutcome,
  LiveEvent,
  LiveSnapshot,
  LiveStatus,
  SessionSummaryRow,
  TestReceiver,
  WidgetLinks,
} from './live/live.ts';
import type { RoomLiveConfig, RoomLivePatch } from './live/live-config.ts';
import type { FrameActions, SkinActions } from './live/packs/actions.ts';
import type { PresetActions } from './live/presets.ts';
import type { TestActions } from './live/test-run.ts';
import type { WidgetRelaySetting, WidgetRelayView } from './live/widget-server.ts';
import type { Asset, AssetCategory, LibrarySnapshot, PublicRoom, RoomAccess } from './room/library.ts';
import type { Room } from './room/room.ts';

export type Language = 'vi' | 'en' | 'zh-CN';
export type PlaybackMotion = 'animated' | 'static' | 'system';
export type AppAction = 'pause-effects' | 'toggle-music' | 'toggle-duck' | 'stop-all';
export type FloatingAction = AppAction | 'show-main';
export type Unsubscribe = () => void;

export interface Preferences {
  /** Applies from the next start. */
  language: Language;
  playbackMotion: PlaybackMotion;
  launchAtLogin: boolean;
  floatingEnabled: boolean;
  /** 0.2 to 1. */
  floatingOpacity: number;
}

export interface ConnectionSummary {
  mode: 'local' | 'company';
  serverUrl: string;
  hasToken: boolean;
  roomId: string;
  libraryPath: string;
}

/** A room as this PC shows it: its own unshared changes stand in place of the server's copy. */
export interface ShownRoom extends PublicRoom {
  /** The room holds changes that exist only on this PC. */
  localOnly?: true;
  remoteDeleted?: boolean;
  baseVersion?: number;
}

export interface LocalLibraryStatus {
  ready: number;
  total: number;
  complete: boolean;
  roomId: string;
  directory: string;
  importsDirectory: string;
  syncing: boolean;
  error: string | null;
}

export interface StateSnapshot extends Omit<LibrarySnapshot, 'rooms'> {
  rooms: ShownRoom[];
  offline: boolean;
  localLibrary: LocalLibraryStatus;
}

export interface ImportResult {
  assets: Asset[];
  errors: { name: string; error: string }[];
}

export interface AccessInfo extends RoomAccess {
  unlocked: boolean;
  offline: boolean;
  hasOfflineVerifier: boolean;
}

export interface StorageInfo {
  directory: string;
  importsDirectory: string;
  bytes: number;
  fileCount: number;
  /** The walk stopped at its limit: the counts cover only a part. */
  truncated: boolean;
}

/** A key or chord: `id` is a pad, a Dancer track, `__track_` and a playlist track's audio id, or a command. */
export interface Binding {
  id: string;
  shortcut: string;
}

/**
 * The bridge of the main window's page (`window.studio`). A failed operation rejects with an error whose message is
 * the sentence for the user, in its source language.
 */
export interface Studio {
  getConfig(): Promise<ConnectionSummary>;
  /** A room id selects that room. */
  getState(roomId?: string): Promise<StateSnapshot>;
  /** A request of the company server's API; the caller names the type that its route answers. */
  api<Answer>(method: 'GET' | 'POST' | 'PATCH' | 'DELETE', route: string, body?: unknown): Promise<Answer>;
  loadAsset(assetId: string): Promise<Uint8Array<ArrayBuffer>>;
  /** How many of the room's audio files are on this PC. */
  cacheRoom(roomId: string): Promise<number>;
  importFiles(files: readonly File[], category: AssetCategory): Promise<ImportResult>;
  pickFiles(category: AssetCategory, folder?: boolean): Promise<ImportResult>;
  shareAsset(assetId: string): Promise<Asset>;
  publishRoom(roomId: string): Promise<Room>;
  /** Drops this PC's changes of a room and takes the server's room. */
  discardRoomChanges(roomId: string): Promise<StateSnapshot>;
  upload(category: AssetCategory): Promise<Asset[]>;
  connect(server: { serverUrl: string; token: string }): Promise<StateSnapshot>;
  /** Names the rooms whose unshared changes `connect` would leave behind on this PC. */
  roomsLeftBehind(server: { serverUrl: string; token: string }): Promise<string[]>;

  roomAccess(roomId: string): Promise<AccessInfo>;
  unlockRoom(roomId: string, password: string): Promise<AccessInfo & { recoveryUsed: boolean }>;
  recoverRoom(roomId: string, code: string): Promise<AccessInfo & { recoveryUsed: boolean }>;
  lockRoom(roomId: string): Promise<AccessInfo>;
  setRoomPassword(
    roomId: string,
    change: { password: string; version: number },
  ): Promise<{ access: AccessInfo; recoveryCode: string | null }>;

  /** Answers the shortcuts that could not be registered. */
  setShortcuts(bindings: readonly Binding[], enabled: boolean): Promise<string[]>;
  setShortcutUIState(state: { dialog: boolean; input: boolean }): Promise<true>;

  getVersion(): Promise<string>;
  getLanguage(): Promise<Language>;
  getPreferences(): Promise<Preferences>;
  setPreferences(patch: Partial<Preferences>): Promise<Preferences>;
  getStorageInfo(): Promise<StorageInfo>;
  openStorageFolder(): Promise<true>;
  copyText(text: string): Promise<true>;
  windowControl(action: 'min' | 'max' | 'close' | 'toggle'): Promise<boolean>;
  /** A PNG picture as a data address; null when cancelled. */
  pickAvatar(): Promise<string | null>;

  onState(listener: (state: StateSnapshot) => void): Unsubscribe;
  onShortcut(listener: (bindingId: string) => void): Unsubscribe;
  onShortcutError(listener: (message: string) => void): Unsubscribe;
  onAppAction(listener: (action: AppAction) => void): Unsubscribe;

  live: StudioLive;
}

export interface BackupStatus {
  /** The backup folder. */
  dir: string;
  /** How many days are kept. */
  keep: number;
  days: number;
  running: boolean;
  error: string | null;
  /** The newest day; its figures are null when its record can't be read. */
  last: { day: string; at: number | null; bytes: number | null; files: number | null } | null;
  today: boolean;
}

/**
 * The live side of the bridge. What it answers beside these types is settled with the live service, which adds the
 * records here. Operations that name a room need it open on this PC.
 */
export interface StudioLive {
  snapshot(roomId: string): Promise<LiveSnapshot & WidgetLinks>;
  /** What this PC captures, whichever room is open. */
  status(): Promise<LiveStatus>;
  /** Keeps the key of Euler Stream; null removes it. Answers whether one is stored now. */
  setKey(key: string | null): Promise<boolean>;
  setRoom(roomId: string, patch: RoomLivePatch): Promise<RoomLiveConfig>;
  /** Captures the room's live. `members`: the Dancers who are there today. */
  start(roomId: string, members: readonly string[]): Promise<LiveStatus>;
  /** Pauses the capture; answers the room it was for. */
  stop(): Promise<string | null>;
  /** Ends the room's session, with its capture. */
  end(roomId: string): Promise<string | null>;
  /** Sends a test gift, to a guest of the live or to the host. */
  simulate(roomId: string, giftId: string, members: readonly string[], to?: TestReceiver | null): Promise<GiftOutcome>;
  /** Splits the gifts that wait for the MC over the Dancers on stage: those of the running round, or all. */
  splitPending(roomId: string, members: readonly string[]): Promise<{ split: number; roundId: number | null }>;
  /** Gives a gift to Dancers; null puts it back among those that wait. */
  assign(roomId: string, giftRef: number, dancerId: string | readonly string[] | null): Promise<void>;
  /** A guest's gifts that still count by her pairing before; `move` gives them to her Dancer of now. */
  earlierGifts(roomId: string, memberId: string, move?: boolean): Promise<EarlierGifts | null>;
  /** 0 s: without a countdown. Answers the round's id. */
  startRound(roomId: string, durationSec: number): Promise<number>;
  endRound(roomId: string): Promise<void>;
  /** Goes on with the round that has ended; `durationSec` counts when no time was left. */
  continueRound(roomId: string, durationSec: number): Promise<number>;
  presets: RoomOperation<PresetActions>;
  /** A bonus or a penalty for a Dancer, in the running round when there is one. */
  adjust(roomId: string, dancerId: string, points: number, reason?: string): Promise<void>;
  duel: RoomOperation<DuelActions>;
  solo: RoomOperation<SoloActions>;
  tudo: RoomOperation<TudoActions>;
  giai: RoomOperation<GiaiActions>;
  multipk: RoomOperation<MultipkActions>;
  hide: RoomOperation<HideActions>;
  /** Answers a new link of the room from the cloud widget service; the old one stops working at once. */
  widgetCloud(roomId: string, action: 'rotate'): Promise<string>;
  extras: RoomOperation<ExtrasActions>;
  /** The sessions of the last days, newest first; null: of every room. */
  reports(roomId: string | null, options?: { days?: number; includeSimulated?: boolean }): Promise<SessionSummaryRow[]>;
  /** TikTok's gift list of the room's region, asked for again when `refresh` is set or it is a day old. */
  gifts(roomId: string, options?: { refresh?: boolean }): Promise<GiftListState & { gifts: GiftInfo[] }>;
  /** Every room forgets its link for LIVE Studio, and is pushed anew. */
  setWidgetRelay(setting: WidgetRelaySetting): Promise<WidgetRelayView>;
  /** The saved path, null when cancelled. */
  exportExcel(sessionId: string): Promise<string | null>;
  /** The same under a second name. */
  exportCsv(sessionId: string): Promise<string | null>;
  skins: Operation<SkinActions>;
  /** Keeps the Dancers' pictures for the widgets: PNG pictures as data addresses, null for none. Answers how many changed. */
  setAvatars(roomId: string, list: readonly { id: string; avatar: string | null }[]): Promise<number>;
  /** Lets the MC choose a picture for a profile card, or for a contestant (`giai`); null when cancelled. */
  uploadAvatar(purpose?: 'giai'): Promise<{ ref: string; url: string | null } | null>;
  frames: Operation<FrameActions>;
  /** The bytes of a picture that the MC chose in the dialog of `frames` or of `skins`; no other file is read. */
  pickedPicture(path: string): Promise<Uint8Array<ArrayBuffer>>;
  test: Operation<TestActions>;
  /** `run` makes a backup now, `open` opens its folder; anything else only asks. */
  backup(action?: string): Promise<BackupStatus>;

  onEvent(listener: (event: LiveEvent) => void): Unsubscribe;
  /** The paths of those files that have one. An array: neither a `FileList` nor a `Set` crosses Electron's bridge. */
  pathsOf(files: readonly File[] | null | undefined): Promise<string[]>;
}

/** The bridge of the floating window's page (`window.floatingControls`). */
export interface FloatingControls {
  language(): Promise<Language>;
  action(name: FloatingAction): Promise<boolean>;
}
