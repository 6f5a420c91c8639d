/*
 * Turns each snapshot into the desk from which the MC runs a tournament. `draw` first brings the
 * review up to date, then works out the buttons for this state, and hands the same list to its
 * caller and to `Desk`. `Desk` picks by what the snapshot holds: a hint without a session, an
 * introduction before the tournament, or the run itself, which shows a scored stage or an act. The
 * row of buttons is built once at the top and passed down to wherever it fits.
 */
import type { ComponentChildren } from 'preact';
import type { GiaiSetup } from '../../../../common/live/game-settings.ts';
import type { GiaiStageView, GiaiView } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Segmented } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { dotted, num } from '../../kit/format.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { Card, Empty, ownColor } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';
import { Countdown } from '../parts/clock.tsx';
import { type ControlArea, ControlButton, useSettling } from '../parts/controls.tsx';
import type { Control } from '../parts/next-action.ts';
import { Commands } from './commands.ts';
import { LogCard, QueueCard, RankingCard } from './console-lists.tsx';
import { isComplete } from './run-rules.ts';
import { PHASE, SCENES } from './vocabulary.ts';

/** Where the MC runs a tournament. Scores, order and ranking are the live side's. */
export function createGiaiConsole(ctx: LivePageContext): ControlArea {
  // One object for all draws: the memoised rows of the lists compare it by identity, and the
  // review's ticks live in it.
  const commands = new Commands(ctx);
  return {
    reset: () => commands.review.follow(null),
    draw(snapshot) {
      const view = snapshot.session && snapshot.giai;
      // Must come before the steps and the view, since the publish button's count and the
      // ranking's checkboxes are read from the same ticks.
      commands.review.follow(view);
      const controls = snapshot.session ? commands.steps(view) : [];
      return { controls, view: <Desk {...{ commands, snapshot, controls }} /> };
    },
  };
}

interface DeskProps {
  commands: Commands;
  snapshot: Snapshot;
  controls: readonly Control[];
}

function Desk({ commands, snapshot, controls }: DeskProps) {
  // The key names action and target of each button, so the pause starts over when a button comes,
  // goes or turns to something else, but not when only its label or `disabled` changes.
  const isSettling = useSettling(controls.map(({ action, target }) => [action, target].join(' ')).join());
  const steps = (
    <div class="steps line">
      {controls.map((control) => (
        <ControlButton key={control.action} control={{ ...control, disabled: control.disabled || isSettling }} />
      ))}
    </div>
  );
  const view = snapshot.session && snapshot.giai;
  let body: ComponentChildren;
  if (view) body = <Run {...{ commands, view, steps }} />;
  else if (snapshot.session) body = <Intro setup={snapshot.config.giai} steps={steps} />;
  else
    body = <Empty icon="📡">{tr('Bắt đầu thu thập (hoặc gửi quà thử) ở trang Vận hành trước khi chạy giải.')}</Empty>;
  return <div class="giai-console">{body}</div>;
}

interface RunProps {
  commands: Commands;
  view: GiaiView;
  /** The row of the buttons that take it on. */
  steps: ComponentChildren;
}

function Intro({ setup, steps }: { setup: GiaiSetup; steps: ComponentChildren }) {
  const { name, contestants, stages } = setup;
  // Three stages read `Vòng 1 → Vòng 2 → Vòng 3`; an empty chain joins to an empty text and
  // becomes a dash.
  const chain = stages.map((stage) => stage.name).join(' → ') || '—';
  return (
    <section class="intro st-card">
      <h2>{name || tr('Giải chưa có tên')}</h2>
      <p>{tr('{0} thí sinh · {1} chặng: {2}', [contestants.length, stages.length, chain])}</p>
      {!isComplete(setup) && <p>{tr('Thêm thí sinh và chặng ở trang Phần chơi → Giải đấu trước.')}</p>}
      {steps}
    </section>
  );
}

function Run({ commands, view, steps }: RunProps) {
  // `stage` is missing when the chain no longer has the running one; the bar stays above that
  // notice, as its close button is the way out. `ScoredStage` is keyed by stage, so the next stage
  // starts with fresh components and the queue places itself again.
  const { stage, stages, phase, scene } = view;
  return (
    <>
      <div class="run-bar">
        <ol class="stage-chips">
          {stages.map(({ id, name, now, done }, index) => (
            <li key={id} class={done ? 'done' : undefined} aria-current={now ? 'step' : undefined}>
              {`${index + 1}. ${name}`}
            </li>
          ))}
        </ol>
        <div class="line">
          <span class="hint">{tr('Widget đang hiện')}</span>
          <Segmented
            field="giai-scene"
            options={SCENES}
            value={scene}
            onChange={(shown) => commands.showScene(shown)}
          />
          <Button action="giai-close" onClick={() => commands.close()}>
            {tr('Đóng giải')}
          </Button>
        </div>
      </div>
      {stage ? (
        <>
          <p data-role="giai-status">
            <strong>{tr('Chặng {0}/{1}: {2}', [stage.index + 1, stage.count, stage.name])}</strong>
            {` · ${PHASE[phase]}`}
          </p>
          {stage.kind === 'tung' ? (
            <ScoredStage key={stage.id} {...{ commands, view, steps, stage }} />
          ) : (
            <Act name={stage.name} isOver={phase === 'done'} steps={steps} />
          )}
        </>
      ) : (
        <Empty icon="⚠">{tr('Chặng không còn trong giải (chuỗi chặng đã đổi). Đóng giải rồi bắt đầu lại.')}</Empty>
      )}
    </>
  );
}

function Act({ name, isOver, steps }: { name: string; isOver: boolean; steps: ComponentChildren }) {
  if (isOver) return <Empty icon="🏆">{tr('Giải đã kết thúc.')}</Empty>;
  return (
    <Card title={tr('Tiết mục: {0}', [name])}>
      <p>
        {tr('Chặng không tính điểm: widget hiện tên chặng. Bấm nút dưới khi tiết mục kết thúc; mọi thí sinh đi tiếp.')}
      </p>
      {steps}
    </Card>
  );
}

function ScoredStage({ commands, view, steps, stage }: RunProps & { stage: GiaiStageView }) {
  const { phase, turn } = view;
  // Review, published and done fall outside: no turns are run there, and the queue goes with them.
  const hasTurns = phase === 'ready' || phase === 'between' || phase === 'turn';
  let title = tr('Lượt tiếp theo');
  if (phase === 'turn') title = tr('Trên sân');
  if (phase === 'review' || phase === 'published') title = PHASE[phase];
  return (
    <div class="run-columns">
      <div>
        <Card class={joined('on-stage', hasTurns ? 'has-turns' : '')} title={title}>
          <div class="standing">
            {phase === 'turn' && turn ? (
              <Performer view={view} turn={turn} />
            ) : (
              notesOf(view).map((note) => <p key={note}>{note}</p>)
            )}
          </div>
          {phase !== 'done' && steps}
        </Card>
        {hasTurns && <QueueCard commands={commands} view={view} turnSec={stage.turnSec} />}
      </div>
      <div>
        <RankingCard commands={commands} view={view} stageName={stage.name} />
        <LogCard log={view.log} />
      </div>
    </div>
  );
}

function Performer({ view: { ranking }, turn }: { view: GiaiView; turn: NonNullable<GiaiView['turn']> }) {
  // `reachedAt`, not the total, decides whether the goal counts as met. Until then the rest is
  // shown and never falls below 0: with a target of 40 and 30 points, 10 are left. Should the
  // turn's number exceed the planned count, the larger is shown for both, so a fifth turn of four
  // reads 5/5.
  const { contestant, total, target, reachedAt } = turn;
  // Undefined while no row is marked as performing; the part about the place then drops out of the
  // line.
  const place = ranking.find(({ now }) => now)?.place;
  return (
    <>
      <div class="performer" style={ownColor(contestant.color)}>
        <div>
          <PersonName name={contestant.name} />
          <small>
            {dotted(
              contestant.code,
              contestant.team,
              tr('lượt {0}/{1}', [turn.number, Math.max(turn.of, turn.number)]),
              place !== undefined && tr('đang hạng {0}/{1}', [place, ranking.length]),
            )}
          </small>
        </div>
        <strong data-role="giai-total">{num(total)}</strong>
        <Countdown endsAt={turn.endsAt} />
      </div>
      {target !== null && (
        <p class={joined('goal', reachedAt === null ? '' : 'done')}>
          {reachedAt === null
            ? tr('Mục tiêu {0} · còn {1}', [num(target), num(Math.max(target - total, 0))])
            : tr('ĐẠT MỤC TIÊU {0} · đồng hồ vẫn chạy', [num(target)])}
        </p>
      )}
    </>
  );
}

/** Where the stage stands while nobody performs. */
function notesOf({ phase, turn, next, ranking, ties, advanced }: GiaiView): string[] {
  const names = (people: readonly { name: string }[]) => people.map(({ name }) => name).join(', ');
  // No default branch: with a return type of `string[]`, strict type checking reports a phase that
  // is added and not handled.
  switch (phase) {
    case 'turn':
      return [];
    case 'ready':
    case 'between': {
      // Falsy before a first turn. The result adds a part only for `dat` and `chua-dat`, so a turn
      // with neither ends after its points.
      const last =
        turn &&
        dotted(
          tr('Vừa xong: {0} · {1} điểm', [turn.contestant.name, num(turn.total)]),
          turn.result === 'dat' && tr('Đạt mục tiêu'),
          turn.result === 'chua-dat' && tr('Chưa đạt mục tiêu'),
        );
      // Drops whatever is falsy: after the last turn both notes stand, between two turns only the
      // first, and before any turn there may be none.
      return [last, !next && tr('Mọi thí sinh của chặng đã thi.')].flatMap((note) => note || []);
    }
    case 'review':
      // The tied are found by filtering the ranking, so their names come in its order and not in
      // that of `ties`.
      return [
        ties.length > 0
          ? tr('Bằng điểm ở vạch đi tiếp: {0}. Đánh dấu người đi tiếp ở bảng bên phải rồi bấm Công bố.', [
              names(ranking.filter(({ id }) => ties.includes(id))),
            ])
          : tr('Danh sách đề xuất theo luật của chặng. Bỏ hoặc thêm dấu ở bảng bên phải nếu cần, rồi bấm Công bố.'),
      ];
    case 'published':
      // A missing `advanced` counts as nobody.
      return [tr('{0} người đi tiếp: {1}', [advanced?.length ?? 0, names(advanced ?? [])])];
    case 'done':
      return [tr('Giải đã kết thúc. Bảng xếp hạng chặng cuối đang ở bên phải.')];
  }
}
