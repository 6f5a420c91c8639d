import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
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
  for (const size of [1000, 10_000]) {
    while (voters < size) vote();
    const start = performance.now();
    for (let comment = 0; comment < 1000; comment++) vote();
    const counted = performance.now();
    timers.pass(1000);
    const saveMs = performance.now() - counted;
    console.log(
      `in a vote of ${size} viewers, a comment: ${(counted - start).toFixed(0)} µs (aim: the same in any vote)`,
    );
    console.log(`  the save, once a second: ${saveMs.toFixed(1)} ms`);
  }
} finally {
  live.close();
  rmSync(dir, { recursive: true });
}
