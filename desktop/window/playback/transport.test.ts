/*
 * Checks which started effect the transport names while the engine's status changes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import { Transport } from './transport.ts';

test('the bar returns to a long track however many pads were played over it', () => {
  const status = { effectAssetId: 'song' } as AudioStatus;
  const transport = new Transport({ status, stopEffects: () => {} });
  transport.chooseEffect({ assetId: 'song', dancerTrackId: 'track' });
  // Twenty pads share fifteen files, so pads 15 to 19 replace the entries of pads 0 to 4 and pad
  // 19 ends up last.
  for (let pad = 0; pad < 20; pad++) transport.chooseEffect({ assetId: `${pad % 15}`, padId: `${pad}` });
  assert.equal(transport.effect?.dancerTrackId, 'track');
  status.effectAssetId = null;
  assert.equal(transport.effect?.padId, '19');
});
