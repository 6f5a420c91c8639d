import type { CheckedPlayback, PlaybackSegment } from './playback.ts';
import { nextMoment, ScheduledGain } from './scheduled-gain.ts';

/** Long enough to hide a step in the wave, too short to be heard as a fade. */
const EDGE_SEC = 0.005;
const STOP_FADE_SEC = 0.012;
const STOP_SEC = 0.015;

/** What a source repeats, in seconds of its buffer. */
export interface LoopPoints {
  readonly buffer: AudioBuffer;
  readonly start: number;
  readonly end: number;
}

export interface VoiceStart {
  buffer: AudioBuffer;
  segment: PlaybackSegment;
  options: CheckedPlayback;
  /** Where in the segment to begin, in source seconds. */
  offset: number;
  /** How much of the music was heard before, in source seconds: where the fade-in stands. */
  heard: number;
  /** Repeats until it is stopped. */
  loop?: LoopPoints | undefined;
}

/** One segment while it sounds: source → fade-in and volume → fade at the end → bus. It begins with its making. */
export class SoundingVoice {
  readonly #context: BaseAudioContext;
  readonly #source: AudioBufferSourceNode;
  readonly #gain: ScheduledGain;
  /** A gain of its own, so that on a very short clip the end doesn't cut the fade-in short. */
  readonly #endGain: ScheduledGain;
  readonly #startedAt: number;

  /** `onEnded` hears only of a natural end, never of `stop`. */
  constructor(bus: AudioNode, { buffer, segment, options, offset, heard, loop }: VoiceStart, onEnded: () => void) {
    const { context } = bus;
    const { playbackRate } = options;
    const remaining = segment.duration - offset;
    const remainingWallSec = loop ? Number.POSITIVE_INFINITY : remaining / playbackRate;
    this.#context = context;
    this.#startedAt = nextMoment(context);
    this.#source = new AudioBufferSourceNode(context, { buffer: loop?.buffer ?? buffer, playbackRate });
    this.#gain = new ScheduledGain(context, 0);
    this.#endGain = new ScheduledGain(context, 1);

    this.#fadeIn(options, segment, heard, remainingWallSec);
    if (loop) {
      this.#source.loop = true;
      this.#source.loopStart = loop.start;
      this.#source.loopEnd = loop.end;
      this.#source.start(this.#startedAt, loop.start + offset);
    } else {
      const end = this.#startedAt + remainingWallSec;
      this.#endGain.lineTo(1, end - Math.min(EDGE_SEC, remainingWallSec / 2));
      this.#endGain.lineTo(0, end);
      // From a whole frame on, for the same reason as the moment of the start.
      const from = Math.round((segment.start + offset) * buffer.sampleRate) / buffer.sampleRate;
      this.#source.start(this.#startedAt, from, remaining);
    }
    this.#source.onended = () => {
      this.#disconnect();
      onEnded();
    };
    this.#source.connect(this.#gain.node).connect(this.#endGain.node).connect(bus);
  }

  /** Source seconds since the start. */
  get elapsedSec(): number {
    return (nextMoment(this.#context) - this.#startedAt) * this.#source.playbackRate.value;
  }

  stop(): void {
    this.#source.onended = () => this.#disconnect();
    if (this.#context.state === 'running') {
      const moment = nextMoment(this.#context);
      this.#gain.rampTo(0, moment, STOP_FADE_SEC);
      this.#source.stop(moment + STOP_SEC);
    } else {
      this.#source.stop();
      this.#disconnect();
    }
  }

  /** Rises from silence; a fade-in is a straight line in source time, joined where it stands. */
  #fadeIn({ volume, playbackRate, fadeInMs }: CheckedPlayback, segment: PlaybackSegment, heard: number, left: number) {
    const start = this.#startedAt;
    const edge = Math.min(EDGE_SEC, left / 2);
    const fade = Math.min(fadeInMs / 1000, segment.duration);
    const fadeLeft = (fade - heard) / playbackRate;
    this.#gain.lineTo(0, start);
    if (fadeLeft <= 0) {
      this.#gain.lineTo(volume, start + edge);
      return;
    }
    const joined = Math.min(edge, fadeLeft);
    this.#gain.lineTo(volume * Math.min(1, (heard + joined * playbackRate) / fade), start + joined);
    if (fadeLeft > joined) this.#gain.lineTo(volume, start + fadeLeft);
  }

  #disconnect(): void {
    this.#source.disconnect();
    this.#gain.node.disconnect();
    this.#endGain.node.disconnect();
  }
}
