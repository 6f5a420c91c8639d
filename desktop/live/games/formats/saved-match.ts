import { isDeepStrictEqual } from 'node:util';
import type { StateKey } from '../../config/config-file.ts';
import type { LiveCore } from '../../config/live-core.ts';
import { currentSession } from '../../config/room-sessions.ts';
import { entryOf } from '../../entry-of.ts';
import type { LedgerRound } from '../../ledger/sessions.ts';
import type { Standing } from '../../session/rounds.ts';
import { type PkResult, type PkStar, pkStarAfter, readPkStar } from './pk-star.ts';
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
  /** The round whose result it stands at, and judges again when a gift is assigned. */
  resultOf?(state: State): number | null;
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
    const { inRound, goesOn = inRound, roundOf, resultOf } = this.#kind;
    const state = this.of(roomId, sessionId);
    return (
      state && {
        underWay: goesOn(state),
        roundId: inRound(state) ? roundOf(state) : null,
        resultId: resultOf?.(state) ?? null,
      }
    );
  }

  /** The round that the match opened last. */
  round(state: State): LedgerRound | null {
    const roundId = this.#kind.roundOf(state);
    return roundId === null ? null : this.#core.ledger.sessions.round(state.sessionId, roundId);
  }

  /** Null closes the match. It moves on also when the file can't be written; the failure is raised. */
  save(roomId: string, state: State | null, news: { pkStar?: PkStar | null } = {}): void {
    const { config, events } = this.#core;
    this.#states.set(roomId, state);
    try {
      config.setStates(roomId, { [this.#kind.key]: state, ...news });
    } finally {
      events.emit('changed', { roomId });
    }
  }

  /** Saves a match at its result, if that or the PK STAR is another one now. Null: the result is still a secret. */
  saveResult(roomId: string, state: State, result: PkResult | null): void {
    const { config, timers } = this.#core;
    const star = readPkStar(config.state(roomId, 'pkStar'));
    const pkStar = result ? pkStarAfter(star, result, timers.now()) : star;
    const isNewStar = pkStar !== star;
    if (!isNewStar && isDeepStrictEqual(state, this.#states.get(roomId))) return;
    this.save(roomId, state, isNewStar ? { pkStar } : {});
  }

  #read(roomId: string): State | null {
    const { key, shape, roundOf } = this.#kind;
    const state = this.#core.config.state(roomId, key);
    // A ledger out of a backup may be older than the match.
    return shape(state) && (roundOf(state) === null || this.round(state)) ? state : null;
  }
}
