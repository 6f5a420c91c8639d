import type { CheckedPlayback, PlaybackSegment } from './playback.ts';
import { type Corner, isAhead, nextMoment, ScheduledGain } from './scheduled-gain.ts';

/** Long enough to hide a step in the wave, too short to be heard as a fade. */
const EDGE_SEC = 0.005;
const STOP_FADE_SEC = 0.012;
/** The source goes on a little after its fade. */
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
  /** Source seconds heard before: they tell where the fade-in stands. */
  heard: number;
  /** Repeats until it is stopped. */
  loop?: LoopPoints | undefined;
}

/** One segment while it sounds: source → fade-in and volume → fade at the end → bus. It starts with its making. */
export class SoundingVoice {
  readonly #context: BaseAudioContext;
  readonly #source: AudioBufferSourceNode;
  readonly #gain: ScheduledGain;
  /** A gain of its own, so that on a very short clip the end doesn't cut the fade-in short. */
  readonly #endGain: ScheduledGain;
  readonly #startedAt: number;

  /** `onEnded` hears only of a natural end, never of `stop`. */
  constructor(bus: AudioNode, start: VoiceStart, onEnded: () => void) {
    const { buffer, segment, offset, loop } = start;
    this.#context = bus.context;
    this.#source = new AudioBufferSourceNode(bus.context, {
      buffer: loop?.buffer ?? buffer,
      playbackRate: start.options.playbackRate,
    });
    this.#gain = new ScheduledGain(bus.context, 0);
    this.#endGain = new ScheduledGain(bus.context, 1);
    this.#source.connect(this.#gain.node).connect(this.#endGain.node).connect(bus);
    this.#source.onended = () => {
      this.#disconnect();
      onEnded();
    };

    this.#startedAt = this.#drawEnvelopes(start);
    if (loop) {
      this.#source.loop = true;
      this.#source.loopStart = loop.start;
      this.#source.loopEnd = loop.end;
      this.#source.start(this.#startedAt, loop.start + offset);
    } else {
      // From a whole frame on, for the same reason as the moment itself.
      const from = Math.round((segment.start + offset) * buffer.sampleRate) / buffer.sampleRate;
      this.#source.start(this.#startedAt, from, segment.duration - offset);
    }
  }

  /** Source seconds since the start. */
  get elapsedSec(): number {
    return (nextMoment(this.#context) - this.#startedAt) * this.#source.playbackRate.value;
  }

  stop(): void {
    this.#source.onended = () => this.#disconnect();
    if (this.#context.state === 'running') {
      this.#gain.rampTo(0, STOP_FADE_SEC);
      this.#source.stop(nextMoment(this.#context) + STOP_SEC);
    } else {
      this.#source.stop();
      this.#disconnect();
    }
  }

  /** Answers the moment for the source to start. */
  #drawEnvelopes(start: VoiceStart): number {
    const { segment, options, offset, loop } = start;
    const lengthSec = loop ? Number.POSITIVE_INFINITY : (segment.duration - offset) / options.playbackRate;
    const edgeSec = Math.min(EDGE_SEC, lengthSec / 2);
    for (;;) {
      const moment = nextMoment(this.#context);
      this.#gain.draw(fadeIn(start, moment, edgeSec));
      if (!loop) {
        const end = moment + lengthSec;
        this.#endGain.draw([
          { time: end - edgeSec, value: 1 },
          { time: end, value: 0 },
        ]);
      }
      // The page may have been held up meanwhile.
      if (isAhead(this.#context, moment)) return moment;
    }
  }

  #disconnect(): void {
    // Chromium may report the same end twice.
    this.#source.onended = null;
    this.#source.disconnect();
    this.#gain.node.disconnect();
    this.#endGain.node.disconnect();
  }
}

/** Rises from silence within `edgeSec`. A fade-in is a straight line in source time, joined where it stands. */
function fadeIn({ segment, options, heard }: VoiceStart, moment: number, edgeSec: number): Corner[] {
  const { volume, playbackRate, fadeInMs } = options;
  const fade = Math.min(fadeInMs / 1000, segment.duration);
  const leftSec = (fade - heard) / playbackRate;
  const silence = { time: moment, value: 0 };
  if (leftSec <= edgeSec) return [silence, { time: moment + edgeSec, value: volume }];
  return [
    silence,
    { time: moment + edgeSec, value: (volume * (heard + edgeSec * playbackRate)) / fade },
    { time: moment + leftSec, value: volume },
  ];
}
