/** What the limiter did since the meter before. Levels are linear. */
export interface OutputMeter {
  /** May exceed 1. */
  inputPeak: number;
  outputPeak: number;
  /** The deepest gain reduction; 120 for a gain of 0. */
  reductionDb: number;
  /** Input samples that were no finite number and played as 0. */
  invalidSamples: number;
  /** Output samples that the gain alone would have let through the ceiling. */
  safetyClamps: number;
}

const CEILING = 10 ** (-1 / 20);
const LOOK_AHEAD_SEC = 0.005;
const ATTACK_SEC = 0.001;
/** Longer than a period of bass: the gain doesn't ripple between its peaks. */
const HOLD_SEC = 0.05;
const RELEASE_SEC = 0.12;
/** What rounding to 32 bits may add to a sample without its counting as a clamp. */
const ROUNDING = 1e-7;

/**
 * A look-ahead limiter: no sample leaves above −1 dBFS. Quieter sound passes unchanged, 5 ms later; all channels share
 * one gain, so that the stereo image stays. It limits samples, not the curve between them.
 */
export class OutputProtector {
  readonly #channels: number;
  readonly #delayFrames: number;
  readonly #attackFrames: number;
  readonly #holdFrames: number;
  readonly #releaseCoefficient: number;

  /** The delay lines: a frame is written to one slot while the next one, the oldest, leaves. */
  readonly #rings: Float32Array[];
  #slot = 0;

  /**
   * The peaks that may still be the window's largest, in falling order, with the frame of each: a ring from `#head` to
   * `#tail`, one slot longer than the window so that full and empty differ.
   */
  readonly #peaks: Float64Array;
  readonly #peakFrames: Float64Array;
  #head = 0;
  #tail = 0;

  #frame = 0;
  #gain = 1;
  #hold = 0;

  #inputPeak = 0;
  #outputPeak = 0;
  #minimumGain = 1;
  #invalidSamples = 0;
  #safetyClamps = 0;

  /** Takes 8,000 to 384,000 Hz and 1 to 8 channels. */
  constructor(sampleRate: number, channels = 2) {
    if (!(sampleRate >= 8000 && sampleRate <= 384_000)) throw new Error('Unsupported sample rate');
    this.#channels = Math.min(8, Math.max(1, Math.trunc(channels)));
    this.#delayFrames = Math.ceil(LOOK_AHEAD_SEC * sampleRate);
    this.#attackFrames = Math.ceil(ATTACK_SEC * sampleRate);
    this.#holdFrames = Math.ceil(HOLD_SEC * sampleRate);
    this.#releaseCoefficient = 1 - Math.exp(-1 / (RELEASE_SEC * sampleRate));
    const window = this.#delayFrames + 1;
    this.#rings = Array.from({ length: this.#channels }, () => new Float32Array(window));
    this.#peaks = new Float64Array(window + 1);
    this.#peakFrames = new Float64Array(window + 1);
  }

  /** Fills the output with one block. A missing input channel is silent. Allocates nothing. */
  process(input: readonly Float32Array[], output: readonly Float32Array[]): void {
    const frames = output[0]?.length ?? 0;
    for (let i = 0; i < frames; i++) {
      const peak = this.#store(input, i);
      this.#moveGain(this.#windowPeak(peak));
      this.#slot = this.#slot === this.#delayFrames ? 0 : this.#slot + 1;
      this.#emit(output, i);
      this.#frame++;
    }
  }

  /** Ends a measuring period. */
  takeMeter(): OutputMeter {
    const meter = {
      inputPeak: this.#inputPeak,
      outputPeak: this.#outputPeak,
      reductionDb: this.#minimumGain > 0 ? Math.max(0, -20 * Math.log10(this.#minimumGain)) : 120,
      invalidSamples: this.#invalidSamples,
      safetyClamps: this.#safetyClamps,
    };
    this.#inputPeak = 0;
    this.#outputPeak = 0;
    this.#minimumGain = this.#gain;
    this.#invalidSamples = 0;
    this.#safetyClamps = 0;
    return meter;
  }

  /** Puts frame `i` into the delay lines and answers its peak. */
  #store(input: readonly Float32Array[], i: number): number {
    let peak = 0;
    for (let c = 0; c < this.#channels; c++) {
      // Not `?? 0`: a value that may be undefined is put on the heap, one for each sample.
      const samples = input[c];
      let sample = samples ? samples[i]! : 0;
      if (!Number.isFinite(sample)) {
        sample = 0;
        this.#invalidSamples++;
      }
      this.#rings[c]![this.#slot] = sample;
      peak = Math.max(peak, Math.abs(sample));
    }
    this.#inputPeak = Math.max(this.#inputPeak, peak);
    return peak;
  }

  /** Takes in the newest peak and answers the largest from the sample leaving now to the newest. */
  #windowPeak(peak: number): number {
    const slots = this.#peaks.length;
    while (this.#head !== this.#tail && this.#peakFrames[this.#head]! < this.#frame - this.#delayFrames) {
      this.#head = this.#head + 1 === slots ? 0 : this.#head + 1;
    }
    while (this.#head !== this.#tail) {
      const last = this.#tail === 0 ? slots - 1 : this.#tail - 1;
      if (this.#peaks[last]! > peak) break;
      this.#tail = last;
    }
    this.#peaks[this.#tail] = peak;
    this.#peakFrames[this.#tail] = this.#frame;
    this.#tail = this.#tail + 1 === slots ? 0 : this.#tail + 1;
    return this.#peaks[this.#head]!;
  }

  /** Down in a straight line that arrives long before the peak leaves; up, after the hold, ever more slowly. */
  #moveGain(peak: number): void {
    const target = peak > CEILING ? CEILING / peak : 1;
    if (target <= this.#gain) {
      this.#gain = Math.max(target, this.#gain - (1 - target) / this.#attackFrames);
      this.#hold = this.#holdFrames;
    } else if (this.#hold > 0) {
      this.#hold--;
    } else {
      this.#gain = Math.min(target, this.#gain + (target - this.#gain) * this.#releaseCoefficient);
    }
    // Quiet sound is to pass bit for bit, not at almost 1.
    if (1 - this.#gain < 1e-10) this.#gain = 1;
    this.#minimumGain = Math.min(this.#minimumGain, this.#gain);
  }

  #emit(output: readonly Float32Array[], i: number): void {
    for (let c = 0; c < output.length; c++) {
      const ring = this.#rings[c];
      let sample = ring ? ring[this.#slot]! * this.#gain : 0;
      const overshoot = Math.abs(sample) - CEILING;
      if (overshoot > 0) {
        if (overshoot > ROUNDING) this.#safetyClamps++;
        sample = Math.sign(sample) * CEILING;
      }
      output[c]![i] = sample;
      this.#outputPeak = Math.max(this.#outputPeak, Math.abs(sample));
    }
  }
}
