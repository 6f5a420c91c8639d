/*
 * Drives the rooms dialog in a test window whose `studio` is a fake that records calls and can
 * refuse or delay them. One test follows a refused share through both answers to its question, the
 * other sends the form for a new room twice.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { SERVER_ROOM_CHANGED, SERVER_ROOM_DELETED } from '../../../common/texts/long-texts.ts';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

/**
 * Exists only inside the window, so it is used just in callbacks that run there; the test's own
 * page handle is renamed `window` to keep the two apart.
 */
declare const page: typeof import('../testing/fake-studio.page.ts');

test('changes of a room that is another on the server, or gone, can be dropped', async () => {
  const { page: window, close } = await openTestWindow({ failures: { publishRoom: SERVER_ROOM_CHANGED } });
  after(close);
  const discards = () => window.evaluate(() => page.fake.callsOf('discardRoomChanges'));
  await window.click('#rooms-trigger');
  await window.click('#publish-room');
  await window.waitForSelector('dialog[data-question]');
  await window.keyboard.press('Escape');
  await window.waitForSelector('#toast.error:popover-open');
  // Escape declines the question: the refusal is shown as an error and nothing is dropped.
  assert.deepEqual(await discards(), []);
  await window.click('#publish-room');
  await window.click('dialog[data-question] .danger');
  await window.waitForFunction(() => page.fake.callsOf('discardRoomChanges').length > 0);
  assert.deepEqual(await discards(), [['sample']]);

  await window.evaluate((refusal) => page.fake.failures.set('publishRoom', refusal), SERVER_ROOM_DELETED);
  await window.click('#publish-room');
  await window.click('dialog[data-question] .danger');
  // The fake still holds the first discard, so the second one is there when the count passes 1.
  await window.waitForFunction(() => page.fake.callsOf('discardRoomChanges').length > 1);
});

test('a new room is made once, however often its name is sent', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  await window.click('#rooms-trigger');
  await window.click('#add-room');
  await window.keyboard.type('Phòng mới');
  const made = await window.evaluate(async () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    // Holds back the server's answer, so that the second press comes while the first request is
    // still under way.
    page.fake.held.set('api', promise);
    const submit = document.querySelector<HTMLElement>('#room-form [type="submit"]');
    for (let press = 0; press < 2; press += 1) {
      submit?.click();
      await new Promise((done) => setTimeout(done));
    }
    resolve();
    return page.fake.callsOf('api').length;
  });
  assert.equal(made, 1);
  await window.waitForFunction(() => document.getElementById('room-name')?.textContent === 'Phòng mới');
});
