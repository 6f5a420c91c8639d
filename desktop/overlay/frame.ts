import { byId } from '../../common/page/by-id.ts';
import { followLiveClock } from '../../common/page/live-clock.ts';
import { fitTexts } from './fitting.ts';
import { createHiding } from './hiding.ts';
import { BEAT_MS, restartNews, stepMotions } from './motion.ts';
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
  whenLaidOut(root, () => {
    fitTexts(root);
    view.fit?.();
    view.drawn?.();
    restartNews();
  });

  let nextTick: ReturnType<typeof setTimeout> | undefined;
  // Each drawing is a tick too: one more between two states would cost a frame of its own.
  const tick = () => {
    clearTimeout(nextTick);
    nextTick = setTimeout(tick, stepMotions() ? TICK_MS : BEAT_MS);
    tickAll();
  };
  const draw = () => {
    try {
      setChildren(root, view.draw(last));
      tick();
    } catch (error) {
      // The page keeps what it shows, and goes on with the next state.
      console.error(error);
    }
  };
  return (state) => {
    last = state;
    followLiveClock(state);
    hide(state.hide);
    draw();
    askForMissingGifts();
  };
}

/**
 * Runs `measure` between the layout and the paint of each frame in which the content or the size of the source is
 * another. Sizes cost nothing then; asked for at any other time, they have the browser style all that moves once more.
 */
function whenLaidOut(root: HTMLElement, measure: () => void): void {
  const sizes = new ResizeObserver(() => {
    measure();
    changes.takeRecords();
  });
  const changes = new MutationObserver(() => {
    // An element that is observed anew is reported with the next frame, whatever its size was.
    sizes.disconnect();
    sizes.observe(document.documentElement);
  });
  changes.observe(root, { subtree: true, childList: true, characterData: true, attributes: true });
}
