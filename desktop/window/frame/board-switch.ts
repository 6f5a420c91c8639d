import { byId } from '../../../common/page/by-id.ts';
import type { Area } from '../desk.ts';
import { setChosen } from '../kit/controls.ts';

type BoardMode = 'dancers' | 'legacy';

const BOARD_KEY = 'board-mode';

/** Chooses between the Dancers' board and the board of pads. */
export function createBoardSwitch({
  storage,
  showPads,
}: {
  storage: Storage;
  showPads: () => void;
}): Area & { chooseBoard(mode: BoardMode): void } {
  const boards = {
    dancers: { button: byId('dancer-mode'), board: byId('dancer-board') },
    legacy: { button: byId('legacy-mode'), board: byId('pad-board') },
  };
  let shown: BoardMode = (storage.getItem(BOARD_KEY) ?? 'dancers') === 'dancers' ? 'dancers' : 'legacy';

  function chooseBoard(mode: BoardMode): void {
    shown = mode;
    storage.setItem(BOARD_KEY, mode);
    showPads();
    draw();
  }
  function draw(): void {
    for (const [mode, { button, board }] of Object.entries(boards)) {
      setChosen(button, mode === shown);
      board.hidden = mode !== shown;
    }
  }

  boards.dancers.button.addEventListener('click', () => chooseBoard('dancers'));
  boards.legacy.button.addEventListener('click', () => chooseBoard('legacy'));
  return { chooseBoard, draw };
}
