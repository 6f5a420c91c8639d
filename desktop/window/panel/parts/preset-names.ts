import { PRESET_NAMES, type PresetMode, type PresetView } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';

export function modeLabel(mode: PresetMode): string {
  return tr(PRESET_NAMES[mode]);
}

/** One that is still called after its mode speaks the app's language. */
export function presetName({ name, mode }: Pick<PresetView, 'name' | 'mode'>): string {
  return name === PRESET_NAMES[mode] ? modeLabel(mode) : name;
}

/** The ids with `from` just before `to`, or just after it; at the end when there is no `to`. */
export function moveTo(ids: readonly string[], from: string, to: string, after = false): string[] {
  const others = ids.filter((id) => id !== from);
  const place = others.indexOf(to);
  return others.toSpliced(place < 0 ? others.length : place + Number(after), 0, from);
}
