/*
 * Checks SteadyClock against a hand-driven wall clock and uptime. One test runs through all steps
 * on the same two counters, so each expected value builds on the steps before it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SteadyClock } from './steady-clock.ts';

test('a clock that is set back never takes the steady one along, and a sleep does', () => {
  let wall = 1_000_000;
  let upMs = 50;
  // Moves both clocks together, as real time does; changing `wall` alone stands for a clock that
  // was set, or for sleep.
  const pass = (ms: number) => {
    wall += ms;
    upMs += ms;
  };
  const clock = new SteadyClock(
    () => wall,
    () => upMs,
  );
  pass(500);
  assert.deepEqual([clock.now(), clock.aheadMs()], [1_000_500, 0]);

  wall -= 90_000;
  pass(1000);
  // The wall is at 911_500 and uptime at 1_550. The start stays at 999_950, so the result is
  // 1_001_500, which is 90_000 ahead.
  assert.deepEqual([clock.now(), clock.aheadMs()], [1_001_500, 90_000]);

  // The PC slept for an hour, which its uptime may leave out.
  wall += 3_600_000;
  // The hour first makes up for the 90_000 that the wall was behind; only the remaining 3_510_000
  // shows.
  assert.equal(clock.now(), 1_001_500 + 3_510_000);

  clock.notBefore(9_000_000);
  pass(1000);
  // Lies before the current 9_001_000, so it must change nothing.
  clock.notBefore(5_000_000);
  assert.equal(clock.now(), 9_001_000);

  // Unlike `now`, this may move the clock back: from 9_001_000 to the wall's 4_512_500.
  clock.setAhead(0);
  assert.equal(clock.now(), wall);
});
