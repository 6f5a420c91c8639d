/*
 * Draws the bar from which the MC picks a preset, opens the connection and test dialogs, and
 * starts or stops the collecting of gifts. Picking a preset applies it through `ctx.live`, and the
 * mode in the answer is stored for the room; a mode that has no preset left is only shown, through
 * `showMode`. The row of presets also takes drops that reorder it, and keeps the chosen one in
 * view. What is drawn comes from the snapshot, apart from the drag mark and the clock.
 */
import { useEffect, useRef, useState } from 'preact/hooks';
import type { PresetMode, PresetView } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { listenToDrops } from '../../kit/drops.ts';
import { hms } from '../../kit/format.ts';
import { Badge, Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { useNow } from '../parts/clock.tsx';
import { ControlButton } from '../parts/controls.tsx';
import { modeLabel, presetName } from '../parts/preset-names.ts';
import { addPresetDialog, managePresetsDialog, movePreset } from '../parts/presets.tsx';
import { modeOf } from '../stored-choices.ts';
import { openTestRun } from '../test-run/test-dialog.tsx';
import { endControl, openLiveConnection, startCapture, startControl } from './connection-dialog.tsx';
import { captureStatus, collector, strandedModes } from './live-state.ts';

/**
 * A type of its own tells a dragged preset from other drags: while a drag hovers, the browser lets
 * a page read the types but not the data.
 */
const PRESET_DRAG = 'application/x-tolvrin-preset';

export function TopBar({
  ctx,
  mode,
  showMode,
}: {
  ctx: LivePageContext;
  mode: PresetMode;
  showMode(mode: PresetMode): void;
}) {
  const snapshot = ctx.snap();
  const cards = useRef<HTMLDivElement>(null);
  // Undefined when the active preset belongs to another mode than the one in view, so no preset is
  // marked as pressed then.
  const selected = snapshot.presets.list.find((preset) => preset.active && preset.mode === mode);
  // The mode is set from the answer, after the preset was applied; when that fails, the stored
  // choice stays as it was.
  const use = (id: string) =>
    ctx.run(async (roomId) => modeOf(roomId).set((await ctx.live.presets(roomId, 'apply', { id })).mode));
  const add = async () => {
    const id = await addPresetDialog(ctx);
    if (id) await use(id);
  };
  // `void` makes the effect return undefined, since whatever an effect returns is taken for its
  // cleanup.
  useEffect(() => void (cards.current && takePresetDrops(ctx, cards.current)), [ctx]);
  useEffect(() => {
    const row = cards.current;
    if (!row) return;
    const chosen = () => row.querySelector('[aria-pressed="true"]');
    // Starts as true so that the observer's first call, which comes soon after `observe`, brings a
    // newly chosen card into view. The effect runs again for each new choice, which also forgets
    // that the MC had scrolled away.
    let isInView = true;
    const look = () => {
      const [card, sight] = [chosen()?.getBoundingClientRect(), row.getBoundingClientRect()];
      // One pixel of slack allows for fractional positions: in a row from 100 to 400, a card
      // starting at 99.5 is in view and one starting at 98 isn't. With no chosen card there is
      // nothing to lose sight of.
      isInView = !card || (card.left >= sight.left - 1 && card.right <= sight.right + 1);
    };
    // It tells at once, and again when the row gives way to a longer status or a narrower window. An MC who has scrolled
    // the chosen one out of sight looks for another.
    const watcher = new ResizeObserver(() => {
      if (isInView) chosen()?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    });
    watcher.observe(row);
    row.addEventListener('scroll', look, { passive: true });
    return () => {
      watcher.disconnect();
      row.removeEventListener('scroll', look);
    };
  }, [selected?.id, mode]);

  return (
    <header class="live-bar">
      <Button
        action="connection"
        title={tr('Tài khoản TikTok của phòng, khóa kết nối và quà thử')}
        onClick={() => openLiveConnection(ctx)}
      >
        <span class="cut">@{snapshot.config.account || tr('chưa đặt tài khoản')}</span>
      </Button>
      <Button
        class="quiet"
        action="test-run"
        title={tr('Phát lại một buổi live đã ghi hoặc giả lập khách ảo, quà, bình luận vào phiên THỬ')}
        onClick={() => openTestRun(ctx)}
      >
        {tr('🧪 Thử không cần TikTok')}
      </Button>
      <div class="sideways" ref={cards}>
        {snapshot.presets.list.map((preset) => (
          <PresetChip key={preset.id} preset={preset} selected={preset === selected} onPick={() => use(preset.id)} />
        ))}
        {strandedModes(snapshot).map((stranded) => (
          <Button
            key={stranded}
            class="preset stranded"
            data-mode={stranded}
            aria-pressed={stranded === mode}
            title={tr('Chế độ này còn trận chưa đóng nhưng không còn phần chơi: bấm ＋ để thêm phần chơi cho nó')}
            onClick={() => showMode(stranded)}
          >
            {modeLabel(stranded)}
          </Button>
        ))}
      </div>
      <Button class="quiet only-icon" action="preset-add" title={tr('Thêm phần chơi')} onClick={add}>
        <Icon name="plus" />
      </Button>
      <Button
        class="quiet only-icon"
        action="preset-manage"
        title={tr('Quản lý phần chơi: tên, thứ tự, nhân bản, xóa')}
        onClick={() => managePresetsDialog(ctx)}
      >
        <Icon name="more" />
      </Button>
      <Capture ctx={ctx} />
    </header>
  );
}

function PresetChip({ preset, selected, onPick }: { preset: PresetView; selected: boolean; onPick(): unknown }) {
  // Becomes `undefined` rather than false in the markup, so that the attribute is absent when
  // nothing is dragged.
  const [isDragged, setDragged] = useState(false);
  const name = presetName(preset);
  const label = modeLabel(preset.mode);
  const drag = ({ dataTransfer }: DragEvent) => {
    if (!dataTransfer) return;
    dataTransfer.setData(PRESET_DRAG, preset.id);
    dataTransfer.effectAllowed = 'move';
    setDragged(true);
  };
  return (
    <Button
      class="preset"
      data-preset={preset.id}
      data-mode={preset.mode}
      data-dragged={isDragged || undefined}
      aria-pressed={selected}
      title={tr('{0} · {1}{2}', [name, label, preset.active ? ` · ${tr('thiết lập đang dùng')}` : ''])}
      draggable
      onDragStart={drag}
      onDragEnd={() => setDragged(false)}
      onClick={onPick}
    >
      <span class="cut">{name}</span>
      {name !== label && <small>{label}</small>}
    </Button>
  );
}

/**
 * Marks and drops share one rule, so a preset lands on the side that was marked. A card at 200
 * that is 80 wide has its middle at 240: a pointer at 241 means after, at 240 before.
 */
function takePresetDrops(ctx: LivePageContext, row: HTMLElement): void {
  const isAfter = ({ clientX }: DragEvent, card: HTMLElement) => {
    const { left, width } = card.getBoundingClientRect();
    return clientX > left + width / 2;
  };
  listenToDrops(row, {
    placeOf: ({ dataTransfer }, target) =>
      dataTransfer?.types.includes(PRESET_DRAG) ? target.closest('[data-preset]') : null,
    markOf: (event, card) => (isAfter(event, card) ? 'after' : 'before'),
    onDrop: (card, event) => {
      const from = event.dataTransfer?.getData(PRESET_DRAG);
      const to = card.dataset.preset;
      // A preset dropped on itself changes nothing, and neither does a drop without an id.
      if (from && to && from !== to) void movePreset(ctx, from, to, isAfter(event, card));
    },
  });
}

/** Whether gifts are collected, and the buttons that decide it. */
function Capture({ ctx }: { ctx: LivePageContext }) {
  const { status, session } = ctx.snap();
  // The elapsed time counts from the session's start; without a session, the clock is given the
  // time of the next retry for the status text.
  const now = useNow(session?.startedAt ?? status.retryAt);
  const whose = collector(status, ctx.getRoomId());
  const { tone, text } = captureStatus(status, ctx.getRoomId(), now);
  const pause = { action: 'capture-stop', label: tr('⏸ Tạm dừng'), run: () => ctx.run(() => ctx.live.stop()) };
  // Pausing is offered only when the collector is `mine`. With `other`, both this button and the
  // reconnect button are disabled, while the ending control is left as `endControl` made it.
  const toggle = whose === 'mine' ? pause : startControl(ctx);
  return (
    <div class="capture">
      <span class={`capture-status ${tone}`} title={`${text}\n${tr('Nguồn quà: Euler Stream WebSocket')}`}>
        <i class="lamp" />
        <span>{text}</span>
      </span>
      {session && <time>{hms(now - session.startedAt)}</time>}
      {session?.simulated && <Badge tone="test">{tr('THỬ')}</Badge>}
      <Button
        class="only-icon"
        action="capture-again"
        title={tr('Kết nối lại nguồn quà')}
        disabled={whose === 'other'}
        onClick={() => startCapture(ctx)}
      >
        <Icon name="again" />
      </Button>
      <ControlButton control={{ ...toggle, title: toggle.label, disabled: whose === 'other' }} />
      <ControlButton control={endControl(ctx)} />
    </div>
  );
}
