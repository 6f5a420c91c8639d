import {
  type CheckedPlayback,
  type PlaybackOptions,
  type PlaybackSegment,
  playbackOptions,
  playbackSegment,
} from './playback.ts';
import { SoundingVoice } from './sounding-voice.ts';
import { testTone } from './test-tone.ts';
import type { VoiceHost } from './voice-host.ts';

const MAX_EFFECTS = 12;
const TEST_TONE_VOLUME = 0.08;
/** What a pause leaves of an effect in source seconds, so that its end is still heard of: more may follow it. */
const LAST_SEC = 0.001;

export interface EffectOptions extends PlaybackOptions {
  /** Stops every other effect first. */
  exclusive?: boolean;
  /**
   * A Dancer's track or a gift's sound, which may be paid for: a pause that comes while it loads lets it wait for the
   * resume, and pads make room before it.
   */
  forGifts?: boolean;
}

export interface EffectStatus {
  /** How many effects sound. */
  activeEffects: number;
  /** How many are ready and wait. */
  pausedEffects: number;
  effectsPaused: boolean;
  /** The effect started last; null for none and for the test tone. */
  effectAssetId: string | null;
  effectState: 'stopped' | 'loading' | 'playing' | 'paused';
  /** Source seconds from the trim start. */
  effectCurrentTime: number;
  /** Source seconds; 0 while it loads. */
  effectDuration: number;
  effectPlaybackRate: number;
}

/** Loading without `sound`; playing with `sounding`; else paused. */
interface EffectVoice {
  readonly assetId: string | null;
  readonly options: CheckedPlayback;
  readonly forGifts: boolean;
  sound?: { buffer: AudioBuffer; segment: PlaybackSegment };
  /** Where it starts next, in source seconds from the trim start. */
  offset: number;
  sounding?: SoundingVoice | undefined;
}

/** The effects: pads, Dancers' tracks and gift sounds, up to 12 at once. */
export class EffectVoices {
  readonly #host: VoiceHost;
  readonly #bus: () => AudioNode;
  readonly #onEnded: (assetId: string | null) => void;
  /** In the order of their making; a voice that isn't here any more never starts. */
  readonly #voices = new Set<EffectVoice>();
  #paused = false;
  /** Raised by whatever makes a waiting resume or test tone pointless. */
  #generation = 0;

  constructor(host: VoiceHost, bus: () => AudioNode, onEnded: (assetId: string | null) => void) {
    this.#host = host;
    this.#bus = bus;
    this.#onEnded = onEnded;
  }

  get paused(): boolean {
    return this.#paused;
  }

  /** Whether any effect sounds. */
  get sounding(): boolean {
    return [...this.#voices].some(({ sounding }) => sounding);
  }

  get status(): EffectStatus {
    const voices = [...this.#voices];
    const latest = voices.at(-1);
    return {
      activeEffects: voices.filter(({ sounding }) => sounding).length,
      pausedEffects: voices.filter(({ sound, sounding }) => sound && !sounding).length,
      effectsPaused: this.#paused,
      effectAssetId: latest?.assetId ?? null,
      effectState: latest ? stateOf(latest) : 'stopped',
      effectCurrentTime: latest ? positionOf(latest) : 0,
      effectDuration: latest?.sound?.segment.duration ?? 0,
      effectPlaybackRate: latest?.options.playbackRate ?? 1,
    };
  }

  /** Real seconds that a Dancer's track or a gift's sound has left, whatever pads play its file; undefined while it loads. */
  secondsLeft(assetId: string): number | undefined {
    const voice = [...this.#voices].find((other) => other.forGifts && other.assetId === assetId);
    return voice?.sound && (voice.sound.segment.duration - positionOf(voice)) / voice.options.playbackRate;
  }

  /** Up to the first wait all of it happens in the call, status reports included: callers tell their own stops by it. */
  async play(assetId: string, options: EffectOptions): Promise<boolean> {
    let checked: CheckedPlayback;
    try {
      checked = playbackOptions(options);
    } catch (cause) {
      return this.#host.reportError('Không phát được hiệu ứng', cause);
    }
    if (options.exclusive) this.stop();
    const voice = this.#add(assetId, checked, options.forGifts);
    this.#host.reportStatus();

    try {
      if (!(await this.#host.unlock())) {
        this.#voices.delete(voice);
        return false;
      }
      if (!this.#voices.has(voice)) return false;
      const buffer = await this.#host.bufferFor(assetId);
      if (!this.#voices.has(voice)) return false;
      voice.sound = { buffer, segment: playbackSegment(buffer.duration, checked) };
      this.#start(voice);
      this.#host.reportStatus();
      return true;
    } catch (cause) {
      // A voice that was dropped meanwhile has nobody left who waits for it.
      return this.#voices.delete(voice) && this.#host.reportError('Không phát được hiệu ứng', cause, assetId);
    }
  }

  pause(): void {
    this.#generation++;
    this.#paused = true;
    for (const voice of this.#voices) {
      silence(voice);
      if (voice.sound) voice.offset = Math.max(0, Math.min(voice.offset, voice.sound.segment.duration - LAST_SEC));
      // A pad that still loads is of the moment: it must not come as a surprise at the resume.
      else if (!voice.forGifts) this.#voices.delete(voice);
    }
    this.#host.reportStatus();
  }

  async resume(): Promise<boolean> {
    const generation = ++this.#generation;
    if (!(await this.#host.unlock()) || generation !== this.#generation) return false;
    this.#paused = false;
    try {
      for (const voice of this.#voices) this.#start(voice);
    } catch (cause) {
      return this.#host.reportError('Không tiếp tục được hiệu ứng', cause);
    }
    this.#host.reportStatus();
    return true;
  }

  stop(): void {
    this.#generation++;
    this.#paused = false;
    for (const voice of this.#voices) this.#drop(voice);
    this.#host.reportStatus();
  }

  /** Moves the effect started last; at its end or past it, the effect stops. */
  seek(seconds: number): void {
    const voice = [...this.#voices].at(-1);
    if (!voice) return;
    const { sound, sounding } = voice;
    silence(voice);
    voice.offset = Math.max(0, Number.isFinite(seconds) ? seconds : 0);
    if (sound && voice.offset >= sound.segment.duration) this.#drop(voice);
    else if (sounding) this.#start(voice);
    this.#host.reportStatus();
  }

  async playTestTone(): Promise<boolean> {
    const generation = this.#generation;
    if (!(await this.#host.unlock()) || generation !== this.#generation) return false;
    if (this.#paused) return this.#host.reportError('Hiệu ứng đang tạm dừng. Bấm tiếp tục trước khi thử âm');
    try {
      const buffer = testTone(this.#bus().context.sampleRate);
      const options = playbackOptions({ volume: TEST_TONE_VOLUME });
      const voice = this.#add(null, options);
      voice.sound = { buffer, segment: playbackSegment(buffer.duration, options) };
      this.#start(voice);
      this.#host.reportStatus();
      return true;
    } catch (cause) {
      return this.#host.reportError('Không phát được âm kiểm tra', cause);
    }
  }

  /** Makes room for one more, at the cost of the oldest pad. */
  #add(assetId: string | null, options: CheckedPlayback, forGifts = false): EffectVoice {
    const voices = [...this.#voices];
    const oldest = voices.find((voice) => !voice.forGifts) ?? voices[0];
    if (oldest && voices.length >= MAX_EFFECTS) this.#drop(oldest);
    const voice = { assetId, options, forGifts, offset: 0 };
    this.#voices.add(voice);
    return voice;
  }

  /** Starts a voice that waits at its offset; does nothing for one that still loads, or while effects are paused. */
  #start(voice: EffectVoice): void {
    const { sound, options, offset } = voice;
    if (!sound || voice.sounding || this.#paused) return;
    if (offset >= sound.segment.duration) {
      this.#drop(voice);
      return;
    }
    voice.sounding = new SoundingVoice(this.#bus(), { ...sound, options, offset, heard: offset }, () => {
      this.#voices.delete(voice);
      // Before the status, so that this one already counts what a listener starts next.
      this.#onEnded(voice.assetId);
      this.#host.reportStatus();
    });
  }

  #drop(voice: EffectVoice): void {
    this.#voices.delete(voice);
    silence(voice);
  }
}

/** It stays where it is, to go on from there. */
function silence(voice: EffectVoice): void {
  voice.offset += voice.sounding?.stop() ?? 0;
  voice.sounding = undefined;
}

function stateOf({ sound, sounding }: EffectVoice): EffectStatus['effectState'] {
  if (!sound) return 'loading';
  return sounding ? 'playing' : 'paused';
}

/** In source seconds from the trim start; 0 while the file loads. */
function positionOf({ sound, offset, sounding }: EffectVoice): number {
  return Math.min(sound?.segment.duration ?? 0, offset + (sounding?.elapsedSec ?? 0));
}
