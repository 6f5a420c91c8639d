import type { LiveSnapshot } from '../../../common/live/live.ts';
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area } from '../desk.ts';
import { el, icon } from '../kit/elements.ts';
import { createWatch } from '../kit/watch.ts';
import { modeOf } from '../panel/stored-choices.ts';

const DOTS = {
  connected: { text: 'Đang thu quà của phòng này', waits: false },
  connecting: { text: 'Đang kết nối tới TikTok', waits: true },
  retrying: { text: 'Đang kết nối tới TikTok', waits: true },
  idle: undefined,
  error: undefined,
};

/** What the rail tells of the open room's live: whether it is captured, and the gifts that need the MC. */
export function createLiveMarks(roomId: () => string): Area {
  const dot = byId('live-dot');
  const waiting = byId('live-waiting');
  const outside = byId('live-outside');
  const isOther = createWatch();

  return {
    showLive,
    leave: () => showLive(undefined),
  };

  function showLive(snapshot: LiveSnapshot | undefined): void {
    const state = snapshot && snapshot.status.roomId === roomId() ? snapshot.status.state : 'idle';
    const session = snapshot?.session ? snapshot : undefined;
    const pending = session?.received.pendingRecords ?? 0;
    const missed = countsRounds() ? session?.outsideRound : undefined;
    if (!isOther(state, pending, missed?.records, missed?.points)) return;

    const shown = DOTS[state];
    dot.hidden = !shown;
    dot.classList.toggle('waits', shown?.waits ?? false);
    dot.title = shown ? tr(shown.text) : '';

    waiting.hidden = pending === 0;
    waiting.title = tr('{0} quà chờ MC gán cho Dancer', [pending]);
    waiting.replaceChildren(String(pending), word('chờ gán'));

    outside.hidden = !missed;
    outside.title = tr('{0} quà · {1} điểm đến khi không có vòng nào chạy, chưa tính vào vòng nào', [
      missed?.records,
      missed?.points,
    ]);
    outside.replaceChildren(icon('warn'), ...(pending === 0 ? [word('ngoài vòng')] : []));
  }

  /** The other ways of playing need no round to count a gift. */
  function countsRounds(): boolean {
    const mode = modeOf(roomId()).get();
    return mode === 'sticker' || mode === 'free';
  }
}

/** Shown only where the rail is wide. */
function word(text: string): HTMLElement {
  return el('span', '', `\u00a0${tr(text)}`);
}
