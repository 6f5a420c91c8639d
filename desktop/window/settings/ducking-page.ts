/*
 * Ties five controls and one button to `settings.manualDuck`. A change of a control rebuilds the
 * whole record from the page, saves it, hands it on and draws it back, so the fields end up
 * showing the values that were kept rather than the ones typed. The button takes its label and
 * highlight from the engine's status, not from the settings.
 */
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import { clampedNumber } from '../../audio/playback.ts';
import type { Desk } from '../desk.ts';
import { setText } from '../kit/elements.ts';
import type { SettingsPage } from './settings-page.ts';

/** How far and how fast sound gives way, by key and under effects. `applyLevels` hands it to the engine. */
export function createDuckingPage(
  { engine, settings, saveSettings, act }: Desk,
  { applyLevels, duck }: { applyLevels: () => void; duck: () => Promise<void> },
): SettingsPage {
  const speed = byId('duck-speed', HTMLInputElement);
  const level = byId('duck-manual-level', HTMLInputElement);
  const target = byId('duck-target', HTMLSelectElement);
  const onEffects = byId('duck-on-effects', HTMLInputElement);
  const effectLevel = byId('duck-effect-level', HTMLInputElement);
  const button = byId('manual-duck-toggle');

  function draw(): void {
    const { manualDuck } = settings;
    speed.value = String(manualDuck.speed);
    // The page counts in percent and the settings in shares. Rounding is needed because 0.29 * 100
    // gives 28.999999999999996.
    level.value = String(Math.round(manualDuck.level * 100));
    target.value = manualDuck.target;
    onEffects.checked = manualDuck.onEffects;
    effectLevel.value = String(Math.round(manualDuck.effectLevel * 100));
    follow(engine.status);
  }

  function follow({ manualDucking }: AudioStatus): void {
    setText(button, tr(manualDucking ? 'Khôi phục âm lượng' : 'Giảm âm ngay'));
    button.classList.toggle('primary', manualDucking);
  }

  function save(): void {
    // The last two numbers are the bounds: a typed level of 31 becomes 30 and is stored as 0.3. An
    // unknown target counts as 'both'.
    settings.manualDuck = {
      speed: clampedNumber(speed.value, 0, 0.2, 4),
      level: clampedNumber(level.value, 0, 0, 30) / 100,
      effectLevel: clampedNumber(effectLevel.value, 0, 0, 30) / 100,
      target: target.value === 'music' || target.value === 'effects' ? target.value : 'both',
      onEffects: onEffects.checked,
    };
    saveSettings();
    applyLevels();
    draw();
  }

  for (const control of [speed, level, target, onEffects, effectLevel]) control.addEventListener('change', save);
  button.addEventListener('click', () => act(duck));
  return { draw, follow };
}
