/*
 * Ties the mixer's controls to the sound and to the room. A moved fader or a new release time goes
 * through keep, which hands the complete settings to the levels to be heard at once and to the
 * saves to be stored later. In the other direction, draw puts a room's settings on the controls,
 * but not while a save is waiting. The duck switch and the choice of microphone belong to this PC
 * and are kept in its own settings. follow shows what the engine reports about the microphone and
 * the ducking.
 */
import { byId } from '../../../common/page/by-id.ts';
import type { Room, RoomSettings } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area, Desk } from '../desk.ts';
import { setSlider } from '../kit/controls.ts';
import { setText } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import type { RoomSaves } from '../state/room-saves.ts';
import type { createLevels } from './levels.ts';

/** The room's levels, and how its music gives way to the microphone. */
export function createMixer(
  { engine, state, settings, saveSettings, act }: Desk,
  {
    levels,
    saves,
    refreshDevices,
  }: {
    levels: ReturnType<typeof createLevels>;
    saves: Pick<RoomSaves, 'saveSettingsSoon' | 'settingsWait'>;
    /** Lists the audio devices anew. */
    refreshDevices: () => Promise<void>;
  },
): Area {
  const faders = {
    effectsVolume: byId('effects-volume', HTMLInputElement),
    musicVolume: byId('music-volume', HTMLInputElement),
    duckLevel: byId('duck-level', HTMLInputElement),
    threshold: byId('mic-threshold', HTMLInputElement),
  };
  const release = byId('release-ms', HTMLSelectElement);
  const ducks = byId('duck-toggle', HTMLInputElement);
  const microphone = byId('mic-device', HTMLSelectElement);
  const micButton = byId('mic-toggle');
  const meter = byId('mic-meter');
  const micState = byId('mic-state');
  const duckState = byId('duck-state');
  const isOther = createWatch();

  for (const fader of Object.values(faders)) fader.addEventListener('input', keep);
  release.addEventListener('change', keep);
  ducks.checked = settings.duckEnabled;
  ducks.addEventListener('change', () => {
    settings.duckEnabled = ducks.checked;
    saveSettings();
    engine.setDucking(ducks.checked);
  });
  microphone.addEventListener('change', () => {
    settings.micDevice = microphone.value;
    saveSettings();
    // A running microphone changes over at once. One that is off stays off, and the choice is used
    // when it is next turned on.
    if (engine.status.micActive) void engine.startMic(microphone.value);
  });
  micButton.addEventListener('click', () => act(toggleMicrophone));

  async function toggleMicrophone(): Promise<void> {
    // Turning it off comes first and asks for no room; only starting goes through requireRoom.
    if (engine.status.micActive) {
      engine.stopMic();
      return;
    }
    state.requireRoom();
    await engine.startMic(microphone.value);
    // Devices have names only once the microphone was allowed.
    await refreshDevices();
  }

  /** Sounds like the controls stand, and saves them soon. */
  function keep(): void {
    // In a locked room a moved control is neither heard nor saved.
    if (state.roomLocked()) return;
    showValues();
    // Controls count in percent, the room in fractions: a fader at 40 becomes 0.4, and draw
    // multiplies by 100 again. The object is complete, because it takes the place of the former
    // settings and isn't merged into them.
    const mixed: RoomSettings = {
      effectsVolume: faders.effectsVolume.valueAsNumber / 100,
      musicVolume: faders.musicVolume.valueAsNumber / 100,
      duckLevel: faders.duckLevel.valueAsNumber / 100,
      threshold: faders.threshold.valueAsNumber / 100,
      releaseMs: Number(release.value),
      attackMs: 100,
    };
    levels.mix(mixed);
    saves.saveSettingsSoon(mixed);
  }

  function showValues(): void {
    for (const fader of Object.values(faders)) {
      const value = fader.parentElement?.querySelector('output');
      if (value) setText(value, `${fader.value}%`);
    }
  }

  function showRelease(releaseMs: number): void {
    // Removes the option added for an earlier value, so there is at most one of these in the list.
    release.querySelector('[data-own]')?.remove();
    release.value = String(releaseMs);
    // A select given a value that none of its options has reads as ''. A filled value therefore
    // means that a regular choice matched. Otherwise an option is added and selected: 900 gives
    // one that reads 0.9 sec, and keep can then read 900 back from the list instead of losing it.
    if (release.value) return;
    const own = new Option(tr('{0} sec', [releaseMs / 1000]), String(releaseMs), false, true);
    own.dataset.own = '';
    release.add(own);
  }

  function move(fader: HTMLInputElement, direction: 1 | -1): void {
    // With a volumeStep of 10, a fader at 40 goes to 50 or 30. keep then reads the slider itself,
    // so what is saved is what the slider holds.
    setSlider(fader, fader.valueAsNumber + direction * settings.volumeStep);
    keep();
  }

  return {
    commands: {
      __effects_up: () => move(faders.effectsVolume, 1),
      __effects_down: () => move(faders.effectsVolume, -1),
      __music_up: () => move(faders.musicVolume, 1),
      __music_down: () => move(faders.musicVolume, -1),
    },
    // While a save waits, the condition ends before the watch is asked, so the room's settings
    // aren't noted as seen without having been drawn.
    draw: (room: Room | undefined) => {
      // What the MC has just moved isn't in the room yet.
      if (!room || saves.settingsWait || !isOther(room.settings)) return;
      for (const name of ['effectsVolume', 'musicVolume', 'duckLevel', 'threshold'] as const) {
        setSlider(faders[name], room.settings[name] * 100);
      }
      showRelease(room.settings.releaseMs);
      showValues();
    },
    follow: ({ micActive, micLevel, ducking }) => {
      // The level is stretched by four and capped: 0.1 lights 40 percent, and 0.25 or more fills
      // the meter.
      const level = Math.round(Math.min(100, micLevel * 400));
      // The attribute doubles as a memory of the last level drawn, so an unchanged rounded level
      // costs no style change.
      if (meter.ariaValueNow !== String(level)) {
        meter.ariaValueNow = String(level);
        meter.style.setProperty('--lit', String(level / 100));
      }
      setText(micState, tr(micActive ? 'Đang nhận mức âm' : 'Micro đang tắt'));
      setText(duckState, tr(ducking ? 'Đang giảm nhạc' : 'Nhạc bình thường'));
      setText(micButton, tr(micActive ? 'Tắt micro' : 'Bật micro'));
    },
  };
}
