import { randomBytes } from 'node:crypto';

const FRAME_BYTES = 417;
const FRAMES_A_SECOND = 44_100 / 1152;

/** An MP3 of noise, stereo at 128 kbit/s and 44.1 kHz. In the simplest of its code tables any bits are valid sound. */
export function noiseMp3(seconds: number): Buffer {
  const field = (value: number, width: number) => value.toString(2).padStart(width, '0');
  // 760 bits of data, no large values, the gain, nothing but defaults, and that table.
  const granule = field(760, 12) + field(0, 9) + field(180, 8) + field(0, 29) + field(1, 1);
  const bits = field(0xfffb9000, 32) + field(0, 20) + granule.repeat(4);
  const head = Buffer.from(BigInt(`0b${bits}`).toString(16), 'hex');
  const frame = () => [head, randomBytes(FRAME_BYTES - head.length)];
  return Buffer.concat(Array.from({ length: Math.ceil(seconds * FRAMES_A_SECOND) }, frame).flat());
}
