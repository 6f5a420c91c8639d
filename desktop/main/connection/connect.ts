import { join } from 'node:path';
import type { StateSnapshot } from '../../../common/bridge.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { SERVER_ADDRESS_HINT } from '../../../common/texts/long-texts.ts';
import { LocalImports } from '../library/local-imports.ts';
import { LocalLibrary } from '../library/local-library.ts';
import { type LibrarySync, POLL_TIMEOUT_MS } from '../rooms/library-sync.ts';
import { ConnectionContext } from './connection-context.ts';
import { isLocal } from './connection-file.ts';
import type { Connections } from './connections.ts';
import { LibraryAnswers } from './library-answers.ts';
import { companyFolders, keepFolder, libraryFolder, newFolder } from './library-folder.ts';
import { ServerClient } from './server-client.ts';

export interface ConnectParts {
  profileDir: string;
  connections: Connections;
  sync: LibrarySync;
}

interface CompanyServer {
  serverUrl: string;
  token: string;
}

/** Moves the app to a company's server. Unless the whole library state arrives, everything stays as it was. */
export async function connect(parts: ConnectParts, server: unknown): Promise<StateSnapshot> {
  const { profileDir, connections, sync } = parts;
  const { serverUrl, token } = readServer(server);
  const config = { mode: 'company', serverUrl };
  const folder = await findFolder(parts, { serverUrl, token });
  const candidate = new ConnectionContext({ profileDir, config, token, folder, previous: connections.current });
  candidate.sync.isChosen = true;
  await sync.syncRoom(candidate);
  if (folder !== libraryFolder(profileDir, config)) keepFolder(profileDir, serverUrl, folder);
  await connections.replace(candidate);
  return sync.state();
}

/** Names the rooms whose unshared changes don't go along to a server. */
export async function roomsLeftBehind(parts: ConnectParts, server: unknown): Promise<string[]> {
  const { current } = parts.connections;
  const wanted = readServer(server);
  const edited = isLocal(current.config) ? [] : await current.imports.listRooms();
  if (edited.length === 0 || (await findFolder(parts, wanted)) === current.directory) return [];
  return edited.map(({ name }) => name);
}

/**
 * A server keeps its folder under a new address, and with it what only this PC has. Its rooms tell that it is the same,
 * since a room's id is never given out twice: nothing of it may get to another company, which may have the same address.
 */
async function findFolder({ profileDir, connections }: ConnectParts, { serverUrl, token }: CompanyServer) {
  const { config, directory } = connections.current;
  const known = libraryFolder(profileDir, { mode: 'company', serverUrl });
  const client = new ServerClient({ serverUrl, token });
  const answer = await client.requestStream('/api/state', { timeoutMs: POLL_TIMEOUT_MS, knownTag: null });
  const { rooms } = await new LibraryAnswers().read(answer);
  let found: string | undefined;
  for (const folder of new Set([...(isLocal(config) ? [] : [directory]), known, ...companyFolders(profileDir)])) {
    // A mishap or an earlier version may have left several: the one that counts has changes that are on this PC alone.
    if (await new LocalImports({ rootDir: join(folder, 'imports') }).hasChangesOf(rooms)) return folder;
    if (!found && (await new LocalLibrary({ rootDir: folder }).knowsAnyOf(rooms))) found = folder;
  }
  if (found) return found;
  // By its key it is the same even when it has lost its rooms: its folder is then all that is left of them.
  const isSame = serverUrl === config.serverUrl && token === connections.current.token;
  const isFree = isSame || (await new LocalLibrary({ rootDir: known }).readState()) === null;
  return isFree ? known : newFolder(profileDir);
}

function readServer(server: unknown): CompanyServer {
  const { serverUrl, token } = isRecord(server) ? server : {};
  if (typeof serverUrl !== 'string' || typeof token !== 'string' || !/^\S{24,256}$/.test(token)) {
    throw new Error('Nhập địa chỉ máy chủ và khóa có ít nhất 24 ký tự.');
  }
  return { serverUrl: rootAddress(serverUrl), token };
}

function rootAddress(text: string): string {
  const url = new URL(text);
  const isRoot =
    /^https?:$/.test(url.protocol) &&
    url.pathname === '/' &&
    [url.username, url.password, url.search, url.hash].every((part) => part === '');
  if (!isRoot) throw new Error(SERVER_ADDRESS_HINT);
  return url.origin;
}
