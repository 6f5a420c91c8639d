import type { PlaybackSegment } from './playback.ts';
import type { LoopPoints } from './sounding-voice.ts';

/** Wall time, at the music's rate. */
const EDGE_SEC = 0.005;
const MIN_FRAMES = 4;

/**
 * Repeats exactly the period of a segment without a click at the seam: with the file's own samples where they join
 * smoothly, else with a copy of the segment whose ends fade. Holds one such copy at most.
 */
export class ClickFreeLoop {
  #softened: { original: AudioBuffer; segment: PlaybackSegment; edge: number; points: LoopPoints } | undefined;

  playback(buffer: AudioBuffer, segment: PlaybackSegment, playbackRate: number): LoopPoints {
    const { start, end, duration } = segment;
    if (duration * buffer.sampleRate < MIN_FRAMES || joinsSmoothly(buffer, segment)) return { buffer, start, end };

    const edge = Math.min(EDGE_SEC * playbackRate, duration / 4);
    const kept = this.#softened;
    if (kept?.original === buffer && kept.segment === segment && kept.edge === edge) return kept.points;
    // First, so that there are never two.
    this.forget();
    const points = softenedCopy(buffer, segment, edge);
    this.#softened = { original: buffer, segment, edge, points };
    return points;
  }

  forget(): void {
    this.#softened = undefined;
  }
}

/** Whether in every channel the first sample lies where the last two point to. */
function joinsSmoothly(buffer: AudioBuffer, { start, end }: PlaybackSegment): boolean {
  const first = start * buffer.sampleRate;
  const last = end * buffer.sampleRate;
  return channelsOf(buffer).every((samples) => {
    const next = sampleAt(samples, first);
    const before = sampleAt(samples, Math.max(first, last - 1));
    const beforeThat = sampleAt(samples, Math.max(first, last - 2));
    const expected = 2 * before - beforeThat;
    return Math.abs(next - expected) <= Math.max(0.002, 0.5 * Math.abs(before - beforeThat));
  });
}

/** The segment alone, rising from silence and falling back to it within `edge` source seconds. */
function softenedCopy(buffer: AudioBuffer, { start, end, duration }: PlaybackSegment, edge: number): LoopPoints {
  const { sampleRate, numberOfChannels } = buffer;
  const first = Math.floor(start * sampleRate);
  const length = Math.min(buffer.length, Math.ceil(end * sampleRate) + 1) - first;
  const copy = new AudioBuffer({ length, numberOfChannels, sampleRate });
  // The segment may begin between two frames; the loop points keep that fraction, and with it the exact period.
  const loopStart = start - first / sampleRate;
  const loopEnd = loopStart + duration;
  const riseEnd = Math.min(length, Math.ceil((loopStart + edge) * sampleRate) + 1);
  const fallStart = Math.max(riseEnd, Math.floor((loopEnd - edge) * sampleRate) - 1);

  channelsOf(buffer).forEach((original, channel) => {
    const samples = copy.getChannelData(channel);
    samples.set(original.subarray(first, first + length));
    // One frame more of silence at each end: the source reads between frames, also across the seam.
    for (let i = 0; i < riseEnd; i++) samples[i]! *= ratio((i - 1) / sampleRate - loopStart, edge);
    for (let i = fallStart; i < length; i++) samples[i]! *= ratio(loopEnd - (i + 1) / sampleRate, edge);
  });
  return { buffer: copy, start: loopStart, end: loopEnd };
}

function channelsOf(buffer: AudioBuffer): Float32Array[] {
  return Array.from({ length: buffer.numberOfChannels }, (_, channel) => buffer.getChannelData(channel));
}

/** Reads between two frames in a straight line. */
function sampleAt(samples: Float32Array, position: number): number {
  const at = Math.min(samples.length - 1, position);
  const frame = Math.floor(at);
  const before = samples[frame] ?? 0;
  const after = samples[frame + 1] ?? before;
  return before + (after - before) * (at - frame);
}

function ratio(part: number, whole: number): number {
  return Math.min(1, Math.max(0, part / whole));
}
