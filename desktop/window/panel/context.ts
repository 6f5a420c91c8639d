import type { ComponentChildren } from 'preact';
import type { ConnectionSummary, ShownRoom, StudioLive } from '../../../common/bridge.ts';
import type { KnownGift } from '../../../common/live/live.ts';
import type { PresetMode } from '../../../common/live/presets.ts';
import { perRecord } from '../../../common/per-record.ts';
import type { Dancer } from '../../../common/room/room.ts';
import { ownText, tr } from '../../../common/texts/i18n.ts';
import type { DialogContent } from '../kit/dialog-view.tsx';
import type { Act, Toast } from '../kit/notices.ts';
import type { Drafts, DraftsOptions } from './drafts/drafts.ts';
import type { LiveChange, ShownLive, Snapshot } from './live-feed.ts';
import { modeOf } from './stored-choices.ts';

/** A page is made when it is first shown, and lives as long as the window; its views only while it is in view. */
export interface LivePage {
  /** Draws the page. It may use hooks, whose state ends when the page is hidden or its room left. */
  render(snapshot: Snapshot): ComponentChildren;
  /** Another room is open: forget what the page has kept of the last one. Its drafts see to themselves. */
  reset?(): void;
}

/** What every live page works with. */
export interface LivePageContext extends RoomFacts {
  readonly live: StudioLive;
  readonly toast: Toast;
  readonly act: Act;
  /**
   * Does something to the room on screen. A refusal becomes a notice and the answer is false; else `notice` is shown, and
   * the answer comes when the page shows the change.
   */
  run<Result>(job: (roomId: string) => Promise<Result>, notice?: Notice<Result>): Promise<boolean>;
  /**
   * `run` for a change of settings. It waits for the changes before it, and a function is given the settings as they left
   * them: the way to change a list or a map that is sent whole.
   */
  change(patch: LiveChange, notice?: Notice<unknown>): Promise<boolean>;
  /** Ends when a snapshot that was asked for after this call is drawn. */
  refresh(): Promise<void>;
  /** Draws the page and its dialogs again, for what they keep outside their views. */
  redraw(): void;
  /** Brings up another live page, or with `dancers` the board on which Dancers are added. */
  show(page: string): void;
  /** Opens a dialog that is redrawn with every snapshot, and closes with the room. */
  dialog<Answer = never>(content: DialogContent<Answer>): Promise<Answer | null>;
  /** The drafts of one page; ask once, when the page is made. */
  drafts(options?: DraftsOptions): Drafts;
  /** The pads of the gifts' dock that have a sound, in its order. */
  giftPads(): { id: string; label: string }[];
  playPad(id: string): Promise<unknown>;
  /** Which server this PC works with now. */
  getConfig(): Promise<ConnectionSummary>;
  /** Whether the library still has that room. */
  hasRoom(id: string): boolean;
}

/** Translated. */
export type Notice<Result> = string | ((result: Result) => string);

export type RoomFacts = ReturnType<typeof roomFacts>;

const giftsById = perRecord((catalog: readonly KnownGift[]) => new Map(catalog.map((gift) => [gift.giftId, gift])));

/** What pages read of the room on screen. Pages and their dialogs are there only while one is. */
export function roomFacts(getShown: () => ShownLive | null) {
  const shown = () => {
    const live = getShown();
    if (!live) throw new Error('Hãy mở khóa phòng trước.');
    return live;
  };
  const snap = (): Snapshot => shown().snapshot;
  const getRoomId = () => shown().room.id;
  const dancers = (): readonly Dancer[] => getShown()?.dancers ?? [];
  const present = () => dancers().filter(({ hidden }) => !hidden);
  const dancerById = (id: string | null | undefined) => dancers().find((dancer) => dancer.id === id) ?? null;
  const contestantById = (id: string) => {
    const snapshot = snap();
    const contestant = snapshot.session && snapshot.contestants.find((one) => one.id === id);
    return contestant && { name: ownText(contestant.name) };
  };
  const giftInfo = (giftId: string) => giftsById(snap().catalog).get(giftId) ?? null;
  const link = (base: string | null, suffix: string) => (base === null ? null : base + suffix);
  const overlayUrl = (suffix = '') => link(snap().overlayUrl, suffix);
  return {
    snap,
    getRoom: (): ShownRoom => shown().room,
    getRoomId,
    /** After a wait: whether that room is still the one on screen. */
    isOpen: (roomId: string) => getShown()?.room.id === roomId,
    /** In the room's order, those on break too. The same list as long as none of them changes. */
    dancers,
    /** Those who are not on break, and their ids. */
    present,
    members: () => present().map(({ id }) => id),
    dancerById,
    /** A row of the boards that holds the MC's points for a tournament's contestant. */
    contestantById,
    dancerName: (id: string) => (dancerById(id) ?? contestantById(id))?.name ?? tr('Dancer đã gỡ'),
    /** The way of playing in view. */
    mode: () => modeOf(getRoomId()).get(),
    setMode: (mode: PresetMode) => modeOf(getRoomId()).set(mode),
    /** The room's link for OBS, and the one for LIVE Studio; null while it has none. */
    overlayUrl,
    publicUrl: (suffix = '') => link(snap().publicOverlayUrl, suffix),
    giftInfo,
    /** Where a gift's picture may be found, best first. */
    iconUrl: (giftId: string): string[] =>
      [giftId && overlayUrl(`icon/${encodeURIComponent(giftId)}`), giftInfo(giftId)?.imageUrl].flatMap(
        (address) => address || [],
      ),
  };
}
