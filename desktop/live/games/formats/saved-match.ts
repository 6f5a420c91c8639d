import type { StateKey } from '../../config/config-file.ts';
import type { LiveCore } from '../../config/live-core.ts';
import { currentSession } from '../../config/room-sessions.ts';
import { entryOf } from '../../entry-of.ts';
import type { LedgerRound } from '../../ledger/sessions.ts';
import type { Standing } from '../../session/rounds.ts';
import type { Shape } from './shapes.ts';

/** What a format says of its states. */
export interface MatchKind<State> {
  key: StateKey;
  shape: Shape<State>;
  /** The round that it opened last. */
  roundOf(state: State): number | null;
  /** Whether it waits for the end of that round. */
  inRound(state: State): boolean;
  /** Whether more is to be played between its rounds too. */
  goesOn?(state: State): boolean;
}

/** The last winner of a PK, whom profile cards show. `key` tells which result it was. */
interface PkStar {
  dancerId: string;
  key: string;
}

/** One format's match in each room. It holds only under the session in which it began, and survives a restart. */
export class SavedMatch<State extends { sessionId: string }> {
  readonly #core: LiveCore;
  readonly #kind: MatchKind<State>;
  /** By room. */
  readonly #states = new Map<string, State | null>();

  constructor(core: LiveCore, kind: MatchKind<State>) {
    this.#core = core;
    this.#kind = kind;
  }

  /** The match of a session; by default of the room's current one. */
  of(roomId: string, sessionId = currentSession(this.#core.ledger, roomId)?.id): State | null {
    const state = entryOf(this.#states, roomId, () => this.#read(roomId));
    return state?.sessionId === sessionId ? state : null;
  }

  standing(roomId: string, sessionId: string): Standing | null {
    const { inRound, goesOn = inRound, roundOf } = this.#kind;
    const state = this.of(roomId, sessionId);
    return state && { underWay: goesOn(state), roundId: inRound(state) ? roundOf(state) : null };
  }

  /** The round that the match opened last. */
  round(state: State): LedgerRound | null {
    const roundId = this.#kind.roundOf(state);
    return roundId === null ? null : this.#core.ledger.sessions.round(state.sessionId, roundId);
  }

  /** Null closes the match. It moves on also when the file can't be written; the failure is raised. */
  save(roomId: string, state: State | null, winner: PkStar | null = null): void {
    const { config, events, timers } = this.#core;
    this.#states.set(roomId, state);
    try {
      config.setStates(roomId, { [this.#kind.key]: state, ...(winner && { pkStar: { ...winner, at: timers.now() } }) });
    } finally {
      events.emit('changed', { roomId });
    }
  }

  #read(roomId: string): State | null {
    const { key, shape, roundOf } = this.#kind;
    const state = this.#core.config.state(roomId, key);
    // A ledger out of a backup may be older than the match.
    return shape(state) && (roundOf(state) === null || this.round(state)) ? state : null;
  }
}
