import type { EffectOptions } from '../../audio/effect-voices.ts';
import type { Area } from '../desk.ts';

export interface EffectSelection {
  assetId: string;
  options: EffectOptions;
}

/** What the playback bar shows and works on: the music, or the effect that was started last. */
export class Transport implements Area {
  target: 'music' | 'effects' = 'music';
  lastPadId: string | undefined;
  lastDancerTrackId: string | undefined;
  /** The last effect that wasn't a Dancer's track, to be played again. */
  lastEffectSelection: EffectSelection | undefined;

  chooseEffect(effect: { padId?: string; dancerTrackId?: string; selection?: EffectSelection }): void {
    this.target = 'effects';
    this.lastPadId = effect.padId;
    this.lastDancerTrackId = effect.dancerTrackId;
    this.lastEffectSelection = effect.selection;
  }

  /** Forgets the effect, not what the bar works on. */
  leave(): void {
    this.lastPadId = undefined;
    this.lastDancerTrackId = undefined;
    this.lastEffectSelection = undefined;
  }
}
