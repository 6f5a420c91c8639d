/*
 * Makes the buttons for managing and adding records once, and lets the board update them through
 * `draw`. The same elements stay in use, so `draw` only changes their text, titles and state.
 */
import { DANCER_LIMITS } from '../../../common/room/dancers.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { btn, setText } from '../kit/elements.ts';

/** The buttons at the end of the board's first row. */
export function createBoardTools({ onManage, onAdd }: { onManage(): void; onAdd(kind: 'dancer' | 'board'): void }): {
  buttons: HTMLElement[];
  /** `count`: the room's records; `shown`: how many of them are on the board. */
  draw(count: number, shown: number): void;
} {
  // Starts without text, since its label carries a number that `draw` fills in.
  const hidden = tool('', 'show-hidden-dancers', onManage);
  const manage = tool(tr('Quản lý'), 'manage-dancers', onManage);
  const addDancer = tool(tr('+ Dancer'), 'add-dancer', () => onAdd('dancer'));
  const addBoard = tool(tr('+ Bảng nhạc'), 'add-board', () => onAdd('board'));
  hidden.classList.add('quiet');
  hidden.title = tr('Mở Quản lý để hiện lại Dancer hoặc bảng nhạc');
  manage.classList.add('quiet');

  return {
    buttons: [hidden, manage, addDancer, addBoard],
    draw: (count, shown) => {
      // Dancers and shared boards count towards one limit, and so do hidden records, because
      // `count` covers the whole room.
      const isFull = count >= DANCER_LIMITS.dancers;
      hidden.hidden = shown === count;
      // With 4 records of which 3 are shown, this reads 1; with all 4 shown, the button is hidden.
      setText(hidden, tr('Đang ẩn ({0})', [count - shown]));
      addDancer.disabled = isFull;
      addBoard.disabled = isFull;
      addDancer.title = tr(isFull ? 'Tối đa 24 dancer trong một phòng' : 'Thêm dancer');
      addBoard.title = tr(isFull ? 'Tối đa 24 dancer trong một phòng' : 'Bảng nhạc chung, nhạc nhóm hoặc nhạc nháp');
    },
  };
}

function tool(text: string, action: string, run: () => void): HTMLButtonElement {
  const button = btn(text, '', run);
  button.dataset.action = action;
  return button;
}
