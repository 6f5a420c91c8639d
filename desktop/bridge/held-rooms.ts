import type { ShownRoom, StateSnapshot } from '../../common/bridge.ts';
import type { StateMessage } from '../../common/state-message.ts';
import type { Call } from './caller.ts';

/** Puts states together from what arrives and the rooms of the state before. */
export class HeldRooms {
  readonly #call: Call;
  #rooms = new Map<number, ShownRoom>();

  constructor(call: Call) {
    this.#call = call;
  }

  /** Calls an operation that answers a state. */
  async ask(name: string, argument?: unknown): Promise<StateSnapshot> {
    return this.complete(await this.#call(name, argument, [...this.#rooms.keys()]));
  }

  /** A message can count on a room that has gone, or never came: then the whole state is asked for. */
  async complete(message: unknown): Promise<StateSnapshot> {
    const state = this.#join(message as StateMessage);
    if (state) return state;
    this.#rooms.clear();
    return this.ask('getState');
  }

  #join(message: StateMessage): StateSnapshot | null {
    const held = new Map<number, ShownRoom>();
    for (const { number, room = this.#rooms.get(number) } of message.rooms) {
      if (!room) return null;
      held.set(number, room);
    }
    this.#rooms = held;
    return { ...message, rooms: [...held.values()] };
  }
}
