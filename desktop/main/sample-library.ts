const SAMPLE_RATE = 22_050;
const HEADER_BYTES = 44;

/**
 * A WAV file that plays notes, given by their frequencies in Hz, one after the other for equal shares of `seconds`.
 * `gain` is the peak level, 1 being full scale.
 */
export function makeTone(notes: readonly number[], seconds: number, gain = 0.18): Uint8Array {
  const sampleCount = Math.floor(SAMPLE_RATE * seconds);
  const wav = Buffer.alloc(HEADER_BYTES + sampleCount * 2);
  wav.write('RIFF', 0);
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.write('WAVEfmt ', 8);
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20); // PCM
  wav.writeUInt16LE(1, 22); // one channel
  wav.writeUInt32LE(SAMPLE_RATE, 24);
  wav.writeUInt32LE(SAMPLE_RATE * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write('data', 36);
  wav.writeUInt32LE(sampleCount * 2, 40);

  for (let index = 0; index < sampleCount; index++) {
    const time = index / SAMPLE_RATE;
    const place = (time / seconds) * notes.length;
    const note = notes[Math.min(Math.floor(place), notes.length - 1)] ?? 0;
    const share = place % 1;
    // Each note rises and falls to silence, or the seams between notes would click.
    const envelope = Math.min(1, share * 25) * Math.min(1, (1 - share) * 8);
    const sample = Math.sin(2 * Math.PI * note * time) * envelope * gain * 32_767;
    wav.writeInt16LE(Math.round(sample), HEADER_BYTES + index * 2);
  }
  return wav;
}
