import { render } from 'preact';
import { useErrorBoundary } from 'preact/hooks';
import type { ConnectionSummary, ShownRoom, StudioLive } from '../../../common/bridge.ts';
import { Chain } from '../../../common/chain.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { LiveEvent } from '../../../common/live/live.ts';
import { hasLiveEnded } from '../../../common/live/live-end.ts';
import { errorText, tr } from '../../../common/texts/i18n.ts';
import { Button } from '../kit/control-views.tsx';
import { confirmDialog } from '../kit/dialog.ts';
import { type OpenDialog, openDialog } from '../kit/dialog-view.tsx';
import type { Act, Toast } from '../kit/notices.ts';
import { Empty, Icon } from '../kit/views.tsx';
import { isGiftPad } from '../model/gift-board-model.ts';
import { pageTimers } from '../playback/heard-time.ts';
import { type LivePage, type LivePageContext, roomFacts } from './context.ts';
import { Drafts } from './drafts/drafts.ts';
import { type LiveChange, LiveFeed, type Snapshot } from './live-feed.ts';
import { PAGES } from './pages.ts';
import { Faults } from './parts/faults.tsx';

/** What scrolls in a page of cards. */
const SCROLLED = '.page-cards';

export interface LivePanelOptions {
  /** The pages are in view while it isn't hidden. */
  host: HTMLElement;
  live: StudioLive;
  /** The open room, unless it is locked. */
  getRoom(): ShownRoom | undefined;
  /** Whether the library has a room of this id, open or not. */
  hasRoom(id: string): boolean;
  toast: Toast;
  act: Act;
  playPad(id: string): Promise<unknown>;
  getConfig(): Promise<ConnectionSummary>;
  /** Brings up a live page, with its tab, or the Dancers' board (`dancers`). */
  navigate(page: string): void;
  /** Undefined while no room is open. */
  onSnapshot(snapshot: Snapshot | undefined): void;
}

export interface LivePanel {
  /** Loads what the live side knows of the open room and shows it. `silent`: a failure is told only while it shows. */
  refresh(silent: boolean): Promise<void>;
  refreshIfVisible(): Promise<void>;
  handleEvent(event: LiveEvent): void;
  /** Brings up a live page, such as `operations` or `mode:duel`. */
  show(page: string): void;
  /** The host has been shown or hidden. */
  redraw(): void;
  /** The open room is being left or locked: what waits to be saved is on its way from now on. */
  leave(): void;
  /** The MC closes the window: asks her about gifts and changes that would be lost, and answers whether to go on. */
  mayClose(): Promise<boolean>;
  /** Ends when the pages' changes have reached the live side. */
  flush(): Promise<void>;
  /** For whoever chooses gifts outside the live pages; null while no room is open. */
  giftContext(): Promise<LivePageContext | null>;
}

/** The live section of the window: draws the page in view, and no other, from the open room's snapshot. */
export function createLivePanel(options: LivePanelOptions): LivePanel {
  const { host, live, getRoom, toast, act } = options;
  const pages = new Map<string, LivePage>();
  const allDrafts: Drafts[] = [];
  const dialogs = new Set<Pick<OpenDialog<unknown>, 'redraw' | 'close'>>();
  const changes = new Chain();
  let leaving: Promise<unknown> | undefined;
  let current = 'operations';
  let lastRoomId: string | undefined;
  let isDrawPlanned = false;
  /** How far each room's pages are scrolled: a page that is returned to is made anew. */
  const places = new Map<string, number>();
  let drawn = '';

  const feed = new LiveFeed({ live, getRoom, toast, timers: pageTimers, isVisible: () => !host.hidden, onChange });

  const ctx: LivePageContext = {
    ...roomFacts(() => feed.shown),
    live,
    toast,
    act,
    redraw,
    refresh: () => feed.refresh(),
    show: options.navigate,
    getConfig: options.getConfig,
    hasRoom: options.hasRoom,
    playPad: (id) => act(() => options.playPad(id)),
    giftPads: () =>
      ctx
        .getRoom()
        .pads.filter((pad) => isGiftPad(pad) && pad.assetId)
        .sort((a, b) => a.slot - b.slot)
        .map(({ id, label }) => ({ id, label })),
    async run(job, notice) {
      const isDone = await act(async () => {
        const result = await job(ctx.getRoomId());
        if (notice) toast(typeof notice === 'string' ? notice : notice(result));
        await feed.refresh();
        return true;
      });
      redraw();
      return isDone ?? false;
    },
    change: (patch, notice) => ctx.run((roomId) => setRoom(roomId, patch), notice),
    async dialog(content) {
      if (!feed.shown) return null;
      const dialog = openDialog(content);
      dialogs.add(dialog);
      return dialog.answer.finally(() => dialogs.delete(dialog));
    },
    drafts(draftsOptions) {
      const focused = () => document.activeElement;
      const drafts = new Drafts({ feed, setRoom, toast, redraw, focused, timers: pageTimers }, draftsOptions);
      allDrafts.push(drafts);
      return drafts;
    },
  };

  function setRoom(roomId: string, change: LiveChange): Promise<unknown> {
    return changes.run(async () => {
      if (typeof change !== 'function') return live.setRoom(roomId, change);
      // The snapshot on screen may be older than the change before this one.
      const snapshot = await live.snapshot(roomId);
      return live.setRoom(roomId, change(snapshot.config, snapshot));
    });
  }

  function sendDrafts(): Promise<unknown> {
    return Promise.all(allDrafts.map((drafts) => drafts.leave()));
  }

  function onChange(isFetched: boolean): void {
    const { shown } = feed;
    if (shown && shown.room.id !== lastRoomId) {
      lastRoomId = shown.room.id;
      closeDialogs();
      for (const drafts of allDrafts) drafts.reset();
      for (const page of pages.values()) page.reset?.();
    }
    if (!shown) closeDialogs();
    for (const drafts of allDrafts) drafts.follow();
    draw();
    if (isFetched) options.onSnapshot(shown?.snapshot);
  }

  function closeDialogs(): void {
    for (const dialog of dialogs) dialog.close();
  }

  function redraw(): void {
    if (isDrawPlanned) return;
    isDrawPlanned = true;
    queueMicrotask(() => isDrawPlanned && draw());
  }

  function draw(): void {
    isDrawPlanned = false;
    const { shown } = feed;
    const key = shown && !host.hidden ? `${shown.room.id} ${current}` : '';
    if (shown && key) render(<Page key={key} name={current} page={pageOf(current)} snapshot={shown.snapshot} />, host);
    else render(null, host);
    if (key !== drawn) {
      drawn = key;
      host.querySelector(SCROLLED)?.scrollTo(0, places.get(key) ?? 0);
    }
    for (const dialog of dialogs) dialog.redraw();
  }

  function pageOf(name: string): LivePage {
    const page = pages.get(name) ?? PAGES[name]!(ctx);
    pages.set(name, page);
    return page;
  }

  const keepPlace = ({ target }: Event) => {
    if (target instanceof Element && target.matches(SCROLLED)) places.set(drawn, target.scrollTop);
  };
  host.addEventListener('scroll', keepPlace, { capture: true, passive: true });

  return {
    refresh: (silent) => feed.refresh(silent),
    refreshIfVisible: async () => (host.hidden ? undefined : feed.refresh()),
    handleEvent: (event) => feed.handleEvent(event),
    show(page) {
      current = page in PAGES ? page : 'operations';
      redraw();
    },
    redraw,
    leave() {
      if (!feed.shown) return;
      // A field without a draft is saved when it is left, and must be so while its room is still there.
      if (host.contains(document.activeElement) && document.activeElement instanceof HTMLElement) {
        document.activeElement.blur();
      }
      leaving = sendDrafts();
      feed.forget();
    },
    async mayClose() {
      const { status } = feed;
      // Asked each evening after the live has ended, she would learn to press the question away.
      const mayLoseGifts = status?.roomId && !hasLiveEnded(status);
      if (mayLoseGifts && !(await askToStop(status.account))) return false;
      for (const drafts of allDrafts) if (feed.shown && !(await drafts.mayClose())) return false;
      return true;
    },
    async flush() {
      await (feed.shown ? sendDrafts() : leaving);
      await changes.run(async () => {});
    },
    async giftContext() {
      // Its user saves the whole map of gifts: it must start from what the pages have sent.
      await changes.run(async () => {});
      await feed.refresh(true);
      return feed.shown && ctx;
    },
  };
}

function askToStop(account: string | null): Promise<boolean> {
  const message = tr('PC đang thu quà @{0}. Quà gửi trong lúc app đóng sẽ mất.', [account]);
  return confirmDialog(tr('Đóng app?'), message, tr('Đóng app'), true);
}

/** A page that can't be drawn says so, and leaves the rest of the window alone. */
function Page({ name, page, snapshot }: { name: string; page: LivePage; snapshot: Snapshot }) {
  const [error, retry] = useErrorBoundary((failure) => console.error(failure));
  return (
    <div class="live-page" data-live-page={name}>
      {error ? (
        <Empty icon={<Icon name="warn" />}>
          {errorText(errorMessage(error))} <Button onClick={retry}>{tr('Thử lại')}</Button>
        </Empty>
      ) : (
        <Content page={page} snapshot={snapshot} />
      )}
      <Faults faults={snapshot.faults} />
    </div>
  );
}

function Content({ page, snapshot }: { page: LivePage; snapshot: Snapshot }) {
  return <>{page.render(snapshot)}</>;
}
