/*
 * Plays scripts of gifts, track ends, elapsed waits and manual starts against the gift music state
 * machine, and compares the action that each step answers. The small helpers don't act at once:
 * each returns a function that takes the machine, so a script can be written as plain data and run
 * later. Steps of one script share a machine, so each answer rests on all the steps before it. The
 * levels of gift prices are checked apart, without a machine.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bigLevel, createGiftMusic, type GiftContext } from './gift-music.ts';

type Music = ReturnType<typeof createGiftMusic>;

/** A gift of small price for one Dancer. */
const gift = (dancerId: string, units?: number, context?: GiftContext) => (music: Music) =>
  music.gift({ dancerId, units, diamondsEach: 10 }, context);
/**
 * At 500 diamonds apiece the gift just reaches the default limit for big ones, so it goes the way
 * of big gifts before its units or its Dancer's queue are looked at.
 */
const big = (context?: GiftContext) => (music: Music) => music.gift({ dancerId: 'an', diamondsEach: 500 }, context);
/**
 * `hasClap` matters only when a full song ends; other ends ignore it.
 */
const ended = (context?: { hasClap: boolean }) => (music: Music) => music.ended(context);
/**
 * Answers null once nobody is pending, so a timer that fires late does no harm. Until then gifts
 * change the pending turn: two more for Binh raise her queue from 0 to 2, then one for Chi
 * replaces her and starts at −1 + 1 = 0.
 */
const due = (context?: { hasCut: boolean }) => (music: Music) => music.due(context);
const manual =
  (id: string | null, full = false) =>
  (music: Music) =>
    music.manual(id, { full });
/**
 * A full song holds gifts back while the lock is on, which is the default. With `catchUp`, two
 * single gifts for Chi make 0 + 1 + 1 = 2 tracks afterwards; the applause already announces 1,
 * since her first track is taken off there.
 */
const song = manual('an', true);

/**
 * A step without an answer only prepares the state, while an explicit null demands that nothing is
 * to be done. Units are made whole and count as at least one: 2.7 adds 2 tracks, −3 and NaN add 1
 * each, and 5000 stops at the cap of 999. A gift that starts a turn queues one less than its
 * units, because the first track plays at once: 3 units give a queue of 2.
 */
const cases: Record<string, [step: (music: Music) => unknown, answer?: unknown][]> = {
  'gifts for the Dancer dancing queue up and play one after the other': [
    [gift('an'), { type: 'play', dancerId: 'an', queue: 0 }],
    [gift('an', 2.7), { type: 'queued', dancerId: 'an', queue: 2 }],
    [ended(), { type: 'play', dancerId: 'an', queue: 1 }],
    [gift('an', -3), { type: 'queued', dancerId: 'an', queue: 2 }],
    [gift('an', Number.NaN), { type: 'queued', dancerId: 'an', queue: 3 }],
    [gift('an', 5000), { type: 'queued', dancerId: 'an', queue: 999 }],
    [gift('binh', 1500), { type: 'play', dancerId: 'binh', queue: 999 }],
  ],
  'another Dancer cuts in after the interrupt sound, and the queue before is gone': [
    [gift('an', 3), { type: 'play', dancerId: 'an', queue: 2 }],
    [gift('binh', 1, { hasCut: true }), { type: 'cut', dancerId: 'binh', queue: 0 }],
    [gift('chi', 2), { type: 'retarget', dancerId: 'chi', queue: 1 }],
    [gift('chi'), { type: 'queued', dancerId: 'chi', queue: 2 }],
    [ended(), { type: 'play', dancerId: 'chi', queue: 2 }],
  ],
  'a cut-in waits until the track was heard; the last one gifted comes, the Dancer dancing cancels it': [
    [gift('an')],
    [gift('binh', 1, { wait: 1999.6 }), { type: 'wait', dancerId: 'binh', queue: 0, ms: 2000 }],
    [gift('binh', 2), { type: 'waiting', dancerId: 'binh', queue: 2 }],
    [gift('chi'), { type: 'waiting', dancerId: 'chi', queue: 0 }],
    [gift('an'), { type: 'queued', dancerId: 'an', queue: 1, kept: true }],
    [due(), null],
    [gift('chi', 1, { wait: 500 }), { type: 'wait', dancerId: 'chi', queue: 0, ms: 500 }],
    [due({ hasCut: true }), { type: 'cut', dancerId: 'chi', queue: 0 }],
  ],
  'a track that ends early lets the waiting Dancer in at once': [
    [gift('an')],
    [gift('binh', 2, { wait: 2000 })],
    [ended(), { type: 'play', dancerId: 'binh', queue: 1 }],
    [due({ hasCut: true }), null],
  ],
  "a big gift's sound takes over; without a sound the music goes on": [
    [gift('an', 2)],
    [big(), { type: 'big', dancerId: 'an', sound: false, held: false }],
    [ended(), { type: 'play', dancerId: 'an', queue: 0 }],
    [big({ hasSound: true }), { type: 'big', dancerId: 'an', sound: true, held: false }],
    [gift('binh'), { type: 'retarget', dancerId: 'binh', queue: 0 }],
    [big({ hasSound: true })],
    [ended(), null],
  ],
  'a performance is held free of gifts, and the last Dancer gifted dances after the applause': [
    [song],
    [big({ hasSound: true }), { type: 'big', dancerId: 'an', sound: false, held: true }],
    [gift('binh', 2, { catchUp: true }), { type: 'held', dancerId: 'binh', after: true }],
    [gift('chi', 1, { catchUp: true }), { type: 'held', dancerId: 'chi', after: true }],
    [gift('chi', 1, { catchUp: true }), { type: 'held', dancerId: 'chi', after: true }],
    [gift('an'), { type: 'held', dancerId: 'an', after: false }],
    [ended({ hasClap: true }), { type: 'clap', dancerId: 'chi', queue: 1 }],
    [ended({ hasClap: true }), { type: 'play', dancerId: 'chi', queue: 1 }],
    [song],
    [ended({ hasClap: true }), { type: 'clap', dancerId: null, queue: 0 }],
    [ended({ hasClap: true }), null],
    [song],
    [ended(), null],
  ],
  'with the lock off the performer keeps her own gifts for later, and others may cut the song': [
    [song],
    [gift('an', 2, { lock: false }), { type: 'queued', dancerId: 'an', queue: 2 }],
    [ended(), { type: 'play', dancerId: 'an', queue: 1 }],
    [song],
    [gift('binh', 1, { lock: false, hasCut: true }), { type: 'cut', dancerId: 'binh', queue: 0 }],
  ],
  "while a big gift's sound repeats gifts wait, also for the song that the MC then picks": [
    [big({ hasSound: true, loop: true }), { type: 'big', dancerId: 'an', sound: true, held: false, loop: true }],
    [gift('binh', 2, { catchUp: true }), { type: 'held', dancerId: 'binh', after: true }],
    [big({ hasSound: true, loop: true })],
    [song],
    [ended(), { type: 'play', dancerId: 'binh', queue: 1 }],
    [big({ hasSound: true, loop: true })],
    [gift('chi', 1, { catchUp: true })],
    [ended(), { type: 'play', dancerId: 'chi', queue: 0 }],
    [big({ hasSound: true, loop: true })],
    [gift('binh', 1, { catchUp: true })],
    [manual('chi')],
    [ended(), null],
    [big({ hasSound: true, loop: true })],
    [gift('binh', 1, { catchUp: true })],
    // The room has stopped repeating meanwhile: nobody is waited for, and nothing follows.
    [big({ hasSound: true })],
    [ended(), null],
  ],
  'a short track started by hand keeps the queue of the Dancer whose turn it is, and of nobody else': [
    [gift('an')],
    [gift('binh', 3, { hasCut: true })],
    [manual('binh')],
    [ended(), { type: 'play', dancerId: 'binh', queue: 1 }],
    [manual('an')],
    [ended(), null],
    [gift('an', 3)],
    [manual(null)],
    [ended(), null],
    [gift('an', 3)],
    [(music) => music.stop()],
    [ended(), null],
  ],
};

for (const [title, steps] of Object.entries(cases)) {
  test(title, () => {
    // A fresh machine for each script, so that no queue or held Dancer leaks into the next.
    const music = createGiftMusic();
    // The rest pattern keeps a left-out answer, an empty array, apart from an expected null, an
    // array of one.
    for (const [index, [step, ...answer]] of steps.entries()) {
      const given = step(music);
      // The strict comparison also fails on an extra or missing key, such as `kept` or `loop`. The
      // step number tells which line of the script failed.
      if (answer.length > 0) assert.deepEqual(given, answer[0], `step ${index + 1}`);
    }
  });
}

test('the level of a gift is that of its price', () => {
  // Prices on both sides of the default limits show that a limit itself belongs to the higher
  // level. NaN fails each comparison and so falls through to −1.
  const prices = [499, 500, 4999, 5000, 10_000, 10_001, Number.NaN];
  assert.deepEqual(
    prices.map((price) => bigLevel(price, {})),
    [-1, 0, 0, 1, 1, 2, -1],
  );
  // Limits that are given replace the defaults one by one: 50 passes the `mid` of 30, but `top`
  // keeps its default, which is far higher.
  assert.equal(bigLevel(50, { bigMin: 20, mid: 30 }), 1);
});
