import type { AutoHideView } from './auto-hide.ts';
import type { WidgetFormatViews } from './format-views.ts';
import type { SoloSkinView } from './packs/views.ts';
import type { ProfileCardView } from './profile-card.ts';
import type { GameplayGift, SpecialSettings, StickerSettings } from './sticker-board.ts';

/**
 * All that a widget page draws of a room, made afresh from its settings and the gift ledger. Times are milliseconds since
 * the epoch. Pictures are addresses relative to the page: `icon/GIFT` or `avatar/KIND/REF?v=HASH`.
 */
export interface OverlayState extends WidgetFormatViews {
  /** In the order of the roster, and then those on break who have scored in the round. */
  dancers: DancerScore[];
  /** The ten most generous viewers, most diamonds first. */
  viewers: { name: string; diamonds: number }[];
  /** The session's last round, running or ended. `dancers` and `viewers` count it alone, or the session without one. */
  round: RoundView | null;
  /** A test session. */
  simulated: boolean;
  /** This PC captures the room's live. */
  collecting: boolean;
  /** How far these times are ahead of the PC's clock, which was set back; left out while the two agree. */
  clockAheadMs?: number;
  sticker: StickerState;
  extras: ExtrasView;
  hide: AutoHideView;
  /** The picture packs that the room has chosen. */
  skins: {
    solo: SoloSkinView | null;
    /** Read by no view: a server elsewhere keeps these files of a pack while the rest is on its way. */
    soloFiles?: string[];
  };
}

export interface DancerScore {
  id: string;
  name: string;
  color: string;
  total: number;
  /** Left out when she has no picture. */
  avatar?: string;
}

export interface RoundView {
  id: number;
  /** Its place in the session, from 1. */
  number: number;
  /** What is played: `free`, `duel`, `duel-revive` and so on. */
  mode: string;
  startedAt: number;
  /** Null while it runs. */
  endedAt: number | null;
  /** Null without a countdown. */
  endsAt: number | null;
  /** 0 without a countdown. */
  durationSec: number;
}

export interface StickerState extends Pick<StickerSettings, 'columns' | 'scoreDisplay' | 'decaySec'> {
  /** One a Dancer, in the order of the roster. */
  tiles: StickerTile[];
  /** The performances that are shown in the grid. */
  plays: GameplayGiftView[];
  /** The grid cell by cell: `d:` and a Dancer, `g:` and a gift, or null. Left out: the tiles as they come. */
  cells?: (string | null)[];
  /** Only in team mode. */
  teams?: {
    pkBar: boolean;
    /** Sticker columns inside one team's block. */
    columns: number;
    list: TeamScore[];
  };
}

export interface StickerTile {
  id: string;
  name: string;
  color: string;
  label: string;
  /** Her own gift. */
  giftId: string | null;
  giftName: string | null;
  icon: string | null;
  score: number;
  /** When she last received something. */
  lastAt: number | null;
  /** Only in team mode; null: in no team. */
  teamId?: string | null;
}

export interface TeamScore {
  id: string;
  name: string;
  color: string;
  /** Ids of Dancers. */
  members: string[];
  score: number;
}

/** A gift that orders a performance. */
export interface GameplayGiftView extends GameplayGift {
  giftName: string | null;
  /** Price of one piece. */
  diamonds: number | null;
  icon: string | null;
  /** How many were sent in the session, and when the latest was. */
  count: number;
  lastAt: number | null;
  /** When the performance it ordered is over; null without a countdown. */
  endsAt: number | null;
}

export interface ExtrasView {
  timer: {
    status: 'idle' | 'running' | 'paused' | 'ended';
    label: string;
    totalSec: number;
    remainingMs: number;
    /** Only while it runs. */
    endsAt: number | null;
  };
  giftCounter: {
    title: string;
    unit: 'count' | 'diamonds';
    value: number;
    target: number;
    percent: number;
    reached: boolean;
    gifts: { giftId: string; name: string | null; count: number; diamonds: number }[];
  };
  goal: {
    title: string;
    items: {
      key: 'diamonds' | 'likes' | 'follows' | 'shares';
      label: string;
      value: number;
      target: number;
      percent: number;
      reached: boolean;
    }[];
  };
  luckyDraw: {
    title: string;
    /** Of this session, the first one first. */
    winners: LuckyWinner[];
    /** The last winner, while the title is the one that she was drawn under. */
    last: LuckyWinner | null;
    /** How many viewers can take part. */
    candidates: number;
  };
  voting: {
    title: string;
    active: boolean;
    startedAt: number | null;
    endedAt: number | null;
    total: number;
    options: { id: string; label: string; keyword: string; votes: number; percent: number; leading: boolean }[];
  };
  interactions: Interactions;
  likers: { userId: string; name: string; likes: number }[];
  profileBorder: { cards: ProfileCardView[] };
  /** What the special-gifts widget shows, and how. */
  groupGifts: GameplayGiftView[];
  special: SpecialSettings;
}

/** What the viewers of a session did besides sending gifts. */
export interface Interactions {
  likes: number;
  follows: number;
  shares: number;
  comments: number;
}

export interface LuckyWinner {
  userId: string;
  name: string;
  diamonds: number;
  at: number;
}
