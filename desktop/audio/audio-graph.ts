import type { OutputMeter } from './output-protector.ts';
import { createOutputProtector, type ProtectorNode } from './output-route.ts';
import { ScheduledGain } from './scheduled-gain.ts';

export type LatencyHint = AudioContextLatencyCategory | number;
export type Protection = 'loading' | 'ready' | 'error';

type OutputLevels = Pick<OutputMeter, 'inputPeak' | 'outputPeak' | 'reductionDb'>;

export interface GraphOptions {
  latencyHint: LatencyHint;
  protectorUrl: string;
  effectsVolume: number;
  musicVolume: number;
  muted: boolean;
  /** The context's state or the protection has changed. */
  onChange: () => void;
  /** The device has broken down and taken all sound with it. */
  onDeviceLost: () => void;
  /** Nothing is to be heard from this graph any more. */
  onProtectionFailed: (cause: unknown) => void;
}

/** The members of a context that TypeScript's library doesn't know yet. */
interface DeviceChoice {
  readonly sinkId?: string;
  setSinkId?(deviceId: string): Promise<void>;
}

const MIN_SAMPLE_RATE = 44_100;
const MAX_SAMPLE_RATE = 48_000;
const SMOOTHING_SEC = 0.025;
const MUTE_SEC = 0.012;

/** The way of every sound to the output device. */
export class AudioGraph {
  readonly context: AudioContext & DeviceChoice;
  readonly #effects: ScheduledGain;
  readonly #effectsDuck: ScheduledGain;
  readonly #music: ScheduledGain;
  readonly #musicDuck: ScheduledGain;
  readonly #mix: GainNode;
  readonly #output: ScheduledGain;

  #protection: Protection = 'loading';
  #meter: OutputLevels = { inputPeak: 0, outputPeak: 0, reductionDb: 0 };
  readonly #protected: Promise<void>;
  #protector: ProtectorNode | undefined;
  #closed = false;
  readonly #options: GraphOptions;
  /** The selections of output devices, one after the other, so that the last one asked for stays. */
  #deviceSelected: Promise<unknown> = Promise.resolve();

  constructor(options: GraphOptions) {
    if (!globalThis.AudioContext) throw new Error('Máy này không hỗ trợ Web Audio.');
    this.#options = options;
    this.context = openContext(options.latencyHint);
    this.context.onstatechange = () => {
      options.onChange();
      if (this.context.state === 'suspended') options.onDeviceLost();
    };

    this.#effects = new ScheduledGain(this.context, options.effectsVolume);
    this.#effectsDuck = new ScheduledGain(this.context, 1);
    this.#music = new ScheduledGain(this.context, options.musicVolume);
    this.#musicDuck = new ScheduledGain(this.context, 1);
    this.#mix = new GainNode(this.context);
    this.#output = new ScheduledGain(this.context, options.muted ? 0 : 1);

    this.#effects.node.connect(this.#effectsDuck.node).connect(this.#mix);
    this.#music.node.connect(this.#musicDuck.node).connect(this.#mix);
    // A bus that nothing plays into isn't rendered, and would keep the volume of before.
    const silence = new ConstantSourceNode(this.context, { offset: 0 });
    silence.connect(this.#effects.node);
    silence.connect(this.#music.node);
    silence.start();
    // The gap between the mix and the output is closed by the limiter alone: without it there is silence.
    this.#protected = this.#protect();
    this.#output.node.connect(this.context.destination);
  }

  get protection(): Protection {
    return this.#protection;
  }

  /** What the limiter measured last. */
  get meter(): OutputLevels {
    return this.#meter;
  }

  /** Where effects play into. */
  get effectsBus(): AudioNode {
    return this.#effects.node;
  }

  /** Where music plays into. */
  get musicBus(): AudioNode {
    return this.#music.node;
  }

  get isOpen(): boolean {
    return this.#passesSound && this.context.state === 'running';
  }

  /** Answers whether sound can play now. Rejects when the device can't be opened. */
  async unlock(): Promise<boolean> {
    await this.#protected;
    if (this.#passesSound && !this.isOpen) {
      // The loss of a device may be told twice: then the first attempt fails by mistake.
      await this.#openDevice().catch(() => this.#openDevice());
    }
    return this.#passesSound;
  }

  setVolumes({ effects, music }: { effects: number; music: number }): void {
    this.#effects.rampTo(effects, SMOOTHING_SEC);
    this.#music.rampTo(music, SMOOTHING_SEC);
  }

  /**
   * How long ducking takes from one gain to the next, in seconds. A whole buffer is rendered at once: a shorter way would
   * come to rest in each, and make a staircase.
   */
  get duckingSec(): number {
    return Math.max(SMOOTHING_SEC, this.context.baseLatency);
  }

  setDucking({ effects, music }: { effects: number; music: number }, seconds: number): void {
    this.#effectsDuck.rampTo(effects, seconds);
    this.#musicDuck.rampTo(music, seconds);
  }

  /** After the limiter, so that its meter goes on. */
  setMuted(muted: boolean): void {
    this.#output.rampTo(muted ? 0 : 1, MUTE_SEC);
  }

  /** '' and "default" mean the system's own choice. */
  selectDevice(deviceId: string): Promise<void> {
    const selection = this.#deviceSelected.then(async () => {
      const sinkId = deviceId === 'default' ? '' : deviceId;
      if (this.context.setSinkId) await this.context.setSinkId(sinkId);
      else if (sinkId)
        throw new Error('Phiên bản này chưa hỗ trợ chọn đầu ra; hãy chọn thiết bị mặc định trong Windows.');
    });
    this.#deviceSelected = selection.catch(() => {});
    return selection;
  }

  async close(): Promise<void> {
    this.#closed = true;
    this.context.onstatechange = null;
    this.#mix.disconnect();
    this.#protector?.dispose();
    this.#output.node.disconnect();
    if (this.context.state !== 'closed') await this.context.close();
  }

  get #passesSound(): boolean {
    return this.#protection === 'ready' && !this.#closed;
  }

  /** The browser tells of a device that doesn't open by an event alone, and leaves `resume` waiting for ever. */
  async #openDevice(): Promise<void> {
    const { promise: failed, reject } = Promise.withResolvers<never>();
    this.context.addEventListener('error', reject);
    try {
      // Without the first step the second would join an attempt that has failed before.
      await Promise.race([this.context.suspend().then(() => this.context.resume()), failed]);
    } finally {
      this.context.removeEventListener('error', reject);
    }
  }

  async #protect(): Promise<void> {
    try {
      const protector = await createOutputProtector(this.context, {
        workletUrl: this.#options.protectorUrl,
        onMeter: (meter) => {
          this.#meter = meter;
        },
        onError: (cause) => this.#fail(cause),
      });
      if (this.#closed || this.#protection === 'error') {
        protector.dispose();
        return;
      }
      this.#protector = protector;
      protector.node.connect(this.#output.node);
      this.#mix.connect(protector.node);
      this.#protection = 'ready';
      this.#options.onChange();
    } catch (cause) {
      this.#fail(cause);
    }
  }

  #fail(cause: unknown): void {
    if (this.#closed || this.#protection === 'error') return;
    this.#protection = 'error';
    this.#mix.disconnect();
    this.#protector?.dispose();
    this.#options.onProtectionFailed(cause);
  }
}

/**
 * At the rate of the output device, so that sound reaches it as it is. But all files are decoded to that rate: at 192 kHz a
 * song takes four times the memory, for nothing that anybody hears, and at the 16 kHz of a headset in a call it stays dull on
 * every device that is chosen later.
 */
function openContext(latencyHint: LatencyHint): AudioContext {
  const context = new AudioContext({ latencyHint });
  if (context.sampleRate >= MIN_SAMPLE_RATE && context.sampleRate <= MAX_SAMPLE_RATE) return context;
  void context.close();
  return new AudioContext({ latencyHint, sampleRate: MAX_SAMPLE_RATE });
}
