/*
 * Drives the frame import and the pack manager through one open panel, from dropped files to what
 * is stored. The tests share that panel and its profile, so their order matters: the second finds
 * duplicates of the first one's frames, and the third and fourth each remove the upload pack so
 * that the next starts without it. Most expectations are read from the dialog's badges, while
 * uploaded asks the live API what was really kept.
 */
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { after, test } from 'node:test';
import type { Studio } from '../../../../common/bridge.ts';
import { UPLOAD_PACK } from '../../../../common/live/packs/names.ts';
import { shippedFile } from '../../../../common/node/shipped-files.ts';
import { countBitmaps } from '../../../../scripts/testing/bitmaps.ts';
import {
  dropFiles,
  framePicture,
  showCardEditor,
  testCard,
  writeManyFrames,
} from '../../../../scripts/testing/frames.ts';
import { openPanel } from '../../../../scripts/testing/panel.ts';
import { picture, writeBytes, writePack, writeSoloPack } from '../../../live/testing/packs.ts';

declare const studio: Studio;

const panel = await openPanel({ config: { extras: { profileBorder: { cards: [testCard(1, { text: 'MVP' })] } } } });
after(panel.close);
const { page } = panel;
// Hundreds of pictures take their time on a busy machine.
page.setDefaultTimeout(60_000);
/**
 * Read when a file chooser opens, so a test must set it before the click that opens one.
 */
let chosen: string | string[] = [];
page.on('filechooser', (chooser) => chooser.setFiles(chosen));
await showCardEditor(panel);
/**
 * Set up before the first drop, so that the bitmaps of all tests are counted.
 */
const bitmaps = await countBitmaps(page);

const given = (...names: string[]) => join(panel.profileDir, 'given', ...names);
const editor = page.locator('.card-editor');
const dialog = page.locator('.picture-dialog');
const send = panel.action('send-pictures');
const packRow = (id: string) => page.locator(`.pack-rows [data-pack="${id}"]`);
/**
 * A missing upload pack reads as an empty list, so tests needn't tell the two apart.
 */
const uploaded = async () => (await panel.live.skins('list')).find(({ id }) => id === UPLOAD_PACK)?.frames ?? [];

async function counters(): Promise<string[]> {
  // The wait is needed because allTextContents takes what is there at once, and the counts appear
  // only after the preparation.
  await dialog.locator('.picture-counts').waitFor();
  return dialog.locator('.picture-counts .st-badge').allTextContents();
}

async function agreeAndSend(): Promise<void> {
  // The send button stays disabled until this box is ticked.
  await panel.field('rights').check();
  await send.click();
}

test('a dropped folder is shown as it would be imported, and goes in once the rights are confirmed', async () => {
  writeBytes(given('few', 'khung-01.png'), await framePicture(200, 160, 100));
  writeBytes(given('few', 'chu-ngang-01.png'), await picture(300, 100));
  writeBytes(given('few', 'chu-doc-01.png'), await picture(100, 300));
  writeBytes(given('few', 'in', '7.png'), await framePicture(160, 160, 170));
  writeBytes(given('few', 'in', '7_text_h.png'), await picture(301, 100));
  writeBytes(given('few', 'chu-doc-99.png'), await picture(101, 300));
  // Named as a picture but holding text: it passes the filter on names and is turned down only by
  // the inspection.
  writeBytes(given('few', 'hong.png'), 'no picture');
  // Dropped alone, the note is refused before any dialog opens. It stays in the folder and counts
  // as ignored in the next drop.
  await dropFiles(editor, [writeBytes(given('few', 'note.txt'), 'note')]);
  await panel.notice('Không có ảnh khung nào');

  await dropFiles(editor, [given('few')]);
  // Three plates find a frame: two for khung-01 and one for 7. Skipped are the plate numbered 99,
  // which has no frame, the broken picture and the note.
  const counts = ['2 khung', '3 tấm chữ ghép được', 'Bỏ qua 3', '0 trùng ảnh tham khảo', '0 đã có'];
  assert.deepEqual(await counters(), counts);
  // The frame 7 comes first although it lies in a subfolder, whose files are collected after those
  // above it.
  assert.deepEqual(await dialog.locator('.planned-frames li').allTextContents(), ['7NgangLỗ hở', 'khung-01NgangDọc']);
  // Dropped outside the card editor while the dialog is open, this must bring the notice and no
  // second import.
  await dropFiles(page.locator('#rooms-trigger'), [given('few')]);
  await panel.notice('Đang nhập khung');

  await panel.field('uploader').fill('Lan');
  assert.ok(await send.isDisabled());
  await panel.field('rights').check();
  // Blanks don't count as a name, even with the rights confirmed. The padded name below is
  // accepted, and the next test finds it trimmed.
  await panel.field('uploader').fill('  ');
  assert.ok(await send.isDisabled());
  await panel.field('uploader').fill(' Lan ');

  // The import fails once, and the same dialog must then be able to send again.
  await panel.refuse({ frames: 'Không nhập được khung (ENOSPC).' });
  await send.click();
  await panel.notice('ENOSPC');
  await panel.refuse({});
  // Holds back each call to frames until the returned function is called, which keeps the import
  // under way for as long as the checks need. A handle is used because a function can't be passed
  // out of the page by value.
  const answer = await page.evaluateHandle(() => {
    const { promise, resolve } = Promise.withResolvers<void>();
    const frames = studio.live.frames as (...call: unknown[]) => unknown;
    Object.assign(studio.live, { frames: (...call: unknown[]) => promise.then(() => frames(...call)) });
    return resolve;
  });
  await send.click();
  // Escape must not close the dialog during a send; the disabled cancel button and the later
  // success notice show that it is still at work.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  assert.ok(await panel.action('cancel').isDisabled());
  await answer.evaluate((give) => give());
  await panel.notice('Đã thêm 2 khung vào bộ Khung tải lên.');
  await page.getByText('2/2 khung').waitFor();
  // The frame drawn with a hole of 100 gets an avatar of 106 around the centre at 100, 80. The
  // other has no closed hole, so it is tagged and its avatar sits at the centre of the picture.
  assert.deepEqual(
    (await uploaded()).map(({ id, avatar, tags, plate }) => [
      id,
      avatar,
      tags.includes('lo-ho'),
      Object.keys(plate ?? {}),
    ]),
    [
      ['k-7', [80, 80, 96], true, ['h']],
      ['k-khung-01', [100, 80, 106], false, ['h', 'v']],
    ],
  );
});

test('picked frames are read through the bridge, and one that is there already is left out', async () => {
  // One new picture and one that the first test has uploaded, so exactly one is left out as a
  // duplicate.
  chosen = [writeBytes(given('khung-03.png'), await framePicture(200, 200, 120)), given('few', 'khung-01.png')];
  await panel.action('pick-frames').click();
  assert.deepEqual((await counters()).slice(2), ['Bỏ qua 1', '0 trùng ảnh tham khảo', '1 đã có']);
  await dialog.getByText('khung-01.png — Đã có trong bộ Khung tải lên.').waitFor();
  assert.equal(await panel.field('uploader').inputValue(), 'Lan');
  await agreeAndSend();
  await page.click(`[data-frame="${UPLOAD_PACK}/k-khung-03"] [data-action="remove-frame"]`);
  // Checked while the confirmation is still open, as the frame is gone after it.
  assert.deepEqual((await uploaded()).at(-1)?.avatar, [100, 100, 126]);
  await panel.confirm();
  await panel.notice('Đã xóa khung k-khung-03.');
  await page.getByText('2/2 khung').waitFor();
});

test('the manager imports and removes packs, and takes pictures only for one that works', async () => {
  // Written straight into the folder of packs, past the app, so the manager has to find it by the
  // refresh on opening.
  writePack(join(panel.profileDir, 'live', 'skins', 'hong'), {}, {});
  await panel.action('pack-manager').click();
  chosen = await writeSoloPack(given('solo'), { suggest: [600, 300] });
  // The same pack is imported twice. The second time its summary hasn't changed, so the notice
  // can't name it.
  for (const notice of ['Đã nhập bộ hình Sân khấu.', 'Đã nhập bộ hình.']) {
    await panel.action('import-pack').click();
    await panel.notice(notice);
  }
  assert.match(await packRow('san-khau').innerText(), /Solo\s+4 tệp · \d+ KB\s+600 × 300/);
  assert.deepEqual(await packRow('hong').locator('button').allTextContents(), ['Xóa']);

  // Differs from the pack's nen-t1.png in case, spacing and type, and must still be matched to it,
  // changing the file's ending.
  writeBytes(given('new', 'Nen T1.webp'), await picture(400, 200, '#0f0', 'webp'));
  writeBytes(given('new', 'la.png'), await picture(400, 200));
  // Rows take no drops while an action runs, so the second import has to be over first.
  await page.waitForSelector('[data-action="import-pack"]:enabled');
  // A drop on the broken pack must do nothing; the counts below come from the next drop alone.
  await dropFiles(packRow('hong'), [given('new')]);
  await dropFiles(packRow('san-khau'), [given('new'), given('solo', 'sao.png')]);
  // Of the three pictures one fits, la.png has no counterpart in the pack, and sao.png is
  // identical to the file it would replace.
  assert.deepEqual(await counters(), ['1 ảnh thay được', 'Bỏ qua 2', 'Ảnh tham khảo trong bộ: 0 → 0']);
  const rows = await dialog.locator('.swap-rows').textContent();
  assert.match(
    rows ?? '',
    /Giống hệt.*Bộ không có tệp cùng tên.*Thay nen-t1.png \(thành nen-t1.webp\)Lớp nen-t1.*Đổi đuôi/,
  );
  await agreeAndSend();
  await panel.notice('Đã thay 1 ảnh trong bộ Sân khấu.');
  await packRow('san-khau').getByText('v2').waitFor();

  await packRow(UPLOAD_PACK).locator('[data-action="remove-pack"]').click();
  await panel.confirm();
  await packRow(UPLOAD_PACK).waitFor({ state: 'detached' });
  await panel.action('close').click();
});

test('reference art is marked and needs no rights, until approved art replaces it', async () => {
  const sample = writeBytes(given('mau.png'), readFileSync(shippedFile('desktop/live/reference-sample.png')));
  await dropFiles(editor, [sample]);
  assert.equal((await counters())[3], '1 trùng ảnh tham khảo');
  await dialog.locator('.planned-frames').getByText('MẪU THỬ').waitFor();
  // The only picture is reference art, so the rights field isn't there at all, and an empty
  // uploader name doesn't hold up the send.
  assert.equal(await panel.field('rights').count(), 0);
  await panel.field('uploader').fill('');
  await send.click();
  const mark = page.locator('.frame-grid').getByText('MẪU THỬ');
  await mark.waitFor();

  await panel.action('pack-manager').click();
  await packRow(UPLOAD_PACK).getByText('còn 1 ảnh tham khảo').waitFor();
  // Named after the frame's file in the pack, since replacing goes by file name. It takes the last
  // reference picture away, so the mark must vanish from the grid too.
  await dropFiles(packRow(UPLOAD_PACK), [writeBytes(given('k-mau.png'), await framePicture(200, 160, 90))]);
  assert.equal((await counters())[2], 'Ảnh tham khảo trong bộ: 1 → 0');
  await dialog.getByText('nhãn MẪU THỬ không còn').waitFor();
  await agreeAndSend();
  await mark.waitFor({ state: 'detached' });
  await panel.live.skins('remove', UPLOAD_PACK);
  await packRow(UPLOAD_PACK).waitFor({ state: 'detached' });
  await panel.action('close').click();
});

test('400 dropped files go in, three whole bitmaps at a time; a card wears one, and a picked picture replaces it', async () => {
  const folder = await writeManyFrames(given('many'), 128);
  await dropFiles(editor, [folder]);
  // Polls until some progress shows and cancels in that same step, so the dialog is closed in the
  // middle of its preparation.
  await page.waitForFunction(() => {
    const isUnderWay = document.querySelector<HTMLProgressElement>('.picture-dialog progress')?.value;
    if (isUnderWay) document.querySelector<HTMLElement>('.picture-dialog [data-action="cancel"]')?.click();
    return isUnderWay;
  });
  // Cancelling must release every bitmap, including those being decoded at that moment, and leave
  // nothing stored.
  await bitmaps.untilOpen(0);
  assert.deepEqual(await uploaded(), []);

  await dropFiles(editor, [folder]);
  assert.deepEqual((await counters()).slice(0, 3), ['300 khung', '100 tấm chữ ghép được', 'Bỏ qua 0']);
  // Just the 24 previews stay open once the plan is ready, although 300 frames were looked at.
  await bitmaps.untilOpen(24);
  // The lower bound shows that whole pictures were counted at all; a count of 0 would otherwise
  // pass unnoticed.
  assert.ok([1, 2, 3].includes(await bitmaps.mostWhole()));
  await agreeAndSend();
  await page.click(`[data-frame="${UPLOAD_PACK}/k-khung-77"] [role="option"]`);
  // No frame is seen through the one before it.
  assert.ok((await uploaded()).every(({ avatar }, index) => avatar[2] === (index % 2 ? 102 : 70)));
  // Tells the pictures apart by their natural width: 128 for the uploaded frame and 200 for its
  // replacement.
  const worn = (width: number) => document.querySelector<HTMLImageElement>('.pf-frame')?.naturalWidth === width;
  const widget = await (await page.waitForSelector('.card-block iframe')).contentFrame();
  await widget?.waitForFunction(worn, 128);

  await panel.action('pack-manager').click();
  chosen = writeBytes(given('k-khung-77.png'), await framePicture(200, 160, 100));
  await packRow(UPLOAD_PACK).locator('[data-action="replace-pictures"]').click();
  await dialog.getByText('Lỗ avatar mới').waitFor();
  await agreeAndSend();
  await widget?.waitForFunction(worn, 200);
  // Index 76 is the 77th frame. The new picture has another size and hole, so its avatar must have
  // been worked out afresh.
  assert.deepEqual((await uploaded())[76]?.avatar, [100, 80, 106]);
  await bitmaps.untilOpen(0);
});
