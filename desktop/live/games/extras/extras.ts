/*
 * Runs the timer, lucky draw and vote of each room and adds the counts of its session for the
 * view. A room's state is read from the stored `extrasState` at its first use and then kept in
 * `#states`. Actions work out the new part first and pass it to `#save`, which replaces the state,
 * stores it and emits `changed`. A `Vote` is different: it counts in place, inside the state
 * object that holds it.
 */
import type { ExtrasSettings } from '../../../../common/live/extras-settings.ts';
import type { ExtrasView, LuckyWinner } from '../../../../common/live/overlay-state.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import { refuse } from '../../checks.ts';
import type { LiveCore } from '../../config/live-core.ts';
import type { RoomConfigs } from '../../config/room-configs.ts';
import { currentSession, validRoom } from '../../config/room-sessions.ts';
import { entryOf } from '../../entry-of.ts';
import { type Comment, type InteractionCounts, NO_INTERACTIONS } from '../../session/interactions.ts';
import { drawState, type LuckyDrawState, luckyDraw, savedDraw } from './lucky-draw.ts';
import { giftCounterView, goalView } from './progress.ts';
import { savedTimer, type TimerState, timerStep, timerView } from './timer.ts';
import { Vote, votingView } from './vote.ts';

/**
 * Viewers ranked beyond this limit can't be drawn.
 */
const MOST_CANDIDATES = 100_000;

/** Only the draw belongs to a session: a timer and a vote go on into the next one. */
interface ExtrasState {
  readonly timer: TimerState | null;
  readonly luckyDraw: LuckyDrawState | null;
  readonly voting: Vote | null;
}

interface ExtrasParts {
  rooms: RoomConfigs;
  interactions: InteractionCounts;
}

/** The tools beside a room's games: a timer, a gift counter, goals, a lucky draw and a vote. They survive a restart. */
export class Extras {
  readonly #core: LiveCore;
  readonly #parts: ExtrasParts;
  /** By room. */
  readonly #states = new Map<string, ExtrasState>();

  constructor(core: LiveCore, parts: ExtrasParts) {
    this.#core = core;
    this.#parts = parts;
  }

  /**
   * Without a session the gifts, likes, winners and candidates are empty, but the timer and the
   * vote are shown as they stand.
   */
  toolsView(roomId: string, sessionId: string | null): Omit<ExtrasView, 'profileBorder' | 'groupGifts' | 'special'> {
    const { ledger, timers } = this.#core;
    const settings = this.#settings(roomId);
    const { timer, voting } = this.#state(roomId);
    const received = sessionId ? ledger.boards.giftCounts(sessionId) : new Map();
    const interactions = sessionId ? this.#parts.interactions.interactionsOf(sessionId) : NO_INTERACTIONS;
    const { title, minDiamonds } = settings.luckyDraw;
    const draw = this.#draw(roomId, sessionId);
    return {
      timer: timerView(timer, settings.timer, timers.now()),
      giftCounter: giftCounterView(settings.giftCounter, received),
      goal: goalView(settings.goal, received, interactions),
      luckyDraw: {
        title,
        winners: draw?.winners ?? [],
        // Another title names the next prize. A draw of an older version has kept none.
        last: (draw?.title ?? title) === title ? (draw?.last ?? null) : null,
        candidates: sessionId ? ledger.boards.gifters(sessionId, minDiamonds) : 0,
      },
      voting: votingView(voting, settings.voting),
      interactions,
      likers: (sessionId ? ledger.audience.likers(sessionId) : []).map(({ userId, uniqueId, nickname, likes }) => ({
        userId,
        name: nickname || uniqueId || 'Khách',
        likes,
      })),
    };
  }

  /** `seconds`: what `add` adds. */
  timerAction(roomId: string, action: string, seconds = 0): ExtrasView['timer'] {
    const settings = this.#settings(roomId).timer;
    const now = this.#core.timers.now();
    // An unknown action throws here, before anything is saved.
    const timer = timerStep(this.#state(roomId).timer, action, now, settings.durationSec, seconds);
    this.#save(roomId, { timer });
    return timerView(timer, settings, now);
  }

  /** Draws one of the viewers who sent gifts. */
  luckyDraw(roomId: string): LuckyWinner {
    const { ledger, timers } = this.#core;
    const { id } = currentSession(ledger, roomId) ?? refuse('Chưa có phiên thu quà để rút thăm.');
    const settings = this.#settings(roomId).luckyDraw;
    // Without a round `roundId` is undefined, and the gifts of the whole session count.
    const round = settings.scope === 'round' ? ledger.sessions.lastRound(id) : null;
    const candidates = ledger.boards.viewerRanking(id, { roundId: round?.id, limit: MOST_CANDIDATES });
    // All winners of this session, whatever prize they won, so that nobody is drawn twice.
    const earlier = this.#draw(roomId, id)?.winners ?? [];
    const winner = { ...luckyDraw(settings, candidates, earlier, Math.random), at: timers.now() };
    // The title is kept with the draw so that `toolsView` can tell whether the last winner belongs
    // to the prize now set.
    this.#save(roomId, { luckyDraw: drawState(id, [...earlier, winner], settings.title) });
    return winner;
  }

  luckyReset(roomId: string): void {
    // Forgets the earlier winners too, so they can be drawn again.
    this.#save(roomId, { luckyDraw: null });
  }

  votingAction(roomId: string, action: string): void {
    this.#save(roomId, { voting: this.#voteAfter(roomId, action) });
  }

  /** Counts a comment while a vote is open. It is saved and shown with the session's interactions, within a second. */
  voteComment(roomId: string, comment: Comment): void {
    const state = this.#state(roomId);
    // `count` changes the vote itself and answers whether the comment counted, so most comments
    // needn't cause a save.
    if (!state.voting?.count(this.#settings(roomId).voting, comment)) return;
    // After a restart the file still holds the vote as it was read, and not the one that counts on.
    if (this.#core.config.state(roomId, 'extrasState') !== state) this.#save(roomId, {});
  }

  #voteAfter(roomId: string, action: string): Vote | null {
    const now = this.#core.timers.now();
    const vote = this.#state(roomId).voting;
    switch (action) {
      case 'start':
        // Replaces the vote before it, open or ended, with all its counts.
        return new Vote(now);
      case 'end':
        if (!vote) refuse('Chưa có bình chọn nào.');
        // The settings go in so that the ended vote can hold on to the title and options it was
        // held with.
        vote.end(now, this.#settings(roomId).voting);
        return vote;
      case 'reset':
        return null;
      default:
        refuse('Thao tác bình chọn không hợp lệ.');
    }
  }

  #draw(roomId: string, sessionId: string | null): LuckyDrawState | null {
    const draw = this.#state(roomId).luckyDraw;
    // A draw of another session counts as none. It stays stored until the next draw or a reset
    // overwrites it.
    return draw?.sessionId === sessionId ? draw : null;
  }

  #settings(roomId: string): ExtrasSettings {
    return this.#parts.rooms.roomConfig(roomId).extras;
  }

  #state(roomId: string): ExtrasState {
    return entryOf(this.#states, validRoom(roomId), () => {
      // Read once per room. If nothing usable is stored, the three readers get undefined and start
      // without progress.
      const stored = this.#core.config.state(roomId, 'extrasState');
      const { timer, luckyDraw, voting } = isRecord(stored) ? stored : {};
      return { timer: savedTimer(timer), luckyDraw: savedDraw(luckyDraw), voting: Vote.saved(voting) };
    });
  }

  #save(roomId: string, change: Partial<ExtrasState>): void {
    const { config, events } = this.#core;
    // Even an empty change makes a new object. `voteComment` needs that: it compares by identity
    // to see whether the stored state is the one that counts on.
    const extrasState = { ...this.#state(roomId), ...change };
    this.#states.set(roomId, extrasState);
    try {
      config.setStates(roomId, { extrasState });
    } finally {
      // Memory already holds the new state, so the widgets are told even when storing fails; the
      // error still reaches the caller.
      events.emit('changed', { roomId });
    }
  }
}
