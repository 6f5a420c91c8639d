/*
 * Drives the Dancer dialogs in a real browser page against a fake studio, from the click that
 * opens a dialog to the tabs that show the result. Each browser test opens its own page and has it
 * closed afterwards, so changes to the fake room do not leak into the next test. Two tests are
 * narrower: one calls the letter proposal directly, and one runs the gift draft in a page with a
 * stub in place of the live panel.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { Page } from 'playwright-core';
import { openTestPage, openTestWindow } from '../../../scripts/testing/pages.ts';
import type { GiftPickerOptions } from './dancer-gifts.ts';
import { freeLetter } from './letter-field.ts';

/**
 * Exists only in the browser, so it may be used only inside evaluate callbacks. Those are sent
 * over as text and cannot see the variables of the test around them.
 */
declare const page: typeof import('../testing/fake-studio.page.ts') & typeof import('./dancer-gifts.ts');

async function openBoard(): Promise<Page> {
  const { page: window, close } = await openTestWindow({ rooms: ['dance'] });
  after(close);
  return window;
}

const tabs = (window: Page) => window.locator('.dancer-tab').allTextContents();
const press = (window: Page, action: string) => window.click(`dialog[open] [data-action="${action}"]`);
const isClosed = (window: Page) => window.waitForSelector('dialog[open]', { state: 'detached' });
/**
 * The index counts from zero, so this is the second button in the footer of the question.
 */
const answer = (window: Page) => window.click('dialog[data-question] footer button >> nth=1');

/**
 * Waits for the exact text, because the message appears some time after the press. The text
 * travels as an argument since the function runs in the page.
 */
async function tells(window: Page, problem: string): Promise<void> {
  await window.waitForFunction((text) => document.querySelector('dialog [role=alert]')?.textContent === text, problem);
}

test('a letter is proposed from the name, then from the alphabet', () => {
  const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
  // With D taken, “Đức” moves on to U. “陈 1” has no Latin letter, so the alphabet is tried and C
  // is the first after A and B. With all 26 taken the answer is empty.
  const cases: [name: string, taken: string, letter: string][] = [
    ['Đức', '', 'D'],
    ['Đức', 'Dc', 'U'],
    ['Ánh Ngọc', 'A', 'N'],
    ['陈 1', 'AB', 'C'],
    ['Vy', alphabet, ''],
  ];
  for (const [name, taken, letter] of cases) assert.equal(freeLetter(name, [...taken]), letter, name);
});

test('a new Dancer takes a letter that is free; what is refused is told and stays', async () => {
  const window = await openBoard();
  await window.click('[data-action="add-dancer"]');
  await window.keyboard.type('Bích');
  const letter = window.locator('dialog[open] [maxlength="1"]');
  // B is passed over and the second letter of the name is proposed.
  assert.equal(await letter.inputValue(), 'I');
  // A lower-case letter collides with a taken capital as well.
  await letter.fill('a');
  await press(window, 'save-dancer');
  await tells(window, 'Chữ này đã được một dancer khác sử dụng.');
  await letter.fill('k');
  await window.keyboard.press('Enter');
  await isClosed(window);
  assert.deepEqual(await tabs(window), ['15s · Tất cả', 'Thảo My', 'Ngọc Anh', 'Nhạc nhóm', 'Bích']);
  assert.equal(await window.textContent('.quick-bar button:last-child kbd'), 'K');

  await window.click('[data-action="add-board"]');
  await window.keyboard.type('Nhạc nháp');
  await window.keyboard.press('Enter');
  await isClosed(window);
  assert.equal(await window.textContent('.dancer-tab.active'), 'Nhạc nháp');
  assert.equal(await window.locator('.shared-board .tile').count(), 40);
});

test('a dialog holds still while it saves, and goes with its room', async () => {
  const window = await openBoard();
  await window.click('.dancer-tab[data-id="my"]', { button: 'right' });
  // A promise that never settles keeps the save pending, so the dialog can be watched in that
  // state.
  await window.evaluate(() => page.fake.held.set('api', new Promise(() => {})));
  await press(window, 'save-dancer');
  await window.waitForSelector('dialog[open] fieldset:disabled');
  // A browser may let a second Escape close a dialog even when the first was held back, so one
  // press would prove too little.
  await window.keyboard.press('Escape');
  await window.keyboard.press('Escape');
  assert.equal(await window.locator('dialog[open]').count(), 1);
  // Locks the room while the save still hangs; the dialog has to go without waiting for it.
  await window.evaluate(() => {
    Object.assign(page.fake.data.rooms[0]!, { locked: true, access: { protected: true, version: 1 } });
    page.fake.push();
  });
  await window.waitForSelector('dialog[open] [data-action="save-dancer"]', { state: 'detached' });
});

test('a deleted Dancer takes her playing track with her', async () => {
  const window = await openBoard();
  await window.click('.stage [data-id="my-1"] .play');
  await window.waitForSelector('.tile.playing');
  await window.click('[data-dancer="my"] [data-action="edit-dancer"]');
  await press(window, 'delete-dancer');
  assert.match((await window.textContent('dialog[data-question] p')) ?? '', /“Thảo My” và 3 mục/);
  await answer(window);
  await isClosed(window);
  assert.deepEqual(await tabs(window), ['15s · Tất cả', 'Ngọc Anh', 'Nhạc nhóm']);
  // The title falls back to “nothing playing” only after the deletion has been saved and the track
  // silenced.
  await window.waitForFunction(() => document.getElementById('now-title')?.textContent === 'Chưa phát');
});

test('the manager changes all of the board at once, or nothing when the room has changed', async () => {
  const window = await openBoard();
  const open = () => window.click('[data-action="manage-dancers"]');
  const row = (place: number) => `.manager tbody tr:nth-child(${place})`;
  await open();
  await window.fill(`${row(1)} input`, ' Anh ');
  // Rows 1 2 3 4 become 1 2 4 3 and then 1 4 2 3. So the fourth row below is the old third, whose
  // second checkbox shows it again, and the third row is the old second, which is deleted.
  await window.click(`${row(4)} [data-action="dancer-earlier"]`);
  await window.click(`${row(3)} [data-action="dancer-earlier"]`);
  await window.click(`${row(4)} [type=checkbox] >> nth=1`);
  await window.click(`${row(3)} [data-action="delete-dancer"]`);
  await answer(window);
  // Emptied here so that the count below covers the save alone.
  await window.evaluate(() => {
    page.fake.calls.length = 0;
  });
  await window.click('dialog[open] [type=submit]');
  await isClosed(window);
  assert.deepEqual(await tabs(window), ['15s · Tất cả', 'Anh', 'Nhạc nhóm', 'Hà Vy']);
  assert.equal(await window.evaluate(() => page.fake.callsOf('api').length), 1);

  await open();
  await window.fill(`${row(1)} input`, 'Khác');
  // Raises the stored version behind the open manager, so its draft is out of date when submitted.
  await window.evaluate(() => {
    page.fake.data.rooms[0]!.version += 1;
  });
  await window.click('dialog[open] [type=submit]');
  await window.waitForSelector('dialog [role=alert]:not([hidden])');
  assert.equal(await window.inputValue(`${row(1)} input`), 'Khác');
});

test('a gift belongs to one Dancer, and is saved only when some pick has changed', async () => {
  const { page: window, close } = await openTestPage('desktop/window/dancers/dancer-gifts.ts');
  after(close);
  const result = await window.evaluate(async () => {
    const saved: unknown[] = [];
    const asked: GiftPickerOptions[] = [];
    // Gift 2 is My's own, and gift 3 belongs to an id that no Dancer here has.
    const config = { giftDancers: { 1: 'an', 2: 'my', 3: 'gone', 4: 'vy' }, gameplayGifts: [] };
    const context = {
      snap: () => ({ config }),
      giftInfo: () => null,
      iconUrl: () => [],
      live: {
        setRoom: async (_roomId: string, patch: unknown) => {
          saved.push(patch);
          return config as never;
        },
      },
    };
    const gifts = new page.DancerGifts({
      context: async () => context,
      pick: async (_context, options) => {
        asked.push(options);
        return ['1', '9'];
      },
    });
    const [an, my, vy] = [
      { id: 'an', name: 'An' },
      { id: 'my', name: 'My' },
      { id: 'vy', name: 'Vy' },
    ] as const;
    await gifts.load();
    // Nothing has been picked yet, so this must not reach setRoom.
    await gifts.save('room', [an, my, vy]);
    const before = saved.length;
    await gifts.pick(my, [an, my, vy]);
    // Vy is left out, as if deleted. Gift 1 moves from An to My, 2 is dropped because it was not
    // chosen again, 9 is new, and 3 and 4 go with their missing owners.
    await gifts.save('room', [an, my]);
    return { before, saved, selected: asked[0]?.selected, owners: [...(asked[0]?.owners ?? [])] };
  });
  assert.deepEqual(result, {
    before: 0,
    saved: [{ giftDancers: { 1: 'my', 9: 'my' } }],
    selected: ['2'],
    owners: [
      ['1', 'An'],
      ['3', 'Dancer khác'],
      ['4', 'Vy'],
    ],
  });
});
