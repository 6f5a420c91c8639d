/*
 * Drives the panel's mode pages in a real page and checks what ends up in the room's stored
 * settings. One panel, opened with five dancers, serves the whole run, so the tests share its room
 * and a reset before each test brings back the state they count on. A typical test acts through
 * the page, waits for the save state or a notice, and then compares a fresh snapshot with the
 * expected values. Some changes go through `live` instead, to play the part of something that
 * happens outside the page. The order matters at the end, because the last test closes the app.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import { DUEL_DEFAULTS } from '../../../../common/live/game-settings.ts';
import { STICKER_DEFAULTS, TEAM_DEFAULTS } from '../../../../common/live/sticker-board.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

const panel = await openPanel({ dancers: 5, viewport: { width: 1600, height: 1200 } });
after(panel.close);
const { page, live, roomId, members, field, action, type, saveState } = panel;
/**
 * Takes a new snapshot on each call, so an assertion sees what is stored at that moment and not
 * what the page shows.
 */
const config = async () => (await panel.snapshot()).config;
const row = (dancer: number) => page.locator(`.line-up [data-dancer="dancer-${dancer}"]`);
const cell = (at: number) => page.locator(`[data-cell="${at}"]`);
const play = (giftId: string) => page.locator(`.play-row[data-gift="${giftId}"]`);
const question = page.locator('dialog[data-question]');
/**
 * Gives a list, not one text, so that a comparison also fails when the label matches no row or
 * more than one.
 */
const sizeOf = (label: string) => page.locator('.link-row', { hasText: label }).locator('> small').allTextContents();

/**
 * Clicks the gifts in the order given and then confirms. That order counts: the test of special
 * gifts expects them stored as they were picked.
 */
async function pickGifts(...giftIds: string[]): Promise<void> {
  for (const giftId of giftIds) await page.click(`.gift-grid [data-gift="${giftId}"]`);
  await action('gift-choose').click();
}

// The delay goes first, since a test may have left the panel slow, and a running round is ended
// before the settings are replaced. Multi-PK settings and the dancers themselves are not reset
// here, so a test that changes the dancers has to put them back.
beforeEach(async () => {
  await panel.slow(0);
  await live.end(roomId);
  const blank = { duel: DUEL_DEFAULTS, sticker: STICKER_DEFAULTS, teams: TEAM_DEFAULTS };
  await live.setRoom(roomId, { ...blank, giftDancers: {}, gameplayGifts: [] });
  await panel.show('mode:sticker');
  // Waits until the page has dropped the gifts, special gifts and teams of the test before.
  // Without this a test could click something that is about to vanish.
  await page.waitForFunction(() => !document.querySelector('.play-row, .teams, .sticker-cell .gift > *'));
  // Auto-save is a switch that some tests turn off, so it is turned on again here.
  await field('auto-save').check();
});

// Dancer 1 is on break but is added first by hand, and the rest follow with one press, which gives
// 1, 0, 2, 3, 4. With three slots the badges go to 0, 2 and 3 on stage and 4 waiting. Five rows
// therefore show four badges, as the one on break takes no place.
test('the line-up is put in order, and its badges follow at once', async () => {
  await panel.setDancers(
    roomId,
    panel.dancers.map((dancer, at) => ({ ...dancer, hidden: at === 1 })),
  );
  await panel.show('mode:multipk');
  // The options of a closed select don't count as visible, so the wait is for the option to be
  // attached.
  await field('add-anchor').locator('option', { hasText: 'Thảo My' }).waitFor({ state: 'attached' });
  await field('add-anchor').selectOption('dancer-1');
  await action('add-all').click();
  await field('slots').selectOption('3');
  const badges = await page.locator('.line-up .dancer-row > .st-badge').allTextContents();
  assert.deepEqual(badges, ['Lên sân', 'Lên sân', 'Lên sân', 'Chờ'], 'no place for who is on break');

  // The button that is pressed moves with its row, and keeps the focus.
  await row(0).locator('[data-action="down"]').focus();
  // Two presses without focusing again: 1, 0, 2, 3, 4 becomes 1, 2, 0, 3, 4 and then 1, 2, 3, 0,
  // 4. If the focus stayed behind, the second press would miss dancer 0.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await row(4).locator('[data-action="take-out"]').click();
  await saveState();
  assert.deepEqual((await config()).multipk.order, ['dancer-1', 'dancer-2', 'dancer-3', 'dancer-0']);
  // Brings back the dancer on break, which the reset before the next test doesn't do.
  await panel.setDancers(roomId, panel.dancers);
});

// The bout length tells where a draft went. 45 is discarded and gives 60 again, 90 is first kept
// as a draft and later saved into the mode's own preset, and 15 is lost when a preset is applied
// from outside.
test('without auto-save a change waits, and is saved into its own phần chơi before a switch', async () => {
  const other = await live.presets(roomId, 'add', { name: 'Chung kết', mode: 'duel' });
  await field('auto-save').uncheck();
  await panel.show('mode:duel');
  await type('boutSec', '45');
  await action('discard').click();
  assert.equal(await field('boutSec').inputValue(), '60');

  await type('boutSec', '90');
  await page.click(`[data-preset="${other}"]`);
  // Escape answers the question with no: the switch doesn't happen, the draft keeps its 90 and the
  // stored value is still 60.
  await page.keyboard.press('Escape');
  await saveState('Có thay đổi chưa lưu');
  assert.deepEqual([await field('boutSec').inputValue(), (await config()).duel.boutSec], ['90', 60]);

  await page.click(`[data-preset="${other}"]`);
  await panel.confirm();
  await page.waitForSelector(`[data-preset="${other}"][aria-pressed="true"]`);
  // The new preset shows its own 60, so the 90 was not carried over into it.
  assert.equal(await field('boutSec').inputValue(), '60');

  await type('boutSec', '15');
  // Applied through `live`, so the page can't ask first. The draft of 15 is dropped with a notice,
  // and the 90 that comes back proves that the confirmed save went to the preset that was being
  // left.
  await live.presets(roomId, 'apply', { id: 'm-duel' });
  await panel.notice('đã bỏ thay đổi chưa lưu của phần chơi trước');
  assert.equal(await field('boutSec').inputValue(), '90');
});

test('the wheel leaves a typed number alone, and one that can’t be saved is marked and explained', async () => {
  await panel.show('mode:duel');
  await field('boutSec').fill('90');
  await field('boutSec').hover();
  // The field has the focus from `fill` and the pointer is over it, which is when a browser may
  // step a number field with the wheel. The stored 90 shows that it didn't.
  await page.mouse.wheel(0, 300);
  await saveState();
  assert.equal((await config()).duel.boutSec, 90);

  await type('reviveSec', '');
  const refusal = 'Thời gian hồi sinh phải từ 5 đến 600 giây.';
  await page.waitForSelector(`[data-role="save-state"][title="${refusal}"]`);
  // Comparing the whole list shows that the refused field is marked and that no other field is.
  assert.deepEqual(
    await page.locator('.workbench :out-of-range').evaluateAll((fields) => fields.map(({ dataset }) => dataset.field)),
    ['reviveSec'],
  );
  await type('reviveSec', '30');
  await saveState();
  // The refusal's text must go once a valid value is saved, or the tooltip would contradict the
  // state.
  assert.equal(await page.locator('[data-role="save-state"]').getAttribute('title'), '');
});

test('a round holds the settings and their save, but not the gifts', async () => {
  await field('auto-save').uncheck();
  await field('columns').selectOption('4');
  await panel.gift('5655');
  await live.startRound(roomId, 0);
  await saveState('Thay đổi của phần chơi chờ hết vòng');
  // Collects what can still be used in the workbench during a round. The set folds repeated
  // controls, such as the gift button that several cells have, into one name.
  const usable = await page
    .locator('.workbench :is(button, input, select):enabled')
    .evaluateAll((controls) => [...new Set(controls.map(({ dataset }) => dataset.action ?? dataset.field))]);
  assert.deepEqual(usable, ['round-duration', 'sticker-gift']);
  // Saving during the round isn't refused but put off: the four columns are stored after the round
  // has ended.
  await action('save').click();
  await panel.notice('được lưu khi vòng kết thúc');
  await field('auto-save').check();
  await live.endRound(roomId);
  await saveState();
  assert.equal((await config()).sticker.columns, 4);

  await field('auto-save').uncheck();
  await field('columns').selectOption('5');
  await live.startRound(roomId, 0);
  await saveState('Thay đổi của phần chơi chờ hết vòng');
  await cell(0).locator('[data-action="sticker-gift"]').click();
  await pickGifts('5655');
  // A gift can be changed during a round, but an unsaved draft is in the way. The answer drops the
  // draft, so the columns go back from 5 to the stored 4 while the gift reaches dancer 0.
  await question.getByText('Bỏ rồi làm tiếp').click();
  await panel.notice('Đã đổi quà sticker của Ngọc Anh.');
  assert.deepEqual([await field('columns').inputValue(), (await config()).giftDancers], ['4', { 5655: 'dancer-0' }]);
});

test('stickers are dragged or chosen into their cells, each move on top of the one before', async () => {
  await live.setRoom(roomId, { giftDancers: { 5655: 'dancer-0' } });
  await cell(0).locator('.st-gift-icon').waitFor();
  // The delay makes the second move come while the first may still be on its way, which is where a
  // move based on an old layout would undo the other.
  await panel.slow(200);
  await cell(0).locator('.gift').dragTo(cell(7));
  await cell(2).locator('[data-action="cell-menu"]').click();
  await page.click('.cell-menu [data-sticker="d:dancer-4"]');
  await page.waitForSelector('[data-cell="2"][data-sticker="d:dancer-4"]');
  // From dancers 0 to 4 in cells 0 to 4, the drag empties cell 0 and fills cell 7. Choosing dancer
  // 4 for cell 2 then swaps it with dancer 2, who lands in cell 4.
  const layout = ['', 'd:dancer-1', 'd:dancer-4', 'd:dancer-3', 'd:dancer-2', '', '', 'd:dancer-0'];
  assert.deepEqual((await config()).sticker.layout, layout);

  await cell(1).locator('input').fill('Ngôi sao');
  await cell(1).locator('input').selectText();
  // Dragging selected text out of a label must not count as dragging the sticker, so the layout
  // has to stay as it was.
  await cell(1).locator('input').dragTo(cell(0));
  await page.keyboard.press('Tab');
  await saveState();
  assert.deepEqual((await config()).sticker.layout, layout);

  await action('auto-layout').click();
  await page.waitForSelector('[data-cell="0"][data-sticker="d:dancer-0"]');
  // The automatic layout clears the placing and nothing else: the typed label survives.
  assert.deepEqual((await config()).sticker, { ...STICKER_DEFAULTS, labels: { 'dancer-1': 'Ngôi sao' } });
});

// Dancer 0 shows 5655 and picks 5827, which belongs to dancer 1. 5655 is let go and 5827 changes
// hands, while 6427 stays with dancer 0 and 5879 with dancer 1.
test("a sticker's new gift is taken from its owner, and both keep their other gifts", async () => {
  await live.setRoom(roomId, {
    giftDancers: { 5655: 'dancer-0', 5827: 'dancer-1', 5879: 'dancer-1', 6427: 'dancer-0' },
  });
  await cell(0).locator('.gift:has(.st-gift-icon)').click();
  await page.locator('.gift-grid [data-gift="5827"]', { hasText: 'Của Thảo My' }).waitFor();
  await pickGifts('5827');
  await panel.notice('Đã đổi quà sticker');
  assert.deepEqual((await config()).giftDancers, { 5827: 'dancer-0', 5879: 'dancer-1', 6427: 'dancer-0' });
});

test('special gifts start out by their price, and no edit brings back one that was just taken off', async () => {
  await action('play-pick').click();
  await pickGifts('6369', '5655', '5827', '5879');
  await play('5879').waitFor();
  const shown = (await config()).gameplayGifts.map(({ giftId, show }) => `${giftId} ${show}`);
  assert.deepEqual(shown, ['6369 widget', '5655 grid', '5827 grid', '5879 grid']);
  assert.deepEqual(await sizeOf('Widget Quà đặc biệt'), ['320 × 90']);

  // With saves slowed down, two removals and an edit overlap. An edit that wrote back the whole
  // list it was drawn from would bring the removed gifts back.
  await panel.slow(200);
  await play('5655').locator('[data-action="play-remove"]').click();
  await play('5827').locator('[data-action="play-remove"]').click();
  // 5000 is above the longest duration, and the stored value is 3600.
  await play('6369').locator('[data-field="play-durationSec"]').fill('5000');
  await page.keyboard.press('Enter');
  await saveState();
  const left = (await config()).gameplayGifts.map(({ giftId, durationSec }) => `${giftId} ${durationSec}`);
  assert.deepEqual(left, ['6369 3600', '5879 0']);

  await play('6369').locator('[data-action="play-test"]').click();
  await panel.notice('Đã gửi quà thử Sư tử.');
  assert.deepEqual((await panel.calls('simulate')).at(-1), [roomId, '6369', members]);

  await action('play-pick').click();
  // Two gifts are left, so ten more fill the twelve places. The eleventh code is the one refused,
  // which is why the row for code 10 is awaited below.
  for (let code = 1; code <= 11; code++) {
    await field('gift-code').fill(String(code));
    await page.keyboard.press('Enter');
  }
  await panel.notice('Tối đa 12 quà đặc biệt.');
  await field('gift-code').fill('');
  await action('gift-choose').click();
  await play('10').waitFor();
  assert.equal((await config()).gameplayGifts.length, 12);
});

test('a widget is previewed a little smaller, whether its link has a query or not', async () => {
  await panel.show('mode:duel');
  const { overlayUrl } = await panel.snapshot();
  assert.deepEqual(await sizeOf('Bảng rank tối giản'), ['340 × 290']);
  // The scale is joined with "&" where the link already has a query and with "?" where it has
  // none.
  for (const [label, query] of [
    ['Bảng rank tối giản', '?view=rank&scale=0.8'],
    ['Bảng xếp hạng anchor', '?scale=0.8'],
  ]) {
    await page.locator('.link-row', { hasText: label }).locator('[data-action="preview"]').click();
    assert.equal(await page.getAttribute('dialog iframe', 'src'), `${overlayUrl}${query}`);
    await page.keyboard.press('Escape');
  }
});

test('a change that is refused, or waits for the round, is not dropped with its room without a word', async () => {
  const home = await page.textContent('#room-name');
  const otherId = await panel.addRoom('Phòng bên');
  // Leaves with a draft that can't be saved, then comes back. It checks that the loss is
  // announced, that the draft didn't leak into the other room, and that the stored 30 is shown
  // again.
  const leaveAndReturn = async () => {
    await panel.openRoom('Phòng bên');
    await panel.notice('Đã bỏ thay đổi chưa lưu của phòng vừa rời.');
    assert.deepEqual((await panel.snapshot(otherId)).config.duel, DUEL_DEFAULTS);
    await panel.openRoom(home!);
    await panel.show('mode:duel');
    assert.equal(await field('reviveSec').inputValue(), '30');
  };
  await panel.show('mode:duel');
  await type('reviveSec', '0');
  await panel.notice('Thời gian hồi sinh phải từ 5 đến 600 giây.');
  await leaveAndReturn();

  // Second way to be left with a draft: the value 20 is valid, but the running duel holds its save
  // back.
  await live.setRoom(roomId, { duel: { order: members } });
  await panel.gift('5655');
  await field('reviveSec').fill('20');
  await live.duel(roomId, 'ready');
  await live.duel(roomId, 'start');
  await saveState('Thay đổi của phần chơi chờ hết vòng');
  await leaveAndReturn();
});

test('a move that waits behind a save reaches its room when that is left', async () => {
  const home = await page.textContent('#room-name');
  const otherId = await panel.addRoom('Phòng sau');
  // Long enough for the save of the columns to be still under way when the sticker is moved and
  // the room is left.
  await panel.slow(2000);
  await field('columns').selectOption('5');
  await cell(0).dragTo(cell(2));
  await panel.openRoom('Phòng sau');
  await panel.slow(0);
  const { sticker } = await config();
  // Both changes must arrive in the room they were made in, and the check after it shows that the
  // move didn't land in the room opened meanwhile.
  assert.deepEqual([sticker.columns, sticker.layout[2]], [5, 'd:dancer-0']);
  assert.deepEqual((await panel.snapshot(otherId)).config.sticker.layout, []);
  await panel.openRoom(home!);
});

// The last one: it ends the app.
test('the window closes with unsaved changes only after the MC was asked about them', async () => {
  await field('auto-save').uncheck();
  await panel.show('mode:duel');
  await type('boutSec', '33');
  // Leaves the page of the draft first, so the question has to come up for a draft that is not on
  // screen.
  await panel.show('operations');
  await page.click('#window-close');
  await question.waitFor();
  // Escape calls the closing off, and the change is still there unsaved.
  await page.keyboard.press('Escape');
  await saveState('Có thay đổi chưa lưu');

  await page.click('#window-close');
  await question.waitFor();
  // Longer than the window waits for a save.
  await page.waitForTimeout(3500);
  await panel.confirm();
  // Waits for the app to end before the file is read, so that the last save is on disk. With the
  // app gone, the file is the one place left to look.
  await panel.app.ended;
  const stored = JSON.parse(await readFile(join(panel.profileDir, 'live', 'live-config.json'), 'utf8'));
  assert.equal(stored.rooms[roomId].duel.boutSec, 33);
});
