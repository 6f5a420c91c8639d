import type { AudioEngine, AudioStatus } from '../../audio/audio-engine.ts';
import type { EffectOptions } from '../../audio/effect-voices.ts';
import type { Area } from '../desk.ts';
import { musicState } from './music-state.ts';

/** An effect as it was started. */
export interface StartedEffect {
  assetId: string;
  padId?: string;
  dancerTrackId?: string;
  /** How it is played again, unless it is a Dancer's track. */
  options?: EffectOptions;
}

/** What the playback bar shows and works on: the music, or the effect that was started last. */
export class Transport implements Area {
  readonly #engine: Pick<AudioEngine, 'stopEffects' | 'status'>;
  target: 'music' | 'effects' = 'music';
  /** The latest start of each file, in order. One that was started beside others may end before them. */
  readonly #effects = new Map<string | null, StartedEffect>();

  /** The kind of sound that the track editor has started to try out a draft, until another of that kind is started. */
  previews: Transport['target'] | undefined;

  /** What the bar worked on before the track editor took it over; undefined once something else has. */
  #beforePreview: Transport['target'] | undefined;

  constructor(engine: Pick<AudioEngine, 'stopEffects' | 'status'>) {
    this.#engine = engine;
  }

  /** What the bar works on now: where only one of the two is there, on that. */
  current(status: AudioStatus): Transport['target'] {
    const hasEffect = status.effectState !== 'stopped' || status.effectsPaused;
    const hasMusic = musicState(status) !== 'stopped';
    if (hasEffect === hasMusic) return this.target;
    return hasEffect ? 'effects' : 'music';
  }

  /** The effect started last of those that still sound, or of all; none while a draft is tried out in its place. */
  get effect(): StartedEffect | undefined {
    if (this.previews === 'effects') return undefined;
    const { effectAssetId } = this.#engine.status;
    return this.#effects.get(effectAssetId) ?? [...this.#effects.values()].at(-1);
  }

  chooseEffect(effect: StartedEffect): void {
    this.#take('effects');
    this.#effects.delete(effect.assetId);
    this.#effects.set(effect.assetId, effect);
  }

  chooseMusic(): void {
    this.#take('music');
  }

  /** Pads or tracks have been taken out of the room: what was started last must not sound on when it is one of them. */
  silence(gone: readonly { id: string }[]): void {
    const { padId, dancerTrackId } = this.effect ?? {};
    if (!gone.some(({ id }) => id === padId || id === dancerTrackId)) return;
    this.#effects.clear();
    this.#engine.stopEffects();
  }

  /** The bar follows a draft that is tried out, which is no pad's and no Dancer's sound. */
  beginPreview(target: Transport['target']): void {
    this.#beforePreview ??= this.target;
    this.previews = target;
    this.target = target;
  }

  endPreview(): void {
    this.target = this.#beforePreview ?? this.target;
    this.#beforePreview = undefined;
    this.previews = undefined;
  }

  /** Forgets the effect, not what the bar works on. */
  leave(): void {
    this.endPreview();
    this.#effects.clear();
  }

  /** The bar stays with it when the track editor ends. */
  #take(target: Transport['target']): void {
    this.target = target;
    this.#beforePreview = undefined;
    if (this.previews === target) this.previews = undefined;
  }
}
