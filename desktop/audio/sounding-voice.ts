import type { CheckedPlayback, PlaybackSegment } from './playback.ts';
import { isAhead, nextMoment, ScheduledGain } from './scheduled-gain.ts';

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
  /** It waits for this moment of the context's clock, when that is still to come. */
  notBefore?: number | undefined;
}

/** One segment while it sounds: source → fade-in and volume → fade at the end → stop → bus. It starts with its making. */
export class SoundingVoice {
  readonly #source: AudioBufferSourceNode;
  readonly #gain: GainNode;
  /** A gain of its own, so that on a very short clip the end doesn't cut the fade-in short. */
  readonly #endGain: GainNode;
  /** A gain that rests till then: one that moves may jump when it is told something else while a block reads it. */
  readonly #stopGain: ScheduledGain;
  readonly #startedAt: number;
  /** The moment of its natural end, on the context's clock. */
  readonly endsAt: number;

  /** `onEnded` hears only of a natural end, never of `stop`. */
  constructor(bus: AudioNode, start: VoiceStart, onEnded: () => void) {
    const { segment, options, offset, loop } = start;
    this.#gain = new GainNode(bus.context, { gain: 0 });
    this.#endGain = new GainNode(bus.context);
    this.#stopGain = new ScheduledGain(bus.context, 1);
    this.#gain.connect(this.#endGain).connect(this.#stopGain.node).connect(bus);

    const lengthSec = loop ? Number.POSITIVE_INFINITY : (segment.duration - offset) / options.playbackRate;
    const edgeSec = Math.min(EDGE_SEC, lengthSec / 2);
    // Worked out first: from the source's start on, the rendering thread may come before the gain.
    const rise = fadeIn(start, edgeSec);
    const { source, moment } = startSource(start, this.#gain);
    for (const { sec, level } of rise) this.#gain.gain.linearRampToValueAtTime(level, moment + sec);
    this.endsAt = moment + lengthSec;
    if (!loop) {
      this.#endGain.gain.linearRampToValueAtTime(1, this.endsAt - edgeSec).linearRampToValueAtTime(0, this.endsAt);
    }

    this.#source = source;
    this.#startedAt = moment;
    source.onended = () => {
      this.#disconnect();
      onEnded();
    };
  }

  /** Source seconds since the start. */
  get elapsedSec(): number {
    return this.#elapsedAt(this.#source.context.currentTime);
  }

  /** Answers how far it came, in source seconds since the start. */
  stop(): number {
    const { context } = this.#source;
    const isRunning = context.state === 'running';
    if (isRunning) this.#stopGain.rampTo(0, STOP_FADE_SEC);
    const moment = nextMoment(context);
    this.#source.onended = () => this.#disconnect();
    // What is stopped before its first sample stays silent.
    this.#source.stop(isRunning && moment > this.#startedAt ? moment + STOP_SEC : 0);
    if (!isRunning) this.#disconnect();
    return this.#elapsedAt(moment);
  }

  #elapsedAt(time: number): number {
    return Math.max(0, time - this.#startedAt) * this.#source.playbackRate.value;
  }

  #disconnect(): void {
    // Chromium may report the same end twice.
    this.#source.onended = null;
    this.#source.disconnect();
    this.#gain.disconnect();
    this.#endGain.disconnect();
    this.#stopGain.node.disconnect();
  }
}

/** Where a level is reached, in seconds after the start. */
interface Corner {
  sec: number;
  level: number;
}

/** Rises from silence within `edgeSec`. A fade-in is a straight line in source time, joined where it stands. */
function fadeIn({ segment, options, heard }: VoiceStart, edgeSec: number): Corner[] {
  const { volume, playbackRate, fadeInMs } = options;
  const fade = Math.min(fadeInMs / 1000, segment.duration);
  const leftSec = (fade - heard) / playbackRate;
  if (leftSec <= edgeSec) return [{ sec: edgeSec, level: volume }];
  return [
    { sec: edgeSec, level: (volume * (heard + edgeSec * playbackRate)) / fade },
    { sec: leftSec, level: volume },
  ];
}

/**
 * Starts a source into a gain of 0, which is to rise from that moment on. The rendering thread may hold the page up and
 * run past the moment: nothing was heard then, and it starts anew.
 */
function startSource(start: VoiceStart, gain: GainNode): { source: AudioBufferSourceNode; moment: number } {
  const { buffer, segment, options, offset, loop, notBefore = 0 } = start;
  const { sampleRate } = gain.context;
  const earliest = Math.ceil(notBefore * sampleRate) / sampleRate;
  for (;;) {
    const source = new AudioBufferSourceNode(gain.context, {
      buffer: loop?.buffer ?? buffer,
      playbackRate: options.playbackRate,
    });
    source.connect(gain);
    const moment = Math.max(earliest, nextMoment(gain.context));
    if (loop) {
      source.loop = true;
      source.loopStart = loop.start;
      source.loopEnd = loop.end;
      source.start(moment, loop.start + offset);
    } else {
      // From a whole frame on, for the same reason as the moment itself.
      const from = Math.round((segment.start + offset) * buffer.sampleRate) / buffer.sampleRate;
      source.start(moment, from, segment.duration - offset);
    }
    gain.gain.linearRampToValueAtTime(0, moment);
    if (isAhead(gain.context, moment)) return { source, moment };
    // Without its end the browser would keep a loop, and its file with it, for as long as the engine lives.
    source.stop();
    source.disconnect();
  }
}
