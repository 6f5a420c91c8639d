import type { ShownRoom, StateSnapshot } from '../../../common/bridge.ts';
import type { StateMessage } from '../../../common/state-message.ts';

/** Writes states for the main window without the rooms that it holds. A room that stays the same stays one record. */
export class StateMessages {
  readonly #numbers = new WeakMap<ShownRoom, number>();
  #last = 0;
  #held: ReadonlySet<unknown> = new Set();

  /** `held`: the numbers that the window names; when not given, those of the message before. */
  write(state: StateSnapshot, held: ReadonlySet<unknown> = this.#held): StateMessage {
    const rooms = state.rooms.map((room) => {
      const number = this.#numberOf(room);
      return held.has(number) ? { number } : { number, room };
    });
    this.#held = new Set(rooms.map(({ number }) => number));
    return { ...state, rooms };
  }

  #numberOf(room: ShownRoom): number {
    const number = this.#numbers.get(room) ?? ++this.#last;
    this.#numbers.set(room, number);
    return number;
  }
}
