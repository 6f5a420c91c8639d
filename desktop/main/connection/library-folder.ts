import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isMissing } from '../../../common/node/missing-file.ts';
import { patientlySync, replaceFileSync } from '../../../common/node/replace-file.ts';
import { quietly } from '../../../common/quietly.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { setAside } from '../../live/set-aside.ts';
import { type ConnectionConfig, isLocal } from './connection-file.ts';

const COMPANY_FOLDER = /^[0-9a-f]{20}$/;

/** The name that a server's folder gets from its first address, as a rule. */
export function folderOf(address: string): string {
  return createHash('sha256').update(address).digest('hex').slice(0, 20);
}

/** Where this PC keeps what it has of a server. */
export function libraryFolder(profileDir: string, config: ConnectionConfig): string {
  const { serverUrl = '' } = config;
  const rooms = join(profileDir, 'rooms');
  if (isLocal(config)) return join(rooms, 'local');
  const kept = readAddresses(rooms)?.[serverUrl];
  return join(rooms, typeof kept === 'string' && COMPANY_FOLDER.test(kept) ? kept : folderOf(serverUrl));
}

/** The file of the addresses when it can't be read: a server may then have another folder than before. */
export function unreadAddresses(profileDir: string): string | undefined {
  const rooms = join(profileDir, 'rooms');
  return readAddresses(rooms) ? undefined : addressesPath(rooms);
}

/** What this PC has of any company's server. */
export function companyFolders(profileDir: string): string[] {
  const rooms = join(profileDir, 'rooms');
  const names = quietly(() => readdirSync(rooms)) ?? [];
  return names.filter((name) => COMPANY_FOLDER.test(name)).map((name) => join(rooms, name));
}

/** For a server at whose address there was another one. */
export function newFolder(profileDir: string): string {
  return join(profileDir, 'rooms', randomBytes(10).toString('hex'));
}

/** From now on the server at an address has this folder. */
export function keepFolder(profileDir: string, serverUrl: string, folder: string): void {
  const rooms = join(profileDir, 'rooms');
  mkdirSync(rooms, { recursive: true });
  const addresses = readAddresses(rooms);
  // It may name the folders of other servers.
  if (!addresses) setAside(addressesPath(rooms));
  replaceFileSync(addressesPath(rooms), JSON.stringify({ ...addresses, [serverUrl]: basename(folder) }, null, 2));
}

/** By the address of a server its folder, where that doesn't follow from the address; null when they can't be read. */
function readAddresses(rooms: string): Record<string, unknown> | null {
  try {
    const stored: unknown = JSON.parse(patientlySync(() => readFileSync(addressesPath(rooms), 'utf8')));
    return isRecord(stored) ? stored : null;
  } catch (error) {
    return isMissing(error) ? {} : null;
  }
}

function addressesPath(rooms: string): string {
  return join(rooms, 'addresses.json');
}
