/*
 * Tests how loosely a name may match and when a match is certain enough to pair. One Dancer meets
 * one idol first; then several compete, and both result lists are compared in order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { matchIdols } from './idol-match.ts';

test('a name is found among ornaments, without its accents, and glued into an account', () => {
  // `Mai` sits in the middle of `thumaixinh`, where glued names aren't sought, and `An` is too
  // short for that search.
  const cases: [name: string, nickname: string, account: string, fits: boolean][] = [
    ['Linh', '🌸𝓛𝓲𝓷𝓱🌸', '', true],
    ['Đỗ Hà', 'DO HA official', '', true],
    ['Đỗ Hà', 'ha do', '', false],
    ['Đỗ Hà', '', 'bedoha', true],
    ['Lib', 'LIBBY', '', true],
    ['An', 'anna', '', false],
    ['Mai', 'thumaixinh', '', false],
    ['💃', '💃', '', false],
  ];
  for (const [name, nickname, uniqueId, fits] of cases) {
    const { pairs } = matchIdols([{ id: 'd', name }], [{ memberId: '1', nickname, uniqueId }]);
    assert.equal(pairs.length === 1, fits, `${name} in ${nickname} ${uniqueId}`);
  }
});

test('what could be two ways is left to the MC, and pairs that stand take no part', () => {
  const dancers = ['Lib', 'Libby', 'Mai', 'Thu'].map((name) => ({ id: name, name }));
  const idols = ['LIBBY', 'Mai A', 'Mai B', 'Thu'].map((nickname, index) => ({ memberId: `${index}`, nickname }));
  assert.deepEqual(matchIdols(dancers, idols), {
    pairs: [{ dancerId: 'Thu', memberId: '3' }],
    unsure: ['Lib', 'Libby', 'Mai'],
  });
  // With Lib and Mai A gone, LIBBY fits only Libby. Thu's one idol is taken, and no hit also means
  // unsure.
  assert.deepEqual(matchIdols(dancers, idols, { 1: 'Lib', 3: 'gone' }), {
    pairs: [
      { dancerId: 'Libby', memberId: '0' },
      { dancerId: 'Mai', memberId: '2' },
    ],
    unsure: ['Thu'],
  });
});
