import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/test-page.ts';

declare const page: typeof import('./virtual-studio.page.ts');

const browser = await openTestPage('desktop/audio/virtual-studio.page.ts');
after(browser.close);

function largestStep(samples: Float32Array): number {
  return samples.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - (samples[i - 1] ?? 0))), 0);
}

test('a pad starts and ends without a step', async () => {
  const [left] = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ files: { steady: page.tone(1, () => 0.4) } });
    await studio.engine.playEffect('steady', { trimStart: 0.1, trimEnd: 0.3 });
    return studio.record();
  });
  assert.ok(left);
  assert.ok(largestStep(left) < 0.01);
  assert.equal(Math.max(...left), Math.fround(0.4));
  // 6 ms of lead and 5 ms of look-ahead; the very first and last samples are silent.
  assert.equal(left.findIndex(Boolean), 529);
  assert.equal(left.findLastIndex(Boolean), 528 + 9600 - 1);
});
