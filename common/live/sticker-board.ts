// The settings of the Sticker board, the room's default game: a grid with a sticker for each Dancer and the gifts that
// order a performance, and the teams that the Dancers may form.

export interface StickerSettings {
  columns: number;
  /** Points of her gifts, or how many of her own gifts she received. */
  scoreDisplay: 'score' | 'count';
  /** A Dancer who receives nothing for so long drops back to 0; 0 = never. */
  decaySec: number;
  /** Dancer id → the text on her sticker in place of her name. */
  labels: Record<string, string>;
  /** The grid as the MC arranged it, row by row; empty: the automatic order. */
  layout: CellReference[];
}

/** A Dancer (`d:` and her id), a gift (`g:` and its id), or an empty cell. */
export type CellReference = `d:${string}` | `g:${string}` | '';

export const STICKER_CELLS = 64;
/** The least and the most that a setting may be. */
export const STICKER_RANGES = { columns: [2, 8], decaySec: [0, 3600], durationSec: [0, 3600], teams: [2, 4] } as const;
/** The longest texts. */
export const STICKER_TEXTS = { label: 40, giftName: 20, title: 24, teamName: 20 } as const;
export const STICKER_DEFAULTS: Readonly<StickerSettings> = {
  columns: 6,
  scoreDisplay: 'score',
  decaySec: 0,
  labels: {},
  layout: [],
};

/** Whom a performance's gift counts for: the Dancers on stage, those whom the MC names, or nobody. */
export const GAMEPLAY_CREDITS = ['stage', 'assign', 'none'] as const;
/** The colours of its glow: gold, neon purple, fire, ice, rainbow. */
export const GAMEPLAY_EFFECTS = ['vang', 'tim', 'lua', 'bang', 'cauvong'] as const;
/** A turning halo with rays and sparkles, or a soft breathing light. */
export const GAMEPLAY_GLOWS = ['manh', 'nhe'] as const;
export const GAMEPLAY_SHOWS = ['grid', 'widget', 'both'] as const;
/** A glass bubble, a glowing ring, or a looping clip around the picture: a smoke ring, a glass sphere. */
export const GAMEPLAY_LOOKS = ['bong', 'vong', 'khoi', 'phale'] as const;
export const GAMEPLAY_MAX = 12;

/** A gift that orders a performance. */
export interface GameplayGift {
  giftId: string;
  /** Empty: the gift's own name. */
  name: string;
  credit: (typeof GAMEPLAY_CREDITS)[number];
  /** How long the performance runs after the latest of these gifts; 0 = no countdown. */
  durationSec: number;
  effect: (typeof GAMEPLAY_EFFECTS)[number];
  glow: (typeof GAMEPLAY_GLOWS)[number];
  /** A cell of the Sticker grid, the special-gifts widget, or both. */
  show: (typeof GAMEPLAY_SHOWS)[number];
  look: (typeof GAMEPLAY_LOOKS)[number];
}

export function isInGrid({ show }: GameplayGift): boolean {
  return show !== 'widget';
}

/** The look of the special-gifts widget. */
export interface SpecialSettings {
  style: 'list' | 'row' | 'orbs';
  title: string;
  color: string;
  /** The dark backing. */
  panel: boolean;
  price: boolean;
  /** How many were sent in this session. */
  count: boolean;
}

export const SPECIAL_DEFAULTS: Readonly<SpecialSettings> = {
  style: 'list',
  title: '',
  color: '#ffe14d',
  panel: true,
  price: true,
  count: true,
};

export interface Team {
  /** `t1`, `t2` and so on, by its place. */
  id: string;
  name: string;
  color: string;
}

export interface TeamSettings {
  enabled: boolean;
  /** Two to four. */
  list: Team[];
  /** Dancer id → team id. */
  assign: Record<string, string>;
  /** Sticker columns inside one team's block; 0 = automatic. */
  columns: number;
  pkBar: boolean;
}

/** Who plays for whom. */
export type TeamSheet = Pick<TeamSettings, 'list' | 'assign'>;

export const TEAM_COLORS: readonly string[] = ['#e53950', '#2989ed', '#2fb36b', '#f2a516'];

/** How many columns a block may have, with so many teams side by side. */
export const TEAM_MAX_COLUMNS: Readonly<Record<number, number>> = { 2: 4, 3: 3, 4: 2 };

export function defaultTeams(count = 2): Team[] {
  return TEAM_COLORS.slice(0, count).map((color, index) => ({
    id: `t${index + 1}`,
    name: `Đội ${index + 1}`,
    color,
  }));
}

export const TEAM_DEFAULTS: Readonly<TeamSettings> = {
  enabled: false,
  list: defaultTeams(),
  assign: {},
  columns: 0,
  pkBar: true,
};
