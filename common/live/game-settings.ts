// The settings of the game formats, as a room's live configuration holds them. Dancers are named by their ids.

/** The game formats that may run in a room, in the order in which they are looked for. */
export const GAME_FORMATS = ['duel', 'solo', 'multipk', 'tudo', 'giai'] as const;
export type GameFormat = (typeof GAME_FORMATS)[number];

/** The least and the most that a setting may be. */
export const GAME_RANGES = {
  /** Of a bout, a round or a turn. */
  countdownSec: [0, 3600],
  reviveSec: [5, 600],
  feverSec: [5, 600],
  soloStages: [1, 6],
  slots: [3, 5],
  target: [1, 100_000_000],
  rows: [3, 50],
} as const;

/** The `reviveStreak` of a Duel without revives. */
export const NO_REVIVE = 99;
export const SOLO_STAGE_NAME = 20;

export interface DuelSettings {
  /** The line-up: the first two open the match, the others wait in this order. */
  order: string[];
  /** Who wins a bout with equal votes. */
  tiePolicy: 'defender' | 'challenger' | 'draw';
  /** Who gets a bout's votes as match points. */
  pointMode: 'own' | 'split' | 'defender';
  /** 0 = no countdown. */
  boutSec: number;
  /** The winning streak from which a beaten defender may be offered a revive. */
  reviveStreak: number;
  reviveSec: number;
}

export const DUEL_DEFAULTS: Readonly<DuelSettings> = {
  order: [],
  tiePolicy: 'defender',
  pointMode: 'own',
  boutSec: 60,
  reviveStreak: NO_REVIVE,
  reviveSec: 30,
};

export interface SoloSettings {
  /** `stage`: the levels lead to a final target; `free`: they are only shown. */
  submode: 'free' | 'stage';
  /** 0 = no countdown. */
  baseSec: number;
  /** One to six levels, each target above the one before. */
  stages: { name: string; target: number }[];
  feverEnabled: boolean;
  /** The shortest Fever Time. */
  feverSec: number;
  /** Fever Time also gets the base time that is left when it starts. */
  feverOverflow: boolean;
  /** The picture pack that the widget draws the Solo with; null: the plain look. */
  skin: string | null;
}

export const SOLO_DEFAULTS: Readonly<SoloSettings> = {
  submode: 'stage',
  baseSec: 120,
  stages: [
    { name: 'Lv1', target: 1000 },
    { name: 'Lv2', target: 3000 },
    { name: 'Lv3', target: 5000 },
  ],
  feverEnabled: true,
  feverSec: 30,
  feverOverflow: true,
  skin: null,
};

export interface MultiPkSettings {
  /** Who goes on stage: the first `slots` of them. */
  order: string[];
  slots: number;
  /** 0 = no countdown. */
  roundSec: number;
  /** The widgets hide the votes and the leader. */
  fog: boolean;
  /** Under fog they still show how many viewers support each place. */
  showParticipants: boolean;
}

export const MULTIPK_DEFAULTS: Readonly<MultiPkSettings> = {
  order: [],
  slots: 3,
  roundSec: 60,
  fog: false,
  showParticipants: false,
};

/** What reaching the target of a turn does: the clock runs on, or the turn ends there. */
export type OnReach = 'continue' | 'stop';

/** The free mode, in which the Dancers perform one after another. */
export interface TudoSettings {
  /** 0 = no countdown. */
  turnSec: number;
  targetOn: boolean;
  target: number;
  onReach: OnReach;
  /** The board ranks by the sum of a Dancer's turns, or by her best one. */
  rank: 'sum' | 'best';
  showScores: boolean;
  /** Rows of the board on the widgets. */
  rows: number;
  /** Who goes on stage, in turn; empty: the order of the roster. */
  order: string[];
}

export const TUDO_DEFAULTS: Readonly<TudoSettings> = {
  turnSec: 180,
  targetOn: false,
  target: 5000,
  onReach: 'continue',
  rank: 'sum',
  showScores: true,
  rows: 10,
  order: [],
};

/** A tournament: its contestants and the stages that they go through. */
export interface GiaiSetup {
  name: string;
  contestants: GiaiContestant[];
  stages: GiaiStage[];
  /** Rows of the board on the widget. */
  rows: number;
  showScores: boolean;
  /** The board draws the line between those who go on and the others. */
  cut: boolean;
}

export interface GiaiContestant {
  id: string;
  name: string;
  /** Empty, or unlike any other contestant's. */
  code: string;
  /** Empty: in no team. */
  team: string;
  color: string;
  /** The Dancer whom she is. */
  dancerId: string | null;
  /** The SHA-256 of a picture uploaded for her. */
  photo: string | null;
  /** Entry points. */
  seed: number;
}

export interface GiaiStage {
  id: string;
  name: string;
  /** Turns on stage, or an act without scores. */
  kind: 'tung' | 'nghi';
  entrants: 'all' | 'advanced';
  order: 'list' | 'low-first' | 'high-first' | 'random' | 'manual';
  /** 0 = no countdown. */
  turnSec: number;
  targetOn: boolean;
  target: number;
  onReach: OnReach;
  /** The points to start from: none, those brought along, or `part` per cent of them. */
  start: 'reset' | 'carry' | 'part';
  part: number;
  /** Who goes on: the first `n`, the first `n` of each team, everyone with `min` points, or everyone. */
  advance: 'top' | 'top-team' | 'min' | 'all';
  n: number;
  min: number;
  /** At equal points the one who reached them first is ahead, or the order of the entrants decides. */
  tie: 'first' | 'list';
  /** Of several turns the last one counts, or the best. */
  retake: 'last' | 'best';
  /** What the widget calls the stage; empty: its name in capitals. */
  title: string;
}

export const GIAI_LIMITS = {
  contestants: 200,
  stages: 20,
  name: 40,
  code: 20,
  team: 40,
  title: 60,
  event: 60,
} as const;

export const GIAI_DEFAULTS: Readonly<GiaiSetup> = {
  name: '',
  contestants: [],
  stages: [],
  rows: 20,
  showScores: true,
  cut: true,
};

export const STAGE_DEFAULTS: Readonly<Omit<GiaiStage, 'id' | 'name'>> = {
  kind: 'tung',
  entrants: 'advanced',
  order: 'list',
  turnSec: 120,
  targetOn: false,
  target: 1000,
  onReach: 'continue',
  start: 'reset',
  part: 50,
  advance: 'top',
  n: 10,
  min: 1000,
  tie: 'first',
  retake: 'last',
  title: '',
};
