/*
 * Tests the anchor page in one panel that all tests share, with three Dancers and a live service
 * that can be slowed down or made to refuse. Before each test the session is ended and the
 * bindings are emptied, and the page is awaited in that state. The tests then act through the page
 * or straight through the live service, and check the notices, the fields and the saved config.
 * Slowing the service makes saves overlap, which is where most of these cases arise.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import sharp from 'sharp';
import type { GameplayGift } from '../../../../common/live/sticker-board.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

/**
 * Automatic binding is off, or idols whose names fit would be bound before a test could do it by
 * hand.
 */
const panel = await openPanel({ dancers: 3, config: { idolAuto: false }, viewport: { width: 1920, height: 1080 } });
after(panel.close);
const { page, live, roomId, members, field, action } = panel;
const config = async () => (await panel.snapshot()).config;
const row = (dancer: number) => page.locator(`.anchors [data-dancer="dancer-${dancer}"]`);
/**
 * Finds a control in one Dancer's row, whether it is marked as a field or as an action.
 */
const of = (dancer: number, name: string) => row(dancer).locator(`[data-field="${name}"], [data-action="${name}"]`);
const shownIn = (dancer: number, name: string) => of(dancer, name).locator('option:checked').textContent();
const giftTo = (id: string, nickname: string, giftId = '5655') =>
  live.simulate(roomId, giftId, members, { id, nickname });

async function pickGifts(...giftIds: string[]): Promise<void> {
  for (const giftId of giftIds) await page.click(`.gift-grid [data-gift="${giftId}"]`);
  await action('gift-choose').click();
}

async function chooseIdol(dancer: number, memberId: string): Promise<void> {
  // The options of the other idols exist only while the list has the focus, so it comes before the
  // choice. Waiting for the enabled list makes sure that at least one idol has arrived.
  await of(dancer, 'idol').and(page.locator(':enabled')).focus();
  await of(dancer, 'idol').selectOption(memberId);
}

beforeEach(async () => {
  // Speed and refusals are put right first, as the resets that follow need a service that accepts
  // them.
  await panel.slow(0);
  await panel.refuse({});
  await live.end(roomId);
  // Widget pictures and the look of idols aren't reset, so a test that reads them has to set them
  // itself.
  await live.setRoom(roomId, { giftDancers: {}, gameplayGifts: [], receivers: {}, sticker: { labels: {} } });
  await panel.show('anchors');
  // Waits until the page shows the reset: no gift chips, and each list of idols disabled for want
  // of idols.
  await page.waitForFunction(() => !document.querySelector('.anchors :is(.gift-chip, [data-field="idol"]:enabled)'));
});

test('a gift has one owner, and two quick ✕ take off two gifts', async () => {
  await of(0, 'test-gift').click();
  await panel.notice('Chọn quà riêng cho Ngọc Anh trước.');
  // 6427 starts as a special gift, to show that it leaves that list when it becomes a Dancer's
  // own.
  await live.setRoom(roomId, {
    giftDancers: { 5655: 'dancer-1', 5827: 'dancer-1', 5879: 'dancer-1' },
    gameplayGifts: [{ giftId: '6427' } as GameplayGift],
  });
  await row(1).locator('[data-gift="5655"]').waitFor();
  await of(0, 'first-gift').click();
  // Two of the three come from Thảo My, and the notice still names her once.
  await pickGifts('5827', '5655', '6427');
  await panel.notice('Đã lưu quà riêng; đã chuyển quà từ Thảo My.');
  assert.deepEqual((await config()).gameplayGifts, []);

  await row(0).locator('[data-gift="6427"]').waitFor();
  await of(0, 'test-gift').click();
  await panel.notice('Đã gửi quà thử Hoa hồng.');
  // The test sends the first gift of the row, 5655, although 5827 was picked before it.
  assert.deepEqual(await panel.calls('simulate'), [[roomId, '5655', members]]);

  // Slowed, so the second removal is clicked while the first is still being saved; neither may
  // bring the other's gift back.
  await panel.slow(300);
  for (const giftId of ['5655', '5827']) await row(0).locator(`[data-gift="${giftId}"] button`).click();
  await row(0).locator('[data-gift="5827"]').waitFor({ state: 'detached' });
  assert.deepEqual((await config()).giftDancers, { 5879: 'dancer-1', 6427: 'dancer-0' });

  await page.click('.special [data-action="gift-pick"]');
  // 5879 is the last gift that Thảo My has, so making it a special one leaves her without any.
  await pickGifts('6369', '5879');
  await row(1).getByText('Chưa chọn quà').waitFor();
  assert.deepEqual(await page.locator('[data-role="special-summaries"] > *').allTextContents(), [
    'Sư tử · chia đều · widget riêng',
    'Bánh rán · chia đều · lưới Sticker',
  ]);
});

test('an idol moves from one Dancer to another, and a choice by hand is not undone by the names', async () => {
  assert.equal(await shownIn(0, 'idol'), 'Chưa có idol nào nhận quà trong phiên');
  assert.ok(await action('bind-by-name').isDisabled());
  await giftTo('1', 'Ngọc Anh ☁️');
  // The names would bind idol 1 to Ngọc Anh and idol 2 to Thảo My; the next line goes against them
  // by hand.
  await giftTo('2', 'thaomy2k');
  await chooseIdol(1, '1');
  await panel.notice('Đã gắn idol Ngọc Anh ☁️ cho Thảo My');

  await panel.slow(300);
  await chooseIdol(2, '1');
  await page.getByText('1 quà tặng Ngọc Anh ☁️ đang tính cho Thảo My.').waitFor();
  await panel.confirm();
  await panel.notice('Đã chuyển quà sang');
  const snapshot = await panel.snapshot();
  // The gift sent before the move now counts for the new Dancer, and the old one is no longer on
  // the scoreboard.
  assert.deepEqual(snapshot.session && snapshot.scoreboard.map(({ dancerId }) => dancerId), ['dancer-2']);
  await action('bind-by-name').click();
  assert.match((await shownIn(2, 'idol'))!, /^Ngọc Anh ☁️ · 1 quà/);
  // Thảo My is free again and gets idol 2. The idol that fits Ngọc Anh is taken by a choice by
  // hand, so she is left to the MC.
  await panel.notice('Đã gắn idol cho Thảo My. Chưa chắc, chọn tay: Ngọc Anh.');
  assert.deepEqual((await config()).receivers, {
    1: { dancerId: 'dancer-2', nickname: 'Ngọc Anh ☁️' },
    2: { dancerId: 'dancer-1', nickname: 'thaomy2k' },
  });

  await panel.slow(0);
  await panel.refuse({ setRoom: 'Ổ đĩa đầy.' });
  await chooseIdol(2, '');
  await panel.notice('Ổ đĩa đầy.');
  // After the refusal the list goes back to the saved idol. An option in a closed list isn't
  // visible, so the wait is for it to be attached.
  await of(2, 'idol').locator('option:checked', { hasText: 'Ngọc Anh ☁️' }).waitFor({ state: 'attached' });
});

test('gifts neither close an open list of idols nor move its entries', async () => {
  await giftTo('1', 'Mây', '5879');
  await giftTo('2', 'Bống');
  await of(0, 'idol').and(page.locator(':enabled')).focus();
  // The focus fills the list with all idols; waiting here makes sure that both are known before it
  // is opened.
  await of(0, 'idol').locator('option[value="2"]').waitFor({ state: 'attached' });
  await of(0, 'idol').blur();
  await of(0, 'idol').click();
  const isOpen = () => of(0, 'idol').evaluate((list) => list.matches(':open'));
  assert.ok(await isOpen());

  await giftTo('2', 'Bống', '7168');
  await giftTo('3', 'Na', '6369');
  await of(0, 'idol').locator('option[value="3"]').waitFor({ state: 'attached' });
  assert.ok(await isOpen());
  // Bống has more gifts than Mây by now but stays below, and Na, who came after the list got the
  // focus, is added at the end.
  const entries = ['— Không gắn —', 'Mây · 1 quà', 'Bống · 2 quà', 'Na · 1 quà'];
  assert.deepEqual(await of(0, 'idol').locator('option').allTextContents(), entries);
  // One step down from the empty entry has to land on Mây, as it would have before the gifts came.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await panel.notice('Đã gắn idol Mây cho Ngọc Anh');
});

test('a label outlives the save before it, and a refused one goes with the next change', async () => {
  await panel.slow(300);
  await field('idol-name').selectOption('tiktok');
  // Typed while the save of the name is still on its way; its answer must not wipe out the
  // unfinished label.
  await of(0, 'label').pressSequentially('Ngôi ');
  await panel.notice('Đã lưu ảnh và tên trên widget.');
  await live.setRoom(roomId, { sticker: { labels: { 'dancer-2': 'Bé Na', gone: 'Cũ' } } });
  // Seeing the other Dancer's label proves that a newer snapshot has been drawn while this one was
  // half typed.
  await page.waitForFunction(
    (input) => (input as HTMLInputElement).value === 'Bé Na',
    await of(2, 'label').elementHandle(),
  );
  await panel.refuse({ setRoom: 'Ổ đĩa đầy.' });
  await page.keyboard.type('sao ');
  await page.keyboard.press('Enter');
  await panel.notice('Ổ đĩa đầy.');

  await panel.refuse({});
  // The refused label is still a draft, and any later change sends the drafts ahead of itself.
  await field('idol-picture').selectOption('off');
  // Both are saved while the refusal stands: of their notices the last one follows it.
  await panel.notice('Đã lưu ảnh và tên trên widget.');
  const { sticker, idolLook } = await config();
  // The trailing space is gone, and so is the label of a Dancer who isn't in the room; the one set
  // from outside is kept.
  assert.deepEqual(sticker.labels, { 'dancer-0': 'Ngôi sao', 'dancer-2': 'Bé Na' });
  assert.deepEqual(idolLook, { picture: 'off', name: 'tiktok' });
});

test('an uploaded picture is shown beside its list, which never stays on the upload', async () => {
  const path = join(panel.profileDir, 'portrait.png');
  await sharp({ create: { width: 80, height: 80, channels: 3, background: '#f00' } }).toFile(path);
  // Awaited before the choice that opens it, since an event that came earlier would be missed.
  const asked = page.waitForEvent('filechooser');
  await of(1, 'widget-picture').selectOption('tiktok');
  await of(1, 'widget-picture').locator('option:checked[value="tiktok"]').waitFor({ state: 'attached' });
  await panel.notice('Đã lưu ảnh trên widget của Thảo My.');
  await of(0, 'widget-picture').selectOption('new');
  const chooser = await asked;
  // While the file is being chosen the list shows the saved choice, which for her is still the
  // room's.
  assert.equal(await of(0, 'widget-picture').inputValue(), '');
  await chooser.setFiles(path);
  await panel.notice('Đã đặt ảnh tải lên cho Ngọc Anh trên widget.');
  // decode rejects if the picture can't be loaded, so this shows more than that the element is
  // there.
  await row(0)
    .locator('.widget-picture img')
    .evaluate((picture: HTMLImageElement) => picture.decode());
  assert.equal(await shownIn(0, 'widget-picture'), 'Ảnh đã tải lên');

  // Reading the calls empties the record, so the last check sees only what follows.
  await panel.calls('setRoom');
  await of(0, 'widget-picture').selectOption('upload');
  await of(0, 'widget-picture').selectOption('');
  await panel.notice('Đã lưu ảnh trên widget của Ngọc Anh.');
  // One call only: choosing the upload again saved nothing, and the empty choice removed her entry
  // and left the other Dancer's alone.
  assert.deepEqual(await panel.calls('setRoom'), [[roomId, { widgetPictures: { 'dancer-1': { source: 'tiktok' } } }]]);
});

test('a label on its way is not undone by the Sticker page', async () => {
  // Slow enough for the label to be still on its way while the Sticker page makes its own changes.
  await panel.slow(700);
  await of(0, 'label').fill('Ngôi sao');
  await page.keyboard.press('Enter');
  await panel.show('mode:sticker');
  await field('columns').selectOption('3');
  await page.locator('[data-sticker="d:dancer-1"] [data-field="label"]').fill('Trăng');
  await page.keyboard.press('Enter');
  await panel.saveState();
  const { columns, labels } = (await config()).sticker;
  // Both labels are there, so the second page's save was laid over the first one's result and not
  // over the labels that it had seen when it opened.
  assert.deepEqual({ columns, labels }, { columns: 3, labels: { 'dancer-0': 'Ngôi sao', 'dancer-1': 'Trăng' } });
});
