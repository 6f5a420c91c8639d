import type { RoomLiveConfig } from '../../../common/live/live-config.ts';
import {
  MAX_PRESET_NAME,
  PRESET_KEYS,
  PRESET_MODES,
  PRESET_NAMES,
  type PresetMode,
} from '../../../common/live/presets.ts';
import { isRecord, isWhole } from '../../../common/record-checks.ts';
import { cut, refuse } from '../checks.ts';

// The games read their settings from the room's configuration alone. The phần chơi in use of a mode always holds the same.

type Settings = Readonly<Record<string, unknown>>;

export interface PresetEntry {
  readonly id: string;
  readonly name: string;
  readonly mode: PresetMode;
  /** The keys of its mode and no others; they are checked when they are put in use. */
  readonly config: Settings;
}

/** The phần chơi of a room. */
export interface PresetSet {
  readonly list: readonly PresetEntry[];
  /** The id of the one in use; null when the mode has none. */
  readonly active: Readonly<Record<PresetMode, string | null>>;
  /** The highest number that an id has had. None is given twice: a page may still hold changes for a deleted one. */
  readonly seq: number;
}

/** The stored set, or until the MC makes one, a phần chơi a mode with the settings that the room has. */
export function presetState(stored: unknown, config: RoomLiveConfig): PresetSet {
  const byDefault = (mode: PresetMode) => ({
    id: `m-${mode}`,
    name: PRESET_NAMES[mode],
    mode,
    config: settingsOf(mode, config),
  });
  return normalizePresets(stored) ?? presetSet(PRESET_MODES.map(byDefault), {}, 0);
}

/** A set in which every mode that has any has one in use: the one wanted, else its first. */
export function presetSet(list: readonly PresetEntry[], wanted: Settings, seq: number): PresetSet {
  const inUse = (mode: PresetMode) => {
    const ids = list.filter((entry) => entry.mode === mode).map(({ id }) => id);
    return [mode, ids.find((id) => id === wanted[mode]) ?? ids[0] ?? null];
  };
  return { list, active: Object.fromEntries(PRESET_MODES.map(inUse)), seq };
}

/** Refuses a change that a page has made for another phần chơi than the one in use. */
export function presetCheck(set: PresetSet, presetFor: unknown): void {
  const { mode, id } = isRecord(presetFor) ? presetFor : {};
  if (!isPresetMode(mode) || !(id === null || typeof id === 'string')) refuse('Phần chơi của thay đổi không hợp lệ.');
  if (set.active[mode] !== id) {
    refuse('Phần chơi đang dùng đã đổi: thay đổi chưa lưu của phần chơi trước không được lưu vào phần chơi này.');
  }
}

/** What to store after a change of settings: those in use of the modes that it names have taken them over. */
export function presetSync(stored: unknown, patch: Settings, next: RoomLiveConfig): unknown {
  const set = normalizePresets(stored);
  const follows = ({ id, mode }: PresetEntry) =>
    set?.active[mode] === id && PRESET_KEYS[mode].some((key) => patch[key] !== undefined);
  if (!set?.list.some(follows)) return stored;
  const list = set.list.map((entry) => (follows(entry) ? { ...entry, config: settingsOf(entry.mode, next) } : entry));
  return { ...set, list };
}

/** What a phần chơi of that mode holds of a configuration. */
export function settingsOf(mode: PresetMode, config: object): Settings {
  const keys: readonly string[] = PRESET_KEYS[mode];
  return Object.fromEntries(Object.entries(config).filter(([key]) => keys.includes(key)));
}

export function isPresetMode(value: unknown): value is PresetMode {
  return PRESET_MODES.some((mode) => mode === value);
}

/** A stored set without what is broken in it; null when nothing usable is left. */
function normalizePresets(stored: unknown): PresetSet | null {
  if (!isRecord(stored) || !Array.isArray(stored.list)) return null;
  const entries = new Map<string, PresetEntry>();
  for (const entry of stored.list.map(readEntry)) if (entry && !entries.has(entry.id)) entries.set(entry.id, entry);
  if (entries.size === 0) return null;
  const numbers = [...entries.keys()].map((id) => Number(/^p(\d{1,9})$/.exec(id)?.[1] ?? 0));
  const seq = Math.max(isWhole(stored.seq, 1, Number.MAX_SAFE_INTEGER / 2) ? stored.seq : 0, ...numbers);
  return presetSet([...entries.values()], isRecord(stored.active) ? stored.active : {}, seq);
}

function readEntry(stored: unknown): PresetEntry | null {
  const { id, name, mode, config } = isRecord(stored) ? stored : {};
  if (typeof id !== 'string' || !/^[a-z0-9-]{1,24}$/.test(id) || !isPresetMode(mode)) return null;
  if (typeof name !== 'string' || !name.trim() || !isRecord(config)) return null;
  // An account or a roster in an edited file must never be put in use with it.
  return { id, name: cut(name.trim(), MAX_PRESET_NAME), mode, config: settingsOf(mode, config) };
}
