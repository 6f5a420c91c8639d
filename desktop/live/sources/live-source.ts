import type { EventEmitter } from 'node:events';

/** One message of a live, with its payload exactly as the service sent it. */
export interface LiveMessage {
  type: string;
  data: unknown;
}

export type GiftSourceStatus =
  /** `attempt`: failed attempts since the start or the last link that was good. */
  | { state: 'connecting'; attempt: number }
  | { state: 'connected' }
  /** Something was lost, and the source goes on. */
  | { state: 'warning'; reason: string }
  | { state: 'disconnected'; code: number; reason: string; retryInMs: number }
  /** The source is finished. Any code but 1000 means that the service refused for good. */
  | { state: 'stopped'; code: number; reason: string; terminal: true };

/** Told of a frame that is no message, and of a gift that can't be booked for what it leaves out. */
export const UNREADABLE: GiftSourceStatus = {
  state: 'warning',
  reason: 'Nhận dữ liệu không đọc được từ Euler Stream.',
};

export interface LiveSourceEvents {
  /** Every message, in order, with the time it was received (milliseconds since the epoch). */
  message: [message: LiveMessage, receivedAt: number];
  /** The payload of a gift message, right after its `message`. */
  gift: [data: unknown, receivedAt: number];
  status: [status: GiftSourceStatus];
}

/** What delivers the messages of a live: the real one, a recording played back, or a generated one. */
export interface LiveSource extends EventEmitter<LiveSourceEvents> {
  /** Begins to deliver; does nothing while running. */
  start(): void;
  /** Ends the delivery, which `status` reports as `stopped`. */
  stop(): void;
}

/** One that the service opens with the user's key. */
export interface KeyedSource extends LiveSource {
  /** An open link goes on with the key of before. Where there is none, the new key is tried at once. */
  setKey(apiKey: string): void;
}

export const GIFT_MESSAGE = 'WebcastGiftMessage';

/** Of the live itself. The service's own messages come also before it turns the app away. */
export function isOfLive({ type }: Pick<LiveMessage, 'type'>): boolean {
  return type.startsWith('Webcast');
}
