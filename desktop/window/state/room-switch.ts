import type { Studio } from '../../../common/bridge.ts';
import type { RoomView } from './library-follower.ts';
import type { RoomSaves } from './room-saves.ts';
import type { WindowState } from './window-state.ts';

export const SELECTED_ROOM_KEY = 'selected-room';

/** Leaves the open room, for another one or locked. Meanwhile it counts as locked and nothing plays. */
export class RoomSwitch {
  readonly #studio: Pick<Studio, 'getState' | 'lockRoom' | 'connect' | 'getConfig'>;
  readonly #state: WindowState;
  readonly #saves: Pick<RoomSaves, 'flushSettings' | 'dropSettings'>;
  readonly #view: RoomView;
  readonly #storage: Pick<Storage, 'setItem'>;

  constructor({
    studio,
    state,
    saves,
    view,
    storage,
  }: {
    studio: Pick<Studio, 'getState' | 'lockRoom' | 'connect' | 'getConfig'>;
    state: WindowState;
    saves: Pick<RoomSaves, 'flushSettings' | 'dropSettings'>;
    view: RoomView;
    storage: Pick<Storage, 'setItem'>;
  }) {
    this.#studio = studio;
    this.#state = state;
    this.#saves = saves;
    this.#view = view;
    this.#storage = storage;
  }

  /** Opens another room. Answers false when there was nothing to do. */
  async switchRoom(id: string): Promise<boolean> {
    const state = this.#state;
    const previousId = state.selectedRoomId;
    if (id === previousId || state.accessTransition) return false;
    this.#beginLeaving();
    try {
      await this.#saves.flushSettings();
      if (state.room()) {
        await this.#studio.lockRoom(previousId);
        state.forgetRoom(previousId);
      }
      state.selectedRoomId = id;
      this.#storage.setItem(SELECTED_ROOM_KEY, id);
      state.take(await this.#studio.getState(id));
    } finally {
      this.#endLeaving();
    }
    return true;
  }

  /** Takes the rooms of another server and opens the first. */
  async changeServer(server: Parameters<Studio['connect']>[0]): Promise<void> {
    const state = this.#state;
    if (state.accessTransition) throw new Error('Phòng đã thay đổi.');
    this.#beginLeaving();
    try {
      await this.#saves.flushSettings();
      const snapshot = await this.#studio.connect(server);
      state.selectedRoomId = snapshot.rooms[0]?.id ?? '';
      this.#storage.setItem(SELECTED_ROOM_KEY, state.selectedRoomId);
      state.config = await this.#studio.getConfig();
      // The main process must open the same room: its keys, imports and passwords go by it.
      state.take(state.selectedRoomId ? await this.#studio.getState(state.selectedRoomId) : snapshot);
    } finally {
      this.#endLeaving();
    }
  }

  /** Locks the open room by hand, whatever fails on the way: only then is the first failure raised. */
  async lockCurrentRoom(): Promise<void> {
    const state = this.#state;
    if (state.accessTransition || !state.room()?.access.protected) return;
    this.#beginLeaving();
    const saving = await settle(this.#saves.flushSettings());
    const locking = await settle(this.#studio.lockRoom(state.selectedRoomId));
    this.#saves.dropSettings();
    state.forgetRoom(state.selectedRoomId);
    this.#endLeaving();
    for (const result of [saving, locking]) if (result.status === 'rejected') throw result.reason;
  }

  #beginLeaving(): void {
    this.#state.epoch += 1;
    this.#state.accessTransition = true;
    this.#view.leaveRoom();
  }

  #endLeaving(): void {
    this.#state.accessTransition = false;
    this.#view.render();
  }
}

async function settle(job: Promise<unknown>): Promise<PromiseSettledResult<unknown>> {
  const [result] = await Promise.allSettled([job]);
  return result;
}
