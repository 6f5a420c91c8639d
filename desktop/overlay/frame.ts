import { byId } from '../../common/page/by-id.ts';
import { fitTexts } from './fitting.ts';
import { createHiding } from './hiding.ts';
import type { Options } from './options.ts';
import { tickAll } from './ticking.ts';
import type { ViewKind, WidgetState } from './view.ts';

const TICK_MS = 250;

/** Runs a view on this page, and answers how to draw a state with it. */
export function startView({ create, hidesAs }: ViewKind, options: Options): (state: WidgetState) => void {
  const root = byId('root');
  const hide = createHiding(hidesAs);
  const view = create({
    root,
    options,
    show(...nodes) {
      // New elements begin their lasting motions anew: this sets them to where the old ones were.
      root.style.setProperty('--phase', `${-Math.round(performance.now())}ms`);
      root.replaceChildren(...nodes);
    },
  });
  const tick = () => {
    tickAll();
    view.fit?.();
  };
  setInterval(tick, TICK_MS);
  addEventListener('resize', () => {
    fitTexts(root);
    view.fit?.();
  });
  return (state) => {
    hide(state.hide);
    try {
      view.draw(state);
    } catch (error) {
      console.error(error);
    }
    fitTexts(root);
    tick();
  };
}
