/*
 * Runs the turns of the free mode, one round each, and ranks them on a board that lasts until it
 * is closed. The saved state holds only where the board begins, the latest turn and its phase;
 * `tudoView` derives scores, places and the next performer from the ledger's rounds. Commands open
 * and close rounds, and `roundOpened` and `roundEnded` bring the state up to date. A turn may also
 * end by a gift, through `giftCounted`.
 */
import type { TudoView } from '../../../../../common/live/format-views.ts';
import type { RoomLiveConfig } from '../../../../../common/live/live-config.ts';
import { refuse } from '../../../checks.ts';
import type { LiveCore } from '../../../config/live-core.ts';
import { currentSession } from '../../../config/room-sessions.ts';
import type { MatchRound, RoundFormat } from '../../../session/rounds.ts';
import { dancerTag, type FormatParts, inRoster } from '../format-parts.ts';
import { type MatchKind, SavedMatch } from '../saved-match.ts';
import { aNumber, anyOf, aText, orAbsent, recordOf } from '../shapes.ts';
import { stopAtTarget } from '../stop-at-target.ts';
import { performerOf, type Turn, turnOf, turnView } from '../turn-rules.ts';
import { nextInOrder, ranking } from './tudo-rules.ts';

interface TudoState {
  sessionId: string;
  /** The round of the board's first turn. Absent in boards of earlier versions, which go by the time alone. */
  firstRoundId?: number;
  /**
   * When the first turn started. It is saved with each new board, but read only where
   * `firstRoundId` is absent.
   */
  since?: number;
  /** Both of the running or last turn. */
  roundId: number;
  performer: string;
  /**
   * In 'after' the board stays and waits for the next turn.
   */
  phase: TudoView['phase'];
}

const TUDO: MatchKind<TudoState> = {
  key: 'tudoState',
  shape: recordOf<TudoState>({
    sessionId: aText,
    firstRoundId: orAbsent(aNumber),
    since: orAbsent(aNumber),
    roundId: aNumber,
    performer: aText,
    phase: anyOf('turn', 'after'),
  }),
  roundOf: ({ roundId }) => roundId,
  inRound: ({ phase }) => phase === 'turn',
};

/** The free mode: the Dancers perform one after another, and a board ranks their turns until the MC closes it. */
export class Tudo implements RoundFormat {
  readonly #core: LiveCore;
  readonly #parts: FormatParts;
  readonly #match: SavedMatch<TudoState>;

  constructor(core: LiveCore, parts: FormatParts) {
    this.#core = core;
    this.#parts = parts;
    this.#match = new SavedMatch(core, TUDO);
  }

  /** Answers the id of the turn's round. The turn keeps the target with which it starts. */
  tudoStart(roomId: string, performer: string): number {
    const { rooms, rounds } = this.#parts;
    const { id: sessionId } =
      currentSession(this.#core.ledger, roomId) ??
      refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở lượt Chế độ tự do.');
    // Checked before anything is opened, so a refusal leaves rounds and board as they were.
    rounds.assertNothingRuns(roomId, sessionId, 'tudo');
    const config = rooms.roomConfig(roomId);
    if (!inRoster(config)(performer)) refuse('Chọn Dancer lên sân.');
    const { turnSec, targetOn, target, onReach } = config.tudo;
    // Target and `onReach` are copied into the round, where `turnOf` and `stopAtTarget` read them;
    // a later change of settings affects the next turn only. With the target switched off the
    // round gets null, and the turn is judged by its rank.
    return rounds.openRound(sessionId, 'tu-do', turnSec, { performer, target: targetOn ? target : null, onReach });
  }

  /**
   * Refuses a turn that has already ended, for instance at its target a moment before.
   */
  tudoEnd(roomId: string): void {
    const state = this.#match.of(roomId);
    if (state?.phase !== 'turn') refuse('Không có lượt Chế độ tự do đang chạy.');
    this.#parts.rounds.closeRound(state.sessionId, state.roundId);
  }

  /**
   * Ends a running turn first, then drops the state. The rounds stay in the ledger, but the next
   * turn begins a new board with its own first round.
   */
  tudoClose(roomId: string): void {
    if (this.#match.of(roomId)?.phase === 'turn') this.tudoEnd(roomId);
    this.#match.save(roomId, null);
  }

  tudoView(roomId: string, sessionId: string, config: RoomLiveConfig): TudoView | null {
    const state = this.#match.of(roomId, sessionId);
    if (!state) return null;
    const { ledger } = this.#core;
    const { phase, performer, firstRoundId, since = 0 } = state;
    const { rank, showScores, rows, order } = config.tudo;
    const tag = (id: string) => dancerTag(this.#parts, config, id);
    // Handed to `turnView` as a function, since the chase box needs the ranking both with and
    // without the turn shown.
    const board = (turns: readonly Turn[]) => ranking(turns, rank);

    const received = ledger.boards.receivedTimelines(sessionId);
    // Narrows the session to this board. Round ids must rise in the order of opening: with a first
    // round of 12, a free turn with id 9 belongs to a closed board and 15 to this one.
    const rounds = ledger.sessions
      .rounds(sessionId)
      .filter(({ mode }) => mode === 'tu-do')
      .filter(({ id, startedAt }) => (firstRoundId === undefined ? startedAt >= since : id >= firstRoundId));
    // The performer is passed twice, as the name on the turn and as the one under whom her events
    // are looked up.
    const turns = rounds.map((round) => turnOf(round, performerOf(round), received(round, performerOf(round))));
    // If the round isn't found this is -1, so `turn` is undefined and the view shows none, while
    // the ranking remains.
    const shown = rounds.findIndex(({ id }) => id === state.roundId);
    const turn = turns[shown];
    const onReach = rounds[shown]?.config.onReach === 'stop' ? 'stop' : 'continue';
    // An empty order means the whole roster. One that names only people outside the roster leaves
    // nobody, and `next` is null.
    const lineUp = order.length > 0 ? order.filter(inRoster(config)) : config.roster.map(({ id }) => id);
    // Gets all turns of the board, not just the latest: if that performer has left the line-up, it
    // goes on from the one before her.
    const next = nextInOrder(lineUp, turns);
    return {
      phase,
      turns: turns.length,
      rank,
      showScores,
      rows,
      turn: turn ? { ...turnView(turn, turns, board), performer: tag(performer), onReach } : null,
      next: next === null ? null : tag(next),
      ranking: board(turns).map((row, index) => ({
        ...tag(row.id),
        ...row,
        place: index + 1,
        now: phase === 'turn' && row.id === performer,
      })),
    };
  }

  standing(roomId: string, sessionId: string) {
    return this.#match.standing(roomId, sessionId);
  }

  stage({ round }: MatchRound): string[] {
    return [performerOf(round)];
  }

  /**
   * Matters for turns set to stop; the round is then closed as of the gift or bonus that reached
   * the target, not of this call.
   */
  giftCounted(match: MatchRound): void {
    stopAtTarget(this.#core, this.#parts.rounds, match, performerOf(match.round));
  }

  roundOpened({ roomId, sessionId, round }: MatchRound): void {
    // A board that exists keeps its beginning. Only the first turn after a close, or in another
    // session, sets a new one.
    const board = this.#match.of(roomId, sessionId) ?? { sessionId, firstRoundId: round.id, since: round.startedAt };
    this.#match.save(roomId, { ...board, roundId: round.id, performer: performerOf(round), phase: 'turn' });
  }

  roundEnded({ roomId, sessionId }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    // Keeps the round and performer, so the finished turn and its result stay in view until the
    // next one opens.
    if (state) this.#match.save(roomId, { ...state, phase: 'after' });
  }
}
