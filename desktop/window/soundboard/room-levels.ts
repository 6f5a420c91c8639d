import type { ShownRoom } from '../../../common/bridge.ts';
import type { Desk } from '../desk.ts';

/** The levels that new rooms used to have, too low beside a limiter. */
const OLD_DEFAULTS = { effectsVolume: 0.85, musicVolume: 0.65 };

/** Raises the old default levels of a room, once per PC: levels that the MC sets later stay. */
export async function raiseOldLevels({ settings, saveSettings, saveRoom }: Desk, room: ShownRoom): Promise<void> {
  if (settings.volumeRooms.includes(room.id)) return;
  const { effectsVolume, musicVolume } = room.settings;
  if (effectsVolume === OLD_DEFAULTS.effectsVolume && musicVolume === OLD_DEFAULTS.musicVolume) {
    await saveRoom((current) => ({ settings: { ...current.settings, effectsVolume: 1, musicVolume: 1 } }), room.id);
  }
  settings.volumeRooms.push(room.id);
  saveSettings();
}
