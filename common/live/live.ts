import type { AutoHideStatus } from './auto-hide.ts';
import type { FormatViews } from './format-views.ts';
import type { GameFormat } from './game-settings.ts';
import type { GiaiTemplateRow } from './giai.ts';
import type { GiftCueEvent } from './gift-music.ts';
import type { IdolView } from './idol-match.ts';
import type {
  AdjustmentRecord,
  LedgerGift,
  ReceivedSummary,
  ReceiverRow,
  ScoreboardRow,
  ViewerRankRow,
} from './ledger-records.ts';
import type { RoomLiveConfig } from './live-config.ts';
import type { ExtrasView, GameplayGiftView, Interactions, RoundView, StickerState } from './overlay-state.ts';
import type { SkinPackSummary } from './packs/views.ts';
import type { PresetsView } from './presets.ts';
import type { ProfileCardView } from './profile-card.ts';
import type { CellReference } from './sticker-board.ts';
import type { TestRunStatus, TestRunSummary } from './test-run.ts';
import type { CloudWidgetStatus, RelaySolo, WidgetRelayView, WidgetSync } from './widget-server.ts';

// What the live side tells the main window. Times are milliseconds since the epoch.

export type LiveEvent =
  | ({ kind: 'gift' } & GiftCueEvent)
  | { kind: 'changed'; roomId: string }
  | { kind: 'changed'; roomId: null; memberId: string }
  | { kind: 'status'; status: LiveStatus }
  | { kind: 'warning'; message: string }
  | { kind: 'test'; status: TestRunStatus | null };

/** What this PC captures. */
export interface LiveStatus {
  /** A key of Euler Stream is stored, and this PC can read it. */
  hasKey: boolean;
  /** The room whose live is captured, and its TikTok account; null while none is. */
  roomId: string | null;
  account: string | null;
  state: 'idle' | 'connecting' | 'connected' | 'retrying' | 'error';
  message?: string | null;
  /**
   * The code with which the last link closed, and when the next attempt is due. That the account isn't live holds until
   * something comes of a live, and that TikTok has ended one also when a link closes with another code.
   */
  code?: number | null;
  retryAt?: number | null;
  /** In the state `error`: the room whose capture the service has refused for good. */
  refusedRoomId?: string;
  sync: SyncStatus;
  testRun: TestRunSummary | null;
}

export interface SyncStatus {
  state: 'off' | 'ok' | 'error';
  /** Of the last run: when it ended, and how many sessions it sent or why it failed. */
  at?: number;
  sent?: number;
  message?: string;
  /** Sessions that the server doesn't have yet. */
  pending: number;
}

/** All that the live pages show of a room. What belongs to its open session is there while it has one. */
export type LiveSnapshot = RoomSnapshot & ({ session: null } | SessionSnapshot);

/** What the main process adds of the widget pages. */
export interface WidgetLinks {
  /** How many widget pages of the room are open outside the app; null without the PC's widget server. */
  widgetSources: number | null;
  /** The room's link for OBS; null without the PC's widget server. */
  overlayUrl: string | null;
  /** This PC works alone, or with the company's server. */
  libraryMode: 'local' | 'company';
  /** The room's link for LIVE Studio; null while no server elsewhere has told one. */
  publicOverlayUrl: string | null;
  /** Only while the cloud is chosen. */
  widgetCloud: CloudWidgetStatus | null;
  /** Null unless this PC knows a cloud widget service. */
  cloudWidget: { available: true } | null;
  /** Null until the chosen server has answered a push. */
  widgetSync: WidgetSync | null;
  widgetRelay: WidgetRelayView;
}

interface RoomSnapshot {
  /** Sentences for the MC of what was lost or can't be read, for as long as it holds. */
  faults: string[];
  /** How far all times of the live side are ahead of the PC's clock, which was set back. */
  clockAheadMs: number;
  status: LiveStatus;
  config: RoomLiveConfig;
  presets: PresetsView;
  /** The gifts that the room uses or this PC has seen. */
  catalog: KnownGift[];
  giftList: GiftListState;
  testRun: TestRunStatus | null;
  autoHide: AutoHideStatus;
  gameplay: GameplayGiftView[];
  /** The Sticker grid cell by cell; null: the Dancers as they come. */
  stickerCells: CellReference[] | null;
  extras: ExtrasView;
  /** The guests of the live, as the MC pairs them with Dancers. */
  idols: IdolView[];
  giaiTemplates: GiaiTemplateRow[];
  /** The picture packs of this PC, by name. */
  skins: SkinPackSummary[];
  /** The profile cards and the Solo pack as the link for LIVE Studio shows them. */
  relayCards: ProfileCardView[];
  relaySolo: RelaySolo | null;
}

interface SessionSnapshot extends FormatViews {
  session: {
    id: string;
    simulated: boolean;
    account: string;
    startedAt: number;
    /** When it last had a gift or a like; null before its first gift. */
    lastSignAt: number | null;
    /** What came before this is of an earlier live. */
    liveSince: number;
  };
  /** Every gift of the session, whoever it went to. */
  received: ReceivedSummary;
  /** Those that count for nobody. */
  uncounted: { records: number; points: number };
  scoreboard: ScoreboardRow[];
  /** What the rows of a tournament's contestants are called on these boards. */
  contestants: { id: string; name: string }[];
  /** The last round, running or ended. */
  round: RoundView | null;
  /** The game whose match goes on, so that the others wait for it. */
  underWay: GameFormat | null;
  /** The game whose result a bonus still turns. */
  openResult: GameFormat | null;
  outsideRound: OutsideRoundView | null;
  /** The board of the gifts that no round covers; null before the first round, like the one of the last round. */
  outsideBoard: ScoreboardRow[] | null;
  roundBoard: ScoreboardRow[] | null;
  /** The latest bonuses and penalties, newest first. */
  adjustments: AdjustmentRecord[];
  viewers: ViewerRankRow[];
  receivers: ReceiverRow[];
  /** The gifts booked last, newest first. */
  recent: LedgerGift[];
  sticker: StickerState;
}

/** The gifts that came after the last round while no other runs. */
export interface OutsideRoundView {
  /** When the last round ended, and its number. */
  since: number;
  round: number;
  records: number;
  points: number;
  /** When the first of them came. */
  first: number | null;
}

/** A type of gift, as far as it is known. */
export interface GiftInfo {
  giftId: string;
  name: string | null;
  /** The English name, where it is another one. */
  nameEn?: string;
  /** Price of one piece. */
  diamonds: number | null;
  imageUrl: string | null;
}

export interface KnownGift extends GiftInfo {
  /** It is on TikTok's own list. */
  official: boolean;
}

/** What this PC holds of TikTok's gift list. */
export interface GiftListState {
  count: number;
  fetchedAt: number | null;
  /** The account whose region it follows; empty: TikTok's default list. */
  account: string;
  /** Why the last refresh failed. */
  error: string | null;
  loading: boolean;
}

/** One live in the list of reports. */
export interface SessionSummaryRow {
  id: string;
  roomId: string;
  roomName: string;
  account: string;
  simulated: boolean;
  startedAt: number;
  /** Null while it is open. */
  endedAt: number | null;
  rounds: number;
  /** What was played, in the order in which each first ran. */
  modes: string[];
  /** Pieces. */
  gifts: number;
  records: number;
  diamonds: number;
  points: number;
  /** How many viewers sent gifts. */
  gifters: number;
  interactions: Interactions;
}

/** What became of a gift: only one that is counted scores and starts music. */
export type GiftOutcome = 'counted' | 'duplicate' | 'combo-repeat' | 'invalid';

/** What a guest has received for the Dancer with whom she was paired before. */
export interface EarlierGifts {
  dancerId: string;
  gifts: number;
}

/** The guest of the live whom a test gift goes to. */
export interface TestReceiver {
  id: string;
  nickname?: string;
  uniqueId?: string | null;
}
