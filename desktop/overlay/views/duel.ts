import type { DancerTag, DuelView } from '../../../common/overlay-state.ts';
import { el, format, inColor, picture } from '../elements.ts';
import { Change } from '../motion.ts';
import { countdown } from '../ticking.ts';
import type { ViewKind } from '../view.ts';
import { testBadge } from './round-header.ts';
import { VoteBar } from './vote-bar.ts';

/** The Duel stage: the defender, the challenger, and the votes between them. */
export const duel: ViewKind = {
  create({ show }) {
    const voteBar = new VoteBar();
    const victory = new Change('wins', 2000);
    return {
      draw({ duel, simulated }) {
        if (!duel?.defender) {
          show();
          return;
        }
        const { phase, bout, winner, revive } = duel;
        const header = el('div', 'header center', el('span', 'round', `LƯỢT ${bout}`), ...phaseClock(duel));
        if (simulated) header.prepend(testBadge());
        const stage = el('div', 'stage', side(duel, 'defender'), el('b', 'vs', 'VS'), side(duel, 'challenger'));
        victory.mark(stage, winner ? `${bout} ${winner}` : '');
        const rest = revive ? [reviveMeter(revive)] : [];
        if (phase === 'ready') show(header, stage, ...rest);
        else voteBar.replace(duel, (bar) => show(header, stage, bar, ...rest));
      },
    };
  },
};

function phaseClock({ phase, endsAt, winner }: DuelView): HTMLElement[] {
  if (phase === 'bout') return endsAt === null ? [] : [countdown(el('span', 'clock'), endsAt)];
  const result = winner === 'draw' ? 'HÒA' : 'KẾT QUẢ';
  const text = {
    ready: 'CHUẨN BỊ',
    result,
    revive: 'HỒI SINH',
    done: 'KẾT THÚC',
  }[phase];
  return [el('span', 'clock ended', text)];
}

function side(duel: DuelView, role: 'defender' | 'challenger'): HTMLElement {
  const { phase, streak, winner } = duel;
  const dancer = duel[role];
  const card = el('div', `duel-side ${role}`);
  if (!dancer) return card;
  const tags = el('span', 'tags', el('span', '', role === 'defender' ? 'THỦ' : 'CÔNG'));
  if (role === 'defender' && streak > 0) tags.append(el('span', '', `🔥${streak}`));
  card.append(face(dancer), el('span', 'name', dancer.name), tags);

  const isOver = phase === 'result' || phase === 'done';
  if (isOver && winner === role) {
    card.classList.add('won');
    card.append(el('b', 'won-label', 'THẮNG'));
  } else if (isOver && winner && winner !== 'draw') {
    card.classList.add('lost');
  }
  return inColor(card, dancer.color);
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
