import { type AutoHideStatus, type AutoHideView, backgroundHidden } from '../../../common/live/auto-hide.ts';
import type { GameplayGiftView } from '../../../common/live/overlay-state.ts';
import type { LiveCore } from '../config/live-core.ts';
import type { RoomConfigs } from '../config/room-configs.ts';
import type { Rounds } from '../session/rounds.ts';
import type { Timer } from '../timers.ts';
import {
  type HideState,
  hideView,
  NOTHING_HIDES,
  nextChange,
  type Playing,
  toggled,
  withCountdowns,
  withMode,
  withPlaying,
} from './hide-state.ts';

/** A timer may fire a little early by the clock. */
const MARGIN_MS = 20;

interface AutoHideParts {
  rooms: RoomConfigs;
  rounds: Rounds;
  /** The room's special gifts, with their countdowns. */
  gameplay(roomId: string): readonly GameplayGiftView[];
}

/** Keeps the background widgets out of the performers' way, and brings them back. A restart forgets what hid. */
export class AutoHide {
  readonly #core: LiveCore;
  readonly #parts: AutoHideParts;
  /** Both by room. */
  readonly #states = new Map<string, HideState>();
  readonly #timers = new Map<string, { timer: Timer; at: number }>();
  #latest = 0;

  constructor(core: LiveCore, parts: AutoHideParts) {
    this.#core = core;
    this.#parts = parts;
  }

  /** Looks which format runs. One that has ended counts for a while from the moment when this saw it end. */
  noteMode(roomId: string): void {
    const mode = this.#parts.rounds.activeMode(roomId);
    this.#step(roomId, (state, now) => withMode(state, mode, now));
  }

  view(roomId: string, gameplay = this.#parts.gameplay(roomId)): AutoHideView {
    this.noteMode(roomId);
    const ends = gameplay.map(({ endsAt }) => endsAt);
    this.#step(roomId, (state) => withCountdowns(state, ends));
    return hideView(this.#state(roomId), this.#settings(roomId), this.#core.timers.now());
  }

  autoHideStatus(roomId: string, gameplay?: readonly GameplayGiftView[]): AutoHideStatus {
    const view = this.view(roomId, gameplay);
    return { ...view, hidden: backgroundHidden(view) };
  }

  /** Hears what the main window's music plays now. */
  autoHidePerform(roomId: string, playing: Playing): AutoHideStatus {
    const isNew = this.#step(roomId, (state, now) => withPlaying(state, playing, now));
    if (isNew) this.#core.events.emit('changed', { roomId });
    return this.autoHideStatus(roomId);
  }

  autoHideToggle(roomId: string): AutoHideStatus {
    // The MC's choice is against what hides at this very moment.
    this.view(roomId);
    this.#step(roomId, (state, now) => toggled(state, this.#settings(roomId), now));
    this.#core.events.emit('changed', { roomId });
    return this.autoHideStatus(roomId);
  }

  close(): void {
    for (const { timer } of this.#timers.values()) this.#core.timers.clearTimer(timer);
    this.#timers.clear();
    this.#states.clear();
  }

  /** Answers whether the state is another one now. */
  #step(roomId: string, step: (state: HideState, now: number) => HideState): boolean {
    const { afterSec } = this.#settings(roomId);
    const now = this.#core.timers.now();
    // A new session has taken the clock back: by what hid before, the background might stay away for a year.
    if (now < this.#latest) this.#states.clear();
    this.#latest = now;
    const before = this.#state(roomId);
    const state = step(before, now);
    this.#states.set(roomId, state);
    const at = nextChange(state, afterSec, now);
    if (at !== null) this.#plan(roomId, at, now);
    return state !== before;
  }

  /** A timer that is due sooner stays, even when its moment has passed: the widgets have yet to hear of it. */
  #plan(roomId: string, at: number, now: number): void {
    const { timers, events } = this.#core;
    const planned = this.#timers.get(roomId);
    if (planned && planned.at <= at) return;
    timers.clearTimer(planned?.timer);
    const fallDue = () => {
      this.#timers.delete(roomId);
      // Every change of a room comes back to `noteMode`, which plans the next moment.
      events.emit('changed', { roomId });
    };
    this.#timers.set(roomId, { timer: timers.setTimer(fallDue, at - now + MARGIN_MS), at });
  }

  #state(roomId: string): HideState {
    return this.#states.get(roomId) ?? NOTHING_HIDES;
  }

  #settings(roomId: string) {
    return this.#parts.rooms.roomConfig(roomId).autoHide;
  }
}
