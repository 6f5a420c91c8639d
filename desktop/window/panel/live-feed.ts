import type { ShownRoom, StudioLive } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { LiveEvent, LiveSnapshot, LiveStatus, WidgetLinks } from '../../../common/live/live.ts';
import type { RoomLiveConfig, RoomLivePatch, RosterEntry } from '../../../common/live/live-config.ts';
import type { TestRunStatus } from '../../../common/live/test-run.ts';
import { followLiveClock } from '../../../common/page/live-clock.ts';
import type { Dancer } from '../../../common/room/room.ts';
import { errorText } from '../../../common/texts/i18n.ts';
import type { Toast } from '../kit/notices.ts';
import { hexColor } from '../model/pad-colors.ts';
import type { Timers } from '../playback/heard-time.ts';
import { keepUnchanged } from '../state/keep-unchanged.ts';
import { AvatarSync } from './avatar-sync.ts';

/** All that a live page is drawn from. What hasn't changed in it is the very object it was before. */
export type Snapshot = LiveSnapshot & WidgetLinks;
export type SessionSnapshot = Exclude<Snapshot, { session: null }>;

/** A change of settings, or the way to make it from the room as the changes before it have left it. */
export type LiveChange = RoomLivePatch | ((config: RoomLiveConfig, snapshot: Snapshot) => RoomLivePatch);

/** A room, and what the live side knew of it. */
export interface ShownLive {
  room: ShownRoom;
  /** Without the shared boards. */
  dancers: readonly Dancer[];
  snapshot: Snapshot;
}

export interface LiveFeedOptions {
  live: Pick<StudioLive, 'snapshot' | 'setRoom' | 'setAvatars'>;
  /** The open room, unless it is locked. */
  getRoom(): ShownRoom | undefined;
  /** Whether the live pages are in view. */
  isVisible(): boolean;
  toast: Toast;
  timers: Timers;
  /** `shown` is another one; `isFetched`: a whole new snapshot, or none. */
  onChange(isFetched: boolean): void;
}

/** How long changes gather before the room is loaded again, by whether the live pages are in view. */
const LATER_MS = {
  status: { inView: 100, hidden: 600 },
  changed: { inView: 250, hidden: 2000 },
};

/** Keeps one snapshot of the open room up to date, and the live side up to date with the room's Dancers. */
export class LiveFeed {
  readonly #options: LiveFeedOptions;
  readonly #avatars: AvatarSync;
  #shown: ShownLive | null = null;
  #status: LiveStatus | null = null;
  #running: Promise<void> | null = null;
  #rerun: Promise<void> | null = null;
  #planned: { at: number; timer: number } | null = null;
  /** Those who wait for a snapshot that isn't asked for yet. */
  #waiting: (() => void)[] = [];
  /** The failure of the capture that the MC was told last. */
  #toldStop: string | null = null;

  constructor(options: LiveFeedOptions) {
    this.#options = options;
    this.#avatars = new AvatarSync({
      ...options,
      retry: (roomId) => {
        if (options.isVisible() && options.getRoom()?.id === roomId) void this.refresh();
      },
    });
  }

  /** Null while no room is open, and until its first snapshot. */
  get shown(): ShownLive | null {
    return this.#shown;
  }

  /** What this PC captures, also while no room is open. Null until it was told. */
  get status(): LiveStatus | null {
    return this.#status;
  }

  /**
   * Ends when a snapshot that was asked for after this call is shown, or has failed; never raises. `silent`: a failure is
   * told only while the pages are in view.
   */
  refresh(silent = false): Promise<void> {
    if (this.#rerun) return this.#rerun;
    if (this.#running) {
      // What is under way may have been read before the caller's change.
      this.#rerun = this.#running.then(() => {
        this.#rerun = null;
        return this.refresh(silent);
      });
      return this.#rerun;
    }
    this.#running = this.#load()
      .catch((error) => {
        if (!silent || this.#options.isVisible()) this.#options.toast(errorMessage(error), true);
      })
      .finally(() => {
        this.#running = null;
      });
    return this.#running;
  }

  /** Calls back when a snapshot that was asked for after now is taken, before it is drawn. */
  whenFresh(callback: () => void): void {
    this.#waiting.push(callback);
  }

  /** The room is being left or locked. */
  forget(): void {
    if (!this.#shown) return;
    this.#shown = null;
    this.#options.onChange(true);
  }

  handleEvent(event: LiveEvent): void {
    switch (event.kind) {
      case 'warning':
        this.#options.toast(event.message, true);
        break;
      case 'status': {
        const { status } = event;
        this.#status = status;
        this.#amend({ status });
        this.#refreshIn(LATER_MS.status);
        // The status is sent again whenever anything in it changes.
        const stop = status.state === 'error' ? status.message || 'Thu quà đã dừng.' : null;
        if (stop && stop !== this.#toldStop) this.#options.toast(stop, true);
        this.#toldStop = stop;
        break;
      }
      case 'test':
        this.#followTest(event.status);
        break;
      case 'changed':
      case 'gift':
        if (event.roomId === this.#options.getRoom()?.id) this.#refreshIn(LATER_MS.changed);
        break;
    }
  }

  #followTest(status: TestRunStatus | null): void {
    const testRun = status?.running ? status : null;
    const wasRunning = Boolean(this.#shown?.snapshot.testRun);
    this.#amend({ testRun });
    if (!this.#options.isVisible()) return;
    if (!testRun && status?.reason) this.#options.toast(`🧪 ${errorText(status.reason)}`);
    if (Boolean(testRun) !== wasRunning) this.#refreshIn(LATER_MS.status);
  }

  #amend(news: Partial<Pick<Snapshot, 'status' | 'testRun'>>): void {
    if (!this.#shown) return;
    this.#shown = { ...this.#shown, snapshot: { ...this.#shown.snapshot, ...news } };
    this.#options.onChange(false);
  }

  async #load(): Promise<void> {
    const { live, getRoom } = this.#options;
    const id = getRoom()?.id;
    if (id === undefined) return this.forget();
    // After every wait: the room may have been left or locked, and another one opened.
    const stillOpen = () => (getRoom()?.id === id ? getRoom() : undefined);
    const served = this.#waiting.length;
    try {
      let snapshot = await live.snapshot(id);
      const room = stillOpen();
      if (!room) return;
      const dancers = room.dancers.filter(({ kind }) => kind !== 'board');
      const news = peopleNews(room.name, dancers, snapshot.config);
      if (news) {
        await live.setRoom(id, news);
        if (!stillOpen()) return;
        snapshot = await live.snapshot(id);
        if (!stillOpen()) return;
      }
      followLiveClock(snapshot);
      this.#status = snapshot.status;
      const before = this.#shown?.room.id === id ? this.#shown : undefined;
      this.#shown = {
        room,
        dancers: before?.room.dancers === room.dancers ? before.dancers : dancers,
        snapshot: keepUnchanged(before?.snapshot ?? snapshot, snapshot),
      };
      for (const callback of this.#waiting.splice(0, served)) callback();
      this.#options.onChange(true);
      await this.#avatars.send(id, dancers);
    } catch (error) {
      if (stillOpen()) throw error;
    }
  }

  /** An earlier plan is never put off: gifts that keep coming would keep the room from being shown. */
  #refreshIn({ inView, hidden }: { inView: number; hidden: number }): void {
    const { timers, isVisible } = this.#options;
    const delayMs = isVisible() ? inView : hidden;
    const at = timers.now() + delayMs;
    if (this.#planned && this.#planned.at <= at) return;
    timers.clearTimer(this.#planned?.timer);
    const timer = timers.setTimer(() => {
      this.#planned = null;
      void this.refresh(true);
    }, delayMs);
    this.#planned = { at, timer };
  }
}

/** The widgets take names and colours from the live side, never from the room. Null: it has them all. */
function peopleNews(roomName: string, dancers: readonly Dancer[], config: RoomLiveConfig): RoomLivePatch | null {
  const entriesOf = (people: readonly Dancer[]): RosterEntry[] =>
    people.map(({ id, name, color }) => ({ id, name: name.trim(), color: hexColor(color) }));
  const roster = entriesOf(dancers.filter(({ hidden }) => !hidden));
  const resting = entriesOf(dancers.filter(({ hidden }) => hidden));
  const onBreak = resting.map(({ id }) => id);
  const known = new Set(config.formerDancers.map((dancer) => JSON.stringify(dancer)));
  const formerDancers = resting.filter((dancer) => !known.has(JSON.stringify(dancer)));
  const isSame =
    JSON.stringify([roster, onBreak, roomName]) === JSON.stringify([config.roster, config.onBreak, config.roomName]);
  return isSame && formerDancers.length === 0 ? null : { roster, formerDancers, onBreak, roomName };
}
