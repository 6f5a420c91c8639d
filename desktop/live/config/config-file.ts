import { readFileSync, renameSync } from 'node:fs';
import { errorMessage } from '../../../common/error-message.ts';
import { pause } from '../../../common/node/pause.ts';
import { replaceFileSync } from '../../../common/node/replace-file.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { refuse } from '../checks.ts';
import { localStamp } from '../local-stamp.ts';

/** What the file holds of one room: its settings, and beside them the state of its games. Replaced, never changed. */
export type StoredRoom = Readonly<Record<string, unknown>>;

type Rooms = ReadonlyMap<string, StoredRoom>;

/** The live configuration of this PC, read once and kept in memory. What can't be written to its file changes nothing. */
export class LiveConfigFile {
  readonly #path: string;
  #rooms: Rooms;
  #others: ReadonlyMap<string, unknown>;

  /** A missing file is an empty configuration. One that can't be read is set aside, for someone to look at. */
  constructor(path: string) {
    this.#path = path;
    const { rooms, ...others } = readConfig(path);
    const entries = isRecord(rooms) ? Object.entries(rooms) : [];
    this.#rooms = new Map(entries.filter((entry): entry is [string, StoredRoom] => isRecord(entry[1])));
    this.#others = new Map(Object.entries(others));
  }

  /** By room id, in the order in which the rooms were first configured. */
  get rooms(): Rooms {
    return this.#rooms;
  }

  setRoom(roomId: string, room: StoredRoom): void {
    this.#save(new Map(this.#rooms).set(roomId, room), this.#others);
  }

  /** A value that belongs to the PC and not to a room. */
  get(key: string): unknown {
    return this.#others.get(key);
  }

  /** Undefined removes it. */
  set(key: string, value: unknown): void {
    this.#save(this.#rooms, new Map(this.#others).set(key, value));
  }

  #save(rooms: Rooms, others: ReadonlyMap<string, unknown>): void {
    const config = { ...Object.fromEntries(others), rooms: Object.fromEntries(rooms) };
    replaceFileSync(this.#path, JSON.stringify(config, null, 2));
    this.#rooms = rooms;
    this.#others = others;
  }
}

function readConfig(path: string): Record<string, unknown> {
  try {
    const config: unknown = JSON.parse(readPatiently(path) ?? '{}');
    return isRecord(config) ? config : refuse('tệp không phải cấu hình.');
  } catch (failure) {
    const aside = `${path}.${localStamp(Date.now())}.hong`;
    try {
      renameSync(path, aside);
    } catch {
      throw new Error(`Không đọc được cấu hình live: ${errorMessage(failure)}`);
    }
    console.error(`Không đọc được cấu hình live, đã cất vào ${aside}:`, errorMessage(failure));
    return {};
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
