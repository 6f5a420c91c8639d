import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import type { StateSnapshot } from '../../../common/bridge.ts';
import type { Asset, LibrarySnapshot, PublicRoom } from '../../../common/room/library.ts';
import { startServer } from '../../../server/start-server.ts';
import type { Secrets } from '../../shell/shell.ts';
import { ConnectionContext } from '../connection/connection-context.ts';
import { ConnectionFile } from '../connection/connection-file.ts';
import { Connections } from '../connection/connections.ts';
import { ServerClient } from '../connection/server-client.ts';
import { createRoomServices, type RoomServices } from '../rooms/room-services.ts';
import { makeTone } from '../sample-library.ts';

export const TOKEN = 'khoa-ket-noi-cua-cong-ty-0001';

/** Hides a text well enough for tests to see that it isn't there in the clear. */
export const testSecrets: Secrets = {
  available: () => true,
  encrypt: (text) => Buffer.from(text).reverse(),
  decrypt: (bytes) => Buffer.from(bytes).reverse().toString(),
};

export async function makeFolder(t: TestContext): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'pc-'));
  t.after(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

/** A PC without windows. */
export interface Pc extends RoomServices {
  readonly context: ConnectionContext;
  /** What its main window was told, in order. */
  readonly pushed: StateSnapshot[];
  /** The requests that it sent, such as "GET /api/state". */
  readonly requests: string[];
  /** Moves its clock on. */
  pass(milliseconds: number): void;
  /** Cuts it off from the server, or joins them again. */
  online: boolean;
  /** Loses the answers of requests that match. */
  loses: RegExp | null;
}

export interface Company {
  readonly url: string;
  readonly dataDir: string;
  /** The company's own view of its library, through the rooms' sessions given. */
  readonly admin: ServerClient;
  state(): Promise<LibrarySnapshot>;
  room(id?: string): Promise<PublicRoom>;
  upload(name: string, seconds?: number): Promise<Asset>;
  /** Copies the library's state; the answer puts the server back to it, as after a disk was lost, with the key given. */
  backUp(): Promise<(token?: string) => Promise<void>>;
  /** A PC that works with this server; the same folder is the same PC after a restart. */
  openPc(profileDir?: string): Promise<Pc>;
  makeFile(name: string): Promise<string>;
}

export async function startCompany(t: TestContext): Promise<Company> {
  const dataDir = await mkdtemp(join(tmpdir(), 'company-'));
  let server = await startServer({ dataDir, token: TOKEN });
  const { url } = server;
  t.after(async () => {
    await server.close();
    await rm(dataDir, { recursive: true });
  });
  const admin = new ServerClient({ serverUrl: url, token: TOKEN });
  const files = await makeFolder(t);
  const state = () => admin.request<LibrarySnapshot>('GET', '/api/state');
  return {
    url,
    dataDir,
    admin,
    state,
    async room(id) {
      const { rooms } = await state();
      const room = id === undefined ? rooms[0] : rooms.find((candidate) => candidate.id === id);
      if (!room) throw new Error('The server has no such room.');
      return room;
    },
    upload: (name, seconds = 0.05) =>
      admin.request('POST', `/api/assets?name=${encodeURIComponent(name)}&category=effect`, makeTone([440], seconds)),
    async backUp() {
      const path = join(dataDir, 'state.json');
      const copy = await readFile(path);
      return async (token = TOKEN) => {
        await server.close();
        await writeFile(path, copy);
        server = await startServer({ dataDir, token, port: Number(new URL(url).port) });
      };
    },
    openPc: async (profileDir) => openPc(url, profileDir ?? (await makeFolder(t))),
    async makeFile(name) {
      const path = join(files, name);
      await writeFile(path, makeTone([220 + 20 * name.length], 0.05));
      return path;
    },
  };
}

function openPc(serverUrl: string, profileDir: string): Pc {
  const pushed: StateSnapshot[] = [];
  const requests: string[] = [];
  let now = Date.now();
  const context = new ConnectionContext({
    profileDir,
    config: { mode: 'company', serverUrl },
    token: TOKEN,
    async fetch(address, options) {
      const request = `${options?.method} ${String(address).slice(serverUrl.length)}`;
      requests.push(request);
      if (!pc.online) throw new TypeError('fetch failed', { cause: { code: 'ECONNREFUSED', syscall: 'connect' } });
      const answer = await fetch(address, options);
      if (pc.loses?.test(request)) throw new TypeError('fetch failed');
      return answer;
    },
  });
  const connections = new Connections(context, new ConnectionFile(profileDir, testSecrets));
  const pc: Pc = {
    ...createRoomServices({ connections, push: (state) => pushed.push(state) > 0, now: () => now }),
    context,
    pushed,
    requests,
    pass: (milliseconds) => {
      now += milliseconds;
    },
    online: true,
    loses: null,
  };
  return pc;
}
