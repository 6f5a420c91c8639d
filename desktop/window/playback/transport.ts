import type { AudioEngine, AudioStatus } from '../../audio/audio-engine.ts';
import type { EffectOptions } from '../../audio/effect-voices.ts';
import type { Area } from '../desk.ts';
import { musicState } from './music-state.ts';

export interface EffectSelection {
  assetId: string;
  options: EffectOptions;
}

/** What the playback bar shows and works on: the music, or the effect that was started last. */
export class Transport implements Area {
  readonly #engine: Pick<AudioEngine, 'stopEffects'>;
  target: 'music' | 'effects' = 'music';
  lastPadId: string | undefined;
  lastDancerTrackId: string | undefined;
  /** The last effect that wasn't a Dancer's track, to be played again. */
  lastEffectSelection: EffectSelection | undefined;

  /** The kind of sound that the track editor has started to try out a draft, until another of that kind is started. */
  previews: Transport['target'] | undefined;

  /** What the bar showed before the track editor took it over; undefined once something else has. */
  #beforePreview: Pick<Transport, 'target' | 'lastPadId'> | undefined;

  constructor(engine: Pick<AudioEngine, 'stopEffects'>) {
    this.#engine = engine;
  }

  /** What the bar works on now: where no effect is left, on the music that goes on. */
  current(status: AudioStatus): Transport['target'] {
    const isOver = status.effectState === 'stopped' && !status.effectsPaused && musicState(status) !== 'stopped';
    return isOver ? 'music' : this.target;
  }

  chooseEffect(effect: { padId?: string; dancerTrackId?: string; selection?: EffectSelection }): void {
    this.#take('effects');
    this.lastPadId = effect.padId;
    this.lastDancerTrackId = effect.dancerTrackId;
    this.lastEffectSelection = effect.selection;
  }

  chooseMusic(): void {
    this.#take('music');
  }

  /** Pads or tracks have been taken out of the room: what was started last must not sound on when it is one of them. */
  silence(gone: readonly { id: string }[]): void {
    if (!gone.some(({ id }) => id === this.lastPadId || id === this.lastDancerTrackId)) return;
    this.lastPadId = undefined;
    this.lastDancerTrackId = undefined;
    this.#engine.stopEffects();
  }

  /** The bar follows a draft that is tried out, which is no pad's and no Dancer's sound. */
  beginPreview(target: Transport['target']): void {
    this.#beforePreview ??= { target: this.target, lastPadId: this.lastPadId };
    this.previews = target;
    this.target = target;
    this.lastPadId = undefined;
    this.lastDancerTrackId = undefined;
  }

  endPreview(): void {
    Object.assign(this, this.#beforePreview);
    this.#beforePreview = undefined;
    this.previews = undefined;
  }

  /** Forgets the effect, not what the bar works on. */
  leave(): void {
    this.endPreview();
    this.lastPadId = undefined;
    this.lastDancerTrackId = undefined;
    this.lastEffectSelection = undefined;
  }

  /** The bar stays with it when the track editor ends. */
  #take(target: Transport['target']): void {
    this.target = target;
    this.#beforePreview = undefined;
    if (this.previews === target) this.previews = undefined;
  }
}
