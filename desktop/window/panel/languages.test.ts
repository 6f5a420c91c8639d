/*
 * Opens the panel in English in a small window and checks two things: that no Vietnamese text is
 * left on the live pages, and that nothing is cut off on the operations page when all its warnings
 * show. The setup sends a gift and adjusts a score first, so that the pages have something to
 * display. Both tests use the same panel.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { PRESET_MODES } from '../../../common/live/presets.ts';
import { openPanel } from '../../../scripts/testing/panel.ts';
import { until } from '../../live/testing/until.ts';

/** What is stored, and so the same in every language: the room, the test gift and its sender, the titles on widgets. */
const NAMES =
  /Phòng live 01|Quà 1|Khách thử|^(?:Bộ đếm quà|Mục tiêu tương tác|Rút thăm may mắn|Bình chọn)$|Phương án \d/g;

const panel = await openPanel({
  language: 'en',
  gifts: 0,
  config: { giftDancers: { 1: 'dancer-0' } },
  viewport: { width: 960, height: 700 },
});
after(panel.close);
const { page, live, roomId } = panel;
// Dancers' names are stored data and would look like untranslated texts, so each gets its plain id
// as a name.
await panel.setDancers(
  roomId,
  panel.dancers.map((dancer) => ({ ...dancer, name: dancer.id })),
);
await panel.gift('1');
await live.adjust(roomId, 'dancer-0', 1);

// The test of the sources knows that a text has an entry, but not that a label from a table goes through `tr`.
test('in English, no live page shows one of our texts in Vietnamese', async () => {
  // Collects the texts of all pages before the one assertion at the end, so a failure lists
  // everything at once and repeats nothing.
  const left = new Set<string>();
  const readPage = async () => {
    for (const text of await page.evaluate(shownTexts)) {
      if (/[À-ÖØ-öø-ưẠ-ỹ]/.test(text.replace(NAMES, ''))) left.add(text);
    }
  };
  const pages = await page.$$eval('.st-tab[data-live-page]', (tabs) => tabs.map((tab) => tab.dataset.livePage!));
  const ofModes = PRESET_MODES.map((mode) => (mode === 'giai' ? mode : `mode:${mode}`));
  const withoutTab = ofModes.filter((name) => !pages.includes(name));
  // The loop below visits only pages that have a tab, so a mode whose tab went missing would
  // otherwise go unnoticed.
  assert.deepEqual(withoutTab, ['mode:free'], 'the plain round has no settings');
  for (const name of pages) {
    await panel.show(name);
    await readPage();
    // Inner tabs are opened one by one, and the page is read again after each click.
    for (const tab of await page.locator('.live-page [data-tab]').all()) {
      await tab.click();
      await readPage();
    }
  }
  assert.deepEqual([...left], []);
});

test('the smallest window has room for every warning of the operations page, and for the gifts under them', async () => {
  await panel.show('operations');
  await panel.action('round-start').click();
  await panel.action('round-end').waitFor();
  await live.endRound(roomId);
  // The round is over, so gifts are sent until the page warns of gifts outside a round.
  await until(async () => {
    await panel.gift('1');
    return page.locator('.outside-warning').count();
  });
  assert.equal(await page.locator('.readiness li').count(), 4);
  // The spare pixel allows for rounding, since the browser reports these sizes as whole numbers.
  const cut = await page.$$eval('.state-line .told *, .readiness span, .outside-warning p, .live-flow', (all) =>
    all
      .filter((one) => one.scrollWidth > one.clientWidth + 1 || one.scrollHeight > one.clientHeight + 1)
      .map((one) => one.textContent),
  );
  assert.deepEqual(cut, []);
});

/** Runs in the page. */
function shownTexts(): string[] {
  // Takes only the text nodes directly inside each element, so that a parent doesn't repeat the
  // words of its children. An attribute that isn't there adds nothing to the list.
  return [...document.querySelectorAll('.live-page *')].flatMap((element) => [
    ...['title', 'placeholder', 'aria-label'].flatMap((name) => element.getAttribute(name) ?? []),
    ...[...element.childNodes].flatMap((node) => (node instanceof Text ? node.data.trim() : [])),
  ]);
}
