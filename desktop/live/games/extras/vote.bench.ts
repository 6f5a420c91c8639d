/*
 * Measures whether a comment costs more in a large vote than in a small one, and what the save
 * costs. Both sizes use one vote that keeps growing, so their order matters.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { figure } from '../../../../scripts/testing/figures.ts';
import { LiveService } from '../../live-service.ts';
import { testProtect } from '../../testing/open-live.ts';
import { TestTimers } from '../../testing/timers.ts';

const dir = mkdtempSync(join(tmpdir(), 'live-'));
const timers = new TestTimers();
const live = new LiveService({ dir, protect: testProtect, timers });
try {
  live.gifts.simulate('phong', { giftId: 'hoa' });
  live.extras.votingAction('phong', 'start');
  let voters = 0;
  const vote = () =>
    live.interactions.simulateInteraction('phong', { kind: 'comment', userId: `${7e18}${voters++}`, comment: '1' });
  const commentsMs: number[] = [];
  for (const size of [1000, 10_000]) {
    // Fills the vote up untimed. Each comment comes from a new user id, so no cooldown holds it
    // back.
    while (voters < size) vote();
    const start = performance.now();
    for (let comment = 0; comment < 1000; comment++) vote();
    const counted = performance.now();
    timers.pass(1000);
    const saveMs = performance.now() - counted;
    commentsMs.push(counted - start);
    // The milliseconds for 1000 comments are also the microseconds for one.
    figure(`in a vote of ${size} viewers, a comment`, counted - start, 'µs');
    figure('the save, once a second', saveMs, 'ms');
  }
  const [inSmall = 0, inLarge = 0] = commentsMs;
  // Cost that grew with the voters would come near ten times.
  figure('a comment in the large vote against the small one', inLarge / inSmall, 'times', { under: 2 });
} finally {
  live.close();
  rmSync(dir, { recursive: true });
}
