/*
 * Opens one browser page, fills it with Vietnamese markup and checks from Node what translation
 * and form validation leave there. Both tests share that page: the first writes the form and has
 * `localizeStatic` attach its listeners, and the second submits the same form. Neither their order
 * nor the shared page can change without giving the second a form of its own.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/testing/pages.ts';

/**
 * Only for the type check: the callbacks given to `evaluate` run in the browser, where this name
 * must be a global.
 */
declare const page: typeof import('./testing/localize.page.ts');

const { page: browser, close } = await openTestPage('common/page/testing/localize.page.ts');
after(close);

test('a static page is translated once, its names and languages left alone', async () => {
  await browser.evaluate(() => {
    document.title = 'Cài đặt';
    document.body.innerHTML = `<button title="Đóng" aria-label="Lưu">  Hủy </button>
      <select id="app-language" title="Ngôn ngữ không hợp lệ."><option>Tiếng Việt</option><option>Tối</option></select>
      <p data-no-i18n title="Tối"><b>Tối</b></p><style>Tối</style>
      <form><input required type="email" placeholder="Tên phòng"><input type="number" max="3"></form>`;
    page.setLocale('en');
    page.localizeStatic(document);
  });
  assert.deepEqual(
    await browser.evaluate(() => [
      document.documentElement.lang,
      document.title,
      document.querySelector('button')?.outerHTML,
      document.querySelector('select')?.textContent,
      document.querySelector('p')?.outerHTML,
      document.querySelector('style')?.textContent,
      document.querySelector('input')?.placeholder,
    ]),
    [
      'en',
      'Settings',
      '<button title="Close" aria-label="Save">  Cancel </button>',
      'Tiếng ViệtTối',
      '<p data-no-i18n="" title="Tối"><b>Tối</b></p>',
      'Tối',
      'Room name',
    ],
  );
});

test('a form says what is wrong, and lets go at the next keystroke', async () => {
  const [email, number] = [browser.locator('input[type=email]'), browser.locator('input[type=number]')];
  const failure = (control: typeof email) =>
    control.evaluate((input: HTMLInputElement) => {
      // Submitting validates the form's controls at once, so the `invalid` listener has set its
      // message before the next line reads it.
      input.form?.requestSubmit();
      return input.validationMessage;
    });
  assert.equal(await failure(email), 'Please fill in this field.');
  await email.pressSequentially('a');
  // The lone "a" is still no address, but the old message must be gone, or the next failure
  // couldn't be told from it.
  assert.equal(await email.evaluate((input: HTMLInputElement) => input.validity.customError), false);
  assert.equal(await failure(email), 'Please enter the correct format.');
  await email.fill('a@b');
  await number.fill('4');
  assert.equal(await failure(number), 'The value is outside the allowed range.');
  assert.equal(await email.evaluate((input: HTMLInputElement) => input.checkValidity()), true);
});
