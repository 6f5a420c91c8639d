import WebSocket from 'ws';
import { errorMessage } from '../../../../common/error-message.ts';
import {
  namedPictures,
  PICTURE_KINDS,
  type WidgetPushPayload,
  type WidgetPushReply,
} from '../../../../common/live/widget-push.ts';
import type { CloudWidgetStatus } from '../../../../common/live/widget-server.ts';
import { quietly } from '../../../../common/quietly.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import type { Timer, Timers } from '../../timers.ts';
import { type CloudWidgetCredential, credentialHeaders } from './cloud-credentials.ts';

/** The least time between two states. */
const MIN_GAP_MS = 1000;
/** A service that lost its memory has the state again after this long. */
const REFRESH_MS = 20_000;
/** A service that doesn't say `ready`, or doesn't read, for this long is given up. */
const SILENCE_LIMIT_MS = 30_000;
const BACKOFF_MS = { first: 1000, last: 30_000, stopped: 300_000 };

const STOPPED_BY_OPERATOR = 4410;
const CLOSED_REASON: Readonly<Record<number, string>> = {
  4409: 'Một kết nối khác đang phát widget cho phòng này.',
  [STOPPED_BY_OPERATOR]: 'Quản trị đã ngắt widget đám mây của phòng này (thử nối lại sau 5 phút).',
  4413: 'Trạng thái widget quá lớn.',
};

export interface CloudRoomOptions {
  base: string;
  credential: CloudWidgetCredential;
  timers: Timers;
  /** Asked before each new attempt; null: the room has been dropped. */
  renew(): CloudWidgetCredential | null;
  onReady(): void;
  onLost(): void;
}

/** One room's socket to the cloud widget service, opened again and again until the room is dropped. */
export class CloudRoom {
  readonly credential: CloudWidgetCredential;
  /** The keys of the pictures that the service holds. */
  have = new Set<unknown>();
  widgetUrl: string | null = null;
  readonly #options: CloudRoomOptions;
  #socket: WebSocket | null = null;
  #isReady = false;
  #viewers = 0;
  #error: string | null = null;
  #backoffMs = BACKOFF_MS.first;
  /** As JSON texts. */
  #latest: { state: string; icons: string } | null = null;
  #iconsSent: string | null = null;
  #sentAt: number | null = null;
  /** A room waits for one thing at a time: to be ready, for its next send, or for its next attempt. */
  #timer: Timer | undefined;

  constructor(options: CloudRoomOptions) {
    this.#options = options;
    this.credential = options.credential;
    this.#connect(options.credential);
  }

  /** Null while the service hasn't told the room's link. The state goes as soon as it can, also after a failure. */
  push({ state, iconUrls }: WidgetPushPayload): WidgetPushReply | null {
    this.#latest = { state: JSON.stringify(state), icons: JSON.stringify(iconUrls) };
    if (!this.#isReady) {
      if (this.#error) throw new Error(this.#error);
      return null;
    }
    const restMs = this.#sentAt === null ? 0 : this.#sentAt + MIN_GAP_MS - this.#options.timers.now();
    // A clock that was set back must not hold up the state.
    if (restMs > 0 && restMs <= MIN_GAP_MS) this.#after(restMs, () => this.#send());
    else this.#send();

    if (!this.widgetUrl) return null;
    const missing = [...namedPictures(this.#latest.state)].filter((key) => !this.have.has(key));
    return { widgetUrl: this.widgetUrl, viewers: this.#viewers, missing, kinds: PICTURE_KINDS };
  }

  status(): CloudWidgetStatus {
    return {
      connected: this.#isReady,
      widgetUrl: this.widgetUrl,
      viewers: this.#viewers,
      error: this.#error,
      sentAt: this.#sentAt,
    };
  }

  drop(): void {
    const socket = this.#socket;
    this.#socket = null;
    this.#options.timers.clearTimer(this.#timer);
    socket?.close(1000, 'done');
  }

  #connect(credential: CloudWidgetCredential): void {
    const room = encodeURIComponent(credential.roomKey);
    const address = `${this.#options.base.replace(/^http/, 'ws')}/v1/widget/connect?room=${room}`;
    try {
      this.#follow(new WebSocket(address, { headers: credentialHeaders(credential) }));
    } catch (error) {
      this.#lose(errorMessage(error));
    }
  }

  #follow(socket: WebSocket): void {
    this.#socket = socket;
    this.#after(SILENCE_LIMIT_MS, () => socket.terminate());
    socket.on('message', (frame) => {
      if (socket === this.#socket) this.#hear(quietly(() => JSON.parse(frame.toString())));
    });
    // The close follows.
    socket.on('error', () => {});
    socket.on('close', (code) => {
      if (socket !== this.#socket) return;
      this.#socket = null;
      this.#isReady = false;
      if (code === STOPPED_BY_OPERATOR) this.#backoffMs = BACKOFF_MS.stopped;
      this.#lose(CLOSED_REASON[code] ?? this.#error ?? 'Mất kết nối máy chủ widget đám mây.');
    });
  }

  #hear(message: unknown): void {
    if (!isRecord(message)) return;
    if (message.t === 'viewers') this.#viewers = countOf(message.n);
    if (message.t !== 'ready') return;
    const { viewers, widgetUrl, have } = message;
    this.#isReady = true;
    this.#error = null;
    this.#backoffMs = BACKOFF_MS.first;
    this.#iconsSent = null;
    this.#sentAt = null;
    this.#viewers = countOf(viewers);
    if (typeof widgetUrl === 'string' && widgetUrl) this.widgetUrl = widgetUrl;
    if (Array.isArray(have)) this.have = new Set(have);
    this.#send();
    this.#options.onReady();
  }

  #send(): void {
    // States must not pile up behind one that hasn't left: they would fill the memory, and show old scores.
    if (this.#socket?.bufferedAmount && this.#sentAt !== null) {
      if (this.#options.timers.now() - this.#sentAt >= SILENCE_LIMIT_MS) this.#socket.terminate();
      else this.#after(MIN_GAP_MS, () => this.#send());
      return;
    }
    this.#after(REFRESH_MS, () => this.#send());
    if (!this.#latest) return;
    const { state, icons } = this.#latest;
    if (icons !== this.#iconsSent) this.#socket?.send(`{"t":"icons","urls":${icons}}`);
    this.#iconsSent = icons;
    this.#socket?.send(`{"t":"state","state":${state}}`);
    this.#sentAt = this.#options.timers.now();
  }

  #lose(error: string): void {
    const isNews = error !== this.#error;
    this.#error = error;
    this.#retry();
    if (isNews) this.#options.onLost();
  }

  #retry(): void {
    this.#after(this.#backoffMs, () => {
      const credential = this.#options.renew();
      if (credential) this.#connect(credential);
    });
    this.#backoffMs = Math.min(this.#backoffMs * 2, BACKOFF_MS.last);
  }

  #after(delayMs: number, run: () => void): void {
    const { timers } = this.#options;
    timers.clearTimer(this.#timer);
    this.#timer = timers.setTimer(run, delayMs);
  }
}

function countOf(value: unknown): number {
  return typeof value === 'number' ? value : 0;
}
