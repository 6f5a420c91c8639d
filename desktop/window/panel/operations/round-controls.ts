/*
 * Turns a snapshot of the live session into a description of the controls for one mode: headline,
 * points, clock, and rows of buttons and fields. roundControls first settles the cases in which
 * nothing can be played here, then hands over to the builder for the mode. Building sends nothing:
 * `button` wraps an operation in a `run` for the press, and `entry` reads a field's value out of
 * `stage.entered`. A press refuses or asks, sends through `stage.run`, clears the entered values
 * on success and redraws. That map is the state the fields share, except for the round's duration,
 * which is kept in roundDuration.
 */
import type { DancerTag, DuelView, MultipkView, SoloView, TudoView } from '../../../../common/live/format-views.ts';
import type { GameFormat } from '../../../../common/live/game-settings.ts';
import type { PresetMode } from '../../../../common/live/presets.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { type Options, wholeOf } from '../../kit/controls.ts';
import { clock, mmss, num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import type { SessionSnapshot, Snapshot } from '../live-feed.ts';
import type { Control } from '../parts/next-action.ts';
import { roundDuration, roundDurationOptions } from '../stored-choices.ts';

// What can be done with the round or match in view, as data. The rules of the games are the live side's.

/** So long after its start a round can't be ended: the same place has just started it. */
const END_GUARD_MS = 3000;

/**
 * The tournament is left out because roundControls answers it before this table is read. The texts
 * are keys that go through tr at the time of use.
 */
const UNDER_WAY: Readonly<Record<Exclude<GameFormat, 'giai'>, string>> = {
  duel: 'Đang chạy Duel',
  solo: 'Đang chạy Solo',
  multipk: 'Đang chạy Multi-PK',
  tudo: 'Đang chạy lượt Chế độ tự do',
};

/** What the MC chooses or types before she presses a button. */
export interface EntryField {
  /**
   * Together with the step it makes the key under which `entry` stores the value, so two fields of
   * one step need different names.
   */
  field: string;
  label: string;
  /** Without them it is a number. */
  options?: Options<string>;
  /**
   * A string even for numbers and for a choice from a list; whoever sends it converts it.
   */
  value: string;
  onChange(value: string): void;
}

/** A text stands between the controls. */
export type RowItem = Control | EntryField | string;

/**
 * The answer of every builder here. Only `rows` is required, and it is empty when a note stands
 * alone.
 */
export interface ControlBlock {
  /** In place of the head, when nothing can be played here now. */
  note?: string;
  head?: string;
  info?: string;
  /** The points. They have a place of their own, where no name can push them out of sight. */
  standing?: string;
  versus?: Pick<DuelView, 'defender' | 'challenger' | 'votes'>;
  /**
   * Left out in phases without a clock. A null can come through from a round or match that has no
   * end time.
   */
  endsAt?: number | null;
  rows: RowItem[][];
  /** Gifts that no round counts are worth a warning here. */
  outside?: SessionSnapshot['outsideRound'];
  board?: TudoView;
  /** The block is another one after this many milliseconds. */
  changesInMs?: number;
}

/** What the controls need of their page. */
export interface Stage
  extends Pick<LivePageContext, 'live' | 'snap' | 'run' | 'change' | 'toast' | 'present' | 'redraw'> {
  /**
   * Resolves to false when the MC declines, and `button` then sends nothing.
   */
  confirm(title: string, message: string, confirmText: string): Promise<boolean>;
  /** What was entered, by field. A field's name holds the step of the match that it is for. */
  entered: Map<string, string>;
  showMode(mode: PresetMode): void;
  onRoundStarted(): void;
}

/**
 * The order of the checks matters: no session comes before all else, then a tournament turn, then
 * another game under way, and only then the builder for the mode.
 */
export function roundControls(stage: Stage, snapshot: Snapshot, mode: PresetMode, now: number): ControlBlock {
  if (!snapshot.session) return { note: tr('Bắt đầu thu thập (hoặc gửi quà thử) để điều khiển vòng chơi.'), rows: [] };
  const { underWay } = snapshot;
  // Checked ahead of the comparison with `mode`, so the tournament's own mode also gets this note
  // and the way to its desk while a turn is running.
  if (underWay === 'giai') {
    return {
      note: tr('Đang có lượt thi của Giải đấu. Điều khiển ở chip Giải đấu; các chế độ khác chờ lượt đó kết thúc.'),
      rows: [
        [{ action: 'open-giai', label: tr('Mở bàn MC Giải đấu'), tone: 'primary', run: () => stage.showMode('giai') }],
      ],
    };
  }
  // With nothing under way, or with this very mode under way, control goes on to the builders.
  // With a duel running and solo in view, only the note is given.
  if (underWay && underWay !== mode) {
    const other = tr(UNDER_WAY[underWay]);
    return { note: tr('{0}. Kết thúc ở chế độ đó trước, hoặc chuyển chip chế độ ở thanh trên.', [other]), rows: [] };
  }
  // Each mode has a case and there is no default, so a mode added to PresetMode without one fails
  // the type check on the missing return.
  switch (mode) {
    case 'duel':
      return duelControls(stage, snapshot);
    case 'solo':
      return soloControls(stage, snapshot.solo);
    case 'tudo':
      return tudoControls(stage, snapshot);
    case 'multipk':
      return multipkControls(stage, snapshot.multipk, snapshot.config.multipk.fog);
    // The tournament has a desk of its own.
    case 'giai':
    case 'sticker':
    case 'free':
      return plainControls(stage, snapshot, mode, now);
  }
}

/**
 * Strings are dropped first because `in` throws on a string. Entry fields have no `run`, so only
 * what can be pressed remains, in reading order.
 */
export function controlsOf({ rows }: ControlBlock): Control[] {
  return rows.flat().filter((item) => typeof item !== 'string' && 'run' in item);
}

function plainControls(
  stage: Stage,
  { round, outsideRound: outside }: SessionSnapshot,
  mode: PresetMode,
  now: number,
): ControlBlock {
  const { live } = stage;
  // A round is open as long as its `endedAt` is null. One that has ended stays in the snapshot and
  // supplies the number for the next one.
  if (round && round.endedAt === null) {
    // Time left before the round may be ended. Started at 10000 with `now` at 11000, it is 10000 +
    // 3000 - 11000 = 2000, so the button is disabled and the block changes in 2050 ms. The extra
    // 50 ms put the next build past the guard's end; on the very edge it could find the button
    // still disabled.
    const guardMs = round.startedAt + END_GUARD_MS - now;
    const question: Question = [
      tr('Kết thúc vòng {0}?', [round.number]),
      tr('Điểm vòng được chốt. Quà đến sau đó không tính vào vòng nào cho tới khi bắt đầu hoặc tiếp tục vòng.'),
      tr('Kết thúc vòng'),
    ];
    // It may run out while the MC is being asked.
    const endOpen = async (id: string) => {
      // The snapshot captured when the button was built may be old by now, so the state is fetched
      // afresh after the question. If no round is open any more, nothing is sent.
      const latest = stage.snap();
      if (latest.session && latest.round?.endedAt === null) await live.endRound(id);
    };
    const end = button(stage, 'round-end', tr('■ Kết thúc vòng'), endOpen, { tone: 'danger', question });
    return {
      head: tr('Vòng {0}', [round.number]),
      info: mode === 'sticker' ? tr('RT đang chạy') : undefined,
      endsAt: round.endsAt,
      rows: [[guardMs > 0 ? { ...end, disabled: true, title: tr('Vòng vừa bắt đầu') } : end]],
      changesInMs: guardMs > 0 ? guardMs + 50 : undefined,
    };
  }

  const duration: EntryField = {
    field: 'round-duration',
    label: tr('Thời lượng vòng'),
    options: roundDurationOptions().map(([seconds, label]) => [String(seconds), label]),
    value: String(roundDuration.get()),
    // The choice goes to roundDuration and not to `stage.entered`, so it outlasts the clearing
    // that follows a successful operation.
    onChange: (seconds) => {
      roundDuration.set(Number(seconds));
      stage.redraw();
    },
  };
  // The duration is read at the press, not when the button is built. A rejected call skips
  // onRoundStarted, since the await throws first.
  const open = (operation: 'startRound' | 'continueRound') => async (id: string) => {
    await live[operation](id, roundDuration.get());
    stage.onRoundStarted();
  };
  // Without an earlier round the button offers number 1; after round 4 it offers 5.
  const row: RowItem[] = [
    duration,
    button(stage, 'round-start', tr('▶ Bắt đầu vòng {0}', [(round?.number ?? 0) + 1]), open('startRound'), {
      tone: 'primary',
    }),
  ];
  // Only a round played in free mode can be taken up again, even when the mode in view is another.
  // Without gifts outside a round, `question` is null and the round goes on without asking.
  if (round?.mode === 'free') {
    const question: Question | null = outside && [
      tr('Tiếp tục vòng {0}?', [round.number]),
      tr(
        '{0} quà · {1} điểm đến từ {2} sẽ được tính vào vòng {3}; đồng hồ chạy tiếp phần thời gian còn lại (hết giờ rồi thì theo thời lượng đang chọn).',
        [num(outside.records), num(outside.points), clock(outside.since), round.number],
      ),
      tr('Tiếp tục vòng'),
    ];
    row.push(
      button(stage, 'round-continue', tr('↺ Tiếp tục vòng {0}', [round.number]), open('continueRound'), { question }),
    );
  }
  return { head: round ? tr('Vòng {0} đã kết thúc', [round.number]) : tr('Chưa có vòng'), rows: [row], outside };
}

function duelControls(stage: Stage, snapshot: SessionSnapshot): ControlBlock {
  const { live } = stage;
  const { duel } = snapshot;
  // Before a match there are two ways in: get ready by the configured order, or send a pair
  // directly. Both lead to a snapshot with a duel in it.
  if (!duel) {
    const ready = button(stage, 'duel-ready', tr('⚔ Chuẩn bị Duel'), (id) => live.duel(id, 'ready'));
    const info = tr('Theo thứ tự ở trang Cấu hình, hoặc chọn cặp bên dưới');
    return { head: tr('Duel Dance'), info, rows: [[ready], duelPair(stage, snapshot)] };
  }
  const { bout, endsAt, revive, winner } = duel;
  const nameOf = (side: DancerTag | null) => side?.name ?? '—';
  const question: Question = [tr('Kết thúc Duel?'), tr('Kết quả các lượt vẫn được lưu.'), tr('Kết thúc')];
  const close = button(stage, 'duel-end', tr('Kết thúc Duel'), (id) => live.duel(id, 'end'), { question });
  // A bout and a revival both end through the general endRound, while the match itself ends
  // through the duel operation.
  const endRound = (action: string, label: string) =>
    button(stage, action, label, (id) => live.endRound(id), { tone: 'danger' });
  switch (duel.phase) {
    case 'ready': {
      const start = button(stage, 'duel-start', tr('▶ Bắt đầu lượt'), (id) => live.duel(id, 'start'), {
        tone: 'primary',
      });
      // A challenger means that the pair is complete. Without one, a queue above zero means people
      // are waiting but resting, and a queue of zero means that a pair must be picked by hand.
      const info = duel.challenger
        ? tr('{0} (thủ) ⚔ {1} (công)', [nameOf(duel.defender), nameOf(duel.challenger)])
        : duel.queue > 0
          ? tr('Những người còn chờ đang nghỉ. Chờ Dancer trở lại, hoặc chọn cặp để đấu tiếp.')
          : tr('Hết hàng chờ. Chọn cặp để đấu tiếp.');
      return { head: tr('Lượt {0}', [bout]), info, rows: [[start, close], duelPair(stage, snapshot)] };
    }
    case 'bout':
      return {
        head: tr('Lượt {0} đang đấu', [bout]),
        versus: duel,
        endsAt,
        rows: [[endRound('bout-end', tr('■ Kết thúc lượt')), close]],
      };
    case 'revive':
      return {
        head: tr('Hồi sinh lượt {0}', [bout]),
        versus: duel,
        standing: `${tr('Hồi sinh')} ${num(revive?.votes)}/${num(revive?.target)}`,
        endsAt,
        rows: [[endRound('revive-end', tr('■ Kết thúc hồi sinh')), close]],
      };
    case 'result': {
      const next = button(stage, 'duel-next', tr('Lượt tiếp →'), (id) => live.duel(id, 'next'), { tone: 'primary' });
      // A missing winner counts as a draw. Past this test `winner` can only be the name of a side,
      // so `duel[winner]` finds the dancer.
      const isDraw = winner === null || winner === 'draw';
      return {
        head: isDraw ? tr('Lượt {0}: hòa', [bout]) : tr('Lượt {0}: {1} thắng', [bout, nameOf(duel[winner])]),
        versus: duel,
        rows: duel.reviveAvailable ? [[next, close], reviveRow(stage, duel)] : [[next, close]],
      };
    }
    case 'done':
      return {
        head: tr('Duel kết thúc · {0} giữ sân', [nameOf(holderFirst(duel)[0])]),
        info: tr('Hết hàng chờ. Chọn cặp để đấu tiếp.'),
        rows: [[close], duelPair(stage, snapshot)],
      };
  }
}

/** A match that is over shows the sides of its last bout, whose challenger may hold the stage now. */
function holderFirst({ winner, defender, challenger }: DuelView): [DancerTag | null, DancerTag | null] {
  // With A defending, B challenging and B the winner, the answer is B, A: the winner comes first
  // as holder of the stage. A draw or no winner leaves the defender first.
  return winner === 'challenger' ? [challenger, defender] : [defender, challenger];
}

function duelPair(stage: Stage, { duel, config }: SessionSnapshot): RowItem[] {
  const present = stage.present();
  // The blank entry comes first so that `entry` falls back to it, and not to some dancer, when the
  // proposed one isn't present.
  const options: Options<string> = [['', tr('— Chọn Dancer —')], ...named(present)];
  // In a match the sides are proposed, holder first. Before one, the first two present dancers of
  // the configured order are: with A, B, C in order and B absent, A and C.
  const [first, second] = duel
    ? holderFirst(duel).map((side) => side?.id)
    : config.duel.order.filter((id) => present.some((dancer) => dancer.id === id));
  // A new bout or a changed pair makes a new step, so choices made for the former pair no longer
  // apply. Bout 2 with sides a and b gives "2,a,b"; before a match it is just ",,".
  const step = [duel?.bout, duel?.defender?.id, duel?.challenger?.id].join();
  const defender = entry(stage, 'duel-defender', step, tr('Thủ'), options, first);
  const challenger = entry(stage, 'duel-challenger', step, tr('Công'), options, second);
  // Taken from the values after the fallback, so what is sent is what the two lists show. A blank
  // on either side, or the same dancer twice, is refused at the press.
  const pair = { defender: defender.value, challenger: challenger.value };
  const pick = button(
    stage,
    'duel-pick',
    duel ? tr('Gán cặp PK') : tr('⚔ Vào Duel với cặp này'),
    (id) => stage.live.duel(id, 'pick', pair),
    {
      tone: duel ? undefined : 'primary',
      refusal:
        (!pair.defender || !pair.challenger || pair.defender === pair.challenger) &&
        'Chọn hai Dancer khác nhau: một bên thủ, một bên công.',
    },
  );
  return [tr('Cặp PK'), tr('Thủ'), defender, '⚔', tr('Công'), challenger, pick];
}

function reviveRow(stage: Stage, { bout, defender }: DuelView): RowItem[] {
  // Keyed by the bout, so a number typed for one bout doesn't turn up in the next.
  const typed = entry(stage, 'duel-revive-votes', String(bout), tr('Phiếu cần để hồi sinh'));
  // The refusal below is written as not above zero, which also catches NaN; every comparison with
  // NaN is false.
  const votes = wholeOf(typed.value);
  const revive = button(
    stage,
    'duel-revive',
    tr('Hồi sinh {0}', [defender?.name ?? '—']),
    (id) => stage.live.duel(id, 'revive', votes),
    {
      refusal: !(votes > 0) && 'Nhập số phiếu cần để hồi sinh.',
    },
  );
  return [typed, revive];
}

function soloControls(stage: Stage, solo: SoloView | null): ControlBlock {
  const { live } = stage;
  if (!solo) {
    const label = tr('Chọn Dancer biểu diễn');
    // The first option is blank and carries the label, so nobody is picked by default and the
    // start is refused until the MC chooses.
    const performer = entry(stage, 'solo-performer', '', label, [['', label], ...named(stage.present())]);
    const start = button(stage, 'solo-start', tr('▶ Bắt đầu Solo'), (id) => live.solo(id, 'start', performer.value), {
      tone: 'primary',
      refusal: !performer.value && 'Chọn Dancer biểu diễn Solo.',
    });
    return { head: tr('Solo Stage'), rows: [[performer, start]] };
  }
  const { name } = solo.performer;
  // Parts without a value, or with a target of 0, add nothing. A total of 250 with a next target
  // of 500 and no stage name or fever reads "250 điểm → 500".
  const standing = [
    tr('{0} điểm', [num(solo.total)]),
    solo.stageName ? ` · ${solo.stageName}` : '',
    solo.nextTarget ? ` → ${num(solo.nextTarget)}` : '',
    solo.fever ? ` · Fever ${num(solo.fever.score)}` : '',
  ].join('');
  // A list of one or none, so that it can be spread into a row without leaving a gap. It is used
  // while the base time runs and after it, not during fever.
  const fever = solo.feverAvailable
    ? [button(stage, 'solo-fever', tr('🔥 Kích hoạt Fever'), (id) => live.solo(id, 'fever'), { tone: 'primary' })]
    : [];
  const finish = button(stage, 'solo-finish', tr('■ Kết thúc Solo'), (id) => live.solo(id, 'finish'), {
    tone: 'danger',
  });
  // Finishing applies while a clock phase runs; closing is offered once the phase is `after` or
  // `done`.
  const close = button(stage, 'solo-close', tr('Đóng Solo'), (id) => live.solo(id, 'close'));
  switch (solo.phase) {
    case 'base':
      return { head: tr('Solo: {0}', [name]), standing, endsAt: solo.base.endsAt, rows: [[...fever, finish]] };
    case 'fever':
      return { head: tr('🔥 Fever Time: {0}', [name]), standing, endsAt: solo.fever?.endsAt, rows: [[finish]] };
    case 'after':
      return { head: tr('Hết giờ Solo: {0}', [name]), standing, rows: [[...fever, close]] };
    case 'done':
      return { head: tr('Solo kết thúc: {0}', [name]), standing, rows: [[close]] };
  }
}

function tudoControls(stage: Stage, { tudo, config: { tudo: settings } }: SessionSnapshot): ControlBlock {
  const { live } = stage;
  const startRow = (label: string): RowItem[] => {
    const present = stage.present();
    // Follows the configured order and drops those who aren't present, since flatMap flattens the
    // empty array away.
    const inOrder = settings.order.flatMap((id) => present.find((dancer) => dancer.id === id) ?? []);
    // The configured ones first, then everybody else present. The Set compares objects by
    // identity, which works because both lists hold the same objects. With order C, A and A, B, C
    // present, the list is C, A, B.
    const options = named([...new Set([...inOrder, ...present])]);
    // The count of turns is the step, so a choice holds for one turn only. There is no blank
    // entry: if the next dancer isn't present, the first in the list is preselected. With nobody
    // present the value is empty and the start is refused.
    const performer = entry(stage, 'tudo-performer', String(tudo?.turns), tr('Dancer'), options, tudo?.next?.id);
    const start = button(stage, 'tudo-start', label, (id) => live.tudo(id, 'start', performer.value), {
      tone: 'primary',
      refusal: !performer.value && 'Chọn Dancer lên sân.',
    });
    return [performer, start];
  };
  if (!tudo) {
    // A length of 0 means no limit; otherwise the seconds become milliseconds for mmss, 90 giving
    // 90000.
    const length = settings.turnSec ? mmss(settings.turnSec * 1000) : tr('không giới hạn');
    const info = settings.targetOn
      ? tr('Mỗi lượt {0} · mục tiêu {1}', [length, num(settings.target)])
      : tr('Mỗi lượt {0}', [length]);
    return { head: tr('Chế độ tự do'), info, rows: [startRow(tr('▶ Start turn'))] };
  }

  const question: Question = [
    tr('Đóng Chế độ tự do?'),
    tr('Bảng xếp hạng hiện tại khép lại, lượt sau bắt đầu bảng mới. Điểm các lượt vẫn có trong báo cáo.'),
    tr('Đóng'),
  ];
  const close = button(stage, 'tudo-close', tr('Đóng Chế độ tự do'), (id) => live.tudo(id, 'close'), { question });
  const { turn } = tudo;
  // Picks the text by whether the target was reached, and gives undefined when there is no turn or
  // no target, so the line is left out.
  const goal = (reached: string, missed: string) =>
    turn?.target ? tr(turn.reachedAt ? reached : missed, [num(turn.target)]) : undefined;
  // The turn stays in view after it has ended, so its presence alone doesn't tell that it is
  // running; the phase does. Below this branch it is shown as finished.
  if (turn && tudo.phase === 'turn') {
    const end = button(stage, 'tudo-end', tr('■ End turn'), (id) => live.tudo(id, 'end'), { tone: 'danger' });
    return {
      head: tr('Lượt {0}: {1} đang diễn', [turn.number, turn.performer.name]),
      standing: [tr('{0} điểm', [num(turn.total)]), goal('ĐẠT MỤC TIÊU {0}', 'mục tiêu {0}')]
        .filter(Boolean)
        .join(' · '),
      endsAt: turn.endsAt,
      rows: [[end, close]],
      board: tudo,
    };
  }
  return {
    head: turn
      ? tr('Lượt {0} xong: {1} · {2} điểm', [turn.number, turn.performer.name, num(turn.total)])
      : tr('Chế độ tự do'),
    info: goal('Đạt mục tiêu {0}', 'Chưa đạt mục tiêu {0}'),
    rows: [[...startRow(tr('▶ Lượt tiếp')), close]],
    board: tudo,
  };
}

function multipkControls(stage: Stage, pk: MultipkView | null, hasFog: boolean): ControlBlock {
  const { live } = stage;
  // Built without `button` because it changes a setting and sends no operation. What was entered
  // therefore stays, and it is offered before, during and after a PK.
  const fog: Control = {
    action: 'multipk-fog',
    label: hasFog ? tr('👁 Hiện điểm') : tr('🌫 Ẩn điểm'),
    run: () => stage.change({ multipk: { fog: !hasFog } }),
  };
  // The same button opens the first PK and each later one: after number 2 it offers 3.
  const label = pk ? tr('▶ PK lượt {0}', [pk.number + 1]) : tr('▶ Bắt đầu Multi-PK');
  const start = button(stage, 'multipk-start', label, (id) => live.multipk(id, 'start'), { tone: 'primary' });
  if (!pk) return { head: tr('Multi-PK'), rows: [[start, fog]] };

  const standing = pk.slots.map(({ name, votes }) => `${name} ${num(votes)}`).join(' · ');
  if (pk.phase === 'pk') {
    const end = button(stage, 'multipk-end', tr('■ Kết thúc lượt PK'), (id) => live.multipk(id, 'end'), {
      tone: 'danger',
    });
    return { head: tr('PK lượt {0} đang đấu', [pk.number]), standing, endsAt: pk.endsAt, rows: [[end, fog]] };
  }
  // Finds nothing when no slot bears the winner's id, and the headline then tells of a draw.
  const winner = pk.slots.find(({ id }) => id === pk.winnerId);
  const close = button(stage, 'multipk-close', tr('Đóng Multi-PK'), (id) => live.multipk(id, 'close'));
  return {
    head: winner ? tr('PK lượt {0}: {1} dẫn đầu', [pk.number, winner.name]) : tr('PK lượt {0}: hòa', [pk.number]),
    standing,
    rows: [[start, fog, close]],
  };
}

type Question = Parameters<Stage['confirm']>;

/** A button that sends one operation: unless there is a `refusal` to tell, and after its `question` when it has one. */
function button(
  stage: Stage,
  action: string,
  label: string,
  send: (roomId: string) => Promise<unknown>,
  { tone, question, refusal }: Pick<Control, 'tone'> & { question?: Question | null; refusal?: string | false } = {},
): Control {
  // A refusal comes first, so the MC isn't asked to confirm what can't be sent. The button stays
  // pressable in that case and tells the reason. Entered values are cleared only after success, so
  // a failed operation leaves them for another try; the redraw follows either way.
  const run = async () => {
    if (refusal) return stage.toast(refusal, true);
    if (question && !(await stage.confirm(...question))) return;
    if (await stage.run(send)) stage.entered.clear();
    stage.redraw();
  };
  return { action, label, tone, run };
}

/** A list shows what the MC chose for this step, else `proposed`, as long as it offers that; else its first entry. */
function entry(
  stage: Stage,
  field: string,
  step: string,
  label: string,
  options?: Options<string>,
  proposed?: string,
): EntryField {
  // A value entered for "duel-defender" at step "2,a,b" is found again only under both, which is
  // how old entries lapse without being removed.
  const key = `${field} ${step}`;
  // A blank that the MC chose herself is kept over the proposal, because only a missing entry
  // falls through.
  const wanted = stage.entered.get(key) ?? proposed ?? '';
  // A typed field passes its text on unchecked. A list never shows an id it doesn't offer: if a
  // chosen dancer leaves, the first entry takes over, or an empty string when the list is empty.
  const value = !options || options.some(([id]) => id === wanted) ? wanted : (options[0]?.[0] ?? '');
  const onChange = (chosen: string) => {
    stage.entered.set(key, chosen);
    stage.redraw();
  };
  return { field, label, options, value, onChange };
}

function named(dancers: readonly { id: string; name: string }[]): Options<string> {
  return dancers.map(({ id, name }) => [id, name]);
}
