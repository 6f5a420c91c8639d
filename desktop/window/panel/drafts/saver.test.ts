/*
 * Checks when a saver sends marked parts and what happens to those that fail, on a clock that the
 * tests move by hand. The tests change a shared `page` record, which stands for the world the
 * saver asks about, and mark parts `a` and `b`. Sends, errors and `onSaved` calls land in one log
 * in order, and `pass` moves the clock and empties it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import { TestTimers } from '../../../live/testing/timers.ts';
import { createSaver } from './saver.ts';

function openSaver() {
  const timers = new TestTimers();
  const page = { auto: true, typing: false, value: 1, refused: new Set<string>(), gate: Promise.resolve() };
  const log: string[] = [];
  const saver = createSaver({
    timers: { setTimer: timers.setTimer, clearTimer: timers.clearTimer },
    isAuto: () => page.auto,
    hold: () => page.typing,
    onError: (error) => log.push(String(error)),
    onSaved: () => log.push('saved'),
  });
  const part = (name: string) =>
    saver.part(name, () => {
      // Taken at the reading, while the gate and the refusal of a send are met later: an entry
      // such as `a2` tells when a part was read, not when it was sent.
      const read = `${name}${page.value}`;
      if (page.refused.has(`read ${name}`)) throw `unreadable ${name}`;
      return async () => {
        await page.gate;
        if (page.refused.has(read)) throw `refused ${read}`;
        log.push(read);
      };
    });
  const pass = async (ms: number) => {
    timers.pass(ms);
    await settle();
    return log.splice(0);
  };
  return { saver, page, timers, pass, a: part('a'), b: part('b') };
}

test('changes gather, a complete value goes soon, and nothing goes under the MC’s typing or without auto-save', async () => {
  const { saver, page, timers, pass, a, b } = openSaver();
  a();
  await pass(200);
  // Starts the wait of 300 anew at 200. Under the first plan the send would fall due 100 into the
  // next pass.
  a();
  assert.deepEqual(await pass(299), []);
  assert.deepEqual(await pass(1), ['a1', 'saved']);

  b();
  // Pulls the shared plan forward from 300 to 40, so `b` goes along, and first, since it was
  // marked first.
  a.now();
  assert.deepEqual(await pass(40), ['b1', 'a1', 'saved']);

  a();
  b.touch();
  page.typing = true;
  assert.deepEqual(await pass(5000), []);
  // The plan fell due under the typing and was spent, so nothing goes until `resume` plans again.
  page.typing = false;
  saver.resume();
  assert.deepEqual(await pass(40), ['a1', 'b1', 'saved']);

  a();
  page.auto = false;
  saver.autoChanged();
  b.now();
  assert.deepEqual(timers.waits, []);
  page.auto = true;
  saver.autoChanged();
  assert.deepEqual(await pass(40), ['a1', 'b1', 'saved']);
});

test('a part that fails waits for the next flush, and holds no other up', async () => {
  const { saver, page, pass, a, b } = openSaver();
  page.refused = new Set(['read a']);
  a();
  b();
  assert.equal(await saver.flush(), false);
  assert.deepEqual(await pass(5000), ['unreadable a', 'b1', 'saved']);

  // The part is still marked from its failed reading. Now its send fails, and as nothing was sent,
  // `saved` is not logged.
  page.refused = new Set(['a1']);
  assert.equal(await saver.flush(), false);
  assert.deepEqual([await pass(5000), saver.pending()], [['refused a1'], ['a']]);

  page.value = 2;
  assert.equal(await saver.flush(), true);
  assert.deepEqual(
    [await pass(0), saver.dirty(), await saver.flush(), await pass(0)],
    [['a2', 'saved'], false, true, []],
  );
});

test('a flush during a save reads at once, sends after it, and stands for it when that fails', async () => {
  const { saver, page, pass, a } = openSaver();
  const gate = Promise.withResolvers<void>();
  Object.assign(page, { gate: gate.promise, refused: new Set(['a1']) });
  a();
  await pass(300);
  page.value = 2;
  // Marks the part again without a plan. The flush below reads `a2`, so the 3 set after it is not
  // sent, and the failing `a1` doesn't mark the part again.
  a.touch();
  const flushed = saver.flush();
  page.value = 3;
  gate.resolve();
  assert.equal(await flushed, true);
  assert.deepEqual([await pass(5000), saver.dirty(), saver.busy()], [['refused a1', 'a2', 'saved'], false, false]);
});
