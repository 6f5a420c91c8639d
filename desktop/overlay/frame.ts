import { byId } from '../../common/page/by-id.ts';
import { fitTexts } from './fitting.ts';
import { createHiding } from './hiding.ts';
import { Motion } from './motion.ts';
import type { Options } from './options.ts';
import { setChildren } from './parts.ts';
import { askForMissingGifts } from './pictures.ts';
import { tickAll } from './ticking.ts';
import type { ViewKind, WidgetState } from './view.ts';

const TICK_MS = 250;
/** Pictures that come together are drawn together. */
const REDRAW_MS = 30;

/** Runs a view on this page, and answers how to show a state with it. */
export function startView({ create, hidesAs }: ViewKind, options: Options): (state: WidgetState) => void {
  const root = byId('root');
  const hide = createHiding(hidesAs);
  let last: WidgetState = {};
  let isRedrawDue = false;
  const view = create(options, () => {
    if (isRedrawDue) return;
    isRedrawDue = true;
    setTimeout(() => {
      isRedrawDue = false;
      draw();
    }, REDRAW_MS);
  });
  const follow = () => {
    tickAll();
    fitTexts(root);
    view.fit?.();
  };
  setInterval(follow, TICK_MS);
  addEventListener('resize', follow);
  const draw = () => {
    try {
      setChildren(root, view.draw(last));
      follow();
      void root.offsetWidth;
      // From here on the browser has styled the drawing, and what is set in motion costs no second pass.
      view.drawn?.();
    } catch (error) {
      // The page keeps what it shows, and goes on with the next state.
      console.error(error);
    }
    Motion.startAll();
  };
  return (state) => {
    last = state;
    hide(state.hide);
    draw();
    askForMissingGifts();
  };
}
