import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { fail } from '../common/http-error.ts';
import { same } from '../common/node/same-secret.ts';

/** One request on its way through the routes. */
export interface Call {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly url: URL;
}

/** Largest JSON body that a request may bring, in bytes. */
const MAX_JSON = 2 * 1024 * 1024;

/** Answers a value as JSON; nothing when the client has gone. */
export function json(
  response: ServerResponse,
  status: number,
  value: unknown,
  headers: OutgoingHttpHeaders = {},
): void {
  jsonPieces(response, status, [Buffer.from(JSON.stringify(value))], headers);
}

/** The same for JSON text that lies ready in pieces. */
export function jsonPieces(
  response: ServerResponse,
  status: number,
  pieces: readonly Buffer[],
  headers: OutgoingHttpHeaders = {},
): void {
  if (response.writableEnded || response.destroyed) return;
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': pieces.reduce((bytes, piece) => bytes + piece.length, 0),
    'Cache-Control': 'no-store',
    ...headers,
  });
  for (const piece of pieces) response.write(piece);
  endAfterRequest(response);
}

/** How long a client that was answered early may go on sending. */
const REST_OF_REQUEST_MS = 10_000;

/** A connection that is closed while its client still sends takes the answer with it, so the rest is read and dropped. */
function endAfterRequest(response: ServerResponse): void {
  const { req } = response;
  if (req.complete) {
    response.end();
    return;
  }
  const end = () => {
    clearTimeout(limit);
    response.end();
  };
  const limit = setTimeout(end, REST_OF_REQUEST_MS);
  req.once('close', end).on('data', release).resume();
}

/** Reads a request's JSON body. */
export async function body(
  request: IncomingMessage,
  { maxBytes = MAX_JSON, tooLarge = 'JSON request is too large.' } = {},
): Promise<unknown> {
  if (!/^application\/json(;|$)/i.test(request.headers['content-type'] ?? '')) {
    fail(415, 'Content-Type must be application/json.');
  }
  // Decoded as it arrives: for the Vietnamese text of a long live that takes longer than the parsing.
  const source = await text(readBody(request, maxBytes, tooLarge));
  try {
    return JSON.parse(source);
  } catch {
    return fail(400, 'Invalid JSON body.');
  }
}

/** The bytes of a request as they arrive. One that is too long is refused as soon as that is known. */
export async function* readBody(request: IncomingMessage, maxBytes: number, tooLarge: string): AsyncGenerator<Buffer> {
  if (Number(request.headers['content-length']) > maxBytes) fail(413, tooLarge);
  let size = 0;
  // Leaving the loop early keeps the connection, so that the refusal can be answered.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > maxBytes) fail(413, tooLarge);
    yield chunk;
  }
}

/**
 * Gives back the memory of a request's chunk at once; the chunk is empty afterwards. Node makes a new buffer for each one,
 * and the collector lets some 70 MiB of them pile up. A chunk that shares its memory with others is left alone.
 */
export function release({ buffer, byteLength }: Buffer<ArrayBuffer>): void {
  if (buffer.byteLength === byteLength) buffer.transfer(0);
}

/** Whether a request brings this key. */
export function bears({ headers }: IncomingMessage, key: string): boolean {
  return same(headers.authorization ?? '', `Bearer ${key}`);
}
