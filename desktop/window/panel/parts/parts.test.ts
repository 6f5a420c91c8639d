/*
 * Drives the live panel through a browser page and checks its dialogs and cards from the MC's
 * side: gifts of a Dancer, phần chơi, connection, cloud link, playback and hiding on air. One
 * panel and one test cloud serve the whole run, so the tests share a room and its config and what
 * one saves is there for the next. Each acts on the page, then reads the outcome from a notice,
 * from the page's text or from `panel.snapshot()`. Several end with Escape, so that no dialog
 * covers the next test's buttons.
 */
import assert from 'node:assert/strict';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { createRecorder, giftPayload } from '../../../live/sources/gift-replay.ts';
import { recordingName } from '../../../live/sources/recording-summary.ts';
import { startCloud } from '../../../live/testing/stand-in-cloud.ts';
import { until } from '../../../live/testing/until.ts';

/**
 * The cloud starts first because its address goes into the environment, and the panel opens last,
 * when both variables are set.
 */
const cloud = await startCloud({ after });
process.env.CLOUD_WIDGET_URL = cloud.url;
process.env.CLOUD_WIDGET_CREDENTIALS = JSON.stringify({ 'hoang.lan': { bearer: 'bi-mat', nonce: 'n', roomKey: 'r' } });
const panel = await openPanel({ gifts: 400, config: { giftDancers: { 5827: 'dancer-1' } } });
after(panel.close);
const { page, roomId, action, field } = panel;
const see = (text: string, where = 'dialog') => page.locator(where, { hasText: text }).first().waitFor();
const config = async () => (await panel.snapshot()).config;

test('a Dancer’s gifts are picked by picture, by name and by code, also without TikTok’s list', async () => {
  await action('manage-dancers').click();
  const openPicker = () => page.getByRole('button', { name: 'Chọn quà 15s cho Ngọc Anh' }).click();
  await openPicker();
  await see('400/400 quà');
  await see('Của Thảo My', '[data-gift="5827"]');
  // `count()` answers at once instead of waiting, so the scroll is repeated until the tile far
  // down the grid is in the page.
  await until(async () => {
    await page.locator('.gift-grid').evaluate((grid) => grid.scrollBy(0, 9000));
    return page.locator('[data-gift="10399"]').count();
  });
  // Takes the tiles as they stand, in page order; no match gives an empty list instead of a
  // timeout, which the search for 565 relies on.
  const found = () =>
    page.locator('.gift-grid [data-gift]').evaluateAll((tiles) => tiles.map(({ dataset }) => dataset.gift));
  // A key that is a whole number comes first in `Object.entries`, so 565 is searched before the
  // others and `#5879` is the text left in the field after the loop.
  const searches = { 'HOA hong': ['5655'], lion: ['6369'], '#5879': ['5879'], '565': [] };
  for (const [text, ids] of Object.entries(searches)) {
    await field('gift-search').fill(text);
    assert.deepEqual(await found(), ids, text);
  }
  // No tile has been clicked yet: the count of one follows from the full code typed last. Removing
  // it brings the count back to 0 before a gift is picked by its tile.
  await see('Chọn (1)');
  await action('gift-remove').click();
  await see('Chọn (0)');
  await field('gift-search').fill('');
  await page.click('[data-value="1000"]');
  await page.click('[data-gift="6369"]');
  await action('gift-choose').click();
  await page.waitForSelector('button.gifts [title="Sư tử"]');

  // With the gift list refused, codes must still work. The lion chosen before and 7934 make two,
  // 7935 makes three, `79a` is turned down, and `##7936 ` is taken without its signs and space.
  await panel.refuse({ gifts: 'Không có mạng.' });
  await openPicker();
  await panel.notice('Không có mạng.');
  await field('gift-search').fill('7934');
  await see('Chọn (2)');
  await action('gift-choose').click();
  await openPicker();
  await field('gift-code').fill('#7935');
  await page.keyboard.press('Enter');
  await see('Chọn (3)');
  await field('gift-code').fill('79a');
  await action('gift-choose').click();
  await panel.notice('Mã quà là một số');
  await field('gift-code').fill('##7936 ');
  await action('gift-choose').click();
  await panel.refuse({});
  await page.getByRole('button', { name: 'Lưu thay đổi' }).click();
  // The config starts with one gift, so a second entry shows that the save has arrived. The other
  // Dancer's 5827 must still be there beside the four new ones.
  await until(async () => Object.keys((await config()).giftDancers).length > 1);
  const hers = Object.fromEntries([6369, 7934, 7935, 7936].map((giftId) => [giftId, 'dancer-0']));
  assert.deepEqual((await config()).giftDancers, { 5827: 'dancer-1', ...hers });
});

test('a phần chơi is added and put in use, dragged, renamed and deleted', async () => {
  await panel.show('operations');
  const names = () => page.locator('.preset .cut').allTextContents();
  await action('preset-add').click();
  await action('preset-add-save').click();
  await panel.notice('Tên phần chơi từ 1 đến 40');
  await field('preset-mode').selectOption('duel');
  await field('preset-name').fill('PK đội');
  await page.keyboard.press('Enter');
  // The name and the mode's label stand in the card without a space between them. `aria-pressed`
  // shows that the new phần chơi was put in use as well as added.
  const card = page.locator('.preset[aria-pressed="true"]', { hasText: 'PK độiDuel Dance' });
  await card.waitFor();
  // All cards stand side by side, however many games there are.
  await page.setViewportSize({ width: 3840, height: 900 });
  await card.dragTo(page.locator('[data-preset="m-sticker"]'), { targetPosition: { x: 80, y: 10 } });
  await until(async () => (await names())[1] === 'PK đội');

  await action('preset-manage').click();
  // A locator is looked up anew at each use, so this is whichever row stands second at that
  // moment. After the move down PK đội is third, and the delete below takes the phần chơi that
  // rose into second place; PK đội then returns to second, as the last check expects.
  const row = page.locator('dialog [data-preset]').nth(1);
  await row.locator('input').fill(' ');
  await page.keyboard.press('Enter');
  await panel.notice('Tên phần chơi từ 1 đến 40');
  await until(async () => (await row.locator('input').inputValue()) === 'PK đội');
  await row.locator('[data-action="preset-down"]').click();
  await until(async () => (await names())[2] === 'PK đội');
  await row.locator('[data-action="preset-delete"]').click();
  await panel.confirm();
  await until(async () => (await names()).slice(0, 3).join() === 'Sticker Dance,PK đội,Solo Stage');
  await page.keyboard.press('Escape');
});

test('a refused key or widget server leaves its dialog open with what was typed', async () => {
  await action('set-account').click();
  await field('account').fill('@hoang.lan');
  await field('key').fill('ngắn');
  await action('connection-save').click();
  await panel.notice('Khóa Euler Stream không hợp lệ.');
  // The account is saved without its @ although the key was refused, and the refused key stays in
  // its field.
  assert.deepEqual([(await config()).account, await field('key').inputValue()], ['hoang.lan', 'ngắn']);

  await action('widget-server').click();
  await field('widget-server-custom').click();
  await field('widget-server-url').fill(' http://127.0.0.1:9 ');
  await action('widget-server-save').click();
  await panel.notice('Khóa kết nối có ít nhất 24 ký tự');
  // Exactly the least length that the notice asks for.
  await field('widget-server-key').fill('k'.repeat(24));
  await action('widget-server-save').click();
  await panel.notice('Đã lưu máy chủ widget.');
  await action('fix-relay').click();
  await see('Chưa gửi được');
  assert.equal(await field('widget-server-url').inputValue(), 'http://127.0.0.1:9');
  await page.keyboard.press('Escape');
});

test('the cloud link is changed only after a yes, and the new one is shown', async () => {
  // The account comes before the cloud mode, since the cloud credentials above are listed under
  // that account's name.
  await panel.live.setRoom(roomId, { account: 'hoang.lan' });
  await panel.live.setWidgetRelay({ mode: 'cloud' });
  await until(async () => (await panel.snapshot()).publicOverlayUrl === cloud.link);
  await see('Máy chủ widget đã nhận', '.readiness');
  // Nothing happens in the room, and still the page hears of it.
  cloud.isSilent = true;
  // The cloud stays silent while this close is tested, and speaks again before the next one, so
  // that the page can return to its good state.
  cloud.closeSockets(4409);
  await see('Một kết nối khác đang phát widget', '.readiness');
  cloud.isSilent = false;
  cloud.closeSockets(1011);
  await see('Máy chủ widget đã nhận', '.readiness');
  const openServer = async () => {
    await action('connection').click();
    await action('widget-server').click();
  };
  await openServer();
  await action('widget-rotate').click();
  // Escape answers the question with no and leaves the server dialog open, so the same button can
  // be pressed again. After the yes that dialog closes, and has to be opened anew to read the
  // link.
  await page.keyboard.press('Escape');
  await action('widget-rotate').click();
  await panel.confirm();
  await panel.notice('Đã đổi liên kết.');
  await openServer();
  assert.equal(await page.locator('dialog .link-row input').inputValue(), 'https://cloud.example/w/room/new/');
  await page.keyboard.press('Escape');
});

test('a recorded live is played back, paused and stopped', async () => {
  const at = Date.now();
  const folder = join(panel.profileDir, 'live', 'events');
  await mkdir(folder, { recursive: true });
  const recorder = createRecorder(join(folder, recordingName({ roomId, account: 'lan', at })));
  // Times are written, not waited for: twelve gifts 25 seconds apart put the last at 11 × 25 = 275
  // seconds, the 04:35 that the strip shows. The first lies at the start, hence 1/12 straight
  // away.
  for (let index = 0; index < 12; index++) {
    const data = giftPayload({ userId: 'an', giftId: '5827', diamonds: 5, msgId: `m${index}` });
    recorder.write(data, at + index * 25_000);
  }
  recorder.close();

  await action('test-run').click();
  await see('@lan · Phòng live 01');
  assert.equal(await field('test-music').isChecked(), true);
  await page.click('[data-value="2"]');
  // Choosing 2 clears the music box by itself. The choice of 2 must also outlast the run, which is
  // checked at the end.
  assert.equal(await field('test-music').isChecked(), false);
  await page.dblclick('.recordings label');
  await see('/ 04:35 · 1/12 quà', '.test-strip');
  await action('test-pause').click();
  await see('Tạm dừng', '.test-strip');
  await action('test-run').click();
  await see('Đang chạy thử. Dừng lần chạy này');
  await page.click('dialog [data-action="test-stop"]');
  await page.waitForSelector('[data-action="test-replay"]:enabled');
  await page.waitForSelector('[data-value="2"][aria-pressed="true"]');
  await page.keyboard.press('Escape');
});

test('quick changes of what hides on air are all kept, while every answer is slow', async () => {
  await panel.live.setRoom(roomId, { autoHide: { fadeMs: 250 } });
  await panel.show('auto-hide');
  await see('0,25 giây', '[data-field="fadeMs"]');
  // Each answer is held back, so the three changes below are made without waiting for one another.
  // A change that sent old settings along would undo its neighbour.
  await panel.slow(200);
  await field('sticker-perform').click();
  await field('sticker-style').selectOption('down');
  await field('modes-duel').click();
  // Waits for the last change; the next line then proves that the first two were not overwritten.
  await until(async () => !(await config()).autoHide.modes.duel);
  assert.deepEqual((await config()).autoHide.widgets.sticker, { perform: false, mode: true, style: 'down' });
  await action('hide-toggle').click();
  await see('Lớp nền đang ẩn · MC bấm ẩn', '.on-air');
});
