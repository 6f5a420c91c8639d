import { AudioGraph, type LatencyHint, type Protection } from './audio-graph.ts';
import { DecodeCache, type LoadAsset } from './decode-cache.ts';
import { Ducking, type DuckSettings, isDucked } from './ducking.ts';
import { type EffectOptions, type EffectStatus, EffectVoices } from './effect-voices.ts';
import { Microphone } from './microphone.ts';
import { type MusicOptions, type MusicStatus, MusicVoice } from './music-voice.ts';
import { peakOverview } from './peak-overview.ts';
import { audioVolume, type PlaybackOptions } from './playback.ts';
import type { VoiceHost } from './voice-host.ts';

export interface AudioEngineOptions {
  /** Answers the bytes of one audio file. */
  loadAsset: LoadAsset;
  /** What the user calls a file; empty for one that he doesn't know. */
  nameAsset?: (assetId: string) => string;
  /** Address of the bundled script of the output limiter, `output-protector-worklet.js`. */
  protectorUrl: string;
  /** A name, or 0.02 to 0.25 seconds. */
  latencyHint?: LatencyHint;
}

export interface OutputDiagnostics {
  /** Hz; this and the next four are null before anything needed sound. */
  sampleRate: number | null;
  /** Seconds. */
  baseLatency: number | null;
  outputLatency: number | null;
  contextState: AudioContextState | null;
  /** The output device; '' for the system's own choice. */
  sinkId: string | null;
  latencyHint: LatencyHint;
  /** The state of the output limiter. */
  protection: Protection;
  /** Before the limiter, linear; may exceed 1. */
  inputPeak: number;
  outputPeak: number;
  reductionDb: number;
  lookaheadMs: number;
}

export interface AudioStatus extends MusicStatus, EffectStatus {
  outputDiagnostics: OutputDiagnostics;
  micActive: boolean;
  /** Root mean square, 0 to 1. */
  micLevel: number;
  /** Music is lowered, for whatever reason. */
  ducking: boolean;
  manualDucking: boolean;
  outputMuted: boolean;
}

export interface AudioInfo {
  /** Seconds. */
  duration: number;
  sampleRate: number;
  channels: number;
  /** The outline of the whole file: a level from 0 to 1 for each of its equal parts. */
  peaks: number[];
}

/** The engine's events, each with what its `detail` holds. */
export interface AudioEngineEvents {
  /** After each change, and at most every 100 ms besides. */
  status: AudioStatus;
  /** The sentence for the user. */
  error: string;
  /** An effect has played to its own end. What a listener starts at once already counts in the status that follows. */
  effectended: { assetId: string | null };
  /** Music without a loop has played to its end. What a listener starts at once already counts in the status that follows. */
  musicended: null;
}

const TICK_MS = 25;
const STATUS_MS = 100;
/** How fast music comes back when the microphone no longer counts. */
const SPEECH_OFF_SEC = 0.025;

/**
 * Everything that the main window plays: effects, one piece of music, and the microphone's level that lowers them. All
 * of it leaves through a limiter. An operation that fails raises `error` and answers false; one that a later call has
 * overtaken just answers false.
 */
export class AudioEngine extends EventTarget {
  readonly #latencyHint: LatencyHint;
  readonly #protectorUrl: string;
  readonly #nameAsset: (assetId: string) => string;
  #graph: AudioGraph | undefined;
  #destroyed = false;
  #tick: ReturnType<typeof setInterval> | undefined;
  #lastStatusAt = Number.NEGATIVE_INFINITY;

  readonly #files: DecodeCache;
  readonly #effects: EffectVoices;
  readonly #music: MusicVoice;
  readonly #microphone: Microphone;
  readonly #ducking = new Ducking();

  #effectsVolume = 1;
  #musicVolume = 0.6;
  #musicDuck = 1;
  #outputMuted = false;

  /** Touches no device; the first operation that needs sound does. */
  constructor({ loadAsset, nameAsset = () => '', protectorUrl, latencyHint = 0.08 }: AudioEngineOptions) {
    super();
    if (typeof loadAsset !== 'function') throw new TypeError('AudioEngine cần hàm loadAsset.');
    this.#latencyHint = validatedLatencyHint(latencyHint);
    this.#protectorUrl = protectorUrl;
    this.#nameAsset = nameAsset;
    this.#files = new DecodeCache(loadAsset, () => this.#openGraph().context);

    const host: VoiceHost = {
      unlock: () => this.unlock(),
      bufferFor: (assetId) => this.#files.get(assetId),
      lendBuffer: (assetId) => this.#files.lend(assetId),
      reportStatus: () => this.#reportStatus(),
      reportError: (prefix, cause, assetId) => this.#reportError(prefix, cause, assetId),
    };
    this.#effects = new EffectVoices(
      host,
      () => this.#openGraph().effectsBus,
      (assetId) => this.#emit('effectended', { assetId }),
    );
    this.#music = new MusicVoice(
      host,
      () => this.#openGraph().musicBus,
      () => this.#emit('musicended', null),
    );
    this.#microphone = new Microphone(
      host,
      () => this.#openGraph().context,
      () => this.#forgetSpeech(),
    );
  }

  /** Hears an event's detail; answers how to stop hearing it. */
  on<Name extends keyof AudioEngineEvents>(
    name: Name,
    listener: (detail: AudioEngineEvents[Name]) => void,
  ): () => void {
    const relay = (event: Event) => {
      if (event instanceof CustomEvent) listener(event.detail);
    };
    this.addEventListener(name, relay);
    return () => this.removeEventListener(name, relay);
  }

  get status(): AudioStatus {
    const context = this.#graph?.context;
    return {
      outputDiagnostics: {
        sampleRate: context?.sampleRate ?? null,
        baseLatency: context?.baseLatency ?? null,
        outputLatency: context?.outputLatency ?? null,
        contextState: context?.state ?? null,
        sinkId: context?.sinkId ?? null,
        latencyHint: this.#latencyHint,
        protection: this.#graph?.protection ?? 'loading',
        inputPeak: this.#graph?.meter.inputPeak ?? 0,
        outputPeak: this.#graph?.meter.outputPeak ?? 0,
        reductionDb: this.#graph?.meter.reductionDb ?? 0,
        lookaheadMs: 5,
      },
      ...this.#music.status,
      ...this.#effects.status,
      micActive: this.#microphone.active,
      micLevel: this.#microphone.level,
      ducking: isDucked(this.#musicDuck),
      manualDucking: this.#ducking.manual,
      outputMuted: this.#outputMuted,
    };
  }

  /** Whether what plays reaches a device. */
  get hasOutput(): boolean {
    return this.#graph?.isOpen ?? false;
  }

  /** Answers whether sound can play now. */
  async unlock(): Promise<boolean> {
    try {
      return await this.#openGraph().unlock();
    } catch (cause) {
      return this.#reportError('Không mở được thiết bị âm thanh', cause);
    }
  }

  /** Answers true also when the effect is ready and waits, because effects are paused. */
  playEffect(assetId: string, options: EffectOptions = {}): Promise<boolean> {
    return this.#effects.play(assetId, options);
  }

  /** Real seconds until the Dancer's track or gift's sound with this file ends, whatever pads play; undefined while it loads. */
  effectSecondsLeft(assetId: string): number | undefined {
    return this.#effects.secondsLeft(assetId);
  }

  /** Has files decoded before they are played, the most urgent first, in place of those named before. Tells no failure. */
  prepare(assetIds: readonly string[]): void {
    this.#files.prepare(assetIds);
  }

  /** Whether a file named there last can't be decoded, as far as it was tried. */
  isBroken(assetId: string): boolean {
    return this.#files.failureOf(assetId) !== undefined;
  }

  /** Tells the user of broken music that others have been played in place of. */
  reportBrokenMusic(assetId: string): void {
    this.#reportError('Không phát được nhạc', this.#files.failureOf(assetId), assetId);
  }

  pauseEffects(): void {
    this.#effects.pause();
  }

  resumeEffects(): Promise<boolean> {
    return this.#effects.resume();
  }

  async toggleEffectsPause(): Promise<boolean> {
    if (this.#effects.paused) return this.resumeEffects();
    this.pauseEffects();
    return !this.#destroyed;
  }

  stopEffects(): void {
    this.#effects.stop();
  }

  /** Moves the effect started last to a position in source seconds from its trim start. */
  seekEffects(seconds: number): void {
    this.#effects.seek(seconds);
  }

  playTestTone(): Promise<boolean> {
    return this.#effects.playTestTone();
  }

  /** Replaces the music. Answers true also when it is ready and waits, because a pause came while it loaded. */
  playMusic(assetId: string, options: MusicOptions = {}): Promise<boolean> {
    return this.#music.play(assetId, options);
  }

  /**
   * Has music begin with the very end of the present one, for a `playMusic` in the event `musicended` to go on with, in
   * place of what was lined up before; undefined for none. Its file is held until then, so name it late. Tells no failure.
   */
  lineUpMusic(assetId: string | undefined, options: PlaybackOptions = {}): void {
    if (assetId === undefined) this.#music.callOffNext();
    else void this.#music.lineUp(assetId, options).catch(() => {});
  }

  /** The file of music that plays or is lined up goes by another id from now on. */
  renameMusic(from: string, to: string): void {
    this.#music.rename(from, to);
  }

  pauseMusic(): void {
    this.#music.pause();
  }

  /** Music that has ended plays again from its start. */
  resumeMusic(): Promise<boolean> {
    return this.#music.resume();
  }

  stopMusic(): void {
    this.#music.stop();
  }

  /** In source seconds from the trim start. */
  seekMusic(seconds: number): void {
    this.#music.seek(seconds);
  }

  setMusicLoop(loop: boolean): void {
    this.#music.setLoop(loop);
  }

  stopAll(): void {
    this.#effects.stop();
    this.#music.stop();
  }

  /** 0 to 2. */
  setEffectsVolume(volume: number): void {
    this.#effectsVolume = audioVolume(volume);
    this.#applyVolumes();
  }

  /** 0 to 2. */
  setMusicVolume(volume: number): void {
    this.#musicVolume = audioVolume(volume);
    this.#applyVolumes();
  }

  /** What plays goes on, unheard. */
  setOutputMuted(muted: boolean): void {
    this.#outputMuted = muted;
    this.#graph?.setMuted(muted);
    this.#reportStatus();
  }

  /** '' and "default" mean the system's own choice. Of several calls the last one wins. */
  async setOutputDevice(deviceId = ''): Promise<boolean> {
    try {
      await this.#openGraph().selectDevice(deviceId);
      // The device before it may have been lost, and all sound with it.
      void this.unlock();
      return !this.#destroyed;
    } catch (cause) {
      return this.#reportError('Không đổi được đầu ra âm thanh', cause);
    }
  }

  /** Opens a microphone for its level alone; '' and "default" mean the system's own choice. */
  startMic(deviceId = ''): Promise<boolean> {
    return this.#microphone.start(deviceId);
  }

  stopMic(): void {
    this.#microphone.stop();
  }

  setDuckSettings(settings: DuckSettings): void {
    this.#ducking.configure(settings);
    this.#reportStatus();
  }

  /** Whether music gives way to the microphone. */
  setDucking(enabled: boolean): void {
    this.#ducking.speechEnabled = enabled;
    if (!enabled) this.#forgetSpeech();
    this.#reportStatus();
  }

  /** Lowers music, effects or both until it is turned off. */
  setManualDucking(enabled: boolean): void {
    this.#ducking.manual = enabled;
    this.#reportStatus();
  }

  /** Unlike the other operations it also rejects when it fails. */
  async getAudioInfo(assetId: string, { bins }: { bins?: number } = {}): Promise<AudioInfo> {
    try {
      const buffer = await this.#files.get(assetId);
      const { duration, sampleRate, numberOfChannels: channels } = buffer;
      return { duration, sampleRate, channels, peaks: peakOverview(buffer, bins) };
    } catch (cause) {
      this.#reportError('Không đọc được thông tin âm thanh', cause);
      throw cause;
    }
  }

  /** Ends all sound and every event. */
  async destroy(): Promise<void> {
    if (this.#destroyed) return;
    this.stopAll();
    this.stopMic();
    this.#destroyed = true;
    clearInterval(this.#tick);
    this.#files.close();
    await this.#graph?.close();
  }

  #openGraph(): AudioGraph {
    if (this.#destroyed) throw new Error('Bộ phát đã đóng.');
    if (!this.#graph) {
      this.#graph = new AudioGraph({
        latencyHint: this.#latencyHint,
        protectorUrl: this.#protectorUrl,
        effectsVolume: this.#effectsVolume,
        musicVolume: this.#musicVolume,
        muted: this.#outputMuted,
        onChange: () => this.#reportStatus(),
        // What plays is to go on, on the device that takes the place of the lost one.
        onDeviceLost: () => this.unlock(),
        onProtectionFailed: (cause) => {
          this.stopAll();
          this.#reportError('Bộ bảo vệ âm thanh không hoạt động; đã dừng đầu ra. Hãy mở lại app', cause);
          this.#reportStatus();
        },
      });
      this.#tick = setInterval(() => this.#follow(), TICK_MS);
    }
    return this.#graph;
  }

  #applyVolumes(): void {
    this.#graph?.setVolumes({ effects: this.#effectsVolume, music: this.#musicVolume });
    this.#refreshDucking();
  }

  /** Follows the microphone and the ducking that is under way. */
  #follow(): void {
    const now = performance.now();
    if (this.#microphone.active) this.#ducking.hear(this.#microphone.measure(), now);
    this.#refreshDucking();
    if (now - this.#lastStatusAt < STATUS_MS) return;
    this.#lastStatusAt = now;
    this.#reportStatus();
  }

  #forgetSpeech(): void {
    this.#ducking.forgetSpeech();
    this.#refreshDucking(SPEECH_OFF_SEC);
  }

  #refreshDucking(seconds = this.#graph?.duckingSec ?? 0): void {
    // Not the time of the context, which stands still for as long as a buffer lasts, and then leaps.
    const moment = { timeMs: performance.now(), aheadMs: seconds * 1000 };
    const gains = this.#ducking.gains(moment, {
      musicPlaying: this.#music.playing,
      effectsSounding: this.#effects.sounding,
      musicVolume: this.#musicVolume,
      effectsVolume: this.#effectsVolume,
    });
    this.#musicDuck = gains.music;
    this.#graph?.setDucking(gains, seconds);
  }

  #reportStatus(): void {
    this.#refreshDucking();
    this.#emit('status', this.status);
  }

  #reportError(prefix: string, cause?: unknown, assetId = ''): false {
    const message = cause instanceof Error ? cause.message : '';
    const name = this.#nameAsset(assetId);
    const what = name ? `${prefix} “${name}”` : prefix;
    this.#emit('error', message ? `${what}: ${message}` : what);
    return false;
  }

  #emit<Name extends keyof AudioEngineEvents>(name: Name, detail: AudioEngineEvents[Name]): void {
    if (!this.#destroyed) this.dispatchEvent(new CustomEvent(name, { detail }));
  }
}

function validatedLatencyHint(hint: LatencyHint): LatencyHint {
  const valid =
    typeof hint === 'number' ? hint >= 0.02 && hint <= 0.25 : ['interactive', 'balanced', 'playback'].includes(hint);
  if (!valid) {
    throw new TypeError('Độ trễ âm thanh phải là interactive, balanced, playback hoặc từ 0,02 đến 0,25 giây.');
  }
  return hint;
}
