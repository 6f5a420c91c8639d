/*
 * Checks the views with a form kept in the browser, whose saves finish only when a test says so.
 * `save` notes each value and waits, `draw` renders the controls anew, and `answer` ends the
 * waiting saves. As no save changes the drawn values, each one looks refused. The tests share the
 * page, and the later ones render over what the former left in the body.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/kit.page.ts');
/** A form whose saves last until `answer` is called, and never change what it is given. */
declare const form: { told: unknown[]; save(value: unknown): Promise<void>; draw(text: string): void; answer(): void };

const { page: browser, close } = await openTestPage('desktop/window/testing/kit.page.ts');
after(close);
await browser.evaluate(() => {
  const told: unknown[] = [];
  const waiting: (() => void)[] = [];
  const save = (value: unknown) => {
    told.push(value);
    return new Promise<void>((resolve) => waiting.push(resolve));
  };
  const draw = (text: string) => {
    const controls = [
      page.h(page.Input, { value: text, onCommit: save }),
      page.h(page.Select<number>, {
        options: [
          [1, 'Một'],
          [2, 'Hai'],
        ],
        value: 1,
        onChange: save,
      }),
      page.h(page.Checkbox, { value: false, onChange: save }),
      page.h(page.Button, { onClick: () => save('press') }, 'Lưu'),
    ];
    page.render(controls, document.body);
  };
  const answer = () => {
    for (const resolve of waiting.splice(0)) resolve();
  };
  // Functions given to `evaluate` can't see the variables around them, so the tests reach the form
  // as a global.
  Object.assign(globalThis, { form: { told, save, draw, answer } });
  draw('cũ');
});

const shown = () =>
  Promise.all([browser.inputValue('[type=text]'), browser.inputValue('select'), browser.isChecked('[type=checkbox]')]);

test('what the MC enters stays through redraws and while it is saved, and goes when it is refused', async () => {
  await browser.focus('[type=text]');
  // The field has the focus but nothing typed in it yet, so it still takes the new text.
  await browser.evaluate(() => form.draw('mới'));
  assert.equal(await browser.inputValue('[type=text]'), 'mới');
  await browser.fill('[type=text]', 'đang gõ ');
  await browser.evaluate(() => form.draw('khác'));
  // The click takes the focus from the text field, which commits its text before the checkbox
  // tells its own value.
  await browser.click('[type=checkbox]');
  await browser.selectOption('select', '2');
  // The second press comes while the first is still being saved and must not save again: `told`
  // holds one "press".
  await browser.dblclick('button');
  await browser.evaluate(() => form.draw('khác'));
  assert.deepEqual(await shown(), ['đang gõ ', '2', true]);
  assert.deepEqual(await browser.evaluate(() => form.told), ['đang gõ ', true, 2, 'press']);

  // The form still draws its old values, so the controls return to them.
  await browser.evaluate(() => form.answer());
  assert.deepEqual(await shown(), ['khác', '1', false]);
});

test('a list of people names the chosen one at once, over its own text', async () => {
  await browser.evaluate(() => {
    const options = [
      ['an', 'Ngọc Anh'],
      ['my', 'Thảo My'],
    ] as const;
    const list = page.h(page.Select<string>, { ofPeople: true, options, value: 'an', onChange: form.save });
    page.render(list, document.body);
  });
  const shownName = () => browser.locator('.person').textContent();
  assert.equal(await shownName(), 'Ngọc Anh');
  await browser.selectOption('select', 'my');
  assert.equal(await shownName(), 'Thảo My');
  await browser.evaluate(() => form.answer());
  assert.equal(await shownName(), 'Ngọc Anh');
});

test('a gift’s picture that didn’t load isn’t tried again in the next line', async () => {
  const draw = (key: string) =>
    browser.evaluate((place) => {
      // Another key makes a new component with fresh state, so the second line can know of the
      // failure only from what the module remembers.
      const icon = page.h(page.GiftIcon, { key: place, src: 'data:image/png;base64,AAAA', name: 'Rose' });
      page.render(icon, document.body);
      return document.querySelectorAll('img').length;
    }, key);
  assert.equal(await draw('first'), 1);
  await browser.waitForSelector('.fallback');
  assert.equal(await draw('second'), 0);
});
