import { readFileSync } from 'node:fs';
import { errorMessage } from '../../../common/error-message.ts';
import { pause } from '../../../common/node/pause.ts';
import { replaceFileSync } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { refuse } from '../checks.ts';
import { setAside } from '../set-aside.ts';

/** The settings of one room as the file holds them. Replaced, never changed. */
export type StoredRoom = Readonly<Record<string, unknown>>;

/** A stored part of a room that this version can't read: a newer one may have written it. */
export interface UnreadPart {
  key: string;
  /** The live page on which the MC sets it. */
  page?: string | undefined;
}

/** What the file holds beside a room's settings: how far its games and tools have come. */
const STATE_KEYS = [
  'duelState',
  'soloState',
  'multipkState',
  'tudoState',
  'giaiState',
  'extrasState',
  'pkStar',
] as const;
export type StateKey = (typeof STATE_KEYS)[number];
type RoomStates = Readonly<Partial<Record<StateKey, unknown>>>;

type Rooms = ReadonlyMap<string, StoredRoom>;

/**
 * The live configuration of this PC, read once and kept in memory. A setting that can't be written changes nothing. A
 * state holds all the same, for a match must move on with the ledger; the next write takes it along.
 */
export class LiveConfigFile {
  /** Where the file lies now, when it could not be read at this start. */
  readonly setAside: string | undefined;
  readonly #path: string;
  #rooms = new Map<string, StoredRoom>();
  /** Apart from the settings, so that a step of a game doesn't have them checked again. */
  readonly #states = new Map<string, RoomStates>();
  #others: ReadonlyMap<string, unknown>;

  /** A missing file is an empty configuration. One that can't be read is set aside, for someone to look at. */
  constructor(path: string) {
    this.#path = path;
    const { config, setAside } = readConfig(path);
    const { rooms, ...others } = config;
    this.setAside = setAside;
    this.#others = new Map(Object.entries(others));
    for (const [roomId, room] of Object.entries(isRecord(rooms) ? rooms : {})) {
      if (!isRecord(room)) continue;
      const fields = Object.entries(room);
      this.#rooms.set(roomId, Object.fromEntries(fields.filter(([key]) => !isStateKey(key))));
      this.#states.set(roomId, Object.fromEntries(fields.filter(([key]) => isStateKey(key))));
    }
  }

  /** By room id, in the order in which the rooms were first configured. */
  get rooms(): Rooms {
    return this.#rooms;
  }

  setRoom(roomId: string, room: StoredRoom): void {
    this.#save(new Map(this.#rooms).set(roomId, room), this.#others);
  }

  /** Takes a change of settings back, in memory also when the file can't be written. */
  restoreRoom(roomId: string, room: StoredRoom): void {
    this.#rooms.set(roomId, room);
    this.#save(this.#rooms, this.#others);
  }

  state(roomId: string, key: StateKey): unknown {
    return this.#states.get(roomId)?.[key];
  }

  /** A failure to write is raised. A state that changes in place is written as it then is with every later write. */
  setStates(roomId: string, states: RoomStates): void {
    this.#states.set(roomId, { ...this.#states.get(roomId), ...states });
    if (!this.#rooms.has(roomId)) this.#rooms.set(roomId, {});
    this.#save(this.#rooms, this.#others);
  }

  /** A value that belongs to the PC and not to a room. */
  get(key: string): unknown {
    return this.#others.get(key);
  }

  /** Undefined removes it. `patient`: see `replaceFileSync`. */
  set(key: string, value: unknown, { patient = true } = {}): void {
    this.#save(this.#rooms, new Map(this.#others).set(key, value), patient);
  }

  #save(rooms: Map<string, StoredRoom>, others: ReadonlyMap<string, unknown>, patient = true): void {
    const entries = [...rooms].map(([roomId, room]) => [roomId, { ...room, ...this.#states.get(roomId) }]);
    const config = { ...Object.fromEntries(others), rooms: Object.fromEntries(entries) };
    replaceFileSync(this.#path, JSON.stringify(config, null, 2), patient);
    this.#rooms = rooms;
    this.#others = others;
  }
}

function isStateKey(key: string): boolean {
  return STATE_KEYS.some((stateKey) => stateKey === key);
}

function readConfig(path: string): { config: Record<string, unknown>; setAside?: string } {
  try {
    // An editor may have put a byte order mark before it.
    const config: unknown = JSON.parse(readPatiently(path)?.replace(/^\ufeff/, '') ?? '{}');
    return isRecord(config) && isRecord(config.rooms ?? {}) ? { config } : refuse('tệp không phải cấu hình.');
  } catch (failure) {
    try {
      const aside = setAside(path);
      console.error(`Không đọc được cấu hình live, đã cất vào ${aside}:`, errorMessage(failure));
      return { config: {}, setAside: aside };
    } catch {
      throw new Error(`Không đọc được cấu hình live: ${errorMessage(failure)}`);
    }
  }
}

/** The text of the file, or null when there is none. A virus scanner or a backup may hold it for a moment. */
function readPatiently(path: string): string | null {
  for (let attempt = 1; ; attempt++) {
    try {
      return readFileSync(path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
      if (attempt === 20) throw error;
      pause(100);
    }
  }
}
