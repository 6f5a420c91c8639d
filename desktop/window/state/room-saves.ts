import type { ShownRoom, Studio } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { Dancer, Room, RoomPatch, RoomSettings } from '../../../common/room/room.ts';
import { STALE_ROOM } from '../../../common/room/room-rules.ts';
import type { Act } from '../kit/notices.ts';
import type { WindowState } from './window-state.ts';

export type RoomChange = Omit<RoomPatch, 'version'>;

/**
 * Changes a room, the open one unless another is named. Saves run one at a time, in the order of the calls; a function is
 * given the room as the saves before it left it, and may raise to save nothing.
 */
export type SaveRoom = (change: RoomChange | ((room: ShownRoom) => RoomChange), roomId?: string) => Promise<ShownRoom>;

const SETTINGS_DELAY_MS = 500;

export class RoomSaves {
  readonly #studio: Pick<Studio, 'api'>;
  readonly #state: WindowState;
  readonly #act: Act;
  readonly #checkDancers: (room: Room, dancers: readonly Dancer[]) => void;
  readonly #onSaved: () => void;
  readonly #refresh: () => Promise<void>;
  readonly #saves = new Chain();
  #waitingSettings: { roomId: string; settings: RoomSettings } | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor({
    studio,
    state,
    act,
    checkDancers,
    onSaved,
    refresh,
  }: {
    studio: Pick<Studio, 'api'>;
    state: WindowState;
    act: Act;
    /** Raises when Dancers can't be saved because of this PC's own keys. */
    checkDancers: (room: Room, dancers: readonly Dancer[]) => void;
    /** Shows the window's new state. */
    onSaved: () => void;
    /** Takes and shows the library as it is now. */
    refresh: () => Promise<void>;
  }) {
    this.#studio = studio;
    this.#state = state;
    this.#act = act;
    this.#checkDancers = checkDancers;
    this.#onSaved = onSaved;
    this.#refresh = refresh;
  }

  readonly saveRoom: SaveRoom = (change, roomId = this.#state.selectedRoomId) => {
    this.#state.busy += 1;
    return this.#saves.run(async () => {
      try {
        return await this.#send(change, roomId);
      } catch (error) {
        // While a dialog is open no newer room comes by itself, and every further try would be refused too.
        if (errorMessage(error) === STALE_ROOM) await this.#refresh().catch(() => {});
        throw error;
      } finally {
        this.#state.busy -= 1;
        this.#state.epoch += 1;
      }
    });
  };

  async #send(change: Parameters<SaveRoom>[0], roomId: string): Promise<ShownRoom> {
    const room = this.#state.data.rooms.find(({ id }) => id === roomId);
    if (!room) throw new Error('Phòng không còn tồn tại.');
    if (room.locked) throw new Error('Hãy mở khóa phòng trước khi lưu.');
    const fields = typeof change === 'function' ? change(room) : change;
    if (fields.dancers) this.#checkDancers(room, fields.dancers);
    const { version, baseVersion = null } = room;
    // Both tell the room that the change was made from: this PC's changes count on from the server's version.
    const patch = { version, baseVersion, ...fields };
    const answer = await this.#studio.api<Partial<ShownRoom>>('PATCH', `/api/rooms/${roomId}`, patch);
    const saved = this.#state.takeRoom(room, answer);
    this.#onSaved();
    return saved;
  }

  /** Mixer settings that the main process doesn't have yet. While they wait, no other state of the library is taken. */
  get settingsWait(): boolean {
    return this.#waitingSettings !== undefined;
  }

  /** Saves the mixer of the open room half a second after its last movement. */
  saveSettingsSoon(settings: RoomSettings): void {
    this.#waitingSettings = { roomId: this.#state.selectedRoomId, settings };
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#act(() => this.flushSettings()), SETTINGS_DELAY_MS);
  }

  /** Saves at once what waits, in the room it was set in. When it ends, every save called before has ended too. */
  async flushSettings(): Promise<void> {
    const waiting = this.#waitingSettings;
    this.dropSettings();
    if (waiting) await this.saveRoom({ settings: waiting.settings }, waiting.roomId);
    else await this.#saves.run(async () => {});
  }

  dropSettings(): void {
    clearTimeout(this.#timer);
    this.#waitingSettings = undefined;
  }
}
