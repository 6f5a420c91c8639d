import { randomBytes } from 'node:crypto';
import { fail, HttpError } from '../common/http-error.ts';
import { isId, isRecord } from '../common/record-checks.ts';
import { assetIdsOf, roomAccess, type StoredRoom } from './room-access.ts';

/** The session token that a caller holds for each room id. */
export type RoomTokens = ReadonlyMap<string, string>;

const SESSION_MS = 12 * 60 * 60 * 1000;
const ATTEMPT_WINDOW_MS = 60_000;
const MAX_FAILURES = 5;
const MAX_RUNNING = 4;
const MAX_RECORDS = 10_000;

interface Session {
  roomId: string;
  version: number;
  expires: number;
}

interface Attempts {
  failures: number;
  active: number;
  until: number;
}

/** Who has opened which room, and how often somebody tried. Lives in memory only: a restart ends every session. */
export class RoomSessions {
  readonly #now: () => number;
  readonly #sessions = new Map<string, Session>();
  readonly #attempts = new Map<string, Attempts>();
  #running = 0;

  /** `now` must never go back, as the machine's clock does when it is set: right passwords would be refused until then. */
  constructor(now: () => number = () => performance.now()) {
    this.#now = now;
  }

  allowed(room: StoredRoom, tokens: RoomTokens): boolean {
    const access = roomAccess(room);
    if (!access.protected) return true;
    const token = tokens.get(room.id) ?? '';
    const session = this.#sessions.get(token);
    if (!session) return false;
    if (session.expires <= this.#now()) {
      this.#sessions.delete(token);
      return false;
    }
    return session.roomId === room.id && session.version === access.version;
  }

  require(room: StoredRoom, tokens: RoomTokens): void {
    if (!this.allowed(room, tokens)) fail(423, 'This room is locked. Enter its password to open it.');
  }

  /** A new session token; null for a room that needs none. */
  issue(room: StoredRoom): string | null {
    const access = roomAccess(room);
    if (!access.protected) return null;
    const now = this.#now();
    for (const [token, { expires }] of this.#sessions) {
      if (expires <= now) this.#sessions.delete(token);
    }
    for (const oldest of this.#sessions.keys()) {
      if (this.#sessions.size < MAX_RECORDS) break;
      this.#sessions.delete(oldest);
    }
    const token = randomBytes(32).toString('base64url');
    this.#sessions.set(token, { roomId: room.id, version: access.version, expires: now + SESSION_MS });
    return token;
  }

  revoke(roomId: string, token: string | undefined): void {
    if (token && this.#sessions.get(token)?.roomId === roomId) this.#sessions.delete(token);
  }

  revokeRoom(roomId: string): void {
    for (const [token, session] of this.#sessions) {
      if (session.roomId === roomId) this.#sessions.delete(token);
    }
  }

  /**
   * Runs a check of a secret, at most five wrong ones a minute for a room, address and kind. Checks that still run count
   * as wrong, so that sending them all at once gains nothing.
   */
  async attempt<Result>(
    roomId: string,
    address: string,
    kind: 'password' | 'recovery',
    operation: () => Promise<Result>,
  ): Promise<Result> {
    const key = `${roomId}:${address}:${kind}`;
    const now = this.#now();
    for (const [old, { active, until }] of this.#attempts) {
      if (active === 0 && until <= now) this.#attempts.delete(old);
    }
    if (this.#attempts.size >= MAX_RECORDS || this.#running >= MAX_RUNNING) {
      fail(429, 'Too many room unlock requests. Try again shortly.');
    }
    const record = this.#attempts.get(key) ?? { failures: 0, active: 0, until: now + ATTEMPT_WINDOW_MS };
    if (record.failures + record.active >= MAX_FAILURES) {
      fail(429, 'Too many incorrect attempts. Wait one minute before trying again.');
    }

    this.#attempts.set(key, record);
    record.active += 1;
    this.#running += 1;
    try {
      const result = await operation();
      this.#attempts.delete(key);
      return result;
    } catch (error) {
      if (error instanceof HttpError && error.status === 403) record.failures += 1;
      throw error;
    } finally {
      record.active -= 1;
      this.#running -= 1;
    }
  }
}

/** Reads the header `X-Room-Tokens`: a JSON object from room id to session token. */
export function parseRoomTokens(header: string | string[] | undefined): RoomTokens {
  if (header === undefined) return new Map();
  const entries = readEntries(header);
  if (entries.length > 100 || !entries.every(isRoomToken)) fail(400, BAD_HEADER);
  return new Map(entries);
}

function isRoomToken(entry: [id: string, token: unknown]): entry is [id: string, token: string] {
  const [id, token] = entry;
  return isId(id) && typeof token === 'string' && /^[A-Za-z0-9_-]{43}$/.test(token);
}

const BAD_HEADER = 'Invalid X-Room-Tokens header.';

function readEntries(header: string | string[]): [string, unknown][] {
  if (typeof header !== 'string' || Buffer.byteLength(header) > 12_288) fail(400, BAD_HEADER);
  try {
    const value: unknown = JSON.parse(header);
    if (isRecord(value)) return Object.entries(value);
  } catch {
    // Refused below, like any other value that is no object.
  }
  return fail(400, BAD_HEADER);
}

/** The audio files that a caller may see: all but those that only locked rooms use. */
export function visibleAssetIds(
  { rooms, assets }: { readonly rooms: readonly StoredRoom[]; readonly assets: readonly { readonly id: string }[] },
  sessions: RoomSessions,
  tokens: RoomTokens,
): Set<string> {
  const { open = [], locked = [] } = Object.groupBy(rooms, (room) =>
    sessions.allowed(room, tokens) ? 'open' : 'locked',
  );
  const withheld = new Set(locked.flatMap(assetIdsOf));
  if (withheld.size > 0) for (const id of open.flatMap(assetIdsOf)) withheld.delete(id);
  return new Set(assets.map(({ id }) => id).filter((id) => !withheld.has(id)));
}
