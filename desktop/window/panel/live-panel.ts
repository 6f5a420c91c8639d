import { tr } from '../../../common/i18n.ts';
import type { LiveEvent } from '../../../common/live.ts';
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

/** Holds the place of the live pages, which this version doesn't have yet. */
export function createLivePanel({ host }: { host: HTMLElement }): LivePanel {
  let page = 'operations';
  host.replaceChildren(empty(tr('Trang này chưa có trong phiên bản này.')));
  return {
    refresh: async () => {},
    refreshIfVisible: async () => {},
    handleEvent: () => {},
    autoplay: () => localStorage.getItem(AUTOPLAY_KEY) !== '0',
    show: (name) => {
      page = name;
    },
    current: () => page,
  };
}
