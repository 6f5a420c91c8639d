/*
 * Runs the floating window's page in a test browser against fake controls that record each action
 * and can be told to fail. Within one test it checks the order of the buttons, the fit of the page
 * and the life of an error message.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/testing/pages.ts';

declare const page: typeof import('./testing/fake-controls.page.ts');

test('each button does one thing, and a failure is told until the next press', async () => {
  const { page: window, close } = await openTestPage('desktop/floating/testing/fake-controls.page.ts', {
    path: 'desktop/floating/index.html',
    viewport: { width: 340, height: 102 },
  });
  after(close);
  await window.waitForFunction(() => document.title === 'Tolvrin controls');
  const buttons = window.locator('button');
  // The buttons are pressed in document order, so the comparison below also fixes their order on
  // the page.
  for (const button of await buttons.all()) await button.click();
  const calls = await window.evaluate(() => page.calls);
  assert.deepEqual(calls, ['pause-effects', 'toggle-music', 'toggle-duck', 'stop-all', 'show-main']);
  // All of it is in sight: the window can't be scrolled or resized.
  assert.equal(await window.evaluate(() => document.documentElement.scrollHeight), 102);

  await window.evaluate(() => {
    page.failure.message = 'Cửa sổ chính đã đóng.';
  });
  await buttons.first().click();
  await window.waitForFunction(() => document.getElementById('message')?.textContent);
  // The failure was thrown in Vietnamese; the fake's language is 'en', so the page shows its
  // translation.
  assert.equal(await window.textContent('#message'), 'The main window is closed.');
  await window.evaluate(() => {
    page.failure.message = '';
  });
  await buttons.first().click();
  // No wait is needed: the click handler empties the message before it starts the action.
  assert.equal(await window.textContent('#message'), '');
});
