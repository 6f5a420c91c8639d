/*
 * Every change here takes the same path: read the room's set from `RoomConfigs`, refuse what may
 * not be, build a new set and hand it to `#commit`, which stores it and answers the new view.
 * Nothing is kept in this class between calls. Settings in use are held by the room itself, so
 * switching means writing an entry's config into the room together with the new active id. What is
 * being played is read from the ledger and `Rounds`, and blocks replacing or deleting only the
 * entry in use of a busy mode.
 */
import { MAX_PRESET_NAME, MAX_PRESETS, type PresetMode, type PresetsView } from '../../../common/live/presets.ts';
import { refuse } from '../checks.ts';
import type { LiveCore } from '../config/live-core.ts';
import { isPresetMode, type PresetEntry, type PresetSet, presetSet, settingsOf } from '../config/preset-set.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import { currentSession } from '../config/room-sessions.ts';
import { playedIn, type Rounds } from '../session/rounds.ts';

/**
 * One text for each action that a busy mode blocks.
 */
interface Refusals {
  apply: string;
  delete: string;
}

/**
 * Shared by sticker and free, because a round is what keeps either of them busy.
 */
const ROUND_RUNS: Refusals = {
  apply: 'Đang chạy vòng. Kết thúc vòng trước khi đổi phần chơi.',
  delete: 'Đang chạy vòng. Kết thúc vòng trước khi xóa phần chơi đang dùng.',
};

/** Why the phần chơi of a mode that is being played can't change. */
const BUSY: Readonly<Record<PresetMode, Refusals>> = {
  sticker: ROUND_RUNS,
  free: ROUND_RUNS,
  duel: {
    apply: 'Đang chạy Duel. Kết thúc Duel trước khi đổi phần chơi.',
    delete: 'Đang chạy Duel. Kết thúc Duel trước khi xóa phần chơi đang dùng.',
  },
  solo: {
    apply: 'Đang chạy Solo. Kết thúc Solo trước khi đổi phần chơi.',
    delete: 'Đang chạy Solo. Kết thúc Solo trước khi xóa phần chơi đang dùng.',
  },
  multipk: {
    apply: 'Multi-PK đang mở. Đóng Multi-PK trước khi đổi phần chơi.',
    delete: 'Multi-PK đang mở. Đóng Multi-PK trước khi xóa phần chơi đang dùng.',
  },
  tudo: {
    apply: 'Chế độ tự do đang mở. Đóng Chế độ tự do trước khi đổi phần chơi.',
    delete: 'Chế độ tự do đang mở. Đóng Chế độ tự do trước khi xóa phần chơi đang dùng.',
  },
  giai: {
    apply: 'Giải đang chạy. Đóng giải trước khi đổi phần chơi.',
    delete: 'Giải đang chạy. Đóng giải trước khi xóa phần chơi đang dùng.',
  },
};

/** What the MC does with a room's phần chơi: named copies of a game's settings, to switch between during a live. */
export class Presets {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  /**
   * Asked only for modes other than sticker and free, whose state comes from the ledger's current
   * round.
   */
  readonly #rounds: Rounds;

  constructor(core: LiveCore, rooms: RoomConfigs, rounds: Rounds) {
    this.#core = core;
    this.#rooms = rooms;
    this.#rounds = rounds;
  }

  /**
   * `active` maps a mode to one id, so at most one entry of each mode is shown in use, and none
   * where the mode has no id.
   */
  presetsView(roomId: string): PresetsView {
    const { list, active } = this.#rooms.presetState(roomId);
    return {
      list: list.map(({ id, name, mode }) => ({ id, name, mode, active: active[mode] === id })),
      locked: this.#locked(roomId),
    };
  }

  /** A copy of another one, or else of the settings in use of a mode. Answers its id. */
  presetAdd(roomId: string, name: unknown, mode: string, copyOf: string | null = null): string {
    // `copyOf` decides the mode as well as the settings; `mode` counts only without it.
    const set = this.#rooms.presetState(roomId);
    const source = copyOf === null ? this.#inUse(roomId, mode) : find(set, copyOf);
    if (set.list.length >= MAX_PRESETS) refuse(`Tối đa ${MAX_PRESETS} phần chơi mỗi phòng.`);
    // `seq` is the last number given and is stored with the set, so the id of a deleted entry
    // doesn't come back: with `seq` 2 and p1 and p2 gone, the next is p3. The loop steps over
    // numbers that the list already holds.
    let seq = set.seq + 1;
    while (set.list.some(({ id }) => id === `p${seq}`)) seq++;
    const entry = { id: `p${seq}`, name: cleanName(name), mode: source.mode, config: source.config };
    // No settings need to be written to the room. A mode without entries can only gain one from
    // the settings in use, so they match even if the new entry becomes the active one.
    this.#commit(roomId, presetSet([...set.list, entry], set.active, seq));
    return entry.id;
  }

  /**
   * The id stays, so what is in use is untouched. Two entries may bear the same name.
   */
  presetRename(roomId: string, id: string, name: unknown): PresetsView {
    const set = this.#rooms.presetState(roomId);
    const renamed = { ...find(set, id), name: cleanName(name) };
    return this.#commit(roomId, { ...set, list: set.list.map((entry) => (entry.id === id ? renamed : entry)) });
  }

  /** The first one left of its mode takes the place of one that was in use. */
  presetDelete(roomId: string, id: string): PresetsView {
    const set = this.#rooms.presetState(roomId);
    const { mode } = find(set, id);
    // Counts the entries of all modes: a single mode may well be left with none.
    if (set.list.length === 1) refuse('Phòng cần ít nhất một phần chơi.');
    const wasInUse = set.active[mode] === id;
    if (wasInUse && this.#isBusy(roomId, mode)) refuse(BUSY[mode].delete);
    const list = set.list.filter((entry) => entry.id !== id);
    // The order of the list picks the successor, so `presetReorder` has a say in it. Without one,
    // the room keeps its present settings.
    const successor = wasInUse ? list.find((entry) => entry.mode === mode) : undefined;
    return this.#commit(roomId, presetSet(list, set.active, set.seq), successor);
  }

  presetReorder(roomId: string, ids: readonly string[] | null): PresetsView {
    const set = this.#rooms.presetState(roomId);
    // Ids in the set differ, so equal length and every id present make it a full reordering: a
    // repeated id would leave another one out. Null fails at the length.
    const isOrder = ids?.length === set.list.length && set.list.every(({ id }) => ids.includes(id));
    if (!isOrder) refuse('Thứ tự phần chơi không hợp lệ.');
    return this.#commit(roomId, { ...set, list: ids.map((id) => find(set, id)) });
  }

  presetApply(roomId: string, id: string): { mode: PresetMode; changed: boolean } {
    const set = this.#rooms.presetState(roomId);
    const entry = find(set, id);
    const { mode } = entry;
    // Comes before the busy check: applying what is already in use succeeds even during a round
    // and writes nothing.
    if (set.active[mode] === id) return { mode, changed: false };
    if (this.#isBusy(roomId, mode)) refuse(BUSY[mode].apply);
    this.#commit(roomId, { ...set, active: { ...set.active, [mode]: id } }, entry);
    return { mode, changed: true };
  }

  /**
   * The settings come from the room, not from the active entry, so this also works for a mode that
   * has no entry.
   */
  #inUse(roomId: string, mode: string): Pick<PresetEntry, 'mode' | 'config'> {
    if (!isPresetMode(mode)) refuse('Chế độ không hợp lệ.');
    return { mode, config: settingsOf(mode, this.#rooms.roomConfig(roomId)) };
  }

  /** In one change, so that none is ever shown in use while its settings are not. */
  #commit(roomId: string, set: PresetSet, putInUse?: PresetEntry): PresetsView {
    // An empty change leaves the settings alone when only names, order or the list differ.
    this.#rooms.setRoomConfig(roomId, putInUse?.config ?? {}, set);
    return this.presetsView(roomId);
  }

  /** The modes by whose settings the running round is played. */
  #locked(roomId: string): PresetMode[] {
    const { ledger } = this.#core;
    const session = currentSession(ledger, roomId);
    // Without a session there is no round to ask for, and no mode is locked.
    const game = playedIn(session && ledger.sessions.currentRound(session.id));
    if (game === null) return [];
    return game === 'free' ? ['sticker', 'free'] : [game];
  }

  /** A Duel or a Solo that is over still stands on the widgets, but nothing more is played by its settings. */
  #isBusy(roomId: string, mode: PresetMode): boolean {
    if (mode === 'sticker' || mode === 'free') return this.#locked(roomId).includes(mode);
    const session = currentSession(this.#core.ledger, roomId);
    const standing = session && this.#rounds.standing(mode, roomId, session.id);
    // `standing` is null without a session. Multi-PK, the free mode and a tournament stay busy for
    // as long as they stand, under way or not.
    return standing !== null && (standing.underWay || (mode !== 'duel' && mode !== 'solo'));
  }
}

/**
 * Every method that takes an id goes through here, so an unknown one is refused before anything is
 * stored.
 */
function find({ list }: PresetSet, id: string): PresetEntry {
  return list.find((entry) => entry.id === id) ?? refuse('Không có phần chơi này.');
}

/**
 * Anything but a text counts as empty and is refused. The length is measured after cleaning, so
 * spaces at the ends don't use up the limit.
 */
function cleanName(given: unknown): string {
  const name = typeof given === 'string' ? given.trim().replace(/\s+/g, ' ') : '';
  return name && name.length <= MAX_PRESET_NAME ? name : refuse(`Tên phần chơi từ 1 đến ${MAX_PRESET_NAME} ký tự.`);
}
