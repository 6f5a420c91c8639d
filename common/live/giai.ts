import type { GiaiSetup, GiaiStage } from './game-settings.ts';
import type { TurnView } from './turn-view.ts';

/** What the tournament's widget can show. */
export const GIAI_SCENES = ['card', 'chase', 'rank', 'announce', 'off'] as const;
export type GiaiScene = (typeof GIAI_SCENES)[number];

export type GiaiPhase = 'ready' | 'turn' | 'between' | 'review' | 'published' | 'done';

/** A tournament under way, as the MC sees it. */
export interface GiaiView extends WidgetGiaiView {
  /** The last 40 lines, oldest first. */
  log: { at: number; text: string }[];
}

export interface WidgetGiaiView extends Pick<GiaiSetup, 'name' | 'rows' | 'showScores'> {
  phase: GiaiPhase;
  scene: GiaiScene;
  cutLine: boolean;
  /** `done`: its result is published. */
  stages: (Pick<GiaiStage, 'id' | 'name' | 'kind'> & { done: boolean; now: boolean })[];
  /** Null when the settings have lost it; then all that follows is empty too. */
  stage: GiaiStageView | null;
  /** The running or last turn of the stage, unless it was undone. `of`: the length of the queue. */
  turn: (TurnView & { of: number; contestant: GiaiPerson }) | null;
  /** The first of the queue who has not performed; null during a turn. */
  next: GiaiPerson | null;
  queue: (GiaiPerson & { done: boolean })[];
  ranking: GiaiRankRow[];
  /** How many go on; 0 where the stage sends nobody home. */
  going: number;
  /** Ids of those who are level on both sides of the cut, until the MC has published. */
  ties: string[];
  /** The published list. */
  advanced: GiaiPerson[] | null;
}

type Ranked = Pick<WidgetGiaiView, 'ranking' | 'going' | 'advanced'>;

/** Whether places tell anything yet: somebody has points, or the MC has published. Before that nobody leads or goes on. */
export function hasPlaces({ ranking, advanced }: Ranked): boolean {
  return advanced !== null || ranking.some(({ score }) => score > 0);
}

/** How many rows stand above the cut line; 0 where no line can part those who go on from the others. */
export function rowsAboveCut({ ranking, going }: Ranked): number {
  return going < ranking.length && ranking.slice(0, going).every((row) => row.going) ? going : 0;
}

export interface GiaiStageView
  extends Pick<GiaiStage, 'id' | 'name' | 'kind' | 'title' | 'turnSec' | 'advance' | 'n' | 'min'> {
  /** From 0, of `count` stages. */
  index: number;
  count: number;
  target: number | null;
}

export interface GiaiPerson {
  id: string;
  name: string;
  code: string;
  team: string;
  color: string;
  dancerId: string | null;
  /** Left out when she has no picture. */
  avatar?: string;
}

export interface GiaiRankRow extends GiaiPerson {
  place: number;
  score: number;
  turns: number;
  /** She is on stage. */
  now: boolean;
  /** She is in the published list, or before that in the proposal. */
  going: boolean;
}

/** A chain of stages that any room of this PC can use. */
export interface GiaiTemplateRow {
  id: string;
  name: string;
  /** It came with the app, and can't be deleted. */
  builtIn: boolean;
  /** How many. */
  stages: number;
  savedAt: number | null;
}

export interface GiaiActions {
  start(): void;
  /** Without `cid` the next of the queue goes on stage. Answers the id of the round. */
  turn(payload?: { cid?: string | null }): number;
  end(): void;
  /** The stage's latest turn no longer counts. */
  undo(): void;
  /** Moves her to the end of the queue. */
  skip(payload: { cid: string }): void;
  /** These come first, the rest of the queue follows. */
  reorder(payload: { ids: readonly string[] }): void;
  adjust(payload: { cid: string; points: number; reason?: string }): void;
  review(): void;
  back(): void;
  /** Without `ids` those go on whom the stage's rule proposes. */
  publish(payload?: { ids?: readonly string[] | null }): void;
  next(): void;
  scene(payload: { scene: GiaiScene }): void;
  close(): void;
  /** Rows copied from a spreadsheet. */
  paste(payload: { text: string; replace?: boolean }): GiaiSetup;
  /**
   * The ids of the contestants who have a turn, a place in the queue or in a published list. With `text`, only of those
   * who would go if these rows took the place of the list.
   */
  involved(payload?: { text?: string }): string[];
  templates(): GiaiTemplateRow[];
  'save-template'(payload: { name: string }): GiaiTemplateRow[];
  'delete-template'(payload: { id: string }): GiaiTemplateRow[];
  'use-template'(payload: { id: string }): GiaiSetup;
}
