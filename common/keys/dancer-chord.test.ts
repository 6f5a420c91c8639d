/*
 * Drives the chord recogniser with short key scripts and compares the chords it answers. A fake
 * clock replaces waiting, and one shared recogniser shows what state survives from one script to
 * the next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DancerChord, normalizeDancerShortcut } from './dancer-chord.ts';

/** Plays keys written as "S↓ 1↓ 1↑ S↑" and gives the answers that weren't null. */
function play(chord: DancerChord, keys: string): string[] {
  // A null answer becomes an empty array, which flatMap drops.
  return keys.split(' ').flatMap((step) => {
    const key = step.slice(0, -1);
    return chord.handle({ type: step.endsWith('↓') ? 'keydown' : 'keyup', key, code: key }) ?? [];
  });
}

test('a chord is a held letter, a number and the letter’s release', () => {
  // A leading 0, a fourth digit, a modifier or another letter cancels the chord, and later digits
  // can't revive it while the letter stays down.
  const cases: [keys: string, answers: string[]][] = [
    ['s↓ 3↓ 3↑ s↑', ['S+3']],
    ['s↓ 1↓ 1↑ 3↓ 3↑ s↑ T↓ 9↓ T↑ 9↑', ['S+13', 'T+9']],
    ['s↓ s↓ s↓ 3↓ s↓ s↑', ['S+3']], // auto-repeat
    ['s↓ s↑ 3↓ 3↑', []],
    ['s↓ 0↓ 0↑ 1↓ s↑', []],
    ['s↓ 1↓ 1↑ 2↓ 3↓ 4↓ s↑', []],
    ['s↓ 1↓ Shift↓ s↑', []],
    ['s↓ 1↓ Escape↓ s↑', []],
    ['s↓ 1↓ t↓ s↑ t↑', []],
    ['u↓ 1↓ u↑', []],
  ];
  for (const [keys, answers] of cases) {
    assert.deepEqual(play(new DancerChord({ prefixes: ['S', 't'] }), keys), answers, keys);
  }
});

test('a letter held too long, a lost focus and new letters forget the chord', () => {
  let now = 0;
  const chord = new DancerChord({ prefixes: ['S'], now: () => now });
  play(chord, 's↓ 1↓');
  // Exactly 8000 ms still counts, as only a longer hold cancels; the next hold lasts 8001 ms.
  now = 8000;
  assert.deepEqual(play(chord, 's↑'), ['S+1']);
  play(chord, 's↓');
  now = 16_001;
  assert.deepEqual(play(chord, '1↓ s↑'), []);

  play(chord, 's↓ 2↓');
  chord.handle({ type: 'blur' });
  assert.deepEqual(play(chord, 's↑'), []);

  chord.setPrefixes(['B']);
  // The check throws before the letters are replaced, so B still works below.
  assert.throws(() => chord.setPrefixes(['BB']), new TypeError('Prefixes must be ASCII letters.'));
  assert.deepEqual(play(chord, 'b↓ 2↓ b↑'), ['B+2']);
});

test('only a letter and a number from 1 to 999 are written as a chord', () => {
  assert.equal(normalizeDancerShortcut(' b + 10 '), 'B+10');
  for (const value of ['B+010', 'B+1000', 'B+0', 'BB+1', 'Ctrl+1', 'B', 5, null]) {
    assert.equal(normalizeDancerShortcut(value), '', String(value));
  }
});
