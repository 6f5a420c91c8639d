/*
 * Carries out the MC's commands on a room's tournament and keeps its state in step with the rounds
 * that the ledger records. A command reads the saved state, checks the phase, works out the
 * current stage from settings and ledger, and saves a new state with a log line. Turns take a
 * detour: commands only open or close a round, and `roundOpened` and `roundEnded` then move the
 * phase. A scored stage goes from ready through turns to review and published before the next one
 * opens. Scores are never stored in the state, so late gifts and corrections still count.
 */
import { GIAI_SCENES, type GiaiPhase, type GiaiView } from '../../../../../common/live/giai.ts';
import { PLAIN_ADJUSTMENT } from '../../../../../common/live/ledger-records.ts';
import type { RoomLiveConfig } from '../../../../../common/live/live-config.ts';
import { cut, oneOf, refuse } from '../../../checks.ts';
import type { LiveCore } from '../../../config/live-core.ts';
import { currentSession } from '../../../config/room-sessions.ts';
import type { MatchRound, RoundFormat } from '../../../session/rounds.ts';
import type { FormatParts } from '../format-parts.ts';
import { SavedMatch } from '../saved-match.ts';
import { stopAtTarget } from '../stop-at-target.ts';
import { turnScore } from '../turn-rules.ts';
import { GIAI, type GiaiState } from './giai-state.ts';
import { viewOf } from './giai-view.ts';
import {
  contestantName,
  contestantOf,
  countedRounds,
  newPointsId,
  pointsIdOf,
  type StageRun,
  stageRun,
} from './stage-chain.ts';
import { stageOrder } from './stage-rules.ts';

/**
 * Bounds what is saved; the view shows fewer lines still.
 */
const KEPT_LOG_LINES = 300;

/** Why something can't be done in a phase. */
const NOT_NOW: Readonly<Record<GiaiPhase, string>> = {
  ready: 'Chưa làm được việc này lúc này.',
  between: 'Chưa làm được việc này lúc này.',
  turn: 'Đang có lượt thi. Kết thúc lượt trước.',
  review: 'Đang xem người đi tiếp. Công bố hoặc quay lại chặng.',
  published: 'Chặng đã công bố. Sang chặng sau.',
  done: 'Giải đã kết thúc.',
};

/**
 * Whole points with a sign only below zero: 1200 reads "1.200", and -0.4 reads "0" instead of
 * "-0".
 */
const POINTS = new Intl.NumberFormat('vi-VN', { maximumFractionDigits: 0, signDisplay: 'negative' });
const SIGNED_POINTS = new Intl.NumberFormat('vi-VN', { signDisplay: 'always' });

/** Runs a room's tournament: turn after turn, stage after stage. Its settings may change while it runs. */
export class Giai implements RoundFormat {
  readonly #core: LiveCore;
  readonly #parts: FormatParts;
  readonly #match: SavedMatch<GiaiState>;

  constructor(core: LiveCore, parts: FormatParts) {
    this.#core = core;
    this.#parts = parts;
    this.#match = new SavedMatch(core, GIAI);
  }

  giaiStart(roomId: string): void {
    const { ledger, timers } = this.#core;
    const { id: sessionId } =
      currentSession(ledger, roomId) ?? refuse('Bắt đầu thu quà hoặc gửi quà thử trước khi bắt đầu giải.');
    if (this.isRunning(roomId)) refuse('Giải đang chạy.');
    const { stages, contestants } = this.#setup(roomId);
    const first = stages[0] ?? refuse('Giải chưa có chặng nào.');
    // A chain of unscored acts alone can run without contestants.
    if (contestants.length === 0 && stages.some(({ kind }) => kind === 'tung')) refuse('Giải chưa có thí sinh.');
    // The queue is worked out from a state that isn't saved yet. If anything refuses up to here,
    // no tournament has begun.
    const state = this.#withQueue(roomId, {
      sessionId,
      startedAt: timers.now(),
      lastRoundBefore: ledger.sessions.lastRound(sessionId)?.id ?? 0,
      stage: 0,
      phase: 'ready',
      queue: [],
      current: null,
      roundId: null,
      voids: [],
      results: {},
      scene: 'card',
      seed: Math.floor(Math.random() * 2 ** 31),
      log: [],
    });
    this.#save(roomId, state, `Bắt đầu giải · chặng 1: ${first.name}`);
  }

  /** Null: the next of the queue. Answers the id of the turn's round. */
  giaiTurnStart(roomId: string, contestantId: string | null): number {
    const { rounds } = this.#parts;
    const { state, stage, queue, next } = this.#run(roomId, ['ready', 'between']);
    if (stage.kind !== 'tung') refuse('Chặng này không tính điểm, không có lượt thi.');
    rounds.assertNothingRuns(roomId, state.sessionId, 'giai');
    // `next` is null once everyone has performed, but a contestant named by the MC may still go
    // again.
    const id = contestantId ?? next ?? refuse('Mọi thí sinh của chặng đã thi. Bấm Kết thúc chặng.');
    assertQueued(queue, id);
    const contestantName = this.#name(roomId, id);
    // The state isn't touched here: `roundOpened` sets the phase and the current contestant. Her
    // name, the target and the id for her points go into the round, so the turn keeps them when
    // the settings change midway.
    return rounds.openRound(state.sessionId, 'giai', stage.turnSec, {
      stageId: stage.id,
      contestantId: id,
      contestantName,
      pointsId: newPointsId(this.#core.ledger, state, id, contestantName),
      target: stage.targetOn ? stage.target : null,
      onReach: stage.onReach,
      performer: this.#contestant(roomId, id)?.dancerId ?? null,
    });
  }

  giaiTurnEnd(roomId: string): void {
    // Only closes the round. `roundEnded` then moves the phase on and writes the log line.
    this.#endTurn(this.#run(roomId, ['turn']).state);
  }

  /** The ledger keeps the turn with its gifts and points; it only counts no longer. */
  giaiUndo(roomId: string): void {
    // A running turn is ended first, which makes `roundEnded` save a new state. The state is
    // therefore read again below; saving from the earlier copy would lose that log line.
    this.#endTurn(this.#run(roomId, ['turn', 'between', 'ready']).state);
    const { state, turns } = this.#run(roomId);
    const { roundId, performer, name } = turns.at(-1) ?? refuse('Chặng này chưa có lượt nào để hoàn tác.');
    // `roundId` may go on naming the voided round. As voided rounds aren't counted, the view finds
    // no turn for it.
    this.#save(
      roomId,
      { ...state, phase: 'between', current: null, voids: [...state.voids, roundId] },
      `Hoàn tác lượt · ${this.#name(roomId, performer, name)} (không tính lượt đó)`,
    );
  }

  giaiSkip(roomId: string, contestantId: string): void {
    const { state, queue: before } = this.#run(roomId, ['ready', 'between', 'turn']);
    assertQueued(before, contestantId);
    // Skipping A in A, B, C gives B, C, A. This is allowed during a turn, since whoever is on
    // stage is held in `current` and not by her place here.
    const queue = [...before.filter((id) => id !== contestantId), contestantId];
    this.#save(roomId, { ...state, queue }, `Dời xuống cuối · ${this.#name(roomId, contestantId)}`);
  }

  giaiReorder(roomId: string, first: readonly string[] | null): void {
    const { state, queue } = this.#run(roomId, ['ready', 'between', 'turn']);
    // `first` may name just some of the queue. The others follow in the order they had: C put
    // first in B, C, A gives C, B, A.
    if (!first || !isChoice(first, queue)) refuse('Thứ tự không hợp lệ.');
    this.#save(roomId, { ...state, queue: [...new Set([...first, ...queue])] }, 'MC đổi thứ tự lên sân');
  }

  /** The points count in her latest turn of the stage, running or ended. */
  giaiAdjust(roomId: string, contestantId: string, points: number, why = ''): void {
    const { ledger, timers } = this.#core;
    const { state, turns } = this.#run(roomId, ['turn', 'between', 'ready', 'review']);
    if (!Number.isSafeInteger(points) || points === 0) refuse('Nhập số điểm cộng hoặc trừ.');
    // After a retake this is the later turn. The points are booked under the id fixed in that
    // round, which need not be the contestant's own.
    const { roundId, pointsId: dancerId } =
      turns.findLast(({ performer }) => performer === contestantId) ??
      refuse('Thí sinh này chưa có lượt nào ở chặng này.');
    const reason = cut(why.trim(), 200) || PLAIN_ADJUSTMENT;
    ledger.corrections.adjust(state.sessionId, { dancerId, points, roundId, actor: 'mc', reason, at: timers.now() });
    try {
      // Must come before `giftCounted`, which can end the turn and save the phase `between`.
      // Saving this older state afterwards would put the phase back to `turn`.
      this.#save(
        roomId,
        state,
        `MC ${SIGNED_POINTS.format(points)} cho ${this.#name(roomId, contestantId)} · ${reason}`,
      );
    } finally {
      // The points are in the ledger by now, so the target is checked even if saving the log line
      // failed.
      this.#parts.rounds.giftCounted(state.sessionId);
    }
  }

  /** Also before everyone has performed. */
  giaiReview(roomId: string): void {
    const { state, stage } = this.#run(roomId, ['ready', 'between']);
    if (stage.kind !== 'tung') refuse('Chặng này không tính điểm.');
    this.#save(
      roomId,
      { ...state, phase: 'review', scene: 'rank' },
      `Kết thúc chặng ${stage.name} · xem người đi tiếp`,
    );
  }

  giaiBack(roomId: string): void {
    // Nothing has been published yet, so there is no result to take back. The scene stays as it
    // is, and no log line is written.
    this.#match.save(roomId, { ...this.#run(roomId, ['review']).state, phase: 'between' });
  }

  /** `chosen`: who goes on; null leaves it to the stage's rule. */
  giaiPublish(roomId: string, chosen: readonly string[] | null): void {
    const { state, stage, entrants, ranking, proposal } = this.#run(roomId, ['review', 'ready', 'between']);
    const isScored = stage.kind === 'tung';
    // An unscored act has no ranking to look at and is published straight from `ready`.
    if (isScored && state.phase !== 'review') refuse('Bấm Kết thúc chặng để xem người đi tiếp trước.');
    const going = chosen ?? proposal;
    const field = (isScored ? ranking : entrants).map(({ id }) => id);
    if (!isChoice(going, field)) refuse('Danh sách đi tiếp không hợp lệ.');
    // For a scored stage the ranking decides the order, whatever order the MC chose them in. An
    // unscored act has no ranking, so the given order is kept.
    const advanced = isScored ? field.filter((id) => going.includes(id)) : [...going];
    // Kept by stage id and not by place, so a stage put in this one's position later doesn't take
    // over its result.
    const results = { ...state.results, [stage.id]: { advanced, at: this.#core.timers.now() } };
    this.#save(
      roomId,
      { ...state, phase: 'published', results, scene: isScored ? 'announce' : state.scene },
      isScored ? `Công bố ${stage.name}: ${advanced.length} người đi tiếp` : `Xong ${stage.name}`,
    );
  }

  giaiNext(roomId: string): void {
    const { state } = this.#run(roomId, ['published']);
    const stage = state.stage + 1;
    // The chain is read anew, so a stage that was added during the last one is still played.
    const following = this.#setup(roomId).stages[stage];
    if (!following) {
      // `stage` stays on the last one, which lets the final ranking be shown until the tournament
      // is closed.
      this.#save(roomId, { ...state, phase: 'done', scene: 'rank' }, 'Giải kết thúc');
      return;
    }
    const scene = following.kind === 'tung' ? 'rank' : state.scene;
    // The new place must be in the state before the queue is made, since both the entrants and the
    // drawing of lots depend on it.
    const opened = this.#withQueue(roomId, { ...state, stage, phase: 'ready', current: null, roundId: null, scene });
    this.#save(roomId, opened, `Sang chặng ${stage + 1}: ${following.name}`);
  }

  giaiScene(roomId: string, scene: string): void {
    const { state } = this.#run(roomId);
    this.#match.save(roomId, { ...state, scene: oneOf(scene, GIAI_SCENES, 'Cảnh widget không hợp lệ.') });
  }

  /**
   * Reads the saved state directly, because `#run` would refuse when the stage has gone from the
   * settings. The turn is ended while the state still exists; otherwise `roundEnded` would find
   * nothing to log it in.
   */
  giaiClose(roomId: string): void {
    const state = this.#match.of(roomId);
    if (state) this.#endTurn(state);
    this.#match.save(roomId, null);
  }

  giaiView(roomId: string, sessionId: string, config: RoomLiveConfig): GiaiView | null {
    const state = this.#match.of(roomId, sessionId);
    return state && viewOf(this.#parts, config, state, stageRun(this.#core.ledger, config.giai, state));
  }

  /** Also after its last stage, until it is closed. */
  isRunning(roomId: string): boolean {
    return this.#match.of(roomId) !== null;
  }

  /** The contestants and stages that have a turn, a place in the queue or a result in the running tournament. */
  spentIds(roomId: string): string[] {
    // Rounds that were undone aren't counted, so they hold no ids back. With no tournament
    // running, nothing is spent.
    const state = this.#match.of(roomId);
    if (!state) return [];
    const rounds = countedRounds(this.#core.ledger, state);
    return [
      ...state.queue,
      ...rounds.flatMap((round) => [contestantOf(round), String(round.config.stageId)]),
      ...Object.entries(state.results).flatMap(([stageId, { advanced }]) => [stageId, ...advanced]),
    ];
  }

  standing(roomId: string, sessionId: string) {
    return this.#match.standing(roomId, sessionId);
  }

  stage({ round: { config } }: MatchRound): string[] | null {
    // Set when the turn was opened, and null there if the contestant had no dancer.
    return typeof config.performer === 'string' ? [config.performer] : null;
  }

  giftCounted(match: MatchRound): void {
    stopAtTarget(this.#core, this.#parts.rounds, match, pointsIdOf(match.round));
  }

  roundOpened({ roomId, sessionId, round }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    // Looked up without refusing: this answers a round that is already open, so a missing stage is
    // passed over instead of raised as an error.
    const run = state && stageRun(this.#core.ledger, this.#setup(roomId), state);
    // After several failed saves the file may hold an earlier stage.
    if (!state || !run || run.stage.id !== round.config.stageId) return;
    const id = contestantOf(round);
    // The round just opened is left out, or a first turn could be taken for a retake.
    const isRetake = run.turns.some(({ performer, roundId }) => performer === id && roundId !== round.id);
    const name = this.#name(roomId, id);
    this.#save(
      roomId,
      { ...state, phase: 'turn', current: id, roundId: round.id, scene: state.scene === 'off' ? 'off' : 'card' },
      isRetake ? `Thi lại · ${name}` : `Lượt bắt đầu · ${name}`,
    );
  }

  roundEnded({ roomId, sessionId, round }: MatchRound): void {
    const state = this.#match.of(roomId, sessionId);
    // The stage isn't looked at here, so a turn can end properly even after its stage was removed
    // from the settings.
    if (!state) return;
    const id = contestantOf(round);
    const { total } = turnScore(this.#core.ledger.boards.receivedTimelines(sessionId)(round, pointsIdOf(round)), null);
    // The name stored in the round serves when she left the list during her turn.
    const line = `Lượt kết thúc · ${this.#name(roomId, id, contestantName(round))} · ${POINTS.format(total)} điểm`;
    this.#save(roomId, { ...state, phase: 'between' }, line);
  }

  /** The run with its current stage. `phases`: those in which it must be. */
  #run(roomId: string, phases?: readonly GiaiPhase[]): StageRun & { state: GiaiState } {
    const state = this.#match.of(roomId) ?? refuse('Chưa bắt đầu giải.');
    // The phase is checked before the stage, so in a wrong phase the MC is told about that and not
    // about a changed chain.
    if (phases && !phases.includes(state.phase)) refuse(NOT_NOW[state.phase]);
    return { state, ...this.#stageRun(roomId, state) };
  }

  #stageRun(roomId: string, state: GiaiState): StageRun {
    const run = stageRun(this.#core.ledger, this.#setup(roomId), state);
    return run ?? refuse('Chặng không còn trong giải (chuỗi chặng đã đổi).');
  }

  /** Made once, when a stage begins: from then on only the MC changes it. */
  #withQueue(roomId: string, state: GiaiState): GiaiState {
    const { stage, entrants } = this.#stageRun(roomId, state);
    // Adding the stage's place gives each stage its own draw, while the same state gives the same
    // one again. An unscored act has no queue.
    return { ...state, queue: stage.kind === 'tung' ? stageOrder(stage, entrants, state.seed + state.stage) : [] };
  }

  #endTurn({ sessionId, phase, roundId }: GiaiState): void {
    // A turn that has ended keeps its `roundId`, so the phase must be checked as well. Outside a
    // turn this does nothing, which lets undo and close call it freely.
    if (phase === 'turn' && roundId !== null) this.#parts.rounds.closeRound(sessionId, roundId);
  }

  #save(roomId: string, state: GiaiState, text: string): void {
    // Drops the oldest lines beyond the limit. The caller's state isn't changed; the new log goes
    // into a copy.
    const log = [...state.log, { at: this.#core.timers.now(), text }].slice(-KEPT_LOG_LINES);
    this.#match.save(roomId, { ...state, log });
  }

  #setup(roomId: string) {
    // Read at each call and not held, so changes to the settings take effect in a running
    // tournament.
    return this.#parts.rooms.roomConfig(roomId).giai;
  }

  #contestant(roomId: string, contestantId: string) {
    return this.#setup(roomId).contestants.find(({ id }) => id === contestantId);
  }

  /** `before`: what she was called in her turn, should she have left the list. */
  #name(roomId: string, contestantId: string, before = contestantId): string {
    return this.#contestant(roomId, contestantId)?.name ?? before;
  }
}

function assertQueued(queue: readonly string[], contestantId: string): void {
  if (!queue.includes(contestantId)) refuse('Thí sinh này không thi ở chặng này.');
}

/** Whether the ids are some of these, none twice. */
function isChoice(ids: readonly string[], from: readonly string[]): boolean {
  // ['c1', 'c1'] fails because its set has one member and the list two. An empty list passes, so a
  // stage can be published with nobody going on.
  return new Set(ids).size === ids.length && ids.every((id) => from.includes(id));
}
