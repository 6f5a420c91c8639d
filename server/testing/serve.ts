import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { TestContext } from 'node:test';
import type { Asset, LibrarySnapshot, PublicRoom, UnlockResult } from '../../common/room/library.ts';
import { type RunningServer, type ServerOptions, startServer } from '../start-server.ts';

export const TOKEN = 'connection-token-of-the-tests';
export const OWNER_KEY = 'owner-key-of-the-tests-0123456789';

export function newFolder(): Promise<string> {
  return mkdtemp(join(tmpdir(), 'company-server-'));
}

/** A running server, and the requests of a PC that knows its key. Its folder goes when the test ends. */
export async function testServer(t: TestContext, options: Partial<ServerOptions> = {}) {
  const dataDir = options.dataDir ?? (await newFolder());
  const server = await startServer({ token: TOKEN, adminToken: OWNER_KEY, ...options, dataDir });
  t.after(async () => {
    await server.close();
    await rm(dataDir, { recursive: true, force: true });
  });
  return { server, dataDir, client: new TestClient(server) };
}

export interface Answer<Body> {
  status: number;
  headers: Headers;
  body: Body & { error?: string };
}

export class TestClient {
  /** The session tokens sent with each request, by room id. */
  tokens: Record<string, string> = {};
  readonly #url: string;

  constructor({ url }: Pick<RunningServer, 'url'>) {
    this.#url = url;
  }

  /** Sends a JSON body, or bytes as they are. */
  async request<Body = object>(method: string, path: string, body?: unknown, headers = {}): Promise<Answer<Body>> {
    const isJson = body !== undefined && !(body instanceof Uint8Array);
    const response = await fetch(this.#url + path, {
      method,
      headers: {
        Authorization: `Bearer ${TOKEN}`,
        'X-Room-Tokens': JSON.stringify(this.tokens),
        ...(isJson && { 'Content-Type': 'application/json' }),
        ...headers,
      },
      body: isJson ? JSON.stringify(body) : (body as Uint8Array<ArrayBuffer> | undefined),
    });
    return { status: response.status, headers: response.headers, body: JSON.parse(await response.text()) };
  }

  /** What a refused request is told. */
  async refusal(method: string, path: string, body?: unknown, headers = {}): Promise<[number, string | undefined]> {
    const answer = await this.request(method, path, body, headers);
    return [answer.status, answer.body.error];
  }

  async state(): Promise<LibrarySnapshot> {
    return (await this.request<LibrarySnapshot>('GET', '/api/state')).body;
  }

  async createRoom(name: string): Promise<PublicRoom> {
    return (await this.request<PublicRoom>('POST', '/api/rooms', { name })).body;
  }

  /** Uploads a sound that has the header of a WAV file and no more. */
  async upload(name: string, bytes: Uint8Array = WAV): Promise<Asset> {
    return (await this.request<Asset>('POST', `/api/assets?name=${encodeURIComponent(name)}`, bytes)).body;
  }

  /** Uploads a long sound without naming its length, and with one MiB of it in this process's memory. */
  async uploadLong(
    mebibytes: number,
    { method = 'POST', path = '/api/assets?name=long.wav', headers = {} } = {},
  ): Promise<[status: number, error: string | undefined]> {
    const upload = request(this.#url + path, { method, headers: { Authorization: `Bearer ${TOKEN}`, ...headers } });
    for (let sent = 0; sent < mebibytes; sent += 1) upload.write(MEBIBYTE_OF_WAV);
    const [[response]] = await Promise.all([once(upload, 'response'), once(upload.end(), 'finish')]);
    return [response.statusCode, JSON.parse(await text(response)).error];
  }

  /** Sets a room's password as its present holder, and keeps the new session. */
  async setPassword(room: PublicRoom, password: string): Promise<UnlockResult> {
    const change = { password, version: room.access.version };
    const { body } = await this.request<UnlockResult>('PUT', `/api/rooms/${room.id}/password`, change);
    if (body.token) this.tokens[room.id] = body.token;
    return body;
  }
}

export const WAV = Buffer.from('RIFF\0\0\0\0WAVE'.padEnd(300, '.'));
const MEBIBYTE_OF_WAV = Buffer.alloc(1024 * 1024, WAV);
