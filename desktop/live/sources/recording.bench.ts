/*
 * Measures time, peak memory and event loop hold-ups while a 600 MB recording is summed up and
 * then replayed at once. The recording is generated first in a temporary folder, and the replay
 * takes the summary made before it.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { figure } from '../../../scripts/testing/figures.ts';
import { TestTimers } from '../testing/timers.ts';
import { createRecorder } from './gift-replay.ts';
import { summarizeRecording } from './recording-summary.ts';
import { ReplaySource } from './replay-source.ts';
import { SimSource } from './sim-source.ts';

const MEGABYTE = 1_000_000;
const folder = mkdtempSync(join(tmpdir(), 'recording-'));
try {
  const file = join(folder, 'live.jsonl');
  record(file, 600 * MEGABYTE);
  // Enabled only after the file is written, as generating it blocks the loop and would drown the
  // figure. It then covers both the summary and the replay.
  const holdUps = monitorEventLoopDelay({ resolution: 1 });
  holdUps.enable();

  let start = performance.now();
  const summary = await summarizeRecording(file);
  tell(`summary of ${summary.events} messages in 600 MB`, start);

  start = performance.now();
  const source = new ReplaySource({ file, summary, speed: 'instant' });
  source.start();
  // Attached after `start()`, so it hears the first status emitted from here on.
  await once(source, 'status');
  tell('replay of all of them', start);
  figure('longest hold-up of other work', holdUps.max / 1e6, 'ms');
} finally {
  rmSync(folder, { recursive: true });
}

function tell(what: string, start: number): void {
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  // `maxRSS` is in kilobytes and is the peak of the whole process, so the second figure can't be
  // lower than the first.
  const peak = Math.round((process.resourceUsage().maxRSS * 1024) / MEGABYTE);
  figure(`${what}, most memory so far`, peak, 'MB', { under: 300 }, `after ${seconds} s`);
}

/** A generated live whose messages are as long as real ones, with their lists of badges. */
function record(file: string, size: number): void {
  const badges = Array.from({ length: 16 }, (_, level) => ({
    image: `https://p16-webcast.tiktokcdn.com/webcast-va/grade_badge_icon_lite_lv${level}.png~tplv-obj.image`,
    level,
  }));
  const timers = new TestTimers();
  const source = new SimSource({
    gifts: [{ giftId: 5655, name: 'Hoa hồng' }],
    giftsPerMin: 200,
    commentsPerMin: 600,
    likesPerMin: 3000,
    seed: 1,
    timers,
  });
  const recorder = createRecorder(file);
  source.on('message', ({ type, data }, at) => recorder.write({ ...Object(data), badges }, at, type));
  source.start();
  // Nothing is awaited here, so the recorder's writes must reach the file synchronously for the
  // loop to end. Size is checked once per simulated minute, so the file may end up somewhat
  // larger.
  while (statSync(file).size < size) timers.pass(60_000);
  source.stop();
  recorder.close();
}
