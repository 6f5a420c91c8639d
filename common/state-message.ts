import type { ShownRoom, StateSnapshot } from './bridge.ts';

/**
 * A state on its way to the main window. Dozens of rooms full of pictures take megabytes, and a move of the mixer changes
 * one of them: a room that the window already holds goes as its number alone.
 */
export interface StateMessage extends Omit<StateSnapshot, 'rooms'> {
  rooms: { number: number; room?: ShownRoom }[];
}
