/*
 * Runs the Duel matches of the rooms: the host's commands, the rounds they open and the view that
 * is shown. A command checks the phase and either saves a new state, worked out by the pure
 * functions of duel-rules, or opens a round whose config carries the pair. The phase then moves on
 * through the round callbacks: roundOpened turns 'ready' into 'bout', or a lost bout into
 * 'revive', and roundEnded counts the votes in the ledger and saves the result. A saved result can
 * still be judged again until duelNext leaves it.
 */
import type { DuelPair } from '../../../../../common/live/format-actions.ts';
import type { DuelView } from '../../../../../common/live/format-views.ts';
import { everyDancer, type RoomLiveConfig } from '../../../../../common/live/live-config.ts';
import { refuse, whole } from '../../../checks.ts';
import type { LiveCore } from '../../../config/live-core.ts';
import { currentSession } from '../../../config/room-sessions.ts';
import { ownValue } from '../../../ledger/rules.ts';
import { deadlineOf } from '../../../ledger/sessions.ts';
import { type MatchRound, playedIn, type RoundFormat } from '../../../session/rounds.ts';
import { dancerTag, type FormatParts, inRoster } from '../format-parts.ts';
import type { PkResult } from '../pk-star.ts';
import { type MatchKind, SavedMatch } from '../saved-match.ts';
import { aFlag, aNumber, anyOf, aText, listOf, mapOf, orAbsent, orNull, recordOf } from '../shapes.ts';
import { votesIn } from '../votes.ts';
import {
  callUp,
  type DuelBout,
  type DuelState,
  finishBout,
  finishRevive,
  type Judged,
  judgeAgain,
  next,
  pick,
  ready,
} from './duel-rules.ts';

/**
 * Serves for a bout's winner too, which takes the same three words.
 */
const aTiePolicy = anyOf('defender', 'challenger', 'draw');
const aPointMode = anyOf('own', 'split', 'defender');

/**
 * A stored match has to fit this shape to be taken up again. Fields under orAbsent may be missing
 * altogether, while the challenger is stored as null when there is none.
 */
const DUEL: MatchKind<DuelState> = {
  key: 'duelState',
  shape: recordOf<DuelState>({
    sessionId: aText,
    phase: anyOf('ready', 'bout', 'result', 'revive', 'done'),
    defender: aText,
    challenger: orNull(aText),
    queue: listOf(aText),
    streak: aNumber,
    bouts: listOf(
      recordOf<DuelBout>({
        number: aNumber,
        roundId: aNumber,
        defender: aText,
        challenger: aText,
        votes: recordOf({ defender: aNumber, challenger: aNumber }),
        winner: aTiePolicy,
        revived: aFlag,
        revive: orAbsent(recordOf({ target: aNumber, votes: aNumber, success: aFlag })),
      }),
    ),
    points: mapOf(aNumber),
    roundId: orAbsent(aNumber),
    reviveAvailable: aFlag,
    reviveTarget: orAbsent(aNumber),
    judged: orAbsent(
      recordOf<Judged>({
        tiePolicy: aTiePolicy,
        pointMode: aPointMode,
        reviveStreak: aNumber,
        points: mapOf(aNumber),
        revivePointMode: orAbsent(aPointMode),
      }),
    ),
  }),
  roundOf: ({ roundId = null }) => roundId,
  // The phases whose round is still open. In the others roundId may still name the last round,
  // which has ended.
  inRound: ({ phase }) => phase === 'bout' || phase === 'revive',
  goesOn: ({ phase }) => phase !== 'done',
  // Only a match standing at 'result' has one. During a revive this is null, although the bout is
  // already in the list.
  resultOf: ({ phase, bouts }) => (phase === 'result' && bouts.at(-1)?.roundId) || null,
};

/** Duel Dance: bout after bout, each a round in which a side's votes are the points that its Dancer collects. */
export class Duel implements RoundFormat {
  readonly #core: LiveCore;
  readonly #parts: FormatParts;
  readonly #match: SavedMatch<DuelState>;

  constructor(core: LiveCore, parts: FormatParts) {
    this.#core = core;
    this.#parts = parts;
    this.#match = new SavedMatch(core, DUEL);
  }

  /** Opens a new match, also in the place of one that is under way. */
  duelReady(roomId: string, pair?: DuelPair): void {
    const { rooms, rounds } = this.#parts;
    const { id } =
      currentSession(this.#core.ledger, roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở Duel.');
    // Checked before the save, since the new state takes the place of the old one and a round
    // still running would lose its match.
    rounds.assertNothingRuns(roomId, id, 'duel');
    const config = rooms.roomConfig(roomId);
    // Whoever is on break is left out of the queue from the start. Without a pair, ready gets
    // undefined in its place and has only the order to go by.
    this.#match.save(roomId, ready(id, config.duel.order.filter(inRoster(config)), pair && checkPair(config, pair)));
  }

  duelPick(roomId: string, pair: DuelPair): void {
    const state = this.#match.of(roomId);
    if (!state) {
      this.duelReady(roomId, pair);
      return;
    }
    // The result must be left through duelNext first. Until then it can be judged again, and a new
    // pair would replace the state it is judged from.
    if (state.phase === 'result') refuse('Bấm Lượt tiếp trước, rồi đổi cặp PK.');
    if (DUEL.inRound(state)) refuse('Lượt đang đấu. Kết thúc lượt trước khi đổi cặp PK.');
    this.#match.save(roomId, pick(state, checkPair(this.#parts.rooms.roomConfig(roomId), pair)));
  }

  duelStart(roomId: string): void {
    const state = this.#match.of(roomId);
    // Covers a room without a match as well, where the phase is undefined.
    if (state?.phase !== 'ready') refuse('Bấm Chuẩn bị Duel trước.');
    const { sessionId, defender, challenger } = state;
    // Checked again here, as either of the two may have gone on break since the pair was set.
    if (challenger === null || ![defender, challenger].every(inRoster(this.#parts.rooms.roomConfig(roomId)))) {
      refuse('Có Dancer của lượt này đang nghỉ. Chờ Dancer trở lại, hoặc chọn cặp PK khác.');
    }
    const { boutSec } = this.#settings(roomId);
    // The phase is not saved here. The round carries the pair in its config, and roundOpened
    // compares it with the saved state before moving to 'bout', which also lets a restart catch up
    // on a round that the file missed.
    this.#parts.rounds.openRound(sessionId, 'duel', boutSec, { defender, challenger });
  }

  /** `votes`: how many the beaten defender needs to keep the stage. */
  duelRevive(roomId: string, votes: unknown): void {
    const state = this.#match.of(roomId);
    if (state?.phase !== 'result' || !state.reviveAvailable) refuse('Lượt này không được hồi sinh.');
    const target = whole(votes, 1, Number.MAX_SAFE_INTEGER, 'Nhập số phiếu cần để hồi sinh.');
    const { sessionId, defender } = state;
    const { reviveSec } = this.#settings(roomId);
    // The target travels with the round too, and roundOpened copies it into the state.
    this.#parts.rounds.openRound(sessionId, 'duel-revive', reviveSec, { defender, target });
  }

  duelNext(roomId: string): void {
    const state = this.#match.of(roomId);
    const bout = state?.bouts.at(-1);
    if (state?.phase !== 'result' || !bout) refuse('Chưa có kết quả lượt này.');
    const config = this.#parts.rooms.roomConfig(roomId);
    // The rules get two tests: who can play now, and who is at least still in the room, on break
    // or not.
    this.#match.save(roomId, next(state, bout, inRoster(config), inRoom(config)));
  }

  /** A bout that still runs gets no result. */
  duelEnd(roomId: string): void {
    const { ledger } = this.#core;
    const session = currentSession(ledger, roomId);
    const round = session && ledger.sessions.currentRound(session.id);
    // A round that belongs to another game is left running. The match is dropped in either case,
    // also when no session is open.
    if (session && round && playedIn(round) === 'duel') this.#parts.rounds.stopRound(session.id, round.id);
    this.#match.save(roomId, null);
  }

  duelView(roomId: string, sessionId: string, config: RoomLiveConfig): DuelView | null {
    const state = this.#match.of(roomId, sessionId);
    if (!state) return null;
    const { phase, bouts, streak, reviveAvailable, reviveTarget = 0 } = state;
    const round = this.#match.round(state);
    // Votes are counted live only while a round is open. In the other phases votesOf gives 0 and
    // the figures come from the judged bout.
    const running = DUEL.inRound(state) ? round : null;
    const votesOf = running ? votesIn(this.#core.ledger, sessionId, running.id) : () => 0;
    // In 'ready' and 'bout' the last bout in the list is the previous one, so it must not be shown
    // as the current result. With two bouts played, a match in 'bout' shows number 3, and at its
    // result it shows that third bout itself.
    const judged = phase === 'ready' || phase === 'bout' ? undefined : bouts.at(-1);
    // A judged bout names its own pair, so the view stays with those who danced it.
    const { defender, challenger } = judged ?? state;
    return {
      phase,
      bout: judged?.number ?? bouts.length + 1,
      streak,
      queue: state.queue.filter(inRoom(config)).length,
      tiePolicy: config.duel.tiePolicy,
      pointMode: config.duel.pointMode,
      reviveAvailable,
      defender: dancerTag(this.#parts, config, defender),
      challenger: challenger === null ? null : dancerTag(this.#parts, config, challenger),
      votes: judged?.votes ?? { defender: votesOf(defender), challenger: votesOf(challenger ?? '') },
      winner: judged?.winner ?? null,
      revive: phase === 'revive' ? { target: reviveTarget, votes: votesOf(defender) } : (judged?.revive ?? null),
      endsAt: running && deadlineOf(running),
      endedAt: running ? null : (round?.endedAt ?? null),
      points: matchBoard(state, config),
    };
  }

  standing(roomId: string, sessionId: string) {
    return this.#match.standing(roomId, sessionId);
  }

  /**
   * Those on stage share what the round splits, so nobody is named until there is a challenger.
   */
  stage({ roomId, sessionId }: MatchRound): string[] | null {
    const state = this.#match.of(roomId, sessionId);
    return state?.challenger ? [state.defender, state.challenger] : null;
  }

  roundOpened({ roomId, sessionId, round: { id: roundId, mode, config } }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    // After several failed saves the file may hold an earlier pair.
    if (!state || state.defender !== config.defender) return;
    // The check of phase and challenger makes a repeated call harmless: once the bout is saved,
    // the phase is no longer 'ready'.
    if (mode === 'duel' && state.phase === 'ready' && state.challenger === config.challenger) {
      this.#match.save(roomId, { ...state, phase: 'bout', roundId });
    } else if (mode === 'duel-revive' && state.reviveAvailable) {
      this.#match.save(roomId, { ...state, phase: 'revive', roundId, reviveTarget: Number(config.target) });
    }
  }

  roundEnded({ roomId, sessionId, round }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    if (!state?.challenger) return;
    const { defender, challenger } = state;
    // Counted from the ledger by round id rather than kept in the state, so a round whose end was
    // missed gives the same votes after a restart.
    const votesOf = votesIn(this.#core.ledger, sessionId, round.id);
    const votes = { defender: votesOf(defender), challenger: votesOf(challenger) };
    const settings = this.#settings(roomId);
    // In a revive only the defender's votes count, and finishRevive measures them against the
    // target in the state.
    const judged =
      state.phase === 'bout'
        ? finishBout(state, settings, { roundId: round.id, defender, challenger, votes })
        : finishRevive(state, settings.pointMode, votes.defender);
    this.#match.saveResult(roomId, judged, resultOf(judged));
  }

  /** Gifts that waited for the MC may turn a result, until he goes on from it. Then whoever goes on break makes way. */
  judgeAgain(roomId: string): void {
    const state = this.#match.of(roomId);
    if (state?.phase === 'ready') {
      const called = callUp(state, inRoster(this.#parts.rooms.roomConfig(roomId)));
      // This runs after every change of books or settings, so it saves only when the call has
      // changed the challenger.
      if (called.challenger !== state.challenger) this.#match.save(roomId, called);
    }
    if (state?.phase !== 'result') return;
    // Calls the imported rule, not this method. It gets a counter by round id, so that it can
    // recount earlier rounds as well.
    const judged = judgeAgain(state, (roundId) => votesIn(this.#core.ledger, state.sessionId, roundId));
    this.#match.saveResult(roomId, judged, resultOf(judged));
  }

  #settings(roomId: string) {
    return this.#parts.rooms.roomConfig(roomId).duel;
  }
}

/** There or on break. */
function inRoom(config: RoomLiveConfig): (id: string) => boolean {
  return (id) => inRoster(config)(id) || config.onBreak.includes(id);
}

function checkPair(config: RoomLiveConfig, pair: DuelPair): DuelPair {
  const areThere = [pair.defender, pair.challenger].every(inRoster(config));
  return areThere ? pair : refuse('Dancer được chọn không còn trong phòng.');
}

/**
 * The result of the last bout, with a null winner for a draw. The key holds the session, the bout
 * number and the winning side, such as '<session>:duel:2:challenger'. Judging again with the same
 * outcome thus gives the same key, and a turned result gives another.
 */
function resultOf({ sessionId, bouts }: DuelState): PkResult | null {
  const bout = bouts.at(-1);
  if (!bout) return null;
  const { roundId, number, winner } = bout;
  const star = winner !== 'draw' && { dancerId: bout[winner], key: `${sessionId}:duel:${number}:${winner}` };
  return { sessionId, roundId, winner: star || null };
}

function matchBoard(state: DuelState, config: RoomLiveConfig): DuelView['points'] {
  return everyDancer(config)
    .flatMap(({ id, name, color }) => {
      // Whoever has no entry is left out, but an entry of 0 stays. With points { an: 3, binh: 0 }
      // the board lists an and binh, not chi. Equal points keep the order of everyDancer, as the
      // sort is stable.
      const points = ownValue(state.points, id);
      return points === undefined ? [] : { id, name, color, points };
    })
    .sort((a, b) => b.points - a.points);
}
