/*
 * Builds the tool in which viewers vote by commenting a keyword. The settings card edits the
 * title, the cooldown and the options in the `voting` draft, and the run card shows the votes
 * counted in the snapshot. Starting, ending and resetting flush the draft before the operation is
 * sent, and starting or resetting may ask first. In a simulated session, a test row sends comments
 * under a chosen user id, which come back as votes only through a later snapshot.
 */
import type { VotingOp } from '../../../../common/live/extras-actions.ts';
import { TOOL_LIMITS, type VotingOption } from '../../../../common/live/extras-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { num } from '../../kit/format.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Drafts } from '../drafts/drafts.ts';
import { BarRow, numberField, TestRow, TitleField, type Tool, toolDraft } from './tool.tsx';

/**
 * Stands in the user id field at first, and is sent in its place when that field has been emptied.
 */
const TEST_VOTER = 'khach-1';

export function createVoting(ctx: LivePageContext, drafts: Drafts): Tool {
  const draft = toolDraft(drafts, 'voting');
  // Kept in this closure and not in the draft, so it is never saved with the settings. Both test
  // inputs and `sendComment` share it, and it outlasts the redraws of the card.
  const test = { userId: TEST_VOTER, comment: '' };

  const step = (op: VotingOp) =>
    ctx.run(async (roomId) => {
      // Votes are counted by an option's place: a removal that isn't saved yet would shift them later. And a vote that ends
      // keeps its texts, the last correction too.
      const isSaved = await drafts.flush();
      // Only a start depends on the save. Ending and resetting go on after a failed one, so an
      // open vote can still be closed.
      if (op === 'start' && !isSaved) return;
      await ctx.live.extras(roomId, 'voting', { op });
    });

  /** Begins a vote, or empties the last one. */
  async function renew(op: 'start' | 'reset', title: string, confirmText: string): Promise<void> {
    // Read at the press, as votes may have come in since the card was drawn. The question is asked
    // only when an open vote would lose something: with 3 votes it is, with none it isn't, and a
    // vote that has ended is emptied without asking. Whatever was typed is flushed after the
    // answer, in `step`.
    const { active, total } = ctx.snap().extras.voting;
    const question = tr('Các phiếu đã nhận của bình chọn đang mở sẽ bị xóa.');
    if (active && total > 0 && !(await confirmDialog(title, question, confirmText, true))) return;
    await step(op);
  }

  const testField = (key: keyof typeof test) => ({
    field: `test-${key}`,
    value: test[key],
    // A plain object doesn't make the view follow, so the redraw must be asked for by hand.
    onInput(text: string) {
      test[key] = text;
      ctx.redraw();
    },
  });
  // Not waited for: each of several quick presses counts.
  const sendComment = () =>
    void ctx.run((roomId) =>
      ctx.live.extras(roomId, 'simulate', { kind: 'comment', ...test, userId: test.userId || TEST_VOTER }),
    );

  return {
    draft,
    size: '520 × 360',
    settings: ({ extras }) => (
      <>
        <TitleField draft={draft} />
        <Field
          label={tr('Thời gian chờ mỗi người (giây)')}
          hint={tr('Một người xem chỉ được tính một phiếu trong khoảng này.')}
        >
          <Input {...numberField(draft, 'cooldownSec')} {...TOOL_LIMITS.cooldownSec} />
        </Field>
        <Options {...draft.choice('options')} isVoteOpen={extras.voting.active} />
        <p class="hint">{tr('Người xem bình luận đúng từ khóa (ví dụ 1, 2 hoặc tên phương án) là một phiếu.')}</p>
      </>
    ),
    run({ session, extras }) {
      const { title, active, endedAt, total, options } = extras.voting;
      // Used only while no vote is open: without an end time there has been none yet, otherwise
      // the last one has ended.
      const closed = endedAt === null ? tr('Chưa mở') : tr('Đã kết thúc');
      // A leading option has a gold bar at once, but gets its crown only when the vote is no
      // longer active. In the test row, Enter sends the comment unless an input method is still
      // composing, as the key then just confirms the text.
      return (
        <>
          <div class="line">
            <h3 class="grows">{title}</h3>
            {active ? <Badge tone="on">{tr('Đang bình chọn')}</Badge> : <Badge>{closed}</Badge>}
            <Badge>{tr('Tổng {0} phiếu', [num(total)])}</Badge>
          </div>
          <div class="line tool-controls">
            <Button
              class="primary"
              action="voting-start"
              onClick={() => renew('start', tr('Bắt đầu lại bình chọn?'), tr('Bắt đầu lại'))}
            >
              {tr('▶ Bắt đầu')}
            </Button>
            <Button class="danger" action="voting-end" disabled={!active} onClick={() => step('end')}>
              {tr('■ Kết thúc')}
            </Button>
            <Button action="voting-reset" onClick={() => renew('reset', tr('Đặt lại bình chọn?'), tr('Đặt lại'))}>
              {tr('Đặt lại')}
            </Button>
          </div>
          {options.map(({ id, keyword, label, votes, percent, leading }) => (
            <BarRow
              key={id}
              label={`[${keyword}] ${label}${leading && !active ? ' 👑' : ''}`}
              figure={`${num(votes)} · ${num(percent)}%`}
              percent={percent}
              gold={leading}
            />
          ))}
          <TestRow session={session}>
            <Input {...testField('userId')} class="test-voter" placeholder={tr('user id')} />
            <Input
              {...testField('comment')}
              placeholder={tr('Bình luận thử, ví dụ: 1')}
              onKeyDown={({ key, isComposing }) => key === 'Enter' && !isComposing && sendComment()}
            />
            <Button action="test-comment" onClick={sendComment}>
              {tr('Gửi bình luận')}
            </Button>
          </TestRow>
        </>
      );
    },
  };
}

/**
 * Edits the list without state of its own: each change hands a whole new array to `onChange`.
 * `with`, `toSpliced` and the spreads make copies, so the array held by the draft is never altered
 * in place.
 */
function Options({
  value: options,
  onChange,
  isVoteOpen,
}: {
  value: VotingOption[];
  onChange(options: VotingOption[]): void;
  /** Then no option may go: its votes would pass to the next one. */
  isVoteOpen: boolean;
}) {
  // The bounds on the number of options. At `min` the remove buttons are disabled, at `max` the
  // add button is.
  const { min, max } = TOOL_LIMITS.options;
  const add = () => {
    const taken = new Set(options.map(({ keyword }) => keyword.trim()));
    // Starts from the new option's place and goes up until the keyword is free. With the keywords
    // 1, 2 and 4 it starts at 4, finds it taken and settles on 5, which then gives the id, the
    // label and the keyword. Keywords are compared trimmed, so a typed "4 " also counts as taken.
    let number = options.length + 1;
    while (taken.has(String(number))) number++;
    onChange([...options, { id: `o${number}`, label: tr('Phương án {0}', [number]), keyword: String(number) }]);
  };
  return (
    <Field group label={tr('Phương án · nhãn · từ khóa')}>
      <ol class="vote-options">
        {options.map((option, at) => {
          // Makes the props of one input of this row. The option is copied with just this key
          // replaced, so its id and its other text stay.
          const text = (key: 'label' | 'keyword') => ({
            field: `option-${key}`,
            value: option[key],
            onInput: (typed: string) => onChange(options.with(at, { ...option, [key]: typed })),
          });
          // By place, as the ids are after every save.
          return (
            <li key={at}>
              <span class="hint">{at + 1}</span>
              <Input {...text('label')} maxLength={TOOL_LIMITS.text} aria-label={tr('Phương án {0}', [at + 1])} />
              <Input {...text('keyword')} maxLength={TOOL_LIMITS.keyword} aria-label={tr('Từ khóa')} />
              <Button
                class="quiet"
                action="option-remove"
                title={isVoteOpen ? tr('Kết thúc bình chọn trước khi bỏ phương án.') : tr('Bỏ phương án này')}
                disabled={isVoteOpen || options.length <= min}
                onClick={() => onChange(options.toSpliced(at, 1))}
              >
                ✕
              </Button>
            </li>
          );
        })}
      </ol>
      <div class="line">
        <Button action="option-add" disabled={options.length >= max} onClick={add}>
          {tr('+ Thêm phương án')}
        </Button>
      </div>
    </Field>
  );
}
