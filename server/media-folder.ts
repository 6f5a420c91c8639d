import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { type FileHandle, lstat, open, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { Writable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { fail, HttpError } from '../common/http-error.ts';
import { passOverMissing } from '../common/node/missing-file.ts';
import { renameOver } from '../common/node/replace-file.ts';
import { HEADER_BYTES, hasAudioMagic, MAX_AUDIO } from '../common/room/audio-header.ts';
import { release } from './http.ts';
import type { StoredAsset } from './stored-state.ts';

const MAX_UPLOADS = 4;
/** Files are read and written in pieces of this many bytes; no more of a file is ever in memory. */
const PIECE = 1024 * 1024;

export const TOO_LARGE = 'Maximum audio size is 100 MiB.';

/** The folder of the library's audio files. */
export class MediaFolder {
  readonly #dir: string;
  #uploads = 0;

  constructor(dir: string) {
    this.#dir = dir;
  }

  /**
   * Receives an audio file and hands its id and size to `keep`, which enters it into the library. Whatever fails, nothing
   * of the file stays.
   */
  async receive<Result>(
    request: IncomingMessage,
    extension: string,
    keep: (file: { id: string; size: number }) => Promise<Result>,
  ): Promise<Result> {
    if (this.#uploads >= MAX_UPLOADS) fail(429, 'Too many uploads. Retry after another upload completes.');
    this.#uploads += 1;
    const id = randomUUID();
    const upload = join(this.#dir, `${id}.upload`);
    const file = this.#path({ id, extension });
    try {
      const size = await receiveFile(request, extension, upload);
      await renameOver(upload, file);
      return await keep({ id, size });
    } catch (error) {
      await Promise.allSettled([rm(upload, { force: true }), rm(file, { force: true })]);
      throw error;
    } finally {
      this.#uploads -= 1;
    }
  }

  /** Refuses when the file is no longer what the library says it is. */
  async check(asset: StoredAsset): Promise<void> {
    const info = await lstat(this.#path(asset)).catch(passOverMissing);
    if (!info?.isFile()) fail(404, 'Audio file is unavailable.');
    if (info.size !== asset.size) throw new Error('Audio file size changed on disk. Restore a backup.');
  }

  /** Sends the bytes from `first` to `last`, both included. */
  async send(asset: StoredAsset, { first, last }: { first: number; last: number }, to: Writable): Promise<void> {
    const file = await open(this.#path(asset));
    try {
      await pipeline(piecesOf(file, first, last + 1), to);
    } finally {
      await file.close();
    }
  }

  /** Removes a file that the library no longer lists. One that can't be removed does no harm. */
  async remove(asset: StoredAsset): Promise<void> {
    await rm(this.#path(asset), { force: true }).catch(() => undefined);
  }

  #path({ id, extension }: Pick<StoredAsset, 'id' | 'extension'>): string {
    return join(this.#dir, id + extension);
  }
}

/** Writes a request's body to a new file, safely on the disk when this ends, and answers its size. */
async function receiveFile(request: IncomingMessage, extension: string, path: string): Promise<number> {
  const file = createWriteStream(path, { flags: 'wx', mode: 0o600, flush: true, highWaterMark: PIECE });
  let size = 0;
  let head = Buffer.alloc(0);
  const write = (chunk: Buffer<ArrayBuffer>) => {
    size += chunk.length;
    if (head.length < HEADER_BYTES) head = Buffer.concat([head, chunk]).subarray(0, HEADER_BYTES);
    if (size > MAX_AUDIO) file.destroy(new HttpError(413, TOO_LARGE));
    if (!file.write(chunk, () => release(chunk))) request.pause();
  };
  // Joined by hand: neither a pipe nor the request's iterator tells when a chunk is written and can be released.
  request.on('data', write);
  file.on('drain', () => request.resume());
  finished(request).then(
    () => file.end(),
    () => file.destroy(new HttpError(400, 'Upload was interrupted.')),
  );
  try {
    await finished(file);
  } finally {
    // The rest of a refused upload waits for the answer, which drops it.
    request.off('data', write).pause();
  }
  if (size < 12 || !hasAudioMagic(head, extension, size)) fail(415, 'File header does not match its audio extension.');
  return size;
}

/**
 * Reads a part of a file, the next piece while the one before it is being sent. Both buffers are used again and again: a
 * piece holds only until the next is asked for.
 */
async function* piecesOf(file: FileHandle, start: number, end: number): AsyncIterable<Uint8Array> {
  const size = Math.min(PIECE, end - start);
  let [buffer, other] = [Buffer.allocUnsafeSlow(size), Buffer.allocUnsafeSlow(size)];
  const read = (position: number) => {
    const reading = file.read(buffer, 0, Math.min(size, end - position), position);
    // Nobody waits for it while the piece before it is being sent, or once the client has left.
    reading.catch(() => undefined);
    return reading;
  };
  let reading = read(start);
  for (let position = start; position < end; ) {
    const { bytesRead, buffer: piece } = await reading;
    if (bytesRead === 0) throw new Error('Audio file size changed on disk. Restore a backup.');
    position += bytesRead;
    [buffer, other] = [other, buffer];
    if (position < end) reading = read(position);
    yield piece.subarray(0, bytesRead);
  }
}
