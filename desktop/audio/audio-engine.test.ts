import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/test-page.ts';

declare const page: typeof import('./virtual-studio.page.ts');

const browser = await openTestPage('desktop/audio/virtual-studio.page.ts', {
  args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
});
after(browser.close);

const RATE = 48_000;
/** From an operation to its first frame at the device: a lead of 6 ms and the limiter's 5 ms. */
const DELAY = 528;
/** More than this between two samples is a click: a level of 0.4 rises in 5 ms. */
const CLICK = 0.01;
const CEILING = 10 ** (-1 / 20) + 2e-7;

function largestStep(samples: Float32Array): number {
  return samples.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - (samples[i - 1] ?? 0))), 0);
}

/** The levels at the device, `DELAY` taken off, so that an operation at a second shows from that second on. */
function levelsAt(samples: Float32Array, seconds: number[]): number[] {
  return seconds.map((sec) => Number(samples[Math.round(sec * RATE) + DELAY]!.toFixed(3)));
}

test('a trimmed sound plays its own samples, and starts and ends without a step', async () => {
  const { steady, treble } = await browser.page.evaluate(async () => {
    const play = async (level: (sec: number) => number) => {
      const studio = new page.VirtualStudio({ seconds: 0.4, files: { sound: page.tone(1, level) } });
      // It begins between two samples.
      await studio.engine.playEffect('sound', { trimStart: 0.100009, trimEnd: 0.3 });
      return studio.record();
    };
    return { steady: await play(() => 0.4), treble: await play((sec) => 0.4 * Math.cos(2 * Math.PI * 16_000 * sec)) };
  });
  assert.ok(largestStep(steady) < CLICK);
  assert.equal(steady.findIndex(Boolean), DELAY + 1);
  assert.equal(steady.findLastIndex(Boolean), DELAY + 9600 - 1);
  assert.equal(Math.max(...treble), Math.fround(0.4));
});

test('a fade-in goes on where a pause left it, and begins again after a seek', async () => {
  const samples = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ seconds: 3.2, files: { steady: page.tone(5, () => 0.4) } });
    const { engine } = studio;
    await engine.playEffect('steady', { playbackRate: 2, fadeInMs: 2000 });
    await studio.until(0.48);
    engine.pauseEffects();
    await studio.until(0.8);
    await engine.resumeEffects();
    await studio.until(1.6);
    engine.seekEffects(0);
    return studio.record();
  });
  assert.ok(largestStep(samples) < CLICK);
  assert.deepEqual(
    levelsAt(samples, [0.25, 0.48, 0.5, 0.799, 0.806, 1.05, 1.32, 1.6, 1.85, 2.6]),
    [0.1, 0.192, 0, 0, 0.194, 0.292, 0.4, 0.4, 0.1, 0.4],
  );
});

test('a loop repeats its exact period without a click', async () => {
  const { ramp, sine } = await browser.page.evaluate(async () => {
    const loop = async (level: (sec: number) => number) => {
      const studio = new page.VirtualStudio({ seconds: 1, files: { music: page.tone(0.4, level) } });
      studio.engine.setMusicVolume(1);
      await studio.engine.playMusic('music', { loop: true, trimStart: 0.1, trimEnd: 0.3 });
      return studio.record();
    };
    return {
      ramp: await loop((sec) => 4 * (sec - 0.2)),
      sine: await loop((sec) => 0.4 * Math.sin(200 * Math.PI * sec)),
    };
  });
  assert.ok(largestStep(ramp) < CLICK);
  assert.deepEqual(levelsAt(ramp, [0.1, 0.15, 0.3, 0.35, 0.7, 0.75]), [0, 0.2, 0, 0.2, 0, 0.2]);
  // A seam that is smooth already stays as it is.
  assert.ok(levelsAt(sine, [0.2025, 0.4025, 0.6025]).every((level) => level === 0.4));
});

test('mutes, volumes and every kind of ducking move the level without a step', async () => {
  const samples = await browser.page.evaluate(async () => {
    const files = { music: page.tone(9, () => 0.4), effect: page.tone(0.4, () => 0) };
    const studio = new page.VirtualStudio({ seconds: 8, files });
    const { engine } = studio;
    engine.setDuckSettings({ duckLevel: 0.25, attackMs: 50, releaseMs: 400, manualReleaseMs: 400 });
    engine.setMusicVolume(0.5);
    await engine.playMusic('music');
    await studio.until(0.4);
    engine.setManualDucking(true);
    await studio.until(0.8);
    engine.setManualDucking(false);
    await studio.until(1.6);
    await engine.playEffect('effect');
    await studio.until(2.8);
    await engine.startMic();
    studio.speak(0.1);
    await studio.until(3.2);
    engine.setManualDucking(true);
    await studio.until(3.6);
    engine.setManualDucking(false);
    await studio.until(4.4);
    engine.setDucking(false);
    await studio.until(4.8);
    engine.setOutputMuted(true);
    await studio.until(5.2);
    engine.setOutputMuted(false);
    await studio.until(5.6);
    engine.setMusicVolume(2);
    return studio.record();
  });
  assert.ok(largestStep(samples) < CLICK);
  // Under an effect and by hand the music has an output level of its own, under speech a part of its volume. Two reasons
  // together give the lower level, not their product.
  assert.deepEqual(
    levelsAt(samples, [0.39, 0.79, 1.59, 1.99, 2.79, 3.19, 3.59, 4.39, 4.43, 4.79, 5.19, 5.59, 6]),
    [0.2, 0.02, 0.2, 0.02, 0.2, 0.05, 0.02, 0.05, 0.2, 0.2, 0, 0.2, 0.8],
  );
});
