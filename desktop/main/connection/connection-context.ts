import { join } from 'node:path';
import type { StateSnapshot } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import type { Asset, LibrarySnapshot, RoomAccess } from '../../../common/room/library.ts';
import { RoomVault } from '../access/room-vault.ts';
import { LocalImports } from '../library/local-imports.ts';
import { LocalLibrary } from '../library/local-library.ts';
import { type ConnectionConfig, isLocal } from './connection-file.ts';
import { LibraryAnswers } from './library-answers.ts';
import { folderOf, libraryFolder, unreadAddresses } from './library-folder.ts';
import { ServerClient } from './server-client.ts';

/** What opens a protected room on this PC until it is locked or the app quits. */
export type RoomSession =
  | { token: string; version: number }
  /** Opened while the server was away; the secret is shown to the server once it is back. */
  | { token: null; version: number; credential: string; recovery: boolean };

export interface ContextOptions {
  profileDir: string;
  config: ConnectionConfig;
  token: string;
  /** The address under which an older version kept its library; the server's own when not given. */
  legacyAddress?: string;
  /** Where this PC keeps what it has of the server; as its address says when not given. */
  folder?: string;
  /** The context that this one is to replace. */
  previous?: ConnectionContext;
  fetch?: typeof globalThis.fetch;
}

/** Where the syncs of one server stand. */
class SyncState {
  readonly chain = new Chain();
  /** Syncs that have not begun, by room: whoever asks for the same one joins it. */
  readonly waiting = new Map<string, Promise<LibrarySnapshot>>();
  inFlight = 0;
  /** Milliseconds since the epoch; 0: none yet. */
  lastAttempt = 0;
  /** Why the last one failed. */
  error: string | null = null;
  /** Until the first one has succeeded: the user has just connected to this server, and wants whatever rooms it has. */
  isChosen = false;
  /** The sounds of a room that are on their way, by room, and since when. */
  readonly fetching = new Map<string, { sounds: Promise<void>; since: number }>();
  /** One at a time, so that each arrives in its time; those of several rooms take turns. */
  readonly downloads = new Chain();
  /** Why a room's sounds did not arrive, though the server answered. */
  readonly heldBack = new Map<string, Error>();
  readonly answers = new LibraryAnswers();
  /** What the main window was last told. */
  shown: StateSnapshot | null = null;
  /** Lets only the newest push through. */
  pushes = 0;
}

/** Everything that belongs to one library server. A context that was replaced is dropped as a whole. */
export class ConnectionContext {
  readonly config: ConnectionConfig;
  readonly token: string;
  readonly server: ServerClient;
  /** The selected room; empty until there is one. */
  roomId: string;
  network: 'checking' | 'online' | 'offline' = 'checking';

  /** The file that names the folder of a company's server, if it couldn't be read. */
  readonly unreadAddresses: string | undefined;
  readonly directory: string;
  readonly library: LocalLibrary;
  readonly imports: LocalImports;
  readonly roomVault: RoomVault;

  readonly roomSessions = new Map<string, RoomSession>();
  /** The newest password epoch known of each room. */
  readonly accessCatalog = new Map<string, RoomAccess>();
  /** Raised by every lock: whatever was asked for before it gives up. */
  accessGeneration = 0;

  /** Server records of the sounds of this PC that were shared, by their id here. */
  readonly sharedAssets = new Map<string, Asset>();
  /** The version that each room's changes had when they were shared, and the digest of what they have made of the room. */
  readonly shares = new Map<string, { version: number; digest: string }>();

  readonly edits = new Chain();
  readonly unlocks = new Chain();
  readonly sync = new SyncState();

  constructor({ profileDir, config, token, legacyAddress, folder, previous, fetch }: ContextOptions) {
    const { serverUrl, roomId } = config;
    if (!serverUrl) throw new Error('Thiếu địa chỉ máy chủ trong connection.json.');
    this.config = config;
    this.token = token;
    this.roomId = roomId ?? '';
    this.server = new ServerClient({ serverUrl, token, roomTokens: () => this.#roomTokens(), ...(fetch && { fetch }) });

    this.unreadAddresses = isLocal(config) ? undefined : unreadAddresses(profileDir);
    this.directory = folder ?? libraryFolder(profileDir, config);
    this.library = new LocalLibrary({
      rootDir: this.directory,
      legacyDir: join(profileDir, 'cache', folderOf((legacyAddress ?? serverUrl) || 'local')),
      fetchAsset: ({ id }) => this.server.requestBytes(`/api/assets/${id}/content`, { timeoutMs: 120_000 }),
    });
    // With the same server connected again, an import under way must not write over what is kept from now on.
    const isSameFolder = previous?.directory === this.directory;
    this.imports = isSameFolder ? previous.imports : new LocalImports({ rootDir: this.importsDirectory });
    this.roomVault = new RoomVault({ filename: join(this.directory, 'room-access.json') });
  }

  get importsDirectory(): string {
    return join(this.directory, 'imports');
  }

  #roomTokens(): Record<string, string> {
    const online = [...this.roomSessions].flatMap(([id, { token }]) => (token ? [[id, token] as const] : []));
    return Object.fromEntries(online);
  }
}
