/*
 * Draws the status line of a live and the checklist of what it still needs, both worked out from
 * `ctx.snap()` at each render. The snapshot, the room and the clock give the status text; the same
 * data, with the controls handed in, is then narrowed to at most one next button. The checklist
 * pairs each failing check with its remedy, if it has one. A missing account or key leads to the
 * same connection dialog from either place.
 */
import type { RoundView } from '../../../../common/live/overlay-state.ts';
import { liveNow } from '../../../../common/page/live-clock.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { copyText } from '../../kit/copy-text.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { hideStatusText, toggledText } from '../on-air/hide-status.ts';
import { Countdown, useNow, useRedrawIn } from '../parts/clock.tsx';
import { ControlButton, useSettling } from '../parts/controls.tsx';
import { type Control, nextSource } from '../parts/next-action.ts';
import { relayOwner } from '../parts/relay-standing.ts';
import { openWidgetRelayDialog } from '../parts/widget-server-dialog.tsx';
import { endControl, openLiveConnection, startControl } from './connection-dialog.tsx';
import {
  collector,
  isLiveOver,
  isOffAir,
  isTestOver,
  liveState,
  missingEntry,
  type ReadinessCheck,
  readiness,
  viewOf,
} from './live-state.ts';

/** On a page that is left open overnight nothing else tells that the last gift is hours old. */
const AGING_MS = 60_000;

/** Where the live stands, the time left, and the one next thing to do. `controls`: those of the mode in view. */
export function StateLine({ ctx, controls }: { ctx: LivePageContext; controls: readonly Control[] }) {
  const snapshot = ctx.snap();
  const { autoHide, session } = snapshot;
  // The status is worked out against `liveNow()`, so its words can age while the snapshot stays
  // the same. Without a session no delay is passed.
  useRedrawIn(session && AGING_MS);
  const { tone, text, detail, round } = liveState(snapshot, ctx.getRoomId(), { hasRoom: ctx.hasRoom, now: liveNow() });
  const background = hideStatusText(autoHide);
  return (
    <section class={`state-line ${tone}`}>
      <div class="told">
        <strong>
          <i class="lamp" />
          <span role="status">{text}</span>
          {session?.simulated && <Badge tone="test">{tr('THỬ')}</Badge>}
        </strong>
        {detail && <small>{detail}</small>}
      </div>
      <Badge tone={autoHide.hidden ? 'warn' : ''}>{background}</Badge>
      {/* Left of all that can be pressed: it goes when the time is up. */}
      <Countdown endsAt={round?.endsAt} />
      <Button
        action="hide-toggle"
        title={tr('Ẩn / hiện lưới Sticker, bảng rank… trên sóng (F9). Cài đặt ở Phần chơi → Hiển thị trên sóng.')}
        onClick={() => ctx.run((roomId) => ctx.live.hide(roomId, 'toggle'), toggledText)}
      >
        {autoHide.hidden ? tr('Hiện lại ngay') : tr('Ẩn lớp nền')}
      </Button>
      <div class="next-action" data-role="next">
        <NextAction control={nextAction(ctx, controls)} />
      </div>
      {round && <Spent {...round} />}
    </section>
  );
}

function NextAction({ control }: { control: Control | undefined }) {
  // The key joins action and target, so it changes when another control takes this place, and the
  // button is disabled while that settles. The hook stands before the early return because hooks
  // must run in the same order at each render.
  const isSettling = useSettling([control?.action, control?.target].join(' '));
  if (!control) return null;
  const { tone = 'primary', disabled } = control;
  return <ControlButton control={{ ...control, tone, disabled: disabled || isSettling }} />;
}

/**
 * Starting or ending a live comes first when the room is off air, or when a live or test is over
 * and no entry is missing; otherwise `nextSource` picks from `controls`. So while the room isn't
 * off air, a missing key doesn't interrupt the choice of sources.
 */
function nextAction(ctx: LivePageContext, controls: readonly Control[]): Control | undefined {
  const snapshot = ctx.snap();
  const roomId = ctx.getRoomId();
  if (collector(snapshot.status, roomId) === 'other') return undefined;
  const missing = missingEntry(snapshot, roomId);
  const isOver = isLiveOver(snapshot, roomId, liveNow());
  // Who can't go live yet goes on trying.
  const isLiveNext =
    isOffAir(snapshot, roomId) || (missing === null && (isOver || isTestOver(snapshot, roomId, ctx.mode())));
  if (!isLiveNext) return nextSource(controls);
  const run = () => openLiveConnection(ctx);
  switch (missing) {
    case 'account':
      return { action: 'set-account', label: tr('Đặt tài khoản TikTok…'), run };
    case 'key':
      return { action: 'set-key', label: tr('Nhập khóa kết nối…'), run };
    case null:
      // Nothing is missing here: a live that is over gets the control that ends it, an off-air
      // room or a finished test the one that starts.
      return isOver ? endControl(ctx) : startControl(ctx);
  }
}

/**
 * The share of the round that is gone, as a horizontal scale. A round from 10000 to 70000 stands
 * at 15000 / 60000 = 0.250 when the clock reads 25000; past its end it stays at 1.000.
 */
function Spent({ startedAt, endsAt }: RoundView) {
  const now = useNow(endsAt);
  if (!endsAt) return null;
  return (
    <i
      class="spent"
      style={{ transform: `scaleX(${Math.min((now - startedAt) / (endsAt - startedAt), 1).toFixed(3)})` }}
    />
  );
}

/** What a live needs, each with the way to mend it. */
export function Readiness({ ctx }: { ctx: LivePageContext }) {
  const snapshot = ctx.snap();
  const checks = readiness(snapshot, ctx.getRoomId(), ctx.present());
  if (checks.length === 0) return null;
  const link = ctx.overlayUrl(`?view=${viewOf(ctx.mode())}`);
  const owner = relayOwner(snapshot);
  // Typed by the check's id, so a new kind of check won't compile without an entry. `null` means
  // no button, as for a widget without a link to copy.
  const fixes: Record<ReadinessCheck['id'], [label: string, run: () => unknown] | null> = {
    account: [tr('Đặt…'), () => openLiveConnection(ctx)],
    key: [tr('Nhập…'), () => openLiveConnection(ctx)],
    dancers:
      ctx.members().length > 0 ? [tr('Sửa…'), () => ctx.show('anchors')] : [tr('Thêm'), () => ctx.show('dancers')],
    widget: link ? [tr('Sao chép liên kết'), () => copyText(link, ctx.toast)] : null,
    relay:
      owner === 'company' ? null : [owner === 'chosen' ? tr('Sửa…') : tr('Cài…'), () => openWidgetRelayDialog(ctx)],
  };
  const isBefore = isOffAir(snapshot, ctx.getRoomId());
  return (
    <section class={isBefore ? 'readiness' : 'readiness on-air-now'}>
      <h2>{isBefore ? tr('Chuẩn bị lên sóng') : tr('Cần xem lại')}</h2>
      <ul>
        {checks.map(({ id, passes, optional, label }) => {
          // Passing outranks optional: an optional check shows ✓ when it passes and – when it
          // fails, and only a required one shows ⚠.
          const [kind, mark] = passes ? ['ok', '✓'] : optional ? ['may', '–'] : ['must', '⚠'];
          const fix = passes ? null : fixes[id];
          return (
            <li key={id} class={kind} data-check={id}>
              <i>{mark}</i>
              <span title={label}>{label}</span>
              {fix && (
                <Button action={`fix-${id}`} onClick={fix[1]}>
                  {fix[0]}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
