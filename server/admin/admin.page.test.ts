/*
 * Uses the owner's page in a real browser against a test server. The first test goes through
 * login, a mistyped, a declined and a confirmed reset, copying the code and logging out, and
 * checks after each step that secrets are gone from the fields. The second changes the language.
 */
import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { chromium, type Page } from 'playwright-core';
import { findChromium } from '../../desktop/shell/chromium/find-chromium.ts';
import { buildPages } from '../../scripts/build-pages.ts';
import { OWNER_KEY, testServer } from '../testing/serve.ts';

// The server hands out built page files, so they have to be built before a test opens the page.
before(() => buildPages('server'));

/**
 * Waits for a text to appear. The page empties the message when an action starts, so the text of
 * the action before is not read by mistake.
 */
const message = (page: Page) => page.locator('#message:not(:empty)').textContent();

test('the owner resets a password and leaves nothing behind on the page', async (t) => {
  const { server, client } = await testServer(t);
  // A name with markup in it: it has to show up letter by letter in the list and above the code,
  // not as bold text.
  await client.createRoom('Phòng <b>2</b>');
  const browser = await chromium.launch({ executablePath: findChromium() });
  t.after(() => browser.close());
  const page = await browser.newPage();
  // As on another machine of the network: over plain HTTP there is no clipboard object.
  await page.addInitScript(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }));
  await page.goto(`${server.url}/admin`);

  await page.fill('#owner-key', 'khóa sai');
  await page.click('#login-form [type=submit]');
  assert.match((await message(page)) ?? '', /^Cần khóa chủ quản trị\./);
  // The spaces around the key stand for a careless paste; the page has to trim them.
  await page.fill('#owner-key', ` ${OWNER_KEY} `);
  await page.keyboard.press('Enter');
  await page.locator('#rooms').waitFor();
  assert.equal(await page.inputValue('#owner-key'), '');
  assert.deepEqual(await page.locator('#room option').allTextContents(), ['Phòng live 01', 'Phòng <b>2</b>']);

  await page.selectOption('#room', 'Phòng <b>2</b>');
  assert.equal(await page.textContent('#room-status'), 'Chưa có mật khẩu');
  await page.fill('#password', 'mật khẩu mới');
  await page.click('[aria-controls=password]');
  assert.equal(await page.getAttribute('#password', 'type'), 'text');
  await page.fill('#password-again', 'mật khẩu cũ');
  await page.click('#reset-form [type=submit]');
  assert.equal(await message(page), 'Hai mật khẩu chưa trùng nhau.');

  await page.fill('#password-again', 'mật khẩu mới');
  await page.click('#reset-form [type=submit]');
  // Escape closes the question without an answer, which must count as no: nothing is sent and the
  // room stays open.
  await page.keyboard.press('Escape');
  assert.equal(await page.inputValue('#password'), 'mật khẩu mới', 'a declined reset keeps what was typed');
  assert.equal((await client.state()).rooms[1]?.locked, false);
  await page.click('#reset-form [type=submit]');
  await page.click('dialog [value=yes]');

  await page.locator('#recovery').waitFor();
  const code = (await page.textContent('#recovery-code')) ?? '';
  // Eight groups of four hex digits, 32 in all.
  assert.match(code, /^([0-9A-F]{4}-){7}[0-9A-F]{4}$/);
  assert.equal(await page.textContent('#recovery-room'), 'Phòng <b>2</b>');
  assert.equal(await page.inputValue('#password'), '');
  // The status turns only when the list has been loaded again after the reset, so wait for the
  // class.
  await page.locator('#room-status.protected').waitFor();
  await page.click('#copy-code');
  assert.equal(await message(page), 'Đã sao chép mã khôi phục.');
  // Pasting into an emptied field proves that the code really reached the clipboard by the
  // fallback, and not just that the page said so.
  await page.fill('#password', '');
  await page.focus('#password');
  await page.keyboard.press('Control+V');
  assert.equal(await page.inputValue('#password'), code);

  await page.click('#logout');
  assert.equal(await page.isVisible('#login'), true);
  // Hiding the panel would not be enough: the code and the rooms must be gone from the document
  // too.
  assert.equal(await page.textContent('#recovery-code'), '');
  assert.equal(await page.locator('#room option').count(), 0);
});

test('the page speaks the language that was chosen', async (t) => {
  const { server } = await testServer(t);
  const browser = await chromium.launch({ executablePath: findChromium() });
  t.after(() => browser.close());
  const page = await browser.newPage();
  await page.goto(`${server.url}/admin`);
  // Starts to listen before the choice is made, because the page reloads on its own at once.
  const reloaded = page.waitForEvent('load');
  await page.selectOption('#admin-language', 'en');
  await reloaded;
  assert.equal(await page.inputValue('#admin-language'), 'en');
  assert.equal(await page.title(), 'Tolvrin · Owner admin');
  // Long but wrong, so the refusal comes from the server and has to be translated by the page.
  await page.fill('#owner-key', 'x'.repeat(40));
  await page.click('#login-form [type=submit]');
  assert.match((await message(page)) ?? '', /^The owner key is required\./, 'what the server says, too');
});
