/*
 * Turns the JSON text under one storage key into complete settings and writes them back whole.
 * Fields are checked one by one, so a damaged value costs only its own default, while text that is
 * no record at all counts as an empty one. Reading can also write: a record without a
 * `volumeSchema` is brought up to date and saved before it is returned.
 */
import type { CommandKeys } from '../../../common/keys/shortcut-settings.ts';
import { isRecord } from '../../../common/record-checks.ts';

const STORAGE_KEY = 'device-settings';
/**
 * A stored latency must equal one of these exactly, or it is read as 0.08. `as const` keeps the
 * literal numbers, from which `audioLatency` gets its type.
 */
export const LATENCIES = [0.08, 0.16, 0.02] as const;

/** What the MC has set for this PC alone. Change the record in place, then save it. */
export interface DeviceSettings {
  /** Seconds; applies from the next start. */
  audioLatency: (typeof LATENCIES)[number];
  /**
   * 0 when the stored record has none. Once it is 2, a `masterVolume` of 76 is taken as the MC's
   * own choice and kept.
   */
  volumeSchema: number;
  /** Percent, 0 to 200. */
  masterVolume: number;
  shortcuts: boolean;
  shortcutMode: 'global' | 'local';
  commandKeysGlobal: CommandKeys;
  commandKeysLocal: CommandKeys;
  duckEnabled: boolean;
  /** Empty for the system's own choice, as is `outputDevice`. */
  micDevice: string;
  outputDevice: string;
  outputMuted: boolean;
  effectsBehavior: 'pause' | 'stop';
  effectsPlayback: 'single' | 'overlap';
  /** Percent. */
  volumeStep: number;
  quickEdit: boolean;
  manualDuck: ManualDuck;
  /** Rooms whose levels were looked at once. */
  volumeRooms: string[];
}

export interface ManualDuck {
  /** 0.2 to 4. */
  speed: number;
  /** Output levels, 0 to 0.3. */
  level: number;
  effectLevel: number;
  target: 'music' | 'effects' | 'both';
  onEffects: boolean;
}

/** Reads the settings; whatever is missing or unreadable takes its default. */
export function readDeviceSettings(storage: Pick<Storage, 'getItem' | 'setItem'>): DeviceSettings {
  const stored = parse(storage.getItem(STORAGE_KEY));
  const { commandKeysGlobal, commandKeysLocal, volumeRooms } = stored;
  const settings: DeviceSettings = {
    ...stored,
    audioLatency: LATENCIES.find((seconds) => seconds === stored.audioLatency) ?? 0.08,
    volumeSchema: numberOr(stored.volumeSchema, 0),
    masterVolume: numberOr(stored.masterVolume, 100),
    shortcuts: stored.shortcuts === true,
    shortcutMode: stored.shortcutMode === 'local' ? 'local' : 'global',
    commandKeysGlobal: readKeys(commandKeysGlobal),
    commandKeysLocal: readKeys(commandKeysLocal),
    duckEnabled: stored.duckEnabled !== false,
    micDevice: textOrEmpty(stored.micDevice),
    outputDevice: textOrEmpty(stored.outputDevice),
    outputMuted: stored.outputMuted === true,
    effectsBehavior: stored.effectsBehavior === 'stop' ? 'stop' : 'pause',
    effectsPlayback: stored.effectsPlayback === 'overlap' ? 'overlap' : 'single',
    volumeStep: numberOr(stored.volumeStep, 0) || 10,
    quickEdit: stored.quickEdit !== false,
    manualDuck: readManualDuck(stored.manualDuck),
    volumeRooms: Array.isArray(volumeRooms) ? volumeRooms.map(String) : [],
  };
  // Also true when nothing was stored, so the very first read saves the defaults. A stored 150
  // stays 150 here and only gets the new schema number.
  if (!settings.volumeSchema) {
    // 76 was the first default, when the slider ended at 100.
    if (settings.masterVolume === 76) settings.masterVolume = 100;
    settings.volumeSchema = 2;
    saveDeviceSettings(storage, settings);
  }
  return settings;
}

/**
 * Replaces the whole text. Fields that this code doesn't know survive, since reading spreads the
 * stored record before it sets the known ones.
 */
export function saveDeviceSettings(storage: Pick<Storage, 'setItem'>, settings: DeviceSettings): void {
  storage.setItem(STORAGE_KEY, JSON.stringify(settings));
}

function parse(text: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text ?? '{}');
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

function readKeys(value: unknown): CommandKeys {
  // An id whose key is no text stays, with an empty key: `{"a":5}` becomes `{"a":""}`.
  const entries = isRecord(value) ? Object.entries(value) : [];
  return Object.fromEntries(entries.map(([id, key]) => [id, textOrEmpty(key)]));
}

function readManualDuck(value: unknown): ManualDuck {
  const { speed, level, effectLevel, target, onEffects } = isRecord(value) ? value : {};
  return {
    speed: numberOr(speed, 0) || 2,
    level: numberOr(level, 0.05),
    effectLevel: numberOr(effectLevel, 0.05),
    target: target === 'music' || target === 'effects' ? target : 'both',
    onEffects: onEffects !== false,
  };
}

/**
 * Numbers in text form are refused: "80" gives the fallback. 0 passes, so where it would be
 * useless the caller adds `||`: a `volumeStep` of 0 becomes 10, but a duck `level` of 0 stays 0.
 */
function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

function textOrEmpty(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
