/*
 * Draws the card from which a round is run: its state and countdown, rows of buttons and fields, a
 * ranking, and a warning about gifts that came outside a round. What appears is decided beforehand
 * in a ControlBlock, and the card only lays it out. Its own work is to hold still under the hand:
 * while isKept is true, the height and the room for the warning don't change, and the buttons are
 * off while a new set of them settles.
 */
import { useRef } from 'preact/hooks';
import type { TudoView } from '../../../../common/live/format-views.ts';
import type { OutsideRoundView } from '../../../../common/live/live.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Input, Select } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { clock, num } from '../../kit/format.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { ownColor } from '../../kit/views.tsx';
import { Countdown } from '../parts/clock.tsx';
import { ControlButton, useSettling } from '../parts/controls.tsx';
import { useKeptHeight } from './hand.ts';
import { type ControlBlock, controlsOf, type RowItem } from './round-controls.ts';

/** `isKept`: the MC is at work in the gifts under it, so its height stays. */
export function ControlsCard({
  block,
  isKept,
  showSession,
}: {
  block: ControlBlock;
  isKept: boolean;
  showSession(): void;
}) {
  const { note, head, info, standing, versus, endsAt, rows, outside, board } = block;
  // The names of the buttons now on the card. They tell whether the ended round can go on, and
  // joined into one string they let useSettling compare by value, where a new array would differ
  // at each draw.
  const actions = controlsOf(block).map(({ action }) => action);
  const canGoOn = actions.includes('round-continue');
  const isSettling = useSettling(actions.join());
  const hasWarning = useRef(false);
  // Frozen while the MC is at work below: a warning that arrives then waits until isKept is false,
  // so it doesn't push the gifts away under her pointer. Being a ref that is written during the
  // draw, it already counts for the markup below. A warning already shown keeps its numbers
  // current, and goes when there is nothing outside any more.
  if (!isKept) hasWarning.current = Boolean(outside);
  return (
    <section
      class={joined('st-card round-controls', hasWarning.current ? 'warned' : '')}
      {...useKeptHeight<HTMLElement>(isKept)}
    >
      <h2>{tr('Khu thao tác')}</h2>
      <div class="round" data-role="round">
        {note ? <p class="hint">{note}</p> : <strong>{head}</strong>}
        {versus && <Versus {...versus} />}
        {info && <span class="hint">{info}</span>}
        <Countdown endsAt={endsAt} />
      </div>
      {standing && <p class="standing">{standing}</p>}
      {rows.map((row, place) => (
        <div key={place} class={place > 0 ? 'do second' : 'do'}>
          {row.map((item) => drawItem(item, isSettling))}
        </div>
      ))}
      {board && <TudoBoard {...board} />}
      {/* Under the buttons: it comes with the first gift after a round, when the MC may be on her way to one of them. */}
      {outside && hasWarning.current && <OutsideWarning {...{ outside, canGoOn, showSession }} />}
    </section>
  );
}

/**
 * Tells three kinds of items apart by their shape: a string is plain text, one with run is a
 * button, and the rest are fields. The order matters, since the in operator throws on a string.
 */
function drawItem(item: RowItem, isSettling: boolean) {
  if (typeof item === 'string') return <span key={item}>{item}</span>;
  if ('run' in item) {
    // Settling adds to the control's own disabled state and never lifts it.
    return <ControlButton key={item.action} control={{ ...item, disabled: item.disabled || isSettling }} />;
  }
  const { field, label, options, value, onChange } = item;
  // A field with options becomes a choice of people; one without becomes a number from 1 up.
  return options ? (
    <Select ofPeople key={field} field={field} aria-label={label} options={options} value={value} onChange={onChange} />
  ) : (
    <Input
      key={field}
      field={field}
      type="number"
      min={1}
      aria-label={label}
      placeholder={label}
      value={value}
      onInput={onChange}
    />
  );
}

function OutsideWarning({
  outside: { records, points, since, round },
  canGoOn,
  showSession,
}: {
  outside: OutsideRoundView;
  /** That round can still take them: no round of a game can. */
  canGoOn: boolean;
  showSession(): void;
}) {
  // Both texts draw on this one list, so a place number means the same in each. After round 3, {3}
  // is 3 and {4} is 4: go on with round 3, or start round 4. The second text leaves out going on,
  // because that button isn't there.
  const values = [num(records), num(points), clock(since), round, round + 1];
  const text = canGoOn
    ? tr(
        '{0} quà · {1} điểm từ {2} (sau khi Vòng {3} kết thúc) chưa tính vào vòng nào; widget vẫn hiện điểm Vòng {3}. Bấm Tiếp tục vòng {3} để tính cả số này vào vòng {3}, hoặc Bắt đầu vòng {4} để tính từ bây giờ.',
        values,
      )
    : tr(
        '{0} quà · {1} điểm từ {2} (sau khi Vòng {3} kết thúc) chưa tính vào vòng nào; widget vẫn hiện điểm Vòng {3}. Bấm Bắt đầu vòng {4} để tính từ bây giờ.',
        values,
      );
  return (
    <div class="outside-warning">
      <strong role="alert">{tr('⚠ Quà đang vào nhưng không có vòng nào chạy')}</strong>
      <p>{text}</p>
      <Button action="show-session" onClick={showSession}>
        {tr('Xem cả phiên')}
      </Button>
    </div>
  );
}

/** Each side at its own edge, and under them who is ahead. */
function Versus({ defender, challenger, votes }: NonNullable<ControlBlock['versus']>) {
  // Votes below zero count as none for the bar, while the numbers beside it are shown as they are.
  // With 30 against 10 the defender's share is 75%, with -5 against 20 it is 0%. When neither side
  // has any, the bar stands at 50%, which also avoids dividing by zero.
  const left = Math.max(votes.defender, 0);
  const all = left + Math.max(votes.challenger, 0);
  const style = {
    '--share': `${all > 0 ? (100 * left) / all : 50}%`,
    '--left': defender?.color,
    '--right': challenger?.color,
  };
  return (
    <div class="versus" style={style}>
      <span>
        <PersonName name={defender?.name ?? '—'} /> <b>{num(votes.defender)}</b>
      </span>
      {' – '}
      <span>
        <b>{num(votes.challenger)}</b> <PersonName name={challenger?.name ?? '—'} />
      </span>
    </div>
  );
}

/**
 * Only the heading depends on rank, which says whether the best turn or the sum of turns counts.
 * The scores, places and order are taken from the view as they come, and the row marked now is set
 * apart by its class.
 */
function TudoBoard({ rank, turns, ranking }: TudoView) {
  return (
    <div class="tudo-board">
      <h3>
        {rank === 'best'
          ? tr('Bảng xếp hạng · lượt cao nhất · {0} lượt', [turns])
          : tr('Bảng xếp hạng · tổng các lượt · {0} lượt', [turns])}
      </h3>
      {ranking.length === 0 && <p class="hint">{tr('Chưa có lượt nào.')}</p>}
      <ol>
        {ranking.map((row) => (
          <li key={row.id} class={row.now ? 'now' : undefined} style={ownColor(row.color)}>
            <span class="hint">{row.place}</span>
            <PersonName name={row.name} />
            <span class="hint">{tr('{0} lượt', [row.turns])}</span>
            <b>{num(row.score)}</b>
          </li>
        ))}
      </ol>
    </div>
  );
}
