/*
 * Tests when the background widgets hide for a song, a special gift or a format, and when they
 * return. Each test acts on a room from `openRoom` and moves the test clock with `shownAfter`. The
 * page's view is refreshed only by the `changed` event, so a check on it also proves that the
 * event came in time.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { hiddenFor } from '../../../common/live/auto-hide.ts';
import { openLive } from '../testing/open-live.ts';

/** `shown`: whether the Sticker grid is seen by a widget page, which looks only when it is told of a change. */
function openRoom(t: TestContext, patch: Record<string, unknown> = {}) {
  const { live, timers } = openLive(t);
  const page = { shown: true };
  live.on('changed', () => {
    page.shown = !hiddenFor(live.widgets.overlayState('phong').hide, 'sticker');
  });
  live.rooms.setRoomConfig('phong', patch);
  const play = (full: boolean, big = false) => live.autoHide.autoHidePerform('phong', { full, big });
  const shownAfter = (ms: number) => {
    timers.pass(ms);
    return page.shown;
  };
  return { live, timers, play, shownAfter };
}

test('the background makes way for a whole song, and comes back by itself a little after it', (t) => {
  const { live, timers, play, shownAfter } = openRoom(t);
  assert.equal(play(false, true).hidden, false, "a big gift's sound is no performance");
  assert.equal(play(true).hidden, true);
  assert.equal(shownAfter(60_000), false);
  play(false);
  assert.equal(shownAfter(2999), false);
  // The panel asks between the moment and its timer.
  timers.pass(10);
  // 3009 ms after the song the status is already open, but the timer, set 20 ms late as a margin,
  // has not fired. Asking now must not cancel it, or the page would never hear of the change.
  assert.equal(live.snapshot('phong').autoHide.hidden, false);
  assert.deepEqual([shownAfter(100), timers.waits], [true, []]);
});

test('a special gift hides it until its countdown is over, and another one moves the end', (t) => {
  const { live, shownAfter } = openRoom(t, { gameplayGifts: [{ giftId: 'sao', durationSec: 30 }] });
  live.gifts.simulate('phong', { giftId: 'sao' });
  assert.equal(shownAfter(10_000), false);
  live.gifts.simulate('phong', { giftId: 'sao' });
  // The second gift starts the 30 seconds anew, and 3 more follow: still hidden after 32.9
  // seconds, shown at 33.1. By the first gift alone it would have ended 10 seconds sooner.
  assert.deepEqual([shownAfter(32_900), shownAfter(200)], [false, true]);
});

test("the MC's button stands above the rules, also while they are off, until it agrees with them", (t) => {
  const { live, play, shownAfter } = openRoom(t);
  const press = () => [live.autoHide.autoHideToggle('phong').manual, shownAfter(0)];
  // The first press goes against the rules; the second agrees with them again, so the choice is
  // dropped and becomes null.
  assert.deepEqual([...press(), ...press()], ['hide', false, null, true]);
  play(true);
  assert.deepEqual([...press(), ...press()], ['show', true, null, false]);
  live.rooms.setRoomConfig('phong', { autoHide: { on: false } });
  assert.deepEqual([shownAfter(0), ...press()], [true, 'hide', false]);
});

test("a format ends the MC's choice, and counts until a little after it was closed", (t) => {
  const { live, shownAfter } = openRoom(t, {
    roster: [{ id: 'lan', name: 'Lan' }],
    autoHide: { modes: { tudo: false } },
  });
  const { solo, tudo } = live.formats;
  live.gifts.simulate('phong', { giftId: 'hoa' });
  live.autoHide.autoHideToggle('phong');
  tudo.tudoStart('phong', 'lan');
  assert.equal(shownAfter(0), true);
  tudo.tudoClose('phong');
  solo.soloStart('phong', 'lan');
  solo.soloFinish('phong');
  // Finishing is not closing: the result still stands on screen, so the grid stays hidden however
  // long it takes.
  assert.equal(shownAfter(60_000), false);
  solo.soloClose('phong');
  assert.deepEqual([shownAfter(2900), shownAfter(200)], [false, true]);
});
