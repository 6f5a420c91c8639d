import type { StateSnapshot } from '../../../common/bridge.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { SERVER_ADDRESS_HINT } from '../../../common/texts/long-texts.ts';
import type { LibrarySync } from '../rooms/library-sync.ts';
import { ConnectionContext } from './connection-context.ts';
import type { Connections } from './connections.ts';

export interface ConnectParts {
  profileDir: string;
  connections: Connections;
  sync: LibrarySync;
}

/** Moves the app to a company's server. Unless the whole library state arrives, everything stays as it was. */
export async function connect(
  { profileDir, connections, sync }: ConnectParts,
  server: unknown,
): Promise<StateSnapshot> {
  const { serverUrl, token } = isRecord(server) ? server : {};
  if (typeof serverUrl !== 'string' || typeof token !== 'string' || !/^\S{24,256}$/.test(token)) {
    throw new Error('Nhập địa chỉ máy chủ và khóa có ít nhất 24 ký tự.');
  }
  const config = { mode: 'company', serverUrl: rootAddress(serverUrl) };
  const candidate = new ConnectionContext({ profileDir, config, token, previous: connections.current });
  await sync.syncRoom(candidate);
  await connections.replace(candidate);
  return sync.state();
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
