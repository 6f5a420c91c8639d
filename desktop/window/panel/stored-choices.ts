import { PRESET_MODES, type PresetMode } from '../../../common/live/presets.ts';
import { quietly } from '../../../common/quietly.ts';
import { tr } from '../../../common/texts/i18n.ts';

/** What the MC chose last on this PC. A page that sets it redraws by itself, or through its context. */
export interface StoredChoice<Value> {
  get(): Value;
  set(value: Value): void;
}

/** One of a few values, kept as its text. Whatever else is stored reads as `fallback`. */
export function storedChoice<Value extends string | number>(
  key: string,
  values: readonly Value[],
  fallback: Value,
): StoredChoice<Value> {
  return {
    get: () => {
      const stored = quietly(() => localStorage.getItem(key));
      return values.find((value) => String(value) === stored) ?? fallback;
    },
    set: (value) => void quietly(() => localStorage.setItem(key, String(value))),
  };
}

/** A switch that is on until the MC turns it off. */
export function storedSwitch(key: string): StoredChoice<boolean> {
  const choice = storedChoice(key, [0, 1], 1);
  return { get: () => choice.get() === 1, set: (on) => choice.set(on ? 1 : 0) };
}

/** Whether gifts play music by themselves. */
export const autoplay = storedSwitch('live-autoplay');

/** The way of playing that a room's live pages show. */
export function modeOf(roomId: string): StoredChoice<PresetMode> {
  return storedChoice(`live-mode:${roomId}`, PRESET_MODES, 'sticker');
}

/** Seconds; 0 is without a countdown. */
const ROUND_DURATIONS = [0, 60, 120, 180, 300, 600, 900, 1800];

/** How long the next plain round lasts. */
export const roundDuration = storedChoice('live-round-duration', ROUND_DURATIONS, 0);

export function roundDurationOptions(): [seconds: number, label: string][] {
  return ROUND_DURATIONS.map((seconds) => [seconds, seconds ? tr('{0} phút', [seconds / 60]) : tr('Không giới hạn')]);
}
