import type { AudioEngine } from '../../audio/audio-engine.ts';

/** What sounds are wanted for, in the order in which they will be needed. */
const OCCASIONS = [
  /** The gift sounds, and the Dancers whose turn is coming. */
  'turn',
  /** The songs from which the MC picks a big gift's performance. */
  'performance',
  'song',
  /** Whatever a gift may start besides. */
  'gift',
] as const;

export type Wish = Partial<Record<(typeof OCCASIONS)[number], readonly string[]>>;

/** Has files decoded before they are needed. All who know what comes next say so here: the engine holds one list alone. */
export class Wishes {
  readonly #engine: Pick<AudioEngine, 'prepare'>;
  readonly #wanted: Wish = {};

  constructor(engine: Pick<AudioEngine, 'prepare'>) {
    this.#engine = engine;
  }

  /** Names the files for these occasions, the most urgent first, in place of those named before. */
  want(wish: Wish): void {
    Object.assign(this.#wanted, wish);
    this.#engine.prepare(OCCASIONS.flatMap((occasion) => this.#wanted[occasion] ?? []));
  }
}
