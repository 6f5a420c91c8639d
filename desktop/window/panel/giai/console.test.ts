/*
 * Plays whole tournaments on the console in a browser page and checks what the MC reads there. The
 * tests share one panel, so `beforeEach` ends the session, restores the default setup and waits
 * for the desk's empty state before the next test starts. Steps under test are pressed on the
 * page, while others go straight to `live`, which is quicker and also plays the part of changes
 * made elsewhere. Many checks wait for a text to appear, so a wrong state shows as a timeout.
 */
import assert from 'node:assert/strict';
import { after, beforeEach, test } from 'node:test';
import { GIAI_DEFAULTS, type GiaiStage } from '../../../../common/live/game-settings.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

const panel = await openPanel({ viewport: { width: 1600, height: 1100 } });
after(panel.close);
const { page, live, roomId, field, action, notice, confirm } = panel;
const desk = page.locator('.giai-console');
const shows = (text: string) => desk.getByText(text).first().waitFor();
const status = (text: string) => desk.locator('[data-role="giai-status"]', { hasText: text }).waitFor();
const nextAction = page.locator('[data-role="next"] button');
const queued = (name: string) => desk.locator('.turn-order li', { hasText: name });
const tick = (name: string) => desk.getByLabel(`${name} đi tiếp`, { exact: true });

async function view() {
  const snapshot = await panel.snapshot();
  return (snapshot.session && snapshot.giai) ?? assert.fail('No tournament runs.');
}

/** Presses the state line's button, once it says this. */
async function step(label: string): Promise<void> {
  // Playwright's click waits until the button is enabled, which covers the moment the desk holds
  // its buttons back after a change.
  await nextAction.filter({ hasText: label }).click();
}

/** One turn with one gift. The desk's own buttons wait a second before each step, which would take minutes for sixty turns. */
async function perform(name: string, giftId: string): Promise<void> {
  // The command names nobody: the live side takes whoever is next, and `name` only says who that
  // must be. A wrong order ends in a timeout on the following line.
  await live.giai(roomId, 'turn');
  await desk.locator('.performer', { hasText: name }).waitFor();
  await panel.gift(giftId);
  await live.giai(roomId, 'end');
}

/** Starts a tournament of Lan, Mai, Hà and Vy. */
async function start(...stages: Partial<GiaiStage>[]): Promise<void> {
  const chain = stages.map((stage, index) => ({ name: `Vòng ${index + 1}`, ...stage }) as GiaiStage);
  await live.setRoom(roomId, { giai: { stages: chain } });
  await live.giai(roomId, 'paste', { text: 'Lan\nMai\nHà\nVy' });
  // The gift opens a session; without one the desk has no buttons at all.
  await panel.gift('5655');
  await step('▶ Bắt đầu giải');
  await status('Chặng 1/');
}

beforeEach(async () => {
  await panel.slow(0);
  await live.end(roomId);
  await live.setRoom(roomId, { giai: GIAI_DEFAULTS });
  await panel.show('giai');
  await action('giai-open-desk').click();
  await shows('Bắt đầu thu thập (hoặc gửi quà thử)');
});

test('sixty pasted contestants go through three stages to a published winner', async () => {
  // Two digits keep the names apart, as texts are matched by part: `Bé 1` would also be found in
  // `Bé 10`.
  const everyone = Array.from({ length: 60 }, (_, index) => `Bé ${String(index + 1).padStart(2, '0')}`);
  await panel.show('giai');
  await action('giai-paste').click();
  await field('giai-paste-text').fill(['Tên\tMã', ...everyone.map((name, index) => `${name}\tM${index}`)].join('\n'));
  await action('giai-paste-add').click();
  await notice('Danh sách có 60 thí sinh.');
  for (const going of ['4', '2', '1']) {
    await action('giai-add-stage').click();
    await panel.type('stage-n', going);
  }
  // Holds for the last stage alone, as the turns below show: stage two runs 60, 41, 23, 07 just as
  // stage one ranked them, while in stage three 07 comes before 41, who had won stage two.
  await field('stage-order').selectOption('low-first');
  await action('giai-open-desk').click();
  await panel.gift('5655');
  await shows('60 thí sinh · 3 chặng: Vòng 1 → Vòng 2 → Vòng 3');
  await step('▶ Bắt đầu giải');

  // The expected results rest on the worth of these gifts: 5655 is below 5827, then 5879, 6427 and
  // 7168 follow in rising order.
  const bigGifts: Record<string, string> = { 'Bé 07': '5827', 'Bé 23': '5879', 'Bé 41': '6427', 'Bé 60': '7168' };
  // The order of the keys is the order of the turns, which `perform` relies on; JavaScript keeps
  // string keys such as these as they were written.
  const stages: [turns: Record<string, string>, going: string[]][] = [
    [
      Object.fromEntries(everyone.map((name) => [name, bigGifts[name] ?? '5655'])),
      ['Bé 60', 'Bé 41', 'Bé 23', 'Bé 07'],
    ],
    [{ 'Bé 60': '5655', 'Bé 41': '6427', 'Bé 23': '5827', 'Bé 07': '5879' }, ['Bé 41', 'Bé 07']],
    [{ 'Bé 07': '7168', 'Bé 41': '6427' }, ['Bé 07']],
  ];
  for (const [turns, going] of stages) {
    for (const [name, giftId] of Object.entries(turns)) await perform(name, giftId);
    await step('Kết thúc chặng · xem người đi tiếp');
    await step(`Công bố ${going.length} người đi tiếp`);
    await shows(`${going.length} người đi tiếp: ${going.join(', ')}`);
    await step(going.length > 1 ? 'Sang chặng sau →' : 'Kết thúc giải');
  }
  await status('Chặng 3/3: Vòng 3 · Giải đã kết thúc');
  // The texts of a row run together: `M6`, `1 lượt` and `500` read as `M61 lượt500`. The cut line
  // is a list item too and stands after the one who goes on.
  assert.deepEqual(await desk.locator('.ranking li').allTextContents(), [
    '1Bé 07\u00a0· M61 lượt500',
    'Vạch đi tiếp · 1 người',
    '2Bé 41\u00a0· M401 lượt99',
  ]);
  assert.match(String(await desk.locator('.log li').first().textContent()), / · Giải kết thúc$/);
  assert.equal(await nextAction.count(), 0);
  await action('giai-close').click();
  await confirm();
  await shows('Giải chưa có tên');
});

test("the MC's ticks outlast other changes, are counted, and end with their review", async () => {
  await start({ n: 2 }, { advance: 'all' });
  await perform('Lan', '5879');
  const review = async () => {
    await action('giai-review').click();
    await confirm();
  };
  // Reviewed after a single turn: Lan holds the first of two places, and the other three tie
  // without points for the second.
  await review();
  await shows('Bằng điểm ở vạch đi tiếp: Mai, Hà, Vy.');
  await tick('Lan').uncheck();
  await action('giai-back').click();
  await review();
  assert.ok(await tick('Lan').isChecked());

  // Lan, Vy and Hà are ticked after this, three instead of the stage's two. A change of scene, a
  // new score and leaving the page must not undo that.
  await tick('Mai').uncheck();
  await tick('Vy').check();
  await tick('Hà').check();
  await field('giai-scene').getByText('Ẩn').click();
  await live.giai(roomId, 'adjust', { cid: (await view()).ranking[0]!.id, points: -100 });
  await shows('MC -100 cho Lan');
  await panel.show('giai');
  await action('giai-open-desk').click();
  await step('Công bố 3 người đi tiếp');
  // Listed by ranking, not in the order of ticking: Vy was ticked before Hà, and the lost 100
  // points put Lan last.
  await shows('3 người đi tiếp: Hà, Vy, Lan');

  await step('Sang chặng sau →');
  await review();
  await step('Công bố 3 người đi tiếp');
  await status('Chặng 2/2: Vòng 2 · Đã công bố');
  assert.equal((await view()).advanced?.length, 3);
});

test('an act is left once, by a double click or by both of its buttons', async () => {
  await start(...Array<Partial<GiaiStage>>(5).fill({ kind: 'nghi' }));
  const done = desk.locator('[data-action="giai-show-done"]');
  const sent = async () => (await panel.calls('giai')).map(([, command]) => command);
  // Empties the record: `calls` gives what came in since it was last asked, so each list below
  // holds one step's commands only.
  await sent();
  await done.click();
  await status('Chặng 2/5');
  await page.locator('[data-action="giai-show-done"]:enabled').nth(1).waitFor();
  // The second click of a double click, which carries `detail` 2, lands on the next act's button
  // and must send nothing.
  await done.dispatchEvent('click', { detail: 2 });
  assert.deepEqual(await sent(), ['publish', 'next']);

  // Both buttons are pressed within one run of the page's script, before a redraw could disable
  // the second.
  await page.evaluate(() => {
    for (const button of document.querySelectorAll<HTMLElement>('[data-action="giai-show-done"]')) button.click();
  });
  await status('Chặng 3/5');
  assert.deepEqual(await sent(), ['publish', 'next']);

  await live.giai(roomId, 'publish');
  await status('Đã công bố');
  await done.click();
  await status('Chặng 4/5');
  assert.deepEqual(await sent(), ['next']);

  await live.setRoom(roomId, { giai: { stages: [] } });
  await shows('Chặng không còn trong giải');
  await action('giai-close').click();
  await confirm();
  assert.ok(await action('giai-start').isDisabled());
});

test('when a turn runs out, no button moves or does another thing under the hand', async () => {
  await start({});
  await page.setViewportSize({ width: 960, height: 1100 });
  await live.giai(roomId, 'turn');
  await desk.locator('.performer').waitFor();
  const place = () => queued('Hà').getByText('Dời xuống cuối').boundingBox();
  const before = await place();
  await live.giai(roomId, 'end');
  await shows('Vừa xong: Lan');
  // Read at once after the turn ends: the move button must be where it was, and the button for the
  // next turn still held back.
  assert.deepEqual([await place(), await action('giai-turn').isEnabled()], [before, false]);
  await page.setViewportSize({ width: 1600, height: 1100 });

  const longName = 'W'.repeat(40);
  const { contestants } = (await panel.snapshot()).config.giai;
  await live.setRoom(roomId, {
    giai: { contestants: contestants.map((one) => (one.name === 'Mai' ? { ...one, name: longName } : one)) },
  });
  await shows(`Lên sân: ${longName}`);
  // A name that doesn't fit loses its beginning.
  await nextAction.locator('.person[data-rest^="…W"]').waitFor();
  const undoAt = async () => (await action('giai-undo').boundingBox())?.x;
  const between = await undoAt();
  await live.giai(roomId, 'turn');
  await desk.locator('.performer').waitFor();
  assert.equal(await undoAt(), between);
});

test('during a turn the MC changes the order, gives points and takes the turn back', async () => {
  await start({ targetOn: true, target: 40 });
  assert.ok(await action('giai-undo').isDisabled());
  await action('giai-adjust').click();
  await notice('Chưa có thí sinh nào thi ở chặng này.');
  await step('▶ Lên sân: Lan');
  await status('Đang thi');
  await panel.gift('5879');
  await shows('Mục tiêu 40 · còn 10');

  await queued('Vy').getByText('Lên kế tiếp').click();
  await shows('MC đổi thứ tự lên sân');
  await queued('Mai').getByText('Dời xuống cuối').click();
  await shows('Dời xuống cuối · Mai');
  // `innerText` leaves out what the style hides, so `Lên sân` is missing during a turn, and so are
  // the moves that Vy as first and Mai as last aren't offered.
  const order = await desk.locator('.turn-order li').allInnerTexts();
  assert.deepEqual(
    order.map((row) => row.replaceAll('\n', '|')),
    ['1|Lan', '2|Vy|Dời xuống cuối', '3|Hà|Lên kế tiếp|Dời xuống cuối', '4|Mai|Lên kế tiếp'],
  );

  await action('giai-adjust').click();
  // 0.2 rounds to 0 and is refused; 12.6 below becomes 13, which lifts Lan from 30 to 43, past the
  // target of 40.
  await page.keyboard.type('0.2\n');
  await notice('Nhập số điểm khác 0.');
  await field('giai-points').fill('12.6');
  await field('giai-reason').fill('Nhảy đẹp');
  await page.keyboard.press('Enter');
  await shows('ĐẠT MỤC TIÊU 40');
  await shows('MC +13 cho Lan · Nhảy đẹp');
  await action('giai-end').click();
  await shows('Vừa xong: Lan · 43 điểm · Đạt mục tiêu');

  await queued('Hà').getByText('Lên sân').click();
  await shows('lượt 2/4 · đang hạng 3/4');
  await action('giai-adjust').click();
  assert.equal(await field('giai-contestant').locator(':checked').textContent(), 'Hà');
  await page.keyboard.press('Escape');
  await action('giai-undo').click();
  await confirm();
  await shows('1/4 đã thi · còn 3 lượt, khoảng 6 phút');
  await queued('Lan').getByText('Thi lại').click();
  await shows('Thi lại · Lan');
});
