/*
 * Feeds DevTools four zero-ended events through a PassThrough that stands for the browser's pipe,
 * and checks which of them reach a listener.
 */
import assert from 'node:assert/strict';
import { PassThrough } from 'node:stream';
import { test } from 'node:test';
import { DevTools } from './devtools.ts';

test('messages arrive however they are cut, and a listener that fails costs only its own', async (t) => {
  const reported = t.mock.method(console, 'error', () => {});
  const fromBrowser = new PassThrough();
  const { browser } = new DevTools(new PassThrough(), fromBrowser);
  const seen: string[] = [];
  browser.on('Target.targetDestroyed', ({ targetId }) => {
    if (targetId === 'bad') throw new Error('No such page.');
    seen.push(targetId);
  });
  const bytes = Buffer.from(
    ['cửa sổ', 'bad', 'two', 'three']
      .map((targetId) => `${JSON.stringify({ method: 'Target.targetDestroyed', params: { targetId } })}\0`)
      .join(''),
  );
  // The letter takes three bytes in UTF-8 and the cut falls after its first, so decoding each
  // chunk by itself would garble the name.
  const cut = bytes.indexOf('ử') + 1;
  fromBrowser.write(bytes.subarray(0, cut));
  fromBrowser.end(bytes.subarray(cut));
  await t.waitFor(() => assert.deepEqual(seen, ['cửa sổ', 'two', 'three']));
  assert.equal(reported.mock.callCount(), 1);
});
