/*
 * Checks the kit's elements in a real browser: each test calls them through `browser.evaluate` and
 * compares the plain values that come back to Node. The tests share one page. What a test leaves
 * in the body is removed before the next, but the style sheet that the name test adds stays.
 */
import assert from 'node:assert/strict';
import { after, afterEach, test } from 'node:test';
import { openTestPage } from '../../../scripts/testing/pages.ts';

/**
 * Node has only the type: `page` exists in the browser, so it can be used just inside functions
 * handed to `evaluate`.
 */
declare const page: typeof import('../testing/kit.page.ts');

const { page: browser, close } = await openTestPage('desktop/window/testing/kit.page.ts', { locale: 'en-GB' });
after(close);
afterEach(() => browser.evaluate(() => document.body.replaceChildren()));

test('times and numbers read as the MC expects them', async () => {
  // `mmss` and `leftText` round up to whole seconds, so 60,001 ms reads 01:01 and 64.2 s reads
  // 1:05. `hms` and `formatTime` round down, so 999 ms is still 00:00:00 and 65.9 s reads 01:05.
  // Minutes run past 59 in `mmss`, and hours past 23 in `hms`.
  const texts = await browser.evaluate(() => ({
    mmss: [0, -5, 1, 60_001, 6_000_000].map(page.mmss),
    hms: [999, 3_723_999, 90_000_000].map(page.hms),
    num: [page.num(1 / 3), page.num(2.5), page.num(1_234_567), page.num(undefined), page.num('')],
    left: [64.2, 0.1, -1].map(page.leftText),
    position: [65.9, Number.NaN].map(page.formatTime),
    clock: page.clock(new Date(2026, 0, 1, 19, 5, 7).getTime()),
  }));
  assert.deepEqual(texts, {
    mmss: ['00:00', '00:00', '00:01', '01:01', '100:00'],
    hms: ['00:00:00', '01:02:03', '25:00:00'],
    num: ['0.33', '2.5', '1,234,567', '0', '0'],
    left: ['1:05', '0:01', '0:00'],
    position: ['01:05', '00:00'],
    clock: '19:05:07',
  });
});

test('a question answers yes only by its button, and one that destroys not by a mere Enter', async () => {
  const ask = (danger: boolean) =>
    browser.evaluate((is) => page.confirmDialog('Xóa', 'Xóa ô này?', 'Xóa ô', is), danger);
  // `danger` is true where a row leaves it out, so the two rows for Enter expect opposite answers.
  // The question contains the button's text too, hence the last match is clicked.
  const ways: [way: () => Promise<void>, answer: boolean, danger?: boolean][] = [
    [() => browser.click('text=Xóa ô >> nth=-1'), true],
    [() => browser.keyboard.press('Enter'), false],
    [() => browser.keyboard.press('Enter'), true, false],
    [() => browser.keyboard.press('Escape'), false],
    [() => browser.click('.st-dialog-close'), false],
    [() => browser.evaluate(() => page.closeQuestions()), false],
  ];
  for (const [way, answer, danger = true] of ways) {
    // Not awaited yet: the promise settles only once the dialog is answered, which `way` does
    // below.
    const asked = ask(danger);
    await browser.waitForSelector('dialog[open]');
    await way();
    assert.equal(await asked, answer);
    assert.equal(await browser.locator('dialog').count(), 0);
  }
});

test('a gift’s picture falls back from address to address, then to its name', async () => {
  await browser.evaluate(() => {
    const missing = 'data:image/png;base64,AAAA';
    document.body.append(
      page.giftIcon([null, [missing, ['']], missing], 'Rose'),
      page.giftIcon([undefined, ''], 'Quà 5655'),
      page.giftIcon(null, ' Hoa hồng'),
    );
  });
  // A picture gives way only after its error event, which comes some time after the element is
  // added.
  await browser.waitForFunction(() => !document.querySelector('img'));
  assert.deepEqual(await browser.locator('.st-gift-icon.fallback').allTextContents(), ['Ro', '🎁', 'Ho']);
});

test('a list and a slider start from their value', async () => {
  // A value that is no option selects nothing, not the first option. A range ends at 100 unless
  // told otherwise, so 150 survives only if `max` is set before the value.
  const result = await browser.evaluate(() => [
    page.select([['1', 'Một']], 9).selectedIndex,
    page.input('range', 150, { min: 0, max: 200 }).value,
  ]);
  assert.deepEqual(result, [-1, '150']);
});

test('a redrawn list keeps what has not changed, and the focus in what has, also behind a dialog', async () => {
  const result = await browser.evaluate(async () => {
    const list = page.el('div');
    document.body.append(list);
    const draw = (...items: [key: string, text: string][]) =>
      page.drawList(
        list,
        items.map(([key, text]) => ({ key, from: [text], make: () => page.btn(text) })),
      );
    draw(['a', 'An'], ['b', 'Bình'], ['c', 'Chi']);
    const [, second, third] = list.children;
    third instanceof HTMLElement && third.focus();
    // "c" has a new text and is made anew, so the focus must pass to its new button; "b" only
    // moves and stays the same element, which `kept` checks.
    draw(['c', 'Chi mới'], ['b', 'Bình']);
    const focused = [document.activeElement?.textContent];
    const texts = [...list.children].map(({ textContent }) => textContent);
    const editor = page.dialog('');
    editor.open();
    // The button that had the focus when the dialog opened is replaced while it is open, so
    // closing must lead to the new "Chi" instead.
    draw(['b', 'Bình'], ['c', 'Chi']);
    const closed = new Promise((resolve) => editor.node.addEventListener('close', resolve));
    editor.close();
    await closed;
    focused.push(document.activeElement?.textContent);
    return { texts, kept: list.children[0] === second, focused };
  });
  assert.deepEqual(result, { texts: ['Chi mới', 'Bình'], kept: true, focused: ['Chi mới', 'Chi'] });
});

test('a person’s name that doesn’t fit loses its beginning, and follows its place and its view', async () => {
  await browser.addStyleTag({ url: '/desktop/window/look.css' });
  // In a monospace font a letter is 1ch wide: at 9ch "…Thị Mai Anh" (12) is too long and "…Mai
  // Anh" (8) fits. The second step changes only the name, the third only the width. On lines of
  // 5.5ch "…Thi Mai Anh" would take three, one more than allowed.
  const steps: [name: string, style: string, rest: string | null][] = [
    ['Nguyễn Thị Mai Anh', 'width: 9ch', '…Mai Anh'],
    ['Nguyễn Thị Kim Chi', 'width: 9ch', '…Kim Chi'],
    ['Nguyễn Thị Kim Chi', 'width: 7ch', '…Chi'],
    ['Nguyễn Thị Kim Chi', 'width: 30ch', null],
    ['user1234567890', 'width: 5.5ch', '…7890'],
    ['Mai Anh', 'width: 5.5ch; --lines: 2', null],
    ['Tran Thi Mai Anh', 'width: 5.5ch; --lines: 2', '…Mai Anh'],
  ];
  for (const [name, style, rest] of steps) {
    const shown = await browser.evaluate(
      async ({ name, style }) => {
        const place = document.querySelector('p') ?? document.body.appendChild(page.el('p'));
        place.style.cssText = `font: 16px/20px monospace; ${style}`;
        page.render(page.h(page.PersonName, { name }), place);
        const person = place.querySelector('span')!;
        if (style.includes('--lines')) person.style.cssText = 'white-space: normal; max-height: 2lh';
        // Frame callbacks run before the layout and the resize observer after it, so the rest of
        // the name is sure to be set only by the second frame.
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
        return [person.textContent, person.getAttribute('data-rest')];
      },
      { name, style },
    );
    assert.deepEqual(shown, [name, rest]);
  }
});

test('a refusal can be read however fast other news come, and the newest of them follows', async () => {
  const shown = await browser.evaluate(async () => {
    const line = document.body.appendChild(page.el('div'));
    line.popover = 'manual';
    const { toast } = page.createNotices(line);
    toast('Đã lưu');
    toast('Nhập số điểm lớn hơn 0.', true);
    toast('Nhập số điểm lớn hơn 0.', true);
    for (const news of ['Quà lớn 1', 'Quà lớn 2']) toast(news);
    const texts = [line.textContent];
    // The error holds the line for 3000 ms: at 2800 ms it still stands, at 3200 ms the newer of
    // the two waiting news has followed.
    await new Promise((resolve) => setTimeout(resolve, 2800));
    texts.push(line.textContent);
    await new Promise((resolve) => setTimeout(resolve, 400));
    return [...texts, line.textContent];
  });
  assert.deepEqual(shown, ['Nhập số điểm lớn hơn 0.', 'Nhập số điểm lớn hơn 0.', 'Quà lớn 2']);
});
