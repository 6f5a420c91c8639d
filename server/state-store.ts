import { readFile } from 'node:fs/promises';
import { Chain } from '../common/chain.ts';
import { jsonPieces } from '../common/node/json-pieces.ts';
import { passOverMissing } from '../common/node/missing-file.ts';
import { patiently, replaceFile } from '../common/node/replace-file.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import { parseDataFile } from './damaged-file.ts';
import { type ServerState, validateStoredState } from './stored-state.ts';

/**
 * The server's state: in memory for every reader, and in its file after every change. Changes run one after the other;
 * readers never wait for them and never see a part of one.
 */
export class StateStore {
  readonly #file: string;
  readonly #changes = new Chain();
  #current: ServerState;
  #closed = false;

  private constructor(file: string, state: ServerState) {
    this.#file = file;
    this.#current = state;
  }

  /** Reads and checks the state file, brings an older one up to date, and makes the first one of a new folder. */
  static async open(file: string): Promise<StateStore> {
    const text = await patiently(() => readFile(file, 'utf8')).catch(passOverMissing);
    const stored: unknown = text === null ? undefined : parseDataFile(text, file);
    const before = JSON.stringify(stored);
    const state = text === null ? firstState() : validateStoredState(stored);
    if (JSON.stringify(state) !== before) await write(file, state);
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
    return this.#changes.run(async () => {
      if (this.#closed) throw new Error('The server is stopping.');
      const draft = { ...this.#current };
      const result = change(draft);
      draft.revision += 1;
      await write(this.#file, draft);
      this.#current = draft;
      return result;
    });
  }

  /** Ends when every change asked for so far has; later ones are refused. */
  close(): Promise<void> {
    return this.#changes.run(async () => {
      this.#closed = true;
    });
  }
}

function firstState(): ServerState {
  return { rooms: [makeRoom('Phòng live 01')], assets: [], revision: 1 };
}

function write(file: string, state: ServerState): Promise<void> {
  return replaceFile(file, textOf(state), 0o600);
}

/** Made while it is written, so that an app that runs this server inside itself goes on answering keys. */
function* textOf(state: ServerState): Generator<Buffer> {
  yield* jsonPieces(state, 2);
  yield Buffer.from('\n');
}
