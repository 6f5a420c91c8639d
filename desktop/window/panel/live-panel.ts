import { tr } from '../../../common/i18n.ts';
import type { LiveEvent, LiveSnapshot } from '../../../common/live.ts';
import { empty } from '../kit/elements.ts';

export const AUTOPLAY_KEY = 'live-autoplay';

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
  host.replaceChildren(empty(tr('Trang này chưa có trong phiên bản này.')));

  async function refresh(): Promise<void> {
    isStale = true;
    if (isLoading) return;
    isLoading = true;
    while (isStale) {
      isStale = false;
      // A failure keeps what is known; the next event asks again.
      await load().then(onSnapshot, () => {});
    }
    isLoading = false;
  }

  return {
    refresh,
    refreshIfVisible: async () => {},
    handleEvent: ({ kind }) => {
      if (kind !== 'warning' && kind !== 'test') void refresh();
    },
    autoplay: () => localStorage.getItem(AUTOPLAY_KEY) !== '0',
    show: (name) => {
      page = name;
    },
    current: () => page,
  };
}
