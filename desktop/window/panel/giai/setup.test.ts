/*
 * Drives the setup page in one panel that all the tests share, and compares what the page shows
 * with what is stored. Before each test the session is ended and the room gets fresh settings with
 * two contestants, Lan (A1) and Mai (A2), on which the expected lists and counts rest. Presets and
 * templates are not reset there, so a test that adds one has to remove it itself.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, beforeEach, test } from 'node:test';
import sharp from 'sharp';
import { GIAI_DEFAULTS, type GiaiSetup } from '../../../../common/live/game-settings.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';

const panel = await openPanel({ dancers: 3, viewport: { width: 1920, height: 1200 } });
after(panel.close);
const { page, live, roomId, field, action, type, notice, confirm } = panel;
const rows = page.locator('.contestants li');
const cell = (row: number, name: string) => rows.nth(row).locator(`[data-field="contestant-${name}"]`);
const stored = async () => (await panel.snapshot()).config.giai;
const names = ({ contestants }: GiaiSetup) => contestants.map(({ name }) => name);

/** Waits until this part of the stored settings is as expected. */
async function saved<Value>(read: (setup: GiaiSetup) => Value, expected: Value): Promise<void> {
  // Asks again and again for up to 20 seconds. The assertion after the loop reads once more, so a
  // timeout fails with the difference between the two values.
  const limit = Date.now() + 20_000;
  while (JSON.stringify(read(await stored())) !== JSON.stringify(expected) && Date.now() < limit);
  assert.deepEqual(read(await stored()), expected);
}

async function paste(text: string, button = 'giai-paste-add'): Promise<void> {
  await action('giai-paste').click();
  await field('giai-paste-text').fill(text);
  await action(button).click();
}

beforeEach(async ({ name }) => {
  // An earlier test may have left saves slowed or a tournament running; both are undone before the
  // new settings are written.
  await panel.slow(0);
  await live.end(roomId);
  // The start of the test's title becomes the tournament's name, for example "slow saves lose
  // neit". The wait below can tell by it that the page shows this test's settings and not those of
  // the one before.
  await live.setRoom(roomId, { giai: { ...GIAI_DEFAULTS, name: name.slice(0, 20).trim() } });
  await live.giai(roomId, 'paste', { text: 'Lan\tA1\nMai\tA2' });
  await panel.show('giai');
  await page.waitForFunction((title) => {
    const shown = document.querySelector<HTMLInputElement>('[data-field="giai-name"]')?.value;
    return shown && title.startsWith(shown) && document.querySelectorAll('.contestants li').length === 2;
  }, name);
});

test('slow saves lose neither a new row nor what is being typed in it, and a paste waits for them', async () => {
  await panel.slow(400);
  await cell(0, 'team').fill('Sao Mai');
  await action('giai-add-contestant').click();
  await action('giai-add-contestant').click();
  // A handle and not a locator: it stays with this very input, whereas a locator would also find
  // one that had taken its place.
  const typedIn = await cell(3, 'name').elementHandle();
  // Nothing is clicked first, so the new row must have taken the focus with its default name
  // selected. Eleven keys at 200 ms take about two seconds, long enough for saves to be under way
  // in between.
  await page.keyboard.type('Phương Uyên', { delay: 200 });
  assert.ok(await typedIn?.evaluate((input) => input === document.activeElement));
  await cell(1, 'seed').fill('12.5');
  await paste('Hà\tA3');
  // Lan, Mai, the two added rows and Hà make five. The paste has to wait for the slowed saves, or
  // some of them would be missing.
  await notice('Danh sách có 5 thí sinh.');

  const setup = await stored();
  assert.deepEqual(names(setup), ['Lan', 'Mai', 'Thí sinh 3', 'Phương Uyên', 'Hà']);
  assert.deepEqual([setup.contestants[0]?.team, setup.contestants[1]?.seed], ['Sao Mai', 12.5]);
  await page.getByText('Thí sinh · 5 người · 1 đội').waitFor();
  assert.ok(await typedIn?.evaluate((input) => input.isConnected));
});

test('a refused value stays on the page and holds a paste back until it is mended', async () => {
  // Lan already has A1, so the same code for Mai is refused.
  await type('contestant-code', 'A1');
  await notice('Mã thí sinh bị trùng: A1.');
  // The paste and the way to the console both save the draft first. Each meets the same refusal
  // and goes no further, so the list stays at two.
  await paste('Hà');
  await notice('Mã thí sinh bị trùng: A1.');
  await action('giai-open-desk').click();
  await notice('Mã thí sinh bị trùng: A1.');
  assert.equal(await cell(1, 'code').inputValue(), 'A1');
  assert.deepEqual(names(await stored()), ['Lan', 'Mai']);

  await type('contestant-code', 'A9');
  await saved(({ contestants }) => contestants[1]?.code, 'A9');
  // White space alone leaves the dialog open, which is why the next text can go into the same
  // field.
  await paste(' \n');
  await notice('Dán danh sách trước.');
  await field('giai-paste-text').fill('Hà');
  await action('giai-paste-replace').click();
  await notice('Danh sách có 1 thí sinh.');
});

test("the room's Dancers join once and not while on break; a double click removes one contestant", async () => {
  const [first, second, third] = panel.dancers;
  const longName = 'Nguyễn Hoàng Thảo My của công hội Sao Mai Sài Gòn';
  // One Dancer is hidden and one has a name longer than 40 characters. The first gets linked to
  // Lan by hand, so only the third is left to be added, with her name cut.
  await panel.setDancers(roomId, [first!, { ...second!, hidden: true }, { ...third!, name: longName }]);
  await cell(0, 'dancer').selectOption(first!.id);
  await saved(({ contestants }) => contestants[0]?.dancerId, first!.id);
  await action('giai-from-room').click();
  await notice('Đã thêm 1 Dancer.');
  const { name, color, dancerId } = (await stored()).contestants[2]!;
  assert.deepEqual([name, color, dancerId], [longName.slice(0, 40), third!.color, third!.id]);
  assert.equal(await cell(0, 'dancer').locator('option').count(), 4);
  await action('giai-from-room').click();
  await notice('Mọi Dancer đang hiện đã có trong danh sách.');

  // After the first click Mai's row moves up to where Lan's was. The second click must not remove
  // her as well.
  await rows.first().locator('[data-action="giai-remove"]').dblclick();
  await notice('Đã bỏ Lan.');
  assert.deepEqual(names(await stored()), ['Mai', name]);
  await action('giai-clear').click();
  await confirm();
  await notice('Đã xóa danh sách thí sinh.');
  assert.deepEqual(names(await stored()), []);
});

test('an uploaded picture is shown and can be taken away; one that is gone gives way to her initial', async () => {
  const file = join(panel.profileDir, 'mai.png');
  await writeFile(
    file,
    await sharp({ create: { width: 9, height: 9, channels: 3, background: '#f00' } })
      .png()
      .toBuffer(),
  );
  // The listener has to be there before the click that opens the chooser.
  page.once('filechooser', (chooser) => chooser.setFiles(file));
  await action('giai-photo').click();
  await notice('Đã đặt ảnh cho Mai.');
  // The file is 9 pixels wide, so a width of 256 shows that the page got a picture made from it
  // and not the file itself.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.contestants img')?.naturalWidth === 256);

  const contestants = (await stored()).contestants.map((contestant) => ({ ...contestant, photo: '0'.repeat(64) }));
  await live.setRoom(roomId, { giai: { contestants } });
  await action('giai-photo').getByText('M').waitFor();
  await action('giai-photo-drop').click();
  await notice('Đã bỏ ảnh tải lên của Mai.');
  assert.equal((await stored()).contestants[1]?.photo, null);
});

test('stages are added, set, moved and kept as a template', async () => {
  await action('giai-add-stage').click();
  assert.ok(await field('stage-target').isDisabled());
  await field('stage-targetOn').check();
  // The target is rounded to 500, and the emptied number below becomes 1, as the expected chain
  // shows.
  await type('stage-target', '499.6');
  await type('stage-n', '');
  await field('stage-kind').selectOption('nghi');
  await page.waitForSelector('.stage-box[data-kind="nghi"]');
  await type('stage-name', 'Mở màn');
  // The default name counts only stages of kind `tung`. The first one has become `nghi`, so this
  // one is called "Vòng 1" again, and it is then moved to the front.
  await action('giai-add-stage').click();
  await action('stage-up').click();
  const chain = ({ stages }: GiaiSetup) => stages.map(({ name, kind, target, n }) => [name, kind, target, n]);
  const built = [
    ['Vòng 1', 'tung', 1000, 10],
    ['Mở màn', 'nghi', 500, 1],
  ];
  await saved(chain, built);

  await action('giai-use-template').click();
  await notice('Chọn một mẫu.');
  await action('giai-save-template').click();
  await field('giai-ask').fill(' Của tôi ');
  await page.keyboard.press('Enter');
  await field('giai-template').selectOption({ label: 'Một vòng solo, Top 3 · có sẵn' });
  await action('giai-delete-template').click();
  await notice('mẫu có sẵn không xóa được');
  await action('giai-use-template').click();
  await confirm();
  await page.getByText('Chuỗi chặng · 1').waitFor();
  // The first and the last link take the greater of the board's height and 200, so the 510 of the
  // board appears in them too. The card and the chase frame have fixed sizes.
  assert.deepEqual(await page.locator('.link-row > small').allTextContents(), [
    '420 × 510',
    '420 × 200',
    '282 × 104',
    '360 × 510',
    '420 × 510',
  ]);

  await field('giai-template').selectOption({ label: 'Của tôi' });
  // The saved template brings back the chain that the built-in one had replaced.
  await action('giai-use-template').click();
  await confirm();
  await saved(chain, built);
  await action('giai-delete-template').click();
  await confirm();
  await page.locator('option', { hasText: 'Của tôi' }).waitFor({ state: 'detached' });
});

test('during a turn the chain is fixed, and all else is saved for the phần chơi in use', async () => {
  await live.giai(roomId, 'use-template', { id: 'mau-mot-vong' });
  await panel.gift('5655');
  await live.giai(roomId, 'start');
  await live.giai(roomId, 'turn');
  await page.getByText('Giải đang chạy: sửa thí sinh').waitFor();
  for (const fixed of ['stage-remove', 'giai-add-stage', 'giai-use-template'])
    assert.ok(await action(fixed).isDisabled());
  assert.ok(await field('stage-kind').isDisabled());

  // Read once before the edit, so that the list compared below holds nothing but the save of the
  // name.
  await panel.calls('setRoom');
  await type('contestant-name', 'Mai Anh');
  await saved(names, ['Lan', 'Mai Anh']);
  const giai = await stored();
  assert.deepEqual(await panel.calls('setRoom'), [[roomId, { giai, presetFor: { mode: 'giai', id: 'm-giai' } }]]);

  await action('preview').click();
  assert.match(
    String(await page.getAttribute('.link-preview iframe', 'src')),
    /\?view=giai&scene=announce&scale=0\.8$/,
  );
  await page.keyboard.press('Escape');

  const question = page.locator('dialog[data-question]');
  // Lan is on the list of those who go on, so her removal asks first and Escape keeps her. A
  // pasted list without her raises the same question.
  await rows.first().locator('[data-action="giai-remove"]').click();
  await question.getByText('danh sách đi tiếp: Lan.').waitFor();
  await page.keyboard.press('Escape');
  await paste('Mai Ánh\tA2\nHà\tA3', 'giai-paste-replace');
  await question.getByText('danh sách đi tiếp: Lan.').waitFor();
  await confirm();
  await notice('Danh sách có 2 thí sinh.');
  const { contestants } = await stored();
  // The code A2 matches Mai, so her entry is updated in place: all its fields stay as they were
  // except the name.
  assert.deepEqual(contestants[0], { ...giai.contestants[1], name: 'Mai Ánh' });
  // Hà is on no such list and goes without a question.
  await rows.nth(1).locator('[data-action="giai-remove"]').click();
  await notice('Đã bỏ Hà.');
});

test('what is typed goes to its own phần chơi, and without one there is no way to the console', async () => {
  const id = await live.presets(roomId, 'add', { name: 'Chung kết', mode: 'giai', copyOf: null });
  // The switch follows at once, so the typed name must still reach the preset it was typed in. The
  // new one shows "Lan", and once it is deleted the old one has "Lan Hương".
  await cell(0, 'name').fill('Lan Hương');
  await page.click(`[data-role="presets"] [data-preset="${id}"]`);
  await page.waitForSelector(`[data-preset="${id}"][aria-pressed="true"]`);
  assert.equal(await cell(0, 'name').inputValue(), 'Lan');
  await live.presets(roomId, 'delete', { id });
  await saved(names, ['Lan Hương', 'Mai']);

  // Removes the preset the other tests work with, and the preparation has no step that adds it
  // again, so this belongs at the very end.
  await live.presets(roomId, 'delete', { id: 'm-giai' });
  await page.getByText('Chưa có phần chơi nào của chế độ này').waitFor();
  await action('giai-open-desk').click();
  await notice('Phòng chưa có phần chơi Giải đấu');
});
