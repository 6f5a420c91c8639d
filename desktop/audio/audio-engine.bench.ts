/*
 * Measures what the sound engine costs and how promptly it answers, and holds most of the figures
 * against a limit. The limiter first runs alone in Node, where its garbage collections can be
 * counted. A browser page then renders noise offline through the limiter, the browser's compressor
 * and a plain gain, to compare their time. Last, an engine plays on a live audio context whose
 * output passes a probe that reports onsets and clicks. The parts run one after the other, so that
 * none disturbs the timing of another.
 */
import { PerformanceObserver } from 'node:perf_hooks';
import { setTimeout as sleep } from 'node:timers/promises';
import { figure, median, round } from '../../scripts/testing/figures.ts';
import { openTestPage } from '../../scripts/testing/pages.ts';
import { OutputProtector } from './output-protector.ts';
import type { Observation } from './testing/output-probe.page.ts';

declare const page: typeof import('./testing/virtual-studio.page.ts');

/** How often the limiter's own garbage is collected in a minute of loud sound, once the code is warm. */
async function collectionsPerMinute(): Promise<number> {
  const protector = new OutputProtector(48_000);
  // Noise between −2 and 2 goes to twice full scale, so the limiter has work to do. The same
  // arrays serve each block, which keeps the loop itself from making garbage that would be
  // counted.
  const noise = [0, 1].map(() => Float32Array.from({ length: 128 }, () => Math.random() * 4 - 2));
  const output = [new Float32Array(128), new Float32Array(128)];
  const play = (seconds: number) => {
    for (let frames = 0; frames < seconds * 48_000; frames += 128) protector.process(noise, output);
  };
  // 30 s are 11,250 blocks of 128 frames, played before the observer is there, so garbage from
  // warming up stays out of the count.
  play(30);
  let collections = 0;
  const observer = new PerformanceObserver((list) => {
    collections += list.getEntries().length;
  });
  observer.observe({ entryTypes: ['gc'] });
  play(60);
  // The loop blocks the thread and the observer hears of collections only afterwards;
  // disconnecting at once would lose them.
  await sleep(50);
  observer.disconnect();
  return collections;
}

figure('limiter, garbage collections in a minute of sound', await collectionsPerMinute(), '', { under: 5 });

const browser = await openTestPage('desktop/audio/testing/virtual-studio.page.ts');

const shares = await browser.page.evaluate(async () => {
  const SECONDS = 120;
  /** How much of one core a sound's way takes, in percent; the sound is loud enough to be limited. */
  const measure = async (way: (context: OfflineAudioContext) => AudioNode | Promise<AudioNode>): Promise<number> => {
    const context = new OfflineAudioContext({ numberOfChannels: 2, length: SECONDS * 48_000, sampleRate: 48_000 });
    const node = await way(context);
    const sound = new AudioBuffer({ numberOfChannels: 2, length: 48_000, sampleRate: 48_000 });
    for (const channel of [0, 1])
      sound.copyToChannel(
        Float32Array.from({ length: 48_000 }, () => Math.random() * 4 - 2),
        channel,
      );
    const source = new AudioBufferSourceNode(context, { buffer: sound, loop: true });
    source.connect(node).connect(context.destination);
    source.start();
    const before = performance.now();
    await context.startRendering();
    // Milliseconds per second of sound, divided by 10, are percent: 1200 ms for 120 s give 10 ms
    // per second, which is 1%.
    return (performance.now() - before) / SECONDS / 10;
  };
  const limiter = await measure(async (context) => {
    await context.audioWorklet.addModule('/desktop/audio/output-protector-worklet.entry.js');
    return new AudioWorkletNode(context, 'kestrune-output-protector', { outputChannelCount: [2] });
  });
  const compressor = await measure((context) => new DynamicsCompressorNode(context));
  const nothing = await measure((context) => new GainNode(context));
  // The run through a plain gain holds the cost of source, mixing and rendering, so the difference
  // is what each processor adds.
  return { limiter: limiter - nothing, compressor: compressor - nothing };
});
figure('limiter, share of one core', shares.limiter, '%', { under: 1 });
figure("the browser's own compressor, for comparison", shares.compressor, '%');

const live = await browser.page.evaluate(async () => {
  const device: AudioContext & { playbackStats?: { underrunDuration: number } } = new AudioContext({
    latencyHint: 0.08,
  });
  // All that leaves the engine passes the probe.
  await device.audioWorklet.addModule('/desktop/audio/testing/output-probe.page.js');
  const probe = new AudioWorkletNode(device, 'output-probe');
  // Must come before the next statement, after which `device.destination` answers the probe
  // itself.
  probe.connect(device.destination);
  Object.defineProperty(device, 'destination', { value: probe });
  // Whatever context the engine asks for, it gets this one, with the probe in place of its
  // destination.
  globalThis.AudioContext = new Proxy(AudioContext, { construct: () => device });
  let onset: number | undefined;
  let clicks = 0;
  probe.port.onmessage = ({ data }: MessageEvent<Observation>) => {
    if (data.type === 'onset') onset ??= data.at;
    else clicks++;
  };

  const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const files: Record<string, Uint8Array<ArrayBuffer>> = {
    loud: page.tone(30, () => 0.4),
    soft: page.tone(30, () => 0.05),
  };
  const protectorUrl = '/desktop/audio/output-protector-worklet.entry.js';
  const engine = new page.AudioEngine({ loadAsset: async (assetId) => files[assetId]!, protectorUrl });
  // The first effect opens the output and decodes the file, so that the 500 timed starts below
  // measure neither.
  await engine.playEffect('loud');
  engine.stopEffects();

  const startsMs: number[] = [];
  for (let i = 0; i < 500; i++) {
    await sleep(100 + Math.random() * 20);
    onset = undefined;
    const calledAt = device.currentTime;
    await engine.playEffect('loud');
    while (onset === undefined) await sleep(1);
    // The limiter's 5 ms are taken off: an onset 13 ms after the call counts as 8 ms.
    startsMs.push((onset - calledAt) * 1000 - engine.status.outputDiagnostics.lookaheadMs);
    engine.stopEffects();
  }

  // At the pace of somebody who can't decide, each in place of the one before.
  for (let i = 0; i < 500; i++) {
    // Not awaited, so with gaps of 0 to 60 ms a call can overtake the one before it.
    void engine.playEffect('loud', { exclusive: true });
    await sleep(Math.random() * 60);
  }
  engine.stopEffects();
  // Leaves time for the last stop to fade and for the probe's messages to arrive before the clicks
  // are read.
  await sleep(200);
  const clicksOfStarts = clicks;

  // Where the browser keeps no such statistics the result is NaN, not a false zero.
  const lostBefore = device.playbackStats?.underrunDuration ?? Number.NaN;
  await engine.playMusic('soft', { loop: true });
  for (let i = 0; i < 12; i++) await engine.playEffect('soft', { playbackRate: 0.9 });
  // Twenty steps of 500 ms make the 10 s, with ducking switched at each step.
  for (let i = 0; i < 20; i++) {
    engine.setManualDucking(i % 2 === 0);
    await sleep(500);
  }
  const lostMs = ((device.playbackStats?.underrunDuration ?? Number.NaN) - lostBefore) * 1000;
  return { startsMs, clicks: clicksOfStarts, lostMs };
});
figure(
  'playEffect to its first sample',
  median(live.startsMs),
  'ms',
  { under: 10 },
  `at worst ${round(Math.max(...live.startsMs))} ms`,
);
figure('clicks in 1000 starts and stops', live.clicks, '', { atMost: 0 });
figure('10 s of 12 effects, music and ducking, lost to dropouts', live.lostMs, 'ms', { atMost: 0 });
await browser.close();
