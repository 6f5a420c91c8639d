import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Studio } from '../../../common/bridge.ts';
import type { OverlayState } from '../../../common/live/overlay-state.ts';
import { CONSENT, picture, writeBytes, writeSoloPack } from '../../live/testing/packs.ts';
import { launchApp } from '../testing/launch-app.ts';
import { makeFolder } from '../testing/pc.ts';

/** In functions that run in the main window's page. */
declare const studio: Studio;

test('through the bridge a pack, a frame and a new picture reach the widgets by themselves', async (t) => {
  const folder = await makeFolder(t);
  const app = await launchApp(join(folder, 'profile'));
  t.after(() => app.process.kill('SIGKILL'));
  const { page } = app;
  let chosen = await writeSoloPack(join(folder, 'pack'));
  page.on('filechooser', (chooser) => chooser.setFiles(chosen));

  const base = await page.evaluate(async () => {
    const roomId = (await studio.getState()).rooms[0]?.id ?? '';
    const card = { id: 'abcd1234', label: '', name: '', text: '', visible: true, showGifts: false };
    const avatar = { source: 'none', ref: '' } as const;
    await studio.live.setRoom(roomId, {
      solo: { skin: 'san-khau' },
      extras: { profileBorder: { cards: [{ ...card, avatar, layout: 'ngang', frame: 'khung-tai-len/k-sao' }] } },
    });
    return (await studio.live.snapshot(roomId)).overlayUrl ?? '';
  });
  const events = (await fetch(`${base}events`)).body?.pipeThrough(new TextDecoderStream()).getReader();
  let unread = '';
  /** What the first state that has it holds. */
  async function pushed<Part>(find: (state: OverlayState) => Part | null | undefined | false): Promise<Part> {
    for (;;) {
      const lines = (unread + ((await events?.read())?.value ?? assert.fail('The stream has ended.'))).split('\n');
      unread = lines.pop() ?? '';
      for (const line of lines.filter((text) => text.startsWith('data: {'))) {
        const part = find(JSON.parse(line.slice(6)));
        if (part) return part;
      }
    }
  }
  const served = async (url = '') => Buffer.from(await (await fetch(base + url)).arrayBuffer());

  await page.evaluate(() => studio.live.skins('import'));
  const oldStar = await pushed(({ skins }) => skins.solo?.layers.sao?.url);

  const star = await picture(80, 80, '#0f0', 'webp');
  chosen = writeBytes(join(folder, 'sao.webp'), star);
  const read = () => page.evaluate(async (path) => [...(await studio.live.pickedPicture(path))], chosen);
  await assert.rejects(read, /Đường dẫn tệp không hợp lệ/);
  await page.evaluate(async (consent) => {
    const items = ((await studio.live.frames('pick')) ?? []).map((path) => ({ path }));
    await studio.live.frames('import', { ...consent, items });
  }, CONSENT);
  assert.deepEqual(await read(), [...star]);
  assert.deepEqual(await served(await pushed(({ extras }) => extras.profileBorder.cards[0]?.frame?.url)), star);

  await page.evaluate((payload) => studio.live.skins('replace', payload), {
    ...CONSENT,
    id: 'san-khau',
    items: [{ path: chosen }],
  });
  assert.deepEqual(
    await served(await pushed(({ skins }) => skins.solo?.version === 2 && skins.solo.layers.sao?.url)),
    star,
  );
  assert.equal((await fetch(base + oldStar)).status, 404);

  await page.evaluate(() => studio.live.skins('remove', 'san-khau'));
  await pushed(({ skins }) => skins.solo === null);
  await events?.cancel();
  await app.quit();
  assert.equal(app.errors(), '');
});
