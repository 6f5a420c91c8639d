import { AudioEngine } from '../audio-engine.ts';

export { AudioEngine } from '../audio-engine.ts';

const SAMPLE_RATE = 48_000;
const TICK_SEC = 0.025;

/** A mono audio file of 32-bit samples that follow `level`, given the time in seconds. */
export function tone(
  seconds: number,
  level: (sec: number) => number,
  sampleRate = SAMPLE_RATE,
): Uint8Array<ArrayBuffer> {
  const frames = Math.round(seconds * sampleRate);
  const view = new DataView(new ArrayBuffer(44 + frames * 4));
  const text = (offset: number, value: string) => {
    for (let i = 0; i < value.length; i++) view.setUint8(offset + i, value.charCodeAt(i));
  };
  text(0, 'RIFF');
  view.setUint32(4, 36 + frames * 4, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 3, true); // floating point
  view.setUint16(22, 1, true);
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * 4, true);
  view.setUint16(32, 4, true);
  view.setUint16(34, 32, true);
  text(36, 'data');
  view.setUint32(40, frames * 4, true);
  for (let i = 0; i < frames; i++) view.setFloat32(44 + i * 4, level(i / sampleRate), true);
  return new Uint8Array(view.buffer);
}

/** A context whose time moves only when the test says so, and whose output is kept to the last sample. */
class VirtualContext extends OfflineAudioContext {
  readonly speech = new ConstantSourceNode(this, { offset: 0 });
  /** Whether its device can be opened. */
  opens = true;
  #state: AudioContextState = 'running';

  constructor(seconds: number) {
    super({ numberOfChannels: 2, length: Math.ceil(seconds * SAMPLE_RATE), sampleRate: SAMPLE_RATE });
    this.speech.start();
  }

  /** That of its device, not of the rendering. */
  override get state(): AudioContextState {
    return this.#state;
  }

  readonly baseLatency = 0;

  /** As Chromium does, it never answers when the device doesn't open. */
  override async resume(): Promise<void> {
    if (this.opens) return this.enter('running');
    this.dispatchEvent(new Event('error'));
    return new Promise(() => {});
  }

  override async suspend(sec?: number): Promise<void> {
    if (sec !== undefined) return super.suspend(sec);
  }

  enter(state: AudioContextState): void {
    this.#state = state;
    this.dispatchEvent(new Event('statechange'));
  }

  async close(): Promise<void> {}

  createMediaStreamSource(): AudioNode {
    return this.speech;
  }

  /** Renders up to `sec`; answers once everything that ended on the way was reported. */
  async renderUntil(sec: number): Promise<void> {
    const reached = this.suspend(sec);
    super.resume();
    await reached;
    await new Promise<void>((resolve) => scheduler.postTask(resolve, { priority: 'background' }));
  }
}

export interface StudioOptions {
  seconds?: number;
  files?: Record<string, Uint8Array<ArrayBuffer>>;
  protectorUrl?: string;
}

/** An engine in virtual time, with all that it said. */
export class VirtualStudio {
  readonly engine: AudioEngine;
  /** The engine's events but for `status`, in order, as "name detail". */
  readonly heard: string[] = [];
  /** The files that the engine asked for. */
  readonly loaded: string[] = [];
  readonly #context: VirtualContext;
  readonly #ticks: (() => void)[] = [];
  #recording: Promise<AudioBuffer> | undefined;

  constructor({
    seconds = 2,
    files = {},
    protectorUrl = '/desktop/audio/output-protector-worklet.entry.js',
  }: StudioOptions) {
    const context = new VirtualContext(seconds);
    this.#context = context;
    Object.assign(globalThis, {
      AudioContext: new Proxy(VirtualContext, { construct: () => context }),
      setInterval: (tick: () => void) => this.#ticks.push(tick),
    });
    performance.now = () => context.currentTime * 1000;
    const loadAsset = async (assetId: string) => {
      this.loaded.push(assetId);
      return files[assetId] ?? fail(assetId);
    };
    this.engine = new AudioEngine({ protectorUrl, loadAsset });
    this.engine.on('error', (message) => this.heard.push(`error ${message}`));
    this.engine.on('effectended', ({ assetId }) => this.heard.push(`effectended ${assetId}`));
    this.engine.on('musicended', () => this.heard.push('musicended'));
  }

  /** Moves on to `sec`, the engine's own timer included. */
  async until(sec: number): Promise<void> {
    if (!this.#recording) {
      await this.engine.unlock();
      const ready = this.#context.suspend(0);
      this.#recording = this.#context.startRendering();
      await ready;
    }
    while (this.#context.currentTime < sec) {
      await this.#context.renderUntil(Math.min(sec, this.#context.currentTime + TICK_SEC));
      for (const tick of this.#ticks) tick();
    }
  }

  /** The microphone hears a steady level from now on. */
  speak(level: number): void {
    this.#context.speech.offset.value = level;
  }

  /** The output device breaks down; `opens` tells whether there is another. */
  loseDevice({ opens }: { opens: boolean }): void {
    this.#context.opens = opens;
    this.#context.enter('suspended');
  }

  /** Plays to the end; answers every sample that reached the left speaker. */
  async record(): Promise<Float32Array> {
    await this.until(this.#context.length / SAMPLE_RATE - TICK_SEC);
    OfflineAudioContext.prototype.resume.call(this.#context);
    const recording = await this.#recording;
    return recording!.getChannelData(0);
  }
}

function fail(assetId: string): never {
  throw new Error(`Không có tệp ${assetId}.`);
}
