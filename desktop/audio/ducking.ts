import { clampedNumber } from './playback.ts';

/** What is left out keeps its value; what is out of range is clamped. Times in ms, levels from 0 to 1. */
export interface DuckSettings {
  /** Music under speech, as a part of its volume. */
  duckLevel?: number;
  /** The microphone's level from which on it hears speech. */
  threshold?: number;
  /** How fast music gives way to speech and to effects: after this time 95 % of the way is done. */
  attackMs?: number;
  releaseMs?: number;
  manualTarget?: 'music' | 'effects' | 'both';
  /** Output level while ducked by hand, whatever the volume. */
  manualLevel?: number;
  manualAttackMs?: number;
  manualReleaseMs?: number;
  duckOnEffects?: boolean;
  /** Output level of the music under effects, whatever its volume. */
  effectDuckLevel?: number;
}

/** What is to be heard right now. */
export interface SoundingMix {
  musicPlaying: boolean;
  effectsSounding: boolean;
  musicVolume: number;
  effectsVolume: number;
}

/** When something changes, and how far ahead the gains are wanted that follow from it. */
interface Moment {
  timeMs: number;
  aheadMs: number;
}

interface SpeechDuck {
  /** Of the music, 0 to 1. */
  gain: number;
  /** The music is audibly lower. */
  active: boolean;
  speech: boolean;
}

/** Keeps the music down between syllables. */
const SPEECH_HOLD_MS = 180;
/** However soft the bus, an absolute level leaves it at most this part of its volume. */
const MAX_DUCKED_RATIO = 0.3;

/** Whether a gain of the music counts as ducking. */
export const isDucked = (gain: number): boolean => gain < 0.995;

/** From the level of the microphone to the gain of the music. */
export class DuckingController {
  readonly settings = { duckLevel: 0.22, threshold: 0.045, attackMs: 50, releaseMs: 700 };
  #gain = 1;
  #lastTime: number | undefined;
  #lastSpeech = Number.NEGATIVE_INFINITY;

  constructor(settings: DuckSettings = {}) {
    this.configure(settings);
  }

  configure({ duckLevel, threshold, attackMs, releaseMs }: DuckSettings): void {
    const { settings } = this;
    settings.duckLevel = clampedNumber(duckLevel, settings.duckLevel, 0, 1);
    settings.threshold = clampedNumber(threshold, settings.threshold, 0.001, 1);
    settings.attackMs = clampedNumber(attackMs, settings.attackMs, 5, 5000);
    settings.releaseMs = clampedNumber(releaseMs, settings.releaseMs, 5, 5000);
  }

  reset(): SpeechDuck {
    this.#gain = 1;
    this.#lastTime = undefined;
    this.#lastSpeech = Number.NEGATIVE_INFINITY;
    return { gain: 1, active: false, speech: false };
  }

  /** Takes in one measurement; the first after a reset only starts the clock. */
  step(level: number, timeMs: number, enabled = true): SpeechDuck {
    const time = Math.max(this.#lastTime ?? 0, timeMs);
    const elapsed = time - (this.#lastTime ?? time);
    this.#lastTime = time;
    const speech = enabled && level >= this.settings.threshold;
    if (speech) this.#lastSpeech = time;

    const target = enabled && time - this.#lastSpeech < SPEECH_HOLD_MS ? this.settings.duckLevel : 1;
    const duration = target < this.#gain ? this.settings.attackMs : this.settings.releaseMs;
    this.#gain = target + (this.#gain - target) * Math.exp((-3 * elapsed) / duration);
    if (Math.abs(this.#gain - target) <= 0.0001) this.#gain = target;
    return { gain: this.#gain, active: isDucked(this.#gain), speech };
  }
}

/** A gain that moves to its targets in straight lines. */
class GainEnvelope {
  #from = 1;
  #target = 1;
  #startedAt = 0;
  #durationMs = 0;

  /** Turns to `target`, and answers the gain that is reached after `aheadMs`. A line that already leads there goes on. */
  follow(target: number, { timeMs, aheadMs }: Moment, attackMs: number, releaseMs: number): number {
    if (target !== this.#target) {
      this.#from = this.#value(timeMs);
      this.#target = target;
      this.#startedAt = timeMs;
      this.#durationMs = target < this.#from ? attackMs : releaseMs;
    }
    return this.#value(timeMs + aheadMs);
  }

  #value(timeMs: number): number {
    const progress = this.#durationMs > 0 ? Math.min(1, (timeMs - this.#startedAt) / this.#durationMs) : 1;
    return this.#from + (this.#target - this.#from) * progress;
  }
}

/** Joins the three reasons to lower a sound: speech, the MC's own wish, and effects over music. */
export class Ducking {
  /** Ducked by hand. */
  manual = false;
  /** Music gives way to speech. */
  speechEnabled = true;
  readonly #speech = new DuckingController();
  #speechGain = 1;
  readonly #settings: Required<Omit<DuckSettings, 'duckLevel' | 'threshold' | 'attackMs' | 'releaseMs'>> = {
    manualTarget: 'both',
    manualLevel: 0.05,
    manualAttackMs: 100,
    manualReleaseMs: 700,
    duckOnEffects: true,
    effectDuckLevel: 0.05,
  };
  readonly #manualMusic = new GainEnvelope();
  readonly #manualEffects = new GainEnvelope();
  readonly #effectsOverMusic = new GainEnvelope();

  configure(changes: DuckSettings): void {
    const settings = this.#settings;
    this.#speech.configure(changes);
    const { manualTarget, duckOnEffects } = changes;
    if (manualTarget && ['music', 'effects', 'both'].includes(manualTarget)) settings.manualTarget = manualTarget;
    if (duckOnEffects !== undefined) settings.duckOnEffects = Boolean(duckOnEffects);
    settings.manualLevel = clampedNumber(changes.manualLevel, settings.manualLevel, 0, 1);
    settings.effectDuckLevel = clampedNumber(changes.effectDuckLevel, settings.effectDuckLevel, 0, 1);
    settings.manualAttackMs = clampedNumber(changes.manualAttackMs, settings.manualAttackMs, 5, 60_000);
    settings.manualReleaseMs = clampedNumber(changes.manualReleaseMs, settings.manualReleaseMs, 5, 60_000);
  }

  /** Takes in the microphone's level, 0 to 1. */
  hear(level: number, timeMs: number): void {
    this.#speechGain = this.#speech.step(level, timeMs, this.speechEnabled).gain;
  }

  /** Brings the music back at once, not over the release time. */
  forgetSpeech(): void {
    this.#speechGain = this.#speech.reset().gain;
  }

  /** The gains of both buses. Of several reasons the strongest counts, never their product. */
  gains(moment: Moment, mix: SoundingMix): { music: number; effects: number } {
    const { manualTarget, manualLevel, manualAttackMs, manualReleaseMs, duckOnEffects, effectDuckLevel } =
      this.#settings;
    const { attackMs, releaseMs } = this.#speech.settings;
    const duckMusic = this.manual && manualTarget !== 'effects' && mix.musicPlaying;
    const duckEffects = this.manual && manualTarget !== 'music' && mix.effectsSounding;
    const makeWay = duckOnEffects && mix.effectsSounding;

    const manualMusic = duckMusic ? ratio(manualLevel, mix.musicVolume) : 1;
    const manualEffects = duckEffects ? ratio(manualLevel, mix.effectsVolume) : 1;
    const underEffects = makeWay ? ratio(effectDuckLevel, mix.musicVolume) : 1;
    return {
      music: Math.min(
        this.#speechGain,
        this.#manualMusic.follow(manualMusic, moment, manualAttackMs, manualReleaseMs),
        this.#effectsOverMusic.follow(underEffects, moment, attackMs, releaseMs),
      ),
      effects: this.#manualEffects.follow(manualEffects, moment, manualAttackMs, manualReleaseMs),
    };
  }
}

/** The gain that brings a bus down to an output level; a silent bus is left alone. */
function ratio(level: number, busVolume: number): number {
  return busVolume > 0 ? Math.min(MAX_DUCKED_RATIO, level / busVolume) : 1;
}
