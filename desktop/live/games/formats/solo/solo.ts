/*
 * Runs a Solo as one base round and, if earned, one fever round, and builds the view of both. The
 * commands open and stop rounds; `roundOpened` and `roundEnded` record what became of them in one
 * saved state per room, so the phase follows the rounds however they end. Scores aren't stored:
 * `soloView` works them out from the ledger's events at each call. `soloFever` relies on that same
 * view to decide whether it may start.
 */
import type { SoloRoundView, SoloView } from '../../../../../common/live/format-views.ts';
import type { RoomLiveConfig } from '../../../../../common/live/live-config.ts';
import { refuse } from '../../../checks.ts';
import type { LiveCore } from '../../../config/live-core.ts';
import { currentSession } from '../../../config/room-sessions.ts';
import { tidy } from '../../../ledger/boards.ts';
import type { ReceivedTimelineEntry } from '../../../ledger/session-boards.ts';
import { deadlineOf, type LedgerRound, roundPeriod } from '../../../ledger/sessions.ts';
import { type MatchRound, type RoundFormat, toRoundView } from '../../../session/rounds.ts';
import { dancerTag, type FormatParts, inRoster } from '../format-parts.ts';
import { type MatchKind, SavedMatch } from '../saved-match.ts';
import { aNumber, anyOf, aText, listOf, orAbsent, orNull, recordOf } from '../shapes.ts';
import { performerOf, turnScore } from '../turn-rules.ts';
import { feverDuration, feverUnlocked, type Ladder, progress } from './solo-rules.ts';

/**
 * Points to the rounds by id and holds no scores. `feverRoundId` stays null until a Fever Time
 * opens.
 */
interface SoloState {
  sessionId: string;
  performer: string;
  phase: SoloView['phase'];
  baseRoundId: number;
  feverRoundId: number | null;
  /** What she has climbed, once her time is over: the settings may be those of the next Solo. */
  ladder?: Ladder;
}

const SOLO: MatchKind<SoloState> = {
  key: 'soloState',
  shape: recordOf<SoloState>({
    sessionId: aText,
    performer: aText,
    phase: anyOf('base', 'after', 'fever', 'done'),
    baseRoundId: aNumber,
    feverRoundId: orNull(aNumber),
    ladder: orAbsent(
      recordOf<Ladder>({
        submode: anyOf('free', 'stage'),
        stages: listOf(recordOf<Ladder['stages'][number]>({ name: aText, target: aNumber })),
      }),
    ),
  }),
  roundOf: lastRoundOf,
  // In 'after' the Solo still goes on, as Fever Time may yet be started, but no round of it is
  // running.
  inRound: ({ phase }) => phase === 'base' || phase === 'fever',
  goesOn: ({ phase }) => phase !== 'done',
};

/** Solo Stage: one Dancer climbs a ladder of levels with every gift that comes, and may earn a Fever Time. */
export class Solo implements RoundFormat {
  readonly #core: LiveCore;
  readonly #parts: FormatParts;
  readonly #match: SavedMatch<SoloState>;

  constructor(core: LiveCore, parts: FormatParts) {
    this.#core = core;
    this.#parts = parts;
    this.#match = new SavedMatch(core, SOLO);
  }

  /**
   * Saves no state itself: `roundOpened` does, from the round's mode and the performer in its
   * config.
   */
  soloStart(roomId: string, performer: string): void {
    const { rooms, rounds } = this.#parts;
    const { id: sessionId } =
      currentSession(this.#core.ledger, roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi mở Solo.');
    rounds.assertNothingRuns(roomId, sessionId, 'solo');
    const config = rooms.roomConfig(roomId);
    if (!inRoster(config)(performer)) refuse('Chọn Dancer biểu diễn Solo.');
    rounds.openRound(sessionId, 'solo', config.solo.baseSec, { performer });
  }

  soloFever(roomId: string): void {
    const { rooms, rounds } = this.#parts;
    const config = rooms.roomConfig(roomId);
    const state = this.#match.of(roomId);
    // The same check that shows the button decides here, so a Fever Time can't start from a phase
    // or score for which the view denies it.
    const view = state && this.soloView(roomId, state.sessionId, config);
    if (!state || !view?.feverAvailable) refuse('Chưa mở được Fever Time.');
    const { sessionId, performer, baseRoundId } = state;
    const { endsAt, endedAt } = view.base;
    // Worked out before the base is stopped, while its remaining time is still known. With 69.8
    // seconds left, `feverSec` 30 and overflow on, this gives 30 + 70 = 100; a base that has
    // already ended adds nothing.
    const seconds = feverDuration(config.solo, endedAt === null ? endsAt : null, this.#core.timers.now());
    // Must come before the new round opens: `roundEnded` tells the two apart by the phase, and
    // would take the end of the base for the end of Fever Time once the phase is 'fever'.
    rounds.stopRound(sessionId, baseRoundId);
    rounds.openRound(sessionId, 'solo-fever', seconds, { performer });
  }

  /** Its result stays on the widgets. */
  soloFinish(roomId: string): void {
    const state = this.#match.of(roomId) ?? refuse('Chưa có Solo.');
    this.#parts.rounds.stopRound(state.sessionId, lastRoundOf(state));
    // Needed after the stop, because the end of a base round alone leads to 'after', from which
    // Fever Time could still be started.
    this.#saveOver(roomId, state, 'done');
  }

  /**
   * Unlike `soloFinish` it accepts a room without a Solo, and it takes the result off the view.
   */
  soloClose(roomId: string): void {
    const state = this.#match.of(roomId);
    if (state) this.#parts.rounds.stopRound(state.sessionId, lastRoundOf(state));
    // Comes last, so that it also clears what `roundEnded` may have saved during the stop.
    this.#match.save(roomId, null);
  }

  /**
   * Null without a Solo in this session, or when the ledger has no base round for it.
   */
  soloView(roomId: string, sessionId: string, config: RoomLiveConfig): SoloView | null {
    const { ledger, timers } = this.#core;
    const state = this.#match.of(roomId, sessionId);
    const baseRound = state && ledger.sessions.round(sessionId, state.baseRoundId);
    if (!state || !baseRound) return null;
    const { phase, performer } = state;
    // A saved ladder replaces only `submode` and `stages`; the other settings, such as
    // `feverEnabled`, stay those of the room. While the base runs there is no ladder, and the
    // spread adds nothing.
    const settings = { ...config.solo, ...state.ladder };
    const { submode, stages, feverEnabled } = settings;
    const received = ledger.boards.receivedTimelines(sessionId);
    const baseEvents = received(baseRound, performer);
    // A running base counts up to now, but not past its own period, even if the timer that ends it
    // is late.
    const baseEnd = baseRound.endedAt ?? Math.min(timers.now(), roundPeriod(baseRound)[1]);
    const base = scored(baseRound, baseEvents);
    const feverRound = state.feverRoundId === null ? null : this.#match.round(state);
    // If base and Fever Time meet at 5000, fever gifts are read from 5001; if Fever Time starts
    // only at 9000, from 9000.
    const fever = feverRound && {
      // Both rounds may hold the millisecond in which one followed the other; its gifts count once.
      ...scored(
        feverRound,
        received({ ...feverRound, startedAt: Math.max(feverRound.startedAt, baseEnd + 1) }, performer),
      ),
      durationSec: toRoundView(feverRound).durationSec,
    };
    const total = tidy(base.score + (fever?.score ?? 0));
    const avatar = this.#parts.idols.dancerAvatar(config, performer);
    // Levels follow the total, so gifts in Fever Time still lift her. Whether Fever Time is
    // available depends on the base events alone.
    return {
      phase,
      submode,
      stages,
      feverEnabled,
      performer: { ...dancerTag(this.#parts, config, performer), avatar },
      base,
      fever,
      total,
      ...progress(settings, total),
      feverAvailable: (phase === 'base' || phase === 'after') && feverUnlocked(settings, baseEvents, baseEnd),
    };
  }

  standing(roomId: string, sessionId: string) {
    return this.#match.standing(roomId, sessionId);
  }

  /** Her score has every gift anyway; in the books those that wait belong to all who are there. */
  stage(): null {
    return null;
  }

  /**
   * A 'solo' round begins a fresh state without a ladder, so it follows the current settings.
   * Another round is taken as Fever Time only if its performer is the one of the saved Solo; the
   * ladder saved at the end of the base is kept.
   */
  roundOpened({ roomId, sessionId, round }: MatchRound): void {
    const performer = performerOf(round);
    const state = this.#match.of(roomId, sessionId);
    if (round.mode === 'solo') {
      this.#match.save(roomId, { sessionId, performer, phase: 'base', baseRoundId: round.id, feverRoundId: null });
    } else if (state?.performer === performer) {
      this.#match.save(roomId, { ...state, phase: 'fever', feverRoundId: round.id });
    }
  }

  /**
   * The phase tells which round has ended: 'base' leads to 'after', and otherwise the Solo is
   * done.
   */
  roundEnded({ roomId, sessionId }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    if (state) this.#saveOver(roomId, state, state.phase === 'base' ? 'after' : 'done');
  }

  #saveOver(roomId: string, state: SoloState, phase: 'after' | 'done'): void {
    const { submode, stages } = this.#parts.rooms.roomConfig(roomId).solo;
    // The first ladder saved wins. If the base ended with a target of 3 and the settings now say
    // 100, the end of Fever Time keeps the 3.
    this.#match.save(roomId, { ...state, phase, ladder: state.ladder ?? { submode, stages } });
  }
}

/**
 * The fever round once there is one, so stopping a Solo reaches the round that may still run.
 */
function lastRoundOf({ baseRoundId, feverRoundId }: SoloState): number {
  return feverRoundId ?? baseRoundId;
}

/**
 * Passes no target because only the total is wanted; `feverUnlocked` looks for the moment of
 * reaching on its own.
 */
function scored(round: LedgerRound, events: readonly ReceivedTimelineEntry[]): SoloRoundView {
  return { score: turnScore(events, null).total, endsAt: deadlineOf(round), endedAt: round.endedAt };
}
