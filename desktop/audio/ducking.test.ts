/*
 * Feeds made-up levels, mixes and times to the speech controller and to `Ducking`, so no audio
 * plays and no clock runs. Both objects carry their gain from one call to the next, so the calls
 * depend on their order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Ducking, DuckingController } from './ducking.ts';

test('speech lowers the music fast, and it comes back slowly after a hold', () => {
  const controller = new DuckingController();
  let time = 0;
  const steps = (count: number, level: number) =>
    Array.from({ length: count }, () => {
      time += 25;
      return Number(controller.step(level, time).gain.toFixed(3));
    });
  // A level right at the threshold is speech; the first measurement only starts the clock.
  assert.deepEqual(steps(5, 0.045), [1, 0.394, 0.259, 0.229, 0.222]);
  steps(20, 0.5);
  // Speech was last heard at 625 ms. Seven steps reach 175 ms, inside the 180 ms hold; the eighth,
  // at 200 ms, starts the release.
  assert.deepEqual(steps(8, 0.044), [0.22, 0.22, 0.22, 0.22, 0.22, 0.22, 0.22, 0.299]);
  assert.equal(steps(27, 0).at(-1), 0.961);
});

test('ducking by hand falls to an output level, in a straight line, and only what sounds', () => {
  const ducking = new Ducking();
  const mix = { musicPlaying: true, effectsSounding: false, musicVolume: 0.6, effectsVolume: 1 };
  const gains = (timeMs: number, changes = {}) => {
    const { music, effects } = ducking.gains({ timeMs, aheadMs: 0 }, { ...mix, ...changes });
    return [Number(music.toFixed(3)), Number(effects.toFixed(3))];
  };
  ducking.manual = true;
  assert.deepEqual(gains(1000, { musicPlaying: false }), [1, 1]);
  assert.deepEqual(gains(2000), [1, 1]);
  // The line began at 2000 ms towards 0.05 / 0.6 = 0.083; half of the 100 ms attack gives 0.542.
  assert.deepEqual(gains(2050), [0.542, 1]);
  assert.deepEqual(gains(2100), [0.083, 1]);
  // However soft the music, at most 30 % of it are left; silent music is left alone.
  gains(3000, { musicVolume: 0.1 });
  assert.deepEqual(gains(4000, { musicVolume: 0.1 }), [0.3, 1]);
  gains(5000, { musicVolume: 0 });
  assert.deepEqual(gains(6000, { musicVolume: 0 }), [1, 1]);
  // Level 7 is clamped to 1, so the cap of 0.3 decides.
  ducking.configure({ manualTarget: 'effects', duckOnEffects: false, manualLevel: 7, manualAttackMs: Number.NaN });
  gains(7000, { effectsSounding: true });
  assert.deepEqual(gains(7100, { effectsSounding: true }), [1, 0.3]);
});
