import { byId } from '../../../common/page/by-id.ts';
import type { RoomSettings } from '../../../common/room/room.ts';
import type { Area, Desk } from '../desk.ts';
import { setSlider } from '../kit/controls.ts';
import { createWatch } from '../kit/watch.ts';
import type { RoomSaves } from '../state/room-saves.ts';

/** A manual duck's speed of 1 fades in this time. */
const DUCK_MS = 200;

/** Carries the levels of the room and of this PC to the engine. */
export function createLevels(
  { engine, settings, saveSettings }: Desk,
  saves: Pick<RoomSaves, 'settingsWait'>,
): Area & {
  /** Hands this PC's levels to the engine, after one has changed. */
  apply(): void;
  /** Sounds as the mixer stands, before the room holds it. */
  mix(settings: RoomSettings): void;
} {
  const master = byId('master-volume', HTMLInputElement);
  const masterValue = byId('master-value');
  const isOther = createWatch();
  /** The room's levels that sound now; none while it is locked. */
  let mixed: RoomSettings | undefined;

  master.addEventListener('input', () => {
    settings.masterVolume = master.valueAsNumber;
    saveSettings();
    showMaster();
    apply();
  });
  showMaster();

  function showMaster(): void {
    setSlider(master, settings.masterVolume);
    masterValue.textContent = `${Math.round(settings.masterVolume)}%`;
  }

  function mix(next: RoomSettings | undefined): void {
    mixed = next;
    apply();
  }

  function apply(): void {
    if (!mixed) return;
    const { manualDuck, masterVolume, duckEnabled } = settings;
    engine.setEffectsVolume((mixed.effectsVolume * masterVolume) / 100);
    engine.setMusicVolume((mixed.musicVolume * masterVolume) / 100);
    engine.setDuckSettings({
      duckLevel: mixed.duckLevel,
      threshold: mixed.threshold,
      attackMs: 100,
      releaseMs: mixed.releaseMs,
      manualTarget: manualDuck.target,
      manualLevel: manualDuck.level,
      manualAttackMs: manualDuck.speed * DUCK_MS,
      manualReleaseMs: manualDuck.speed * DUCK_MS,
      duckOnEffects: manualDuck.onEffects,
      effectDuckLevel: manualDuck.effectLevel,
    });
    engine.setDucking(duckEnabled);
  }

  return {
    apply,
    mix,
    draw: (room) => {
      // Until the mixer is saved, what it set goes before what the room still holds.
      if (!saves.settingsWait && isOther(room?.settings)) mix(room?.settings);
    },
  };
}
