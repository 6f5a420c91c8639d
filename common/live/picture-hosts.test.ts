/*
 * Checks pictureAddress by exact results, since it returns the parsed address and not the text it
 * was given.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pictureAddress } from './picture-hosts.ts';

test('only HTTPS addresses on the picture hosts are accepted, in their normal form', () => {
  const accepted = {
    'https://p16-webcast.tiktokcdn.com/img/a.png~tplv.webp': 'https://p16-webcast.tiktokcdn.com/img/a.png~tplv.webp',
    'HTTPS://P16.TikTokCDN-US.com/a b': 'https://p16.tiktokcdn-us.com/a%20b',
    'https://tiktokcdn.com': 'https://tiktokcdn.com/',
  };
  for (const [address, normal] of Object.entries(accepted)) assert.equal(pictureAddress(address), normal);

  // Before an @ the domain is only a user name, so the host is example.org. The array would turn
  // into a valid address as a string; the type check refuses it.
  const refused = [
    'http://p16.tiktokcdn.com/a.png',
    'https://eviltiktokcdn.com/a.png',
    'https://tiktokcdn.com.example.org/a.png',
    'https://tiktokcdn.com@example.org/a.png',
    '//tiktokcdn.com/a.png',
    `https://tiktokcdn.com/${'a'.repeat(2000)}`,
    null,
    ['https://tiktokcdn.com/a.png'],
  ];
  for (const address of refused) assert.equal(pictureAddress(address), null, String(address));
});
