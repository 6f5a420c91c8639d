/*
 * Plays through the operations page as an MC would and compares what it shows with the widget
 * preview, the snapshot and the reports. The tests share one panel, one room and one local
 * WebSocket server that acts as the connection service, so they rely on file order and on what
 * earlier tests leave behind. Gifts enter through panel.gift or panel.pour, while the helpers wait
 * for the page to catch up instead of reading it once. endSession clears the scores where a later
 * test needs to count from zero.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { after, test } from 'node:test';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Studio } from '../../../../common/bridge.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { giftPayload } from '../../../live/sources/gift-replay.ts';
import { GIFT_MESSAGE } from '../../../live/sources/live-source.ts';
import { until } from '../../../live/testing/until.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

const [AN, MY, TRAN] = ['dancer-0', 'dancer-1', 'dancer-2'] as const;
/** The own gifts of the three, worth 1, 5 and 30; one that is nobody's, worth 99; a special one, worth 500. */
const [ROSE, ICE, CAKE, CROWN, GUN] = ['5655', '5827', '5879', '6427', '7168'] as const;

const service = new WebSocketServer({ host: '127.0.0.1', port: 0 });
/**
 * Hanging up on each connection keeps a capture in its retrying state until the capture test swaps
 * this handler for one that sends a gift.
 */
const hangUp = (link: WebSocket) => link.close(4500);
service.on('connection', hangUp);
// The port is chosen by the system, as 0 asks for, so the address can be read only once the server
// listens.
await once(service, 'listening');
after(() => service.close());
// Set before the panel opens, so that the address is in place when anything the panel starts reads
// it.
process.env.EULER_WS_URL = `ws://127.0.0.1:${(service.address() as AddressInfo).port}`;
const panel = await openPanel({ dancers: 3, viewport: { width: 1600, height: 1000 } });
after(panel.close);
const { page, live, roomId, action, field } = panel;
// ROSE, ICE and CAKE go straight to their Dancers. GUN is credited by assignment and CROWN belongs
// to nobody, so both wait for a recipient. The expected scores below rest on this.
await live.setRoom(roomId, {
  giftDancers: { [ROSE]: AN, [ICE]: MY, [CAKE]: TRAN },
  gameplayGifts: [
    {
      giftId: GUN,
      name: 'Múa nhóm',
      credit: 'assign',
      durationSec: 0,
      effect: 'vang',
      glow: 'nhe',
      show: 'widget',
      look: 'bong',
    },
  ],
  duel: { order: [AN, MY, TRAN], reviveStreak: 1 },
  multipk: { order: [AN, MY, TRAN] },
  // A big gift stays out of the stickers.
  giftMusic: { bigMin: 1000 },
});
await panel.show('operations');

const preview = page.frameLocator('.preview-card iframe');
/**
 * Fails by timeout when the text doesn't appear. The first match is enough, since the same words
 * may stand in several places.
 */
const see = (text: string, where = '.operations') => page.locator(where, { hasText: text }).first().waitFor();
/**
 * The click waits until the button is there and enabled, so a test can go straight from one step
 * to the next although a new next action starts out disabled.
 */
const next = (label: string) => page.locator('[data-role="next"] button', { hasText: label }).click();
const chooseMode = async (mode: string) => {
  await page.click(`[data-mode="${mode}"]`);
  await page.waitForSelector(`[data-mode="${mode}"][aria-pressed="true"]`);
};
/**
 * Drops everything but digits, so that a grouped 1.250 reads as 1250. A minus sign would be lost
 * too, and a text without digits gives 0.
 */
const figures = async (texts: Promise<string[]>) => (await texts).map((text) => Number(text.replace(/\D/g, '')));
const scores = () => figures(page.locator('.boards [data-dancer] output').allTextContents());
/**
 * Both lists are compared as joined text, such as 0,5,30, so the order of the Dancers on the board
 * counts as well.
 */
const untilScores = (wanted: number[]) => until(async () => String(await scores()) === String(wanted));
const untilWidget = (wanted: number[]) =>
  until(async () => String(await figures(preview.locator('.sticker-score').allTextContents())) === String(wanted));
const endSession = async () => {
  await action('session-end').click();
  await panel.confirm();
  await see('Chưa có phiên.');
};

test('the list of what a live needs follows OBS as it opens and closes the widget', async () => {
  await see('Chưa có nguồn widget nào mở', '.readiness');
  // fetch resolves with the headers while the event stream stays open, and that open stream is
  // what counts as one widget source. Cancelling the body closes it again.
  const source = await fetch(`${(await panel.snapshot()).overlayUrl}events`);
  await see('1 nguồn widget đang mở', '.readiness');
  await source.body?.cancel();
  await see('Chưa có nguồn widget nào mở', '.readiness');
});

test('a test run moves the page and the widget alike, and the preview isn’t taken for OBS', async () => {
  await action('test-run').click();
  await see('PC này chưa ghi buổi live nào', 'dialog');
  await page.click('[data-tab="sim"]');
  // 700 lies above the limit and must be refused; 600 is the limit itself and must pass.
  await field('giftsPerMin').fill('700');
  await action('test-simulate').click();
  await panel.notice('Quà/phút: nhập số nguyên từ 0 đến 600.');
  await field('giftsPerMin').fill('600');
  await page.keyboard.press('Enter');
  await see('Đang giả lập · 600 quà/phút', '.test-strip');
  await next('Bắt đầu vòng 1');
  await see('Vòng 1 đang chạy');
  // Waiting until all three have points keeps the later comparison from passing on a row of zeros.
  await until(async () => (await scores()).every((score) => score > 0));
  await action('test-stop').click();
  await page.waitForSelector('.test-strip', { state: 'detached' });

  const snapshot = await panel.snapshot();
  assert(snapshot.session);
  // Read only after the run has stopped, when the figures stand still. The board is put into the
  // fixed order of the three, with 0 for a Dancer it doesn't list.
  const booked = [AN, MY, TRAN].map((id) => snapshot.roundBoard?.find(({ dancerId }) => dancerId === id)?.total ?? 0);
  await untilScores(booked);
  await untilWidget(booked);
  // The preview has just shown the booked scores, so it is connected, yet it must not count as a
  // source.
  assert.equal(snapshot.widgetSources, 0);
  await endSession();
});

test('the MC plays every format from the next action, and page, ledger and statistics agree', async () => {
  await action('connection').click();
  await field('test-gift').fill(ROSE);
  await page.keyboard.press('Enter');
  await panel.notice('Đã gửi quà thử.');
  await page.keyboard.press('Escape');

  // The second press of the double click must not reach the button that ends the round, which
  // takes the same place.
  await page.locator('[data-role="next"] button', { hasText: 'Bắt đầu vòng 1' }).dblclick();
  await see('Vòng 1 đang chạy');
  await panel.gift(ICE);
  await next('Kết thúc vòng');
  await panel.confirm();
  await see('Vòng 1 đã kết thúc');
  // This gift arrives with no round running: the round stays at 0, 5, 0 and the warning counts 30
  // points. Continuing the round takes the gift in, which gives 0, 5, 30. The test gift sent
  // before the round counts in neither.
  await panel.gift(CAKE);
  await see('1 quà · 30 điểm từ', '.outside-warning');
  await untilScores([0, 5, 0]);
  await action('round-continue').click();
  await panel.confirm();
  await untilScores([0, 5, 30]);
  await next('Kết thúc vòng');
  await panel.confirm();

  await chooseMode('duel');
  await field('duel-challenger').selectOption(AN);
  // The defender is already Ngọc Anh, so choosing her as challenger as well has to be refused.
  await next('Vào Duel với cặp này');
  await panel.notice('Chọn hai Dancer khác nhau');
  await field('duel-challenger').selectOption(TRAN);
  await next('Vào Duel với cặp này');
  await next('Bắt đầu lượt');
  await see('Lượt 1 đang đấu');
  await panel.gift(ROSE);
  await next('Kết thúc lượt');
  await see('Lượt 1: Ngọc Anh thắng');
  await chooseMode('solo');
  await see('Đang chạy Duel. Kết thúc ở chế độ đó trước');
  // A match of one mode blocks the others: Solo offers no next action at all until the Duel is
  // over.
  assert.equal(await page.locator('[data-role="next"] button').count(), 0);
  await chooseMode('duel');
  await next('Lượt tiếp');
  await next('Bắt đầu lượt');
  await see('Lượt 2 đang đấu');
  await panel.gift(ICE);
  await next('Kết thúc lượt');
  // A fraction is rounded: 0.6 becomes 1, as the target in the next text shows.
  await field('duel-revive-votes').fill('0.6');
  await action('duel-revive').click();
  await see('Hồi sinh 0/1');
  await next('Kết thúc hồi sinh');
  await next('Lượt tiếp');
  await see('Duel kết thúc · Thảo My giữ sân');
  // The fields are filled in for another Duel, with the Dancer who held the floor as defender.
  assert.deepEqual([await field('duel-defender').inputValue(), await field('duel-challenger').inputValue()], [MY, AN]);
  await action('duel-end').click();
  await panel.confirm();

  await chooseMode('solo');
  await next('Bắt đầu Solo');
  await panel.notice('Chọn Dancer biểu diễn Solo.');
  await field('solo-performer').selectOption(TRAN);
  await next('Bắt đầu Solo');
  await see('Solo: Bảo Trân');
  await panel.gift(CAKE);
  await see('30 điểm', '.standing');
  await next('Kết thúc Solo');
  await next('Đóng Solo');

  await chooseMode('multipk');
  await next('Bắt đầu Multi-PK');
  await see('PK lượt 1 đang đấu');
  await panel.gift(ICE);
  // Fog hides the points from the viewers' side of the match, while the MC's page goes on showing
  // them.
  await action('multipk-fog').click();
  await see('Hiện điểm');
  await see('Ngọc Anh 0 · Thảo My 5 · Bảo Trân 0');
  await next('Kết thúc lượt PK');
  await see('PK lượt 1: Thảo My dẫn đầu');
  // Changing points while a result is on show brings a warning in the dialog. Escape leaves
  // without a change, so the session totals below aren't touched.
  await page.click(`[data-dancer="${MY}"] [data-action="adjust"]`);
  await see('kết quả PK lượt 1 đang hiện', 'dialog');
  await page.keyboard.press('Escape');
  await action('multipk-close').click();

  await chooseMode('tudo');
  await next('Bắt đầu lượt');
  await see('Lượt 1: Ngọc Anh đang diễn');
  await panel.gift(ROSE);
  await next('Kết thúc lượt');
  await see('Lượt 1 xong: Ngọc Anh · 1 điểm');
  // The next performer is proposed by herself: after Ngọc Anh comes Thảo My.
  assert.equal(await field('tudo-performer').inputValue(), MY);
  await action('tudo-close').click();
  await panel.confirm();

  await page.click('[data-value="session"]');
  // The whole session: three ROSE make 3, three ICE make 15 and two CAKE make 60, gathered over
  // the test gift, the rounds and the matches.
  await untilScores([3, 15, 60]);
  await page.click(`[data-dancer="${MY}"] [data-action="adjust"]`);
  // Typed without a click, so the dialog must have put the focus in its points field. 9.6 is
  // rounded to 10, which lifts Thảo My from 15 to 25.
  await page.keyboard.type('9.6');
  await page.keyboard.press('Enter');
  await panel.notice('Đã cộng 10 điểm cho Thảo My.');
  const cake = page.locator('.gift-rows tr', { hasText: 'Bánh rán' }).first().locator('select');
  await cake.hover();
  // One CAKE moves from Bảo Trân to Ngọc Anh: 60 - 30 = 30 and 3 + 30 = 33.
  await cake.selectOption(AN);
  await untilScores([33, 25, 30]);
  // The board now adds up to 88, but the 10 points given by hand are no votes: 3 + 15 + 60 = 78.
  // The report has to give the same sum, and the modes in the order they were played.
  await see('Tổng phiếu 78');
  const [report] = await live.reports(roomId, { includeSimulated: true });
  assert.deepEqual([report?.points, report?.modes], [78, ['free', 'duel', 'duel-revive', 'solo', 'multipk', 'tu-do']]);
  await endSession();
});

test('waiting gifts are found, shared and split, and a refused choice doesn’t stay', async () => {
  await chooseMode('sticker');
  for (const gift of [CROWN, GUN, ROSE]) await panel.gift(gift);
  await see('chờ gán 2');
  const listed = () => page.locator('.gift-rows .what .cut').allTextContents();
  // The search ignores capitals and Vietnamese accents, so this finds Vương miện.
  await field('gift-text').fill('vuong MIEN');
  assert.deepEqual(await listed(), ['Vương miện']);
  await field('gift-text').fill('');
  await field('gift-kind').selectOption('pending');
  // Newest first: GUN was sent after CROWN.
  assert.deepEqual(await listed(), ['Súng bắn tiền', 'Vương miện']);
  await field('gift-kind').selectOption('all');

  // With assign refused, the list must fall back to its empty choice; otherwise it would show a
  // recipient whom the gift doesn't have.
  await panel.refuse({ assign: 'Phiên thu quà đã kết thúc.' });
  await field('recipient').hover();
  await field('recipient').selectOption(MY);
  await panel.notice('Phiên thu quà đã kết thúc.');
  await until(async () => (await field('recipient').inputValue()) === '');
  await panel.refuse({});

  // Called here to start from an empty record. The second call then tells what the dialog has
  // sent, and saving it unchanged must send nothing.
  await panel.calls('assign');
  await action('performers').click();
  await action('performers-save').click();
  assert.deepEqual(await panel.calls('assign'), []);
  await action('performers').click();
  await field(`performer-${TRAN}`).click();
  await field(`performer-${MY}`).click();
  await action('performers-save').click();
  // GUN is worth 500 and is shared by the two chosen performers, 250 each; the 1 is the ROSE.
  await untilScores([1, 250, 250]);
  await action('split-pending').click();
  await panel.confirm();
  await panel.notice('Đã chia đều 1 quà chưa gán.');
  // CROWN is the one gift left waiting. Its 99 points split three ways add 33 to each: 1 + 33 = 34
  // and 250 + 33 = 283.
  await untilScores([34, 283, 283]);
  await live.adjust(roomId, AN, 6);
  await untilScores([40, 283, 283]);
  await untilWidget([40, 283, 283]);

  // In a low window too the next gift that waits comes to hand at once, and the one just given stays beside it.
  for (let gift = 0; gift < 6; gift += 1) await panel.gift(ROSE);
  const snapshot = await panel.snapshot();
  assert(snapshot.session);
  // The earlier ROSE and the six new ones lose their recipient, which makes the seven that wait.
  for (const { id } of snapshot.recent.filter(({ giftId }) => giftId === ROSE)) await live.assign(roomId, id, null);
  await page.setViewportSize({ width: 960, height: 700 });
  await see('chờ gán 7');
  const nearest = page.locator('.gift-rows .kept.waits select').last();
  const places = [];
  for (let left = 6; left > 3; left -= 1) {
    await nearest.hover();
    places.push((await nearest.boundingBox())?.y);
    await nearest.selectOption(MY);
    await see(`chờ gán ${left}`);
    await page.waitForSelector('.gift-rows .kept:not(.waits)');
  }
  // Only the second and third are compared: at the first there was no gift just given beside the
  // waiting one yet. From then on the next list must appear in the same spot, so that she can give
  // without moving the pointer.
  assert.equal(places[1], places[2]);
  assert.equal(await page.locator('.gift-rows').evaluate(({ scrollTop }) => scrollTop), 0);
  await page.mouse.move(0, 0);
  await page.waitForSelector('.gift-rows .kept:not(.waits)', { state: 'detached' });
  await page.setViewportSize({ width: 1600, height: 1000 });
  await endSession();
});

test('while gifts pour in and a round ends, nothing moves under a pointer, and no press is lost', async (t) => {
  await panel.gift(CAKE);
  await live.startRound(roomId, 600);
  await see('Vòng 1 đang chạy');
  const list = page.locator('.gift-rows tr', { hasText: 'Bánh rán' }).locator('select');
  // A mark on the preview's body, which a reload of the frame would wipe out. It is looked for
  // again after the round has ended and the background has been toggled. The null keeps the result
  // simple to hand back.
  await preview.locator('body').evaluate((body) => Object.assign(body.dataset, { loaded: 'once' }) && null);
  await list.click();
  const place = await list.boundingBox();
  const stop = await panel.pour([ROSE, ICE]);
  // Stops the flow even when an assertion fails on the way, so that it can't disturb the tests
  // that follow.
  t.after(stop);
  // Only the focus holds it now.
  await page.locator('.gift-rows').dispatchEvent('pointerleave');
  // A ROSE is worth 1, so more than 60 points mean that over sixty newer gifts have come. The row
  // of the open list is then held only because she is using it.
  await until(async () => ((await scores())[0] ?? 0) > 60);
  await live.endRound(roomId);
  await see('điểm chưa tính vào vòng nào', '.state-line');
  // Neither the new gifts nor the warning that comes with the end of the round may close the open
  // list or shift it.
  assert.deepEqual([await list.evaluate((select) => select.matches(':open')), await list.boundingBox()], [true, place]);
  const goOn = await action('round-continue').boundingBox();
  await panel.calls('assign');
  await list.selectOption(MY);
  // Exactly one call: the choice made in a list that has been kept through many redraws is neither
  // lost nor sent twice.
  assert.equal((await panel.calls('assign')).length, 1);
  // From the end of a long list, which lies over other cards and the deck, she comes back for the next gift.
  for (const elsewhere of ['.boards', '.deck', '.round-controls']) {
    await page.locator(elsewhere).hover({ position: { x: 3, y: 3 } });
    await page.waitForTimeout(300);
    assert.deepEqual(await list.boundingBox(), place);
  }
  await list.hover();
  const { x: clientX, y: clientY } = place!;
  // A leave event whose coordinates still lie on the list doesn't count as leaving, so the row
  // must stay. Only the real move to the corner afterwards lets it go.
  await page.locator('.gift-rows').dispatchEvent('pointerleave', { clientX, clientY });
  await page.waitForTimeout(300);
  assert.deepEqual(await list.boundingBox(), place);
  await page.mouse.move(0, 0);
  await list.waitFor({ state: 'detached' });
  await see('Quà đang vào nhưng không có vòng nào chạy', '.outside-warning');
  // The button's place was taken before the list was used, and it has to be the same after the
  // rows were released.
  assert.deepEqual(await action('round-continue').boundingBox(), goOn);

  // Who has scrolled down reads, until she leaves or wants the newest.
  const rows = page.locator('.gift-rows');
  const scrolled = () => rows.evaluate(({ scrollTop }) => scrollTop);
  const first = () => rows.locator('tbody tr').first().getAttribute('data-gift');
  // Straight from a press in another card.
  await action('adjust').click();
  await page.keyboard.press('Escape');
  await rows.hover();
  await page.waitForTimeout(100);
  // The short wait lets the hover take effect before the first row is noted. Gifts still pour in
  // during the 600 ms that follow, so an unchanged first row shows that the list is held.
  const aimedAt = await first();
  await page.waitForTimeout(600);
  assert.equal(await first(), aimedAt);
  await rows.hover();
  await page.mouse.wheel(0, 400);
  await until(async () => (await scrolled()) === 400);
  const read = await first();
  // A long rest without any movement of the pointer must not end the reading: position and first
  // row both stay.
  await page.waitForTimeout(4500);
  assert.deepEqual([await scrolled(), await first()], [400, read]);
  await action('gifts-newest').click();
  await until(async () => (await scrolled()) === 0 && (await first()) !== read);
  await rows.hover();
  await page.mouse.wheel(0, 400);
  await until(async () => (await scrolled()) === 400);
  await page.mouse.move(0, 0);
  await until(async () => (await scrolled()) === 0);

  await panel.calls('hide');
  for (const label of ['Ẩn lớp nền', 'Hiện lại ngay', 'Ẩn lớp nền', 'Hiện lại ngay']) {
    // Each press lasts 400 ms, during which gifts keep redrawing the page. A button replaced
    // between press and release would lose the click, and fewer than four calls would be counted.
    await page.locator('[data-action="hide-toggle"]', { hasText: label }).click({ delay: 400 });
  }
  assert.equal((await panel.calls('hide')).length, 4);
  assert.equal(await preview.locator('body').getAttribute('data-loaded'), 'once');

  // After sixty newer gifts no snapshot tells that the one she sees waiting was split.
  await stop();
  await live.setRoom(roomId, { splitOnEnd: true });
  await live.startRound(roomId, 600);
  await see('Vòng 2 đang chạy');
  const press = async () => {
    await action('split-pending').click();
    await panel.confirm();
  };
  // Two ways to split what waits: the end of the round, as splitOnEnd is on, and the button. Both
  // have to clear the mark in a list that is scrolled down and so held.
  for (const split of [() => live.endRound(roomId), press]) {
    await panel.gift(CROWN);
    const crown = rows.locator('tr', { hasText: 'Vương miện' });
    await live.assign(roomId, Number(await crown.getAttribute('data-gift')), null);
    await page.waitForSelector('.gift-rows .waits');
    await rows.hover();
    await page.mouse.wheel(0, 400);
    await until(async () => (await scrolled()) === 400);
    // Sixty newer gifts push CROWN out of the recent ones, so the page can't learn from its entry
    // there that it no longer waits.
    for (let gift = 0; gift < 60; gift += 1) await panel.gift(ROSE);
    await split();
    await page.waitForSelector('.gift-rows .waits', { state: 'detached' });
    await until(async () => (await scrolled()) === 0);
    await page.mouse.move(0, 0);
  }
  await live.setRoom(roomId, { splitOnEnd: false });
});

test('whoever goes through the gifts by key sees each one, beside those that wait', async () => {
  const snapshot = await panel.snapshot();
  assert(snapshot.session);
  const { recent } = snapshot;
  // Three waiting gifts at different depths, the last one far down, so that going by key has to
  // pass between kept rows and the scrolled ones.
  for (const place of [5, 7, 20]) await live.assign(roomId, recent[place]!.id, null);
  await see('chờ gán 3');
  const isSeen = () => {
    const list = document.activeElement!;
    const { x, y, height } = list.getBoundingClientRect();
    // Probes two points of the focused element, 3 px inside its top and bottom edges. If another
    // element covers either of them, or the point is outside the window, the element isn't fully
    // seen.
    return [3, height - 3].every((down) => list.contains(document.elementFromPoint(x + 9, y + down)));
  };
  for (const [width, height] of [
    [960, 640],
    [1366, 768],
  ] as const) {
    await page.setViewportSize({ width, height });
    await field('gift-text').click();
    // The way back starts where the 25 steps forward ended, so scrolling is tried in both
    // directions.
    for (const key of ['Tab', 'Shift+Tab']) {
      for (let row = 0; row < 25; row += 1) {
        await page.keyboard.press(key);
        assert(await page.evaluate(isSeen), `${key} ${row} at ${width} × ${height}`);
      }
    }
  }
  await page.setViewportSize({ width: 1600, height: 1000 });

  // A letter of a chord gives no gift away.
  await panel.calls('assign');
  await field('gift-text').click();
  await page.keyboard.press('Tab');
  // Browsers let a letter pick an option in a focused list, and Bảo Trân begins with this one. The
  // key alone must not assign anything.
  await page.keyboard.press('b');
  assert.deepEqual(await panel.calls('assign'), []);
});

test('a capture keeps its session through a pause, a refusal and other capitals, and asks before another account’s', async () => {
  // First: the page hears of a key only with the next change.
  await live.setKey('k'.repeat(40));
  // Ends the session left by the earlier tests, so that the capture opens one of its own.
  await live.end(roomId);
  await live.setRoom(roomId, { account: 'lan' });
  await next('Bắt đầu thu thập');
  await see('Mất kết nối · đang thử lại');
  const { session } = await panel.snapshot();
  // The room that is collected for and the open session. A pause must give null with the same id,
  // which tells it from an ended session.
  const state = async () => {
    const now = await panel.snapshot();
    return [now.status.roomId, now.session?.id];
  };
  await action('capture-stop').click();
  await see('Đã tạm dừng thu quà');
  assert.deepEqual(await state(), [null, session!.id]);

  // Each new connection now brings one ROSE. With the old handler taken off, the link also stays
  // open, so the capture can reach its connected state.
  service.on('connection', (link) =>
    link.send(JSON.stringify({ type: GIFT_MESSAGE, data: giftPayload({ userId: 'an', giftId: ROSE }) })),
  );
  service.off('connection', hangUp);
  await live.setRoom(roomId, { account: 'Lan' });
  // The label itself is part of the check: lan and Lan are the same account, so the page offers to
  // go on instead of to begin. The session id below confirms it.
  await next('Tiếp tục thu thập');
  await action('capture-stop').waitFor();
  await untilScores([1, 0, 0]);
  assert.deepEqual(await state(), [roomId, session!.id]);

  await page.click('#window-close');
  await see('Quà gửi trong lúc app đóng sẽ mất.', 'dialog');
  await page.keyboard.press('Escape');
  await page.click('#server-button');
  await page.fill('dialog[open] [type=url]', 'http://127.0.0.1:1');
  await page.fill('dialog[open] [type=password]', 'k'.repeat(24));
  await page.keyboard.press('Enter');
  // The server can't be changed while gifts are being collected; the dialog stays open and is left
  // with Escape.
  await panel.notice('Kết thúc phiên hoặc tạm dừng thu quà trước khi đổi máy chủ.');
  await page.keyboard.press('Escape');

  // 4401 refuses the key, and missingEntry turns that into key. The next action therefore asks for
  // a new one, and once it is entered the page shows a plain pause again.
  for (const link of service.clients) link.close(4401);
  await see('Đã dừng: Khóa Euler Stream không hợp lệ.', '.state-line');
  await next('Nhập khóa kết nối');
  await page.keyboard.type('m'.repeat(40));
  await page.keyboard.press('Enter');
  await see('Đã tạm dừng thu quà');

  await live.setRoom(roomId, { account: 'mai' });
  // Another account would end the session of lan, so both ways to start must ask first. Escape has
  // to leave the session open and nothing collected.
  for (const start of [() => next('Bắt đầu thu thập'), () => action('capture-again').click()]) {
    await start();
    await see('Thu quà sẽ kết thúc phiên của @lan: 1 quà', 'dialog');
    await page.keyboard.press('Escape');
    assert.deepEqual(await state(), [null, session!.id]);
  }
  await next('Bắt đầu thu thập');
  await panel.confirm();
  await action('capture-stop').waitFor();
  assert.notEqual((await panel.snapshot()).session?.id, session!.id);

  // Hours after the live nobody has ended its session.
  await untilScores([1, 0, 0]);
  const setClockAhead = (hours: number) =>
    page.evaluate((ms) => {
      // Only the clock of the page is moved; it goes on ticking, and 0 hours gives the true time
      // again. The gift awaited before matters here: a session without any sign of life isn't held
      // to be forgotten, however late it is.
      Date.now = () => Math.floor(performance.timeOrigin + performance.now() + ms);
    }, hours * 3_600_000);
  await setClockAhead(3);
  for (const link of service.clients) link.close(4005);
  // With the account offline and the last gift three hours old, the proposed step is to end the
  // session, not to go on with it.
  await next('Kết thúc phiên');
  await panel.confirm();
  await see('Chưa có phiên.');
  await setClockAhead(0);

  // Nobody can open a room that was deleted on air, so that its live is ended from here.
  const gone = await panel.addRoom('Phòng cũ');
  await live.setRoom(gone, { account: 'lan' });
  await live.start(gone, []);
  // Deleted through the window's own interface while its capture runs, which leaves the PC
  // collecting for a room that can't be opened.
  await page.evaluate((id) => studio.api('DELETE', `/api/rooms/${id}`), gone);
  await action('session-end').click();
  await see('Phòng đang thu quà của @lan đã bị xóa.', 'dialog');
  await panel.confirm();
  await see('Chưa thu quà');
  // No room is collected for any more, and the room in view has no session of its own.
  assert.deepEqual(await state(), [null, undefined]);
  await panel.gift(CAKE);
});

test('when a round or a test run is over by itself nothing moves, and a new next action can’t be pressed at once', async () => {
  const places = () => Promise.all([action('hide-toggle').boundingBox(), page.locator('.gift-rows').boundingBox()]);
  await live.test('start', roomId, { kind: 'sim', members: panel.members });
  await page.waitForSelector('.test-strip');
  // One second long, so that the round ends by itself while the pointer rests on the gifts.
  await live.startRound(roomId, 1);
  await see('đang chạy');
  await page.hover('.gift-rows');
  const before = await places();
  await live.test('stop', roomId);
  await page.waitForSelector('.test-strip', { state: 'detached' });
  // Account and key are there: after a test comes the live.
  await page.waitForFunction(() => document.querySelector('[data-role="next"] [data-action="capture-start"]:disabled'));
  // The strip has gone and the next action has changed, yet the button and the gift list stand
  // where they were.
  assert.deepEqual(await places(), before);
  await action('round-start').click();
  await see('đang chạy');
  await live.endRound(roomId);
});

test('what the MC has scrolled stays where she left it', async () => {
  await page.setViewportSize({ width: 960, height: 700 });
  const presets = page.locator('.live-bar .sideways');
  const places = (element: SVGElement | HTMLElement) => [element.scrollLeft, element.clientWidth] as const;
  await presets.hover();
  await page.mouse.wheel(0, 300);
  await until(async () => (await presets.evaluate(places))[0] === 300);
  const [, width] = await presets.evaluate(places);
  // Their row gives way to what stands beside it.
  await live.setRoom(roomId, { account: 'hoang.lan.official' });
  // The longer account name takes width from the presets. Waiting for the new width makes sure
  // that the layout has changed before the scroll position is judged.
  await until(async () => (await presets.evaluate(places))[1] !== width);
  await page.waitForTimeout(100);
  assert.equal((await presets.evaluate(places))[0], 300);

  const cards = page.locator('.page-cards');
  await panel.show('mode:duel');
  await cards.hover();
  await page.mouse.wheel(0, 200);
  await until(async () => (await cards.evaluate(({ scrollTop }) => scrollTop)) === 200);
  await panel.show('anchors');
  // Sections share one scrolling element, so another one has to start at its top, and the Duel
  // section gets its own 200 back even after a visit to the settings.
  assert.equal(await cards.evaluate(({ scrollTop }) => scrollTop), 0);
  await page.click('[data-section="settings"]');
  await panel.show('mode:duel');
  assert.equal(await cards.evaluate(({ scrollTop }) => scrollTop), 200);
  await panel.show('operations');
});

test('a hidden page draws nothing, and a dialog closes with its room', async () => {
  await page.click('[data-section="settings"]');
  // An empty element has no visible size, so the wait asks only that it be attached.
  await page.waitForSelector('#live-panel:empty', { state: 'attached' });
  await panel.addRoom('Phòng hai');
  await panel.show('operations');
  await action('adjust').click();
  // The open dialog lies over the trigger and would catch a real click, so the event is sent to
  // the element directly.
  await page.locator('#rooms-trigger').dispatchEvent('click');
  await page.locator('#rooms button', { hasText: 'Phòng hai' }).first().click();
  await page.waitForSelector('#pads-panel');
  assert.equal(await page.locator('[data-field="adjust-points"]').count(), 0);
  await panel.show('operations');
  await see('Phòng chưa có Dancer');
  // The panel's snapshot still belongs to the first room: its three Dancers are untouched by the
  // switch to an empty one.
  assert.equal((await panel.snapshot()).config.roster.length, 3);
});
