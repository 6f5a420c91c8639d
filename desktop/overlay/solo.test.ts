/*
 * Drives the Solo widget in a real browser page and checks what it draws, first as a plain card
 * and then with a skin pack. One widget server serves the whole file, while each test opens a page
 * of its own, sends it states one after another and reads back texts, styles and picture names.
 * States are made from one full state with a few fields replaced. The order of the states matters,
 * because bumps, kept art and fallbacks depend on what the page showed before.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import type { SoloView } from '../../common/live/format-views.ts';
import type { SoloSkinView } from '../../common/live/packs/views.ts';
import { count, PICTURE, show, startWidgets, texts, type WidgetPageOptions } from '../../scripts/testing/widgets.ts';
import { fullState, soloPack } from './testing/full-state.ts';

const NOW = Date.UTC(2026, 0, 5, 12);
const full = fullState(NOW, 0, 9000);

const widgets = await startWidgets();
after(widgets.close);

/**
 * The options come last, so a test can replace even the clock's start.
 */
const open = (query: string, first: object, options?: WidgetPageOptions) =>
  widgets.open(query, first, { now: NOW, ...options });

/** Moves the page's clock on until something shows: pictures load in real time. */
async function runUntil(page: Page, selector: string, stepMs = 50): Promise<void> {
  // Each round waits for a real answer from the page, which gives pictures time to arrive. It goes
  // on for as long as nothing matches, so wait only for what must come.
  while ((await count(page, selector)) === 0) await page.clock.runFor(stepMs);
}

/**
 * Merges the top level only: a nested record such as fever or performer has to be given whole.
 * Without a pack the page draws the card.
 */
const solo = (part: Partial<SoloView>, pack: SoloSkinView | null = null) => ({
  solo: { ...full.solo, ...part },
  skins: { solo: pack },
});
const FEVER = { phase: 'fever', fever: { score: 0, endsAt: NOW + 8000, endedAt: null, durationSec: 16 } } as const;

test('shows each phase of a Solo on its card', async () => {
  const page = await open('view=solo', solo({}));
  const cases: [Partial<SoloView>, string[]][] = [
    [{ total: 9100 }, ['SOLO1:35', '+100', '9.100 / 9.900']],
    [{ phase: 'after', feverAvailable: true }, ['SOLOCHỜ FEVER', '+100', '9.000 / 9.900', '🔥 Sẵn sàng Fever Time']],
    [{ ...FEVER, nextTarget: null, finalReached: true }, ['🔥 FEVER TIME0:08', '+100', 'ĐẠT MỤC TIÊU CUỐI', '8']],
  ];
  // The +100 comes from the step from 9000 to 9100 in the first case, and still shows in the next
  // two, whose total is 9000 again.
  for (const [part, shown] of cases) {
    await show(page, solo(part));
    assert.deepEqual(await texts(page, '.header, .bump, .solo-goal, .solo-ready, .big-count'), shown);
  }
  // The fever ends 8000 ms after NOW, so the clock stops at 0:00 and the big count is gone.
  await page.clock.runFor(8000);
  assert.deepEqual(await texts(page, '.clock, .big-count'), ['0:00']);
  await page.close();
});

test('draws a Solo in the layers and boxes of a pack', async () => {
  const plain = soloPack();
  const pack: SoloSkinView = {
    ...plain,
    reference: 1,
    hide: { after: ['tag', 'goal'] },
    titleInArt: { fever: true },
    stateSlots: { after: { score: { color: 'red; top: 0' } }, t2: { score: { color: 'lime' } } },
  };
  const page = await open('view=solo', solo({ total: 9075 }, pack));
  const style = (selector: string, name: string) =>
    page.locator(selector).evaluate((one, name) => one.style.getPropertyValue(name), name);
  const layers = () =>
    page
      .locator('.sk-layers img:not(.off)')
      .evaluateAll((all: HTMLImageElement[]) => all.map(({ src }) => src.split('/').at(-1)));
  await runUntil(page, '.sk-canvas');
  assert.deepEqual(
    await page
      .locator('.sk-canvas')
      .boundingBox()
      .then((box) => [box?.y, Math.round(box?.width ?? 0)]),
    [225, 500],
  );
  assert.deepEqual(await layers(), ['high', 'bar', 'tip']);
  assert.deepEqual(
    [await style('.sk-clip-score', '--cut'), await style('.sk-follow', '--shift')],
    ['inset(0 190px 0 0px)', '350px'],
  );
  // At 9075 the slot of t2 applies, and its colour overrides the pack's own.
  assert.equal(await style('.sk-score', 'color'), 'lime');

  await show(page, solo({ phase: 'after', total: 9100 }, pack));
  assert.deepEqual(await texts(page, '.sk-goal, .sk-clock, .sk-status, .sk-bump, .sk-tag'), [
    'HẾT GIỜ',
    '+25',
    'MẪU THỬ',
  ]);
  // The lime of the level before must not linger, and 'red; top: 0' is no valid colour, so the
  // property stays empty.
  assert.deepEqual([await style('.sk-score', 'color'), await style('.sk-status', 'left')], ['', '430px']);

  // The art on screen stays until the next one is there.
  const fever = { ...FEVER, fever: { ...FEVER.fever, endsAt: NOW + 3_600_000, durationSec: 7200 } };
  // The title is still text here, since the art that contains it has not loaded. An hour is left,
  // so the steps of runUntil can't end the fever.
  await show(page, solo(fever, pack));
  assert.deepEqual([await layers(), await texts(page, '.sk-title')], [['high', 'bar', 'tip'], ['FEVER TIME']]);
  await runUntil(page, '.sk-clip-fever:not(.off)');
  assert.deepEqual([await layers(), await texts(page, '.sk-title')], [['fire', 'fuse'], []]);
  // runUntil has moved the page's clock by an unknown amount, so the end is counted from the
  // page's own time. With 7 of 14 seconds left, the fuse stands at half.
  await show(
    page,
    solo(
      { ...fever, fever: { ...fever.fever, endsAt: (await page.evaluate(() => Date.now())) + 7000, durationSec: 14 } },
      pack,
    ),
  );
  assert.deepEqual([await texts(page, '.sk-count, .urgent'), await style('.sk-count', '--fit')], [['0:07', '7'], '']);
  assert.equal(await style('.sk-clip-fever', '--shift'), '-170px');
  await page.close();
});

test("a long name keeps to a pack's box, also when the next level gives it another", async () => {
  const plain = soloPack();
  const narrow = { name: { ...plain.slots.name!, w: plain.slots.name!.w / 2 } };
  const pack: SoloSkinView = { ...plain, stateSlots: { after: narrow } };
  const called = (name: string) => ({ performer: { ...full.solo.performer, name } });
  const long = called('Công Tằng Tôn Nữ Nguyễn Hoàng Phương Uyên Khánh Linh');
  const page = await open('view=solo', solo(long, pack));
  await runUntil(page, '.sk-canvas');
  // One pixel is allowed for rounding; a name that is wider still passes when its box cuts it off.
  const isInside = () =>
    page
      .locator('.sk-name')
      .evaluate((name) => name.scrollWidth <= name.clientWidth + 1 || getComputedStyle(name).overflowX === 'hidden');
  // The name stays the same while its box goes from full width to half and back, so only the
  // change of box can call for a new fit.
  for (const phase of ['base', 'after', 'base'] as const) {
    await show(page, solo({ phase, ...long }, pack));
    assert.ok(await isInside(), phase);
  }
  // Without spaces there is no gap between words to wrap at.
  await show(page, solo(called('phuonguyen.official_2003_saigon'), pack));
  assert.ok(await isInside(), 'a name of one word');
  await page.close();
});

test('keeps the pack before while a new one loads, falls back to the card, and tries again', async () => {
  let isThere = false;
  // Reads isThere at each request, so setting it later lets the same picture succeed.
  const picture = (address: string) => (address.startsWith('skin/new/high') && !isThere ? null : PICTURE);
  const page = await open('view=solo', solo({}, soloPack('old')), { picture });
  await runUntil(page, '.sk-canvas');
  await show(page, solo({ total: 9500 }, soloPack('new')));
  // The new score already stands on the old art: waiting for pictures doesn't hold back the
  // numbers.
  assert.deepEqual([await count(page, 'img[src*="old/high"]'), await texts(page, '.sk-score')], [1, ['9.500']]);
  await runUntil(page, '.solo', 1000);
  assert.equal(await count(page, '.sk-canvas, .bump, .skinned'), 0);
  // No further state is sent from here on; the page has to ask for the pack again by itself as its
  // clock runs.
  isThere = true;
  await runUntil(page, 'img[src*="new/high"]', 1000);
  assert.equal(await count(page, '.solo'), 0);
  await page.close();
});
