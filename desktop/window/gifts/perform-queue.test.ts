/*
 * Drives a test window with fake live events and checks what becomes of big gifts that wait for a
 * song. Each test opens its own window on the room `full`, sends gifts through `bigGift` and works
 * the list behind `#perform-queue` as the MC would. Callbacks given to `evaluate` run inside the
 * page, so a test first changes the data in `page.fake` there, then pushes or emits to make the
 * window take notice.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { GiftCueEvent } from '../../../common/live/gift-music.ts';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

async function openWindow() {
  const { page: window, close } = await openTestWindow({ rooms: ['full'] });
  after(close);
  // `given` is spread last, so a test names only what matters to it. Unless told otherwise, a gift
  // has no Dancer, one unit and `giftRef` 1. `giftMusic` is read anew for each gift, so a change
  // made before sending counts.
  const bigGift = (more: Partial<GiftCueEvent>) =>
    window.evaluate((given) => {
      page.fake.emit('live', {
        kind: 'gift',
        roomId: 'full',
        simulated: false,
        rule: 'gift-map',
        dancerIds: [],
        giftId: '1',
        giftName: 'Sư tử',
        units: 1,
        diamondsEach: 29_999,
        music: page.fake.giftMusic,
        at: Date.now(),
        giftRef: 1,
        from: '',
        special: null,
        ...given,
      });
    }, more);
  return { window, bigGift };
}

test('the MC picks the song of a big gift while others come in', async () => {
  const { window, bigGift } = await openWindow();
  await window.evaluate(() => {
    // A song id of her own for each Dancer lets `isReady` tell from the `loadAsset` calls whose
    // song was fetched.
    for (const { id, lists } of page.fake.data.rooms[0]!.dancers) lists.s60[0]!.assetId = `song of ${id}`;
    page.fake.push();
  });
  const isReady = (song: string) =>
    window.waitForFunction((id) => page.fake.callsOf('loadAsset').some(([loaded]) => loaded === id), song);
  await bigGift({ dancerIds: ['dancer-2'], units: 2 });
  await isReady('song of dancer-2');
  // The tags in the name must show as plain text: parsed as markup, they would be missing from
  // `textContent` below.
  await bigGift({ giftId: '2', giftName: '<b>Cá voi</b>', special: 'Nhảy đôi', dancerIds: ['dancer-1'] });
  await window.click('#perform-queue');
  const rows = window.locator('.perform li');
  assert.match(
    (await rows.allTextContents()).join(),
    /^Sư tử ×2.*Cho: Bảo Trân.*29\.999 kim cương một món · người xem/,
  );
  assert.match((await rows.nth(1).textContent()) ?? '', /<b>Cá voi<\/b>.*Cho: Nhảy đôi · Thảo My/);

  // While gifts merely wait, only the first one's songs are prepared. Serving the second row has
  // those of dancer-1 loaded too.
  await rows.nth(1).getByText('Chọn bài…').click();
  await isReady('song of dancer-1');
  await window.getByText('‹ Danh sách chờ').click();
  await rows.first().getByText('Chọn bài…').click();
  const song = window.locator('.perform .own button').first();
  await song.focus();
  // A new gift redraws the open dialog. The focused button must stay the same element, or Enter
  // would miss it.
  await bigGift({ giftId: '3' });
  assert.equal(await song.evaluate((button) => button === document.activeElement), true);
  await song.press('Enter');
  await window.waitForSelector('.perform', { state: 'detached' });
  assert.equal(await window.textContent('#perform-queue'), 'Chờ biểu diễn: 2');
  assert.equal(await window.textContent('#gift-queue'), 'Đang biểu diễn: Bảo Trân · khóa');
  await window.waitForFunction(() => document.getElementById('now-line')?.textContent?.startsWith('Biểu diễn · còn'));
  // Some seconds may pass before the text is read, so 1:00 and 0:59 down to 0:50 all pass.
  assert.match((await window.locator('#performance-lock:not([hidden])').textContent()) ?? '', /^Khóa ·.(1:00|0:5\d)$/);
});

test('a gift that waits names the Dancer whom the MC has given it to meanwhile', async () => {
  const { window, bigGift } = await openWindow();
  await bigGift({ dancerIds: ['dancer-1'] });
  await window.click('#perform-queue');
  await window.evaluate(() => {
    const recent = [{ id: 1, allocation: { parts: [{ dancerId: 'dancer-2', weight: 1 }] } }];
    // `showLive` takes `recent` into account only when there is a session, so even an empty one is
    // needed here.
    page.fake.live = { ...page.fake.live, session: {}, received: { pendingRecords: 0 }, recent };
    page.fake.emit('live', { kind: 'changed', roomId: 'full' });
  });
  await window.locator('.perform li', { hasText: 'Cho: Bảo Trân' }).waitFor();
  // Joins the waiting row, 1 + 1 = ×2, which keeps the Dancer of the allocation although this gift
  // names dancer-1.
  await bigGift({ dancerIds: ['dancer-1'], giftRef: 2 });
  await window.locator('.perform li', { hasText: 'Sư tử ×2Cho: Bảo Trân' }).waitFor();
});

test('the sound of a big gift repeats until the MC drops the last that waits', async () => {
  const { window, bigGift } = await openWindow();
  await window.evaluate(() => {
    // The first pad of the gifts dock.
    page.fake.giftMusic = { ...page.fake.giftMusic, bigPads: ['pad-49', 'pad-49', 'pad-49'] };
  });
  const says = (id: string, text: string) =>
    window.waitForFunction(([place, words]) => document.getElementById(place)?.textContent === words, [
      id,
      text,
    ] as const);
  await bigGift({ dancerIds: ['dancer-2'] });
  await bigGift({ giftId: '2' });
  await window.click('#perform-queue');
  // The locator is resolved anew at each click, so the second click finds the row that has moved
  // up.
  const drop = window.locator('.perform li .quiet').first();
  await drop.click();
  await says('gift-queue', 'Tiếng quà lớn (lặp) · chờ MC chọn bài');
  await drop.click();
  await says('now-title', 'Chưa phát');
  assert.equal(await window.isHidden('#gift-queue'), true);
});

test('a room that gets locked takes its waiting gifts along', async () => {
  const { window, bigGift } = await openWindow();
  await bigGift({});
  await window.click('#perform-queue');
  await window.evaluate(() => {
    Object.assign(page.fake.data.rooms[0]!, { locked: true, access: { protected: true, version: 1 } });
    page.fake.push();
  });
  await window.waitForSelector('.perform', { state: 'detached' });
  assert.equal(await window.isHidden('#perform-queue'), true);
});
