import type { ExtrasView, LuckyWinner } from './overlay-state.ts';

export type TimerOp = 'start' | 'pause' | 'resume' | 'reset' | 'add';
export type VotingOp = 'start' | 'end' | 'reset';
export type InteractionKind = 'like' | 'follow' | 'share' | 'comment';

/** What the MC does with the extras of a room: by action, its payload and its answer. */
export interface ExtrasActions {
  /** `seconds`: what `add` adds, an hour at most either way. */
  timer(payload: { op: TimerOp; seconds?: number }): ExtrasView['timer'];
  /** A draw answers its winner. */
  lucky(payload: { op: 'draw' | 'reset' }): LuckyWinner | undefined;
  voting(payload: { op: VotingOp }): void;
  /** Something that a test viewer does in the room's test session. `count`: how many likes. */
  simulate(payload: {
    kind: InteractionKind;
    comment?: string;
    userId?: string;
    nickname?: string;
    count?: number;
  }): void;
}
