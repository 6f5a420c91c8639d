import type { DancerTag, DuelView } from '../../../common/live/overlay-state.ts';
import { el, format, picture, setColor } from '../elements.ts';
import { Motion } from '../motion.ts';
import { Parts, setChildren, whenChanged } from '../parts.ts';
import { countdown } from '../ticking.ts';
import type { ViewKind } from '../view.ts';
import { testBadge } from './round-header.ts';
import { VoteBar } from './vote-bar.ts';

/** The Duel stage: the defender, the challenger, and the votes between them. */
export const duel: ViewKind = {
  create() {
    const drawHeader = whenChanged(header);
    const drawDefender = whenChanged(side);
    const drawChallenger = whenChanged(side);
    const drawRevive = whenChanged(reviveMeter);
    const versus = el('b', 'vs', 'VS');
    const stage = el('div', 'stage');
    const victory = new Motion(stage, 'wins', 2000);
    let lastResult: string | null = null;
    const bars = new Parts(() => new VoteBar());
    let bar: VoteBar | undefined;
    return {
      draw({ duel, simulated }) {
        if (!duel?.defender) return [];
        const { phase, bout, streak, defender, challenger, votes, winner, endsAt, revive } = duel;
        const decided = phase === 'result' || phase === 'done' ? winner : null;
        setChildren(stage, [
          drawDefender({ role: 'defender', dancer: defender, streak, decided }),
          versus,
          drawChallenger({ role: 'challenger', dancer: challenger, streak: 0, decided }),
        ]);
        const result = `${bout} ${winner}`;
        if (winner && lastResult !== null && lastResult !== result) victory.start();
        lastResult = result;

        const boutKey = [bout, defender.id, challenger?.id].join();
        bar = phase === 'ready' ? undefined : bars.show([[boutKey, votes]]).get(boutKey);
        return [
          drawHeader({ phase, bout, endsAt, winner, simulated: Boolean(simulated) }),
          stage,
          ...(bar ? [bar.element] : []),
          ...(revive ? [drawRevive(revive)] : []),
        ];
      },
      drawn: () => bar?.drawn(),
    };
  },
};

type Head = Pick<DuelView, 'phase' | 'bout' | 'endsAt' | 'winner'> & { simulated: boolean };

function header({ phase, bout, endsAt, winner, simulated }: Head): HTMLElement {
  const head = el('div', 'header center', ...(simulated ? [testBadge()] : []), el('span', 'round', `LƯỢT ${bout}`));
  if (phase !== 'bout') {
    const result = winner === 'draw' ? 'HÒA' : 'KẾT QUẢ';
    const text = { ready: 'CHUẨN BỊ', result, revive: 'HỒI SINH', done: 'KẾT THÚC' }[phase];
    head.append(el('span', 'clock ended', text));
  } else if (endsAt !== null) {
    head.append(countdown(el('span', 'clock'), endsAt));
  }
  return head;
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
  if (!dancer) return card;
  setColor(card, dancer.color);
  const tags = el('span', 'tags', el('span', '', role === 'defender' ? 'THỦ' : 'CÔNG'));
  if (streak > 0) tags.append(el('span', '', `🔥${streak}`));
  card.append(face(dancer), el('span', 'name', dancer.name), tags);
  if (decided === role) {
    card.classList.add('won');
    card.append(el('b', 'won-label', 'THẮNG'));
  } else if (decided && decided !== 'draw') {
    card.classList.add('lost');
  }
  return card;
}

/** Her own gift, or the first letter of her name on her colour. */
function face({ icon, name }: DancerTag): HTMLElement {
  return icon ? picture('face', icon) : el('span', 'face', Array.from(name)[0] ?? '');
}

function reviveMeter({ votes, target, success }: NonNullable<DuelView['revive']>): HTMLElement {
  const title = success === undefined ? 'HỒI SINH' : success ? 'HỒI SINH THÀNH CÔNG' : 'HỒI SINH THẤT BẠI';
  const fill = el('i');
  fill.style.width = `${Math.min(100, Math.round((votes / target) * 100))}%`;
  return el('div', 'revive', `${title} · ${format(votes)} / ${format(target)}`, el('div', 'x-bar', fill));
}
