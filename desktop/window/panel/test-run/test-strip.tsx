/*
 * Draws the strip that shows how far a test run has come and lets it be paused, resumed or
 * stopped. Status reports give the position, and a RunClock kept across redraws carries it on
 * between them; text and bar are both made from that one reading.
 */
import { useState } from 'preact/hooks';
import type { TestRunStatus } from '../../../../common/live/test-run.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { useRedrawIn } from '../parts/clock.tsx';
import { RunClock, rateOf, runShare, runText } from './run-clock.ts';

const TICK_MS = 500;

/** Follows the PC's test run, whatever room it goes into. */
export function TestStrip({ ctx, run }: { ctx: LivePageContext; run: TestRunStatus }) {
  // Must outlive the redraws, because it compares each report with what it showed before. The
  // initializer makes it once per mounted strip.
  const [clock] = useState(() => new RunClock());
  const [isBusy, setBusy] = useState(false);
  // A run that doesn't advance asks for no timed redraw and is drawn again when something else
  // causes it.
  useRedrawIn(rateOf(run) > 0 ? TICK_MS : null);
  const elapsedMs = clock.read(run, performance.now());
  const share = runShare(run, elapsedMs);
  // The actions go to the run's own room, so the strip also works from another room's page; this
  // flag changes just the text and the style.
  const isElsewhere = run.roomId !== ctx.getRoomId();
  const text = runText(run, elapsedMs, isElsewhere);
  const pauseName = run.paused ? tr('Tiếp tục phát lại') : tr('Tạm dừng phát lại');
  const send = async (action: 'pause' | 'resume' | 'stop', notice?: string) => {
    // Both buttons are disabled until the answer is there, so a pause and a stop can't overlap.
    setBusy(true);
    await ctx.run(() => ctx.live.test(action, run.roomId), notice);
    setBusy(false);
  };
  // Pausing is offered for replays alone. A null share means there is no known end, so the bar
  // runs endlessly; otherwise its width is capped at 1.
  return (
    <section
      class={joined('test-strip', run.paused ? 'paused' : '', isElsewhere ? 'elsewhere' : '')}
      aria-label={tr('Chạy thử không cần TikTok')}
    >
      <span aria-hidden="true">🧪</span>
      <span class="told">{text}</span>
      {!run.music && (
        <span class="silent" title={tr('Không phát nhạc khi có quà')}>
          <Icon name="muted" />
        </span>
      )}
      {run.kind === 'replay' && (
        <Button
          class="only-icon"
          action="test-pause"
          title={pauseName}
          aria-label={pauseName}
          disabled={isBusy}
          onClick={() => send(run.paused ? 'resume' : 'pause')}
        >
          <Icon solid name={run.paused ? 'play' : 'pause'} />
        </Button>
      )}
      <Button
        action="test-stop"
        title={tr('Dừng chạy thử; điểm vẫn giữ trong phiên THỬ')}
        disabled={isBusy}
        onClick={() => send('stop', tr('Đã dừng chạy thử. Điểm vẫn giữ trong phiên THỬ của phòng.'))}
      >
        {tr('■ Dừng')}
      </Button>
      {share === null ? (
        <i class="run-bar endless" />
      ) : (
        <i class="run-bar" style={{ transform: `scaleX(${Math.min(share, 1).toFixed(3)})` }} />
      )}
    </section>
  );
}
