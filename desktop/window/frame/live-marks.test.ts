import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestWindow } from '../../../scripts/test-page.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

test('the rail tells only what concerns the open room and its way of playing', async () => {
  const { page: window, close } = await openTestWindow();
  after(close);
  const live = { status: { roomId: 'sample', state: 'connected' }, session: {}, received: { pendingRecords: 3 } };
  const missed = { outsideRound: { records: 2, points: 40 } };
  const cases: [mode: string, snapshot: object, shown: string[]][] = [
    ['sticker', { ...live, ...missed }, ['live-dot', 'live-waiting', 'live-outside']],
    ['duel', { ...live, ...missed }, ['live-dot', 'live-waiting']],
    ['free', { ...live, ...missed, status: { roomId: 'other', state: 'connected' } }, ['live-waiting', 'live-outside']],
    ['sticker', { ...live, session: null }, ['live-dot']],
  ];
  for (const [mode, snapshot, shown] of cases) {
    const marks = await window.evaluate(
      async ([liveMode, answer]) => {
        localStorage.setItem('live-mode:sample', liveMode);
        page.fake.live = answer;
        page.fake.emit('live', { kind: 'changed', roomId: 'sample' });
        await new Promise((resolve) => setTimeout(resolve));
        return [...document.querySelectorAll<HTMLElement>('[data-section="ops"] [id^="live-"]')]
          .filter(({ hidden }) => !hidden)
          .map(({ id }) => id);
      },
      [mode, snapshot] as const,
    );
    assert.deepEqual(marks, shown, mode);
  }
});
