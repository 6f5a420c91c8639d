/*
 * Each test opens its own ledger in memory, feeds it what TikTok would tell and reads it back
 * through `ledger.audience`. Guests and likes are saved there directly, while gifts enter through
 * `ledger.booking.ingest`, which fills the receivers, the raw messages and the catalog that the
 * audience reads.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { GiftLedger } from './gift-ledger.ts';

function openLedger() {
  const ledger = new GiftLedger(':memory:');
  return { ledger, session: ledger.sessions.openSession({ teamId: 'room', tiktokAccount: 'studio', actor: 'mc' }) };
}

test('an idol keeps the latest that was told of her', () => {
  const { ledger } = openLedger();
  const first = { memberId: '77', uniqueId: 'lan', nickname: 'Lan', pictureUrl: null, seenAt: 1 };
  const told = ledger.audience.saveIdol({ memberId: '77', uniqueId: ' lan ', nickname: 'Lan', at: 1 });
  assert.deepEqual(told, { changed: true, idol: first, nameChanged: true, pictureChanged: true });
  // A blank nickname and a picture that is no text tell nothing new, so the row isn't written and
  // `seenAt` stays 1.
  const again = ledger.audience.saveIdol({ memberId: '77', uniqueId: 'lan', nickname: ' ', pictureUrl: 5, at: 2 });
  assert.deepEqual(again, { changed: false, idol: first });
  const picture = ledger.audience.saveIdol({ memberId: '77', pictureUrl: 'https://a/b', at: 3 });
  assert.deepEqual(picture, {
    changed: true,
    idol: ledger.audience.idol('77'),
    nameChanged: false,
    pictureChanged: true,
  });
  assert.deepEqual(ledger.audience.idol('77'), { ...first, pictureUrl: 'https://a/b', seenAt: 3 });
  assert.throws(() => ledger.audience.saveIdol({ memberId: '' }), { message: 'Idol không hợp lệ.' });
});

test('the latest message that mentions a guest is found, also after newer ones came', () => {
  const { ledger, session } = openLedger();
  const send = (msgId: string, fields: object) =>
    ledger.booking.ingest(session, { msgId, userId: 'an', giftId: '1', diamondCount: 3, ...fields }, { receivedAt: 5 });
  // Answers the `msgId` of the message found, undefined when there is none.
  const found = (memberId: string) => JSON.parse(ledger.audience.rawMentioning(memberId)?.payload ?? '{}').msgId;
  send('m1', { toMemberId: '77', toMemberNickname: 'Lan', repeatCount: 2 });
  // As a number, 88 stands in the JSON without quotes, so the search for the quoted id misses it.
  send('m2', { toMemberId: 88 });
  // 7 is only part of a quoted id, and `an` isn't all digits.
  assert.deepEqual(['77', '88', '7', 'an'].map(found), ['m1', undefined, undefined, undefined]);
  send('m3', { toMemberId: '77' });
  // Any quoted mention counts, here as the sender.
  send('m4', { userId: '88' });
  assert.deepEqual(['77', '88', '7'].map(found), ['m3', 'm4', undefined]);

  // `gifts` counts messages, not pieces: m1 brings 2 × 3 diamonds and m3 another 3, which makes 2
  // gifts and 9 diamonds.
  assert.deepEqual(ledger.audience.receivers(session), [
    { memberId: '77', nickname: 'Lan', gifts: 2, diamonds: 9, lastAt: 5 },
    { memberId: '88', nickname: null, gifts: 1, diamonds: 3, lastAt: 5 },
  ]);
  assert.deepEqual(
    ['77', 'an'].map((id) => ledger.audience.isReceiver(id)),
    [true, false],
  );
});

test('likes add up, and who reached them first stays ahead', () => {
  const { ledger, session } = openLedger();
  const like = (userId: unknown, count: unknown, at: number, nickname?: string) =>
    ledger.audience.addLikes(session, { userId, count, at, nickname });
  assert.equal(like('', 1, 1), false);
  // 0, `x` and -3 count as one like each and 2.5 is rounded to 3, together 6. The blank nicknames
  // that follow don't erase `An`.
  for (const [index, count] of [0, 'x', -3, 2.5].entries()) like('an', count, index, index === 0 ? 'An' : ' ');
  like('binh', 6, 9);
  // One message adds at most 100,000 likes. `an` reached 6 at moment 3, before `binh` at 9, and so
  // ranks ahead.
  like('chi', 1e9, 9);
  assert.deepEqual(
    ledger.audience.likers(session, { limit: 3 }).map(({ userId, nickname, likes }) => [userId, nickname, likes]),
    [
      ['chi', null, 100_000],
      ['an', 'An', 6],
      ['binh', null, 6],
    ],
  );
  // 2 is SQLite's FULL: `addLikes` lowers the setting for its own write only, and later gifts wait
  // for the disk again.
  assert.equal(ledger.db.prepare('PRAGMA synchronous').get()?.synchronous, 2);
});

test('the gift catalog keeps the latest price and the last name known', () => {
  const { ledger, session } = openLedger();
  const gift = { userId: 'an', giftId: 'constructor' };
  ledger.booking.ingest(session, { ...gift, msgId: 1, giftName: 'Rose', diamondCount: 1 });
  // Without a name, this message updates the price to 5 and leaves `Rose` in place.
  ledger.booking.ingest(session, { ...gift, msgId: 2, diamondCount: 5 });
  const seen = { giftId: 'constructor', name: 'Rose', diamonds: 5, imageUrl: null };
  assert.deepEqual(
    [ledger.audience.giftCatalog(), ledger.audience.giftInfo('constructor'), ledger.audience.giftInfo('x')],
    [[seen], seen, null],
  );
});
