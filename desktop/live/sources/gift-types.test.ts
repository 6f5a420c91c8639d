/*
 * Checks when the gift list is asked for again and how it is joined with the names that lives have
 * shown. Each test opens a live with a fake `fetchJson`, so the answers and their timing are in
 * the test's hands. The steps of the first test build on each other: each starts from the list,
 * the clock and the error that the one before it left.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../testing/open-live.ts';

/**
 * The id doubles as the price, so gift 5 costs 5 diamonds and can be told from the 3 that the
 * lives report.
 */
const official = (gifts: Record<string, string>) => ({
  data: {
    gifts: Object.entries(gifts).map(([id, name]) => ({
      id: Number(id),
      name,
      diamond_count: Number(id),
      image: { url_list: [`https://p16.tiktokcdn.com/${id}.png`] },
    })),
  },
});

test('TikTok’s list is asked for once, kept for a day, and kept through failures', async (t) => {
  let isDown = false;
  const asked: string[] = [];
  const test = openLive(t, {
    async fetchJson(address) {
      asked.push(address);
      if (isDown) throw new Error('Mất mạng');
      if (address.includes('/room/')) return { data: { user: { roomId: '70001' } } };
      return official({ 1: 'Hoa hồng', 5: 'Bánh' });
    },
  });
  const { timers } = test;
  const refresh = (options: object = {}) => test.live.giftTypes.refreshGiftList({ account: 'studio', ...options });
  const changed: string[] = [];
  test.live.rooms.setRoomConfig('phong', {});
  test.live.on('changed', ({ roomId }) => changed.push(roomId));
  // Both calls wait for the same pending fetch, which makes three requests in all. `loading` is
  // false by then because the pending promise is cleared before either call resumes.
  const [first, second] = await Promise.all([refresh(), refresh()]);
  assert.deepEqual([first.count, first.account, first.loading, second], [2, 'studio', false, first]);
  assert.deepEqual([asked.length, changed], [3, ['phong']]);

  await test.restart().giftTypes.refreshGiftList({ account: 'studio' });
  assert.equal(asked.length, 3);
  timers.pass(24 * 60 * 60 * 1000);
  isDown = true;
  const failed = await refresh();
  assert.deepEqual([failed.count, failed.error], [2, 'Mất mạng']);
  isDown = false;
  assert.equal((await refresh({ lang: 'en-US' })).error, null);
  const before = asked.length;
  await refresh({ account: 'khac', lang: 'en-US' });
  assert(asked.length > before, 'another region');
  const since = asked.length;
  timers.sleep(-365 * 24 * 60 * 60 * 1000);
  // Account and language match the list just fetched, so only its age can cause a request. The age
  // is now minus 365 days, and its absolute value is what exceeds the limit.
  await refresh({ account: 'khac', lang: 'en-US' });
  assert(asked.length > since, 'the clock was a year ahead');
});

test('a gift has its official name, and keeps what lives called it for the search', async (t) => {
  const { live } = openLive(t, {
    fetchJson: async (address) => (address.includes('/list/') ? official({ 1: 'Hoa hồng', 5: 'Bánh' }) : {}),
  });
  const sessionId = live.ledger.sessions.openSession({ teamId: 'phong', tiktokAccount: 'studio', actor: 'test' });
  const see = (giftId: string, name: string) =>
    live.ledger.booking.ingest(sessionId, {
      msgId: giftId,
      userId: 'an',
      giftId,
      giftDetails: { name, diamondCount: 3 },
    });
  see('1', 'Rose');
  see('5', 'Quà 5');
  see('9', 'Lion');
  await live.giftTypes.refreshGiftList();
  // The order follows the names seen in lives (Lion, Quà 5, Rose), as the official names are
  // merged in without sorting again. "Quà 5" is a placeholder and gives no `nameEn`.
  assert.deepEqual(
    live.giftTypes
      .knownGifts(['5', 'x'])
      .map(({ giftId, name, nameEn, diamonds, official }) => [giftId, name, nameEn, diamonds, official]),
    [
      ['9', 'Lion', undefined, 3, false],
      ['5', 'Bánh', undefined, 5, true],
      ['1', 'Hoa hồng', 'Rose', 1, true],
      ['x', null, undefined, null, false],
    ],
  );
});

test('an answer that comes after the end disturbs nothing', async (t) => {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  const test = openLive(t, { fetchJson: () => promise });
  test.live.rooms.setRoomConfig('phong', { giftDancers: { 1: 'lan' } });
  const refreshed = test.live.giftTypes.refreshGiftList();
  const complaint = t.mock.method(console, 'error', () => {});
  test.restart();
  resolve(official({ 1: 'Hoa hồng' }));
  // A failed refresh ends up in the state and doesn't reject, so this await passes either way and
  // the console tells the difference.
  await refreshed;
  assert.equal(complaint.mock.callCount(), 0);
});
