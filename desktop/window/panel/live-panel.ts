import type { LiveEvent, LiveSnapshot } from '../../../common/live/live.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { empty } from '../kit/elements.ts';

export const AUTOPLAY_KEY = 'live-autoplay';

/** How long changes gather before the room is loaded again, by whether the live pages are in view. */
const LATER_MS = {
  status: { inView: 100, hidden: 600 },
  changed: { inView: 250, hidden: 2000 },
};

export interface LivePanel {
  /** Loads what the live side knows of the open room and shows it. `silent`: a failure is told only while it shows. */
  refresh(silent: boolean): Promise<void>;
  refreshIfVisible(): Promise<void>;
  handleEvent(event: LiveEvent): void;
  /** Whether gifts play music by themselves. */
  autoplay(): boolean;
  /** Brings up a live page, such as `operations` or `mode:duel`. */
  show(page: string): void;
  current(): string;
}

/** Holds the place of the live pages, which this version doesn't have yet; what they know of the room it tells already. */
export function createLivePanel({
  host,
  load,
  onSnapshot,
}: {
  host: HTMLElement;
  /** What the live side knows of the open room; undefined while none is open. */
  load: () => Promise<LiveSnapshot | undefined>;
  onSnapshot: (snapshot: LiveSnapshot | undefined) => void;
}): LivePanel {
  let page = 'operations';
  let isLoading = false;
  /** Something has changed since the last load began. */
  let isStale = false;
  let planned: { at: number; timer: ReturnType<typeof setTimeout> } | null = null;
  host.replaceChildren(empty(tr('Trang này chưa có trong phiên bản này.')));

  async function refresh(): Promise<void> {
    isStale = true;
    if (isLoading) return;
    isLoading = true;
    while (isStale) {
      isStale = false;
      // A failure keeps what is known; the next event asks again.
      await load()
        .then(onSnapshot)
        .catch(() => {});
    }
    isLoading = false;
  }

  /** An earlier plan is never put off: gifts that keep coming would keep the room from being shown. */
  function refreshIn(delayMs: number): void {
    const at = performance.now() + delayMs;
    if (planned && planned.at <= at) return;
    clearTimeout(planned?.timer);
    const timer = setTimeout(() => {
      planned = null;
      void refresh();
    }, delayMs);
    planned = { at, timer };
  }

  return {
    refresh,
    refreshIfVisible: async () => {},
    handleEvent: ({ kind }) => {
      if (kind === 'warning' || kind === 'test') return;
      const delays = kind === 'status' ? LATER_MS.status : LATER_MS.changed;
      refreshIn(host.hidden ? delays.hidden : delays.inView);
    },
    autoplay: () => localStorage.getItem(AUTOPLAY_KEY) !== '0',
    show: (name) => {
      page = name;
    },
    current: () => page,
  };
}
