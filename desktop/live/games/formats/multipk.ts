/*
 * Runs the Multi-PK of a room: it opens and ends the round, shows the standing and hands the
 * winner on to the PK STAR. Starting and ending go through the shared rounds, and the saved match
 * changes in roundOpened and roundEnded, so a round that runs out ends the same way as one ended
 * by hand. Votes are not saved with the match but worked out from the ledger whenever they are
 * needed, which is why a gift assigned later can still change the winner. The MC gets the full
 * view, and multipkPublic takes out what the fog hides before it goes to the widgets.
 */
import type { MultipkView, WidgetMultipkView } from '../../../../common/live/format-views.ts';
import type { RoomLiveConfig } from '../../../../common/live/live-config.ts';
import { refuse } from '../../checks.ts';
import type { LiveCore } from '../../config/live-core.ts';
import { currentSession } from '../../config/room-sessions.ts';
import { deadlineOf, type LedgerRound } from '../../ledger/sessions.ts';
import type { MatchRound, RoundFormat } from '../../session/rounds.ts';
import { dancerTag, type FormatParts, inRoster } from './format-parts.ts';
import { type MatchKind, SavedMatch } from './saved-match.ts';
import { aNumber, anyOf, aText, listOf, recordOf } from './shapes.ts';
import { votesIn } from './votes.ts';

interface MultipkState {
  sessionId: string;
  roundId: number;
  /**
   * Counts the PKs of a session from 1, until the match is closed.
   */
  number: number;
  phase: MultipkView['phase'];
}

/**
 * There is no goesOn, so a match counts as under way only during its round, and other formats may
 * play between two PKs.
 */
const MULTIPK: MatchKind<MultipkState> = {
  key: 'multipkState',
  shape: recordOf<MultipkState>({ sessionId: aText, roundId: aNumber, number: aNumber, phase: anyOf('pk', 'done') }),
  roundOf: ({ roundId }) => roundId,
  inRound: ({ phase }) => phase === 'pk',
  // Null during the round: there is no result to judge again until it has ended.
  resultOf: ({ phase, roundId }) => (phase === 'done' ? roundId : null),
};

/** Multi-PK: three to five Dancers on stage for one round, in which each one's votes are the points she collects. */
export class Multipk implements RoundFormat {
  readonly #core: LiveCore;
  readonly #parts: FormatParts;
  readonly #match: SavedMatch<MultipkState>;

  constructor(core: LiveCore, parts: FormatParts) {
    this.#core = core;
    this.#parts = parts;
    this.#match = new SavedMatch(core, MULTIPK);
  }

  multipkStart(roomId: string): void {
    const { rooms, rounds } = this.#parts;
    const { id: sessionId } =
      currentSession(this.#core.ledger, roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở Multi-PK.');
    rounds.assertNothingRuns(roomId, sessionId, 'multipk');
    const config = rooms.roomConfig(roomId);
    // The line-up is worked out before the round opens, so with too few Dancers nothing is
    // started.
    rounds.openRound(sessionId, 'multipk', config.multipk.roundSec, { stage: lineup(config) });
  }

  multipkEnd(roomId: string): void {
    const state = this.#match.of(roomId);
    if (state?.phase !== 'pk') refuse('Không có lượt PK nào đang chạy.');
    this.#parts.rounds.closeRound(state.sessionId, state.roundId);
  }

  /** The next PK is the first again. */
  multipkClose(roomId: string): void {
    // A running PK is ended first, so that its result is saved and can make a star. Afterwards
    // there would be no match left to take it from.
    if (this.#match.of(roomId)?.phase === 'pk') this.multipkEnd(roomId);
    this.#match.save(roomId, null);
  }

  multipkView(roomId: string, sessionId: string, config: RoomLiveConfig): MultipkView | null {
    const { ledger } = this.#core;
    const state = this.#match.of(roomId, sessionId);
    const round = state && this.#match.round(state);
    // Nothing to show without a match in this session, or when the ledger lacks its round.
    if (!state || !round) return null;
    const { phase, number } = state;
    const { fog, showParticipants } = config.multipk;
    const votesOf = votesIn(ledger, sessionId, round.id);
    const participants = ledger.boards.participants(sessionId, { roundId: round.id });
    // The true leader, also under the fog: this view is the MC's.
    const leaderId = soleLeader(stageOf(round), votesOf);
    return {
      phase,
      number,
      endsAt: round.endedAt === null ? deadlineOf(round) : null,
      endedAt: round.endedAt,
      fog,
      showParticipants,
      slots: stageOf(round).map((id) => ({
        ...dancerTag(this.#parts, config, id),
        votes: votesOf(id),
        participants: participants.get(id) ?? 0,
      })),
      leaderId,
      winnerId: phase === 'done' ? leaderId : null,
    };
  }

  standing(roomId: string, sessionId: string) {
    return this.#match.standing(roomId, sessionId);
  }

  stage({ round }: MatchRound): string[] {
    return stageOf(round);
  }

  roundOpened({ roomId, sessionId, round }: MatchRound): void {
    // A closed match or one of another session gives no number, so the count begins at 1.
    const number = (this.#match.of(roomId, sessionId)?.number ?? 0) + 1;
    this.#match.save(roomId, { sessionId, roundId: round.id, number, phase: 'pk' });
  }

  roundEnded({ roomId, sessionId }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    if (state) this.#saveResult(roomId, { ...state, phase: 'done' });
  }

  /** The winner may be another one once the gifts that waited are assigned, and is named when the fog lifts. */
  judgeAgain(roomId: string): void {
    const state = this.#match.of(roomId);
    // While the PK still runs there is nothing to judge; roundEnded does it at the end.
    if (state?.phase === 'done') this.#saveResult(roomId, state);
  }

  #saveResult(roomId: string, state: MultipkState): void {
    const { sessionId, roundId, number } = state;
    const round = this.#match.round(state);
    const { fog } = this.#parts.rooms.roomConfig(roomId).multipk;
    // Counted anew from the ledger. Null when the round is gone, when nobody has votes, or at a
    // tie.
    const dancerId = round && soleLeader(stageOf(round), votesIn(this.#core.ledger, sessionId, roundId));
    const winner = dancerId === null ? null : { dancerId, key: `${sessionId}:mpk:${number}` };
    // Under the fog the match is saved but the star stays as it is. Judging again without the fog
    // passes the winner on.
    this.#match.saveResult(roomId, state, fog ? null : { sessionId, roundId, winner });
  }
}

/** What the fog hides doesn't reach the widgets at all. */
export function multipkPublic(view: MultipkView): WidgetMultipkView {
  // Without fog the widgets get the very same object, so whatever is added to the MC's view
  // reaches them too.
  if (!view.fog) return view;
  const slots = view.slots.map((slot) => ({
    ...slot,
    votes: null,
    participants: view.showParticipants ? slot.participants : null,
  }));
  return { ...view, slots, leaderId: null, winnerId: null };
}

function lineup(config: RoomLiveConfig): string[] {
  // The roster is checked before the cut to the number of slots. With 3 slots and an order of four
  // whose first is not in the roster, the other three play; cut first, two would be left and the
  // start refused.
  const stage = config.multipk.order.filter(inRoster(config)).slice(0, config.multipk.slots);
  return stage.length >= 3 ? stage : refuse('Multi-PK cần ít nhất 3 Dancer trong thứ tự.');
}

/** Fixed at its start: meanwhile the MC arranges the order for the next one. */
function stageOf({ config: { stage } }: LedgerRound): string[] {
  // A stored stage that isn't a list of texts counts as empty: the view then has no slots and no
  // leader instead of failing.
  return listOf(aText)(stage) ? stage : [];
}

function soleLeader(stage: readonly string[], votesOf: (id: string) => number): string | null {
  // Of an empty stage this is -Infinity, which fails the check for more than 0 below.
  const most = Math.max(...stage.map(votesOf));
  // A second one with the same top score is the rival: votes of 2, 2 and 0 give no leader, 2, 1
  // and 0 give the first.
  const [leader = null, rival] = stage.filter((id) => votesOf(id) === most);
  return most > 0 && rival === undefined ? leader : null;
}
