/**
 * Computes a mono sine wave in memory, so no file has to be decoded.
 */
const FREQUENCY_HZ = 660;
const DURATION_SEC = 0.3;
const FADE_SEC = 0.008;

/** A short tone that begins and ends in silence. */
export function testTone(sampleRate: number): AudioBuffer {
  const length = Math.ceil(DURATION_SEC * sampleRate);
  const buffer = new AudioBuffer({ length, sampleRate });
  const fadeFrames = FADE_SEC * sampleRate;
  const samples = buffer.getChannelData(0);
  for (let i = 0; i < length; i++) {
    // At 48,000 Hz a fade takes 384 frames: frame 192 has half the level.
    const edge = Math.min(1, i / fadeFrames, (length - 1 - i) / fadeFrames);
    samples[i] = Math.sin((2 * Math.PI * FREQUENCY_HZ * i) / sampleRate) * edge;
  }
  return buffer;
}
