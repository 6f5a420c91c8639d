import type { StateSnapshot, Studio } from '../../../common/bridge.ts';
import { isDialogOpen } from '../kit/dialog.ts';
import type { RoomSaves } from './room-saves.ts';
import type { WindowState } from './window-state.ts';

/** What the window does when the library or the open room has become another. */
export interface RoomView {
  /** Shows the state as it is now. */
  render(): void;
  /** Silences and forgets everything that belongs to the open room. */
  leaveRoom(): void;
  /** Asks for the password when the open room is locked. */
  promptLockedRoom(): void;
}

/** Keeps the window in step with the library of the main process. */
export class LibraryFollower {
  readonly #studio: Pick<Studio, 'getState'>;
  readonly #state: WindowState;
  readonly #saves: Pick<RoomSaves, 'settingsWait' | 'dropSettings'>;
  readonly #view: RoomView;

  constructor({
    studio,
    state,
    saves,
    view,
  }: {
    studio: Pick<Studio, 'getState'>;
    state: WindowState;
    saves: Pick<RoomSaves, 'settingsWait' | 'dropSettings'>;
    view: RoomView;
  }) {
    this.#studio = studio;
    this.#state = state;
    this.#saves = saves;
    this.#view = view;
  }

  /** Asks for the library and shows it, whatever is under way. */
  async refresh(): Promise<void> {
    const state = this.#state;
    await this.#takeState();
    if (!state.room()) {
      state.selectedRoomId = state.data.rooms[0]?.id ?? '';
      // The main process must open the same room: its keys, imports and passwords go by it.
      if (state.selectedRoomId) await this.#takeState();
    }
    this.#view.render();
  }

  /** Asks again only when a change was saved meanwhile: the answer may be older, and would undo it on screen. */
  async #takeState(): Promise<void> {
    const state = this.#state;
    let snapshot: StateSnapshot;
    let epoch: number;
    do {
      epoch = state.epoch;
      snapshot = await this.#studio.getState(state.selectedRoomId);
    } while (epoch !== state.epoch);
    state.take(snapshot);
  }

  /** Takes a state that the main process pushed. One that comes at a bad moment is left to the next poll. */
  async takePush(snapshot: StateSnapshot): Promise<void> {
    const state = this.#state;
    const becameLocked = !state.roomLocked() && snapshot.rooms.find(({ id }) => id === state.selectedRoomId)?.locked;
    if (becameLocked) {
      state.epoch += 1;
      this.#saves.dropSettings();
      this.#view.leaveRoom();
      await this.#show(snapshot);
    } else if (this.#isQuiet()) {
      await this.#show(snapshot);
    }
  }

  async poll(): Promise<void> {
    if (!this.#isQuiet()) return;
    const { epoch, selectedRoomId } = this.#state;
    const snapshot = await this.#studio.getState(selectedRoomId);
    const isCurrent = epoch === this.#state.epoch && selectedRoomId === this.#state.selectedRoomId;
    if (isCurrent && this.#isQuiet()) await this.#show(snapshot);
  }

  /** Whether a new state can be taken without undoing or disturbing what the MC is doing. */
  #isQuiet(): boolean {
    return !this.#state.accessTransition && this.#state.busy === 0 && !this.#saves.settingsWait && !isDialogOpen();
  }

  async #show(snapshot: StateSnapshot): Promise<void> {
    const before = this.#state.data;
    this.#state.take(snapshot);
    if (this.#state.data === before) return;
    if (this.#state.room()) {
      this.#view.render();
    } else {
      this.#view.leaveRoom();
      await this.refresh();
    }
    this.#view.promptLockedRoom();
  }
}
