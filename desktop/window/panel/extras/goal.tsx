/*
 * Builds the tool that tracks a live session's targets. The settings card writes a title and
 * target numbers into the `goal` draft, while the run card draws what the snapshot holds. The two
 * never pass values to each other directly: a new target reaches the bars only once a snapshot
 * brings it back in `extras.goal`. In a simulated session the test buttons send likes, follows and
 * shares through `ctx.run`, and their effect too is read from a snapshot.
 */
import type { InteractionKind } from '../../../../common/live/extras-actions.ts';
import { TOOL_LIMITS } from '../../../../common/live/extras-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input } from '../../kit/control-views.tsx';
import { num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import type { Drafts } from '../drafts/drafts.ts';
import { BarRow, numberField, TestRow, TitleField, type Tool, toolDraft } from './tool.tsx';

/**
 * Each key names a number in the draft, so `as const` is needed for `numberField` to check it. The
 * labels go through `tr` when they are drawn.
 */
const TARGETS = [
  ['diamondsTarget', 'Mục tiêu kim cương (0 = ẩn)'],
  ['likesTarget', 'Mục tiêu lượt thích'],
  ['followsTarget', 'Mục tiêu theo dõi mới'],
  ['sharesTarget', 'Mục tiêu chia sẻ'],
] as const;

/** Their own labels are also the buttons that follow and share. */
const COUNTED: Readonly<Record<string, string>> = { follows: 'Follows', shares: 'Shares' };

/**
 * These keys index the snapshot's `interactions`. The counts stand below the bars even when no
 * target is set and the list of items is empty.
 */
const INTERACTIONS = [
  ['likes', 'Lượt thích'],
  ['comments', 'Bình luận'],
  ['follows', 'Theo dõi mới'],
  ['shares', 'Shares'],
] as const;

export function createGoal(ctx: LivePageContext, drafts: Drafts): Tool {
  const draft = toolDraft(drafts, 'goal');
  // Not waited for: each of several quick presses counts.
  const simulate = (kind: InteractionKind, count?: number) =>
    void ctx.run((roomId) => ctx.live.extras(roomId, 'simulate', { kind, count }));
  return {
    draft,
    size: '480 × 320',
    settings: () => (
      <>
        <TitleField draft={draft} />
        <div class="goal-targets">
          {TARGETS.map(([key, label]) => (
            <Field key={key} label={tr(label)}>
              <Input {...numberField(draft, key)} {...TOOL_LIMITS.amount} />
            </Field>
          ))}
        </div>
        <p class="hint">
          {tr('Kim cương lấy từ sổ quà; lượt thích, theo dõi và chia sẻ đếm từ luồng live của phiên hiện tại.')}
        </p>
      </>
    ),
    // `percent` and `reached` come ready-made with each item. One with value 10, target 10 and
    // `reached` set gets a tick after its figure and a gold bar. A key that `COUNTED` lacks keeps
    // the label sent with the item.
    run: ({ session, extras: { goal, interactions } }) => (
      <>
        <h3>{goal.title}</h3>
        {goal.items.length === 0 && <p class="hint">{tr('Đặt ít nhất một mục tiêu lớn hơn 0 ở cài đặt bên trái.')}</p>}
        {goal.items.map(({ key, label, value, target, percent, reached }) => (
          <BarRow
            key={key}
            label={tr(COUNTED[key] ?? label)}
            figure={`${num(value)} / ${num(target)}${reached ? ' ✓' : ''}`}
            percent={percent}
            gold={reached}
          />
        ))}
        <dl class="interactions">
          {INTERACTIONS.map(([key, label]) => (
            <div key={key}>
              <dt class="hint">{tr(label)}</dt>
              <dd>{num(interactions[key])}</dd>
            </div>
          ))}
        </dl>
        <TestRow session={session}>
          <Button action="test-like" onClick={() => simulate('like', 10)}>
            ❤️ ×10
          </Button>
          <Button action="test-follow" onClick={() => simulate('follow')}>
            {tr('Theo dõi')}
          </Button>
          <Button action="test-share" onClick={() => simulate('share')}>
            {tr('Chia sẻ')}
          </Button>
        </TestRow>
      </>
    ),
  };
}
