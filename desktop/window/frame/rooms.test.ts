import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { SERVER_ROOM_CHANGED } from '../../../common/long-texts.ts';
import { openTestWindow } from '../../../scripts/test-page.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('a room that was changed on both sides can be taken from the server', async () => {
  const { page: window, close } = await openTestWindow({ failures: { publishRoom: SERVER_ROOM_CHANGED } });
  after(close);
  const discards = () => window.evaluate(() => page.fake.callsOf('discardRoomChanges'));
  await window.click('#rooms-trigger');
  await window.click('#publish-room');
  await window.waitForSelector('dialog[data-question]');
  await window.keyboard.press('Escape');
  await window.waitForSelector('#toast.error:popover-open');
  assert.deepEqual(await discards(), []);
  await window.click('#publish-room');
  await window.click('dialog[data-question] .danger');
  await window.waitForFunction(() => page.fake.callsOf('discardRoomChanges').length > 0);
  assert.deepEqual(await discards(), [['sample']]);
});
