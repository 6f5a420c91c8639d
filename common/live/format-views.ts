import type { DuelSettings, MultiPkSettings, OnReach, SoloSettings, TudoSettings } from './game-settings.ts';
import type { GiaiView, WidgetGiaiView } from './giai.ts';
import type { TurnView } from './turn-view.ts';

// Times are milliseconds since the epoch. `endsAt` is null without a countdown, `endedAt` while the round runs.

/** The formats as the MC sees them. One that has no match in the session is null. */
export interface FormatViews {
  duel: DuelView | null;
  solo: SoloView | null;
  multipk: MultipkView | null;
  tudo: TudoView | null;
  giai: GiaiView | null;
}

/** The same without what the viewers are not to know. */
export interface WidgetFormatViews extends Omit<FormatViews, 'multipk' | 'giai'> {
  multipk: WidgetMultipkView | null;
  giai: WidgetGiaiView | null;
}

/** How the views of the formats name a Dancer. */
export interface DancerTag {
  id: string;
  name: string;
  color: string;
  /** The picture of her own gift. */
  icon: string | null;
}

export interface DuelView extends Pick<DuelSettings, 'tiePolicy' | 'pointMode'> {
  phase: 'ready' | 'bout' | 'result' | 'revive' | 'done';
  /** The number of the coming, running or last bout. */
  bout: number;
  /** Bouts that whoever holds the stage has won in a row. */
  streak: number;
  /** How many wait in the line-up. */
  queue: number;
  reviveAvailable: boolean;
  defender: DancerTag | null;
  challenger: DancerTag | null;
  votes: { defender: number; challenger: number };
  winner: 'defender' | 'challenger' | 'draw' | null;
  revive: { target: number; votes: number; success?: boolean } | null;
  endsAt: number | null;
  endedAt: number | null;
  /** The match board, highest first. */
  points: { id: string; name: string; color: string; points: number }[];
}

export interface SoloView extends Pick<SoloSettings, 'submode' | 'stages' | 'feverEnabled'> {
  /** `after`: the base time is over, and Fever Time may still follow. */
  phase: 'base' | 'after' | 'fever' | 'done';
  performer: DancerTag & { avatar: string | null };
  base: SoloRoundView;
  fever: (SoloRoundView & { durationSec: number }) | null;
  total: number;
  /** The highest level reached, from 0; -1 before the first. */
  stageIndex: number;
  stageName: string | null;
  /** Null at the last level. */
  nextTarget: number | null;
  /** Never in the submode `free`. */
  finalReached: boolean;
  /** The MC may start Fever Time now. */
  feverAvailable: boolean;
}

export interface SoloRoundView {
  score: number;
  endsAt: number | null;
  endedAt: number | null;
}

/** `Count` is null too in the widgets' copy, for what the fog hides. */
export interface MultipkView<Count = number> extends Pick<MultiPkSettings, 'fog' | 'showParticipants'> {
  phase: 'pk' | 'done';
  number: number;
  /** Also null once the PK is over. */
  endsAt: number | null;
  endedAt: number | null;
  /** In the order of the stage. `participants`: how many viewers sent her gifts. */
  slots: (DancerTag & { votes: Count; participants: Count })[];
  /** Null without votes, when several are level at the top, and on the widgets under fog. */
  leaderId: string | null;
  winnerId: string | null;
}

export type WidgetMultipkView = MultipkView<number | null>;

export interface TudoView extends Pick<TudoSettings, 'rank' | 'showScores' | 'rows'> {
  phase: 'turn' | 'after';
  /** How many the board has seen. */
  turns: number;
  /** The running or last one. */
  turn: (TurnView & { performer: DancerTag; onReach: OnReach }) | null;
  /** Who follows its performer in the order. */
  next: DancerTag | null;
  /** Best first. */
  ranking: TudoRankRow[];
}

export interface TudoRankRow extends DancerTag {
  place: number;
  /** What the board ranks by: `total`, the sum of her turns, or `best`. */
  score: number;
  total: number;
  best: number;
  turns: number;
  /** She is on stage. */
  now: boolean;
}
