/*
 * Drives the profile card editor in a real panel window, from typing and frame picking to what the
 * widgets show and what is stored. One panel serves the whole file, so the tests run in order and
 * share its state; most begin with `startWith`, which replaces the room's cards. Failures are
 * staged with `panel.refuse` or by overlaying the page's own `studio.live`. Expectations are
 * checked on the page, inside the widget frames and in the stored configuration.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { after, test } from 'node:test';
import type { Studio } from '../../../../common/bridge.ts';
import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { showCardEditor, testCard } from '../../../../scripts/testing/frames.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { picture, writeBytes, writeFramePack, writePack } from '../../../live/testing/packs.ts';
import type { Snapshot } from '../live-feed.ts';

/**
 * Exists in the page, not in this process: it may be used only inside callbacks that the page
 * evaluates.
 */
declare const studio: Studio;

const panel = await openPanel();
after(panel.close);
const { page } = panel;
// Two dozen widgets start slowly on a busy machine.
page.setDefaultTimeout(60_000);
/**
 * Read anew whenever a file chooser opens, so a test sets `chosen` before it starts an upload. The
 * first value is the frame pack that the import below picks up.
 */
let chosen = await writeFramePack(join(panel.profileDir, 'given'));
page.on('filechooser', (chooser) => chooser.setFiles(chosen));
await panel.live.skins('import');
await showCardEditor(panel);

const blocks = page.locator('.card-block');
const fieldOf = (place: number, name: string) => blocks.nth(place).locator(`[data-field="${name}"]`);
const tile = (frame: string) => page.locator(`[data-frame="${frame}"] [role="option"]`);
/** What the tiles show through their holes. */
const tileAvatar = () =>
  page.locator('.blank > .tile-avatar').evaluate((disc) => ({
    letter: getComputedStyle(disc, '::before').content,
    picture: getComputedStyle(disc).backgroundImage,
  }));
/**
 * Reads the saved configuration rather than the page, so it shows what really got stored.
 */
const storedCards = async (roomId?: string) => (await panel.snapshot(roomId)).config.extras.profileBorder.cards;

/**
 * Saves the cards past the editor, then waits until the page lists the same ids in the same order.
 * Without the wait, the next locator could act on a card of the previous test.
 */
async function startWith(cards: ProfileCardConfig[]): Promise<void> {
  await panel.live.setRoom(panel.roomId, { extras: { profileBorder: { cards } } });
  // Runs in the page and cannot see variables from here, which is why the ids are passed as an
  // argument.
  const shown = (ids: string) =>
    [...document.querySelectorAll<HTMLElement>('.card-block')].map(({ dataset }) => dataset.card).join() === ids;
  await page.waitForFunction(shown, cards.map(({ id }) => id).join());
}

test('a new card is typed in, gets a Dancer and a frame, and its widget follows', async () => {
  // No card exists yet, so picking a frame can only bring up the request to choose one.
  await tile('khung-mau/khung-1').click();
  await panel.notice('Chọn một thẻ bên trái trước');

  await panel.action('add-card').click();
  // Arrives as a single input, like a paste, and its second line break turns into a space. The "!"
  // typed next proves that the caret stayed at the end.
  await page.keyboard.insertText('một\nhai\nba');
  await page.keyboard.type('!');
  assert.equal(await fieldOf(0, 'text').inputValue(), 'một\nhai ba!');
  // The field still has the focus.
  const widget = page.frameLocator('.card-block iframe');
  await widget.getByText('hai ba!').waitFor();

  await fieldOf(0, 'avatar').selectOption('dancer:dancer-1');
  await tile('khung-mau/khung-1').click();
  await widget.locator('img[src*="khung-1.png"]').waitFor();
  await blocks.getByText('492 × 150').waitFor();
  const [card] = await storedCards();
  const avatar = { source: 'dancer', ref: 'dancer-1' } as const;
  const edits = { text: 'một\nhai ba!', name: 'Thảo My', avatar, frame: 'khung-mau/khung-1' };
  // The id is made when the card is added, so it is taken from the card itself; everything else
  // must match exactly.
  assert.deepEqual(card, testCard(1, { ...edits, id: card?.id ?? '' }));
  assert.equal(await tile('khung-mau/khung-1').getAttribute('aria-selected'), 'true');
  assert.match((await tileAvatar()).letter, /^"T"/);
});

test('an uploaded picture becomes the avatar; a failed upload changes nothing, a lost picture leaves the letter', async () => {
  await startWith([testCard(2)]);
  await panel.refuse({ uploadAvatar: 'Không đọc được ảnh này.' });
  await fieldOf(0, 'avatar').selectOption('upload');
  await panel.notice('Không đọc được ảnh này.');
  // The refused upload leaves the card as it was, and the list falls back to the card's real
  // choice.
  assert.equal(await fieldOf(0, 'avatar').inputValue(), 'none');

  await panel.refuse({});
  chosen = writeBytes(join(panel.profileDir, 'face.png'), await picture(300, 300));
  await fieldOf(0, 'avatar').selectOption('upload');
  await page.frameLocator('.card-block iframe').locator('img[src*="avatar/u/"]').waitFor();
  assert.equal(await fieldOf(0, 'avatar').locator(':checked').textContent(), 'Ảnh đã tải lên');
  assert.match((await tileAvatar()).picture, /^url\("http:.*avatar\/u\/[0-9a-f]{64}"\)$/);

  // The reference has the form of an uploaded picture's, 64 hex digits, but no such picture was
  // stored, so the tile shows the M of Mất.
  await startWith([testCard(9, { name: 'Mất', avatar: { source: 'upload', ref: 'a'.repeat(64) } })]);
  await page.waitForFunction(() =>
    getComputedStyle(document.querySelector('.tile-avatar')!, '::before').content.startsWith('"M"'),
  );
});

test('the grid is searched, and names a frame that is gone and a pack that is broken', async () => {
  // Written straight into the skins folder, with no files beside its description, so that the pack
  // is found there as a broken one.
  writePack(join(panel.profileDir, 'live', 'skins', 'hong'), { kind: 'frame', name: 'Bộ hỏng' }, {});
  await startWith([testCard(3, { frame: 'khung-mau/mat' })]);
  await page.getByText('Khung đang chọn (khung-mau/mat) không còn trên PC').waitFor();
  await page.getByText('Bộ lỗi, không dùng được: Bộ hỏng').waitFor();
  // The query ignores case and outer spaces. The blank tile "Mẫu trống" stays visible whatever is
  // typed and is not counted in the status.
  for (const [query, captions, status] of [
    [' VÀNG ', ['Mẫu trống', '2'], '1/2 khung'],
    ['không có', ['Mẫu trống'], '0/2 khung'],
    ['', ['Mẫu trống', '1', '2'], '2/2 khung'],
  ] as const) {
    await panel.field('frame-search').fill(query);
    await page.getByText(status).waitFor();
    const shown = await page.locator('.frame-cell:visible [role="option"]').allTextContents();
    assert.deepEqual(shown, captions);
  }
});

test("a card's links follow what each server can show, and warn of one that fails", async () => {
  // The handle keeps `changes` alive in the page. Every later snapshot is the real one with
  // `changes` laid over it, until `end` puts the original function back.
  const overlaid = await page.evaluateHandle(() => {
    const { snapshot } = studio.live;
    const changes = {};
    Object.assign(studio.live, { snapshot: async (id: string) => ({ ...(await snapshot(id)), ...changes }) });
    return { changes, end: () => Object.assign(studio.live, { snapshot }) };
  });
  // Adds to the earlier pretences instead of replacing them: the failed sync set first still holds
  // when the URLs become null.
  const pretend = (links: Partial<Snapshot>) =>
    overlaid.evaluate(({ changes }, given) => void Object.assign(changes, given), links);
  const widgetSync = { ok: false, failedAt: 0, message: 'HTTP 502' } as const;
  await pretend({ publicOverlayUrl: 'https://w.example/', relayCards: [], widgetSync });
  await startWith([testCard(6, { frame: 'khung-mau/khung-1' })]);
  assert.deepEqual(await blocks.locator('.link-row small').allTextContents(), ['180 × 150', '172 × 172']);
  assert.equal(
    await blocks.locator('.link-row input').last().inputValue(),
    'https://w.example/?view=profile&card=card0006',
  );
  await panel.action('copy-link').click();
  await panel.notice('Đã chép, nhưng máy chủ widget đang lỗi (HTTP 502)');

  await pretend({ overlayUrl: null, publicOverlayUrl: null });
  await startWith([testCard(7)]);
  await panel.action('shared-links').click();
  await panel.action('widget-server').waitFor();
  assert.equal(await page.getByText('Widget chưa chạy được trên PC này.').count(), 3);
  assert.equal(await page.locator('.card-editor :is(iframe, .link-row)').count(), 0);
  await panel.action('shared-links').click();
  // The page is shared, so the tests below would otherwise still see the pretended servers.
  await overlaid.evaluate(({ end }) => void end());
});

test('gifts, typing and a deleted card load no preview again', async () => {
  // Gives the ids card0010 to card0033, which fills the editor to its limit and disables the add
  // button.
  await startWith(Array.from({ length: 24 }, (_, index) => testCard(index + 10, { text: 'MVP' })));
  const previews = await page.locator('.card-block iframe').all();
  for (const preview of previews) {
    await preview.contentFrame().getByText('MVP').waitFor({ state: 'attached' });
  }
  // Counting starts once all the previews have loaded, so any navigation from here on is an
  // unwanted reload.
  let loads = 0;
  page.on('framenavigated', () => {
    loads += 1;
  });
  assert.ok(await panel.action('add-card').isDisabled());

  // Gifts keep redrawing the panel during the typing. The second half of the name goes to whatever
  // has the focus, so a field that was rebuilt would lose it.
  const stop = await panel.pour(['5655']);
  await fieldOf(1, 'name').pressSequentially('Bé Na ', { delay: 30 });
  await previews[1]?.contentFrame().getByText('Bé Na').waitFor();
  await page.keyboard.type('xinh');
  await stop();
  assert.equal(await fieldOf(1, 'name').inputValue(), 'Bé Na xinh');

  // Removing place 2, card0012, selects the card that follows. Of the 23 left, place 22 is the
  // last, card0033, so the selection moves back to card0032.
  for (const [place, selected] of [
    [2, 'card0013'],
    [22, 'card0032'],
  ] as const) {
    await blocks.nth(place).locator('[data-action="remove-card"]').click();
    await panel.confirm();
    await page.waitForSelector(`[data-card="${selected}"][aria-current="true"]`);
  }
  assert.ok(await panel.action('add-card').isEnabled());
  await fieldOf(0, 'text').fill('Hết');
  await previews[0]?.contentFrame().getByText('Hết').waitFor();
  assert.deepEqual([(await storedCards()).length, loads], [22, 0]);
});

test('a refused save keeps the edit, which goes with the next one', async () => {
  await startWith([testCard(8)]);
  await panel.refuse({ setRoom: 'Ổ đĩa đã đầy.' });
  await fieldOf(0, 'label').fill('Góc trái');
  await panel.notice('Ổ đĩa đã đầy.');
  await panel.refuse({});
  // Changes another field, yet the label that was refused before must be saved along with it.
  await fieldOf(0, 'visible').click();
  await panel.notice('Đã lưu cấu hình.');
  const [card] = await storedCards();
  assert.deepEqual([card?.label, card?.visible], ['Góc trái', false]);
});

test('the cards of two rooms, changed one after the other, are each saved in their own', async () => {
  await startWith([testCard(4)]);
  const otherId = await panel.addRoom('Phòng hai');
  await panel.live.setRoom(otherId, { extras: { profileBorder: { cards: [testCard(5)] } } });
  // The room is switched without waiting for the save, so the pending edit must still reach the
  // room it was made in.
  await fieldOf(0, 'name').fill('Một');
  await panel.openRoom('Phòng hai');
  await showCardEditor(panel);
  await page.fill('[data-card="card0005"] [data-field="name"]', 'Hai');
  await page.frameLocator('.card-block iframe').getByText('Hai').waitFor();
  assert.deepEqual(await storedCards(), [testCard(4, { name: 'Một' })]);
  assert.deepEqual(await storedCards(otherId), [testCard(5, { name: 'Hai' })]);
});
