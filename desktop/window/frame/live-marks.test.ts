import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('the rail tells only what concerns the open room and its way of playing', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  // What is in view is kept up to date soonest.
  await window.click('[data-section="ops"]');
  const live = { status: { roomId: 'sample', state: 'connected' }, session: {}, received: { pendingRecords: 3 } };
  const missed = { outsideRound: { records: 2, points: 40 } };
  const cases: [mode: string, snapshot: object, shown: string[]][] = [
    ['sticker', { ...live, ...missed }, ['live-dot', 'live-waiting', 'live-outside']],
    ['duel', { ...live, ...missed }, ['live-dot', 'live-waiting']],
    ['free', { ...live, ...missed, status: { roomId: 'other', state: 'connected' } }, ['live-waiting', 'live-outside']],
    ['sticker', { ...live, session: null }, ['live-dot']],
  ];
  for (const [mode, snapshot, shown] of cases) {
    await window.evaluate(
      ([liveMode, answer]) => {
        localStorage.setItem('live-mode:sample', liveMode);
        page.fake.live = answer;
        page.fake.emit('live', { kind: 'changed', roomId: 'sample' });
      },
      [mode, snapshot] as const,
    );
    const isShown = (marks: string) =>
      [...document.querySelectorAll<HTMLElement>('[data-section="ops"] [id^="live-"]')]
        .filter(({ hidden }) => !hidden)
        .map(({ id }) => id)
        .join() === marks;
    await window.waitForFunction(isShown, shown.join());
  }
});

test('an answer about a room that was locked meanwhile marks nothing', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  const waiting = await window.evaluate(async () => {
    const { promise, resolve } = Promise.withResolvers<void>();
    const asked = page.fake.callsOf('live.snapshot').length;
    page.fake.live = { status: { roomId: 'sample', state: 'connected' }, session: {}, received: { pendingRecords: 3 } };
    page.fake.held.set('live.snapshot', promise);
    document.querySelector<HTMLElement>('[data-section="ops"]')?.click();
    while (page.fake.callsOf('live.snapshot').length === asked) await new Promise((done) => setTimeout(done));
    Object.assign(page.fake.data.rooms[0]!, { locked: true, access: { protected: true, version: 1 } });
    page.fake.push();
    resolve();
    await new Promise((done) => setTimeout(done, 50));
    return document.getElementById('live-waiting')?.hidden;
  });
  assert.equal(waiting, true);
});

test('a room that is unlocked shows at once what waits in it', async () => {
  const { page: window, close } = await openTestWindow({ rooms: ['locked'] });
  after(close);
  await window.evaluate(() => {
    page.fake.live = { status: { roomId: null, state: 'idle' }, session: {}, received: { pendingRecords: 3 } };
  });
  await window.fill('dialog[open] input', 'mat-khau-dung');
  await window.keyboard.press('Enter');
  await window.waitForSelector('#live-waiting:not([hidden])', { timeout: 5000 });
});
