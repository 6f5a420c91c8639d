/*
 * Puts the extra tools on one page, a tab for each, with a settings card and a card to run the
 * tool. The tools share one set of drafts, so a save sends the waiting changes of several
 * together. The page keeps the open tab itself and asks for a redraw when it changes. Leaving a
 * tab saves what waits, and drops the changes of the tool that was left if that fails. The profile
 * border tab shows the card editor instead, and tabs without a tool show placeholders.
 */
import { tr } from '../../../../common/texts/i18n.ts';
import { Tabs } from '../../kit/control-views.tsx';
import { Card, Empty } from '../../kit/views.tsx';
import { createCardEditor } from '../cards/card-editor.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';
import { LinkRow } from '../parts/link-row.tsx';
import { PageFrame } from '../parts/page-frame.tsx';
import { LinkPair, lacksRelay, NoWidgetNote, RelayHint, WidgetPreview } from '../parts/widget-links.tsx';
import { createCounter } from './counter.tsx';
import { createGoal } from './goal.tsx';
import { createLuckyDraw } from './lucky.tsx';
import { createTimer } from './timer.tsx';
import type { Tool } from './tool.tsx';
import { createVoting } from './voting.tsx';

/** The tabs. A tool's key is also the name of its widget's view; the last three only hold a place. */
const FEATURES = [
  ['timer', 'Bộ đếm giờ'],
  ['counter', 'Bộ đếm quà'],
  ['goal', 'Mục tiêu tương tác'],
  ['lucky', 'Rút thăm may mắn'],
  ['voting', 'Công cụ bình chọn'],
  ['profileBorder', 'Khung hồ sơ'],
  ['luckyFans', 'Fan may mắn'],
  ['checkIn', 'Check-in hàng ngày'],
  ['fountain', 'Đài phun tương tác'],
] as const;

/**
 * Derived from the list, so a tab added there is a valid key here and in `tools` without a second
 * list to keep.
 */
type Feature = (typeof FEATURES)[number][0];

/**
 * The wait starts anew with each plain change: two of them 500 ms apart go together, 1200 ms after
 * the first.
 */
const SAVE_DELAY_MS = 700;

/** The tools that run beside the games, each with a widget of its own. */
export function createExtrasPage(ctx: LivePageContext): LivePage {
  const drafts = ctx.drafts({ delay: SAVE_DELAY_MS });
  // Partial, because some tabs have no tool: looking one up may give undefined, which `choose` and
  // `ToolCards` allow for.
  const tools: Partial<Record<Feature, Tool>> = {
    timer: createTimer(ctx, drafts),
    counter: createCounter(ctx, drafts),
    goal: createGoal(ctx, drafts),
    lucky: createLuckyDraw(ctx, drafts),
    voting: createVoting(ctx, drafts),
  };
  const cards = createCardEditor(ctx);
  // Plain state of the closure: changing it draws nothing, so `choose` has to call `redraw`.
  let active: Feature = 'timer';

  // Switches and redraws before it waits for the save, so a slow save doesn't hold the tab back.
  // The tab is compared again afterwards: if the MC is back on the tool she left, its refused
  // changes are in sight and stay.
  async function choose(feature: Feature): Promise<void> {
    const left = active;
    active = feature;
    ctx.redraw();
    // What is refused must not stay behind out of sight, to be refused again with every save of another tool.
    if (!(await drafts.flush()) && active !== left) tools[left]?.draft.drop();
  }

  return {
    render: (snapshot) => (
      <PageFrame
        class="extras"
        icon="✦"
        title={tr('Tính năng bổ sung')}
        hint={tr('Công cụ chạy song song với chế độ chơi; mỗi công cụ có widget riêng.')}
      >
        <Tabs
          field="feature"
          options={FEATURES.map(([key, label]) => [key, tr(label)])}
          value={active}
          onChange={choose}
        />
        {active === 'profileBorder' ? (
          cards.render(snapshot)
        ) : (
          <ToolCards key={active} ctx={ctx} view={active} tool={tools[active]} snapshot={snapshot} />
        )}
      </PageFrame>
    ),
  };
}

/**
 * Lays out both cards of a tab. The settings card is keyed by the draft's count of drops: when it
 * goes from 0 to 1, the fields are built anew and dropped text goes with them. The run card has no
 * such key and stays.
 */
function ToolCards({
  ctx,
  view,
  tool,
  snapshot,
}: {
  ctx: LivePageContext;
  view: Feature;
  /**
   * Undefined for a tab that only holds a place; both cards then show a note, and no widget
   * follows.
   */
  tool: Tool | undefined;
  snapshot: Snapshot;
}) {
  return (
    <div class="columns tool-cards">
      <Card key={tool?.draft.key} class="tool-settings" title={tr('Cài đặt')}>
        {tool?.settings(snapshot) ?? (
          <Empty icon="🧩">{tr('Mục tính năng này đã được giữ chỗ. Cấu hình sẽ có trong phiên bản sau.')}</Empty>
        )}
      </Card>
      <Card class="tool-run" title={tr('Vận hành')}>
        {tool?.run(snapshot) ?? (
          <Empty icon="🧩">
            {tr('Tính năng này sẽ có trong phiên bản sau. Các công cụ bên trái đã dùng được ngay.')}
          </Empty>
        )}
        {tool && <Widget ctx={ctx} suffix={`?view=${view}`} size={tool.size} />}
      </Card>
    </div>
  );
}

/** A tool's widget as viewers see it, and its links. */
function Widget({ ctx, suffix, size }: { ctx: LivePageContext; suffix: string; size: string }) {
  // The scale is for the preview alone: the links below get the plain suffix. Without an address,
  // a note and an empty link row take the preview's place.
  const preview = ctx.overlayUrl(`${suffix}&scale=0.6`);
  return (
    <div class="link-rows">
      {preview ? (
        <WidgetPreview url={preview} />
      ) : (
        <>
          <NoWidgetNote />
          <LinkRow label={tr('Liên kết widget · OBS trên PC này')} url="" toast={ctx.toast}>
            <small class="hint">{size}</small>
          </LinkRow>
        </>
      )}
      <LinkPair ctx={ctx} label={tr('Liên kết widget')} suffix={suffix} size={size} />
      {lacksRelay(ctx.snap()) && <RelayHint ctx={ctx} />}
    </div>
  );
}
