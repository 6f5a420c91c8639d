/*
 * Checks how `normalizeGift` turns raw messages of differing shapes into one form. A complete flat
 * message is the base: it is compared with a nested twin, then spread with single changes that
 * must either yield null or fall back field by field. The last test pins the content hash that
 * replaces a missing message id.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import { type NormalizedGift, normalizeGift } from './normalised-gift.ts';

const picture = 'https://p16.tiktokcdn.com/rose.png';
const flat = {
  msgId: 'm1',
  userId: 42,
  uniqueId: 'an',
  nickname: 'An',
  giftId: '5655',
  giftName: 'Rose',
  diamondCount: 1,
  giftType: 1,
  groupId: 'g',
  repeatCount: 3,
  repeatEnd: 1,
  createTime: '1700000000000',
  toMemberId: '77',
  toMemberNickname: 'Lan',
};

test('flat and nested messages give the same gift', () => {
  // Numbers and texts are swapped against `flat` in most fields, so the conversion of types is
  // checked along with the nesting.
  const nested = {
    common: { msgId: 'm1', createTime: 1700000000000 },
    user: { userId: '42', uniqueId: 'an', nickname: 'An' },
    giftDetails: { id: 5655, name: 'Rose', diamondCount: '1', giftType: '1', giftImage: { url: [picture, 'other'] } },
    groupId: 'g',
    repeatCount: '3',
    repeatEnd: '1',
    toUser: { userId: 77, nickname: 'Lan' },
  };
  const gift: NormalizedGift = {
    msgId: 'm1',
    userId: '42',
    giftId: '5655',
    groupId: 'g',
    repeatCount: 3,
    repeatEnd: true,
    sentAt: 1700000000000,
    streakable: true,
    diamondsEach: 1,
    uniqueId: 'an',
    nickname: 'An',
    giftName: 'Rose',
    imageUrl: null,
    toUserId: '77',
    toNickname: 'Lan',
    comboKey: '42:5655:g',
  };
  assert.deepEqual(normalizeGift(flat), gift);
  assert.deepEqual(normalizeGift(nested), { ...gift, imageUrl: picture });
});

test('a field that can not be used falls back, and one that scores makes the message unusable', () => {
  // The change replaces top-level fields only; a nested object added here stands beside the flat
  // fields.
  const read = (change: object) => normalizeGift({ ...flat, ...change });
  // An empty `repeatCount` becomes 0 and is refused, whereas an empty `diamondCount` is skipped
  // and counts as 0, which is allowed.
  const unusable = [
    { giftId: '' },
    { userId: null, uniqueId: '' },
    ...['', 0, -1, 1.5, 'x', {}].map((repeatCount) => ({ repeatCount })),
    ...[-1, 0.5, 'x', []].map((diamondCount) => ({ diamondCount })),
  ];
  for (const change of unusable) assert.equal(read(change), null, JSON.stringify(change));
  for (const raw of [null, [flat], 'gift', {}]) assert.equal(normalizeGift(raw), null);

  // Each pair holds a change and just the fields to check after it. An id of 0 in `toUser` gives
  // way to `toMemberId`, and an object as nickname gives null without being converted to text.
  const fallbacks: [change: object, fields: Partial<NormalizedGift>][] = [
    [
      { repeatCount: null, diamondCount: '' },
      { repeatCount: 1, diamondsEach: 0 },
    ],
    [{ userId: '' }, { userId: 'an', comboKey: 'an:5655:g' }],
    [
      { repeatEnd: 'true', giftType: 2, createTime: 0 },
      { repeatEnd: false, streakable: false, sentAt: null },
    ],
    [
      { toMemberId: 0, nickname: { toString: 1 } },
      { toUserId: null, nickname: null },
    ],
    [{ toUser: { userId: '0' } }, { toUserId: '77', toNickname: 'Lan' }],
    [{ toUser: { userId: '0' }, toMemberId: '0' }, { toUserId: null }],
    [
      { giftId: '5'.repeat(50), nickname: 'a'.repeat(200) },
      { giftId: '5'.repeat(40), nickname: 'a'.repeat(120) },
    ],
    // Only the first picture counts, even when it is refused.
    [{ gift: { icon: { url: ['http://p16.tiktokcdn.com/a'] }, image: { url_list: [picture] } } }, { imageUrl: null }],
  ];
  for (const [change, fields] of fallbacks) {
    const gift = read(change);
    // Laying the expected fields over the result leaves it equal only if it had those values
    // already; a null result fails too.
    assert.deepEqual({ ...gift, ...fields }, gift, JSON.stringify(change));
  }
});

test('a message without an id is known by its content', () => {
  const gift = { userId: 42, giftId: 7 };
  // The order is user, gift, group, count, end of combo and time, with ids as text and defaults
  // filled in. Another order would change the id of every such message.
  const hash = createHash('sha1').update('["42","7","",1,false,null]').digest('hex');
  assert.equal(normalizeGift(gift)?.msgId, `fp:${hash}`);
  assert.equal(normalizeGift({ ...gift, common: { msgId: '0' } })?.msgId, `fp:${hash}`);
  assert.notEqual(normalizeGift({ ...gift, repeatCount: 2 })?.msgId, `fp:${hash}`);
});
