/*
 * Checks the overlay's widgets in a browser: one test searches the style sheet's text for features
 * to avoid, and one test for each entry of SOURCES drives a page through a full state, a changed
 * one and two empty ones. The tests share one widget host, which closes after the last of them.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { after, test } from 'node:test';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { count, show, startWidgets } from '../../scripts/testing/widgets.ts';
import { fullState, SOURCES } from './testing/full-state.ts';

const NOW = Date.UTC(2026, 0, 5, 12);

const widgets = await startWidgets();
after(widgets.close);

test('uses nothing in its style sheet that Chromium 103 lacks', async () => {
  // Comments go first, so that a word in one can't match a pattern.
  const sheet = (await readFile(shippedFile('desktop/overlay/overlay.css'), 'utf8')).replace(/\/\*.*?\*\//gs, '');
  const lacks = [
    /color-mix|oklch|light-dark|:has\(|&|@container|@scope|subgrid|text-wrap/,
    /\d(cq(w|h|i|b|min|max)|[dsl]v[wh]|r?lh)\b/,
    /^\s*(translate|scale|rotate):/m,
    /(?<!-webkit-mask[^;]*;\s*)^\s*mask(-\w+)?:/m,
  ];
  for (const pattern of lacks) assert.equal(pattern.exec(sheet)?.[0], undefined);
});

for (const [query, size] of Object.entries(SOURCES)) {
  test(`${query} keeps its elements, holds its figures inside its source, and is gone without its part`, async () => {
    const page = await widgets.open(query, fullState(NOW), { size, now: NOW });
    const errors: string[] = [];
    page.on('console', (message) => void (message.type() === 'error' && errors.push(message.text())));
    const outside = await page.locator('#root').evaluate((root) => {
      const range = document.createRange();
      return [...root.querySelectorAll('*')].flatMap((element) => {
        // Only innermost elements with three digits in a row count: "12.480" matches by its "480",
        // while "95" is passed over.
        const isFigure = element.childElementCount === 0 && /\d{3}/.test(element.textContent);
        if (!isFigure) return [];
        // The range measures the text itself, which can stick out of its element's box.
        range.selectNodeContents(element);
        const { left, right, bottom } = range.getBoundingClientRect();
        const holder = element.closest('.sticker, .pk-card, .sp-item, .rk-row, .who, .row, #root > *');
        const place = holder?.getBoundingClientRect();
        const isInside = place && left >= place.left && right <= Math.min(innerWidth, place.right + 1);
        // A figure that fitting marked as clipped fails even when it lies inside.
        return isInside && bottom <= innerHeight && !element.closest('.clipped') ? [] : [element.textContent];
      });
    });
    assert.deepEqual(outside, []);

    // The handle holds these very nodes, to see later whether an update replaced them. What is
    // inside a name is left out, since shortening rewrites it.
    const elements = await page.evaluateHandle(() => [...document.querySelectorAll('#root *:not(.name *)')]);
    // With no elements, the check for lost ones would pass without proving anything.
    assert((await elements.evaluate((all) => all.length)) > 3);
    assert.equal(await count(page, '.gained, .wins, .enters'), 0);
    await show(page, fullState(NOW, 30));
    const lost = await elements.evaluate((all) => all.filter((one) => !one.isConnected).map((one) => one.className));
    assert.deepEqual(lost, []);

    // Missing parts and empty parts must both leave the root without children.
    for (const empty of [{}, { dancers: [], viewers: [], round: null, extras: {} }]) {
      await show(page, empty);
      assert.equal(await count(page, '#root > *'), 0);
    }
    assert.deepEqual(errors, []);
    await page.close();
  });
}
