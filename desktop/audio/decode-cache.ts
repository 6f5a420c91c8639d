import { fileDuration } from './file-duration.ts';

export type LoadAsset = (assetId: string) => Promise<ArrayBuffer | ArrayBufferView<ArrayBuffer>>;

const MAX_CACHE_ITEMS = 24;
const MAX_CACHE_BYTES = 256 * 1024 * 1024;
/** The rest stays for the pads and the music. */
const MAX_PREPARED_ITEMS = (MAX_CACHE_ITEMS * 2) / 3;
const MAX_PREPARED_BYTES = (MAX_CACHE_BYTES * 2) / 3;
const BYTES_PER_SAMPLE = 4;
/** Less than this holds nothing that long, and short sounds are not to wait for a second look at them. */
const MIN_LONG_FILE_BYTES = 1024 * 1024;

const CLOSED = 'Bộ phát đã đóng.';
const TOO_LONG = 'Tệp quá dài để giải mã: tối đa 256 MiB dữ liệu PCM mỗi tệp.';

/** Keeps the files used last in decoded form, and decodes each only once however many ask for it. */
export class DecodeCache {
  readonly #loadAsset: LoadAsset;
  readonly #context: () => BaseAudioContext;
  /** The least recently used first. */
  readonly #decoded = new Map<string, AudioBuffer>();
  readonly #decoding = new Map<string, Promise<AudioBuffer>>();
  /** What is to be decoded beforehand, the most urgent first. */
  #wanted: readonly string[] = [];
  /** The bytes that each file takes decoded, as far as known. */
  readonly #sizes = new Map<string, number>();
  /** Why wanted files can't be decoded. */
  readonly #failures = new Map<string, unknown>();
  #preparing = false;
  #closed = false;

  constructor(loadAsset: LoadAsset, context: () => BaseAudioContext) {
    this.#loadAsset = loadAsset;
    this.#context = context;
  }

  /** The decoded file; shared, so nobody may change it. */
  async get(assetId: string): Promise<AudioBuffer> {
    const buffer = await this.lend(assetId);
    this.#keep(assetId, buffer);
    return buffer;
  }

  /** The same for whoever holds on to it himself: nothing that is kept ready makes room for it. */
  async lend(assetId: string): Promise<AudioBuffer> {
    if (!assetId) throw new Error('Chưa chọn tệp âm thanh.');
    return this.#decoded.get(assetId) ?? this.#decodeOnce(assetId);
  }

  /**
   * Decodes files before anybody asks for them, in place of those named before: one at a time, while no other is. One that
   * fails is left alone for as long as it stays wanted.
   */
  prepare(assetIds: readonly string[]): void {
    this.#wanted = [...new Set(assetIds)];
    for (const id of this.#failures.keys()) if (!this.#wanted.includes(id)) this.#failures.delete(id);
    if (!this.#preparing) void this.#prepareWanted();
  }

  /** Why a file that is to be prepared can't be decoded; undefined as long as it may be. */
  failureOf(assetId: string): unknown {
    return this.#failures.get(assetId);
  }

  close(): void {
    this.#closed = true;
    this.#decoded.clear();
  }

  async #prepareWanted(): Promise<void> {
    this.#preparing = true;
    while (!this.#closed) {
      // A sound that is being started in this very task asks first.
      await new Promise((resolve) => setTimeout(resolve));
      if (this.#decoding.size > 0) {
        await Promise.allSettled(this.#decoding.values());
        continue;
      }
      const assetId = this.#prepared().find((id) => !this.#decoded.has(id));
      if (assetId === undefined) break;
      await this.#decodeOnce(assetId).catch(() => {});
    }
    this.#preparing = false;
  }

  /** The wanted files that there is room for beside the more urgent ones. One of unknown size is tried. */
  #prepared(): string[] {
    let items = 0;
    let bytes = 0;
    return this.#wanted.filter((id) => {
      const size = this.#sizes.get(id) ?? 0;
      if (this.#failures.has(id) || items === MAX_PREPARED_ITEMS || bytes + size > MAX_PREPARED_BYTES) return false;
      items += 1;
      bytes += size;
      return true;
    });
  }

  #decodeOnce(assetId: string): Promise<AudioBuffer> {
    const decoding = this.#decoding.get(assetId) ?? this.#decodeAnew(assetId);
    this.#decoding.set(assetId, decoding);
    return decoding;
  }

  /** Whoever has asked for it: what is to be prepared stays, as far as there is room. */
  async #decodeAnew(assetId: string): Promise<AudioBuffer> {
    try {
      const buffer = await this.#decode(assetId);
      this.#failures.delete(assetId);
      if (this.#prepared().includes(assetId)) this.#keep(assetId, buffer);
      return buffer;
    } catch (cause) {
      if (this.#wanted.includes(assetId)) this.#failures.set(assetId, cause);
      throw cause;
    } finally {
      this.#decoding.delete(assetId);
    }
  }

  async #decode(assetId: string): Promise<AudioBuffer> {
    const data = await this.#loadAsset(assetId);
    if (this.#closed) throw new Error(CLOSED);
    const bytes = ownBytes(data);
    const context = this.#context();
    if (await isTooLong(bytes, context.sampleRate)) throw new Error(TOO_LONG);
    const buffer = await decode(context, bytes);
    if (this.#closed) throw new Error(CLOSED);
    if (pcmBytes(buffer) > MAX_CACHE_BYTES) throw new Error(TOO_LONG);
    this.#sizes.set(assetId, pcmBytes(buffer));
    return buffer;
  }

  /** Makes room at the cost of prepared files last. Voices that play a file dropped here keep it until they end. */
  #keep(assetId: string, buffer: AudioBuffer): void {
    this.#decoded.delete(assetId);
    const prepared = this.#prepared();
    const others = [...this.#decoded.keys()].filter((id) => !prepared.includes(id));
    for (const id of [...others, ...prepared.toReversed()]) {
      const held = [...this.#decoded.values(), buffer];
      if (held.length <= MAX_CACHE_ITEMS && totalBytes(held) <= MAX_CACHE_BYTES) break;
      this.#decoded.delete(id);
    }
    this.#decoded.set(assetId, buffer);
  }
}

function totalBytes(buffers: readonly AudioBuffer[]): number {
  return buffers.reduce((total, buffer) => total + pcmBytes(buffer), 0);
}

function pcmBytes({ length, numberOfChannels }: AudioBuffer): number {
  return length * numberOfChannels * BYTES_PER_SAMPLE;
}

/**
 * Whether the file would go beyond the limit even as mono. Told before decoding, which could use up the page's memory and
 * end all sound; what the file doesn't tell is checked after.
 */
async function isTooLong(bytes: Uint8Array<ArrayBuffer>, sampleRate: number): Promise<boolean> {
  if (bytes.length < MIN_LONG_FILE_BYTES) return false;
  const limitSec = MAX_CACHE_BYTES / BYTES_PER_SAMPLE / sampleRate;
  const file = new Blob([bytes]);
  const duration = await fileDuration(file);
  if (!Number.isFinite(duration) || duration <= limitSec) return false;
  // It may be a guess from a silent opening of few bits, which makes a song look like an hour: its second half tells. Of
  // formats that state their duration, half a file can't be read.
  const half = await fileDuration(file.slice(file.size / 2));
  return !(half <= limitSec / 2);
}

/** A copy, because the decoder takes its input away from whoever else holds it. */
function ownBytes(data: ArrayBuffer | ArrayBufferView<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  let bytes: Uint8Array<ArrayBuffer>;
  if (data instanceof ArrayBuffer) bytes = new Uint8Array(data);
  else if (ArrayBuffer.isView(data)) bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
  else throw new TypeError('Dữ liệu âm thanh không hợp lệ.');
  if (bytes.length === 0) throw new Error('Tệp âm thanh rỗng.');
  return bytes.slice();
}

async function decode(context: BaseAudioContext, bytes: Uint8Array<ArrayBuffer>): Promise<AudioBuffer> {
  const isMp4 = new TextDecoder().decode(bytes.subarray(4, 8)) === 'ftyp';
  try {
    return await context.decodeAudioData(bytes.buffer);
  } catch (cause) {
    throw new Error(
      isMp4
        ? 'Không đọc được rãnh âm thanh được hỗ trợ trong MP4/M4A. Tệp có thể không có âm thanh hoặc dùng codec chưa được hỗ trợ.'
        : 'Không giải mã được tệp âm thanh. Tệp có thể bị hỏng hoặc dùng codec chưa được hỗ trợ.',
      { cause },
    );
  }
}
