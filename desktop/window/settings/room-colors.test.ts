/*
 * Pins the exact colours that one blue gives in different themes, then the text colour on darker
 * room colours and the empty result for values that aren't colours.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { roomColors } from './room-colors.ts';

test('a room’s colour tints every theme, with text that reads on it', () => {
  const inBlue = {
    bg: '#ecf4fd',
    raised: '#f9fbfe',
    border: '#b8d8f9',
    accent: '#1c5da1',
    hover: '#ddecfc',
    selected: '#c5dffa',
    chrome: '#2989ed',
    'on-chrome': '#162334',
  };
  const inStudio = {
    bg: '#061321',
    raised: '#0b2540',
    border: '#54a1f1',
    accent: '#9fcaf7',
    hover: '#10345a',
    selected: '#144272',
    chrome: '#2989ed',
    'on-chrome': '#162334',
  };
  assert.deepEqual(roomColors('#2989ed', 'blue'), inBlue);
  assert.deepEqual(roomColors('#2989ed', 'studio'), inStudio);
  // Dark shares its mixes with studio and differs only in the chrome: 0x29 is 41, and 41 * 0.35
  // rounds to 14, or 0e.
  assert.deepEqual(roomColors('#2989ed', 'dark'), { ...inStudio, chrome: '#0e3053', 'on-chrome': '#ffffff' });
  for (const color of ['#8b0000', '#1976c8']) assert.equal(roomColors(color, 'light')['on-chrome'], '#ffffff');
  for (const none of [undefined, null, '', 'red', '#12345', '#1234567']) assert.deepEqual(roomColors(none, 'warm'), {});
});
