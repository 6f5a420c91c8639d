import { clampedNumber } from './playback.ts';

const DEFAULT_BINS = 512;
const MAX_BINS = 2048;
const SAMPLES_PER_BIN = 128;

/** A coarse outline of a file: the largest level of each of `bins` equal parts, 0 to 1. Long files are read sparsely. */
export function peakOverview(buffer: AudioBuffer, bins: number = DEFAULT_BINS): number[] {
  const count = clampedNumber(Math.floor(bins), DEFAULT_BINS, 1, MAX_BINS);
  const channels = Array.from({ length: buffer.numberOfChannels }, (_, channel) => buffer.getChannelData(channel));
  return Array.from({ length: count }, (_, bin) => {
    const first = Math.floor((bin * buffer.length) / count);
    const end = Math.max(first + 1, Math.floor(((bin + 1) * buffer.length) / count));
    const stride = Math.ceil((end - first) / SAMPLES_PER_BIN);
    let peak = 0;
    for (const samples of channels) {
      for (let frame = first; frame < end; frame += stride) peak = Math.max(peak, Math.abs(samples[frame] ?? 0));
      peak = Math.max(peak, Math.abs(samples[end - 1] ?? 0));
    }
    return Math.min(1, peak);
  });
}
