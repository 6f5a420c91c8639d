import { readFile } from 'node:fs/promises';
import { patiently, replaceFile } from '../common/node/replace-file.ts';
import { makeRoom } from '../common/room-rules.ts';
import { perRecord } from './per-record.ts';
import type { StoredRoom } from './room-access.ts';
import { type ServerState, type StoredAsset, validateStoredState } from './stored-state.ts';

/**
 * The server's state: in memory for every reader, and in its file after every change. Changes run one after the other;
 * readers never wait for them and never see a part of one.
 */
export class StateStore {
  readonly #file: string;
  #current: ServerState;
  #queue: Promise<unknown> = Promise.resolve();
  #closed = false;

  private constructor(file: string, state: ServerState) {
    this.#file = file;
    this.#current = state;
  }

  /** Reads and checks the state file, brings an older one up to date, and makes the first one of a new folder. */
  static async open(file: string): Promise<StateStore> {
    const text = await patiently(() => readFile(file, 'utf8')).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
    });
    const stored: unknown = text === undefined ? undefined : JSON.parse(text);
    const before = JSON.stringify(stored);
    const state = text === undefined ? firstState() : validateStoredState(stored);
    if (JSON.stringify(state) !== before) await atomicWrite(file, state);
    return new StateStore(file, state);
  }

  get current(): ServerState {
    return this.#current;
  }

  /**
   * Runs `change` on a draft of the state and answers its result once the draft is on the disk. Put new records into the
   * draft: those it holds are still the current state's. An error of the change or of the write leaves all as it was.
   */
  mutate<Result>(change: (draft: ServerState) => Result): Promise<Result> {
    const done = this.#queue.then(async () => {
      if (this.#closed) throw new Error('The server is stopping.');
      const draft = { ...this.#current };
      const result = change(draft);
      draft.revision += 1;
      await atomicWrite(this.#file, draft);
      this.#current = draft;
      return result;
    });
    this.#queue = done.catch(() => undefined);
    return done;
  }

  /** Ends when every change asked for so far has; later ones are refused. */
  async close(): Promise<void> {
    this.#queue = this.#queue.then(() => {
      this.#closed = true;
    });
    await this.#queue;
  }
}

function firstState(): ServerState {
  return { rooms: [makeRoom('Phòng live 01')], assets: [], revision: 1 };
}

function atomicWrite(filename: string, state: ServerState): Promise<void> {
  return replaceFile(filename, stateText(state), 0o600);
}

/**
 * The state as indented JSON, in pieces. Each record's text is made once and kept: turning a hundred full rooms into text
 * takes a second, in which an app that runs this server inside itself would answer no key.
 */
function* stateText({ rooms, assets, revision }: ServerState): Iterable<Uint8Array> {
  yield Buffer.from('{\n  "rooms": [');
  for (const [index, room] of rooms.entries()) {
    yield Buffer.from(index === 0 ? '\n    ' : ',\n    ');
    yield roomText(room);
  }
  yield Buffer.from(`\n  ],\n  "assets": `);
  yield assetsText(assets);
  yield Buffer.from(`,\n  "revision": ${revision}\n}\n`);
}

const roomText = perRecord((room: StoredRoom) => Buffer.from(indented(room, '    ')));
const assetsText = perRecord((assets: readonly StoredAsset[]) => Buffer.from(indented(assets, '  ')));

/** The lines of a value's JSON after the first begin with `margin`. A text in it holds no line break: JSON escapes them. */
function indented(value: unknown, margin: string): string {
  return JSON.stringify(value, null, 2).replaceAll('\n', `\n${margin}`);
}
