/*
 * Runs the extras page in a real browser page against a live service, and compares what the MC
 * sees with what is stored. The tests share one panel and one room, so `beforeEach` has to bring
 * both back to a known state. Since saves go out by themselves, the tests wait for a text, a
 * notice or a stored value before they go on. Several steps follow each other without such a wait
 * on purpose, to try changes that are still unsaved.
 */
import assert from 'node:assert/strict';
import { after, beforeEach, test } from 'node:test';
import { EXTRAS_DEFAULTS } from '../../../../common/live/extras-settings.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

const panel = await openPanel();
after(panel.close);
const { page, live, roomId, field, action } = panel;
const tab = (key: string) => page.click(`[data-tab="${key}"]`);
const stored = async (id = roomId) => (await panel.snapshot(id)).config.extras;
const runCard = page.locator('.tool-run');
const shows = (text: string) => runCard.getByText(text).first().waitFor();
/**
 * Finds the row when it is used, not now: after a removal the same number means the option that
 * has moved up.
 */
const inRow = (row: number, mark: string) => page.locator('.vote-options li').nth(row).locator(mark);
const keyword = (row: number) => inRow(row, '[data-field="option-keyword"]');
const removal = (row: number) => inRow(row, '[data-action="option-remove"]');

/**
 * Asks the service itself, so it also sees a save whose room the panel has left. It sets no time
 * limit of its own.
 */
async function untilStored(holds: (extras: typeof EXTRAS_DEFAULTS) => boolean): Promise<void> {
  while (!holds(await stored())) await page.waitForTimeout(50);
}

// Ends the session, resets the timer and the vote, and stores the defaults by a detour. The
// defaults may be on screen already, and waiting for them would then prove nothing. Waiting for
// another title first shows that the panel follows. Reading the calls at the end keeps these steps
// out of what a test counts.
beforeEach(async () => {
  await panel.slow(0);
  await live.end(roomId);
  await live.setRoom(roomId, { extras: { ...EXTRAS_DEFAULTS, goal: { ...EXTRAS_DEFAULTS.goal, title: 'Sạch' } } });
  await live.extras(roomId, 'timer', { op: 'reset' });
  await live.extras(roomId, 'voting', { op: 'reset' });
  await panel.show('extras');
  await tab('goal');
  await shows('Sạch');
  await live.setRoom(roomId, { extras: EXTRAS_DEFAULTS });
  await shows(EXTRAS_DEFAULTS.goal.title);
  await panel.calls('setRoom');
});

test('a pause in the typing saves, and neither the save nor gifts touch the field or reload the preview', async () => {
  await tab('counter');
  const frame = await (await page.waitForSelector('.widget-preview')).contentFrame();
  await frame!.waitForURL(/\?view=counter&scale=0\.6$/);
  // A mark on the frame's global object, which a reload would replace. Finding it at the end of
  // the typing proves that the preview was never loaded again.
  await frame!.evaluate(() => Object.assign(globalThis, { isFirstLoad: true }));

  await field('title').fill('Góp ');
  await panel.notice('Đã lưu cấu hình.');
  await runCard.getByRole('heading', { name: 'Góp' }).waitFor();
  for (const giftId of ['5655', '5655', '5879']) await panel.gift(giftId);
  await shows('Bánh rán ×1 · 30💎');
  // Types on without a click: `Góp quà` comes out only if the field kept its focus, its caret and
  // the trailing space through the save and the gifts.
  await page.keyboard.type('quà');
  await shows('Góp quà');
  assert.equal(await frame!.evaluate(() => 'isFirstLoad' in globalThis), true);

  await action('gift-pick').click();
  await page.click('.gift-grid [data-gift="5655"]');
  await action('gift-choose').click();
  await runCard.getByText('Bánh rán').waitFor({ state: 'detached' });
  // With one gift left in the list, its two pieces reach a target of 2; the third gift sent no
  // longer counts.
  await field('target').fill('2');
  await shows('Đạt mục tiêu');
  // A target that the service doesn't take goes back when the field is left.
  await panel.calls('setRoom');
  // An empty number is sent as 0. The service keeps 2, so the field returns to that, after a
  // single call that carries the tool's settings whole.
  await panel.type('target', '');
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('[data-field="target"]')?.value === '2');
  const giftCounter = { title: 'Góp quà', giftIds: ['5655'], target: 0, unit: 'count' };
  assert.deepEqual(await panel.calls('setRoom'), [[roomId, { extras: { giftCounter } }]]);
});

test('changes in quick succession each reach their own tool and room', async () => {
  const other = await panel.addRoom('Phòng bên');
  const { roomName } = (await panel.snapshot()).config;
  await panel.slow(300);
  // Typed on the goal tab that `beforeEach` left open. The tab change, then the room change,
  // follow at once, so both edits must be read for the old room before it is left.
  await field('likesTarget').fill('500');
  await tab('lucky');
  await field('title').fill('Quà cuối giờ');
  await panel.openRoom('Phòng bên');
  await panel.slow(0);
  await untilStored(({ goal, luckyDraw }) => goal.likesTarget === 500 && luckyDraw.title === 'Quà cuối giờ');
  // The page still has the lucky draw open, but must show the title of the new room and not the
  // one just typed.
  await panel.show('extras');
  assert.equal(await field('title').inputValue(), 'Rút thăm may mắn');
  assert.deepEqual(await stored(other), EXTRAS_DEFAULTS);
  await panel.openRoom(roomName);
});

test('the timer starts from what was just typed, and runs out without an event', async () => {
  await tab('timer');
  // No minutes and no seconds would make 0; what is stored is 1 second.
  await field('minutes').fill('');
  await untilStored(({ timer }) => timer.durationSec === 1);
  await panel.calls('snapshot');
  await panel.gift('5655');
  while ((await panel.calls('snapshot')).length === 0) await page.waitForTimeout(50);
  // The start follows the typing at once, so it has to wait for the save: 3 × 60 gives the 180
  // expected below.
  await field('minutes').fill('3');
  await action('timer-start').click();
  await shows('Đang chạy');
  assert.equal((await panel.snapshot()).extras.timer.totalSec, 180);

  await panel.slow(1000);
  await action('timer-pause').click();
  // Both clicks must count although the calls are slowed: 180 + 30 + 30 = 240.
  await action('timer-add:30').dblclick();
  await action('timer-resume').click();
  await panel.slow(0);
  await shows('Đang chạy');
  assert.equal((await panel.snapshot()).extras.timer.totalSec, 240);

  await field('minutes').fill('0');
  await field('seconds').fill('3');
  await action('timer-reset').click();
  await runCard.locator('.urgent').waitFor();
  // From here the test sends nothing more: the panel has to find the end of the 3 seconds by
  // itself.
  await action('timer-start').click();
  await shows('Hết giờ');
  assert.equal(await runCard.locator('time:not(.urgent)').textContent(), '00:00');
});

test('a vote keeps its options while it is open, and crowns its leaders when it ends', async () => {
  await tab('voting');
  // Two options are the fewest a vote may have, so neither can go.
  assert.deepEqual([await removal(0).isDisabled(), await runCard.locator('.test-row').count()], [true, 0]);
  for (let count = 2; count < 8; count += 1) await action('option-add').click();
  assert.equal(await action('option-add').isDisabled(), true);
  // Takes away keyword 2. The option added next gets 9, one above the highest, and not the number
  // that came free.
  await removal(1).click();
  await action('option-add').click();
  assert.equal(await keyword(7).inputValue(), '9');
  await removal(7).click();
  // Removes the first row four times, which takes 1, 3, 4 and 5 and leaves 6, 7 and 8.
  for (let count = 7; count > 3; count -= 1) await removal(0).click();
  await action('voting-start').click();
  await shows('Đang bình chọn');
  assert.deepEqual([await removal(0).isDisabled(), await runCard.locator('.bar-row').count()], [true, 3]);

  // The gift gives no vote: the total after the comment is 1.
  await panel.gift('5655');
  await field('test-comment').fill('6');
  await action('test-comment').click();
  await shows('Tổng 1 phiếu');
  // A second viewer, whose vote counts beside the first. The detour over another tab must not
  // empty the test fields.
  await field('test-userId').fill('khach-2');
  await field('test-comment').fill('8');
  await tab('goal');
  await tab('voting');
  await action('test-comment').click();
  await shows('Tổng 2 phiếu');
  // Starting anew and resetting would both lose votes, so each asks first, and Escape leaves the
  // vote open.
  for (const press of ['voting-start', 'voting-reset']) {
    await action(press).click();
    await page.locator('dialog[data-question]').waitFor();
    await page.keyboard.press('Escape');
  }
  assert.equal(await runCard.getByText('👑').count(), 0);
  await action('voting-end').click();
  await shows('Đã kết thúc');
  // Two votes, one each for 6 and 8, make 50% and a crown for both. The count stands right behind
  // the name, so `70` is option 7 with 0 votes.
  assert.deepEqual(await runCard.locator('.bar-row').allTextContents(), [
    '[6] Phương án 6 👑1 · 50%',
    '[7] Phương án 70 · 0%',
    '[8] Phương án 8 👑1 · 50%',
  ]);

  // The options of the next vote leave the result alone.
  await removal(0).click();
  await untilStored(({ voting }) => voting.options.length === 2);
  assert.equal((await panel.snapshot()).extras.voting.options.length, 3);
});

test('refused options stay in the form and open no vote, until their tab is left', async () => {
  await tab('voting');
  // The keyword of the first option, so the save is refused. Starting tries that save again and
  // must stop at its refusal.
  await keyword(1).fill('1');
  await panel.notice('Từ khóa bình chọn không được trùng.');
  await action('voting-start').click();
  await panel.notice('Từ khóa bình chọn không được trùng.');
  assert.equal(await keyword(1).inputValue(), '1');

  await tab('goal');
  // The refused options are dropped with their tab, so the goal is saved and the old keyword 2 is
  // back.
  await field('sharesTarget').fill('7');
  await shows('0 / 7');
  await tab('voting');
  assert.deepEqual([await keyword(1).inputValue(), (await panel.snapshot()).extras.voting.active], ['2', false]);
});

test('a double click draws one winner, and only a yes clears the list', async () => {
  await tab('lucky');
  assert.equal(await action('lucky-draw').isDisabled(), true);
  await panel.gift('5879');
  await field('excludeWinners').uncheck();
  // The second click falls while the first draw may be under way. The list at the end must hold
  // one winner for this and one for the later draw.
  await action('lucky-draw').dblclick({ delay: 100 });
  await panel.notice('Trúng thăm: Khách thử');
  await field('title').fill('iPhone');
  await field('title').blur();
  await runCard.getByRole('heading', { name: 'iPhone' }).waitFor();
  await shows('Người trúng gần nhất');
  await panel.gift('5655');
  await action('lucky-draw').click();
  // The second gift adds 1 to the 30 of the first.
  await shows('· 31 💎');
  await action('lucky-reset').click();
  await page.keyboard.press('Escape');
  // The newest winner comes first. The time in front of each line differs from run to run and is
  // cut off.
  const lines = await runCard.locator('.winners li').allTextContents();
  assert.deepEqual(
    lines.map((line) => line.replace(/^[\d:.]+ · /, '')),
    ['Khách thử · 31 💎', 'Khách thử · 30 💎'],
  );
  assert.equal((await panel.snapshot()).extras.luckyDraw.winners.length, 2);

  await action('lucky-reset').click();
  await panel.confirm();
  await shows('Chưa rút thăm trong phiên này.');
});

test('the test buttons of a test session fill the goals', async () => {
  await shows('Đặt ít nhất một mục tiêu');
  await field('likesTarget').fill('20');
  await field('followsTarget').fill('4');
  await panel.gift('5655');
  // Two clicks fill the target of 20, so each brings 10 likes. One follow of 4 stays short, and
  // the share has no target, so a single bar is gold.
  await action('test-like').dblclick();
  await action('test-follow').click();
  await action('test-share').click();
  await runCard.locator('.interactions', { hasText: 'Lượt thích20Bình luận0Theo dõi mới1Chia sẻ1' }).waitFor();
  await shows('1 / 4');
  assert.deepEqual(await runCard.locator('.bar-row:has(.gold)').allTextContents(), ['Lượt thích20 / 20 ✓']);
});
