/*
 * Draws a duel as a header, a stage with two dancer cards around the word VS and, when the state
 * calls for them, a vote bar and a revive meter. `draw` turns the latest state into the list of
 * elements to show, which is empty without a defender. The stage and the bar live in the closure
 * of `create`, so they last from one draw to the next, and `drawn` passes the follow-up step on to
 * the bar held there.
 */
import type { DancerTag, DuelView } from '../../../common/live/format-views.ts';
import { el, format, setColor } from '../elements.ts';
import { News } from '../motion.ts';
import { Parts, setChildren, whenChanged } from '../parts.ts';
import type { ViewKind } from '../view.ts';
import { Bar } from './bar.ts';
import { giftFace } from './faces.ts';
import { type GameHead, gameHeader } from './round-header.ts';
import { VoteBar } from './vote-bar.ts';

/** The Duel stage: the defender, the challenger, and the votes between them. */
export const duel: ViewKind = {
  create() {
    const drawHeader = whenChanged(gameHeader);
    const drawDefender = whenChanged(side);
    const drawChallenger = whenChanged(side);
    const drawRevive = whenChanged(reviveMeter);
    const versus = el('b', 'vs', 'VS');
    const stage = el('div', 'stage');
    const victory = new News(stage, 'wins', 2000);
    const bars = new Parts(() => new VoteBar());
    let bar: VoteBar | undefined;
    return {
      draw({ duel, simulated }) {
        if (!duel?.defender) return [];
        const { phase, bout, streak, defender, challenger, votes, winner, revive } = duel;
        // The cards learn of a winner in these two phases only. In the others they get null and
        // carry neither the won nor the lost mark.
        const decided = phase === 'result' || phase === 'done' ? winner : null;
        // At the end the stage is held by whoever has won the last bout.
        const holder = phase === 'done' && winner === 'challenger' ? 'challenger' : 'defender';
        // With phase `done`, winner `challenger` and a streak of 3, the challenger's card gets 3
        // and the defender's 0. A streak of 0 draws no flame.
        const streakOf = (role: Side['role']) => (role === holder ? streak : 0);
        setChildren(stage, [
          drawDefender({ role: 'defender', dancer: defender, streak: streakOf('defender'), decided }),
          versus,
          drawChallenger({ role: 'challenger', dancer: challenger, streak: streakOf('challenger'), decided }),
        ]);
        // The bout number makes a second win in a row a new value: `3 defender`, then `4
        // defender`.
        victory.follow(winner && `${bout} ${winner}`);

        // Bout 3 of defender `a` without a challenger gives `3,a,`. Another bout or another dancer
        // changes the key, so votes of a former pairing are not carried on under it.
        const boutKey = [bout, defender.id, challenger?.id].join();
        bar = phase === 'ready' ? undefined : bars.show([[boutKey, votes]]).get(boutKey);
        return [
          drawHeader({ ...headOf(duel), simulated: Boolean(simulated) }),
          stage,
          ...(bar ? [bar.element] : []),
          ...(revive ? [drawRevive(revive)] : []),
        ];
      },
      drawn: () => bar?.drawn(),
    };
  },
};

function headOf({ phase, bout, endsAt, winner }: DuelView): Omit<GameHead, 'simulated'> {
  const result = winner === 'draw' ? 'HÒA' : 'KẾT QUẢ';
  // A running bout has an empty status, since only that phase hands on `endsAt`.
  const status = { ready: 'CHUẨN BỊ', bout: '', result, revive: 'HỒI SINH', done: 'KẾT THÚC' }[phase];
  return { title: `LƯỢT ${bout}`, endsAt: phase === 'bout' ? endsAt : null, status };
}

interface Side {
  role: 'defender' | 'challenger';
  dancer: DancerTag | null;
  /** Bouts won in a row. */
  streak: number;
  decided: DuelView['winner'];
}

function side({ role, dancer, streak, decided }: Side): HTMLElement {
  const card = el('div', `duel-side ${role}`);
  if (!dancer) {
    // All who are left in the line-up are on break.
    card.append(giftFace({ icon: null, name: '?' }), el('span', 'name', 'Đang chờ…'));
    return card;
  }
  setColor(card, dancer.color);
  const tags = el('span', 'tags', el('span', '', role === 'defender' ? 'THỦ' : 'CÔNG'));
  if (streak > 0) tags.append(el('span', '', `🔥${streak}`));
  card.append(giftFace(dancer), el('span', 'name', dancer.name), tags);
  if (decided === role) {
    card.classList.add('won');
    card.append(el('b', 'won-label', 'THẮNG'));
  } else if (decided && decided !== 'draw') {
    card.classList.add('lost');
  }
  return card;
}

function reviveMeter({ votes, target, success }: NonNullable<DuelView['revive']>): HTMLElement {
  const title = success === undefined ? 'HỒI SINH' : success ? 'HỒI SINH THÀNH CÔNG' : 'HỒI SINH THẤT BẠI';
  const bar = new Bar();
  // 30 of 120 votes fill a quarter. `Bar` caps a surplus at full and turns the NaN of 0 / 0 into
  // an empty track.
  bar.show(votes / target);
  return el('div', 'revive', `${title} · ${format(votes)} / ${format(target)}`, bar.element);
}
