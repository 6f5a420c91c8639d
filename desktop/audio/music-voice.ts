import { ClickFreeLoop } from './click-free-loop.ts';
import {
  type CheckedPlayback,
  isSamePlayback,
  type PlaybackOptions,
  type PlaybackSegment,
  playbackOptions,
  playbackSegment,
} from './playback.ts';
import { type LoopPoints, SoundingVoice, type VoiceStart } from './sounding-voice.ts';
import type { VoiceHost } from './voice-host.ts';

export interface MusicOptions extends PlaybackOptions {
  /** Repeats the segment. */
  loop?: boolean;
}

type MusicState = 'stopped' | 'playing' | 'paused';

export interface MusicStatus {
  /** Kept when the music has played to its end. */
  musicAssetId: string | null;
  /** A file that loads shows as stopped, or as paused after a pause, with `duration` 0. */
  musicState: MusicState;
  /** Source seconds from the trim start. */
  currentTime: number;
  duration: number;
  musicPlaybackRate: number;
}

interface Sound {
  buffer: AudioBuffer;
  segment: PlaybackSegment;
}

/** Music that begins by itself at the end of the present one. */
interface NextMusic {
  assetId: string;
  readonly options: CheckedPlayback;
  /** Undefined while it loads. */
  sound?: Sound;
  /** Only while the present music plays, and has an end. */
  sounding?: SoundingVoice | undefined;
}

/** The one piece of music that plays, waits or loads. */
export class MusicVoice {
  readonly #host: VoiceHost;
  readonly #bus: () => AudioNode;
  readonly #onEnded: () => void;
  /** Raised by each new music and each stop: a wait that finds it changed belongs to the past. */
  #generation = 0;
  #assetId: string | null = null;
  #state: MusicState = 'stopped';
  /** What was asked for last, which the state follows once the file is decoded. */
  #intent: MusicState = 'stopped';
  #options: CheckedPlayback = playbackOptions({});
  #loop = false;
  readonly #clickFreeLoop = new ClickFreeLoop();
  #sound: Sound | undefined;
  #sounding: SoundingVoice | undefined;
  /** What is lined up. It stays when it is asked for in the moment in which it begins. */
  #next: NextMusic | undefined;
  /** Where it starts next, in source seconds from the trim start. */
  #offset = 0;
  /** Source seconds heard since the start or the last seek. Unlike the offset it doesn't wrap, so a loop fades in once. */
  #heard = 0;

  constructor(host: VoiceHost, bus: () => AudioNode, onEnded: () => void) {
    this.#host = host;
    this.#bus = bus;
    this.#onEnded = onEnded;
  }

  get playing(): boolean {
    return this.#sounding !== undefined;
  }

  get status(): MusicStatus {
    return {
      musicAssetId: this.#assetId,
      musicState: this.#state,
      currentTime: this.#position,
      duration: this.#duration,
      musicPlaybackRate: this.#options.playbackRate,
    };
  }

  async play(assetId: string, options: MusicOptions): Promise<boolean> {
    let checked: CheckedPlayback;
    try {
      checked = playbackOptions(options);
    } catch (cause) {
      return this.#host.reportError('Không phát được nhạc', cause);
    }
    const linedUp = this.#next?.assetId === assetId ? this.#next : undefined;
    const hasBegun = !this.#sounding && linedUp?.sounding && isSamePlayback(linedUp.options, checked);
    if (hasBegun) this.#next = undefined;
    this.#forget();
    const generation = this.#generation;
    this.#assetId = assetId;
    this.#intent = 'playing';
    this.#options = checked;
    this.#loop = Boolean(options.loop);
    if (hasBegun) {
      this.#sound = linedUp.sound;
      this.#sounding = linedUp.sounding;
      this.#state = 'playing';
    }
    this.#host.reportStatus();
    if (hasBegun) return true;

    try {
      const unlocked = await this.#host.unlock();
      if (generation !== this.#generation) return false;
      if (!unlocked) {
        this.stop();
        return false;
      }
      const buffer = linedUp?.sound?.buffer ?? (await this.#host.bufferFor(assetId));
      if (generation !== this.#generation) return false;
      const segment = playbackSegment(buffer.duration, checked);
      this.#sound = { buffer, segment };
      // A seek may have come while the file loaded.
      this.#offset = Math.min(this.#offset, segment.duration);
      this.#heard = this.#offset;
      if (this.#intent === 'playing') this.#start(this.#sound);
      this.#host.reportStatus();
      return true;
    } catch (cause) {
      if (generation !== this.#generation) return false;
      this.stop();
      return this.#host.reportError('Không phát được nhạc', cause, assetId);
    }
  }

  /** Does nothing when the same is lined up already, or has failed to be. Rejects when the file can't be played. */
  async lineUp(assetId: string, options: PlaybackOptions): Promise<void> {
    const checked = playbackOptions(options);
    const before = this.#next?.assetId === assetId ? this.#next : undefined;
    if (before && isSamePlayback(before.options, checked)) return;
    this.callOffNext();
    const next: NextMusic = { assetId, options: checked };
    this.#next = next;
    const buffer = before?.sound?.buffer ?? (await this.#host.lendBuffer(assetId));
    next.sound = { buffer, segment: playbackSegment(buffer.duration, checked) };
    this.#joinNext();
  }

  callOffNext(): void {
    this.#next?.sounding?.stop();
    this.#next = undefined;
  }

  rename(from: string, to: string): void {
    if (this.#assetId === from) this.#assetId = to;
    if (this.#next?.assetId === from) this.#next.assetId = to;
  }

  pause(): void {
    if (this.#intent === 'stopped') return;
    this.#halt();
    this.#intent = 'paused';
    this.#state = 'paused';
    this.#host.reportStatus();
  }

  /** Also plays music again that has ended. Answers true while the file loads: it will start by itself. */
  async resume(): Promise<boolean> {
    if (this.#assetId === null) return false;
    if (this.#sounding) return true;
    this.#intent = 'playing';
    if (!this.#sound) return true;
    const generation = this.#generation;
    const unlocked = await this.#host.unlock();
    if (!unlocked || generation !== this.#generation || this.#intent !== 'playing') return false;
    try {
      if (!this.#sounding) this.#start(this.#sound);
    } catch (cause) {
      return this.#host.reportError('Không tiếp tục được nhạc', cause);
    }
    this.#host.reportStatus();
    return true;
  }

  stop(): void {
    this.#forget();
    this.#host.reportStatus();
  }

  /** Music that plays and doesn't loop pauses at its end when it is moved there or past it. */
  seek(seconds: number): void {
    if (this.#assetId === null) return;
    const wasPlaying = this.playing;
    this.#halt();
    const position = Math.max(0, Number.isFinite(seconds) ? seconds : 0);
    this.#offset = this.#sound ? Math.min(position, this.#duration) : position;
    this.#heard = this.#offset;
    if (wasPlaying) {
      if (this.#sound && (this.#loop || this.#offset < this.#duration)) {
        this.#start(this.#sound);
      } else {
        this.#intent = 'paused';
        this.#state = 'paused';
      }
    }
    this.#host.reportStatus();
  }

  setLoop(loop: boolean): void {
    if (loop === this.#loop) return;
    const wasPlaying = this.playing;
    // While it still sounds: for a long song this takes most of a second.
    if (loop && wasPlaying && this.#sound) this.#loopOf(this.#sound);
    this.#halt();
    this.#loop = loop;
    if (wasPlaying && this.#sound) this.#start(this.#sound);
    this.#host.reportStatus();
  }

  get #duration(): number {
    return this.#sound?.segment.duration ?? 0;
  }

  get #position(): number {
    return this.#sounding ? this.#positionAfter(this.#sounding.elapsedSec) : Math.min(this.#offset, this.#duration);
  }

  #positionAfter(elapsedSec: number): number {
    const position = this.#offset + elapsedSec;
    return this.#loop ? position % this.#duration : Math.min(position, this.#duration);
  }

  #start(sound: Sound): void {
    if (this.#offset >= sound.segment.duration) {
      this.#offset = 0;
      this.#heard = 0;
    }
    const loop = this.#loop ? this.#loopOf(sound) : undefined;
    this.#sounding = this.#voice({ ...sound, options: this.#options, offset: this.#offset, heard: this.#heard, loop });
    this.#state = 'playing';
    this.#joinNext();
  }

  #loopOf({ buffer, segment }: Sound): LoopPoints {
    return this.#clickFreeLoop.playback(buffer, segment, this.#options.playbackRate);
  }

  /** Has the next music begin where the present one ends, as soon as both are known. */
  #joinNext(): void {
    const next = this.#next;
    if (!next?.sound || next.sounding || !this.#sounding || this.#loop) return;
    const { sound, options } = next;
    next.sounding = this.#voice({ ...sound, options, offset: 0, heard: 0, notBefore: this.#sounding.endsAt });
  }

  #voice(start: VoiceStart): SoundingVoice {
    const voice = new SoundingVoice(this.#bus(), start, () => {
      if (voice !== this.#sounding) return;
      this.#sounding = undefined;
      this.#offset = 0;
      this.#heard = 0;
      this.#intent = 'stopped';
      this.#state = 'stopped';
      // Before the status: ducking must not let go between two songs.
      this.#onEnded();
      if (this.#intent === 'stopped') this.callOffNext();
      this.#host.reportStatus();
    });
    return voice;
  }

  /** Silences the music and remembers where it was. */
  #halt(): void {
    if (this.#next) {
      this.#next.sounding?.stop();
      this.#next.sounding = undefined;
    }
    if (!this.#sounding) return;
    const elapsedSec = this.#sounding.stop();
    this.#sounding = undefined;
    this.#heard += elapsedSec;
    this.#offset = this.#positionAfter(elapsedSec);
  }

  /** Leaves nothing of the music but its options. */
  #forget(): void {
    this.#generation++;
    this.callOffNext();
    this.#halt();
    this.#assetId = null;
    this.#sound = undefined;
    this.#clickFreeLoop.forget();
    this.#offset = 0;
    this.#heard = 0;
    this.#intent = 'stopped';
    this.#state = 'stopped';
  }
}
