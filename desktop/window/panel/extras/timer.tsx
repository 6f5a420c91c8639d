/*
 * Builds the countdown tool and its two cards. Settings go into the `timer` draft, and the buttons
 * send an operation to the live side after flushing that draft. The countdown itself is worked out
 * on the page: `Clock` subtracts the current time from the end time in the snapshot, and asks for
 * a refresh when nothing is left. `Duration` splits the stored seconds into two inputs and joins
 * them again at each keystroke.
 */
import { useEffect, useState } from 'preact/hooks';
import type { TimerOp } from '../../../../common/live/extras-actions.ts';
import { TOOL_LIMITS } from '../../../../common/live/extras-settings.ts';
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Toggle } from '../../kit/control-views.tsx';
import { wholeOf } from '../../kit/controls.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Drafts } from '../drafts/drafts.ts';
import { TimeLeft, useNow } from '../parts/clock.tsx';
import { type Tool, textField, toolDraft } from './tool.tsx';

/**
 * Looked up by `timer.status`, so a status added on the live side needs an entry here too.
 */
const STATES = {
  idle: { label: 'Sẵn sàng', tone: '' },
  running: { label: 'Đang chạy', tone: 'on' },
  paused: { label: 'Paused', tone: 'warn' },
  ended: { label: 'Hết giờ', tone: 'error' },
} as const;

/**
 * Signed seconds for the `add` operation. They also serve as list keys and end the action names,
 * so they must differ from each other.
 */
const ADJUSTMENTS = [
  [30, '+30s'],
  [60, '+60s'],
  [-30, '−30s'],
] as const;

export function createTimer(ctx: LivePageContext, drafts: Drafts): Tool {
  const draft = toolDraft(drafts, 'timer');
  // The result of the flush isn't looked at: a pause or a reset goes through even when the
  // settings could not be saved. `seconds` is passed for `add` alone.
  const step = (op: TimerOp, seconds?: number) =>
    ctx.run(async (roomId) => {
      // A duration that has just been typed is the one to start from.
      await drafts.flush();
      await ctx.live.extras(roomId, 'timer', { op, seconds });
    });
  return {
    draft,
    size: '420 × 220',
    settings: () => (
      <>
        <Field label={tr('Nhãn hiển thị')}>
          <Input {...textField(draft, 'label')} placeholder={tr('Ví dụ: Thử thách 5 phút')} />
        </Field>
        <Duration {...draft.choice('durationSec')} />
        <Toggle {...draft.choice('showLabel')}>{tr('Hiện nhãn trên widget')}</Toggle>
      </>
    ),
    run({ extras: { timer } }) {
      // Only a paused timer offers to resume. In the idle, running and ended states the same
      // button stands for a pause.
      const op = timer.status === 'paused' ? 'resume' : 'pause';
      return (
        <>
          <Clock timer={timer} onEnd={ctx.refresh} />
          <div class="line tool-controls">
            <Button class="primary" action="timer-start" onClick={() => step('start')}>
              {tr('▶ Bắt đầu')}
            </Button>
            {/* Not waited for: the page may show the other step's button before this one's refresh has ended. */}
            <Button action={`timer-${op}`} onClick={({ detail }) => detail < 2 && void step(op)}>
              {op === 'resume' ? tr('Tiếp tục') : tr('⏸ Tạm dừng')}
            </Button>
            <Button action="timer-reset" onClick={() => step('reset')}>
              {tr('Đặt lại')}
            </Button>
          </div>
          <div class="line">
            {ADJUSTMENTS.map(([seconds, label]) => (
              // Not waited for: each of several quick presses counts.
              <Button key={seconds} action={`timer-add:${seconds}`} onClick={() => void step('add', seconds)}>
                {label}
              </Button>
            ))}
          </div>
        </>
      );
    },
  };
}

/**
 * While the timer runs, the time left is `endsAt - now`: an end at 100,000 ms seen at 97,500
 * leaves 2,500. In the other states `endsAt` is taken as null and the snapshot's fixed
 * `remainingMs` is shown.
 */
function Clock({ timer, onEnd }: { timer: ExtrasView['timer']; onEnd(): unknown }) {
  const endsAt = timer.status === 'running' ? timer.endsAt : null;
  const now = useNow(endsAt);
  const leftMs = endsAt === null ? timer.remainingMs : endsAt - now;
  // No event tells that the time is up, and in a quiet room no snapshot would come.
  const hasRunOut = endsAt !== null && leftMs <= 0;
  // Depends on `hasRunOut` alone, so the ticks after zero don't ask for a refresh again. Once the
  // time left is positive again or the timer has stopped running, the flag falls back and the next
  // end is reported too. `void` keeps the callback's result from being taken for a cleanup
  // function.
  useEffect(() => void (hasRunOut && onEnd()), [hasRunOut]);
  const { label, tone } = STATES[timer.status];
  return (
    <div class="line tool-figure">
      <TimeLeft leftMs={leftMs} />
      <Badge tone={tone}>{tr(label)}</Badge>
    </div>
  );
}

/**
 * Minutes and seconds stay as typed until both are left. Taken from their sum, emptied minutes would turn 0 seconds into
 * the shortest duration's 1.
 */
function Duration({ value, onChange }: { value: number; onChange(durationSec: number): void }) {
  const [typed, setTyped] = useState<{ minutes: number; seconds: number } | null>(null);
  // With nothing typed, the stored value is split: 150 seconds show as 2 and 30.
  const shown = typed ?? { minutes: Math.floor(value / 60), seconds: value % 60 };
  const { min, max } = TOOL_LIMITS.durationSec;
  const part = (field: keyof typeof shown) => ({
    field,
    type: 'number' as const,
    min: 0,
    value: shown[field],
    onInput(text: string) {
      // The other part is carried over as shown, so both hold from the first keystroke on. Minutes
      // 1 and seconds 30 are passed on as 90, and a sum below `min` is raised to it, while the
      // inputs keep showing what was typed.
      const next = { ...shown, [field]: wholeOf(text) };
      setTyped(next);
      onChange(Math.max(min, next.minutes * 60 + next.seconds));
    },
  });
  return (
    <Field group label={tr('Thời lượng')}>
      <div
        class="line duration"
        onFocusOut={({ currentTarget, relatedTarget }) => {
          // Focus events bubble, so this also runs on the way from minutes to seconds. The target
          // then lies inside the group and the typed parts stay. Leaving the group, or losing
          // focus to nothing, drops them, and the stored value is split anew: 90 typed seconds
          // become 1 and 30.
          if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setTyped(null);
        }}
      >
        <Input {...part('minutes')} max={max / 60} aria-label={tr('phút')} />
        <span>{tr('phút')}</span>
        <Input {...part('seconds')} max={59} aria-label={tr('giây')} />
        <span>{tr('giây')}</span>
      </div>
    </Field>
  );
}
