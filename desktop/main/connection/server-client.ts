import { connectionLost } from '../../../common/connection-lost.ts';
import { HttpError } from '../../../common/http-error.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { SERVER_ROOM_CHANGED, WRONG_SERVER_KEY } from '../../../common/texts/long-texts.ts';
import { type Bytes, partsOf } from '../bytes.ts';

export interface RequestOptions {
  /** Default: 15 s. */
  timeoutMs?: number;
  /** Put in place of the headers that every request has. */
  headers?: Record<string, string>;
}

interface SendOptions extends RequestOptions {
  signal?: AbortSignal;
}

export interface ServerClientOptions {
  /** Scheme, host and port. */
  serverUrl: string;
  token: string;
  /** The room sessions held for this server: room id to token. */
  roomTokens?: () => Record<string, string>;
  fetch?: typeof globalThis.fetch;
}

export type ByteStream = AsyncIterable<Uint8Array> | Iterable<Uint8Array>;

export interface StreamedAnswer {
  parts: ByteStream;
  /** Names this content, so that the server can say that it is still the same. */
  tag: string | null;
}

const ROUTES = [
  /^\/api\/state$/,
  /^\/api\/rooms(\/[\w-]+(\/(access|unlock|recover|password|session))?)?$/,
  /^\/api\/assets(\/[\w-]+(\/content)?)?(\?.*)?$/,
  /^\/api\/live\/sessions(\/[\w.:-]{1,100})?$/,
  /^\/api\/live\/widget\/[\w-]{1,76}(\/asset\/(frame|avatar|skin)\/[0-9a-f]{64}\.(png|gif|webp))?$/,
];

/**
 * Every request of the app to its library server. A refusal is an `HttpError` with the server's status; a server that
 * can't be reached gives an error without one.
 */
export class ServerClient {
  readonly #serverUrl: string;
  readonly #token: string;
  readonly #roomTokens: () => Record<string, string>;
  readonly #fetch: typeof globalThis.fetch;

  constructor({ serverUrl, token, roomTokens = () => ({}), fetch = globalThis.fetch }: ServerClientOptions) {
    this.#serverUrl = serverUrl;
    this.#token = token;
    this.#roomTokens = roomTokens;
    this.#fetch = fetch;
  }

  /**
   * Answers the server's JSON; the caller names the type that the route answers. Bytes are sent as they are, any other
   * body as JSON.
   */
  async request<Answer>(method: string, route: string, body?: unknown, options?: RequestOptions): Promise<Answer> {
    const response = await this.#send(method, route, body, options);
    const isEmpty = method === 'HEAD' || response.status === 204;
    return (isEmpty ? undefined : await response.json().catch(connectionLost)) as Answer;
  }

  async requestBytes(route: string, options?: RequestOptions): Promise<Bytes> {
    const response = await this.#send('GET', route, undefined, options);
    const size = Number(response.headers.get('Content-Length'));
    if (!response.body || !size) return new Uint8Array(await response.arrayBuffer().catch(connectionLost));
    // Each part is put in its place at once: to join those of a long track holds up the process.
    const bytes = new Uint8Array(size);
    let filled = 0;
    for await (const part of arriving(response.body)) {
      bytes.set(part, filled);
      filled += part.length;
    }
    return bytes;
  }

  /**
   * Answers the body as it arrives; null when it is still the content that `knownTag` names. `timeoutMs` tells a server
   * that is away; one that has begun to answer gets a minute, as a large library needs on a slow network.
   */
  async requestStream(
    route: string,
    { timeoutMs, knownTag }: { timeoutMs: number; knownTag: string | null },
  ): Promise<StreamedAnswer | null> {
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(new DOMException('The server is silent.', 'TimeoutError')), timeoutMs);
    const signal = AbortSignal.any([silence.signal, AbortSignal.timeout(60_000)]);
    try {
      const headers: Record<string, string> = knownTag ? { 'If-None-Match': knownTag } : {};
      const response = await this.#send('GET', route, undefined, { signal, headers });
      if (response.status === 304) return null;
      return { parts: arriving(response.body ?? []), tag: response.headers.get('ETag') };
    } finally {
      clearTimeout(timer);
    }
  }

  async #send(
    method: string,
    route: string,
    body: unknown,
    { timeoutMs = 15_000, headers, signal = AbortSignal.timeout(timeoutMs) }: SendOptions = {},
  ): Promise<Response> {
    if (!ROUTES.some((shape) => shape.test(route))) throw new Error('Yêu cầu không hợp lệ.');
    if (!this.#token) throw new Error('Chưa có khóa máy chủ. Thư viện trên PC vẫn sử dụng được.');
    // No header can carry what a Vietnamese keyboard makes of a typed key.
    if (/[\u0100-\uffff]/.test(this.#token)) throw new HttpError(401, WRONG_SERVER_KEY);
    const content = writeBody(body);
    const response = await this.#fetch(this.#serverUrl + route, {
      ...content,
      method,
      redirect: 'error',
      signal,
      headers: {
        Authorization: `Bearer ${this.#token}`,
        'X-Room-Tokens': JSON.stringify(this.#roomTokens()),
        ...content.headers,
        ...headers,
      },
    }).catch(connectionLost);
    if (!response.ok && response.status !== 304)
      throw new HttpError(response.status, await refusalMessage(response, route));
    return response;
  }
}

/** The link may also break, or its time run out, in the middle of an answer. */
async function* arriving(body: ByteStream): AsyncIterable<Uint8Array> {
  try {
    yield* body;
  } catch (cause) {
    connectionLost(cause);
  }
}

interface Content {
  body?: string | ReadableStream;
  headers?: Record<string, string>;
  /** What `fetch` asks for with a stream. */
  duplex?: 'half';
}

function writeBody(body: unknown): Content {
  if (body === undefined) return {};
  if (!(body instanceof Uint8Array)) {
    return { body: JSON.stringify(body), headers: { 'Content-Type': 'application/json' } };
  }
  // Bytes given as one would be copied, twice.
  const parts = partsOf(body);
  const stream = new ReadableStream({
    pull(controller) {
      const { value } = parts.next();
      if (value) controller.enqueue(value);
      else controller.close();
    },
  });
  return { body: stream, duplex: 'half', headers: { 'Content-Length': String(body.length) } };
}

async function refusalMessage(response: Response, route: string): Promise<string> {
  const { status } = response;
  const isUnlock = route.endsWith('/unlock');
  const isRecovery = route.endsWith('/recover');
  if (status === 423) return 'Phòng đang khóa. Hãy nhập mật khẩu để mở phòng.';
  if (status === 403 && isRecovery) return 'Mã khôi phục không đúng hoặc đã được dùng.';
  if (status === 403 && isUnlock) return 'Mật khẩu phòng không đúng.';
  if (status === 401) return WRONG_SERVER_KEY;
  try {
    const answer: unknown = await response.json();
    const message = isRecord(answer) && typeof answer.error === 'string' && answer.error;
    if (!message) return `Lỗi ${status}`;
    if (status === 409 && message.includes('Room changed')) return SERVER_ROOM_CHANGED;
    // With the same status a server says that it is busy, for which nobody typed anything wrong.
    if (message.startsWith('Too many incorrect attempts')) return 'Nhập sai nhiều lần. Hãy chờ một phút rồi thử lại.';
    return message;
  } catch {
    return `Máy chủ trả lỗi ${status}`;
  }
}

/** Whether a request that failed can't have arrived either: no connection to the server was made for it. */
export function neverArrived(error: unknown): boolean {
  if (error instanceof HttpError) return false;
  let reason = error;
  while (reason instanceof Error && reason.cause !== undefined) reason = reason.cause;
  // A server with several addresses has refused at each of them.
  if (reason instanceof AggregateError) reason = reason.errors[0];
  const { syscall, code } = isRecord(reason) ? reason : {};
  const isUnconnected = syscall === 'connect' || syscall === 'getaddrinfo' || code === 'UND_ERR_CONNECT_TIMEOUT';
  // What was refused here, such as a request without a key, has no cause.
  return isUnconnected || reason === error;
}

/** Whether a failure means that the server can't be reached; any other is its answer. */
export function isUnreachable(error: unknown): boolean {
  const status = error instanceof Error && 'status' in error ? error.status : undefined;
  return typeof status !== 'number' || status >= 500;
}
