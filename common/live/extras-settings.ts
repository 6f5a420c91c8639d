// The settings of the helpers that work beside a room's games.

export interface ExtrasSettings {
  timer: { label: string; durationSec: number; showLabel: boolean };
  giftCounter: {
    title: string;
    /** Empty: every gift counts. */
    giftIds: string[];
    target: number;
    unit: 'count' | 'diamonds';
  };
  /** A target of 0 isn't shown. */
  goal: {
    title: string;
    diamondsTarget: number;
    likesTarget: number;
    followsTarget: number;
    sharesTarget: number;
  };
  luckyDraw: {
    title: string;
    /** What a viewer must have sent to take part. */
    minDiamonds: number;
    /** The whole session, or its open or last round. */
    scope: 'session' | 'round';
    excludeWinners: boolean;
  };
  voting: {
    title: string;
    options: VotingOption[];
    /** Until the same viewer's next vote counts. */
    cooldownSec: number;
  };
  profileBorder: { cards: ProfileCardConfig[] };
}

export interface VotingOption {
  /** `o1`, `o2` and so on, by its place. */
  id: string;
  label: string;
  /** In lower case. */
  keyword: string;
}

/** A card with a picture and a name, drawn by the widgets. */
export interface ProfileCardConfig {
  id: string;
  /** Its name in the MC's own list. */
  label: string;
  visible: boolean;
  /** Portrait or landscape. */
  layout: 'doc' | 'ngang';
  /** A frame of a picture pack (`pack/frame`); null: the blank one. */
  frame: string | null;
  avatar: {
    /** `auto`: the Dancer who leads the week, the live or the latest PK, as `ref` says. */
    source: 'dancer' | 'upload' | 'auto' | 'none';
    ref: string;
  };
  /** The big text: two lines at most. */
  text: string;
  name: string;
  showGifts: boolean;
}

/** The numbers that the tools take, and the lengths of their texts. */
export const TOOL_LIMITS = {
  durationSec: { min: 1, max: 6 * 60 * 60 },
  counterTarget: { min: 1, max: 100_000_000 },
  /** A goal's target, and the diamonds that a draw asks for. */
  amount: { min: 0, max: 1e9 },
  cooldownSec: { min: 0, max: 600 },
  options: { min: 2, max: 8 },
  /** A title or a label. */
  text: 40,
  keyword: 20,
} as const;

export const EXTRAS_DEFAULTS: Readonly<ExtrasSettings> = {
  timer: { label: '', durationSec: 300, showLabel: true },
  giftCounter: { title: 'Bộ đếm quà', giftIds: [], target: 100, unit: 'count' },
  goal: { title: 'Mục tiêu tương tác', diamondsTarget: 0, likesTarget: 0, followsTarget: 0, sharesTarget: 0 },
  luckyDraw: { title: 'Rút thăm may mắn', minDiamonds: 1, scope: 'session', excludeWinners: true },
  voting: {
    title: 'Bình chọn',
    options: [
      { id: 'o1', label: 'Phương án 1', keyword: '1' },
      { id: 'o2', label: 'Phương án 2', keyword: '2' },
    ],
    cooldownSec: 5,
  },
  profileBorder: { cards: [] },
};
