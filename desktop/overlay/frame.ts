import { byId } from '../../common/page/by-id.ts';
import { fitTexts } from './fitting.ts';
import { createHiding } from './hiding.ts';
import { Motion } from './motion.ts';
import type { Options } from './options.ts';
import { setChildren } from './parts.ts';
import { tickAll } from './ticking.ts';
import type { ViewKind, WidgetState } from './view.ts';

const TICK_MS = 250;

/** Runs a view on this page, and answers how to show a state with it. */
export function startView({ create, hidesAs }: ViewKind, options: Options): (state: WidgetState) => void {
  const root = byId('root');
  const hide = createHiding(hidesAs);
  const view = create(options);
  const follow = () => {
    tickAll();
    fitTexts(root);
    view.fit?.();
  };
  setInterval(follow, TICK_MS);
  addEventListener('resize', follow);
  return (state) => {
    hide(state.hide);
    try {
      setChildren(root, view.draw(state));
      follow();
      // From here on the browser has styled the drawing, and what is set in motion costs no second pass.
      view.drawn?.();
    } catch (error) {
      // The page keeps what it shows, and goes on with the next state.
      console.error(error);
    }
    Motion.startAll();
  };
}
