import { glob, mkdir, rm } from 'node:fs/promises';
import type { Server } from 'node:http';
import { join, resolve } from 'node:path';
import { acquireDirectoryLock } from './directory-lock.ts';
import { validateOwnerKey } from './key-file.ts';
import { listen } from './listener.ts';
import { MediaFolder } from './media-folder.ts';
import { createWidgetRelay, type WidgetRelay } from './relay/widget-relay.ts';
import { createLiveStore, type LiveStore } from './reports/live-store.ts';
import { requestHandler } from './request-handler.ts';
import { RoomSessions } from './room-sessions.ts';
import { StateStore } from './state-store.ts';

// A desktop that keeps rooms of its own applies the server's very rules to them.
export {
  DEFAULT_SETTINGS,
  makeRoom,
  mapRoomForPublish,
  validatePlaybackSettings,
  validateRoomAppearance,
  validateRoomPatch,
} from '../common/room/room-rules.ts';

export interface ServerOptions {
  /** 127.0.0.1 when not given. */
  host?: string;
  /** 0, the default: any free port. */
  port?: number;
  dataDir: string;
  /** The key that every PC connects with: 24 to 256 characters without white space. */
  token: string;
  /** The key of the owner's pages; without it the server has none. */
  adminToken?: string;
  /** The address that widget links begin with; when not given that of TOLVRIN_PUBLIC_URL, if there is one. */
  publicUrl?: string;
  /** The caller makes sure that no other process uses the data folder: a lock found there is left over from a crash. */
  soleOwner?: boolean;
}

export interface RunningServer {
  readonly server: Server;
  readonly url: string;
  /** Ends once the open requests have ended and everything is written. Every call answers the outcome of the first. */
  close(): Promise<void>;
}

/** Starts a company server on its data folder; fails with the sentence that the administrator reads. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { host = '127.0.0.1', port = 0, dataDir, token, adminToken: ownerKey, soleOwner } = options;
  if (typeof token !== 'string' || !/^\S{24,256}$/.test(token)) {
    throw new Error('Provide a random token containing 24–256 non-whitespace characters.');
  }
  if (typeof dataDir !== 'string' || !dataDir) throw new Error('dataDir is required.');
  if (!Number.isInteger(port) || port < 0 || port > 65_535) {
    throw new Error('port must be an integer between 0 and 65535.');
  }
  validateOwnerKey(ownerKey, token);

  const root = resolve(dataDir);
  const mediaDir = join(root, 'media');
  await mkdir(mediaDir, { recursive: true });
  const releaseLock = await acquireDirectoryLock(root, { soleOwner });
  let reports: LiveStore | undefined;
  let relay: WidgetRelay | undefined;
  const closeReports = () => ignoreFailure(() => reports?.close());
  const closeRelay = () => ignoreFailure(() => relay?.close());
  try {
    // What a killed server was still writing.
    for await (const name of glob(['*.json.*.tmp', 'media/*.upload'], { cwd: root })) await rm(join(root, name));
    const store = await StateStore.open(join(root, 'state.json'));
    reports = createLiveStore(root);
    relay = await createWidgetRelay({
      dataDir: root,
      publicUrl: options.publicUrl ?? (process.env.TOLVRIN_PUBLIC_URL || undefined),
    });
    const library = { store, media: new MediaFolder(mediaDir), sessions: new RoomSessions() };
    const listener = await listen(requestHandler({ library, relay, reports, token, ownerKey }), host, port);

    const stop = async () => {
      try {
        const stopped = listener.stop();
        // A widget page keeps its stream open for ever.
        closeRelay();
        await stopped;
        await store.close();
      } finally {
        closeReports();
        await releaseLock();
      }
    };
    let stopping: Promise<void> | undefined;
    const close = () => {
      stopping ??= stop();
      return stopping;
    };
    return { server: listener.server, url: listener.url, close };
  } catch (error) {
    closeRelay();
    closeReports();
    await releaseLock().catch(() => undefined);
    throw error;
  }
}

function ignoreFailure(action: () => void): void {
  try {
    action();
  } catch {
    // The server stops all the same.
  }
}
