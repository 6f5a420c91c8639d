import { EventEmitter } from 'node:events';
import WebSocket from 'ws';
import { isRecord } from '../../../common/record-checks.ts';
import { eulerAddress } from '../outside-addresses.ts';
import { systemTimers, type Timer, type Timers } from '../timers.ts';
import {
  GIFT_MESSAGE,
  isOfLive,
  type KeyedSource,
  type LiveMessage,
  type LiveSourceEvents,
  UNREADABLE,
} from './live-source.ts';

/** Close codes after which trying again is useless. */
const TERMINAL: ReadonlyMap<number, string> = new Map([
  [4400, 'Tên tài khoản TikTok hoặc tùy chọn kết nối không hợp lệ.'],
  [4401, 'Khóa Euler Stream không hợp lệ.'],
  [4403, 'Khóa Euler Stream không có quyền với tài khoản này.'],
]);

const REASONS: ReadonlyMap<number, string> = new Map([
  [1000, 'Đã đóng kết nối.'],
  [1006, 'Mất kết nối mạng.'],
  [1011, 'Lỗi máy chủ Euler Stream.'],
  [4005, 'Phiên live đã kết thúc.'],
  [4006, 'Không nhận được dữ liệu, kết nối bị coi là đã chết.'],
  [4404, 'Tài khoản chưa live.'],
  [4408, 'Hết thời gian giữ kết nối.'],
  [4429, 'Quá nhiều kết nối hoặc kết nối lại quá nhanh.'],
  [4500, 'TikTok đóng kết nối.'],
  [4555, 'Kết nối đạt giới hạn 8 giờ.'],
  [4556, 'Lỗi lấy dữ liệu phòng live.'],
  [4557, 'Lỗi lấy thông tin phòng live.'],
]);

/** What a close without a code reads as. */
const NO_CODE = 1005;

/** A service that refuses before the link is open says so by HTTP status: the close code of each is 4000 higher. */
const HTTP_REFUSALS = [401, 403, 404, 429];

/** How long a connection may stay silent, and an attempt may take. */
const ANSWER_WITHIN_MS = 30_000;

/** How long to wait before the next attempt, `attempt` failed ones after the last link that was good. */
export function retryDelay(code: number, attempt: number): number {
  switch (code) {
    case 4404:
    case 4005:
      return 30_000;
    case 4429:
      return 60_000;
    default:
      // The limit of a long link. A service that ends each link so at once has failed like any other.
      if (code === 4555 && attempt === 0) return 0;
      return Math.min(30_000, 1000 * 2 ** Math.min(attempt, 5));
  }
}

/** A TikTok account without the @ before it. */
export function normalizeUniqueId(value: unknown): string {
  const account = typeof value === 'string' ? value.trim().replace(/^@/, '') : '';
  if (!/^[A-Za-z0-9._]{2,40}$/.test(account)) throw new Error('Tên tài khoản TikTok không hợp lệ.');
  return account;
}

interface EulerAccess {
  /** The TikTok account whose live is wanted. */
  uniqueId: string;
  apiKey: string;
  baseUrl?: string;
}

/** The address of an account's live. It holds the user's key: show it nowhere. */
export function buildUrl({ uniqueId, apiKey, baseUrl = eulerAddress() }: EulerAccess): string {
  const key = apiKey.trim();
  if (!key) throw new Error('Thiếu khóa Euler Stream.');
  // The WebSocket client would refuse it with the whole address, key and all.
  if (!/^(ws|http)s?:\/\/[^#]+$/i.test(baseUrl) || !URL.canParse(`${baseUrl}?`)) {
    throw new Error('Địa chỉ Euler Stream không hợp lệ.');
  }
  const query = new URLSearchParams({
    uniqueId: normalizeUniqueId(uniqueId),
    apiKey: key,
    'features.bundleEvents': 'true',
    'features.schemaVersion': 'v2',
  });
  return `${baseUrl}?${query}`;
}

/** The live of one TikTok account. It connects again by itself until it is stopped or refused for good. */
export class EulerGiftSource extends EventEmitter<LiveSourceEvents> implements KeyedSource {
  readonly #access: EulerAccess;
  readonly #timers: Timers;
  #url: string;
  #running = false;
  #socket: WebSocket | null = null;
  #retry: Timer | undefined;
  #attempt = 0;
  /** The service has taken account and key since the start. */
  #wasAccepted = false;

  constructor({ timers = systemTimers, ...access }: EulerAccess & { timers?: Timers }) {
    super();
    this.#access = access;
    this.#url = buildUrl(access);
    this.#timers = timers;
  }

  start(): void {
    if (this.#running) return;
    this.#running = true;
    this.#attempt = 0;
    this.#wasAccepted = false;
    this.#connect();
  }

  stop(): void {
    const wasRunning = this.#running;
    this.#running = false;
    this.#timers.clearTimer(this.#retry);
    if (this.#socket) this.#socket.close(1000);
    else if (wasRunning) this.#stopped(1000);
  }

  setKey(apiKey: string): void {
    this.#url = buildUrl({ ...this.#access, apiKey });
    const attempt = this.#socket;
    if (!this.#running || attempt?.readyState === WebSocket.OPEN) return;
    this.#timers.clearTimer(this.#retry);
    this.#connect();
    attempt?.terminate();
  }

  #connect(): void {
    // One broken character spoils its frame, not the link.
    const socket = new WebSocket(this.#url, { skipUTF8Validation: true });
    this.#socket = socket;
    const isCurrent = () => this.#running && socket === this.#socket;
    const endWatch = this.#watch(socket);
    let opened = false;
    let refusal: number | undefined;
    socket.on('unexpected-response', (_request, { statusCode = 0 }) => {
      if (HTTP_REFUSALS.includes(statusCode)) refusal = 4000 + statusCode;
      // Nobody else ends an attempt whose answer is listened to.
      socket.terminate();
    });
    socket.on('open', () => {
      opened = true;
      this.#wasAccepted = true;
      if (isCurrent()) this.emit('status', { state: 'connected' });
    });
    socket.on('message', (frame) => {
      if (isCurrent()) this.#receive(String(frame));
    });
    // The close that follows decides.
    socket.on('error', () => {});
    socket.on('close', (closeCode) => {
      endWatch();
      if (socket !== this.#socket) return;
      this.#socket = null;
      const code = refusal ?? (closeCode === NO_CODE ? 1006 : closeCode);
      // A proxy or a busy service refuses in passing what it has taken before.
      if (this.#running) this.#lost(code, refusal !== undefined && this.#wasAccepted);
      // An attempt that the caller ended looks like a lost network.
      else this.#stopped(opened ? code : 1000);
    });
    this.emit('status', { state: 'connecting', attempt: this.#attempt });
  }

  /** Ends a link that is dead without a close: one that doesn't open, or sends nothing at all after a ping. */
  #watch(socket: WebSocket): () => void {
    let answered = false;
    const hear = () => {
      answered = true;
    };
    socket.on('open', hear);
    socket.on('pong', hear);
    socket.on('message', hear);
    const check = () => {
      if (!answered) return socket.terminate();
      answered = false;
      // In a quiet live hardly anything comes: a link that lasts is good without it.
      this.#attempt = 0;
      socket.ping();
      timer = this.#timers.setTimer(check, ANSWER_WITHIN_MS);
    };
    let timer = this.#timers.setTimer(check, ANSWER_WITHIN_MS);
    return () => this.#timers.clearTimer(timer);
  }

  /** Reads one frame: a message, or a bundle of them. All of it is delivered, even when a listener stops the source. */
  #receive(frame: string): void {
    const receivedAt = this.#timers.now();
    let body: unknown;
    try {
      body = JSON.parse(frame);
    } catch {
      this.emit('status', UNREADABLE);
      return;
    }
    const messages: unknown[] = isRecord(body) && Array.isArray(body.messages) ? body.messages : [body];
    for (const message of messages.filter(isLiveMessage)) {
      if (isOfLive(message)) this.#attempt = 0;
      this.emit('message', message, receivedAt);
      if (message.type === GIFT_MESSAGE) this.emit('gift', message.data, receivedAt);
    }
  }

  #lost(code: number, mayPass: boolean): void {
    const refusal = TERMINAL.get(code);
    if (refusal && !mayPass) {
      this.#running = false;
      this.#stopped(code, refusal);
      return;
    }
    const retryInMs = retryDelay(code, this.#attempt++);
    this.#retry = this.#timers.setTimer(() => this.#connect(), retryInMs);
    this.emit('status', { state: 'disconnected', code, reason: refusal ?? reasonOf(code), retryInMs });
  }

  #stopped(code: number, reason = reasonOf(code)): void {
    this.emit('status', { state: 'stopped', code, reason, terminal: true });
  }
}

function reasonOf(code: number): string {
  return REASONS.get(code) ?? `Mã đóng ${code}.`;
}

function isLiveMessage(value: unknown): value is LiveMessage {
  return isRecord(value) && typeof value.type === 'string';
}
