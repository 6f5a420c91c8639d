/*
 * Saves a room's config, lets gifts, sessions and the clock run, then reads back the finished
 * profile cards. The first test has cards of a fixed Dancer and of an uploaded picture; the rest
 * have automatic cards, whose Dancer follows from week totals, the last session or the last PK.
 * Time comes from the test's own timers, so the order of gifts, clock moves and session ends
 * decides what counts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openLive } from '../testing/open-live.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

const card = (index: number, source: string, ref: string) => ({
  id: `thehoso${index}`,
  name: 'ẩn danh',
  avatar: { source, ref },
});

test("a Dancer's card has her colour and up to six of her gifts; another has only its name", (t) => {
  const { live } = openLive(t);
  live.rooms.setRoomConfig('phong', {
    roster: [{ id: 'dao', name: 'đào', color: '#112233' }],
    giftDancers: Object.fromEntries([...'abcdefgh'].map((giftId) => [giftId, giftId === 'b' ? 'lan' : 'dao'])),
    extras: {
      profileBorder: {
        cards: [
          card(1, 'dancer', 'dao'),
          { ...card(2, 'dancer', 'dao'), showGifts: false },
          card(3, 'upload', 'a'.repeat(64)),
        ],
      },
    },
  });
  const { cards } = live.widgets.overlayState('phong').extras.profileBorder;
  // Dao owns seven gifts, as b is Lan's; the cut at six drops h. Her card keeps its own name but
  // takes her letter and colour, while the upload falls back to the letter of the card's name and
  // the default colour.
  assert.deepEqual(
    cards.map(({ name, avatar, gifts }) => [name, avatar, gifts.map(({ giftId }) => giftId).join('')]),
    [
      ['ẩn danh', { url: null, letter: 'Đ', color: '#112233' }, 'acdefg'],
      ['ẩn danh', { url: null, letter: 'Đ', color: '#112233' }, ''],
      ['ẩn danh', { url: null, letter: 'Ẩ', color: '#2989ed' }, ''],
    ],
  );
});

test('automatic cards show who leads the week and the live, among those still in the room', (t) => {
  const { live, timers } = openLive(t);
  live.rooms.setRoomConfig('phong', {
    roster: ['Lan', 'Mai'].map((name) => ({ id: name, name })),
    giftDancers: { lan: 'Lan', mai: 'Mai', cu: 'Gone' },
    extras: { profileBorder: { cards: [card(1, 'auto', 'week'), card(2, 'auto', 'mvp')] } },
  });
  const names = () => live.snapshot('phong').extras.profileBorder.cards.map(({ name }) => name);
  const evening = (gifts: Record<string, number>) => {
    timers.pass(DAY_MS);
    for (const [giftId, diamonds] of Object.entries(gifts)) live.gifts.simulate('phong', { giftId, diamonds });
    live.capture.endSession('phong');
  };
  assert.deepEqual(names(), ['ẩn danh', 'ẩn danh']);
  evening({ lan: 100, cu: 900 });
  evening({ mai: 30, lan: 10 });
  // Lan's week is 100 + 10 against 30, and Gone's 900 is skipped for want of a roster entry. The
  // last session alone has Mai's 30 against 10.
  assert.deepEqual(names(), ['Lan', 'Mai']);
  timers.pass(6 * DAY_MS);
  // The new week has no gifts yet, but the last session still counts.
  assert.deepEqual(names(), ['ẩn danh', 'Mai']);
});

test('a session that began under a clock a year ahead hides no other, and the next one begins by the PC’s', async (t) => {
  const { live, timers } = openLive(t);
  live.rooms.setRoomConfig('phong', {
    roster: ['Lan', 'Mai'].map((name) => ({ id: name, name })),
    giftDancers: { lan: 'Lan', mai: 'Mai' },
    extras: { profileBorder: { cards: [card(1, 'auto', 'week')] } },
  });
  const shown = async () => {
    const sessions = await live.reports.sessionsSummary({ includeSimulated: true });
    return [sessions.length, live.snapshot('phong').extras.profileBorder.cards[0]?.name];
  };
  const start = timers.now();
  live.gifts.simulate('phong', { giftId: 'lan', diamonds: 20 });
  live.capture.endSession('phong');
  timers.pass(365 * DAY_MS);
  live.gifts.simulate('phong', { giftId: 'mai', diamonds: 30 });
  timers.setPcBack(365 * DAY_MS);
  // The range runs from the PC's Monday to the end of the week a year ahead, so it holds both
  // sessions: 30 against 20.
  assert.deepEqual(await shown(), [2, 'Mai']);
  live.gifts.simulate('phong', { giftId: 'lan', diamonds: 20 });
  assert.deepEqual(await shown(), [2, 'Lan'], '20 + 20 against 30');
  assert.equal(timers.now(), start + 365 * DAY_MS, 'time never goes back while a session is open');
  // Stays open to the end: another room's test session must not hold the clock ahead.
  live.gifts.simulate('khac', { giftId: 'mai' });
  live.capture.endSession('phong');

  live.gifts.simulate('phong', { giftId: 'mai', diamonds: 10 });
  // The week now ends long before the year-ahead session, which leaves Lan's first 20 against
  // Mai's 10.
  assert.deepEqual([timers.now(), await shown()], [start, [4, 'Lan']], 'whatever test was left open elsewhere');
});

test('the winner of the latest PK keeps her card after the live, under the name that the widgets show', (t) => {
  const { live } = openLive(t);
  const order = ['Lan', 'Mai', 'Thu'];
  live.rooms.setRoomConfig('phong', {
    roster: order.map((name) => ({ id: name, name })),
    multipk: { order },
    receivers: { 71: { dancerId: 'Mai', nickname: 'Mai 🌸' } },
    idolLook: { name: 'tiktok' },
    extras: { profileBorder: { cards: [card(1, 'auto', 'pk')] } },
  });
  live.gifts.simulate('phong', { giftId: 'hoa' });
  live.formats.multipk.multipkStart('phong');
  // Nobody owns hoa in this config, so these five points decide the PK.
  live.gifts.adjust('phong', { dancerId: 'Mai', points: 5 });
  live.formats.multipk.multipkEnd('phong');
  live.capture.endSession('phong');
  const [{ name, auto } = {}] = live.snapshot('phong').extras.profileBorder.cards;
  assert.deepEqual([name, auto], ['Mai 🌸', { kind: 'pk', dancerId: 'Mai' }]);
});
