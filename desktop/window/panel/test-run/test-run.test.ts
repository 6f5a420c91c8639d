/*
 * Checks the clock and texts of a test run, and the figures of a generated one, as plain functions
 * without a window. The time is passed in as a number, so the results don't depend on how fast the
 * tests run.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { TestRunStatus } from '../../../../common/live/test-run.ts';
import { RunClock, runText, span } from './run-clock.ts';
import { checkFigures, rememberedChoices, simOptions } from './test-choices.ts';

/**
 * A run at double speed, 20 seconds long. Tests vary the reported position, the pause and the
 * start, which are what the clock has to react to.
 */
function replay(elapsedMs: number, { paused = false, startedAt = 1 } = {}): TestRunStatus {
  const progress = {
    index: 0,
    total: 9,
    elapsedMs,
    durationMs: 20_000,
    gifts: 2,
    totalGifts: 7,
    speed: 2,
    paused,
  } as const;
  return {
    running: true,
    roomId: 'room',
    kind: 'replay',
    label: '@lan',
    speed: 2,
    paused,
    music: false,
    file: 'a.jsonl',
    startedAt,
    progress,
  };
}

test('a run’s clock goes on by itself, and steps back only for a new start', () => {
  const clock = new RunClock();
  const first = replay(5000);
  // At 2×, 500 ms after a report of 5000 the clock shows 6000. A report of 4400 is 1600 behind and
  // is ignored, while 2900 is far enough behind to be taken over. With another startedAt even a
  // small step back, from 2900 to 2500, counts.
  const steps: [TestRunStatus, now: number, shown: number][] = [
    [first, 0, 5000],
    [first, 500, 6000],
    [replay(4400), 500, 6000],
    [replay(2900), 500, 2900],
    [replay(2500, { startedAt: 2 }), 500, 2500],
  ];
  for (const [run, now, shown] of steps) assert.equal(clock.read(run, now), shown);
  // A paused run stays at 3000 however late it is read. The last one would reach 37,000 after 9
  // seconds and is held at its duration of 20,000.
  const [paused, last] = [replay(3000, { paused: true, startedAt: 2 }), replay(19_000, { startedAt: 2 })];
  assert.deepEqual(
    [clock.read(paused, 0), clock.read(paused, 9000), clock.read(last, 0), clock.read(last, 9000)],
    [3000, 3000, 19_000, 20_000],
  );
  assert.equal(runText(paused, 3999, true), 'Phòng khác đang phát lại @lan · 2× · 00:03 / 00:20 · 2/7 quà · Tạm dừng');
  assert.deepEqual([-5, 3_599_999, 3_600_000].map(span), ['00:00', '59:59', '1:00:00']);
});

test('the figures of a generated live are checked before anything is sent', () => {
  const { sim } = rememberedChoices();
  // A fraction, a blank and a number above the range. The blank matters because Number(' ') is 0,
  // which would otherwise pass.
  for (const giftsPerMin of ['12.5', ' ', '700']) {
    assert.throws(() => checkFigures({ ...sim, giftsPerMin }), { message: 'Quà/phút: nhập số nguyên từ 0 đến 600.' });
  }
  // Zero is valid for each of these alone, but a live with none of these events is refused.
  const still = {
    giftsPerMin: 0,
    commentsPerMin: 0,
    likesPerMin: 0,
    followsPerMin: 0,
    sharesPerMin: 0,
    joinsPerMin: 0,
  };
  assert.throws(() => checkFigures({ ...sim, ...still }), /ít nhất một loại sự kiện/);
  // The inputs deliver text, so '2' minutes must come out as the number 120 in seconds. Options
  // that aren't listed here are not compared.
  assert.partialDeepStrictEqual(simOptions(checkFigures({ ...sim, minutes: '2' }), 'room'), {
    comboChance: 0.3,
    durationSec: 120,
  });
});
