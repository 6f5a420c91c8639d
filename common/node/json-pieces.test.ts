/*
 * Compares the joined pieces with the two-space text of JSON.stringify for one nested value.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { jsonPieces } from './json-pieces.ts';

test('pieces of any size join to the text of JSON.stringify', () => {
  const record = { id: 'mot', room: { name: 'Phòng\n'.repeat(9999), pads: [], none: undefined }, '"': null };
  const value = { formatVersion: 1, rooms: [record, {}], assets: { mot: record }, empty: {} };
  for (const levels of [0, 1, 2, 3, 9]) {
    // `join` decodes each piece by itself, so none may end inside a character such as ò.
    assert.equal([...jsonPieces(value, levels)].join(''), JSON.stringify(value, null, 2));
  }
});
