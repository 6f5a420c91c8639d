/*
 * Draws the lists of a running tournament: the order of turns, the ranking and the log. Each card
 * works from the view it is handed and changes no list itself; buttons and ticks pass the wish on
 * to `commands`, and a new order or score shows once another view arrives. Rows are memoised on
 * their own entry object, so the saving holds only while an unchanged entry stays the same object
 * from one view to the next.
 */
import { useEffect, useMemo, useRef } from 'preact/hooks';
import {
  type GiaiPerson,
  type GiaiRankRow,
  type GiaiView,
  hasPlaces,
  rowsAboveCut,
} from '../../../../common/live/giai.ts';
import { ownText, tr } from '../../../../common/texts/i18n.ts';
import { Button, Checkbox } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { clock, dotted, num } from '../../kit/format.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { Badge, Card, Empty, ownColor } from '../../kit/views.tsx';
import { ControlButton } from '../parts/controls.tsx';
import type { Control } from '../parts/next-action.ts';
import type { Commands } from './commands.ts';
import { queueTitle } from './run-rules.ts';
import { contestantLabel } from './vocabulary.ts';

// These lists hold up to two hundred rows while gifts arrive: a row is drawn again only when what it shows has changed.

interface ListProps {
  commands: Commands;
  view: GiaiView;
}

export function QueueCard({ commands, view: { queue, phase, turn, next }, turnSec }: ListProps & { turnSec: number }) {
  const isInTurn = phase === 'turn';
  // `turn` outlasts the turn itself, since the desk still names who has just finished. Without the
  // phase check that contestant would stay marked as performing.
  const onStageId = isInTurn ? turn?.contestant.id : undefined;
  const rows = useMemo(() => {
    // Whoever is on stage already counts as done, so only the others get move buttons. With Lan on
    // stage and Vy, Hà, Mai behind, Vy is first and Mai last; with nobody left both lookups give
    // undefined and match no row.
    const waiting = queue.filter(({ done }) => !done);
    return queue.map((entry, index) => (
      <QueueRow
        key={entry.id}
        {...{ commands, entry }}
        place={index + 1}
        isOnStage={entry.id === onStageId}
        isFirst={entry === waiting[0]}
        isLast={entry === waiting.at(-1)}
      />
    ));
  }, [commands, queue, onStageId]);

  // The list follows the stage, unless the MC's hand is in it, or on its way there when a turn runs out.
  const list = useRef<HTMLOListElement>(null);
  const isPlaced = useRef(false);
  // Runs when the performer changes, not on each new order. At first, with nobody on stage, it
  // goes to the row of who is next; after that a missing performer ends it early, so the list
  // stays put when a turn runs out.
  useEffect(() => {
    const box = list.current;
    const row = box?.querySelector<HTMLElement>(`[data-contestant="${onStageId ?? next?.id}"]`);
    if (!box || !row || (isPlaced.current && !onStageId)) return;
    // One row's height less than the row's own offset leaves room for the row before it; the
    // browser turns a negative value into 0.
    if (!box.matches(':hover')) box.scrollTop = row.offsetTop - row.offsetHeight;
    isPlaced.current = true;
  }, [onStageId]);

  return (
    <Card class="turn-order" title={queueTitle(queue, onStageId, turnSec)}>
      <ol class={joined('people', isInTurn ? 'in-turn' : '')} ref={list}>
        {rows}
      </ol>
    </Card>
  );
}

interface QueueRowProps {
  commands: Commands;
  entry: GiaiView['queue'][number];
  place: number;
  isOnStage: boolean;
  /** Of those who wait. */
  isFirst: boolean;
  isLast: boolean;
}

/** It holds what it shows during a turn and what it shows between two: the list's style chooses, for all rows at once. */
function QueueRow({ commands, entry, place, isOnStage, isFirst, isLast }: QueueRowProps) {
  const { id, done, color } = entry;
  const isFinished = done && !isOnStage;
  // `place` isn't among the dependencies: when one contestant moves, the numbers of many rows
  // change, yet their labels and buttons are reused.
  const cells = useMemo(
    () => (
      <>
        <Label person={entry} />
        <ControlButton class="between-turns" control={commands.pick(id, done)} />
        {isFinished && <Badge tone="on">✓</Badge>}
        {!done && <Move control={commands.upNext(id)} isOffered={!isFirst} />}
        {!done && <Move control={commands.skip(id)} isOffered={!isLast} />}
      </>
    ),
    [commands, entry, isFinished, isFirst, isLast],
  );
  return useMemo(
    () => (
      <li
        class={joined(isFinished ? 'finished' : '', isOnStage ? 'performs' : '')}
        style={ownColor(color)}
        data-contestant={id}
      >
        <span class="place">{place}</span>
        {cells}
      </li>
    ),
    [cells, place, isOnStage],
  );
}

/** One that isn't offered keeps its room, or "Lên sân" would stand in the column of another button. */
function Move({ control, isOffered }: { control: Control; isOffered: boolean }) {
  return isOffered ? (
    <ControlButton class="quiet" control={control} />
  ) : (
    <Button class="unoffered">{control.label}</Button>
  );
}

export function RankingCard({ commands, view, stageName }: ListProps & { stageName: string }) {
  const { ranking, cutLine, phase } = view;
  // Null outside the review, and the difference matters below: in the review `has` answers true or
  // false, elsewhere the chain gives undefined, which hides the checkbox and lets `goesOn` fall
  // back on `row.going`. An unticked row thus stays unmarked even if its `going` is true.
  const ticked = phase === 'review' ? new Set(commands.review.ticked(view)) : null;
  const isOpen = !hasPlaces(view);
  const rows = ranking.map((row) => (
    <RankRow
      key={row.id}
      {...{ commands, row }}
      isTicked={ticked?.has(row.id)}
      goesOn={ticked?.has(row.id) ?? (row.going && !isOpen)}
    />
  ));
  // No line is drawn in the review, where ticks decide instead of a place. Otherwise the count is
  // also the index: with one row above, the line goes in at 1, between first and second.
  const above = ticked || isOpen || !cutLine ? 0 : rowsAboveCut(view);
  if (above > 0) {
    rows.splice(
      above,
      0,
      <li key="cut line" class="cut-line">
        {tr('Vạch đi tiếp · {0} người', [above])}
      </li>,
    );
  }
  return (
    <Card class="ranking" title={tr('Xếp hạng {0}', [stageName])}>
      {rows.length > 0 ? <ol class="people">{rows}</ol> : <Empty icon="🏁">{tr('Chưa có ai trong chặng.')}</Empty>}
    </Card>
  );
}

/** `isTicked` is undefined outside the review. */
function RankRow({
  commands,
  row,
  isTicked,
  goesOn,
}: {
  commands: Commands;
  row: GiaiRankRow;
  isTicked?: boolean;
  goesOn: boolean;
}) {
  return useMemo(() => {
    const { id, name, color, place, score, turns, now } = row;
    return (
      <li class={joined(now ? 'performs' : '', goesOn ? 'going' : '')} style={ownColor(color)} data-contestant={id}>
        {isTicked !== undefined && (
          <Checkbox
            field="giai-going"
            aria-label={tr('{0} đi tiếp', [name])}
            value={isTicked}
            onChange={(goesOn) => commands.tick(id, goesOn)}
          />
        )}
        <span class="place">{place}</span>
        <Label person={row} />
        <small>{turns > 0 ? tr('{0} lượt', [turns]) : tr('chưa thi')}</small>
        <strong>{num(score)}</strong>
      </li>
    );
  }, [commands, row, isTicked, goesOn]);
}

function Label({ person }: { person: GiaiPerson }) {
  // Where code and team yield nothing, the second span is left out, so no lone dot follows the
  // name.
  const details = dotted(person.code, person.team);
  return (
    <span class="label" title={contestantLabel(person)}>
      <PersonName name={person.name} />
      {details && <span class="cut">{`\u00a0· ${details}`}</span>}
    </span>
  );
}

/**
 * Newest first. `toReversed` copies, since the array belongs to the view and `reverse` would turn
 * it round in place.
 */
export function LogCard({ log }: Pick<GiaiView, 'log'>) {
  // Keyed, so that a new line leaves the others as they are laid out.
  const lines = useMemo(
    () => log.toReversed().map(({ at, text }) => <li key={`${at} ${text}`}>{`${clock(at)} · ${ownText(text)}`}</li>),
    [log],
  );
  return (
    <Card class="log" title={tr('Nhật ký giải')}>
      <ol>{lines}</ol>
    </Card>
  );
}
