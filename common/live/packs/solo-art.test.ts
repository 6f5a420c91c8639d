/*
 * Runs one small pack through soloShown, which covers the choice of state, the fallback and the
 * filtering of layers together.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type SoloStanding, soloShown } from './solo-art.ts';
import type { LayerView } from './views.ts';

test('finds the art of a Solo, or the nearest below it', () => {
  const layer: LayerView = { url: 'a', at: [0, 0], size: [1, 1], dir: 'ltr', anchor: 'start', box: [0, 0, 1, 1] };
  const pack = {
    tiers: 3,
    layers: { one: layer, two: layer, staged: layer, last: layer },
    states: {
      t1: ['one', 'unknown'],
      t2: ['two'],
      't2@stage': ['staged'],
      t3: [],
      t4: ['one'],
      'cuoi@stage': ['last'],
    },
  };
  // Index 5 gives 7, clamped to t3 by the three tiers; that list is empty, so t2 stands in and t4
  // is never tried. Fever ignores the index and falls through cuoi.
  const cases: [Partial<SoloStanding>, string][] = [
    [{ stageIndex: -1 }, 'one'],
    [{}, 'two'],
    [{ submode: 'stage' }, 'staged'],
    [{ stageIndex: 5 }, 'two'],
    [{ stageIndex: -1, phase: 'fever' }, 'two'],
    [{ submode: 'stage', finalReached: true }, 'last'],
    [{ submode: 'stage', phase: 'fever' }, 'last'],
  ];
  for (const [part, shown] of cases) {
    const solo: SoloStanding = { phase: 'base', submode: 'free', stageIndex: 0, finalReached: false, ...part };
    assert.deepEqual(soloShown(pack, solo), [shown], JSON.stringify(part));
  }
  // Without a Solo, t1 is looked up for both submodes, free first.
  assert.deepEqual(soloShown({ ...pack, states: { t1: ['one'], 't1@stage': ['staged'] } }, null), ['one', 'staged']);
});
