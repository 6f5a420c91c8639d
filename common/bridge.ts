import type { Asset, AssetCategory, LibrarySnapshot, PublicRoom, RoomAccess } from './library.ts';
import type { LiveEvent } from './live.ts';
import type { Room } from './room.ts';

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
  api(method: 'GET' | 'POST' | 'PATCH' | 'DELETE', route: string, body?: unknown): Promise<unknown>;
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

/** The live side. Its operations are settled with the live service, which adds their types here. */
export interface StudioLive {
  onEvent(listener: (event: LiveEvent) => void): Unsubscribe;
  pathsOf(files: readonly File[]): Promise<string[]>;
}

/** The bridge of the floating window's page (`window.floatingControls`). */
export interface FloatingControls {
  language(): Promise<Language>;
  action(name: FloatingAction): Promise<boolean>;
}
