/*
 * Runs the limiter on synthetic signals at 48 kHz and checks both the samples that come out and
 * the meter that it keeps. Signals are built whole, cut into blocks on their way through a
 * protector, and compared with the input shifted by the look-ahead delay. Gain, delay lines and
 * meter live on in a protector between calls, so each signal gets a fresh one. Reading the meter
 * also resets it, which several tests rely on.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { OutputProtector } from './output-protector.ts';

const RATE = 48_000;
const DELAY = 240;
const CEILING = 10 ** (-1 / 20);

/** Sends a sound through the limiter as the platform does, in blocks of 128 frames. */
function limit(protector: OutputProtector, channels: Float32Array[]): Float32Array[] {
  const output = channels.map(({ length }) => new Float32Array(length));
  for (let at = 0; at < channels[0]!.length; at += 128) {
    // Views, not copies: the protector writes straight into `output`. The last block may be
    // shorter than 128.
    const block = (samples: Float32Array) => samples.subarray(at, at + 128);
    protector.process(channels.map(block), output.map(block));
  }
  return output;
}

function sine(hz: number, amplitude: number, seconds = 0.5): Float32Array {
  return Float32Array.from({ length: seconds * RATE }, (_, i) => amplitude * Math.sin((2 * Math.PI * hz * i) / RATE));
}

/** The part of a sound that isn't the sine of `hz`, by amplitude. */
function distortion(samples: Float32Array, hz: number): number {
  let sine = 0;
  let cosine = 0;
  let power = 0;
  samples.forEach((sample, i) => {
    const phase = (2 * Math.PI * hz * i) / RATE;
    sine += sample * Math.sin(phase);
    cosine += sample * Math.cos(phase);
    power += sample * sample;
  });
  // Energy of the sine at `hz` in whatever phase it arrives; exact only over whole periods, such
  // as the 10 periods of 20 Hz in half a second.
  const fundamental = (2 * (sine ** 2 + cosine ** 2)) / samples.length;
  return Math.sqrt(Math.max(0, power - fundamental) / power);
}

test('sound below the ceiling leaves as it came, 5 ms later, each channel its own', () => {
  const protector = new OutputProtector(RATE);
  const input = [sine(997, 0.8), sine(440, 0.25)];
  const output = limit(protector, input);
  output.forEach((samples, channel) => {
    assert.deepEqual(samples.subarray(DELAY), input[channel]!.subarray(0, -DELAY));
    assert.ok(samples.subarray(0, DELAY).every((sample) => sample === 0));
  });
  assert.equal(protector.takeMeter().reductionDb, 0);
});

test('nothing leaves above the ceiling, and the gain alone sees to it', () => {
  const impulse = new Float32Array(RATE / 10);
  impulse[1000] = 3.2;
  // As long as the look-ahead, so the gain must stay down while the whole burst leaves.
  const burst = new Float32Array(RATE / 10).fill(3.2, 1000, 1240);
  for (const loud of [sine(997, 3.2), impulse, burst]) {
    const protector = new OutputProtector(RATE);
    const [left, right] = limit(protector, [loud, loud.map((sample) => -0.5 * sample)]);
    const meter = protector.takeMeter();
    // The lower bound keeps silence from passing as a limited sound.
    assert.ok(meter.outputPeak > 0.5 && meter.outputPeak <= CEILING + 2e-7);
    // 3.2 over a ceiling of about 0.891 makes 11.1 dB.
    assert.ok(Math.abs(meter.reductionDb - 20 * Math.log10(3.2 / CEILING)) < 0.01);
    assert.equal(meter.safetyClamps, 0);
    assert.ok(
      left!.every((sample, i) => Math.abs(sample) <= CEILING + 2e-7 && Math.abs(right![i]! + 0.5 * sample) < 2e-7),
    );
  }
});

test('loud bass stays a clean sine', () => {
  for (const hz of [20, 60]) {
    // Peaks of either sign at 20 Hz come 25 ms apart, within the 50 ms hold, so the gain stands
    // still between them. The first half second, with the attack, is left out.
    const [left] = limit(new OutputProtector(RATE), [sine(hz, 3.2, 1)]);
    assert.ok(distortion(left!.subarray(RATE / 2), hz) < 1e-4, `${hz} Hz`);
  }
});

test('after a loud passage the gain holds for 50 ms and recovers with a time constant of 120 ms', () => {
  const protector = new OutputProtector(RATE);
  const steady = new Float32Array(RATE).fill(0.1);
  steady.fill(CEILING * 2, 0, 4800);
  const [left] = limit(protector, [steady]);
  const gainAt = (frame: number) => left![frame]! / 0.1;
  // The last loud frame leaves at 5039, then the hold counts down 2400 frames: the gain first
  // rises at frame 7440.
  const released = 4800 + DELAY + 2400;
  assert.ok(Math.abs(gainAt(released - 1) - 0.5) < 1e-6);
  assert.ok(Math.abs(gainAt(released + 0.12 * RATE) - (1 - 0.5 / Math.E)) < 1e-3);
  assert.ok(protector.takeMeter().reductionDb > 6);
  // Nothing was processed in between, so the peak is 0, but the reduction starts from the present
  // gain, still a trace below 1.
  const still = protector.takeMeter();
  assert.ok(still.reductionDb > 0 && still.outputPeak === 0);
});

test('a sample that is no number plays as silence and is counted', () => {
  const protector = new OutputProtector(RATE);
  const [left] = limit(protector, [
    Float32Array.of(Number.NaN, Number.POSITIVE_INFINITY, 0.5, ...new Array(300).fill(0)),
  ]);
  assert.deepEqual([...left!.subarray(DELAY, DELAY + 4)], [0, 0, 0.5, 0]);
  assert.equal(protector.takeMeter().invalidSamples, 2);
  assert.equal(protector.takeMeter().invalidSamples, 0);
});

test('takes the sample rates and channel counts that it can work with', () => {
  for (const rate of [8000, 384_000]) new OutputProtector(rate);
  for (const rate of [7999, 384_001, Number.NaN])
    assert.throws(() => new OutputProtector(rate), /Unsupported sample rate/);
  // 12 channels are cut to 8, so the ninth output has no delay line and is filled with zeros.
  const wide = limit(
    new OutputProtector(RATE, 12),
    Array.from({ length: 9 }, () => sine(440, 0.5)),
  );
  assert.equal(wide[7]!.some(Boolean), true);
  assert.equal(wide[8]!.some(Boolean), false);
});
