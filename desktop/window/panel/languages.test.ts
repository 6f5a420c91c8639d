import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPanel } from '../../../scripts/testing/panel.ts';

/** What is stored, and so the same in every language: the room, the test gift and its sender, the titles on widgets. */
const NAMES =
  /Phòng live 01|Quà 1|Khách thử|^(?:Bộ đếm quà|Mục tiêu tương tác|Rút thăm may mắn|Bình chọn)$|Phương án \d/g;

// The test of the sources knows that a text has an entry, but not that a label from a table goes through `tr`.
test('in English, no live page shows one of our texts in Vietnamese', async (t) => {
  const panel = await openPanel({ language: 'en', gifts: 0, config: { giftDancers: { 1: 'dancer-0' } } });
  t.after(panel.close);
  const { page } = panel;
  await panel.setDancers(
    panel.roomId,
    panel.dancers.map((dancer) => ({ ...dancer, name: dancer.id })),
  );
  await panel.gift('1');

  const left = new Set<string>();
  const readPage = async () => {
    for (const text of await page.evaluate(shownTexts)) {
      if (/[À-ÖØ-öø-ưẠ-ỹ]/.test(text.replace(NAMES, ''))) left.add(text);
    }
  };
  const pages = await page.$$eval('.st-tab[data-live-page]', (tabs) => tabs.map((tab) => tab.dataset.livePage!));
  assert.ok(pages.includes('extras'));
  for (const name of pages) {
    await panel.show(name);
    await readPage();
    for (const tab of await page.locator('.live-page [data-tab]').all()) {
      await tab.click();
      await readPage();
    }
  }
  assert.deepEqual([...left], []);
});

/** Runs in the page. */
function shownTexts(): string[] {
  return [...document.querySelectorAll('.live-page *')].flatMap((element) => [
    ...['title', 'placeholder', 'aria-label'].flatMap((name) => element.getAttribute(name) ?? []),
    ...[...element.childNodes].flatMap((node) => (node instanceof Text ? node.data.trim() : [])),
  ]);
}
