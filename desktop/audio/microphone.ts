import type { VoiceHost } from './voice-host.ts';

const WINDOW_FRAMES = 1024;

/** By the name that the browser gives the failure. */
const FAILURES: Partial<Record<string, string>> = {
  NotAllowedError: 'Chưa được cấp quyền dùng microphone',
  SecurityError: 'Chưa được cấp quyền dùng microphone',
  NotFoundError: 'Không tìm thấy microphone đã chọn',
  OverconstrainedError: 'Không tìm thấy microphone đã chọn',
  NotReadableError: 'Microphone đang bận hoặc không sẵn sàng',
  AbortError: 'Microphone đang bận hoặc không sẵn sàng',
};

/** Measures how loud a microphone is. What it hears is connected to nothing that sounds. */
export class Microphone {
  readonly #host: VoiceHost;
  readonly #context: () => AudioContext;
  readonly #onClosed: () => void;
  /** Raised by each start and stop: only the latest start may keep its stream. */
  #generation = 0;
  #open: { stream: MediaStream; source: AudioNode; analyser: AnalyserNode } | undefined;
  readonly #samples = new Float32Array(WINDOW_FRAMES);
  #level = 0;

  constructor(host: VoiceHost, context: () => AudioContext, onClosed: () => void) {
    this.#host = host;
    this.#context = context;
    this.#onClosed = onClosed;
  }

  get active(): boolean {
    return this.#open !== undefined;
  }

  /** The level measured last: root mean square, 0 to 1; 0 while closed. */
  get level(): number {
    return this.#level;
  }

  measure(): number {
    if (!this.#open) return 0;
    this.#open.analyser.getFloatTimeDomainData(this.#samples);
    let squares = 0;
    for (const sample of this.#samples) squares += sample * sample;
    this.#level = Math.min(1, Math.sqrt(squares / WINDOW_FRAMES));
    return this.#level;
  }

  /** Opens a microphone in place of the one that is open; '' and "default" mean the system's own choice. */
  async start(deviceId: string): Promise<boolean> {
    this.stop();
    const generation = this.#generation;
    if (!(await this.#host.unlock()) || generation !== this.#generation) return false;
    let stream: MediaStream | undefined;
    try {
      stream = await openStream(deviceId);
      if (generation !== this.#generation) {
        stopTracks(stream);
        return false;
      }
      const source = this.#context().createMediaStreamSource(stream);
      const analyser = new AnalyserNode(source.context, { fftSize: WINDOW_FRAMES });
      source.connect(analyser);
      this.#open = { stream, source, analyser };
    } catch (cause) {
      if (stream) stopTracks(stream);
      if (generation !== this.#generation) return false;
      const name = cause instanceof Error ? cause.name : '';
      return this.#host.reportError(FAILURES[name] ?? 'Không mở được microphone', cause);
    }
    for (const track of stream.getAudioTracks()) track.onended = () => this.#lost();
    this.#host.reportStatus();
    return true;
  }

  stop(): void {
    this.#generation++;
    if (this.#open) {
      stopTracks(this.#open.stream);
      this.#open.source.disconnect();
      this.#open = undefined;
    }
    this.#level = 0;
    this.#onClosed();
    this.#host.reportStatus();
  }

  /** Unplugged, or taken away by the system. */
  #lost(): void {
    this.stop();
    this.#host.reportError('Microphone đã ngắt kết nối. Chọn lại microphone để tiếp tục giảm nhạc tự động');
  }
}

async function openStream(deviceId: string): Promise<MediaStream> {
  // Absent on pages that aren't a secure context.
  if (!navigator.mediaDevices) throw new Error('Không hỗ trợ truy cập microphone.');
  return navigator.mediaDevices.getUserMedia({
    audio: {
      ...(deviceId && deviceId !== 'default' ? { deviceId: { exact: deviceId } } : {}),
      // The level measured is to be the microphone's own.
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
    },
  });
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) {
    track.onended = null;
    track.stop();
  }
}
