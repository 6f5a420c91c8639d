/*
 * Builds the tool that draws lucky winners among the session's viewers. Its settings are edited in
 * the `luckyDraw` draft, and the run card shows the candidates and winners of the latest snapshot.
 * The winner is chosen by the live side, not here: a press first flushes the draft, then asks for
 * a draw and names the winner in a toast. A reset empties the list of winners after a
 * confirmation.
 */
import { TOOL_LIMITS } from '../../../../common/live/extras-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Segmented, Toggle } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { clock, num } from '../../kit/format.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Drafts } from '../drafts/drafts.ts';
import { numberField, type Tool, toolDraft } from './tool.tsx';

export function createLuckyDraw(ctx: LivePageContext, drafts: Drafts): Tool {
  const draft = toolDraft(drafts, 'luckyDraw');

  // The flush has to come before the request, since the draw goes by the saved settings. When it
  // reports failure, no draw is requested and no toast appears.
  const draw = () =>
    ctx.run(async (roomId) => {
      // Nobody may win by other rules than those on screen.
      if (!(await drafts.flush())) return;
      const winner = await ctx.live.extras(roomId, 'lucky', { op: 'draw' });
      ctx.toast(tr('Trúng thăm: {0}', [winner?.name]));
    });

  async function reset(): Promise<void> {
    // Read before the question is asked, so that the answer applies to the room it was asked
    // about, even if the page has moved to another one while the dialog was open. That is why the
    // job below ignores the id that `ctx.run` offers.
    const roomId = ctx.getRoomId();
    const question = tr('Xóa danh sách người đã trúng của phiên này.');
    if (!(await confirmDialog(tr('Đặt lại rút thăm?'), question, tr('Đặt lại')))) return;
    await ctx.run(() => ctx.live.extras(roomId, 'lucky', { op: 'reset' }));
  }

  return {
    draft,
    size: '480 × 300',
    settings: () => (
      <>
        <Field label={tr('Tiêu đề')}>
          {/* Viewers would read the next prize letter by letter, and the last winner leaves with the first. */}
          <Input {...draft.text('title')} maxLength={TOOL_LIMITS.text} />
        </Field>
        <div class="tool-fields">
          <Field label={tr('Kim cương tối thiểu để được rút')}>
            <Input {...numberField(draft, 'minDiamonds')} {...TOOL_LIMITS.amount} />
          </Field>
          <Field group label={tr('Phạm vi')}>
            <Segmented
              {...draft.choice('scope')}
              options={[
                ['session', tr('Cả phiên')],
                ['round', tr('Vòng hiện tại')],
              ]}
            />
          </Field>
        </div>
        <Toggle {...draft.choice('excludeWinners')}>{tr('Người đã trúng không rút lại')}</Toggle>
      </>
    ),
    // Without a session, or with no candidate left, the draw button is disabled, while the reset
    // stays available.
    run({ session, extras }) {
      const { title, candidates, winners } = extras.luckyDraw;
      // Winners are stored oldest first, so the last entry is the latest. The list below shows
      // them the other way round, on a copy that leaves the snapshot as it is, and `reversed`
      // makes the numbers count down: of three winners, the latest stands on top as 3 and the
      // first one drawn is 1 at the bottom.
      const last = winners.at(-1);
      return (
        <>
          <h3>{title}</h3>
          <div class="line tool-controls">
            <Button
              class="primary"
              action="lucky-draw"
              disabled={!session || candidates === 0}
              // A double click would draw two winners.
              onClick={({ detail }) => detail < 2 && draw()}
            >
              {tr('🎲 Rút thăm')}
            </Button>
            <Button action="lucky-reset" onClick={reset}>
              {tr('Đặt lại danh sách')}
            </Button>
            <Badge>{tr('{0} người đủ điều kiện', [num(candidates)])}</Badge>
          </div>
          <div class="last-winner">
            <span class="hint">{last ? tr('Người trúng gần nhất') : tr('Chưa rút thăm trong phiên này.')}</span>
            {last && (
              <>
                <b>{last.name}</b>
                <span>{num(last.diamonds)} 💎</span>
              </>
            )}
          </div>
          {winners.length > 0 && (
            <ol class="winners" reversed>
              {winners.toReversed().map(({ userId, name, diamonds, at }) => (
                <li key={`${at} ${userId}`}>{`${clock(at)} · ${name} · ${num(diamonds)} 💎`}</li>
              ))}
            </ol>
          )}
        </>
      );
    },
  };
}
