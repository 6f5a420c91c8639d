import { quietly } from '../../../common/quietly.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { setName } from '../kit/elements.ts';

type RailMode = 'wide' | 'narrow';

const RAIL_KEY = 'rail-mode';
/** Without a choice of the MC's, a window narrower than this leaves its width to the boards. */
const RAIL_AUTO_WIDTH = 1180;

function railMode(saved: string | null, width: number): RailMode {
  if (saved === 'wide' || saved === 'narrow') return saved;
  return width < RAIL_AUTO_WIDTH ? 'narrow' : 'wide';
}

export interface RailOptions {
  toggle: HTMLElement;
  /** Carries the mode as `data-rail`. */
  root?: HTMLElement;
  storage?: Storage;
  view?: Pick<Window, 'innerWidth' | 'addEventListener'>;
}

/** The column of sections: as wide as the MC chose on this PC, else as the window allows. */
export function createRail({
  toggle,
  root = document.documentElement,
  storage = localStorage,
  view = window,
}: RailOptions): { apply(): RailMode; set(mode: RailMode): RailMode; mode(): RailMode } {
  const mode = () => (root.dataset.rail === 'narrow' ? 'narrow' : 'wide');

  function apply(): RailMode {
    root.dataset.rail = railMode(
      quietly(() => storage.getItem(RAIL_KEY)),
      view.innerWidth,
    );
    const isWide = mode() === 'wide';
    setName(toggle, tr(isWide ? 'Thu gọn' : 'Mở rộng thanh công cụ'));
    toggle.ariaExpanded = String(isWide);
    return mode();
  }
  function set(chosen: RailMode): RailMode {
    quietly(() => storage.setItem(RAIL_KEY, chosen));
    return apply();
  }

  toggle.addEventListener('click', () => set(mode() === 'narrow' ? 'wide' : 'narrow'));
  view.addEventListener('resize', apply);
  return { apply, set, mode };
}
