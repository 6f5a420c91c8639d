import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/test-page.ts';

declare const page: typeof import('./virtual-studio.page.ts');

const browser = await openTestPage('desktop/audio/virtual-studio.page.ts');
after(browser.close);

const RATE = 48_000;
/** From an operation to its first sample at the device: the lead of 6 ms and the limiter's 5 ms. */
const DELAY_SEC = 0.011;
/** More than this between two samples is a click: the steepest ramp of a level of 0.4 takes 5 ms. */
const CLICK = 0.01;

function largestStep(samples: Float32Array): number {
  return samples.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - (samples[i - 1] ?? 0))), 0);
}

/** The level at the device `sec` after the operation at `operationSec` took effect. */
function level(samples: Float32Array, operationSec: number, sec: number): number {
  return Number(samples[Math.round((operationSec + DELAY_SEC + sec) * RATE)]!.toFixed(4));
}

test('a trimmed sound plays its own samples, and starts and ends without a step', async () => {
  const recordings = await browser.page.evaluate(async () => {
    const play = async (level: (sec: number) => number) => {
      const studio = new page.VirtualStudio({ seconds: 0.4, files: { sound: page.wave(1, level) } });
      // Between two samples.
      await studio.engine.playEffect('sound', { trimStart: 0.100009, trimEnd: 0.3 });
      return (await studio.record())[0]!;
    };
    return { steady: await play(() => 0.4), treble: await play((sec) => 0.4 * Math.cos(2 * Math.PI * 16_000 * sec)) };
  });
  const { steady, treble } = recordings;
  assert.ok(largestStep(steady) < CLICK);
  assert.equal(steady.findIndex(Boolean), DELAY_SEC * RATE + 1);
  assert.equal(steady.findLastIndex(Boolean), (DELAY_SEC + 0.2) * RATE - 1);
  assert.equal(Math.max(...treble), Math.fround(0.4));
});
