/*
 * Runs SimSource on fake timers with a fixed seed, so that chance gives the same live in every
 * test run. run() starts a source, lets some minutes pass and returns what was sent and reported.
 * The tests compare rates, combos, comment texts and the end of a run with the options, and one
 * sends the gifts through a real ledger in memory. The last test is about popularGifts alone.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isRecord } from '../../../common/record-checks.ts';
import { GiftLedger } from '../ledger/gift-ledger.ts';
import { TestTimers } from '../testing/timers.ts';
import { attachCapture } from './live-capture.ts';
import { popularGifts } from './popular-gifts.ts';
import { seeded } from './seeded-random.ts';
import { type SimOptions, SimSource } from './sim-source.ts';

const ROSE = { giftId: 5655, name: 'Hoa hồng', diamonds: 1 };
const LION = { giftId: '6369', name: 'Sư tử', diamonds: 29_999 };

/** The live that a simulator makes of its options in some minutes. */
function run(options: SimOptions, minutes: number) {
  const timers = new TestTimers();
  const start = timers.now();
  const source = new SimSource({ gifts: [ROSE, LION], seed: 42, timers, ...options });
  const sent: { type: string; data: Record<string, unknown>; atMs: number }[] = [];
  const reports: string[] = [];
  source.on('message', ({ type, data }, at) => {
    assert.ok(isRecord(data));
    sent.push({ type, data, atMs: at - start });
  });
  source.on('status', (status) => reports.push('reason' in status ? status.reason : status.state));
  source.start();
  timers.pass(minutes * 60_000);
  return { source, timers, sent, reports };
}

test('the same seed gives the same live, at the rates asked for', () => {
  const random = seeded(0);
  assert.deepEqual([random(), random()], [0.26642920868471265, 0.0003297457005828619]);

  const { sent, source } = run({}, 60);
  assert.deepEqual(run({}, 60).sent, sent);
  // The tag is the one that seed 42 gets by default, so the ids are alike and the difference has
  // to come from the draws.
  assert.notDeepEqual(run({ seed: 43, tag: 's42' }, 60).sent, sent);
  assert.deepEqual(
    sent.slice(0, 2).map(({ data }) => isRecord(data.common) && data.common.msgId),
    ['sim-s42-1', 'sim-s42-2'],
  );
  // The default rates per minute times 60, such as 30 gifts × 60 = 1800. Gaps are drawn between
  // half and one and a half times their mean, hence the tolerance of 15%.
  const hourly = { sentGifts: 1800, comments: 600, likes: 3600, follows: 120, shares: 60, joins: 600 };
  for (const [kind, expected] of Object.entries(hourly)) {
    const count = Number(Object.entries(source.progress()).find(([name]) => name === kind)?.[1]);
    assert.ok(Math.abs(count / expected - 1) < 0.15, `${kind}: ${count}`);
  }
});

test('the ledger counts the units that were sent, combos included', (t) => {
  const ledger = new GiftLedger(':memory:');
  t.after(() => ledger.close());
  const sessionId = ledger.sessions.openSession({
    teamId: 'room.thu',
    tiktokAccount: 'thu',
    simulated: true,
    actor: 'test',
  });
  const timers = new TestTimers();
  const source = new SimSource({ gifts: [ROSE, LION], comboChance: 1, giftsPerMin: 300, seed: 7, timers });
  attachCapture({ source, ledger, sessionId });
  source.start();
  timers.pass(60_000);
  // Stopping drops the planned steps of combos that are still open, their end message included.
  // The ledger has to count those combos up to the last total that was sent.
  source.stop();
  const { units } = ledger.db.prepare('SELECT sum(units) AS units FROM gifts').get() ?? {};
  assert.equal(units, source.progress().sentUnits);
  assert.ok(source.progress().sentUnits > 2 * source.progress().sentGifts);
});

test('a combo ends with its last total; a dear gift is sent alone', () => {
  const only = { commentsPerMin: 0, likesPerMin: 0, followsPerMin: 0, sharesPerMin: 0, joinsPerMin: 0 };
  const totals = ({ sent }: ReturnType<typeof run>) => sent.map(({ data }) => [data.repeatCount, data.repeatEnd]);
  // Gaps at 1 gift per minute stay below 90 s, so 3 minutes hold at least two. A gift sent alone
  // has no end message, so repeatEnd stays 0.
  assert.deepEqual(totals(run({ ...only, gifts: [LION], giftsPerMin: 1 }, 3)).slice(0, 2), [
    [1, 0],
    [1, 0],
  ]);
  const combo = totals(run({ ...only, gifts: [ROSE], giftsPerMin: 1, comboChance: 1 }, 1.5));
  // Gifts come at least 30 s apart and a combo is over in less than 9 s, so the first end belongs
  // to the first combo. At least two running totals precede it.
  const end = combo.findIndex(([, isEnd]) => isEnd === 1);
  assert.ok(end >= 2);
  assert.equal(combo[end]?.[0], combo[end - 1]?.[0]);
  assert.throws(() => new SimSource({ gifts: [{ giftId: 'a b' }] }), { message: 'Không có quà nào để giả lập.' });
  assert.ok(new SimSource({ giftsPerMin: 0 }));
});

test('half of the comments hold a keyword', () => {
  const { sent } = run({ gifts: [], giftsPerMin: 0, commentsPerMin: 600, keywords: [' 1 ', '', '2'] }, 10);
  const comments = sent.filter(({ type }) => type === 'WebcastChatMessage').map(({ data }) => String(data.comment));
  const share = (pattern: RegExp) => comments.filter((text) => pattern.test(text)).length / comments.length;
  assert.ok(Math.abs(share(/^[12]( |$)/) - 0.5) < 0.03);
  // Of the half with a keyword, 70% are the bare word: 0.5 × 0.7 = 0.35.
  assert.ok(Math.abs(share(/^[12]$/) - 0.35) < 0.03);
});

test('a timed run ends by itself, and a PC that slept does not catch up', () => {
  const { source, timers, reports } = run({ durationSec: 60 }, 2);
  assert.deepEqual(reports, ['connected', 'Đã hết thời gian giả lập.']);
  assert.equal(source.progress().elapsedMs, 60_000);
  assert.deepEqual(timers.waits, []);

  source.start();
  timers.sleep(59_000);
  timers.pass(0);
  // The first gift, comment and follow were due by 3, 9 and 45 s. Each goes out once, and the next
  // is planned from the time of waking. A share may take up to 90 s, so it is not compared.
  const { sentGifts, comments, follows } = source.progress();
  assert.deepEqual([sentGifts, comments, follows], [1, 1, 1]);
  source.stop();
  assert.equal(reports.at(-1), 'Đã dừng giả lập.');
});

test('popular gifts are spread over the price bands', () => {
  const prices = [1, 5, 20, 60, 200, 700, 2000, 9000];
  const gifts = prices.flatMap((diamonds) => [0, 1, 2, 3, 4].map((n) => ({ giftId: `${diamonds}-${n}`, diamonds })));
  const chosen = popularGifts([{ giftId: 'free', diamonds: 0 }, ...gifts].reverse()).map(({ giftId }) => giftId);
  // The four cheaper bands give three gifts each and the four dearer ones two, 20 in all. The
  // input is reversed, so its order must not matter.
  const places = prices.flatMap((price, band) => (band < 4 ? [0, 2, 4] : [1, 3]).map((n) => `${price}-${n}`));
  assert.deepEqual(chosen, places);
  assert.equal(popularGifts(gifts.slice(0, 7)).length, 7);
});
