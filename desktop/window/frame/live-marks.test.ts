import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/test-page.ts';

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
