/*
 * Fills one page from two stores. The app's preferences are read through `studio` at the start and
 * saved as patches, whose answer replaces the local copy; the window's settings are changed in
 * place, saved and drawn again. `draw` serves both, and leaves the controls of the preferences
 * alone until these have been read. The storage figures belong to neither store and are read at
 * each opening.
 */
import type { Preferences } from '../../../common/bridge.ts';
import { byId } from '../../../common/page/by-id.ts';
import { LOCALES, tr } from '../../../common/texts/i18n.ts';
import { clampedNumber } from '../../audio/playback.ts';
import { applyPlaybackMotion } from '../deck/playback-motion.ts';
import type { Desk } from '../desk.ts';
import { setSlider } from '../kit/controls.ts';
import { setText } from '../kit/elements.ts';
import type { SettingsPage } from './settings-page.ts';

/** Language, start, floating window and how pads behave; partly the app's preferences, partly this window's settings. */
export function createGeneralPage({ studio, settings, saveSettings, toast, act }: Desk): SettingsPage {
  const language = byId('app-language', HTMLSelectElement);
  const motion = byId('playback-motion', HTMLSelectElement);
  const launch = byId('launch-at-login', HTMLInputElement);
  const floating = byId('floating-enabled', HTMLInputElement);
  const opacity = byId('floating-opacity', HTMLInputElement);
  const opacityValue = byId('floating-opacity-value');
  const effectsBehavior = byId('effects-behavior', HTMLSelectElement);
  const effectsPlayback = byId('effects-playback', HTMLSelectElement);
  const volumeStep = byId('volume-step', HTMLInputElement);
  const quickEdit = byId('quick-edit', HTMLInputElement);
  const folder = byId('storage-folder', HTMLInputElement);
  const size = byId('storage-size');
  /** As they were read or saved last; none before the start. */
  let preferences: Preferences | undefined;

  function draw(): void {
    effectsBehavior.value = settings.effectsBehavior;
    effectsPlayback.value = settings.effectsPlayback;
    volumeStep.value = String(settings.volumeStep);
    quickEdit.checked = settings.quickEdit;
    // The class sits on the body, so drawing this page also switches quick editing for the rest of
    // the window.
    document.body.classList.toggle('quick-edit-off', !settings.quickEdit);
    if (!preferences) return;
    language.value = preferences.language;
    // The call applies the motion to the window and returns the value that the list shows.
    motion.value = applyPlaybackMotion(preferences.playbackMotion);
    launch.checked = preferences.launchAtLogin;
    floating.checked = preferences.floatingEnabled;
    setSlider(opacity, preferences.floatingOpacity * 100);
    showOpacity();
  }

  function showOpacity(): void {
    setText(opacityValue, `${opacity.value}%`);
  }

  async function savePreference(patch: Partial<Preferences>): Promise<void> {
    // When the call fails, the assignment is never reached and `preferences` keeps what was read
    // or saved before.
    preferences = await studio.setPreferences(patch);
    draw();
  }
  /** A choice that couldn't be saved goes back to what holds. */
  async function saveOrGoBack(patch: Partial<Preferences>): Promise<void> {
    // `act` takes the failure and still lets the next line run, which puts the control back from
    // `preferences`. After a success this draws the same values a second time.
    await act(() => savePreference(patch));
    draw();
  }

  language.addEventListener('change', () =>
    act(async () => {
      // A failed save throws here, so the message about restarting follows only a language that
      // was saved.
      await savePreference({ language: LOCALES.find((code) => code === language.value) });
      toast(tr('Đã lưu ngôn ngữ. Đóng rồi mở lại Tolvrin để áp dụng.'));
    }),
  );
  // The motion is applied before it is saved. If saving fails, `draw` applies the former one
  // again.
  motion.addEventListener('change', () => saveOrGoBack({ playbackMotion: applyPlaybackMotion(motion.value) }));
  launch.addEventListener('change', () => saveOrGoBack({ launchAtLogin: launch.checked }));
  floating.addEventListener('change', () => saveOrGoBack({ floatingEnabled: floating.checked }));
  // While the slider moves, only the number beside it follows; the preference is saved once, on
  // `change`. A slider at 85 is saved as 0.85.
  opacity.addEventListener('input', showOpacity);
  opacity.addEventListener('change', () => act(() => savePreference({ floatingOpacity: opacity.valueAsNumber / 100 })));

  // The change comes first, so that the corrected value is what gets saved and drawn back into the
  // control.
  function keep(change: () => void): void {
    change();
    saveSettings();
    draw();
  }
  effectsBehavior.addEventListener('change', () =>
    keep(() => {
      settings.effectsBehavior = effectsBehavior.value === 'stop' ? 'stop' : 'pause';
    }),
  );
  effectsPlayback.addEventListener('change', () =>
    keep(() => {
      settings.effectsPlayback = effectsPlayback.value === 'overlap' ? 'overlap' : 'single';
    }),
  );
  volumeStep.addEventListener('change', () =>
    keep(() => {
      // Steps are multiples of 5 from 5 to 100: 23 / 5 is 4.6, rounds to 5 and gives 25. Clamping
      // before rounding keeps an entry of 2 from becoming 0.
      settings.volumeStep = Math.round(clampedNumber(volumeStep.value, 0, 5, 100) / 5) * 5;
    }),
  );
  quickEdit.addEventListener('change', () =>
    keep(() => {
      settings.quickEdit = quickEdit.checked;
    }),
  );
  byId('storage-open').addEventListener('click', () => act(() => studio.openStorageFolder()));

  return {
    draw,
    start: async () => {
      preferences = await studio.getPreferences();
      draw();
    },
    open: async () => {
      const { directory, bytes, fileCount, truncated } = await studio.getStorageInfo();
      folder.value = directory;
      const part = truncated ? tr(' (thống kê một phần)') : '';
      // A megabyte is 1024 * 1024 bytes here, so 5242880 bytes read as "5.0". The last part is
      // empty unless the count was cut short.
      setText(size, tr('{0} MB · {1} tệp{2}', [(bytes / 1024 ** 2).toFixed(1), fileCount, part]));
    },
  };
}
